// Smaller services of the system.
#include "Platform/Os/OsClipboard.h"
#include "Platform/Os/OsException.h"
#include "Platform/Os/OsSingleInstance.h"
#include "Platform/Os/OsTime.h"
#include "Support/OnDisplay.h"
#include "Win/Clipboard.h"
#include "Win/Window.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

TEST(OsTime, ConvertsFieldsAndPackedDates)
{
    OsTimeFields fields;
    OsTimeFileTimeToFields(&fields, OsPackedDateToFileTime(0));
    EXPECT_EQ(fields.year, 1900u);
    EXPECT_EQ(fields.day, 1u);
    EXPECT_EQ(fields.dayOfWeek, 1u);
    OsTimeFileTimeToFields(&fields, OsPackedDateToFileTime((23 * 60 + 59) << 16 | 36583));
    EXPECT_EQ(fields.year, 2000u);
    EXPECT_EQ(fields.month, 2u);
    EXPECT_EQ(fields.day, 29u);
    EXPECT_EQ(fields.minute, 59u);
    EXPECT_EQ(OsTimeFieldsToFileTime(fields), OsPackedDateToFileTime((23 * 60 + 59) << 16 | 36583));
    fields.month = 13;
    EXPECT_EQ(OsTimeFieldsToFileTime(fields), 0u);
    fields.month = 0x10002;
    EXPECT_EQ(OsTimeFieldsToFileTime(fields), 0u);
}

TEST(OsClipboard, CutsTextAndAlwaysEndsIt)
{
    ASSERT_TRUE(OsClipboardSetText(u"0123456789"));
    const struct
    {
        size_t most;
        const char16_t* text;
    } cases[] = {{5, u"0123"}, {1, u""}, {11, u"0123456789"}, {1000, u"0123456789"}};
    for (const auto& c : cases)
    {
        Array<char16_t> text;
        EXPECT_EQ(OsClipboardGetText(c.most, &text), std::u16string_view(c.text).size() + 1);
        EXPECT_EQ(std::u16string(text.Data()), c.text);
    }
}

// Whether the call gets the clipboard though another thread has it when it begins. That one may be kept from its processor
// for longer than anybody waits: so one time of several is enough.
static bool GetsClipboardOfOthers(const std::function<bool()>& call)
{
    for (int time = 0; time < 10; ++time)
    {
        std::atomic<bool> isOpen = false;
        std::thread other(
            [&]
            {
                EXPECT_TRUE(OpenClipboard(0));
                isOpen = true;
                isOpen.notify_one();
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                CloseClipboard();
            });
        isOpen.wait(false);
        const bool isDone = call();
        other.join();
        if (isDone)
            return true;
    }
    return false;
}

TEST(OsClipboard, WaitsForOthersWhoHaveItForAMoment)
{
    EXPECT_TRUE(GetsClipboardOfOthers([] { return OsClipboardSetText(u"new"); }));
    EXPECT_TRUE(GetsClipboardOfOthers(
        []
        {
            Array<char16_t> text;
            return OsClipboardGetText(100, &text) == 4;
        }));
}

TEST(OsException, StepsOverStrayBreakpointsOnly)
{
    const struct
    {
        DWORD code;
        uint8_t bytes[2];
        LONG answer;
    } cases[] = {
        {EXCEPTION_BREAKPOINT, {0xCC, 0x90}, EXCEPTION_CONTINUE_EXECUTION},
        {EXCEPTION_BREAKPOINT, {0xCC, 0xC3}, EXCEPTION_EXECUTE_HANDLER},
        {EXCEPTION_BREAKPOINT, {0xCC, 0xCC}, EXCEPTION_EXECUTE_HANDLER},
        {EXCEPTION_ACCESS_VIOLATION, {0xCC, 0x90}, EXCEPTION_EXECUTE_HANDLER},
    };
    for (const auto& c : cases)
    {
        CONTEXT context = {};
        context.Rip = 100;
        EXCEPTION_RECORD record = {};
        record.ExceptionCode = c.code;
        record.ExceptionAddress = const_cast<uint8_t*>(c.bytes);
        EXCEPTION_POINTERS exception = {&record, &context};
        EXPECT_EQ(OsFilterBreakpoint(&exception), c.answer);
        EXPECT_EQ(context.Rip, c.answer == EXCEPTION_CONTINUE_EXECUTION ? 101u : 100u);
    }
}

// ---------------------------------------------------------------------------------------- single instance

namespace
{
std::string Self(const std::string& test)
{
    return "/proc/" + std::to_string(getpid()) +
           "/exe --gtest_also_run_disabled_tests --gtest_filter=DISABLED_Instance." + test;
}
std::string Title()
{
    const char* title = getenv("KY_TEST_TITLE");
    return title ? title : "Test " + std::to_string(getpid());
}
}     // namespace

