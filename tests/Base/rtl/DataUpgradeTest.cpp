#include "Base/rtl/DataUpgrade.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
// Each step adds its letter.
template <char LETTER>
bool AddLetter(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    output.Append(std::span(data, size));
    output.Add(static_cast<uint8_t>(LETTER));
    return true;
}

bool Fail(uint32_t, const uint8_t*, void*, Array<uint8_t>& output)
{
    output.Add('?');
    return false;
}
}

TEST(DataUpgrade, GoesAsFarAsItsStepsLead)
{
    constexpr DataUpgradeStep STEPS[] = {AddLetter<'a'>, AddLetter<'b'>, AddLetter<'c'>, Fail, nullptr, AddLetter<'f'>};
    const struct
    {
        uint32_t stored, current, reached;
        const char* record;
    } cases[] = {
        {0, 0, 0, "x"},  {0, 1, 1, "xa"}, {0, 2, 2, "xab"}, {1, 3, 3, "xbc"},
        {2, 6, 3, "xc"}, {4, 6, 4, "x"},  {5, 6, 6, "xf"},
    };
    for (const auto& c : cases)
    {
        Array<uint8_t> output = {1, 2, 3};
        EXPECT_EQ(DataUpgrade(1, reinterpret_cast<const uint8_t*>("x"), c.stored, c.current, STEPS, nullptr, output),
                  c.reached);
        EXPECT_EQ(std::string(output.begin(), output.end()), c.record);
    }
}
