// Real input: a window on a display, with keys and mouse driven from outside.
#include "Support/ChildProcess.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Win/Clipboard.h"
#include "Win/Imm.h"
#include "Win/InputInt.h"
#include "Win/Session.h"
#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <thread>
#include <vector>

#include <SDL2/SDL_events.h>
#include <SDL2/SDL_syswm.h>
#include <X11/XKBlib.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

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
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(100);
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

HWND ShowScene(POINT corner = {100, 100})
{
    const WNDCLASSW windowClass = {.style = CS_DBLCLKS,
                                   .lpfnWndProc = Keep,
                                   .hCursor = LoadCursorW(nullptr, IDC_ARROW),
                                   .lpszClassName = u"Dramhold_Test_Class"};
    RegisterClassW(&windowClass);
    return CreateWindowExW(0, u"Dramhold_Test_Class", u"Scene", WS_OVERLAPPEDWINDOW | WS_VISIBLE, corner.x, corner.y,
                           408, 332, 0, nullptr, nullptr, nullptr);
}

HWND OpenWindow(POINT corner = {100, 100})
{
    const HWND window = ShowScene(corner);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_SETFOCUS) != nullptr; }));
    return window;
}

void SetStyle(HWND window, DWORD style)
{
    SetWindowLongPtr(window, GWL_STYLE, static_cast<intptr_t>(style | WS_VISIBLE));
    SetWindowPos(window, 0, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_FRAMECHANGED);
}

// Lets the window manager say what it has to say.
void Settle()
{
    int turns = 0;
    PumpUntil([&] { return ++turns > 100; });
}

using Area = std::array<int, 4>;     // of a client area on the screen: left, top, width, height

Area BelievedArea(HWND window)
{
    POINT corner = {};
    RECT client = {};
    ClientToScreen(window, &corner);
    GetClientRect(window, &client);
    return {corner.x, corner.y, client.right, client.bottom};
}

Area RealArea(HWND window)
{
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(WinHostWindow(window), &info);
    const auto& x11 = info.info.x11;
    XWindowAttributes real;
    XGetWindowAttributes(x11.display, x11.window, &real);
    Window child;
    XTranslateCoordinates(x11.display, x11.window, real.root, 0, 0, &real.x, &real.y, &child);
    return {real.x, real.y, real.width, real.height};
}

testing::AssertionResult StandsAt(HWND window, const Area& area)
{
    Settle();
    if (PumpUntil([&] { return RealArea(window) == area && BelievedArea(window) == area; }))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it stands at " << testing::PrintToString(RealArea(window))
                                       << " and believes " << testing::PrintToString(BelievedArea(window));
}

// What stands on the keys of these scan codes.
std::u16string KeyCaps(std::initializer_list<UINT> scanCodes)
{
    std::u16string caps;
    const HKL layout = GetKeyboardLayout(0);
    for (const UINT scanCode : scanCodes)
        caps += static_cast<char16_t>(
            MapVirtualKeyExW(MapVirtualKeyExW(scanCode, MAPVK_VSC_TO_VK, layout), MAPVK_VK_TO_CHAR, layout));
    return caps;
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

TEST_ON_DISPLAY(Display, KeysMouseAndFocus)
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
    ASSERT_TRUE(Drive("mousemove " + target + " click 1 click 2 click 9 click 4 click 3", WM_RBUTTONUP));
    EXPECT_EQ(Find(WM_LBUTTONDOWN)->lParam, MakeLParam(40, 50));
    EXPECT_TRUE(Find(WM_MBUTTONUP));
    EXPECT_EQ(HiShort(Find(WM_XBUTTONDOWN)->wParam), 2);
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
    EXPECT_TRUE(PumpUntil([] { return Find(WM_SETFOCUS) != nullptr; }));
    EXPECT_EQ(Find(WM_ACTIVATEAPP), nullptr) << "it is a window of the same program";
    DestroyWindow(other);
    DestroyWindow(window);
}

