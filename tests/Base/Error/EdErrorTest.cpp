// Child processes fail in each way that a client can; the report must arrive and the process end at once.
#include "Base/Error/EdError.h"
#include "Base/Error/Check.h"
#include "Base/Error/Deadlock.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeApi.h"
#include "Support/TestRoot.h"
#include "Win/Crash.h"
#include "Win/File.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <pthread.h>
#include <sstream>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*allocated)(const volatile void*, size_t),
                                                         void (*freed)(const volatile void*));

namespace
{
struct Outcome
{
    int exitCode;
    double seconds;
    std::string report;
    pid_t process;     // also the id of its main thread
};

std::string ReadFile(const std::filesystem::path& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Runs the body in a process of its own that reports as the client does.
template <typename Body>
Outcome Crash(Body&& body)
{
    const auto folder = MakeTestFolder();
    std::ofstream(folder / "Dramhold.log");     // everybody may read it
    const auto start = std::chrono::steady_clock::now();
    const pid_t child = fork();
    if (child == 0)
    {
        setenv("KY_UNATTENDED", "1", 1);
        if (!freopen("/dev/null", "w", stderr))
            _exit(99);
        EdSetAssertHandler(nullptr);
        SetUnhandledExceptionFilter(EdExceptionReport);
        ExeSetUserDir(WinPathFromHost(folder.string()).c_str());
        LogQueueOpen(0);
        LogPrint(LOG_INFO, "the last thing said");
        EdReportAddSection("Open files", "Ky.dat");
        body();
        _exit(98);
    }
    int status = 0;
    waitpid(child, &status, 0);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    Outcome outcome = {WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status), seconds,
                       ReadFile(folder / "Dramhold.log"), child};
    EXPECT_EQ(std::filesystem::status(folder / "Dramhold.log").permissions(), std::filesystem::perms(0600));
    const std::string dump = ReadFile(folder / "Crash.dmp");
    EXPECT_GT(dump.size(), 1000u);
    EXPECT_EQ(dump.find(std::string("PATH=") + getenv("PATH")), dump.npos) << "the environment is nobody's business";
    std::filesystem::remove_all(folder);
    return outcome;
}

// A thread of the platform's can report its own stack overflow.
void OnAnotherThread(void (*body)())
{
    static void (*s_body)();
    s_body = body;
    const auto run = [](void*) -> unsigned
    {
        s_body();
        return 0;
    };
    const auto thread = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, run, nullptr, 0, nullptr));
    WaitForSingleObject(thread, INFINITE);
}

int g_sink;
volatile int g_neverReached = -1;

[[gnu::noinline]] int Recurse(int depth)
{
    volatile char frame[512];
    frame[0] = static_cast<char>(depth);
    return depth == g_neverReached ? 0 : Recurse(depth + 1) + frame[0];
}

void FailCheck()
{
    ED_FAIL("a thing that must not be");
}
void ReadNowhere()
{
    g_sink = *reinterpret_cast<volatile int*>(uintptr_t(0x10));
}
void WriteNowhere()
{
    *reinterpret_cast<volatile int*>(uintptr_t(0x10)) = 1;
}
void JumpNowhere()
{
    reinterpret_cast<void (*)()>(uintptr_t(0x10))();
}
void OverflowStack()
{
    g_sink = Recurse(0);
}
// The system gives no page more, so that nothing else finds memory either.
[[maybe_unused]] void RunOutOfMemory()
{
    const rlimit none = {0, 0};
    setrlimit(RLIMIT_DATA, &none);
    for (size_t size = 1 << 20; size; size /= 2)
        while (std::malloc(size))
            ;
    MemAlloc(1);
}

#ifdef __SANITIZE_ADDRESS__
// The failing thread may hold the heap, so if it asked for memory after the failure it could wait forever.
void FailWithoutHeap()
{
    static constinit thread_local bool t_hasFailed = false;
    __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, size_t)
        {
            if (t_hasFailed)
                WinEndProcess(97);
        },
        [](const volatile void*) {});
    t_hasFailed = true;
    ReadNowhere();
}
#endif

// Most of the time this thread holds the heap when the signal comes.
void CrashInsideTheHeap()
{
    const pthread_t victim = pthread_self();
    std::thread(
        [victim]
        {
            Sleep(10);
            pthread_kill(victim, SIGSEGV);
        })
        .detach();
    for (size_t size = 0;; size = (size + 7919) % (1 << 19))
        std::free(std::malloc(size));
}
}

