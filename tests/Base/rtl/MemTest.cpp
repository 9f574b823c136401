#include "Base/rtl/Mem.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

TEST(Mem, ResizesInPlaceOrLeavesTheBlockAlone)
{
    auto* block = static_cast<char*>(MemAllocCopy("abcd", 5));
    EXPECT_EQ(MemRealloc(block, MEM_MAX_SIZE, MEM_IN_PLACE), nullptr);
    EXPECT_STREQ(block, "abcd");

    block = static_cast<char*>(MemRealloc(block, 1 << 12));
    EXPECT_STREQ(block, "abcd");
    EXPECT_GE(MemSize(block), size_t(1) << 12);
    EXPECT_EQ(MemRealloc(block, 5, MEM_IN_PLACE), block);
    EXPECT_STREQ(block, "abcd");
    MemFree(block);
    MemFree(nullptr);
}

TEST(Mem, RefusesAndReportsWhatCannotBeHad)
{
    CheckRecorder checks;
    // Half the address space: refused as too large, then not to be had.
    EXPECT_EQ(MemAlloc(size_t(1) << 47), nullptr);
    EXPECT_EQ(checks.Last(), "Out of memory");
    EXPECT_EQ(checks.Take(), 2u);
}

TEST(Mem, StatusOfThisMachine)
{
    const MemStatus status = MemGetStatus();
    EXPECT_GT(status.totalPhysical, 0u);
    EXPECT_LE(status.freePhysical, status.totalPhysical);
    EXPECT_LE(status.loadPercent, 100u);
}