// A busy thread fetches its messages late.
TEST_ON_DISPLAY(Display, ClicksCountWhenTheyHappened)
{
    const HWND window = OpenWindow();
    ASSERT_TRUE(Drive("mousemove 200 200 sleep 0.1 mousemove 201 201", WM_MOUSEMOVE));
    bool isDouble = false;
    for (int tries = 0; tries < 20 && !isDouble; ++tries)     // on a busy machine the user is too slow, now and then
    {
        s_seen.clear();
        std::thread user([] { std::system("xdotool click --repeat 2 --delay 100 1"); });
        EXPECT_TRUE(PumpUntil([] { return Find(WM_LBUTTONUP) != nullptr; }));
        std::this_thread::sleep_for(std::chrono::milliseconds(700));
        user.join();
        EXPECT_TRUE(PumpUntil([] { return std::ranges::count(s_seen, WM_LBUTTONUP, &MSG::message) == 2; }));
        isDouble = Find(WM_LBUTTONDBLCLK) != nullptr;
    }
    EXPECT_TRUE(isDouble);
    Settle();

    s_seen.clear();
    ASSERT_EQ(std::system("xdotool click --repeat 2 --delay 700 1"), 0);
    EXPECT_TRUE(PumpUntil([] { return std::ranges::count(s_seen, WM_LBUTTONUP, &MSG::message) == 2; }));
    EXPECT_EQ(Find(WM_LBUTTONDBLCLK), nullptr);
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, ButtonsAreReleasedOutsideBeforeTheProgramHearsOfThePress)
{
    const HWND window = OpenWindow();
    ASSERT_TRUE(Drive("mousemove 200 200 sleep 0.1 mousemove 201 201", WM_MOUSEMOVE));
    Settle();
    s_seen.clear();
    ASSERT_EQ(std::system("xdotool mousedown 3 mousemove 20 20 mouseup 3"), 0);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_RBUTTONDOWN) != nullptr; }));
    Settle();
    EXPECT_NE(Find(WM_RBUTTONUP), nullptr);
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, AButtonThatWasReleasedElsewhereCanBePressedAgain)
{
    const HWND window = OpenWindow();
    ASSERT_TRUE(Drive("mousemove 200 200 sleep 0.1 mousedown 3", WM_RBUTTONDOWN));
    ShowWindow(window, SW_HIDE);
    Settle();
    ASSERT_EQ(std::system("xdotool mouseup 3"), 0);
    ShowWindow(window, SW_SHOW);
    Settle();
    EXPECT_TRUE(Drive("mousemove 210 210 sleep 0.1 mousedown 3 sleep 0.1 mouseup 3", WM_RBUTTONUP));
    EXPECT_EQ(std::ranges::count(s_seen, WM_RBUTTONDOWN, &MSG::message), 1);
    EXPECT_TRUE(Drive("mousedown 3 sleep 0.1 mouseup 3", WM_RBUTTONUP));
    EXPECT_EQ(std::ranges::count(s_seen, WM_RBUTTONDOWN, &MSG::message) +
                  std::ranges::count(s_seen, WM_RBUTTONDBLCLK, &MSG::message),
              1);
    DestroyWindow(window);
}

// For who can't hold two keys, the desktop keeps Ctrl and Shift for the next one, or for a click.
TEST_ON_DISPLAY(Display, CtrlAndShiftCanBePressedBeforeAKey)
{
    const HWND window = OpenWindow();
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    ASSERT_TRUE(SDL_GetWindowWMInfo(WinHostWindow(window), &info));
    XkbChangeEnabledControls(info.info.x11.display, XkbUseCoreKbd, XkbStickyKeysMask, XkbStickyKeysMask);
    XSync(info.info.x11.display, False);

    ASSERT_TRUE(Drive("mousemove 200 200 key ctrl key c key c key shift click 1 click 3", WM_RBUTTONUP));
    EXPECT_EQ(Typed(), u"\x03"
                       u"c");
    EXPECT_EQ(Find(WM_LBUTTONDOWN)->wParam, WPARAM{5}) << "with Shift";
    EXPECT_EQ(Find(WM_RBUTTONDOWN)->wParam, WPARAM{2});
    EXPECT_GE(GetKeyState(VK_CONTROL), 0);
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, FrenchLayoutAndDeadKeys, "setxkbmap fr")
{
    OpenWindow();
    // By key number, as fingers do: the key of Q on the US layout, then the circumflex and E.
    ASSERT_TRUE(Drive("key 24 key 34 key 26", WM_KEYUP));
    ASSERT_TRUE(PumpUntil([] { return Typed().size() >= 2; }));
    EXPECT_EQ(Typed(), u"a\u00ea");
    EXPECT_EQ(LoShort(static_cast<uintptr_t>(Find(WM_KEYDOWN)->lParam) >> 16) & 0xFF, 0x10);
    // Its M stands beside L, and the comma where the US layout has M.
    EXPECT_EQ(KeyCaps({0x10, 0x1E, 0x26, 0x27, 0x31, 0x32, 0x33, 0x34}), u"AQLMN,;:");
    EXPECT_EQ(KeyCaps({0x1A, 0x56}), u"^<");
}

