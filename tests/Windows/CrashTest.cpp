#include "Win/Crash.h"

#include "Base/Error/EdError.h"
#include "Base/rtl/Log.h"
#include "Platform/Exe/ExeApi.h"
#include "Support/ChildTest.h"
#include "Support/TestRoot.h"
#include "Win/Kernel.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

namespace
{
volatile int g_neverReached = -1;

[[gnu::noinline]] int Recurse(int depth)
{
    volatile char frame[512];
    frame[0] = static_cast<char>(depth);
    return depth == g_neverReached ? 0 : Recurse(depth + 1) + frame[0];
}

void ReadNowhere()
{
    g_neverReached = *reinterpret_cast<volatile int*>(uintptr_t(0x10));
}
void OverflowStack()
{
    g_neverReached = Recurse(0);
}
// What follows each block is lost, also what the heap has written there for itself.
void DamageHeap()
{
    for (size_t size = 24;; size = size * 5 % 60'000 + 24)
    {
        auto* block = static_cast<char*>(std::malloc(size));
        std::fill_n(static_cast<volatile char*>(block), size + 256, char(0xFE));
        if (size % 3)
            std::free(block);
    }
}

const struct
{
    const char* name;
    void (*fail)();
    const char* says;
    bool isMain;     // thread
} FAILURES[] = {
    {"read", ReadNowhere, "Exception: c0000005 ", false},
    {"overflow", OverflowStack, "Exception: c00000fd ", true},
    {"overflow elsewhere", OverflowStack, "Exception: c00000fd ", false},
    {"heap", DamageHeap, "Exception: c0000", true},
    {"abort", std::abort, "Exception: 40000015 ", false},
};
}

// Fails as the variable says.
TEST(CrashReport, DISABLED_Fails)
{
    EdSetAssertHandler(nullptr);
    SetUnhandledExceptionFilter(EdExceptionReport);
    ExeSetUserDir(u"C:\\reports");
    EdReportPrepare();
    LogQueueOpen(0);
    LogPrint(LOG_INFO, "the last thing said");
    for (const auto& failure : FAILURES)
        if (std::string(failure.name) == std::getenv("KY_FAILURE"))
            failure.isMain ? failure.fail() : std::thread(failure.fail).join();
}

TEST(CrashReport, IsLeftByEachFailureOnAnyThread)
{
    for (const auto& failure : FAILURES)
    {
        SCOPED_TRACE(failure.name);
        const TestRoot root;
        std::filesystem::create_directory(root / "reports");
        setenv("KY_UNATTENDED", "1", 1);
        setenv("KY_FAILURE", failure.name, 1);
        const HANDLE process = StartTest(u"CrashReport.DISABLED_Fails");
        ASSERT_TRUE(process);
        WaitForSingleObject(process, INFINITE);
        CloseHandle(process);
        const std::string report = root.Read("reports/Dramhold.log");
        EXPECT_NE(report.find(failure.says), report.npos) << report.substr(0, 500);
        EXPECT_NE(report.find("the last thing said"), report.npos) << "it isn't whole";
        EXPECT_GT(root.Read("reports/Crash.dmp").size(), 1000u);
    }
}

// What shows a report: this program, started by the test below. It stays until that has looked.
constexpr WCHAR HAS_LOOKED[] = u"CrashTest has looked";
[[maybe_unused]] const bool s_isViewer = []
{
    constexpr DWORD LONGEST_MS = 20000;
    if (WinTakeHandedData().size == 0)
        return false;
    WaitForSingleObject(OpenEventW(SYNCHRONIZE, FALSE, HAS_LOOKED), LONGEST_MS);
    WinEndProcess(0);
    return true;
}();

// Servers know that a player has gone when his connection ends, however long he reads.
TEST(CrashReport, IsShownWithoutTheConnectionsOfTheFailedProcess)
{
    const HANDLE hasLooked = CreateEventW(nullptr, TRUE, FALSE, HAS_LOOKED);
    SECURITY_ATTRIBUTES inherited = {sizeof inherited, nullptr, TRUE};
    HANDLE ours = nullptr, theirs = nullptr;
    ASSERT_TRUE(CreatePipe(&ours, &theirs, &inherited, 0));
    const WinData report = {"report", 6};
    ASSERT_TRUE(WinStartAnew(&report, 1));
    CloseHandle(theirs);
    bool isOpen = true;
    for (int i = 0; i < 100 && isOpen; ++i, Sleep(10))
        isOpen = PeekNamedPipe(ours, nullptr, 0, nullptr, nullptr, nullptr);
    EXPECT_FALSE(isOpen) << "the new process has it, too";
    CloseHandle(ours);
    SetEvent(hasLooked);
}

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
