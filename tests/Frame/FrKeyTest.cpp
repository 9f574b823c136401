#include "Frame/FrameFixture.h"

#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstKey.h"

namespace
{
constexpr uint32_t ALT = 1, CTRL = 2, SHIFT = 4;     // bits of held modifiers
constexpr uint32_t ACTION = KEY_ACTION_FIRST + 5;

class FrKeyTest : public FrameFixture
{
protected:
    void TearDown() override
    {
        std::array<uint32_t, KEY_CODES> map;
        for (uint32_t key = 0; key < KEY_CODES; ++key)
            map[key] = key;
        FrKeyMapSet(map);
        FrameFixture::TearDown();
    }

    static FrameId Create(char id, uint32_t style = 0, FrameId parent = FR_ROOT);

    template <typename Payload>
    static std::string Send(EvtType type, const Payload& payload)
    {
        FrHandleEvent({.type = type, .size = sizeof payload, .live = true}, &payload);
        return TakeTrace();
    }
    static std::string Down(uint32_t key, uint32_t modifiers = 0)
    {
        return Send(EvtType::KEY_DOWN, EvtKey{key, 0, modifiers});
    }
    static std::string Repeat(uint32_t key) { return Send(EvtType::KEY_DOWN, EvtKey{key, OS_INPUT_REPEATED, 0}); }
    static std::string Up(uint32_t key) { return Send(EvtType::KEY_UP, EvtKey{key, 0, 0}); }
    static std::string Type(char16_t character, uint32_t repeat = 0)
    {
        return Send(EvtType::CHARACTER, EvtChar{character, 0, repeat, 0});
    }
    // Who gets a key that is pressed and released.
    static std::string Press(uint32_t key, uint32_t modifiers = 0)
    {
        TakeTrace();
        const std::string down = Down(key, modifiers);
        Up(key);
        return down.substr(0, 1);
    }
};

class KeyHearer : public CtlInstance
{
public:
    void Focus(const FrFocusMsg& in) { Note(in.hasFocus ? "+" : "-"); }
    void Down(const FrKeyDownMsg& in) { Note((in.isRepeated ? "again" : "down") + std::to_string(in.key)); }
    void Up(const FrKeyUpMsg& in) { Note("up" + std::to_string(in.key)); }
    void Character(const FrCharMsg& in) { Note({'\'', static_cast<char>(in.character)}); }
    void Candidates(const FrCandidatesOpenMsg& in)
    {
        const std::u16string_view first = in.strings, second = in.strings + first.size() + 1;
        Note("candidates" + std::to_string(in.count) + std::string(second.begin(), second.end()));
    }
    void Composition(const FrCompositionMsg& in)
    {
        Note("composition" + std::string(in.text.begin(), in.text.end()) + std::to_string(in.clauses[0].end));
    }

private:
    void Note(const std::string& word) const { FrameFixture::Note(static_cast<char>(FrGetChildId(Frame())) + word); }
};
constexpr FrRow<KeyHearer> ROWS[] = {
    FrOn<FrFocusMsg, &KeyHearer::Focus>,
    FrOn<FrKeyDownMsg, &KeyHearer::Down>,
    FrOn<FrKeyUpMsg, &KeyHearer::Up>,
    FrOn<FrCharMsg, &KeyHearer::Character>,
    FrOn<FrCandidatesOpenMsg, &KeyHearer::Candidates>,
    FrOn<FrCompositionMsg, &KeyHearer::Composition>,
};
constinit const FrClass KEY_HEARER = {.rows = ROWS};

FrameId FrKeyTest::Create(char id, uint32_t style, FrameId parent)
{
    return FrCreate(parent, {.id = static_cast<uint32_t>(id), .proc = &KEY_HEARER, .style = style});
}
}

TEST_F(FrKeyTest, WhoeverGotThePressGetsTheRelease)
{
    const FrameId a = Create('a'), b = Create('b');
    FrSetKeyFocus(a);
    EXPECT_EQ(TakeTrace(), "a+");
    EXPECT_EQ(Down(KEY_A), "adown65");
    EXPECT_EQ(Down(KEY_A), "");     // it is down
    EXPECT_EQ(Repeat(KEY_A), "aagain65");
    FrSetKeyFocus(b);
    EXPECT_EQ(TakeTrace(), "a- b+");
    EXPECT_EQ(Up(KEY_A), "aup65");
    EXPECT_EQ(Up(KEY_A), "");

    // Nobody keeps a key that can't be used any more.
    Down(KEY_A);
    FrEnable(b, false);
    EXPECT_EQ(TakeTrace(), "bup65");
    EXPECT_EQ(Up(KEY_A), "");
    EXPECT_EQ(Down(KEY_A), "");
    EXPECT_TRUE(FrHasKeyFocus(b));
    FrShow(b, false);
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});
    EXPECT_FALSE(FrSetKeyFocus(b));
}

