#include "Win/Kernel.h"

#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"
#include "Win/DisplayMethod.h"
#include "Win/File.h"
#include "Win/KernelInt.h"
#include "Win/Memory.h"
#include "Win/Session.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <linux/capability.h>
#include <pthread.h>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace
{
std::string s_folderWithoutLocks;     // none when empty
}

// In place of the system's function.
extern "C" int fcntl(int file, int command, ...)
{
    va_list rest;
    va_start(rest, command);
    void* const argument = va_arg(rest, void*);
    va_end(rest);
    if (!s_folderWithoutLocks.empty() && (command == F_OFD_SETLK || command == F_OFD_SETLKW) &&
        std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file))
            .string()
            .starts_with(s_folderWithoutLocks))
    {
        errno = ENOLCK;
        return -1;
    }
    return WinCallFcntl(file, command, argument);
}

namespace
{
// Runs the body on a thread of the layer and gives its handle.
uintptr_t Start(std::function<unsigned()> body, unsigned flags = 0)
{
    return _beginthreadex(
        nullptr, 0,
        [](void* given)
        {
            const std::unique_ptr<std::function<unsigned()>> owned(static_cast<std::function<unsigned()>*>(given));
            return (*owned)();
        },
        new std::function<unsigned()>(std::move(body)), flags, nullptr);
}

HANDLE ToHandle(uintptr_t thread)
{
    return reinterpret_cast<HANDLE>(thread);
}

void Join(uintptr_t thread)
{
    EXPECT_EQ(WaitForSingleObject(ToHandle(thread), INFINITE), WAIT_OBJECT_0);
    CloseHandle(ToHandle(thread));
}

std::string MutexName(const char* what)
{
    return std::string("KernelTest/") + what + std::to_string(getpid());
}
}

// Threads that wait for stop or work, as the workers do: each signal must start exactly one piece of work.
TEST(Waits, EachSignalOfAnAutoResetEventEndsOneWait)
{
    constexpr int THREADS = 4, SIGNALS = 2000;
    const HANDLE stop = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    const HANDLE work = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    const HANDLE done = CreateSemaphoreW(nullptr, 0, SIGNALS, nullptr);
    std::atomic<int> worked = 0;
    std::vector<uintptr_t> threads;
    for (int i = 0; i < THREADS; ++i)
        threads.push_back(Start(
            [&]
            {
                const HANDLE both[] = {stop, work};
                while (WaitForMultipleObjects(2, both, FALSE, INFINITE) == WAIT_OBJECT_0 + 1)
                {
                    ++worked;
                    ReleaseSemaphore(done, 1, nullptr);
                }
                return 0u;
            }));
    for (int i = 0; i < SIGNALS; ++i)
    {
        SetEvent(work);
        EXPECT_EQ(WaitForSingleObject(done, 10000), WAIT_OBJECT_0);
    }
    EXPECT_EQ(worked, SIGNALS);
    EXPECT_EQ(WaitForSingleObject(work, 0), WAIT_TIMEOUT);
    SetEvent(stop);
    for (const uintptr_t thread : threads)
        Join(thread);
    for (const HANDLE handle : {stop, work, done})
        EXPECT_TRUE(CloseHandle(handle));
}