TEST_ON_DISPLAY(Display, DvorakLayout, "setxkbmap us dvorak")
{
    OpenWindow();
    EXPECT_EQ(KeyCaps({0x10, 0x11, 0x12, 0x13, 0x1E, 0x1F, 0x2C}), u"',.PAO;");
}

TEST_ON_DISPLAY(Display, RussianLayout, "setxkbmap ru")
{
    OpenWindow();
    EXPECT_EQ(KeyCaps({0x10, 0x11, 0x12, 0x2E, 0x33}), u"\u0419\u0426\u0423\u0421\u0411");
    ASSERT_TRUE(Drive("keydown 37 key 54 keyup 37", WM_CHAR));     // Ctrl and the key of C
    EXPECT_EQ(Typed(), u"\x03");

    const HKL russian = GetKeyboardLayout(0);
    ASSERT_EQ(std::system("setxkbmap fr"), 0);
    EXPECT_NE(GetKeyboardLayout(0), russian);
}

// One thread after the other has the display, as start-up dialogs and the game do.
TEST_ON_DISPLAY(Display, PlacementByUserAndProgram)
{
    std::thread(
        []
        {
            const HWND first = OpenWindow();
            DestroyWindow(first);
        })
        .join();
    s_seen.clear();
    const HWND window = OpenWindow();
    const auto client = [&]
    {
        RECT rect;
        GetClientRect(window, &rect);
        return POINT{rect.right, rect.bottom};
    };
    EXPECT_EQ(client().x, 400);
    ASSERT_TRUE(StandsAt(window, {104, 128, 400, 300}));     // where it was put, not a title bar lower

    // The title bar's double click asks the window, and this one agrees.
    POINT title = {200, -10};
    ClientToScreen(window, &title);
    const auto doubleClickTitle = [=]
    {
        const std::string move = "mousemove " + std::to_string(title.x) + " " + std::to_string(title.y);
        for (int attempt = 0; attempt < 3; ++attempt)     // on a busy machine, the two may come too far apart
            if (Drive(move + " click --repeat 2 --delay 20 1", WM_SYSCOMMAND))
                return true;
        return false;
    };
    ASSERT_TRUE(doubleClickTitle());
    EXPECT_EQ(Find(WM_SYSCOMMAND)->wParam, SC_MAXIMIZE);
    EXPECT_TRUE(PumpUntil([&] { return client().x > 1000; }));
    ShowWindow(window, SW_RESTORE);
    EXPECT_TRUE(PumpUntil([&] { return client().x == 400; }));

    // A picture that is smaller than the display fills it, and the mouse reaches all of it, also when held there.
    SetStyle(window, WS_POPUP);
    WinSetFullScreen(window, 512, 384);
    Settle();
    EXPECT_EQ(client().x, 512);
    constexpr RECT PICTURE = {0, 0, 512, 384};
    ClipCursor(&PICTURE);
    ASSERT_TRUE(Drive("mousemove 1000 400 click 1", WM_LBUTTONUP));
    EXPECT_EQ(Find(WM_LBUTTONDOWN)->lParam, MakeLParam(500, 200));
    ClipCursor(nullptr);
    SetStyle(window, WS_OVERLAPPEDWINDOW);
    WinSetFullScreen(window, 0, 0);
    ASSERT_TRUE(StandsAt(window, {104, 128, 400, 300}));
    EXPECT_TRUE(doubleClickTitle());     // there is a title bar again
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, WindowsStayWhereTheyArePut)
{
    constexpr Area FIRST = {104, 128, 400, 300};
    RECT remembered = {100, 100, 0, 0};
    for (int run = 0; run < 3; ++run)
    {
        const HWND window = OpenWindow({remembered.left, remembered.top});
        ASSERT_TRUE(StandsAt(window, FIRST)) << run;
        GetWindowRect(window, &remembered);
        DestroyWindow(window);
    }

    const HWND window = OpenWindow();
    SetStyle(window, WS_POPUP);
    ASSERT_TRUE(StandsAt(window, FIRST)) << "without its frame";
    WinSetFullScreen(window, 512, 384);
    Settle();
    SetStyle(window, WS_OVERLAPPEDWINDOW);
    WinSetFullScreen(window, 0, 0);
    ASSERT_TRUE(StandsAt(window, FIRST)) << "back from the whole screen";

    ShowWindow(window, SW_HIDE);
    MoveWindow(window, 200, 50, 308, 232, TRUE);
    ShowWindow(window, SW_SHOW);
    ASSERT_TRUE(StandsAt(window, {204, 78, 300, 200})) << "moved while hidden";

    SetStyle(window, WS_CAPTION);
    MoveWindow(window, 20, 30, 508, 432, TRUE);
    ASSERT_TRUE(StandsAt(window, {24, 58, 500, 400})) << "with a size that only the program may change";
    DestroyWindow(window);
}

