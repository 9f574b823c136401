#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

namespace
{
using namespace std::chrono_literals;
using WinInject::Button;

// A window without a display whose messages are kept as they reach its procedure.
class Window : public testing::Test
{
protected:
    void SetUp() override
    {
        const WNDCLASSW windowClass = {.style = CS_DBLCLKS, .lpfnWndProc = Procedure, .lpszClassName = u"Test"};
        RegisterClassW(&windowClass);
        window =
            CreateWindowExW(0, u"Test", u"Title", WS_OVERLAPPEDWINDOW, 100, 100, 308, 232, 0, nullptr, nullptr, this);
        ASSERT_TRUE(window);
        seen.clear();
    }
    void TearDown() override
    {
        WinInject::Focus(window, false);     // releases every key
        DestroyWindow(window);
        for (MSG left; PeekMessage(&left, 0, 0, 0, PM_REMOVE);)
            ;
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        if (message == WM_CREATE)
            SetWindowLongPtr(
                window, GWLP_USERDATA,
                reinterpret_cast<intptr_t>(reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpCreateParams));
        if (auto* test = reinterpret_cast<Window*>(GetWindowLongPtr(window, GWLP_USERDATA)))
            test->seen.push_back({window, message, wParam, lParam});
        return DefWindowProcW(window, message, wParam, lParam);
    }

    void Pump()
    {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
            DispatchMessage(&message);
    }
    std::vector<UINT> Seen() const
    {
        std::vector<UINT> messages;
        for (const MSG& message : seen)
            if (message.message != WM_SETCURSOR)
                messages.push_back(message.message);
        return messages;
    }

    HWND window = 0;
    std::vector<MSG> seen;
};

using Messages = std::vector<UINT>;
}     // namespace

TEST_F(Window, PostsOfEachThreadArriveOnceAndInOrder)
{
    constexpr int THREADS = 4;
    constexpr int POSTS = 5000;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < THREADS; ++thread)
        threads.emplace_back(
            [this, thread]
            {
                for (int i = 0; i < POSTS; ++i)
                    PostMessage(window, WM_USER, static_cast<WPARAM>(thread), i);
            });
    int next[THREADS] = {};
    for (int taken = 0; taken < THREADS * POSTS; ++taken)
    {
        MSG message;
        ASSERT_TRUE(GetMessage(&message, 0, 0, 0));
        ASSERT_EQ(message.lParam, next[message.wParam]++);
    }
    for (std::thread& thread : threads)
        thread.join();
    MSG none;
    EXPECT_FALSE(PeekMessage(&none, 0, 0, 0, PM_REMOVE));
}

TEST_F(Window, WaitsForTimersAndPostsAndEndsOnQuit)
{
    const auto start = std::chrono::steady_clock::now();
    SetTimer(window, 7, 20, nullptr);
    MSG message;
    for (int tick = 0; tick < 2; ++tick)
    {
        ASSERT_TRUE(GetMessage(&message, 0, 0, 0));
        EXPECT_EQ(message.message, WM_TIMER);
        EXPECT_EQ(message.wParam, 7u);
    }
    EXPECT_GE(std::chrono::steady_clock::now() - start, 40ms);
    KillTimer(window, 7);

    std::thread other(
        [this]
        {
            std::this_thread::sleep_for(10ms);
            PostMessage(window, WM_USER, 1, 0);
        });
    ASSERT_TRUE(GetMessage(&message, 0, 0, 0));
    EXPECT_EQ(message.message, WM_USER);
    other.join();

    // What was posted before comes first.
    PostQuitMessage(3);
    PostMessage(window, WM_USER, 2, 0);
    EXPECT_TRUE(GetMessage(&message, 0, 0, 0));
    EXPECT_FALSE(GetMessage(&message, 0, 0, 0));
    EXPECT_EQ(message.wParam, 3u);
}