TEST_F(FrKeyTest, TheBestBindingGetsAKey)
{
    const FrameId focus = Create('f'), window = Create('w', FR_STYLE_WINDOW), front = Create('x', FR_STYLE_WINDOW);
    FrSetKeyFocus(focus);
    FrKeyBind(window, KEY_A);
    FrKeyBind(window, KEY_F1);
    FrKeyBind(window, KEY_A + 1, FR_KEY_PRIORITY);
    EXPECT_EQ(Press(KEY_A) + Press(KEY_F1) + Press(KEY_A + 1), "fww");

    FrSetKeyFocus({});
    EXPECT_EQ(Press(KEY_A), "w");
    FrKeyBind(front, KEY_A, FR_KEY_ANY);
    EXPECT_EQ(Press(KEY_A) + Press(KEY_A, CTRL), "wx");     // the other one is more exact
    FrKeyUnbind(front, KEY_A, FR_KEY_ANY);
    FrKeyBind(front, KEY_A);
    EXPECT_EQ(Press(KEY_A), "x");
    FrActivate(window);
    EXPECT_EQ(Press(KEY_A), "w");
    FrDestroy(window);
    EXPECT_EQ(Press(KEY_A), "x");
    FrKeyUnbindAll(front);
    EXPECT_EQ(Press(KEY_A), "");
}

TEST_F(FrKeyTest, ModifiersMatchExactly)
{
    const FrameId frame = Create('a');
    const struct
    {
        uint32_t flags, key, modifiers;
        bool matches;
    } cases[] = {
        {0, KEY_A, 0, true},
        {0, KEY_A, CTRL, false},
        {FR_KEY_ALT, KEY_A, ALT, true},
        {FR_KEY_ALT, KEY_A, ALT | CTRL, false},
        {FR_KEY_CTRL | FR_KEY_SHIFT, KEY_A, CTRL | SHIFT, true},
        {FR_KEY_ANY, KEY_A, ALT | SHIFT, true},
        {0, KEY_SHIFT, SHIFT, true},
        {0, KEY_SHIFT, SHIFT | CTRL, false},
    };
    for (const auto& c : cases)
    {
        FrKeyBind(frame, c.key, c.flags);
        EXPECT_EQ(Press(c.key, c.modifiers), c.matches ? "a" : "") << c.flags << " " << c.key << " " << c.modifiers;
        FrKeyUnbindAll(frame);
    }
}

TEST_F(FrKeyTest, KeysStandForActions)
{
    const FrameId frame = Create('a');
    FrKeyBind(frame, ACTION);
    std::array<uint32_t, KEY_CODES> map{};
    map[KEY_A] = map[KEY_SHIFT] = ACTION;
    g_prServices.setKeyMap(KEY_CODES, map.data());     // as the preferences do
    EXPECT_EQ(Down(KEY_A), "adown133");
    EXPECT_EQ(Up(KEY_A), "aup133");
    EXPECT_EQ(Press(KEY_SHIFT, SHIFT), "a");
    EXPECT_EQ(FrKeyMapFind(ACTION), KEY_SHIFT);
    EXPECT_EQ(FrKeyMapFind(ACTION, KEY_SHIFT + 1), KEY_A);
    EXPECT_EQ(FrKeyMapFind(ACTION, KEY_A + 1), KEY_CODES);
}

TEST_F(FrKeyTest, RepeatsAreForTheFocusAndWhoeverWantsThem)
{
    const FrameId a = Create('a');
    FrKeyBind(a, KEY_UP);
    FrKeyBind(a, KEY_DOWN, FR_KEY_REPEATS);
    EXPECT_EQ(Repeat(KEY_UP) + Repeat(KEY_DOWN), "aagain28");
}

