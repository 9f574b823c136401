#include "Platform/Os/OsInput.h"

#include "Support/CheckRecorder.h"
#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
using WinInject::Button;
using enum OsInputKind;

class OsInput : public testing::Test
{
protected:
    void SetUp() override
    {
        const WNDCLASSW windowClass = {
            .style = CS_DBLCLKS,
            .lpfnWndProc = [](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT
            {
                if (OsInputWndProc(window, message, first, second) || message == WM_CLOSE)
                    return 0;
                return DefWindowProcW(window, message, first, second);
            },
            .lpszClassName = u"Input"};
        RegisterClassW(&windowClass);
        window = CreateWindowExW(0, u"Input", u"", WS_POPUP, 200, 100, 640, 480, 0, nullptr, nullptr, nullptr);
        Records();
    }
    void TearDown() override
    {
        WinInject::Focus(window, false);
        Records();
        DestroyWindow(window);
        Records();
    }

    std::vector<OsInputRecord> Records()
    {
        bool quit = false;
        while (OsInputPumpMessage(&quit))
            ;
        std::vector<OsInputRecord> records;
        for (OsInputRecord record; OsInputGetRecord(&record);)
            records.push_back(record);
        return records;
    }
    uint32_t CodeOf(int scanCode)
    {
        WinInject::Key(window, scanCode, true);
        const auto records = Records();
        WinInject::Key(window, scanCode, false);
        Records();
        return records.empty() ? ~0u : records[0].first;
    }

    HWND window = 0;
};
}     // namespace

TEST_F(OsInput, KeyCodesNamePlacesOnTheKeyboard)
{
    const struct
    {
        int scanCode;
        uint32_t code;
    } cases[] = {
        {0x10, 'Q'},
        {0x0B, '0'},
        {0x3E, KEY_F1 + 3},
        {0x58, KEY_F1 + 11},
        {0x47, KEY_PAD_0 + 7},
        {0x147, KEY_HOME},
        {0x53, KEY_PAD_DECIMAL},
        {0x153, KEY_DELETE},
        {0x35, KEY_SLASH},
        {0x135, KEY_PAD_DIVIDE},
        {0x1C, KEY_ENTER},
        {0x11C, KEY_PAD_ENTER},
        {0x36, KEY_SHIFT},
        {0x11D, KEY_RIGHT_CTRL},
        {0x137, KEY_PRINT_SCREEN},
        {0x145, KEY_NUM_LOCK},
        {0x29, KEY_GRAVE},
        {0x56, KEY_BESIDE_SHIFT},
        {0x15B, KEY_UNKNOWN},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CodeOf(c.scanCode), c.code) << std::hex << c.scanCode;
}

TEST_F(OsInput, SystemKeysKeepTheirMeaning)
{
    WinInject::Key(window, 0x38, true);
    WinInject::Key(window, 0x1C, true);     // Alt+Enter is the system's
    WinInject::Key(window, 0x21, true);
    const auto records = Records();
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[0].first, KEY_ALT);
    EXPECT_EQ(records[1].first, 'F');
}

TEST_F(OsInput, CapturesTheMouseUntilTheLastButtonIsUp)
{
    WinInject::MouseMove(window, 5, 6);
    WinInject::MouseButton(window, Button::LEFT, true);
    WinInject::MouseButton(window, Button::RIGHT, true);
    WinInject::MouseButton(window, Button::LEFT, false);
    auto records = Records();
    ASSERT_EQ(records.size(), 4u);
    EXPECT_EQ(records[2].kind, MOUSE_DOWN);
    EXPECT_EQ(records[2].first, static_cast<uint32_t>(OsMouseButton::RIGHT));
    EXPECT_EQ(records[2].x, 5);
    EXPECT_EQ(GetCapture(), window);

    // A release and the next press may be read together: the press still counts.
    WinInject::MouseButton(window, Button::RIGHT, false);
    WinInject::MouseButton(window, Button::RIGHT, true);
    records = Records();
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[1].kind, MOUSE_DOWN);
    EXPECT_EQ(records[1].second, 1u);     // a double click
    EXPECT_EQ(GetCapture(), window);

    // What some systems tell of that release comes after the press, and doesn't end it.
    PostMessage(window, WM_CAPTURECHANGED, 0, 0);
    EXPECT_TRUE(Records().empty());

    SetCapture(0);
    records = Records();
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0].kind, CAPTURE_LOST);

    // Who goes to another program lets go of the button there.
    WinInject::MouseButton(window, Button::RIGHT, true);
    Records();
    PostMessage(window, WM_KILLFOCUS, 0, 0);
    ASSERT_EQ(Records().size(), 1u);
    records = Records();
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0].kind, CAPTURE_LOST);
}

