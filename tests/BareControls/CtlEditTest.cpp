#include "Ui/BareControls/CtlEdit.h"

#include "BareControls/ControlsFixture.h"
#include "Base/rtl/Char.h"
#include "Ui/BareControls/CtlImeCand.h"
#include "Ui/BareControls/CtlImeReading.h"
#include "Ui/BareControls/CtlScroll.h"
#include "Win/WindowInt.h"

#include <random>
#include <vector>

namespace
{
constexpr uint32_t CTRL = 1 << KEY_CTRL, SHIFT = 1 << KEY_SHIFT;
constexpr float MARGIN = 4;

// Keeps what the text box paints, and lets the control paint it, too.
class Witness : public CtlInstance
{
public:
    void Paint(const FrPaintMsg& in) { s_parts.push_back({in.part, in.rect, in.layer}); }
    void Draw(const CtlDrawTextMsg& in)
    {
        s_text = in.text;
        s_textRect = in.rect;
    }

    void Warn(CtlEditWarningMsg& in) { in.text = s_warning; }

    static inline CodedText s_warning;
    struct Part
    {
        uint32_t part;
        Rect rect;
        uint32_t layer;
    };
    static inline std::vector<Part> s_parts;
    static inline std::u16string s_text;
    static inline Rect s_textRect;
};
constexpr FrRow<Witness> WITNESS_ROWS[] = {
    FrOn<CtlEditWarningMsg, &Witness::Warn>,
    FrOn<FrPaintMsg, &Witness::Paint>,
    FrOn<CtlDrawTextMsg, &Witness::Draw>,
};
constinit const FrClass WITNESS = {.rows = WITNESS_ROWS};

class CtlEditTest : public ControlsTest
{
protected:
    // Answers it with the focus and an empty trace.
    FrameId AddEdit(uint32_t style = 0, float width = 200, float height = 30, const char16_t* text = u"")
    {
        const FrameId edit = Add(CtlEditProc, {0, 0, width + 2 * MARGIN, height + 2 * MARGIN}, style);
        FrHandlerPush(edit, &WITNESS);
        CtlEditSetText(edit, text);
        FrSetKeyFocus(edit);
        FrSendMessage(edit, KeyDown(KEY_HOME, CTRL));
        Show();
        TakeHeard();
        return m_edit = edit;
    }

    static FrKeyDownMsg KeyDown(uint32_t key, uint32_t modifiers = 0) { return {{key, false, modifiers}}; }
    static void Type(FrameId edit, std::u16string_view text)
    {
        for (const char16_t character : text)
            FrSendMessage(edit, FrCharMsg{character});
    }
    static float WidthOf(FrameId edit, std::u16string_view text)
    {
        return FrTextMeasure(edit, {.text = text, .rect = {0, 0, 1e6f, 0}, .flags = FR_TEXT_SINGLE_LINE}).width;
    }

    std::u16string Draw()
    {
        FrInvalidate(m_edit);
        Witness::s_parts.clear();
        Witness::s_text.clear();
        Show();
        return Witness::s_text;
    }
    // Where a part was painted in the last picture.
    static std::vector<Rect> Parts(uint32_t part)
    {
        std::vector<Rect> rects;
        for (const Witness::Part& seen : Witness::s_parts)
            if (seen.part == part)
                rects.push_back(seen.rect);
        return rects;
    }
    // What is selected, by way of the clipboard.
    static std::u16string Copy(FrameId edit)
    {
        ClipboardSetText(u"");
        FrSendMessage(edit, KeyDown('C', CTRL));
        Array<char16_t> text;
        ClipboardGetText(1000, text);
        return text.Data();
    }

    FrameId m_edit{};     // the one that was added last

    std::vector<DdiImeOperation> TakeImeOperations()
    {
        std::vector<DdiImeOperation> operations;
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::INPUT_METHOD))
            operations.push_back(packet.As<DdiInputMethod>()->operation);
        return operations;
    }
};
}

