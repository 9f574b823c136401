#include "Platform/Os/OsSystemInfo.h"

#include "Win/Memory.h"
#include "Win/System.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>

TEST(OsSystemInfo, DescribesThisMachine)
{
    OsSystemInfoSetSound("a name that is longer than its field", "driver", 1, 2, 3);
    WinSetVersion(5, 2, 3790);
    OsSystemInfoRecord record;
    OsSystemInfoGet(&record);
    WinSetVersion(6, 1, 7601);

    EXPECT_EQ(record.version, 3);
    EXPECT_EQ(record.size, 92);
    EXPECT_EQ(record.windowsMajor, 5);
    EXPECT_EQ(record.windowsMinor, 2);
    EXPECT_STREQ(record.soundName, "a name that is longer t");
    EXPECT_EQ(record.soundWord, 3u | 1u << 4 | 2u << 16);
    EXPECT_EQ(record.directXCode, 0x9020);

    std::ifstream cpu("/proc/cpuinfo");
    const std::string text(std::istreambuf_iterator<char>(cpu), {});
    EXPECT_NE(text.find(std::string(record.cpuVendor, sizeof(record.cpuVendor))), std::string::npos);
    EXPECT_TRUE(record.cpuFeatures & OS_CPU_HAS_COUNTER);
    EXPECT_GT(record.cpuMhz, 300);

    MEMORYSTATUSEX memory{};
    GlobalMemoryStatusEx(&memory);
    EXPECT_EQ(record.memoryMb, std::min<uint64_t>((memory.ullTotalPhys + 0x80000) >> 20, 65535));
}

TEST(OsSystemInfo, AnswersSmallerQuestions)
{
    const uint64_t available = std::filesystem::space("/").available;
    const uint64_t answer = OsGetDiskFreeBytes(u"C:");
    EXPECT_NEAR(static_cast<double>(answer), static_cast<double>(available),
                0.1 * static_cast<double>(available) + 1e8);
    EXPECT_EQ(OsGetDiskFreeBytes(u"C:\\no such folder"), 0u);

    char16_t name[4];
    OsGetUserName(4, name);
    EXPECT_NE(name[0], 0);
    uint8_t one[16], other[16];
    EXPECT_TRUE(OsCreateGuid(one) && OsCreateGuid(other));
    EXPECT_FALSE(std::equal(one, one + 16, other));
}