TEST(OsSingleInstance, TakesOverFromAnInstanceThatEnds)
{
    setenv("KY_TEST_TITLE", Title().c_str(), 1);
    FILE* other = popen(Self("StaysForAMoment").c_str(), "r");
    char line[256];
    while (fgets(line, sizeof(line), other) && std::string(line) != "owned\n")
        ;
    EXPECT_EQ(OsSingleInstanceCheck(Title().c_str()), OsInstance::ONLY);
    EXPECT_EQ(pclose(other), 0);
    unsetenv("KY_TEST_TITLE");
}
TEST(DISABLED_Instance, StaysForAMoment)
{
    EXPECT_EQ(OsSingleInstanceCheck(Title().c_str()), OsInstance::ONLY);
    puts("owned");
    fflush(stdout);
    Sleep(300);
}

// The wait then succeeds plainly, where else it tells that the owner is gone.
TEST(OsSingleInstance, TakesOverFromAnInstanceThatLetsGo)
{
    const std::string title = Title() + " released";
    const HANDLE mutex = CreateMutexA(nullptr, TRUE, ("DH-Mutex-Window-" + title).c_str());
    std::atomic<bool> hasAnswer = false;
    std::thread second(
        [&]
        {
            EXPECT_EQ(OsSingleInstanceCheck(title.c_str()), OsInstance::ONLY);
            hasAnswer = true;
        });
    Sleep(50);
    EXPECT_FALSE(hasAnswer);
    EXPECT_TRUE(ReleaseMutex(mutex));
    second.join();
    CloseHandle(mutex);
}

// A killed client may keep its window and the mutex for a while, and a stopped one is as silent. One that the player has just
// closed even answers.
TEST_ON_DISPLAY(OsSingleInstance, TakesOverThoughTheOthersWindowIsStillThere)
{
    const std::string title = Title();
    setenv("KY_TEST_TITLE", title.c_str(), 1);
    for (const bool answers : {false, true})
    {
        FILE* other = popen(("echo $$; exec " + Self("ShowsAWindow")).c_str(), "r");
        char line[256] = "";
        ASSERT_TRUE(fgets(line, sizeof line, other));
        const pid_t process = std::atoi(line);
        while (fgets(line, sizeof line, other) && std::string(line) != "shown\n")
            ;
        const auto isFound = [&]
        { return !EnumWindows(OsSingleInstanceEnumProc, reinterpret_cast<LPARAM>(title.c_str())); };
        for (int turn = 0; turn < 1000 && !isFound(); ++turn)
            Sleep(10);
        EXPECT_TRUE(isFound());
        if (!answers)
            kill(process, SIGSTOP);
        std::atomic<bool> hasAnswer = false;
        std::thread second(
            [&]
            {
                EXPECT_EQ(OsSingleInstanceCheck(title.c_str()), OsInstance::ONLY);
                hasAnswer = true;
            });
        Sleep(700);
        EXPECT_FALSE(hasAnswer);
        kill(process, SIGKILL);
        second.join();
        pclose(other);
    }
    unsetenv("KY_TEST_TITLE");
}
TEST(DISABLED_Instance, ShowsAWindow)
{
    const std::string title = Title();
    ASSERT_EQ(OsSingleInstanceCheck(title.c_str()), OsInstance::ONLY);
    const WNDCLASSW windowClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Dramhold_Dx_Window_Class"};
    RegisterClassW(&windowClass);
    CreateWindowExW(0, windowClass.lpszClassName, std::u16string(title.begin(), title.end()).c_str(),
                    WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300, 200, 0, nullptr, nullptr, nullptr);
    puts("shown");
    fflush(stdout);
    for (int turn = 0; turn < 12000; ++turn)
    {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
            DispatchMessage(&message);
        Sleep(5);
    }
}

TEST_ON_DISPLAY(OsSingleInstance, ShowsTheWindowOfTheOther)
{
    setenv("KY_TEST_TITLE", Title().c_str(), 1);
    ASSERT_EQ(OsSingleInstanceCheck(Title().c_str()), OsInstance::ONLY);
    const WNDCLASSW windowClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Dramhold_Dx_Window_Class"};
    RegisterClassW(&windowClass);
    const std::string title = Title();
    const HWND window =
        CreateWindowExW(0, windowClass.lpszClassName, std::u16string(title.begin(), title.end()).c_str(),
                        WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300, 200, 0, nullptr, nullptr, nullptr);
    const HWND other = CreateWindowExW(0, windowClass.lpszClassName, u"Other", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0,
                                       300, 200, 0, nullptr, nullptr, nullptr);
    const auto pumpUntil = [](const auto& done)
    {
        for (int turn = 0; turn < 2000 && !done(); ++turn)
        {
            for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
                DispatchMessage(&message);
            Sleep(5);
        }
        return done();
    };
    ShowWindow(window, SW_MINIMIZE);
    ASSERT_TRUE(pumpUntil([&] { return IsIconic(window) && GetForegroundWindow() == other; }));
    std::atomic<int> result = -1;
    std::thread second([&] { result = std::system(Self("FindsIt").c_str()); });
    EXPECT_TRUE(pumpUntil([&] { return GetForegroundWindow() == window && !IsIconic(window); }));
    EXPECT_TRUE(pumpUntil([&] { return result != -1; }));
    EXPECT_EQ(result, 0);
    second.join();
    DestroyWindow(other);
    DestroyWindow(window);
}
TEST(DISABLED_Instance, FindsIt)
{
    EXPECT_EQ(OsSingleInstanceCheck(Title().c_str()), OsInstance::SHOWN);
}