TEST_F(Window, KeysCarryPlaceRepeatAndRelease)
{
    const struct
    {
        int scanCode;
        bool down;
        UINT message;
        int key;
        uint32_t data;
    } steps[] = {
        {0x1E, true, WM_KEYDOWN, 'A', 0x001E0001},     {0x1E, true, WM_KEYDOWN, 'A', 0x401E0001},
        {0x1E, false, WM_KEYUP, 'A', 0xC01E0001},      {0x147, true, WM_KEYDOWN, VK_HOME, 0x01470001},
        {0x147, false, WM_KEYUP, VK_HOME, 0xC1470001}, {0x38, true, WM_SYSKEYDOWN, VK_MENU, 0x00380001},
        {0x21, true, WM_SYSKEYDOWN, 'F', 0x00210001},  {0x21, false, WM_SYSKEYUP, 'F', 0xC0210001},
        {0x38, false, WM_KEYUP, VK_MENU, 0xC0380001},
    };
    for (const auto& step : steps)
    {
        seen.clear();
        WinInject::Key(window, step.scanCode, step.down);
        Pump();
        ASSERT_FALSE(seen.empty());
        EXPECT_EQ(seen[0].message, step.message) << std::hex << step.scanCode;
        EXPECT_EQ(seen[0].wParam, static_cast<WPARAM>(step.key)) << std::hex << step.scanCode;
        EXPECT_EQ(static_cast<uint32_t>(seen[0].lParam), step.data) << std::hex << step.scanCode;
    }
}