TEST_F(CtlEditTest, KeysTellTheOwner)
{
    const FrameId edit = AddEdit();
    Type(edit, u"ab");
    EXPECT_EQ(CtlEditGetText(edit), u"ab");
    EXPECT_EQ(TakeHeard(), "0CtlChanged 0CtlChanged");
    const struct
    {
        uint32_t key;
        const char* heard;
    } CASES[] = {
        {KEY_LEFT, ""},
        {KEY_DELETE, "0CtlChanged"},
        {KEY_BACKSPACE, "0CtlChanged"},
        {KEY_BACKSPACE, "0CtlChanged"},
        {KEY_ENTER, "0CtlEditEntered"},
        {KEY_PAD_ENTER, "0CtlEditEntered"},
        {KEY_ESCAPE, "0CtlEditEscaped"},
        {KEY_TAB, "0CtlEditTabbed"},
    };
    for (const auto& [key, heard] : CASES)
    {
        FrSendMessage(edit, KeyDown(key));
        EXPECT_EQ(TakeHeard(), heard) << key;
    }
    EXPECT_EQ(CtlEditGetText(edit), u"");

    FrSendMessage(edit, CtlEditReadOnlyMsg{true});
    Type(edit, u"c");
    FrSendMessage(edit, KeyDown(KEY_DELETE));
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_TRUE(CtlGetState(edit) & CTL_READ_ONLY);
}

TEST_F(CtlEditTest, TheFocusSelectsEverythingAndTakesTheSelectionAlong)
{
    const FrameId edit = AddEdit(0, 200, 30, u"old mill"),
                  keeps = AddEdit(CTL_EDIT_KEEPS_SELECTION, 200, 30, u"old mill");
    FrSetKeyFocus(edit);
    EXPECT_EQ(TakeHeard(), "1CtlEditLeft 0CtlEditFocused");
    EXPECT_EQ(Copy(edit), u"old mill");
    FrSetKeyFocus(keeps);
    EXPECT_EQ(Copy(edit), u"");
    EXPECT_EQ(Copy(keeps), u"");
    FrSendMessage(keeps, CtlEditSelectMsg{0, 3});
    FrSetKeyFocus(edit);
    EXPECT_EQ(Copy(keeps), u"old");
}

TEST_F(CtlEditTest, TheMouseSetsTheCaretAndSelects)
{
    const FrameId edit = AddEdit(0, 200, 30, u"old mill road");
    const float afterOld = MARGIN + WidthOf(edit, u"old"), afterMill = MARGIN + WidthOf(edit, u"old mill");
    FrSetKeyFocus({});
    Click(afterOld + 1, 10);
    EXPECT_EQ(Copy(edit), u"old mill road") << "the press has brought the focus";
    m_user.Press(OsMouseButton::LEFT, true);
    Up();
    EXPECT_EQ(Copy(edit), u"old ");
    FrSetKeyFocus({});
    Down();
    Move(afterMill - 1, 10);
    Up();
    EXPECT_EQ(Copy(edit), u" mill") << "a drag selects from where it began";

    Move(afterOld + 1, 10);
    Down();
    Move(afterMill - 1, 10);
    Up();
    EXPECT_EQ(Copy(edit), u" mill");
    Down();
    Move(500, 10);
    Up();
    EXPECT_EQ(Copy(edit), u" road");
    Move(1, 10);
    Down();
    Up();
    FrSendMessage(edit, FrPressMsg{{.x = afterMill - MARGIN, .modifiers = SHIFT}});
    EXPECT_EQ(Copy(edit), u"old mill");
    FrSendMessage(edit, FrPressMsg{{.isDouble = true}});
    EXPECT_EQ(Copy(edit), u"mill ") << "where the press before has set the caret";
}

TEST_F(CtlEditTest, TheClipboardGivesAndTakes)
{
    const FrameId edit = AddEdit(0, 200, 30, u"old mill");
    FrSendMessage(edit, CtlEditSelectMsg{3, 0});
    FrSendMessage(edit, KeyDown('X', CTRL));
    EXPECT_EQ(CtlEditGetText(edit), u" mill");
    FrSendMessage(edit, KeyDown(KEY_END));
    FrSendMessage(edit, KeyDown('V', CTRL));
    EXPECT_EQ(CtlEditGetText(edit), u" millold");
    EXPECT_EQ(TakeHeard(), "0CtlChanged 0CtlChanged");

    ClipboardSetText(u"");
    FrSendMessage(edit, KeyDown('A', CTRL));
    FrSendMessage(edit, KeyDown('V', CTRL));
    EXPECT_EQ(CtlEditGetText(edit), u" millold") << "there was nothing to paste";

    const FrameId password = AddEdit(CTL_EDIT_PASSWORD, 200, 30, u"secret");
    EXPECT_EQ(Draw(), u"******");
    FrSendMessage(password, KeyDown('A', CTRL));
    EXPECT_EQ(Copy(password), u"");
    FrSendMessage(password, KeyDown('X', CTRL));
    EXPECT_EQ(CtlEditGetText(password), u"secret");
    ClipboardSetText(u"word");
    FrSendMessage(password, KeyDown('V', CTRL));
    EXPECT_EQ(CtlEditGetText(password), u"word");
}