TEST(Display, WindowsStayWithoutAManager)
{
    EXPECT_TRUE(PassesOnBareDisplay("Display.DISABLED_WindowsStayWhereTheyArePut"));
}

TEST_ON_DISPLAY(Display, WindowsLearnWhatTheManagerDecides)
{
    const HWND window = OpenWindow();
    ASSERT_EQ(std::system("xdotool search --name ^Scene$ windowmove 300 200"), 0);
    MoveWindow(window, 100, 100, 408, 332, TRUE);     // the game asks for each place that it was told, a frame late
    ASSERT_TRUE(StandsAt(window, {300, 200, 400, 300})) << "moved from outside";

    // It keeps windows within reach. The second time nothing moves, so there is no news of it.
    for (int time = 0; time < 2; ++time)
    {
        MoveWindow(window, 5000, 100, 408, 332, TRUE);
        ASSERT_TRUE(PumpUntil([&] { return RealArea(window)[1] == 128; }));
        EXPECT_LT(RealArea(window)[0], 1024);
        ASSERT_TRUE(StandsAt(window, RealArea(window))) << time;
    }
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, AHiddenWindowThatIsMinimisedComesBack)
{
    const HWND window = OpenWindow();
    ShowWindow(window, SW_HIDE);
    Settle();
    ShowWindow(window, SW_MINIMIZE);
    Settle();
    EXPECT_TRUE(IsIconic(window));
    ASSERT_EQ(std::system("xdotool search --name ^Scene$ windowactivate"), 0);     // as a list of windows does
    EXPECT_TRUE(PumpUntil([&] { return !IsIconic(window); }));
    ASSERT_TRUE(StandsAt(window, {104, 128, 400, 300}));
    DestroyWindow(window);
}

TEST_ON_DISPLAY(Display, ClipboardIsSharedWithOtherPrograms)
{
    const HWND window = OpenWindow();
    ASSERT_EQ(std::system("printf 'gr\\303\\274n' | xclip -i -selection clipboard"), 0);
    ASSERT_TRUE(
        PumpUntil([] { return IsClipboardFormatAvailable(CF_UNICODETEXT) != FALSE; }));     // it offers it a bit later
    ASSERT_TRUE(OpenClipboard(window));
    const auto* found = static_cast<const WCHAR*>(GlobalLock(GetClipboardData(CF_UNICODETEXT)));
    ASSERT_TRUE(found);
    EXPECT_EQ(std::u16string(found), u"gr\u00fcn");

    EmptyClipboard();
    constexpr WCHAR TEXT[] = u"bleu \u00e9";
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof(TEXT));
    std::memcpy(GlobalLock(block), TEXT, sizeof(TEXT));
    EXPECT_TRUE(SetClipboardData(CF_UNICODETEXT, block));
    CloseClipboard();
    int result = -1;
    std::atomic<bool> ended = false;
    std::thread other(
        [&]
        {
            result = std::system("test \"$(xclip -o -selection clipboard)\" = \"$(printf 'bleu \\303\\251')\"");
            ended = true;
        });
    PumpUntil([&] { return ended.load(); });
    other.join();
    EXPECT_EQ(result, 0);
    DestroyWindow(window);
}

