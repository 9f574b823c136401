#include "Platform/Main/MainCli.h"

#include "Base/Error/Check.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Platform/Evt/EvtRec.h"
#include "Platform/Exe/ExeAddr.h"
#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Main/Param.h"
#include "Support/ChildProcess.h"
#include "Support/Peer.h"
#include "Support/TestRoot.h"
#include "Win/File.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/mman.h>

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

W9xFileRec* OpenFile(ExeIoDoneProc done)
{
    ExeFileError error;
    return ExeIoOpen(u"C:\\file", done, &error, EXE_IO_OPEN_WRITE, 0);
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
    g_mainServices.loadComposites = [](FileId file) { Note(file == FileId{13290} ? "composites" : "?"); };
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

    // Of the crash reports.
    std::string Log() const
    {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(m_root / "home"))
            if (entry.path().extension() == ".log")
                return m_root.Read(std::filesystem::relative(entry.path(), m_root / "").string());
        return "";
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
        int exitCode = 0;
    } cases[] = {
        {"content", [] { g_mainServices.checkContent = [] { return false; }; }, "enable -download ", 1},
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
         "enable check download composites connections splash " + STOPPED + "-download ", 1},
        {"no interface", [] { g_mainServices.startInterface = nullptr; },
         "enable check download composites connections splash " + STOPPED + "-download ", 1},
    };
    for (const auto& c : cases)
        for (int i = 0; i < TIMES; ++i)
        {
            const Result result = Run(c.change);
            EXPECT_EQ(result.exitCode, c.exitCode) << c.what;
            EXPECT_EQ(result.calls, c.calls) << c.what;
        }
}

// Maps, models and sounds come from servers, and may name any path.
TEST_F(Client, OpensOnlyItsOwnPaths)
{
    m_root.Write("notes.txt", "some notes");
    const Result result = Run(
        []
        {
            g_mainServices.startInterface = [](const MainStartRecord&)
            {
                constexpr const char16_t* PATH = u"C:\\notes.txt";
                Note(FileContent(PATH) || FileOpen(PATH, FILE_ACCESS_WRITE) ? "any" : "none");
                Note(FileReadOwn(PATH) ? "own" : "lost");
                return true;
            };
        });
    EXPECT_NE(result.calls.find("connections none own sound"), std::string::npos) << result.calls;
}