TEST_F(CtlEditTest, WhatIsPastedIsFreeOfLineEndsThatNobodyMeant)
{
    const struct
    {
        uint32_t style;
        const char16_t* copied;
        const char16_t* text;
    } CASES[] = {
        {CTL_EDIT_PASSWORD, u"secret\r\n", u"secret"},
        {CTL_EDIT_PASSWORD, u"\r\n my secret \r\n", u" my secret "},
        {0, u"old\r\nmill\n", u"old mill"},
        {0, u"\r\n", u"before"},
        {CTL_EDIT_LINES, u"old\r\nmill\r\n", u"old\nmill\n"},
    };
    for (const auto& [style, copied, text] : CASES)
    {
        const FrameId edit = AddEdit(style, 200, 30, u"before");
        FrSendMessage(edit, CtlEditLimitMsg{12});
        FrSendMessage(edit, KeyDown('A', CTRL));
        ClipboardSetText(copied);
        FrSendMessage(edit, KeyDown('V', CTRL));
        EXPECT_EQ(CtlEditGetText(edit), text);
    }
}

TEST_F(CtlEditTest, AHintIsSeenWhileThereIsNoText)
{
    const FrameId edit = AddEdit();
    FrSendMessage(edit, CtlEditHintMsg{Coded(0)});
    EXPECT_EQ(Draw(), u"Bridge");
    EXPECT_EQ(Parts(CTL_EDIT_SELECTION).size(), 1u);
    EXPECT_EQ(CtlEditGetText(edit), u"");
    EXPECT_EQ(Copy(edit), u"Bridge");
    Type(edit, u"a");
    EXPECT_EQ(Draw(), u"a");
    CtlEditSetText(edit, u"");
    EXPECT_EQ(Draw(), u"Bridge");

    // One that comes late must not take the place of another.
    TextSetLanguage(LANGUAGE_GERMAN);
    FrSendMessage(edit, CtlEditHintMsg{Coded(0)});
    TextSetLanguage(LANGUAGE_ENGLISH);
    FrSendMessage(edit, CtlEditHintMsg{Coded(1)});
    Arrive(u"Tal");
    EXPECT_EQ(Draw(), u"Valley");
    FrSendMessage(edit, CtlEditHintMsg{});
    EXPECT_EQ(Draw(), u"");
}

// The caret is always seen, and what moves out of sight does so by much at once.
TEST_F(CtlEditTest, ALongTextScrollsByTheCaret)
{
    constexpr float WIDTH = 200, STEP = 80;
    std::u16string text;
    for (char16_t number = u'a'; text.size() < 400; ++number)
        text += std::u16string(3, number > u'z' ? number - u'z' + u'A' : number) + u" mill ";
    const FrameId edit = AddEdit(0, WIDTH, 30, text.c_str());
    const auto scroll = [&]
    {
        const std::u16string drawn = Draw();
        EXPECT_LT(drawn.size(), 60u) << "what can't be seen is left out";
        const Rect caret = Parts(CTL_EDIT_CARET).at(0);
        EXPECT_GE(caret.x0, 0);
        EXPECT_LE(caret.x1, WIDTH);
        return WidthOf(edit, text.substr(0, text.find(drawn))) - Witness::s_textRect.x0;
    };
    EXPECT_EQ(scroll(), 0);
    float last = 0;
    for (uint32_t i = 0; i < 100; ++i)
    {
        FrSendMessage(edit, KeyDown(KEY_RIGHT));
        const float now = scroll();
        EXPECT_TRUE(std::abs(now - last) < 1.5f || std::abs(now - last - STEP) < 1.5f) << last << " to " << now;
        last = now;
    }
    EXPECT_GT(last, 2 * STEP);

    FrSendMessage(edit, KeyDown(KEY_END));
    Draw();
    const Rect caret = Parts(CTL_EDIT_CARET).at(0);
    EXPECT_NEAR(caret.x1, WIDTH, 1.5f) << "no room stays free behind the text";
}