TEST_F(FrKeyTest, CharactersGoWithTheirKeys)
{
    const FrameId focus = Create('f'), other = Create('o');
    FrSetKeyFocus(focus);
    Down(KEY_A);
    EXPECT_EQ(Type(u'a'), "f'a");
    Up(KEY_A);
    FrKeyBind(other, KEY_A, FR_KEY_PRIORITY);
    Down(KEY_A);
    EXPECT_EQ(Type(u'a'), "");     // the key was a command
    Up(KEY_A);
    TakeTrace();
    EXPECT_EQ(Type(u'q'), "f'q") << "an input method has made it";
    Down(KEY_A);
    TakeTrace();
    FrKeyBindAny(other);
    EXPECT_EQ(Type(u'a') + Type(u'a', OS_INPUT_REPEATED), "o'a");
}

TEST_F(FrKeyTest, ModalFramesKeepTheKeys)
{
    const FrameId below = Create('b'), focus = Create('f');
    FrKeyBind(below, KEY_A);
    FrSetKeyFocus(focus);
    TakeTrace();
    const FrameId modal = Create('m', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    EXPECT_EQ(TakeTrace(), "f-");
    EXPECT_EQ(Press(KEY_A), "");
    const FrameId inside = Create('i', 0, modal);
    FrKeyBind(inside, KEY_A);
    EXPECT_EQ(Press(KEY_A), "i");

    // When the lower one ends first, the keys stay with the upper one, and then go back to where they were.
    const FrameId upper = Create('u', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    FrSetKeyFocus(upper);
    TakeTrace();
    FrDestroy(modal);
    EXPECT_EQ(TakeTrace(), "");
    FrDestroy(upper);
    EXPECT_EQ(TakeTrace(), "u- f+");
    EXPECT_EQ(Press(KEY_A), "f");

    // Unless its answer has given them to somebody else.
    const FrameId question = Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    FrSetKeyFocus(below);
    FrDestroy(question);
    EXPECT_EQ(FrGetKeyFocus(), below);
}

TEST_F(FrKeyTest, TheQuestionInFrontHasTheKeys)
{
    const FrameId below = Create('b');
    FrSetKeyFocus(below);
    const FrameId first = Create('1', FR_STYLE_MODAL | FR_STYLE_WINDOW), field = Create('f', 0, first);
    FrSetKeyFocus(field);
    const FrameId second = Create('2', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    for (const FrameId question : {first, second})
        FrKeyBind(question, KEY_ENTER, FR_KEY_PRIORITY);
    EXPECT_EQ(Press(KEY_ENTER), "2");
    FrActivate(first);
    EXPECT_EQ(FrGetKeyFocus(), field);
    EXPECT_EQ(Press(KEY_ENTER), "1");
    FrDestroy(first);
    EXPECT_EQ(Press(KEY_ENTER), "2");

    // Not while a scene hides it.
    const FrameId behind = Create('o', FR_STYLE_MODAL | FR_STYLE_WINDOW), out = Create('x');
    FrKeyBind(out, KEY_F1);
    EXPECT_EQ(Press(KEY_F1), "");
    FrShow(second, false);
    FrShow(behind, false);
    EXPECT_EQ(Press(KEY_F1), "x");
    FrShow(second, true);
    EXPECT_EQ(Press(KEY_ENTER) + Press(KEY_F1), "2");
    FrDestroy(behind);

    // Also when the field where one was writing has ended.
    const FrameId gone = Create('g', 0, second);
    FrSetKeyFocus(gone);
    const FrameId third = Create('3', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    FrSetKeyFocus(Create('h', 0, third));
    FrDestroy(gone);
    FrActivate(second);
    EXPECT_EQ(Press(KEY_A), "");
    FrDestroy(third);
    FrDestroy(second);
    EXPECT_EQ(FrGetKeyFocus(), below);
}

// Which a server may ask at any time.
TEST_F(FrKeyTest, WhoeverWritesAnswersNoQuestion)
{
    for (const bool clicks : {false, true})
    {
        FrSetKeyFocus(Create('f'));
        Down(KEY_A);
        Type(u'a');
        if (clicks)
            Send(EvtType::MOUSE_DOWN, EvtMouse{});
        const FrameId question = Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW), yes = Create('y', 0, question);
        FrKeyBind(yes, KEY_ENTER, FR_KEY_PRIORITY);
        FrKeyBind(yes, KEY_SPACE);
        EXPECT_EQ(Press(KEY_SPACE), clicks ? "y" : "") << "the end of the word";
        Type(u'b');
        Up(KEY_A);     // later than the next one is pressed
        EXPECT_EQ(Press(KEY_ENTER), "") << "the end of the line";
        EXPECT_EQ(Press(KEY_ENTER), "y");
        FrDestroy(question);
    }
}

// As in a menu, which ends with it.
TEST_F(FrKeyTest, WhoeverAsksForAQuestionByALetterAnswersItAtOnce)
{
    const FrameId menu = Create('m');
    FrKeyBind(menu, KEY_A);
    EXPECT_NE(Down(KEY_A), "");
    FrDestroy(menu);
    FrKeyBind(Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW), KEY_ENTER);
    Type(u'a');
    Up(KEY_A);
    EXPECT_EQ(Press(KEY_ENTER), "q");
}

TEST_F(FrKeyTest, WhoeverStillUsedASkillAnswersAQuestionAtOnce)
{
    FrSetKeyFocus({});
    FrKeyBind(Create('w'), KEY_A);
    const auto use = [this]
    {
        const std::string taken = Down(KEY_A);
        Type(u'a');
        Up(KEY_A);
        return taken;
    };
    EXPECT_EQ(use(), "wdown65");
    FrKeyBind(Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW), KEY_ENTER);
    EXPECT_EQ(use(), "");
    EXPECT_EQ(Press(KEY_ENTER), "q");
}

TEST_F(FrKeyTest, WhoeverGoesOnFightingAnswersNoQuestion)
{
    FrKeyBind(Create('w'), KEY_SPACE);
    EXPECT_EQ(Press(KEY_SPACE), "w");
    const FrameId question = Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW);
    FrKeyBind(question, KEY_SPACE);
    for (uint32_t i = 0; i < 10; ++i)
    {
        FrKeyAdvance(0.25f);
        EXPECT_EQ(Press(KEY_SPACE), "");
    }
    FrKeyAdvance(0.6f);
    EXPECT_EQ(Press(KEY_SPACE), "q");
}