// What may be under way when the player leaves, or when something breaks: the process ends, with 1 when it failed.
TEST_F(Client, EndsWhateverIsUnderWay)
{
    const struct
    {
        const char* what;
        void (*atRoot)();
        int exitCode;
        const char* noted = "";
    } cases[] = {
        {"a quit of all contexts", [] { EvtRequestQuit(); }, 0},
        {"the end of the session", [] { kill(getpid(), SIGTERM); }, 0},
        {"a busy worker",
         []
         {
             W9xFileRec* file = OpenFile(
                 [](W9xFileRec*, ExeIoKind, const ExeIoResult& result, uintptr_t)
                 {
                     ExeSleep(20);
                     if (result.param == 0)
                         Note("written");
                 });
             for (uintptr_t left = 5; left-- > 0;)
                 ExeIoWrite(file, "x", left, 1, EXE_IO_NOTIFY, left);
             ExeIoRelease(file);
             EvtPostQuit();
         },
         0, "written"},
        {"a connection that stays open, to a peer that doesn't read",
         []
         {
             static Peer peer(16384);
             const auto notify = [](W9xSocketRec* socket, SocketNotice notice, SocketInfo*, uintptr_t*)
             {
                 if (notice != SocketNotice::CONNECTED)
                     return true;
                 Note("connected");
                 const std::string bytes(1 << 20, 'x');
                 SocketSend(socket, bytes.data(), static_cast<uint32_t>(bytes.size()));
                 EvtRequestQuit();
                 return true;
             };
             uint32_t id;
             ExeAddress address{};
             ExeAddrParse(&address, u"127.0.0.1", peer.Port());
             SocketConnect(&id, address, notify, 0, nullptr, 0, 16384, 0);
         },
         0, "connected"},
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
        {"an archive that the disk refuses to keep",
         []
         {
             const int sealed = memfd_create("archive", MFD_ALLOW_SEALING);
             symlink(("/proc/self/fd/" + std::to_string(sealed)).c_str(), WinPathToHost(u"C:\\sealed").c_str());
             const HArchive archive = FileOpenArchive(u"C:\\sealed", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
             FileArchiveSetWriteThrough(archive, false);
             const Owned<HFile> file(FileOpenArchiveEntry(archive, FileId{1}, 0, FILE_ACCESS_WRITE));
             FileWrite(file.get(), "one", 3);
             fcntl(sealed, F_ADD_SEALS, F_SEAL_WRITE);
             FileArchiveSetWriteThrough(archive, true);
             HandleClose(archive);
             EvtPostQuit();
         },
         1},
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
        {"a failed check in the completion of a file operation",
         []
         {
             const auto fail = [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t) { ED_FAIL("On purpose"); };
             ExeIoQueueMarker(OpenFile(fail), true, 0);
             EvtPostQuit();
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
        {
            const Result result = Run([] { g_mainServices.createRootFrame = [] { atRoot(); }; });
            EXPECT_EQ(result.exitCode, c.exitCode) << c.what;
            EXPECT_NE(result.calls.find(c.noted), result.calls.npos) << c.what;
        }
    }
}

// A record file may hold anything. The main thread waits until the replay is over.
TEST_F(Client, PlaysBackOnlyWhatIsWhole)
{
    const auto bytesOf = [](const auto& value)
    { return std::string(reinterpret_cast<const char*>(&value), sizeof value); };
    const auto recording = [&](uint32_t build, uint32_t recordSize)
    {
        std::string file = bytesOf(EVT_REC_MAGIC) + bytesOf(build) + "\x84" +
                           bytesOf(static_cast<uint16_t>(sizeof(EvtStart) + recordSize)) +
                           bytesOf(EvtStart{1, 0, recordSize}) + std::string(recordSize, 0);
        for (int frame = 0; frame < 20; ++frame)
            file += "\x81" + bytesOf(0) + "\x82" + bytesOf(0);
        return file;
    };
    const struct
    {
        const char* what;
        std::string file;
        int exitCode;
        std::string calls;
    } cases[] = {
        {"whole", recording(AppGetBuild(), sizeof(MainStartRecord)), 0, STARTED + STOPPED},
        {"short start", recording(AppGetBuild(), sizeof(MainStartRecord) - 1), 1, "enable check " + STOPPED},
        {"unknown event", recording(AppGetBuild(), sizeof(MainStartRecord)) + "\x7F", 1, STARTED + STOPPED},
        {"another build", recording(AppGetBuild() + 1, sizeof(MainStartRecord)), 1, "enable check "},
        {"no recording", "text", 1, "enable check "},
    };
    for (const auto& c : cases)
    {
        m_root.Write("record", c.file);
        const Result result = Run([] { ParamParseLine(u"-fps=200 -playback=C:\\record"); });
        EXPECT_EQ(result.exitCode, c.exitCode) << c.what;
        EXPECT_EQ(result.calls, c.calls + "-download ") << c.what;
    }
}

#ifndef __SANITIZE_THREAD__     // it holds back the signal that stops a waiting thread
// Without a display the quit signal stands for the keys.
TEST_F(Client, ReportsWhereItsThreadsStandWhenAskedWhileItHangs)
{
    const Result result = Run(
        [this]
        {
            static const auto isReported = [this] { return Log().find("W9xWorker") != std::string::npos; };
            unsetenv("DISPLAY");
            g_mainServices.createRootFrame = []
            {
                for (int turn = 0; turn < 200 && !isReported(); ++turn)
                {
                    raise(SIGQUIT);
                    ExeSleep(100);
                }
                EvtPostQuit();
            };
        });
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_NE(Log().find("W9xWorker"), std::string::npos);
    EXPECT_NE(Log().find("Flags: 0x1\r"), std::string::npos) << "it comes from the game itself";
}
#endif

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
    const std::string log = Log();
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

TEST_F(Program, FailsWhenItsDataCantBeOpened)
{
    std::filesystem::create_directory(m_root / "Ky.dat");     // which no archive can be
    EXPECT_EQ(Run({"-startmap=1"}), 1);                       // which needs no settings
}
