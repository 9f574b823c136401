#include "Base/Error/Check.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

TEST(Check, ReportsTheConditionOnceAndTellsTheCaller)
{
    CheckRecorder checks;
    int asked = 0;
    EXPECT_TRUE(ED_CHECK(++asked == 1));
    EXPECT_EQ(checks.Take(), 0u);
    EXPECT_FALSE(ED_CHECK(++asked == 1));
    EXPECT_EQ(checks.Last(), "++asked == 1");
    EXPECT_EQ(asked, 2);
}

TEST(Check, NamesFilesFromTheirModuleOn)
{
    EXPECT_STREQ(EdSourceName("/home/a/src/client/src/Base/rtl/Mem.cpp"), "Base/rtl/Mem.cpp");
    EXPECT_STREQ(EdSourceName("Mem.cpp"), "Mem.cpp");
}