// --- Capitals that are locked ---

TEST_F(CtlEditTest, PasswordsWarnOfLockedCapitals)
{
    constexpr int CAPS_LOCK_SCAN = 0x3A;
    WNDCLASSW windowClass = {};
    windowClass.lpfnWndProc = DefWindowProcW;
    windowClass.lpszClassName = u"Caps";
    RegisterClassW(&windowClass);
    const HWND window = CreateWindowExW(0, u"Caps", u"", WS_POPUP, 0, 0, 10, 10, 0, nullptr, nullptr, nullptr);
    const auto pressCapsLock = [&](FrameId edit)
    {
        for (const bool isDown : {true, false})
        {
            WinInject::Key(window, CAPS_LOCK_SCAN, isDown);
            for (MSG message; PeekMessage(&message, window, 0, 0, PM_REMOVE);)
                ;
        }
        FrSendMessage(edit, KeyDown(KEY_CAPS_LOCK));
    };
    const auto isWarned = [](FrameId edit)
    {
        constexpr float FADED = 1;
        FrLayoutPending();
        FrContentUpdate(FADED);
        FrContentUpdate(0);     // what has faded away ends
        return FrIsValid(FrGetChild(edit, 3));
    };
    Witness::s_warning = Coded(0);
    const FrameId edit = AddEdit(), password = AddEdit(CTL_EDIT_PASSWORD);
    pressCapsLock(edit);
    EXPECT_FALSE(isWarned(edit));
    FrSendMessage(password, KeyDown(KEY_CAPS_LOCK));
    EXPECT_TRUE(isWarned(password));
    Type(password, u"A");
    EXPECT_FALSE(isWarned(password)) << "whoever types has seen it";
    FrSetKeyFocus({});
    FrSetKeyFocus(password);
    EXPECT_TRUE(isWarned(password));
    pressCapsLock(password);
    EXPECT_FALSE(isWarned(password));
    Witness::s_warning = nullptr;
    DestroyWindow(window);
}

// --- Input methods ---

TEST_F(CtlEditTest, AnInputMethodComposesInTheText)
{
    using enum DdiImeOperation;
    const FrameId edit = AddEdit(CTL_EDIT_IME, 200, 30, u"ab");
    EXPECT_EQ(TakeImeOperations(), std::vector{TURN_ON});
    constexpr FrClause CLAUSES[] = {{1, 2, 2}, {2, 3, 1}, {3, 0xFFFFFFFF, 0}, {9, 12, 1}, {0, 1, 8}};
    const FrCompositionMsg composition = {3, 1, true, false, u"axyzb", CLAUSES};
    FrSendMessage(edit, composition);
    EXPECT_EQ(CtlEditGetText(edit), u"ab") << "no input method has told that it is there";

    FrSendMessage(edit, FrImeStateMsg{1041, 2});
    FrSendMessage(edit, composition);
    EXPECT_EQ(TakeHeard(), "0CtlChanged");
    EXPECT_EQ(Draw(), u"axyzb");
    EXPECT_EQ(Parts(CTL_EDIT_IME_SIGN).size(), 1u);
    EXPECT_GT(Witness::s_textRect.x0, FrGetFontHeight(edit)) << "the sign stands before the text";
    const auto x = [&](std::u16string_view before) { return Witness::s_textRect.x0 + WidthOf(edit, before); };
    const Rect target = Parts(CTL_EDIT_SELECTION).at(0);
    EXPECT_EQ(target.x0, x(u"ax"));
    EXPECT_EQ(target.x1, x(u"axy"));
    EXPECT_EQ(Parts(CTL_EDIT_CLAUSE + 1).size(), 1u) << "the one that lies beyond the text is left out";
    EXPECT_EQ(Parts(CTL_EDIT_CLAUSE).at(0).x1, x(u"axyzb") - 1) << "and one that reaches beyond it is cut";

    FrSendMessage(edit, KeyDown(KEY_BACKSPACE));
    EXPECT_EQ(Draw(), u"azb");
    EXPECT_EQ(Parts(CTL_EDIT_CLAUSE).size(), 0u);
    FrSendMessage(edit, composition);

    FrSendMessage(edit, FrPressMsg{});
    EXPECT_EQ(TakeImeOperations(), std::vector{COMPLETE});
    FrSendMessage(edit, FrCompositionMsg{4, 4, false, false, u"axyzb", {}});
    FrSendMessage(edit, composition);
    FrSendMessage(edit, FrCandidatesOpenMsg{{.count = 1, .strings = u"xyz"}});
    FrSendMessage(edit, FrReadingMsg{false, 1, 0, u"xyz"});
    EXPECT_TRUE(FrIsValid(FrGetChild(edit, 1)) && FrIsValid(FrGetChild(edit, 2)));
    FrSetKeyFocus({});
    EXPECT_EQ(TakeImeOperations(), (std::vector{CANCEL, CLOSE_CANDIDATES, TURN_OFF}));
    EXPECT_FALSE(FrIsValid(FrGetChild(edit, 1)) || FrIsValid(FrGetChild(edit, 2)));
    EXPECT_EQ(CtlEditGetText(edit), u"axyzb") << "what was composed stays";
}