TEST_F(OsInput, APressThatIsToldAfterTheFocusWentHoldsNothing)
{
    PostMessage(window, WM_KILLFOCUS, 0, 0);
    PostMessage(window, WM_SETFOCUS, 0, 0);
    WinInject::MouseButton(window, Button::RIGHT, true);
    const auto records = Records();
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[0].kind, FOCUS_LOST);
    EXPECT_EQ(records[1].kind, FOCUS_GAINED);
    EXPECT_EQ(GetCapture(), HWND(0));

    // Later ones were made upon the window, whoever has the keyboard.
    WinInject::MouseButton(window, Button::RIGHT, false);
    WinInject::MouseButton(window, Button::RIGHT, true);
    EXPECT_EQ(Records().back().kind, MOUSE_DOWN);
}

TEST_F(OsInput, ATouchpadTurnsTheWheelByWholeNotches)
{
    std::vector<int32_t> turns;
    for (const int delta : {50, 50, 50, 50, 50, -30, -40, -50, -240, 120})
    {
        WinInject::MouseWheel(window, delta);
        for (const OsInputRecord& record : Records())
            turns.push_back(static_cast<int32_t>(record.first));
    }
    EXPECT_EQ(turns, (std::vector<int32_t>{120, 120, -120, -240, 120}));
}

TEST_F(OsInput, TellsEachTimeThatTheMouseLeft)
{
    for (int i = 0; i < 2; ++i)
    {
        for (const int x : {5, 7})
        {
            WinInject::MouseMove(window, x, 6);
            EXPECT_EQ(Records().size(), 1u);
        }
        WinInject::MouseLeave(window);
        const auto records = Records();
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(records[0].kind, MOUSE_LEFT_WINDOW);
    }
}

TEST_F(OsInput, LockedCursorReportsMovement)
{
    SetCursorPos(321, 123);
    ASSERT_TRUE(OsInputLockCursor());
    POINT centre;
    GetCursorPos(&centre);
    POINT client = centre;
    ScreenToClient(window, &client);
    WinInject::MouseMove(window, client.x + 5, client.y);
    const auto records = Records();
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0].x, 5);
    EXPECT_EQ(records[0].y, 0);

    // Two that are read together, as a fast mouse sends them.
    WinInject::MouseMove(window, client.x + 5, client.y);
    WinInject::Key(window, 0x1E, true);
    WinInject::MouseMove(window, client.x + 8, client.y - 2);
    POINT moved = {};
    for (const OsInputRecord& record : Records())
        if (record.kind == MOUSE_MOVE)
            moved = {moved.x + record.x, moved.y + record.y};
    EXPECT_EQ(moved.x, 8);
    EXPECT_EQ(moved.y, -2);
    OsInputUnlockCursor();
    POINT after;
    GetCursorPos(&after);
    EXPECT_EQ(after.x, 321);
}

TEST_F(OsInput, UnreadInputIsDroppedByTheThirdCompactionAndACloseWithItClosesTheWindow)
{
    const auto pumpOnly = []
    {
        bool quit;
        while (OsInputPumpMessage(&quit))
            ;
    };
    WinInject::Key(window, 0x1E, true);
    WinInject::Close(window);
    pumpOnly();
    OsInputCompact(window);
    WinInject::Key(window, 0x30, true);
    pumpOnly();
    OsInputCompact(window);
    EXPECT_TRUE(IsWindow(window));
    OsInputCompact(window);
    EXPECT_FALSE(IsWindow(window));
    OsInputRecord record;
    ASSERT_TRUE(OsInputGetRecord(&record));
    EXPECT_EQ(record.first, 'B');
}

TEST_F(OsInput, WrongQuestionsFailTheirChecks)
{
    CheckRecorder checks;
    EXPECT_FALSE(OsInputIsKeyDown('A'));
    EXPECT_FALSE(OsInputIsShiftDown(KEY_ALT));
    EXPECT_FALSE(OsInputGetRecord(nullptr));
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(OsInputKeys, HaveTheCharactersThatStandOnThem)
{
    std::u16string characters;
    for (uint32_t code = 0; code < KEY_PAD_ADD; ++code)
        if (const char16_t character = OsInputKeyCodeToChar(code))
            characters += character;
    EXPECT_EQ(characters, u"'\\,-=[.];/` \\0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ");
}