TEST(Waits, OnlyTheFirstSignalledObjectIsTaken)
{
    const HANDLE events[] = {CreateEventW(nullptr, FALSE, TRUE, nullptr), CreateEventW(nullptr, FALSE, TRUE, nullptr)};
    EXPECT_EQ(WaitForMultipleObjects(2, events, FALSE, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForMultipleObjects(2, events, FALSE, 0), WAIT_OBJECT_0 + 1);
    EXPECT_EQ(WaitForMultipleObjects(2, events, FALSE, 1), WAIT_TIMEOUT);
    CloseHandle(events[0]);
    EXPECT_EQ(WaitForMultipleObjects(2, events, FALSE, 0), WAIT_FAILED);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    CloseHandle(events[1]);
}

// A wait that times out just when the event is set must either take the event or leave it set.
TEST(Waits, ATimeOutLosesNoSignal)
{
    const HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    for (int i = 0; i < 200; ++i)
    {
        const uintptr_t setter = Start(
            [&]
            {
                Sleep(1);
                SetEvent(event);
                return 0u;
            });
        const bool taken = WaitForSingleObject(event, 1) == WAIT_OBJECT_0;
        Join(setter);
        EXPECT_EQ(WaitForSingleObject(event, 0), taken ? WAIT_TIMEOUT : WAIT_OBJECT_0);
    }
    CloseHandle(event);
}

TEST(Threads, AreEndedWhenTheirHandleIsSignalled)
{
    std::atomic<bool> ran = false;
    const uintptr_t thread = Start(
        [&]
        {
            ran = true;
            return 7u;
        },
        CREATE_SUSPENDED);
    const HANDLE handle = ToHandle(thread);
    EXPECT_EQ(WaitForSingleObject(handle, 20), WAIT_TIMEOUT);
    EXPECT_FALSE(ran);
    DWORD code = 0;
    GetExitCodeThread(handle, &code);
    EXPECT_EQ(code, STILL_ACTIVE);
    EXPECT_EQ(ResumeThread(handle), 1u);
    EXPECT_EQ(WaitForSingleObject(handle, INFINITE), WAIT_OBJECT_0);
    GetExitCodeThread(handle, &code);
    EXPECT_EQ(code, 7u);
    CloseHandle(handle);
}

TEST(Threads, StandStillWhileSuspended)
{
    std::atomic<bool> stop = false;
    std::atomic<uint64_t> count = 0;
    const uintptr_t thread = Start(
        [&]
        {
            while (!stop)
            {
                ++count;
                Sleep(0);
            }
            return 0u;
        });
    const HANDLE handle = ToHandle(thread);
    for (int i = 0; i < 50; ++i)
    {
        ASSERT_EQ(SuspendThread(handle), 0u);
        const uint64_t before = count;
        CONTEXT context;
        ASSERT_TRUE(GetThreadContext(handle, &context));
        uintptr_t top = 0;
        EXPECT_TRUE(
            ReadProcessMemory(GetCurrentProcess(), reinterpret_cast<void*>(context.Rsp), &top, sizeof top, nullptr));
        if (i % 10 == 0)
            Sleep(2);
        EXPECT_EQ(count, before);
        EXPECT_EQ(ResumeThread(handle), 1u);
        EXPECT_FALSE(GetThreadContext(handle, &context));
    }
    stop = true;
    Join(thread);
}

TEST(Threads, HaveSlotsOfTheirOwn)
{
    const DWORD slot = TlsAlloc();
    int value = 0;
    TlsSetValue(slot, &value);
    Join(Start([&] { return TlsGetValue(slot) ? 1u : 0u; }));
    EXPECT_EQ(TlsGetValue(slot), &value);
    TlsFree(slot);
    const DWORD again = TlsAlloc();
    EXPECT_EQ(TlsGetValue(again), nullptr);
    TlsFree(again);
}

TEST(Mutexes, BelongToOneThreadUntilReleasedAsOftenAsTaken)
{
    const HANDLE mutex = CreateMutexA(nullptr, TRUE, nullptr);
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
    DWORD other = 0;
    const auto tryFromOther = [&]
    {
        Join(Start(
            [&]
            {
                other = WaitForSingleObject(mutex, 0);
                return 0u;     // without releasing it
            }));
        return other;
    };
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_EQ(tryFromOther(), WAIT_TIMEOUT);
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_EQ(tryFromOther(), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_ABANDONED);
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_FALSE(ReleaseMutex(mutex));
    EXPECT_EQ(GetLastError(), ERROR_NOT_OWNER);
    CloseHandle(mutex);
}

TEST(Mutexes, WithANameAreOneForAllProcesses)
{
    const std::string name = MutexName("shared");
    const HANDLE held = CreateMutexA(nullptr, TRUE, name.c_str());
    ASSERT_TRUE(held);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);

    // The child forgets what it inherited and opens the mutex as any other program would.
    const std::string program = "/proc/self/exe";
    ChildProcess child(
        [&]
        {
            setenv("KY_TEST_MUTEX", name.c_str(), 1);
            execl(program.c_str(), "WinTest", "--gtest_also_run_disabled_tests",
                  "--gtest_filter=*DISABLED_OpensTheMutex", nullptr);
            return 99;
        });
    HANDLE ready = nullptr;     // the child makes it once it has found the mutex owned
    for (int tries = 0; !ready && tries < 10'000; ++tries)
    {
        Sleep(10);
        ready = OpenMutexA(0, FALSE, (name + "-ready").c_str());
    }
    ASSERT_TRUE(ready);
    EXPECT_TRUE(ReleaseMutex(held));
    EXPECT_EQ(child.Wait(), 0);
    CloseHandle(ready);
    EXPECT_EQ(WaitForSingleObject(held, INFINITE), WAIT_OBJECT_0);
    CloseHandle(held);
    EXPECT_FALSE(OpenMutexA(0, FALSE, name.c_str()));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(Mutexes, AreKeptElsewhereWhenSomebodyElseHasTheirFolder)
{
    const TestRoot root;
    root.Write("kyrovan", "");     // which is no folder of this user
    const char* before = getenv("XDG_RUNTIME_DIR");
    const std::string folder = before ? before : "";
    setenv("XDG_RUNTIME_DIR", (root / "").c_str(), 1);
    const HANDLE mutex = CreateMutexA(nullptr, TRUE, MutexName("elsewhere").c_str());
    EXPECT_TRUE(mutex);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    CloseHandle(mutex);
    before ? setenv("XDG_RUNTIME_DIR", folder.c_str(), 1) : unsetenv("XDG_RUNTIME_DIR");
}

// As on a disk that the system has made read-only.
TEST(Mutexes, AreKeptElsewhereWhenTheirFolderCantBeWritten)
{
    const TestRoot root;
    ASSERT_EQ(mkdir((root / "kyrovan").c_str(), S_IRUSR | S_IXUSR), 0);
    ChildProcess child(
        [&]
        {
            __user_cap_header_struct version = {_LINUX_CAPABILITY_VERSION_3, 0};
            __user_cap_data_struct none[_LINUX_CAPABILITY_U32S_3] = {};
            if (syscall(SYS_capset, &version, none) != 0)     // else an administrator may write anywhere
                return 2;
            setenv("XDG_RUNTIME_DIR", (root / "").c_str(), 1);
            return CreateMutexA(nullptr, TRUE, MutexName("writable").c_str()) ? 0 : 1;
        });
    EXPECT_EQ(child.Wait(), 0);
}

// As on some disks that several machines share.
TEST(Mutexes, AreKeptElsewhereWhenTheirDiskHasNoLocks)
{
    const TestRoot root;
    ChildProcess child(
        [&]
        {
            setenv("XDG_RUNTIME_DIR", (root / "").c_str(), 1);
            s_folderWithoutLocks = root / "";
            return CreateMutexA(nullptr, TRUE, MutexName("locked").c_str()) ? 0 : 1;
        });
    EXPECT_EQ(child.Wait(), 0);
}

// Run by a test above, in a process of its own.
TEST(Mutexes, DISABLED_OpensTheMutex)
{
    const char* name = getenv("KY_TEST_MUTEX");
    ASSERT_TRUE(name);
    const HANDLE mutex = CreateMutexA(nullptr, TRUE, name);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_TIMEOUT);
    const HANDLE ready = CreateMutexA(nullptr, FALSE, (std::string(name) + "-ready").c_str());
    EXPECT_EQ(WaitForSingleObject(mutex, 10000), WAIT_OBJECT_0);
    EXPECT_TRUE(ReleaseMutex(mutex));
    CloseHandle(ready);
    CloseHandle(mutex);
}

TEST(Mutexes, OfAKilledOwnerAreAbandoned)
{
    const std::string name = MutexName("killed");
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    ChildProcess owner(
        [&]
        {
            const bool owned = CreateMutexA(nullptr, TRUE, name.c_str()) && GetLastError() == ERROR_SUCCESS;
            const char sign = owned ? 'y' : 'n';
            if (write(ready[1], &sign, 1) == 1)
                pause();
            return 0;
        });
    char sign = 0;
    ASSERT_EQ(read(ready[0], &sign, 1), 1);
    ASSERT_EQ(sign, 'y');
    HANDLE mutex = CreateMutexA(nullptr, TRUE, name.c_str());
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(WaitForSingleObject(mutex, 20), WAIT_TIMEOUT);
    owner.Kill();
    EXPECT_EQ(WaitForSingleObject(mutex, INFINITE), WAIT_ABANDONED);

    // Closed by the last who knew it, it is gone, though it was owned.
    CloseHandle(mutex);
    mutex = CreateMutexA(nullptr, TRUE, name.c_str());
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    ReleaseMutex(mutex);
    CloseHandle(mutex);
    close(ready[0]);
    close(ready[1]);
}

TEST(Exceptions, GoToTheGuardOrTheFilter)
{
    static constinit DWORD seen = 0;
    static constinit uintptr_t address = 0;
    const ExceptionFilter filter = [](EXCEPTION_POINTERS* exception) -> LONG
    {
        seen = exception->ExceptionRecord->ExceptionCode;
        address = exception->ExceptionRecord->ExceptionInformation[1];
        if (seen != EXCEPTION_BREAKPOINT)
            return EXCEPTION_EXECUTE_HANDLER;
        ++exception->ContextRecord->Rip;
        return EXCEPTION_CONTINUE_EXECUTION;
    };
    // Faults written in assembly, so that no sanitizer sees them first.
    const auto writesToNowhere = [](void*) { asm volatile("movl $1, 0x30" ::: "memory"); };
    const auto breaks = [](void* after)
    {
        asm volatile("int3");
        *static_cast<bool*>(after) = true;
    };
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ(CallGuarded(writesToNowhere, nullptr, filter), EXCEPTION_ACCESS_VIOLATION);
        EXPECT_EQ(address, 0x30u);
    }
    bool wentOn = false;
    EXPECT_EQ(CallGuarded(breaks, &wentOn, filter), 0u);
    EXPECT_EQ(seen, EXCEPTION_BREAKPOINT);
    EXPECT_TRUE(wentOn);

    ChildProcess unguarded(
        [&]
        {
            SetUnhandledExceptionFilter(filter);
            writesToNowhere(nullptr);
            return 0;
        });
    EXPECT_EQ(unguarded.Wait(), 1);
}