// A list that the screen pushed up from its lower edge would cover what one is writing.
TEST_F(CtlEditTest, CandidatesNeverCoverTheText)
{
    const struct
    {
        uint32_t style;
        float bottom;
        bool standAbove;
    } CASES[] = {{CTL_EDIT_IME, 300, false}, {CTL_EDIT_IME, 10, true}, {CTL_EDIT_IME | CTL_EDIT_LINES, 10, true}};
    for (const auto& [style, bottom, standAbove] : CASES)
    {
        const FrameId edit = AddEdit(style, 200, 30, u"ab");
        FrSetPlacement(edit, {0, bottom, 200, bottom + 30});
        FrSendMessage(edit, FrReadingMsg{false, 1, 0, u"xyz"});
        FrSendMessage(edit, FrCandidatesOpenMsg{{true, 3, 1, 0, 0, 9, 3, u"a\0b\0c"}});
        Show();
        const float lineBottom = FrMapPoint(edit, {0, 0}).y, lineTop = lineBottom + FrGetFontHeight(edit);
        for (const uint32_t id : {1u, 2u})
        {
            const FrameId window = FrGetChild(edit, id);
            const float low = FrMapPoint(window, {0, 0}).y - FrGetMargins(window).y0,
                        high = low + FrMeasure(window).height;
            EXPECT_TRUE(standAbove ? low >= lineTop : high <= lineBottom + 1) << id << ' ' << low << ' ' << high;
        }
        FrDestroy(edit);
    }
}

// The input method says only later that it is over, with the text as it was.
TEST_F(CtlEditTest, ACompositionEndsBeforeTheTextIsChanged)
{
    const struct
    {
        std::function<void(FrameId)> change;
        const char16_t* text;
    } CASES[] = {
        {[](FrameId edit) { FrSendMessage(edit, FrPressMsg{}); }, u"old mill"},
        {[](FrameId edit) { Type(edit, u"s"); }, u"old mills"},
        {[](FrameId edit) { CtlEditSetText(edit, u""); }, u""},
        {[](FrameId edit)
         {
             FrSendMessage(edit, CtlEditReadOnlyMsg{true});
             FrSendMessage(edit, CtlEditReadOnlyMsg{false});
         },
         u"old mill"},
    };
    for (const auto& [change, text] : CASES)
    {
        const FrameId edit = AddEdit(CTL_EDIT_IME, 200, 30, u"old ");
        FrSendMessage(edit, FrImeStateMsg{1041, 2});
        FrSendMessage(edit, FrCompositionMsg{4, 8, true, false, u"old mill", {}});
        change(edit);
        EXPECT_EQ(CtlEditGetText(edit), text);
        FrSendMessage(edit, FrSelectionMsg{0, 0, 8});
        FrSendMessage(edit, FrCompositionMsg{8, 8, false, false, u"old mill", {}});
        EXPECT_EQ(CtlEditGetText(edit), text);
        EXPECT_EQ(Copy(edit), u"");
        FrSendMessage(edit, FrCompositionMsg{0, 3, true, false, u"new", {}});
        EXPECT_EQ(CtlEditGetText(edit), u"new") << "the next one is taken again";
    }
}

