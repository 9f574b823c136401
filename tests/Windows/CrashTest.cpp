#include "Win/Crash.h"

#include "Support/TestRoot.h"
#include "Win/Kernel.h"

#include <gtest/gtest.h>

// Stacks hold what the player typed.
TEST(CrashReport, IsForNobodyElse)
{
    const TestRoot root;
    ASSERT_TRUE(WinAppendFile("C:\\report.log", "stack", 5));
    EXPECT_EQ(root.Read("report.log"), "stack");

    alignas(ACL) BYTE descriptor[1024];
    DWORD size = 0;
    BOOL isThere = FALSE, isDefault = FALSE;
    ACL* list = nullptr;
    ASSERT_TRUE(GetFileSecurityW(u"C:\\report.log", DACL_SECURITY_INFORMATION, descriptor, sizeof descriptor, &size));
    ASSERT_TRUE(GetSecurityDescriptorDacl(descriptor, &isThere, &list, &isDefault));
    ASSERT_TRUE(isThere && list);
    for (DWORD i = 0; i < list->AceCount; ++i)
    {
        void* entry = nullptr;
        ASSERT_TRUE(GetAce(list, i, &entry));
        EXPECT_FALSE(IsWellKnownSid(&static_cast<ACCESS_ALLOWED_ACE*>(entry)->SidStart, WinWorldSid));
    }
}
