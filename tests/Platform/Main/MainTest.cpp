#include "Platform/Main/MainCli.h"

#include "Base/Error/Check.h"
#include "Base/rtl/File.h"
#include "Platform/Exe/ExeAddr.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>

namespace
{
constexpr int TIMES = 6;

// How the process that runs the client went on; read once it ended.
constinit int s_calls = -1;
constinit HArchive s_archive = nullptr;

void Note(const char* what)
{
    EXPECT_EQ(write(s_calls, what, strlen(what)), static_cast<ssize_t>(strlen(what)));
    EXPECT_EQ(write(s_calls, " ", 1), 1);
}

void QuitSoon(uintptr_t, float)
{
    EvtPostQuit();
}

// Stand-ins of the layers above, which write down that they were called.
void InstallServices()
{
    g_mainServices.enableDownloader = [](bool on) { Note(on ? "enable" : "disable"); };
    g_mainServices.checkContent = []
    {
        Note("check");
        s_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        FileSetDefaultArchive(s_archive);
        return s_archive != nullptr;
    };
    g_mainServices.startDownloader = [](const MainDownloadOptions&)
    {
        Note("download");
        return true;
    };
    g_mainServices.loadComposites = [](FileId file) { Note(file == 13290 ? "composites" : "?"); };
    g_mainServices.startConnections = [](uint16_t port) { Note(port == 6112 ? "connections" : "?"); };
    g_mainServices.startInterface = [](const MainStartRecord& start)
    {
        Note(start.flags == 0 && !start.password[0] ? "interface" : "?");
        return true;
    };
    g_mainServices.startSound = [] { Note("sound"); };
    g_mainServices.createRootFrame = []
    {
        Note("root");
        EvtTimerAdd(QuitSoon, 0, 0.01f);
    };
    g_mainServices.closeSplash = [] { Note("splash"); };
    g_mainServices.stopInterface = [] { Note("-interface"); };
    g_mainServices.removeAgents = [] { Note("-agents"); };
    g_mainServices.stopConnections = [] { Note("-connections"); };
    g_mainServices.releaseComposites = [] { Note("-composites"); };
    g_mainServices.releaseModels = [] { Note("-models"); };
    g_mainServices.stopSound = [] { Note("-sound"); };
    g_mainServices.stopDownloader = []
    {
        Note("-download");
        HandleCloseSafe(s_archive);
    };
}

// Runs the client in a process of its own, with the machine's folders out of its reach.
class Client : public testing::Test
{
protected:
    struct Result
    {
        int exitCode;
        std::string calls;
    };

    Result Run(const std::function<void()>& change)
    {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        ChildProcess process(
            [&]
            {
                s_calls = ends[1];
                setenv("HOME", (m_root / "home").c_str(), 1);
                EdSetAssertHandler(nullptr);     // as in the client: a failed check ends the process
                InstallServices();
                change();
                return ExeMain();
            });
        close(ends[1]);
        const int exitCode = process.Wait();
        std::string calls;
        char piece[512];
        for (ssize_t size; (size = read(ends[0], piece, sizeof piece)) > 0;)
            calls.append(piece, static_cast<size_t>(size));
        close(ends[0]);
        return {exitCode, calls};
    }

    TestRoot m_root;
};

const std::string STARTED = "enable check download composites connections interface sound root splash ";
const std::string STOPPED = "-interface -agents -connections -composites -models -sound ";
}

TEST_F(Client, StartsAndEndsInItsOrder)
{
    const Result result = Run([] {});
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.calls, STARTED + STOPPED + "-download ");
}

TEST_F(Client, EndsWhenAPartOfItCantStart)
{
    const struct
    {
        const char* what;
        void (*change)();
        std::string calls;
    } cases[] = {
        {"content", [] { g_mainServices.checkContent = [] { return false; }; }, "enable -download "},
        {"downloader", [] { g_mainServices.startDownloader = [](const MainDownloadOptions&) { return false; }; },
         "enable check " + STOPPED + "-download "},
        {"interface",
         []
         {
             g_mainServices.startInterface = [](const MainStartRecord&)
             {
                 EvtPostQuit();
                 return false;
             };
         },
         "enable check download composites connections " + STOPPED + "-download "},
        {"no interface", [] { g_mainServices.startInterface = nullptr; },
         "enable check download composites connections " + STOPPED + "-download "},
    };
    for (const auto& c : cases)
        for (int i = 0; i < TIMES; ++i)
        {
            const Result result = Run(c.change);
            EXPECT_EQ(result.exitCode, 0) << c.what;
            EXPECT_EQ(result.calls, c.calls) << c.what;
        }
}

