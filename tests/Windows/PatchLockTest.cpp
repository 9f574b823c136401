#include "Platform/Os/OsPatch.h"
#include "Support/ChildTest.h"

#include <gtest/gtest.h>

// As a program does that has started another one: the lock ends with it.
TEST(PatchLock, DISABLED_IsHeldToTheEnd)
{
    constexpr DWORD WORK_MS = 500;     // until others wait for it
    OsPatchLock();
    Sleep(WORK_MS);
}

TEST(PatchLock, IsGivenToAllWhoWaitForOneThatEnds)
{
    constexpr DWORD LONGEST_MS = 30000;
    HANDLE processes[4];
    for (HANDLE& process : processes)
        ASSERT_TRUE(process = StartTest(u"PatchLock.DISABLED_IsHeldToTheEnd"));
    EXPECT_EQ(WaitForMultipleObjects(std::size(processes), processes, TRUE, LONGEST_MS), WAIT_OBJECT_0);
    for (const HANDLE process : processes)
    {
        TerminateProcess(process, 1);     // if it still waits
        CloseHandle(process);
    }
}