TEST(Crash, EachKindWritesItsReportOnAnyThread)
{
    const struct
    {
        const char* name;
        void (*fail)();
        const char* says;
    } cases[] = {
        {"failed check", FailCheck, "Assertion: a thing that must not be\r\n"},
        {"read", ReadNowhere, "Exception: c0000005 \r\nMemory at address 0000000000000010 could not be read\r\n"},
        {"write", WriteNowhere, "Exception: c0000005 \r\nMemory at address 0000000000000010 could not be written\r\n"},
        {"jump", JumpNowhere, "Exception: c0000005 \r\nMemory at address 0000000000000010 could not be read\r\n"},
        {"stack overflow", OverflowStack, "Exception: c00000fd \r\n"},
#ifndef __SANITIZE_THREAD__     // it needs memory of its own to go on
        {"no memory", RunOutOfMemory, "Assertion: Out of memory\r\n"},
#endif
#ifdef __SANITIZE_ADDRESS__
        {"without the heap", FailWithoutHeap, "Exception: c0000005 \r\n"},
#endif
        {"inside the heap", CrashInsideTheHeap, "Exception: c0000005 \r\n"},
        {"abort", std::abort, "Exception: 40000015 \r\n"},
    };
    for (const auto& c : cases)
        for (const bool isMain : {true, false})
        {
            SCOPED_TRACE(std::string(c.name) + (isMain ? " on the main thread" : " on another thread"));
            const Outcome outcome = Crash([&] { isMain ? c.fail() : OnAnotherThread(c.fail); });
            EXPECT_EQ(outcome.exitCode, 1);
            EXPECT_LT(outcome.seconds, 60) << "it got stuck, and its own limit has ended it";
            EXPECT_EQ(outcome.report.find("*--> Crash <--*\r\n"), 0u);
            char thread[64];
            StrPrintfA(thread, sizeof thread, "*--> Thread %#x <--*", outcome.process);
            EXPECT_EQ(outcome.report.find(thread) != std::string::npos, isMain);
            size_t at = 0;
            for (const char* part :
                 {c.says, "App: Ky.exe\r\n", "*--> System <--*\r\nName: ", "*--> Thread ", "rax=", "*--> Code <--*\r\n",
                  "*--> Trace <--*\r\nPc:", "*--> Stack <--*\r\n", "*--> LogQueue <--*\r\n(1) the last thing said\r\n",
                  "*--> Open files <--*\r\nKy.dat\r\n"})
            {
                const size_t found = outcome.report.find(part, at);
                EXPECT_NE(found, std::string::npos) << part << "\n" << outcome.report.substr(0, 3000);
                at = found == std::string::npos ? at : found;
            }
        }
}

TEST(Crash, ALongLogLosesItsOldestLinesAndNothingElse)
{
    constexpr int LINES = 20'000;
    const Outcome outcome = Crash(
        []
        {
            for (int i = 0; i < LINES; ++i)
                LogPrint(LOG_INFO, "line %d of a long session, in which much was said that nobody will read", i);
            FailCheck();
        });
    EXPECT_EQ(outcome.report.find("the last thing said"), std::string::npos);
    EXPECT_NE(outcome.report.find("(1) line " + std::to_string(LINES - 1)), std::string::npos);
    EXPECT_TRUE(outcome.report.ends_with("*--> Open files <--*\r\nKy.dat\r\n"));
    EXPECT_GT(outcome.report.size(), 500'000u) << "room was wasted";
}

// However much room the lines leave between them.
TEST(Crash, NothingBehindALongLogIsCut)
{
    constexpr int FIRST = 10'000, LINES = 60'000;
    constexpr size_t LINE = 11;
    for (size_t more = 0; more < LINE; more += 2)
    {
        const std::string last = std::string(more, '.') + "the end";
        const Outcome outcome = Crash(
            [&]
            {
                EdReportAddSection("Last", last.c_str());
                for (int i = FIRST; i < FIRST + LINES; ++i)
                    LogPrint(LOG_INFO, "%d", i);
                FailCheck();
            });
        EXPECT_TRUE(outcome.report.ends_with("the end\r\n")) << more;
    }
}

TEST(Crash, TheDeadlockReportShowsWhereThreadsStandAndLetsThemGoOn)
{
    // One of them holds the heap most of the time; a report that took memory while it is stopped would never end.
    static std::atomic<bool> s_stop = false;
    const auto folder = MakeTestFolder();
    const pid_t child = fork();
    if (child == 0)
    {
        ExeSetUserDir(WinPathFromHost(folder.string()).c_str());
        ExeThreadList threads;
        ExeThreadRecord records[2] = {};
        const auto start = [&](ExeThreadRecord& record, const char16_t* name, unsigned (*body)(void*))
        {
            StrCopyW(record.name, name, EXE_THREAD_NAME_SIZE);
            record.handle = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, body, nullptr, 0, nullptr));
            threads.Append(record);
        };
        start(records[0], u"Greedy",
              [](void*) -> unsigned
              {
                  while (!s_stop)
                      MemFree(MemAlloc(100));
                  return 0;
              });
        start(records[1], u"Sleeper",
              [](void*) -> unsigned
              {
                  while (!s_stop)
                      Sleep(1);
                  return 0;
              });
        for (int i = 0; i < 20; ++i)
            EdCheckDeadlock(threads);
        s_stop = true;
        const bool haveEnded = WaitForSingleObject(records[0].handle, 100'000) == WAIT_OBJECT_0 &&
                               WaitForSingleObject(records[1].handle, 100'000) == WAIT_OBJECT_0;
        _exit(haveEnded ? 7 : 8);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WIFEXITED(status) ? WEXITSTATUS(status) : -1, 7);
    const std::string report = ReadFile(folder / "Dramhold.log");
    std::filesystem::remove_all(folder);
    EXPECT_EQ(report.find("*--> Crash <--*\r\nCheck Deadlock\r\n"), 0u);
    const size_t greedy = report.find("*--> GreedyThread 0x"), sleeper = report.find("*--> SleeperThread 0x");
    EXPECT_LT(greedy, sleeper);
    EXPECT_NE(report.substr(sleeper).find("*--> Trace <--*\r\nPc:"), std::string::npos);
}