TEST_F(CtlEditTest, WhatAnInputMethodSelectsLiesInTheText)
{
    const FrameId edit = AddEdit(CTL_EDIT_IME, 200, 30, u"old");
    FrSendMessage(edit, FrSelectionMsg{0xFFFFFFFF, 1, 0xFFFFFFFF});
    EXPECT_EQ(Copy(edit), u"ld");
    FrSendMessage(edit, FrImeStateMsg{1041, 2});
    FrSendMessage(edit, FrCompositionMsg{0x80000000, 0x80000000, false, false, u"mill", {}});
    Type(edit, u"s");
    EXPECT_EQ(CtlEditGetText(edit), u"mills");
}

TEST_F(CtlEditTest, ATextBoxMayEndInEachOfItsNotes)
{
    for (const uint32_t style : {CTL_EDIT_IME, CTL_EDIT_LINES})
        for (const uint32_t key : {KEY_BACKSPACE, KEY_ENTER, KEY_TAB, KEY_ESCAPE, KEY_CODES})
            for (const std::string_view last : {"CtlChanged", "CtlEditLeft", "CtlEditFocused", "CtlEdit"})
            {
                FrSetKeyFocus({});
                const FrameId edit = Add(CtlEditProc, {0, 0, 100, 30}, style);
                ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
                {
                    if (std::string_view(in.type->name).starts_with(last))
                        FrDestroy(edit);
                };
                FrSetKeyFocus(edit);
                Type(edit, u"ab");
                FrSendMessage(edit, KeyDown(key));
                FrSetKeyFocus({});
                EXPECT_FALSE(FrIsValid(edit));
                ControlsWindow::s_onNote = nullptr;
            }
}

// --- Several lines ---

namespace
{
constexpr float LINE = 14, ADVANCE = 16, THREE_LINES = 3 * ADVANCE - 2;
}

TEST_F(CtlEditTest, TheCaretWalksThroughLines)
{
    const FrameId edit = AddEdit(CTL_EDIT_LINES, 200, 10 * ADVANCE, u"old mill\n\nroad");
    ASSERT_EQ(FrGetFontHeight(edit), LINE);
    Draw();
    const float top = Parts(CTL_EDIT_CARET).at(0).y1;
    const struct
    {
        uint32_t key;
        uint32_t line;
        const char16_t* before;
    } CASES[] = {
        {KEY_UP, 0, u""},    {KEY_RIGHT, 0, u"o"},       {KEY_RIGHT, 0, u"ol"},
        {KEY_DOWN, 1, u""},  {KEY_DOWN, 2, u"ro"},       {KEY_DOWN, 2, u"ro"},
        {KEY_UP, 1, u""},    {KEY_UP, 0, u"ol"},         {KEY_END, 0, u"old mill"},
        {KEY_DOWN, 1, u""},  {KEY_DOWN, 2, u"road"},     {KEY_HOME, 2, u""},
        {KEY_LEFT, 1, u""},  {KEY_LEFT, 0, u"old mill"}, {KEY_PAGE_DOWN, 2, u"road"},
        {KEY_ENTER, 3, u""}, {KEY_PAGE_UP, 0, u""},
    };
    uint32_t step = 0;
    for (const auto& [key, line, before] : CASES)
    {
        FrSendMessage(edit, KeyDown(key));
        Draw();
        const Rect caret = Parts(CTL_EDIT_CARET).at(0);
        EXPECT_EQ(caret.y1, top - static_cast<float>(line) * ADVANCE) << step;
        EXPECT_EQ(caret.x0, WidthOf(edit, before)) << step;
        ++step;
    }
    EXPECT_EQ(CtlEditGetText(edit), u"old mill\n\nroad\n");
}

TEST_F(CtlEditTest, LongWordsOfWrappedLinesBelongToTheirLines)
{
    const FrameId edit = AddEdit(CTL_EDIT_LINES, 60, 10 * ADVANCE, u"old mill road MMMMMMMMMMMMMMMMMMMM");
    Draw();
    float last = Parts(CTL_EDIT_CARET).at(0).y1;
    for (uint32_t line = 0; line < 4; ++line)
    {
        FrSendMessage(edit, KeyDown(KEY_END));
        FrSendMessage(edit, KeyDown(KEY_END));
        Draw();
        EXPECT_EQ(Parts(CTL_EDIT_CARET).at(0).y1, last) << "it stays on its line";
        FrSendMessage(edit, KeyDown(KEY_DOWN));
        Draw();
        EXPECT_EQ(Parts(CTL_EDIT_CARET).at(0).y1, last - ADVANCE);
        last -= ADVANCE;
    }
}

