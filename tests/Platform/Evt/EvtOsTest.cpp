#include "Platform/Evt/EvtOs.h"

#include "Platform/Evt/EvtQueue.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/OnDisplay.h"
#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <map>
#include <string>
#include <vector>

namespace
{
using WinInject::Button;

constexpr int WIDTH = 640;
constexpr int HEIGHT = 480;

HWND CreateInputWindow(DWORD style = WS_POPUP)
{
    const WNDCLASSW windowClass = {.lpfnWndProc = [](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT
                                   {
                                       OsInputWndProc(window, message, first, second);
                                       return message == WM_CLOSE ? 0 : DefWindowProcW(window, message, first, second);
                                   },
                                   .lpszClassName = u"EvtOs"};
    RegisterClassW(&windowClass);
    return CreateWindowExW(0, u"EvtOs", u"", style, 0, 0, WIDTH, HEIGHT, 0, nullptr, nullptr, nullptr);
}

struct Event
{
    EvtType type;
    uint8_t payload[32];

    template <typename Payload>
    Payload As() const
    {
        Payload value;
        std::memcpy(&value, payload, sizeof(value));
        return value;
    }
};

std::string Describe(const Event& event)
{
    const uint32_t first = event.As<EvtNumber>().value;
    const std::string number = std::to_string(static_cast<int32_t>(first)) + " ";
    const std::string key = first >= 'A' && first <= 'Z' ? std::string{static_cast<char>(first), ' '} : number;
    const std::map<EvtType, std::string> words = {
        {EvtType::FOCUS_GAINED, "focus "},
        {EvtType::KEY_DOWN, "+" + key},
        {EvtType::KEY_UP, "-" + key},
        {EvtType::CHARACTER, number},
        {EvtType::MOUSE_DOWN, "down" + number},
        {EvtType::MOUSE_UP, "up" + number},
        {EvtType::MOUSE_WHEEL, "wheel" + number},
    };
    return words.contains(event.type) ? words.at(event.type) : "";
}

class EvtOs : public testing::Test
{
protected:
    void SetUp() override
    {
        EvtOsReset();
        window = CreateInputWindow();
        Pump();
    }
    void TearDown() override
    {
        WinInject::Focus(window, false);
        Pump();
        DestroyWindow(window);
        Pump();
        EvtOsReset();
    }

    // One step: what came in is posted, then dispatched.
    std::vector<Event> Pump()
    {
        EvtPumpInput(&queue);
        std::vector<Event> events;
        EvtReader reader(queue);
        while (const EvtQueued* queued = reader.Next())
        {
            Event event = {queued->Type(), {}};
            std::memcpy(event.payload, queued->Payload(), std::min<size_t>(queued->size, sizeof(event.payload)));
            EvtOsTrack(event.type, event.payload);
            events.push_back(event);
        }
        return events;
    }
    static std::vector<EvtType> Types(const std::vector<Event>& events)
    {
        std::vector<EvtType> types;
        for (const Event& event : events)
            types.push_back(event.type);
        return types;
    }

    EvtQueue queue;
    HWND window = 0;
};
}     // namespace

TEST_F(EvtOs, ReleasesHeldKeysWhenTheWindowIsLeft)
{
    WinInject::Key(window, 0x2A, true);     // Shift
    WinInject::Key(window, 0x30, true);     // B
    WinInject::Key(window, 0x1E, true);     // A
    auto events = Pump();
    EXPECT_EQ(events.back().As<EvtKey>().modifiers, 1u << KEY_SHIFT);
    EXPECT_TRUE(EvtOsIsKeyDown('A'));

    WinInject::Focus(window, false);
    std::vector<uint32_t> released;
    for (const Event& event : Pump())
        if (event.type == EvtType::KEY_UP)
        {
            released.push_back(event.As<EvtKey>().key);
            EXPECT_EQ(event.As<EvtKey>().modifiers, 0u);
        }
    EXPECT_EQ(released, (std::vector<uint32_t>{KEY_SHIFT, 'A', 'B'}));
    EXPECT_FALSE(EvtOsIsKeyDown('A'));
}

// As systems report the right Alt of keyboards that write letters with it: none of these may be taken for a command.
TEST_F(EvtOs, CtrlWithTheRightAltIsNoCommand)
{
    constexpr uint32_t CTRL = 1u << KEY_CTRL, ALT = 1u << KEY_ALT;
    const auto modifiersOf = [this](int scanCode, bool isDown)
    {
        WinInject::Key(window, scanCode, isDown);
        return Pump().back().As<EvtKey>().modifiers;
    };
    EXPECT_EQ(modifiersOf(0x1D, true), CTRL);
    EXPECT_EQ(modifiersOf(0x138, true), CTRL | ALT);
    EXPECT_EQ(modifiersOf(0x1E, true), CTRL | ALT);     // A
    EXPECT_EQ(modifiersOf(0x1D, false), 0u) << "alone it is a key like others";
    EXPECT_EQ(modifiersOf(0x138, false), 0u);
}

TEST_F(EvtOs, GivesTheKeyThatOnlyReportsItsReleaseAPress)
{
    WinInject::Key(window, 0x137, false);     // Print Screen
    WinInject::Key(window, 0x1E, false);
    const auto events = Pump();
    EXPECT_EQ(Types(events), (std::vector{EvtType::KEY_DOWN, EvtType::KEY_UP}));
    EXPECT_EQ(events[0].As<EvtKey>().key, KEY_PRINT_SCREEN);
}

TEST_F(EvtOs, TellsPlacesAsPartsOfTheWindow)
{
    WinInject::MouseMove(window, 10, 10);     // before the window has told its size
    WinInject::Size(window, 800, 400);
    WinInject::MouseMove(window, 200, 100);
    WinInject::MouseButton(window, Button::RIGHT, true);
    WinInject::MouseMove(window, 200, 100);
    const auto events = Pump();
    EXPECT_EQ(Types(events), (std::vector{EvtType::WINDOW_SIZE, EvtType::MOUSE_MOVE, EvtType::MOUSE_DOWN}));
    const auto press = events[2].As<EvtMouse>();
    EXPECT_FLOAT_EQ(press.x, 0.25f);
    EXPECT_FLOAT_EQ(press.y, 0.75f);
    EXPECT_EQ(press.held, 1u << static_cast<uint32_t>(OsMouseButton::RIGHT));
    EXPECT_TRUE(EvtOsIsButtonDown(OsMouseButton::RIGHT));
    EXPECT_EQ(EvtOsGetWindowSize().a, 800u);
}

TEST_F(EvtOs, CaptureLostReleasesTheButtons)
{
    WinInject::MouseButton(window, Button::LEFT, true);
    WinInject::MouseButton(window, Button::MIDDLE, true);
    Pump();
    SetCapture(0);
    const auto events = Pump();
    ASSERT_EQ(Types(events), (std::vector{EvtType::MOUSE_UP, EvtType::MOUSE_UP}));
    EXPECT_EQ(events[0].As<EvtMouse>().held, 0u);
    EXPECT_EQ(events[0].As<EvtMouse>().second, EVT_MOUSE_TAKEN_AWAY);
    EXPECT_FALSE(EvtOsIsButtonDown(OsMouseButton::LEFT));
}

// ---------------------------------------------------------------------------------------- from a display

TEST_F_ON_DISPLAY(EvtOs, TellsWhatIsDoneOnAFrenchKeyboard, "setxkbmap fr")
{
    // A word for each event, until there are as many letters as expected.
    const auto expect = [this](const std::string& expected)
    {
        std::string seen;
        for (int turn = 0; turn < 5000 && seen.size() < expected.size(); ++turn, Sleep(2))
            for (const Event& event : Pump())
                seen += Describe(event);
        EXPECT_EQ(seen, expected);
    };
    const auto drive = [](const std::string& commands) { EXPECT_EQ(std::system(("xdotool " + commands).c_str()), 0); };
    DestroyWindow(window);
    window = CreateInputWindow(WS_OVERLAPPEDWINDOW | WS_VISIBLE);
    expect("focus ");

    // By key number, as fingers do. Keys are named by their place on the US layout; letters are those on them.
    drive("key 24");
    expect("+Q 97 -Q ");
    drive("key 34 key 26");     // the circumflex, then E
    expect("+10 -10 +E 234 -E ");

    drive("mousemove 200 200 click 1 click 2 click 3 click 8 click 9 click 4 click 5");
    expect("down0 up0 down1 up1 down2 up2 down3 up3 down4 up4 wheel120 wheel-120 ");

    drive("keydown 37 keydown 50");
    expect("+1 +2 ");
    const WNDCLASSW otherClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Other"};
    RegisterClassW(&otherClass);
    const HWND other = CreateWindowExW(0, u"Other", u"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 200, 100, 0, nullptr,
                                       nullptr, nullptr);
    expect("-1 -2 ");
    EXPECT_FALSE(EvtOsIsKeyDown(KEY_SHIFT));
    DestroyWindow(other);
}

// ---------------------------------------------------------------------------------------- mouse-look, in a real run

namespace
{
HWND s_window;
std::vector<Event> s_seen;

void MoveBy(int x, int y)
{
    POINT place;
    GetCursorPos(&place);
    ScreenToClient(s_window, &place);
    WinInject::MouseMove(s_window, place.x + x, place.y + y);
}

void OnLook(const EvtInfo& info, const void* payload)
{
    Event event = {info.type, {}};
    std::memcpy(event.payload, payload, info.size);
    s_seen.push_back(event);
    switch (info.type)
    {
    case EvtType::MOUSE_DOWN:
        EvtBeginMouseLook(OsMouseButton::LEFT);
        break;
    case EvtType::MOUSE_LOOK:
        if (event.As<EvtNumber>().value == 0)
            MoveBy(64, 48);
        break;
    case EvtType::MOUSE_LOOK_MOVE:
        WinInject::MouseButton(s_window, Button::LEFT, false);
        break;
    case EvtType::MOUSE_UP:
        DestroyWindow(s_window);
        EvtPostQuit();
        break;
    default:
        break;
    }
}
}     // namespace

TEST(EvtMouseLook, ReportsMovementAndPutsTheCursorBack)
{
    EvtRun(
        [](const EvtInfo&, const void*)
        {
            for (const EvtType type :
                 {EvtType::MOUSE_DOWN, EvtType::MOUSE_LOOK, EvtType::MOUSE_LOOK_MOVE, EvtType::MOUSE_UP})
                EvtRegisterHandler(type, OnLook, 0);
            s_window = CreateInputWindow();
            WinInject::Size(s_window, 800, 480);
            SetCursorPos(33, 44);
            WinInject::MouseMove(s_window, 33, 44);
            WinInject::MouseButton(s_window, Button::LEFT, true);
            WinInject::MouseMove(s_window, 113, 20);     // before the game hears of the press
        },
        0, nullptr, nullptr);
    ExeRun();
    ExeShutdown();
    EvtShutdown();

    ASSERT_EQ(s_seen.size(), 6u);
    const auto before = s_seen[2].As<EvtMouse>(), move = s_seen[3].As<EvtMouse>();
    EXPECT_NEAR(before.x, 0.1f, 1e-6f);
    EXPECT_NEAR(before.y, 0.05f, 1e-6f);
    EXPECT_FLOAT_EQ(move.x, 0.08f);
    EXPECT_FLOAT_EQ(move.y, -0.1f);
    EXPECT_EQ(s_seen[4].As<EvtNumber>().value, 1u);
    EXPECT_EQ(s_seen[5].type, EvtType::MOUSE_UP);
    POINT place;
    GetCursorPos(&place);
    EXPECT_EQ(place.x, 33);
}