// The game window's class has a cursor that is destroyed as soon as the window stands.
TEST_ON_DISPLAY(Display, CursorsOutliveTheirCreatorAndTheLastWindow)
{
    const uint8_t keep[32] = {}, change[32] = {0xFF};
    const HCURSOR cursor = CreateCursor(nullptr, 0, 0, 8, 8, keep, change);
    const WNDCLASSW windowClass = {.lpfnWndProc = Keep, .hCursor = cursor, .lpszClassName = u"Own_Cursor"};
    RegisterClassW(&windowClass);
    DestroyCursor(cursor);
    const auto isShown = []() -> bool
    { return SDL_ShowCursor(SDL_QUERY) && SDL_GetCursor() != SDL_GetDefaultCursor(); };
    for (int time = 0; time < 2; ++time)     // again when no window is left
    {
        const HWND window = CreateWindowExW(0, u"Own_Cursor", u"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 300, 200,
                                            0, nullptr, nullptr, nullptr);
        ASSERT_TRUE(Drive("mousemove 150 200 mousemove 160 210", WM_MOUSEMOVE));
        EXPECT_TRUE(PumpUntil(isShown)) << time;
        DestroyWindow(window);
    }
}

bool IsBoxShown()
{
    return std::system("test \"$(xdotool getactivewindow getwindowname 2>&1)\" = Alert") == 0;
}

// A copy of the program would wait for ever for a lock that another thread has just then.
TEST_ON_DISPLAY(Display, MessageBoxesComeFromNoCopyOfTheProgram)
{
    ChildProcess program(
        []
        {
            static std::mutex s_lock;
            s_lock.lock();
            pthread_atfork(nullptr, nullptr, [] { s_lock.lock(); });
            unsetenv("KY_UNATTENDED");
            return MessageBoxW(0, u"Text", u"Alert", MB_YESNO);
        });
    ASSERT_TRUE(PumpUntil(IsBoxShown));
    EXPECT_EQ(std::system("xdotool key Return"), 0);
    EXPECT_EQ(program.Wait(), IDYES);
}

// Whether that one ends in order or not.
TEST_ON_DISPLAY(Display, MessageBoxesEndWithTheirProgram)
{
    for (const int signal : {SIGTERM, SIGKILL})
    {
        ChildProcess program(
            []
            {
                unsetenv("KY_UNATTENDED");
                WinCallAtSessionEnd([] {});
                return MessageBoxW(0, u"Text", u"Alert", MB_OKCANCEL);
            });
        EXPECT_TRUE(PumpUntil(IsBoxShown)) << signal;
        program.Signal(signal);
        EXPECT_EQ(program.Wait(), signal == SIGTERM ? IDCANCEL : ChildProcess::SIGNALLED + signal);
        EXPECT_TRUE(PumpUntil([&] { return !IsBoxShown(); })) << signal;
    }
}

// Where the user's locale isn't installed, or is none, a text would end at the first letter that isn't English.
TEST_ON_DISPLAY(Display, MessageBoxesShowAllLettersInAnyLocale)
{
    for (const char* const locale : {"xx_XX.UTF-8", "C"})
    {
        ASSERT_TRUE(PumpUntil([] { return !IsBoxShown(); }));     // the one before may take a moment to go
        ChildProcess program(
            [&]
            {
                unsetenv("KY_UNATTENDED");
                setenv("LC_ALL", locale, 1);
                return MessageBoxW(0, u"\u00DCber die ganze Breite dieses Satzes, und also nicht schmal", u"Alert",
                                   MB_OK);
            });
        ASSERT_TRUE(PumpUntil(IsBoxShown));
        EXPECT_EQ(std::system("eval $(xdotool getactivewindow getwindowgeometry --shell) && test $WIDTH -gt 300"), 0)
            << locale;
    }
}

// Else nobody would find them behind a game that fills the display.
TEST_ON_DISPLAY(Display, ModalMessageBoxesStayAboveTheWindow)
{
    ChildProcess program(
        []
        {
            unsetenv("KY_UNATTENDED");
            OpenWindow();
            return MessageBoxW(0, u"Text", u"Alert", MB_OK | MB_SYSTEMMODAL);
        });
    EXPECT_TRUE(PumpUntil(
        []
        {
            return std::system("xprop -id $(xdotool getactivewindow) WM_TRANSIENT_FOR 2>&1 |"
                               " grep -q $(printf 0x%x $(xdotool search --name '^Scene$'))") == 0;
        }));
}