// A full disk has no room for what a library writes there, as for the graphics driver's shaders.
TEST(Exceptions, DontComeOfSharedFilesThatAreTooShort)
{
    const TestRoot root;
    const int file = open((root / "file").c_str(), O_RDWR | O_CREAT, 0600);
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &before);     // as in that driver's threads
    const auto failure = [file](int kind)
    {
        constexpr size_t SIZE = 3 << 12;
        void* const pages = mmap(nullptr, SIZE, PROT_READ | PROT_WRITE, kind, file, 0);
        const auto use = [](void* start)
        {
            volatile char& byte = static_cast<char*>(start)[SIZE / 2];
            EXPECT_EQ(byte, 0);
            byte = 5;
            EXPECT_EQ(byte, 5);
        };
        const DWORD code =
            CallGuarded(use, pages, [](EXCEPTION_POINTERS*) -> LONG { return EXCEPTION_EXECUTE_HANDLER; });
        munmap(pages, SIZE);
        return code;
    };
    EXPECT_EQ(failure(MAP_SHARED), 0u);
    EXPECT_EQ(failure(MAP_PRIVATE), EXCEPTION_ACCESS_VIOLATION) << "a damaged program or library";
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    close(file);
}

TEST(Exceptions, DontComeOfPagesThatSeveralThreadsMissAtOnce)
{
    const TestRoot root;
    const int file = open((root / "file").c_str(), O_RDWR | O_CREAT, 0600);
    constexpr size_t SIZE = 1 << 12;
    constexpr int THREADS = 4;
    const auto play = [file]
    {
        SetUnhandledExceptionFilter(nullptr);
        int kept = 0;
        constexpr int TIMES = 50;
        for (int time = 0; time < TIMES; ++time)
        {
            void* const page = mmap(nullptr, SIZE, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
            volatile char* const bytes = static_cast<char*>(page);
            std::atomic<int> ready = 0;
            std::vector<std::thread> threads;
            for (int number = 0; number < THREADS; ++number)
                threads.emplace_back(
                    [&, number]
                    {
                        for (++ready; ready < THREADS;)
                            continue;
                        bytes[number] = 1;
                    });
            for (std::thread& thread : threads)
                thread.join();
            kept += bytes[0] + bytes[1] + bytes[2] + bytes[3];
            munmap(page, SIZE);
        }
        return kept == TIMES * THREADS ? 0 : 2;
    };
    EXPECT_EQ(ChildProcess(play).Wait(), 0);
    close(file);
}

TEST(Memory, OfPagesCanBeReservedAndReadWithCare)
{
    constexpr size_t SIZE = 1 << 20;
    char* region = static_cast<char*>(VirtualAlloc(nullptr, SIZE, MEM_RESERVE, PAGE_NOACCESS));
    ASSERT_TRUE(region);
    char bytes[8] = "";
    size_t read = 0;
    EXPECT_FALSE(ReadProcessMemory(GetCurrentProcess(), region + 4096, bytes, sizeof bytes, &read));
    ASSERT_EQ(VirtualAlloc(region + 4096, 4096, MEM_COMMIT, PAGE_READWRITE), region + 4096);
    region[4096 + 4095] = 5;
    EXPECT_TRUE(ReadProcessMemory(GetCurrentProcess(), region + 4096 + 4088, bytes, sizeof bytes, &read));
    EXPECT_EQ(bytes[7], 5);
    EXPECT_TRUE(VirtualFree(region, 0, MEM_RELEASE));
    EXPECT_FALSE(ReadProcessMemory(GetCurrentProcess(), region + 4096, bytes, sizeof bytes, &read));
}

// On a busy machine the first map is loaded before the heap is warm.
TEST(Memory, OfTheHeapIsGivenBackWhileItWarms)
{
    ChildProcess program(
        []
        {
            WinWarmHeap();
            _heapmin();
            Sleep(200);
            return 0;
        });
    EXPECT_EQ(program.Wait(), 0);
}

TEST(Clocks, ConvertCalendarTimes)
{
    const struct
    {
        SYSTEMTIME time;
        uint64_t ticks;
    } cases[] = {
        {{1601, 1, 1, 1, 0, 0, 0, 0}, 0},
        {{1970, 1, 4, 1, 0, 0, 0, 0}, 116444736000000000},
        {{2000, 2, 2, 29, 23, 59, 59, 999}, 125963423999990000},
    };
    for (const auto& c : cases)
    {
        FILETIME file;
        ASSERT_TRUE(SystemTimeToFileTime(&c.time, &file));
        EXPECT_EQ(uint64_t{file.dwHighDateTime} << 32 | file.dwLowDateTime, c.ticks);
        SYSTEMTIME back;
        ASSERT_TRUE(FileTimeToSystemTime(&file, &back));
        EXPECT_EQ(memcmp(&back, &c.time, sizeof back), 0) << c.ticks;
    }
    const SYSTEMTIME never = {2001, 2, 0, 29, 0, 0, 0, 0};
    FILETIME file;
    EXPECT_FALSE(SystemTimeToFileTime(&never, &file));
}

// What the list of processes shows of this one, blanks between the words.
std::string ShownOptions()
{
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::string text(std::istreambuf_iterator<char>(file), {});
    std::replace(text.begin(), text.end(), '\0', ' ');
    return text;
}

TEST(Processes, ForgetTheValueOfAnOption)
{
    const std::vector<std::string> forms[] = {{"-password=a secret"},          {"/Password", "a secret"},
                                              {"-password:a secret"},          {"-passworda secret"},
                                              {"--password=a secret"},         {"--password", "a secret"},
                                              {"-windowed-password=a secret"}, {"-password=a secret", "-password="}};
    for (std::vector<std::string> words : forms)
    {
        words.insert(words.begin(),
                     {"/proc/self/exe", "--gtest_also_run_disabled_tests", "--gtest_filter=DISABLED_Processes.Forget"});
        words.push_back("-email=player@example.com");
        EXPECT_EQ(ChildProcess(words).Wait(), 0) << words[3];
    }
}

TEST(DISABLED_Processes, Forget)
{
    EXPECT_NE(ShownOptions().find("a secret"), std::string::npos);
    EXPECT_NE(std::u16string(GetCommandLineW()).find(u"a secret"), std::string::npos);
    WinForgetOption("password");
    EXPECT_EQ(ShownOptions().find("secret"), std::string::npos);
    EXPECT_EQ(std::u16string(GetCommandLineW()).find(u"secret"), std::string::npos);
    EXPECT_NE(ShownOptions().find(" -email=player@example.com"), std::string::npos);
}

// Ctrl+C, the end of the terminal, and that of the processors' time that the user has.
TEST(Processes, EndInOrderWhoeverEndsThem)
{
    constexpr int IN_ORDER = 3, GOES_ON = 4;
    const struct
    {
        int signal;
        void (*before)(int);
        int ends;
    } cases[] = {{SIGTERM, SIG_DFL, IN_ORDER}, {SIGINT, SIG_DFL, IN_ORDER}, {SIGHUP, SIG_DFL, IN_ORDER},
                 {SIGXCPU, SIG_DFL, IN_ORDER}, {SIGINT, SIG_IGN, GOES_ON},  {SIGHUP, SIG_IGN, GOES_ON}};
    for (const auto& each : cases)
    {
        ChildProcess process(
            [&]
            {
                std::signal(each.signal, each.before);
                WinCallAtSessionEnd([] { _exit(IN_ORDER); });
                raise(each.signal);
                Sleep(each.ends == IN_ORDER ? INFINITE : 200);
                return GOES_ON;
            });
        EXPECT_EQ(process.Wait(), each.ends) << strsignal(each.signal);
    }
}

TEST(Processes, GetTheirWordsAndTellTheirEnd)
{
    char16_t line[] = u"/bin/sh -c \"test \\\"$0\\\" = 'a b' && exit 5\" \"a b\"";
    PROCESS_INFORMATION process = {};
    STARTUPINFOW startup = {sizeof startup};
    ASSERT_TRUE(CreateProcessW(nullptr, line, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    EXPECT_EQ(WaitForSingleObject(process.hProcess, INFINITE), WAIT_OBJECT_0);
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(process.hProcess, &code));
    EXPECT_EQ(code, 5u);
    CloseHandle(process.hProcess);
    CloseHandle(process.hThread);

    char16_t missing[] = u"C:\\no\\such\\program.exe -x";
    EXPECT_FALSE(CreateProcessW(nullptr, missing, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(Processes, HearSignalsThatThisOneIgnores)
{
    const auto before = std::signal(SIGPIPE, SIG_IGN);
    char16_t line[] = u"/bin/sh -c \"kill -PIPE $$; exit 5\"";
    PROCESS_INFORMATION process = {};
    STARTUPINFOW startup = {sizeof startup};
    ASSERT_TRUE(CreateProcessW(nullptr, line, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    std::signal(SIGPIPE, before);
    EXPECT_EQ(WaitForSingleObject(process.hProcess, INFINITE), WAIT_OBJECT_0);
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(process.hProcess, &code));
    EXPECT_EQ(code, 128u + SIGPIPE);
    CloseHandle(process.hProcess);
    CloseHandle(process.hThread);
}

// While it lives, no thread can start.
class NoMoreThreads
{
public:
    NoMoreThreads()
    {
        pthread_getattr_default_np(&m_before);
        pthread_attr_t huge;
        pthread_attr_init(&huge);
        pthread_attr_setstacksize(&huge, size_t{1} << 50);
        EXPECT_EQ(pthread_setattr_default_np(&huge), 0);
        pthread_attr_destroy(&huge);
    }
    ~NoMoreThreads()
    {
        pthread_setattr_default_np(&m_before);
        pthread_attr_destroy(&m_before);
    }

private:
    pthread_attr_t m_before;
};

TEST(Processes, GoOnWithoutThreadsThatOnlyHelp)
{
    ChildProcess process(
        []
        {
            const NoMoreThreads none;
            WinCallAtSessionEnd([] {});
            DisplayMethodStart();
            return 0;
        });
    EXPECT_EQ(process.Wait(), 0);
}

TEST(Processes, DontStartWhereNobodyCouldWaitForThem)
{
    const NoMoreThreads none;
    char16_t line[] = u"/bin/sleep 100";
    PROCESS_INFORMATION process = {};
    STARTUPINFOW startup = {sizeof startup};
    EXPECT_FALSE(CreateProcessW(nullptr, line, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "it is still there";
}

TEST(Processes, WriteIntoPipesAndAreEnded)
{
    HANDLE input[2], output[2];
    SECURITY_ATTRIBUTES inherited = {sizeof inherited, nullptr, TRUE};
    ASSERT_TRUE(CreatePipe(&input[0], &input[1], &inherited, 0));
    ASSERT_TRUE(CreatePipe(&output[0], &output[1], &inherited, 0));
    STARTUPINFOW startup = {.cb = sizeof startup,
                            .dwFlags = STARTF_USESTDHANDLES,
                            .hStdInput = input[0],
                            .hStdOutput = output[1],
                            .hStdError = output[1]};
    char16_t line[] = u"/bin/sh -c \"cat; echo error >&2; exec sleep 100\"";
    PROCESS_INFORMATION process = {};
    ASSERT_TRUE(CreateProcessW(nullptr, line, nullptr, nullptr, TRUE, 0, nullptr, nullptr, &startup, &process));
    for (const HANDLE handle : {input[0], output[1], process.hThread})
        CloseHandle(handle);
    EXPECT_TRUE(WriteFile(input[1], "one ", 4, nullptr, nullptr));
    CloseHandle(input[1]);

    std::string text;
    char bytes[100];
    DWORD count = 0;
    while (text.find("error") == text.npos && ReadFile(output[0], bytes, sizeof bytes, &count, nullptr))
        text.append(bytes, count);
    EXPECT_EQ(text, "one error\n");

    EXPECT_TRUE(TerminateProcess(process.hProcess, 7));
    EXPECT_EQ(WaitForSingleObject(process.hProcess, INFINITE), WAIT_OBJECT_0);
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(process.hProcess, &code));
    EXPECT_EQ(code, 7u);
    EXPECT_FALSE(TerminateProcess(process.hProcess, 8));
    EXPECT_FALSE(ReadFile(output[0], bytes, sizeof bytes, &count, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_BROKEN_PIPE);
    CloseHandle(process.hProcess);
    CloseHandle(output[0]);
}