TEST_F(CtlEditTest, AViewOfSeveralLinesFollowsCaretWheelAndBar)
{
    const FrameId edit = AddEdit(CTL_EDIT_LINES, 200, THREE_LINES, u"0\n1\n\n3\n4\n5\n6\n7");
    const auto bar = [&](auto note) { FrNotifyParent(FrGetChild(edit, 0), note); };
    const auto press = [&](uint32_t key) { FrSendMessage(edit, KeyDown(key)); };
    EXPECT_EQ(Draw(), u"0\n1\n\n");
    FrSendMessage(edit, FrWheelMsg{{}, -1});
    EXPECT_EQ(Draw(), u"1\n\n3\n");
    FrSendMessage(edit, FrWheelMsg{{}, -1});
    EXPECT_EQ(Draw(), u"\n3\n4\n") << "empty lines count, too";
    bar(CtlScrollBy{0, 1});
    EXPECT_EQ(Draw(), u"5\n6\n7") << "the last page is full";
    bar(CtlScrollBy{0, -1});
    EXPECT_EQ(Draw(), u"3\n4\n5\n");
    bar(CtlScrollBy{-1, 0});
    EXPECT_EQ(Draw(), u"\n3\n4\n");
    bar(CtlScrollTo{1000});
    EXPECT_EQ(Draw(), u"5\n6\n7");

    press(KEY_DOWN);
    EXPECT_EQ(Draw(), u"0\n1\n\n") << "the caret comes back into sight";
    press(KEY_DOWN);
    press(KEY_DOWN);
    EXPECT_EQ(Draw(), u"1\n\n3\n");
    press(KEY_PAGE_DOWN);
    EXPECT_EQ(Draw(), u"4\n5\n6\n");
    press(KEY_PAGE_DOWN);
    Type(edit, u"x");
    EXPECT_EQ(Draw(), u"5\n6\nx7");
    press(KEY_PAGE_DOWN);
    Type(edit, u"\n");
    EXPECT_EQ(Draw(), u"6\nx7\n") << "the line behind the last line feed is there, though it is empty";

    CtlEditSetText(edit, u"a\nb");
    EXPECT_EQ(Draw(), u"a\nb");
    Type(edit, u"x");
    EXPECT_EQ(CtlEditGetText(edit), u"xa\nb") << "a new text begins at its start";
}

TEST_F(CtlEditTest, TheMouseFindsItsLine)
{
    const FrameId edit = AddEdit(CTL_EDIT_LINES, 200, THREE_LINES, u"old\nmill\nroad\nend");
    FrSendMessage(edit, FrWheelMsg{{}, -1});
    Draw();
    Move(MARGIN + WidthOf(edit, u"mi") + 1, MARGIN + THREE_LINES - LINE / 2);
    Down();
    Move(MARGIN + WidthOf(edit, u"ro") + 1, MARGIN + THREE_LINES - ADVANCE - LINE / 2);
    Up();
    EXPECT_EQ(Copy(edit), u"ll\nro");
    Draw();
    EXPECT_EQ(Parts(CTL_EDIT_SELECTION).size(), 2u) << "one rectangle for each line";
}

// Lines that a change leaves alone are kept. They must be those that the whole text has.
TEST_F(CtlEditTest, ChangedLinesAreThoseOfTheWholeText)
{
    constexpr std::u16string_view PIECES[] = {u"a",  u"mill ",  u" ", u"\n", u"longerthantheline",
                                              u", ", u"road\n", u"水"};
    std::mt19937 random(1);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    const FrameId edit = AddEdit(CTL_EDIT_LINES, 80, THREE_LINES, u"old mill road\n\nover the hill, and far away");
    for (uint32_t step = 0; step < 2000; ++step)
    {
        const auto length = static_cast<uint32_t>(CtlEditGetText(edit).size());
        const uint32_t place = below(length + 1);
        FrSendMessage(edit, CtlEditSelectMsg{place, below(3) ? place : std::min(place + below(20), length)});
        if (below(length) > 100)
            FrSendMessage(edit, KeyDown(KEY_DELETE));
        else
            Type(edit, PIECES[below(std::size(PIECES))]);
        const std::u16string kept = Draw();
        FrSendMessage(edit, FrFontMsg{});
        ASSERT_EQ(kept, Draw()) << step;
    }
}