// One that opened above it would hide why the program no longer goes on.
TEST_ON_DISPLAY(Display, WindowsOpenOnceMessagesOfTheSystemAreClosed)
{
    ChildProcess program(
        []
        {
            unsetenv("KY_UNATTENDED");
            OpenWindow();
            std::thread message([] { MessageBoxW(0, u"Text", u"Alert", MB_OK | MB_SYSTEMMODAL); });
            while (!IsBoxShown())
                usleep(10'000);
            ShowScene();
            message.join();
            return 0;
        });
    ASSERT_TRUE(PumpUntil(IsBoxShown));
    usleep(1'000'000);
    ASSERT_TRUE(IsBoxShown()) << "a window is in front of it";
    EXPECT_EQ(std::system("xdotool key Return"), 0);
    EXPECT_EQ(program.Wait(), 0);
}

// There another program shows them, after the host has tried the other way.
TEST(Display, MessageBoxesNeedNoX11)
{
    const TestRoot root;
    root.Write("zenity", "#!/bin/sh\necho Yes\n");
    std::filesystem::permissions(root / "zenity", std::filesystem::perms::owner_all);
    ChildProcess program(
        [&]
        {
            unsetenv("KY_UNATTENDED");
            unsetenv("DISPLAY");
            setenv("WAYLAND_DISPLAY", "nowhere", 1);
            setenv("PATH", ((root / "").string() + ":" + std::getenv("PATH")).c_str(), 1);
            return MessageBoxW(0, u"Text", u"Alert", MB_YESNO);
        });
    EXPECT_EQ(program.Wait(), IDYES);
}

// The player is told so, by the only kind of window that can be seen there.
TEST(Display, IsNoneWithATableOfColors)
{
    const std::string onDisplay = (Realm::ServersFolder() / "../tools/on-display").string();
    EXPECT_EQ(std::system(("ASAN_OPTIONS=detect_leaks=0 " + onDisplay +
                           " 640x480x8 /proc/$PPID/exe --gtest_also_run_disabled_tests"
                           " --gtest_filter=Display.DISABLED_IsOpened")
                              .c_str()),
              0);
}
TEST(Display, DISABLED_IsOpened)
{
    EXPECT_FALSE(WinCanOpenDisplay());
}

TEST_ON_DISPLAY(Display, NobodyWaitsForAMessageBusThatSaysNothing)
{
    const TestRoot root;
    const auto listenAs = [&](const char* name, const char* variable)
    {
        sockaddr_un place = {AF_UNIX, ""};
        std::strcpy(place.sun_path, (root / name).c_str());
        const int bus = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0);
        EXPECT_EQ(bind(bus, reinterpret_cast<const sockaddr*>(&place), sizeof place), 0);
        EXPECT_EQ(listen(bus, 10), 0);
        setenv(variable, ("unix:path=" + (root / name).string()).c_str(), 1);
        return bus;
    };
    const int bus = listenAs("bus", "DBUS_SESSION_BUS_ADDRESS");
    const int ofSystem = listenAs("system", "DBUS_SYSTEM_BUS_ADDRESS");     // may stop to answer at any moment
    ChildProcess program([] { return OpenWindow() == 0; });
    EXPECT_EQ(program.Wait(), 0);

    // An input method may be known from a former session, though this one's bus is of a kind that only the host knows.
    const std::string real = "unix:path=" + (root / "real").string();
    ChildProcess daemon({"/usr/bin/dbus-daemon", "--session", "--nofork", "--nopidfile", "--address=" + real});
    while (!std::filesystem::exists(root / "real"))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    std::ofstream(root / "method") << "IBUS_ADDRESS=" << getenv("DBUS_SESSION_BUS_ADDRESS") << '\n';
    setenv("IBUS_ADDRESS", (root / "method").c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", ("other:;" + real).c_str(), 1);
    ChildProcess next([] { return OpenWindow() == 0; });
    EXPECT_EQ(next.Wait(), 0);
    EXPECT_LT(accept(ofSystem, nullptr, nullptr), 0) << "somebody asks it";
    close(ofSystem);
    close(bus);
}

// Whatever they wait for when the connection breaks.
TEST_ON_DISPLAY(Display, ProgramsEndWithIt)
{
    ChildProcess program(
        []
        {
            OpenWindow();
            std::thread([] { return std::system("xdotool search --name ^Scene$ windowkill"); }).detach();
            for (;;)
                IsClipboardFormatAvailable(CF_UNICODETEXT);
            return 0;
        });
    EXPECT_EQ(program.Wait(), 1);
}

TEST_ON_DISPLAY(Display, OtherUsersDontSeeWhatAWindowShows)
{
    ASSERT_TRUE(SDL_GetWindowSurface(WinHostWindow(OpenWindow())));
    std::ifstream shared("/proc/sysvipc/shm");
    std::string line;
    std::getline(shared, line);     // what the columns are
    int own = 0;
    while (std::getline(shared, line))
    {
        long key, id, modes, size, maker;
        std::istringstream(line) >> key >> id >> std::oct >> modes >> std::dec >> size >> maker;
        own += maker == getpid();
        EXPECT_TRUE(maker != getpid() || (modes & 077) == 0) << line;
    }
    EXPECT_GT(own, 0);
}

TEST_ON_DISPLAY(Display, WhatAnotherProgramDestroysIsToClose)
{
    OpenWindow();
    ASSERT_EQ(std::system("xdotool search --name ^Scene$ windowclose"), 0);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_DESTROY) != nullptr; }));
    EXPECT_TRUE(Find(WM_CLOSE));
}

