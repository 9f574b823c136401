#include "Platform/Exe/ExeSelfTest.h"

#include <gtest/gtest.h>

#include <vector>

TEST(SelfTest, PassesOnASoundMachineAndSeesWrongMemory)
{
    std::vector<double> entries(ExeSelfTest::ENTRIES);
    ExeSelfTest test(entries.data());
    const auto run = [&test](uint32_t steps)
    {
        for (uint32_t i = 0; i < steps && !test.HasFault(); ++i)
            test.Step();
    };
    // A whole cycle, and the start of the next over the tables filled anew.
    run(ExeSelfTest::SLOTS * (1 + ExeSelfTest::PASSES + 1 + 20));
    ASSERT_FALSE(test.HasFault());
    for (size_t i = 0; i < ExeSelfTest::SLOT_ENTRIES; i += 64)
        reinterpret_cast<uint8_t*>(&entries[5 * ExeSelfTest::SLOT_ENTRIES + i])[7] ^= 1;
    run(ExeSelfTest::SLOTS * 20);
    EXPECT_TRUE(test.HasFault());
}

TEST(SelfTest, RunsForTheTimeGiven)
{
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(ExeSelfTestRunFor(2));
    ExeSelfTestRelease();
}