// What may be under way when the player leaves, or when something breaks: the process ends, with 1 when it failed.
TEST_F(Client, EndsWhateverIsUnderWay)
{
    const struct
    {
        const char* what;
        void (*atRoot)();
        int exitCode;
    } cases[] = {
        {"a quit of all contexts", [] { EvtRequestQuit(); }, 0},
        {"a busy worker",
         []
         {
             static const std::string bytes(1 << 20, 'x');
             ExeFileError error;
             ExeOsFile* file = ExeFileOpenPath(u"C:\\big", EXE_FILE_WRITE, &error);
             for (int i = 0; i < 20; ++i)
                 ExeFileWritePath(file, bytes.data(), static_cast<uint32_t>(bytes.size()), false);
             ExeFileClosePath(file);
             EvtPostQuit();
         },
         0},
        {"a connection that stays open",
         []
         {
             uint32_t id;
             ExeAddress address{};
             ExeAddrParse(&address, u"192.0.2.1:9", 0);     // nobody answers there
             SocketConnect(
                 &id, address, [](W9xSocketRec*, SocketNotice, SocketInfo*, uintptr_t*) { return true; }, 0, nullptr, 0,
                 0, 0);
             EvtPostQuit();
         },
         0},
        {"a look-up that takes longer than anybody waits",     // the tests' own resolver sees to that
         []
         {
             ExeAddrLookup([](uintptr_t, const char16_t*, std::span<const ExeAddress>) {}, u"slow.test", 0, 0);
             EvtPostQuit();
         },
         0},
        {"a thread that posts",
         []
         {
             CloseHandle(ExeThreadCreate(
                 [](ExeThreadRecord* record)
                 {
                     while (EvtPost(static_cast<EvtContext*>(record->parameter), 0, 0, nullptr, 0))
                         ;
                     return 0u;
                 },
                 EvtGetContext(), u"Poster"));
             EvtPostQuit();
         },
         0},
        {"a failed check", [] { ED_FAIL("On purpose"); }, 1},
        {"a failed check on another thread",
         []
         {
             ExeThreadCreate(
                 [](ExeThreadRecord*)
                 {
                     ED_FAIL("On purpose");
                     return 0u;
                 },
                 nullptr, u"Failing");
         },
         1},
        {"an exception in a step",
         [] {
             asm volatile("movl $1, 0x30" ::: "memory");
         },
         1},
    };
    for (const auto& c : cases)
    {
        static void (*atRoot)();
        atRoot = c.atRoot;
        for (int i = 0; i < TIMES; ++i)
            EXPECT_EQ(Run([] { g_mainServices.createRootFrame = [] { atRoot(); }; }).exitCode, c.exitCode) << c.what;
    }
}

TEST_F(Client, ReportsAThreadThatDoesntEndAndEndsWithoutIt)
{
    const Result result = Run(
        []
        {
            g_mainServices.createRootFrame = []
            {
                ExeThreadCreate(
                    [](ExeThreadRecord*) -> uint32_t
                    {
                        for (;;)
                            ExeSleep(1000);
                    },
                    nullptr, u"Stubborn");
                EvtPostQuit();
            };
        });
    EXPECT_EQ(result.exitCode, 0);
    std::string log;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(m_root / "home"))
        if (entry.path().extension() == ".log")
            log = m_root.Read(std::filesystem::relative(entry.path(), m_root / "").string());
    EXPECT_NE(log.find("Check Deadlock"), log.npos);
    EXPECT_NE(log.find("Stubborn"), log.npos);
}

// The program itself, as the player starts it.
class Program : public testing::Test
{
protected:
    Program()
    {
        const std::filesystem::path tests = std::filesystem::read_symlink("/proc/self/exe");
        std::filesystem::copy(tests.parent_path() / "Ky.exe", m_root / "Ky.exe");
        std::filesystem::create_directory(m_root / "home");
    }

    int Run(std::vector<std::string> options)
    {
        options.insert(options.begin(), {"/usr/bin/env", "HOME=" + (m_root / "home").string(), m_root / "Ky.exe"});
        return ChildProcess(std::move(options)).Wait();
    }

    TestRoot m_root;
};

TEST_F(Program, EndsAtOnceWhenToldToAndLeavesNothing)
{
    for (int i = 0; i < TIMES; ++i)
        EXPECT_EQ(Run({"-exit"}), 0);
    EXPECT_TRUE(std::filesystem::is_empty(m_root / "home"));
    EXPECT_FALSE(std::filesystem::exists(m_root / "Ky.dat"));
}