TEST_F(Window, AltEnterAsksForTheKeyMenuAndAltF4Closes)
{
    WinInject::Key(window, 0x38, true);
    WinInject::Key(window, 0x1C, true);
    Pump();
    const MSG& last = seen.back();
    EXPECT_EQ(last.message, WM_SYSCOMMAND);
    EXPECT_EQ(last.wParam, SC_KEYMENU);
    EXPECT_EQ(last.lParam, 13);

    WinInject::Key(window, 0x3E, true);
    Pump();
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(Window, ControlKeysTypeTheirCharacters)
{
    WinInject::Key(window, 0x0E, true);
    WinInject::Key(window, 0x1D, true);
    WinInject::Key(window, 0x2E, true);
    WinInject::Text(window, u"\u0441");     // what a Russian layout has on that key
    WinInject::Text(window, u"\u00e9");
    Pump();
    std::u16string typed;
    for (const MSG& message : seen)
        if (message.message == WM_CHAR)
            typed += static_cast<char16_t>(message.wParam);
    EXPECT_EQ(typed, u"\b\x03\u00e9");
}

TEST_F(Window, KeysHeldWhenAWindowGoesAreNotHeldForTheNext)
{
    for (const int scanCode : {0x38, 0x1C})
        WinInject::Key(window, scanCode, true);
    Pump();
    EXPECT_LT(GetKeyState(VK_MENU), 0);
    WinInject::Focus(window, true);     // the host tells of a new window only
    WinInject::Key(window, 0x1C, true);
    WinInject::Text(window, u"a");
    seen.clear();
    Pump();
    EXPECT_EQ(Seen(), (Messages{WM_ACTIVATEAPP, WM_ACTIVATE, WM_SETFOCUS, WM_KEYDOWN, WM_CHAR, WM_CHAR}));
    EXPECT_EQ(seen[3].lParam, 0x001C0001);
    EXPECT_GE(GetKeyState(VK_MENU), 0);
}

TEST_F(Window, ShiftIsDownWhileOneOfItsKeysIs)
{
    const struct
    {
        int scanCode;
        bool down;
        bool isHeld;
    } steps[] = {{0x2A, true, true}, {0x36, true, true}, {0x2A, false, true}, {0x36, false, false}};
    for (const auto& step : steps)
    {
        WinInject::Key(window, step.scanCode, step.down);
        Pump();
        EXPECT_EQ(GetKeyState(VK_SHIFT) < 0, step.isHeld) << std::hex << step.scanCode;
    }
}

TEST_F(Window, MouseMessagesTellDoubleClicksAndScreenPositionsOfTheWheel)
{
    WinInject::MouseMove(window, 10, 20);
    for (int click = 0; click < 3; ++click)
    {
        WinInject::MouseButton(window, Button::LEFT, true);
        WinInject::MouseButton(window, Button::LEFT, false);
    }
    WinInject::MouseButton(window, Button::EXTRA_2, true);
    WinInject::MouseButton(window, Button::EXTRA_2, false);
    WinInject::MouseWheel(window, -120);
    Pump();
    EXPECT_EQ(Seen(), (Messages{WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP,
                                WM_LBUTTONDOWN, WM_LBUTTONUP, WM_XBUTTONDOWN, WM_XBUTTONUP, WM_MOUSEWHEEL}));
    const MSG& wheel = seen.back();
    POINT origin = {};
    ClientToScreen(window, &origin);
    EXPECT_EQ(HiShort(wheel.wParam), -120);
    EXPECT_EQ(LoShort(static_cast<uintptr_t>(wheel.lParam)), origin.x + 10);
    EXPECT_EQ(HiShort(static_cast<uintptr_t>(wheel.lParam)), origin.y + 20);
}

TEST_F(Window, HearsThatTheMouseLeftHoweverFastItWas)
{
    for (const bool asksLate : {false, true})
    {
        TRACKMOUSEEVENT request = {sizeof(request), TME_LEAVE, window, 0};
        WinInject::MouseMove(window, 10, 20);
        if (!asksLate)
            TrackMouseEvent(&request);
        WinInject::MouseLeave(window);
        if (asksLate)
            TrackMouseEvent(&request);
        WinInject::MouseLeave(window);     // asked for once
        seen.clear();
        Pump();
        EXPECT_EQ(Seen(), (Messages{WM_MOUSEMOVE, WM_MOUSELEAVE})) << asksLate;
    }
}

TEST_F(Window, PlacementKeepsClientAreaAndFrameApart)
{
    RECT client, whole;
    GetClientRect(window, &client);
    EXPECT_EQ(client.right, 300);
    EXPECT_EQ(client.bottom, 200);
    ShowWindow(window, SW_SHOW);
    Pump();
    seen.clear();

    MoveWindow(window, 50, 60, 308, 232, TRUE);
    EXPECT_EQ(Seen(), Messages{WM_MOVE});     // its size is the same
    GetWindowRect(window, &whole);
    EXPECT_EQ(whole.left, 50);
    EXPECT_EQ(whole.bottom, 60 + 232);

    seen.clear();
    ShowWindow(window, SW_MINIMIZE);
    ShowWindow(window, SW_MINIMIZE);
    ShowWindow(window, SW_RESTORE);
    EXPECT_EQ(Seen(), (Messages{WM_SIZE, WM_SIZE}));     // there and back

    // A minimised window comes back where it was put meanwhile.
    ShowWindow(window, SW_MINIMIZE);
    MoveWindow(window, 70, 80, 408, 332, TRUE);
    EXPECT_TRUE(IsIconic(window));
    ShowWindow(window, SW_RESTORE);
    EXPECT_FALSE(IsIconic(window));
    GetWindowRect(window, &whole);
    EXPECT_EQ(whole.left, 70);
    EXPECT_EQ(whole.right, 70 + 408);

    WinInject::Size(window, 640, 480);
    Pump();
    EXPECT_EQ(LoShort(static_cast<uintptr_t>(seen.back().lParam)), 640);

    WinInject::Size(window, 790, 580);     // the desktop has maximised it, of which nobody has heard yet
    WinSetFullScreen(window, 800, 600);
    Pump();
    EXPECT_EQ(LoShort(static_cast<uintptr_t>(seen.back().lParam)), 800) << "an older size arrives last";
    GetWindowRect(window, &whole);
    EXPECT_EQ(whole.right, 800);
    WinSetFullScreen(window, 0, 0);
    GetClientRect(window, &client);
    EXPECT_EQ(client.right, 790);
}

TEST_F(Window, TakesItsMessagesWithItWhenItGoes)
{
    PostMessage(window, WM_USER, 0, 0);
    SetTimer(window, 1, 10, nullptr);
    DestroyWindow(window);
    std::this_thread::sleep_for(15ms);
    MSG message;
    EXPECT_FALSE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));
    EXPECT_FALSE(PostMessage(window, WM_USER, 0, 0));
    EXPECT_EQ(Seen().back(), WM_NCDESTROY);
}