TEST_F(FrKeyTest, WhatOpensLaterWaitsForAFrameThatKeepsTheKeys)
{
    const FrameId keeper = Create('k', FR_STYLE_MODAL | FR_STYLE_WINDOW | FR_STYLE_KEEPS_KEYS);
    const FrameId field = Create('f', 0, keeper);
    FrSetKeyFocus(field);
    const FrameId question = Create('q', FR_STYLE_MODAL | FR_STYLE_WINDOW), chat = Create('c');
    FrKeyBind(keeper, KEY_A, FR_KEY_PRIORITY);
    FrKeyBind(question, KEY_A + 1, FR_KEY_PRIORITY);
    EXPECT_TRUE(FrSetKeyFocus(chat));
    EXPECT_EQ(Press(KEY_A) + Press(KEY_A + 1), "kf");

    // What it asks itself has them.
    const FrameId error = Create('e', FR_STYLE_MODAL | FR_STYLE_WINDOW, keeper);
    FrKeyBind(error, KEY_A);
    EXPECT_EQ(Press(KEY_A), "e");
    FrDestroy(error);
    EXPECT_EQ(Press(KEY_A + 1), "f");

    TakeTrace();
    FrDestroy(keeper);
    EXPECT_EQ(FrGetKeyFocus(), chat);
    EXPECT_EQ(Press(KEY_A + 1), "q");
}

TEST_F(FrKeyTest, InputMethodsReachTheFocus)
{
    struct
    {
        uint32_t words[8] = {1, 2, 1, 0, 0, 10, 2, 8};
        char16_t texts[4] = {u'x', 0, u'y', 0};
    } candidates;
    struct
    {
        uint32_t words[9] = {1, 1, 0, 1, 0, 1, 4, 12, 16};
        char16_t text[2] = {u'z', 0};
        uint32_t clause[3] = {0, 1, 2};
    } composition;
    EXPECT_EQ(Send(EvtType::IME_CANDIDATES_OPENED, candidates), "");
    FrSetKeyFocus(Create('f'));
    TakeTrace();
    EXPECT_EQ(Send(EvtType::IME_CANDIDATES_OPENED, candidates), "fcandidates2y");
    EXPECT_EQ(Send(EvtType::IME_COMPOSITION, composition), "fcompositionz1");
    EXPECT_EQ(Send(EvtType::IME_CHARACTER, EvtChar{u'q'}), "f'q");

    // From a damaged recording.
    candidates.words[6] = 3;
    composition.words[5] = 2;
    EXPECT_EQ(Send(EvtType::IME_CANDIDATES_OPENED, candidates), "");
    EXPECT_EQ(Send(EvtType::IME_COMPOSITION, composition), "");
}
