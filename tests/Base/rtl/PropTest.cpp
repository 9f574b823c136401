#include "Base/rtl/Prop.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

namespace
{
// Two slots that no module owns.
constexpr auto LOW = static_cast<PropSlot>(4);
constexpr auto HIGH = static_cast<PropSlot>(7);

std::string s_steps;
int s_low, s_high;

void* CreateHigh()
{
    s_steps += PropGetSlot(LOW) == &s_low ? "high after low;" : "high alone;";
    return &s_high;
}

class PropTest : public testing::Test
{
protected:
    void SetUp() override
    {
        s_steps.clear();
        PropRegisterCreate(LOW, []() -> void* { return &s_low; });
        PropRegisterCreate(HIGH, CreateHigh);
        PropRegisterDestroy(LOW, [](void*) { s_steps += "~low;"; });
        PropRegisterDestroy(HIGH, [](void*) { s_steps += "~high;"; });
    }
    void TearDown() override
    {
        for (PropSlot slot : {LOW, HIGH})
        {
            PropRegisterCreate(slot, nullptr);
            PropRegisterDestroy(slot, nullptr);
        }
    }
};
}

TEST_F(PropTest, StatesAreMadeUpwardsAndDestroyedDownwards)
{
    PropContext* context = PropContextCreate(PROP_INTERACTIVE);
    EXPECT_EQ(PropGetSlot(HIGH), nullptr) << "the new record must not be current";

    PropSetContext(context);
    EXPECT_EQ(PropGetSlot(HIGH), &s_high);
    EXPECT_TRUE(PropIsInteractive());
    PropContextDestroy(context);
    EXPECT_EQ(PropGetContext(), nullptr);
    EXPECT_EQ(s_steps, "high after low;~high;~low;");
}

TEST_F(PropTest, AnEmptyRecordIsFilledByItsCaller)
{
    PropContext* context = PropContextCreate(PROP_EMPTY);
    PropSetContext(context);
    EXPECT_FALSE(PropIsInteractive());
    EXPECT_EQ(PropGetSlot(LOW), nullptr);
    PropSetSlot(HIGH, &s_high);
    PropSetContext(nullptr);
    PropContextDestroy(context);
    EXPECT_EQ(s_steps, "~high;");
}

TEST_F(PropTest, AThreadWithoutStateHasNone)
{
    std::thread(
        []
        {
            CheckRecorder checks;
            PropSetContext(PROP_NO_CONTEXT);
            PropSetSlot(LOW, &s_low);
            EXPECT_EQ(checks.Take(), 1u);
            EXPECT_EQ(PropGetSlot(LOW), nullptr);
        })
        .join();
    EXPECT_TRUE(PropIsInteractive());
}
