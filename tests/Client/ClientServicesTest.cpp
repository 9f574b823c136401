#include "Client/ClientServices.h"

#include "Model/ModelServices.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <utility>

// A question that nobody answers shows nowhere but on the screen.
TEST(ClientServices, AnswerEachQuestionOfModels)
{
    using Answers = std::array<void*, sizeof(ModelServices) / sizeof(void*)>;
    const ModelServices before = std::exchange(g_modelServices, {});
    ClientFillServices();
    const auto answers = std::bit_cast<Answers>(g_modelServices);
    for (size_t i = 0; i < answers.size(); ++i)
        EXPECT_TRUE(answers[i]) << "question " << i;
    g_modelServices = before;
}