// The host would wait until such a window is on the screen again.
TEST_ON_DISPLAY(Display, WhatAnotherProgramDestroyedTakesAnotherStyle)
{
    const HWND window = OpenWindow();
    ASSERT_EQ(std::system("xdotool search --name ^Scene$ windowclose"), 0);
    for (MSG message; !PeekMessage(&message, window, WM_CLOSE, WM_CLOSE, PM_REMOVE);)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    SetStyle(window, WS_POPUP);
    DestroyWindow(window);
}

// A slow frame learns of the press when the user has turned to another program already.
TEST_ON_DISPLAY(Display, LocksTheCursorOfNoWindowBehindOthers, "xev >/dev/null & sleep 1")
{
    const HWND window = OpenWindow();
    const auto isInFront = [window]
    {
        char command[100];
        std::snprintf(command, sizeof command, "xprop -root _NET_CLIENT_LIST_STACKING | grep -q '%#lx$'",
                      WinHostNumber(WinHostWindow(window)));
        return std::system(command) == 0;
    };
    ASSERT_TRUE(Drive("mousemove 200 200 sleep 0.1 mousedown 3", WM_RBUTTONDOWN));
    ASSERT_TRUE(isInFront());
    ASSERT_EQ(std::system("xdotool keydown alt sleep 0.5 key Tab sleep 0.5 keyup alt sleep 0.2"), 0);
    ASSERT_FALSE(isInFront());
    ShowCursor(FALSE);
    EXPECT_TRUE(PumpUntil([] { return Find(WM_KILLFOCUS) != nullptr; }));
    EXPECT_FALSE(isInFront());
    ShowCursor(TRUE);
    DestroyWindow(window);
}

// Another user of the machine may listen where a bus was that has ended: they would hear what is typed, or never answer.
TEST(MessageBus, OfAnotherUserIsToldNothing)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    const std::filesystem::path folder = MakeTestFolder();
    std::filesystem::permissions(folder, std::filesystem::perms::all);
    const std::string bus = folder / "bus";
    const int host = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    ChildProcess other(
        [&]
        {
            constexpr uid_t NOBODY = 65534;
            sockaddr_un place = {.sun_family = AF_UNIX, .sun_path = {}};
            bus.copy(place.sun_path, sizeof place.sun_path - 1);
            umask(0);
            return setuid(NOBODY) == 0 && bind(host, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0 &&
                           listen(host, SOMAXCONN) == 0
                       ? 0
                       : 1;
        });
    ASSERT_EQ(other.Wait(), 0);
    EXPECT_TRUE(PassesOnDisplay("MessageBus.DISABLED_MayBeAsked", "export DBUS_SESSION_BUS_ADDRESS=unix:path=" + bus));
    int calls = 0;
    for (int line = 0; (line = accept(host, nullptr, nullptr)) >= 0; ++calls)
    {
        char said = 0;
        EXPECT_LE(read(line, &said, 1), 0);
        close(line);
    }
    EXPECT_GT(calls, 0) << "nobody has looked who listens";
    close(host);
    std::filesystem::remove_all(folder);
}
TEST(MessageBus, DISABLED_MayBeAsked)
{
    alarm(60);     // or it would wait for an answer for ever
    const HWND window = OpenWindow();
    const HIMC context = ImmCreateContext();
    ImmAssociateContext(window, context);
    Settle();
    ImmDestroyContext(context);
}
