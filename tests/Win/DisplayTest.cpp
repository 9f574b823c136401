// Real input: a window on a display, with keys and mouse driven from outside.
#include "Support/OnDisplay.h"
#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <chrono>
#include <functional>
#include <thread>
#include <vector>

namespace
{
std::vector<MSG> s_seen;

LRESULT Keep(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    s_seen.push_back({window, message, wParam, lParam});
    return DefWindowProcW(window, message, wParam, lParam);
}

bool PumpUntil(const std::function<bool()>& done)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!done())
    {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
            DispatchMessage(&message);
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

const MSG* Find(UINT message)
{
    for (const MSG& seen : s_seen)
        if (seen.message == message)
            return &seen;
    return nullptr;
}

// Drives the display while the window's messages go on, until the message given arrives.
bool Drive(const std::string& commands, UINT until)
{
    s_seen.clear();
    bool ended = false;
    std::thread driver([&] { ended = std::system(("xdotool " + commands).c_str()) == 0; });
    const bool came = PumpUntil([&] { return Find(until) != nullptr; });
    driver.join();
    return came && ended;
}

HWND OpenWindow()
{
    const WNDCLASSW windowClass = {
        .lpfnWndProc = Keep, .hCursor = LoadCursorW(nullptr, IDC_ARROW), .lpszClassName = u"Dramhold_Test_Class"};
    RegisterClassW(&windowClass);
    const HWND window = CreateWindowExW(0, u"Dramhold_Test_Class", u"Scene", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100,
                                        408, 332, 0, nullptr, nullptr, nullptr);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_SETFOCUS) != nullptr; }));
    return window;
}

std::u16string Typed()
{
    std::u16string typed;
    for (const MSG& seen : s_seen)
        if (seen.message == WM_CHAR)
            typed += static_cast<char16_t>(seen.wParam);
    return typed;
}
}     // namespace

TEST(Display, KeysMouseAndFocus)
{
    EXPECT_TRUE(PassesOnDisplay("DISABLED_Scene.KeysMouseAndFocus"));
}
TEST(Display, FrenchLayoutAndDeadKeys)
{
    EXPECT_TRUE(PassesOnDisplay("DISABLED_Scene.FrenchLayoutAndDeadKeys", "setxkbmap fr"));
}

TEST(DISABLED_Scene, KeysMouseAndFocus)
{
    const HWND window = OpenWindow();

    ASSERT_TRUE(Drive("key --clearmodifiers Q key KP_Home key Escape", WM_KEYUP));
    ASSERT_TRUE(PumpUntil([] { return s_seen.back().message == WM_KEYUP && s_seen.back().wParam == VK_ESCAPE; }));
    EXPECT_EQ(Typed(), u"Q\x1B");
    const MSG* key = Find(WM_KEYDOWN);
    EXPECT_EQ(key->wParam, static_cast<WPARAM>(VK_SHIFT));

    // The client area's place on the screen is what the window believes.
    POINT place = {40, 50};
    ClientToScreen(window, &place);
    const std::string target = std::to_string(place.x) + " " + std::to_string(place.y);
    ASSERT_TRUE(Drive("mousemove " + target + " click 1 click 4 click 3", WM_RBUTTONUP));
    EXPECT_EQ(Find(WM_LBUTTONDOWN)->lParam, MakeLParam(40, 50));
    EXPECT_EQ(HiShort(Find(WM_MOUSEWHEEL)->wParam), 120);
    EXPECT_EQ(Find(WM_MOUSEWHEEL)->lParam, MakeLParam(place.x, place.y));

    // A cursor that is hidden and put back after each move tells how far the mouse went.
    const POINT centre = {300, 300};
    SetCursorPos(centre.x, centre.y);
    ShowCursor(FALSE);
    s_seen.clear();
    POINT moved = {};
    std::thread driver([] { std::system("for i in 1 2 3 4 5 6 7 8; do xdotool mousemove_relative -- 25 -10; done"); });
    EXPECT_TRUE(PumpUntil(
        [&]
        {
            for (const MSG& seen : s_seen)
            {
                if (seen.message != WM_MOUSEMOVE)
                    continue;
                POINT point = {LoShort(static_cast<uintptr_t>(seen.lParam)),
                               HiShort(static_cast<uintptr_t>(seen.lParam))};
                ClientToScreen(window, &point);
                moved = {moved.x + point.x - centre.x, moved.y + point.y - centre.y};
                SetCursorPos(centre.x, centre.y);
            }
            s_seen.clear();
            return moved.x >= 200;
        }));
    driver.join();
    EXPECT_EQ(moved.x, 200);
    EXPECT_EQ(moved.y, -80);
    ShowCursor(TRUE);

    // Another window takes the focus while keys are held: nobody releases them here.
    ASSERT_TRUE(Drive("keydown a keydown b", WM_CHAR));
    s_seen.clear();
    const HWND other = CreateWindowExW(0, u"Dramhold_Test_Class", u"Other", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 10, 10,
                                       200, 100, 0, nullptr, nullptr, nullptr);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_KILLFOCUS) != nullptr; }));
    EXPECT_EQ(Find(WM_KILLFOCUS)->hwnd, window);
    EXPECT_EQ(Find(WM_KEYUP), nullptr);
    DestroyWindow(other);
    DestroyWindow(window);
}

TEST(DISABLED_Scene, FrenchLayoutAndDeadKeys)
{
    OpenWindow();
    // By key number, as fingers do: the key of Q on the US layout, then the circumflex and E.
    ASSERT_TRUE(Drive("key 24 key 34 key 26", WM_KEYUP));
    ASSERT_TRUE(PumpUntil([] { return Typed().size() >= 2; }));
    EXPECT_EQ(Typed(), u"a\u00ea");
    EXPECT_EQ(LoShort(static_cast<uintptr_t>(Find(WM_KEYDOWN)->lParam) >> 16) & 0xFF, 0x10);
}
