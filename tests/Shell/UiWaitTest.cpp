#include "Ui/Shell/UiWait.h"

#include "Shell/ShellFixture.h"

namespace
{
// --- A window that asks and waits ---

enum : uint32_t
{
    ASK,
    WAIT
};

class Asker : public CtlInstance
{
public:
    void Answer(const UiAnswered& in)
    {
        s_told = in.isCancelled ? "cancelled" : in.yes ? "yes" : "no";
        if (in.isChecked)
            s_told += " checked";
    }
    void Done(const UiWaitDone& in)
    {
        const std::u16string name(in.Get<GcRenameReply>().newName);
        s_told = "done " + std::string(name.begin(), name.end());
    }
    void Refuse(UiWaitRefused& in) { in.isMended = in.result == 8; }
    void Fail(const UiWaitFailed& in) { s_told = "failed " + std::to_string(in.result); }

    static inline std::string s_told;
};
constexpr FrRow<Asker> ROWS[] = {
    FrFrom<ASK, UiAnswered, &Asker::Answer>,
    FrFrom<WAIT, UiWaitDone, &Asker::Done>,
    FrFrom<WAIT, UiWaitRefused, &Asker::Refuse>,
    FrFrom<WAIT, UiWaitFailed, &Asker::Fail>,
};
constinit const FrClass ASKER = {.rows = ROWS, .base = &CtlDefProc};

class UiWaitTest : public ShellTest
{
protected:
    UiWaitTest() { Open(ASKER, 0, {}, {400, 300}); }

    static std::string TakeTold() { return std::exchange(Asker::s_told, {}); }

    // Its buttons, by the numbers of DlgMsg.
    static FrameId Button(FrameId box, uint32_t button) { return FrGetChild(box, button); }

    void Wait()
    {
        UiWaitFor(m_opened, WAIT, GcEvent::RENAME_CHARACTER, GcKind::RENAME_CHARACTER);
        Settle();
    }
};
constexpr uint32_t CANCEL = 2, CHECK = 3, NO = 4, OK = 5, YES = 6;
}

TEST_F(UiWaitTest, AQuestionIsAnsweredOnceAndGoes)
{
    struct Case
    {
        UiAnswers answers;
        uint32_t click;
        const char* told;
    };
    for (const Case& question : std::initializer_list<Case>{
             {{}, YES, "yes"},
             {{}, NO, "no"},
             {{.cancel = TEXT_CANCEL}, CANCEL, "cancelled"},
             {{.yes = TEXT_OK, .no = nullptr}, OK, "yes"},
         })
    {
        const FrameId box = UiAsk(m_opened, ASK, TEXT_PLEASE_WAIT, question.answers);
        Settle();
        Click(Button(box, question.click));
        EXPECT_EQ(TakeTold(), question.told);
        EXPECT_FALSE(FrIsValid(box));
    }

    const FrameId box = UiAsk(m_opened, ASK, TEXT_PLEASE_WAIT, {.checkBox = TEXT_REMEMBER_ME});
    Settle();
    Click(Button(box, CHECK));
    Press(KEY_ENTER);
    EXPECT_EQ(TakeTold(), "yes checked");
}

TEST_F(UiWaitTest, TheWindowIsOffUntilItsOwnReplyComes)
{
    Wait();
    EXPECT_FALSE(FrIsEnabled(m_opened));
    Arrives(GcCharacterReply{});     // somebody else's
    EXPECT_EQ(TakeTold(), "");
    Arrives(GcRenameReply{.newName = u"Mira Vale"});
    EXPECT_EQ(TakeTold(), "done Mira Vale");
    EXPECT_TRUE(FrIsEnabled(m_opened));
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, WAIT)));
}

TEST_F(UiWaitTest, AFailureIsToldBeforeTheWindowGoesOn)
{
    Wait();
    Arrives(GcRenameReply{.result = 25, .newName = u"Mira"});
    EXPECT_EQ(TakeTold(), "");
    EXPECT_FALSE(FrIsEnabled(m_opened));
    Press(KEY_ENTER);
    EXPECT_EQ(TakeTold(), "failed 25");
    EXPECT_TRUE(FrIsEnabled(m_opened));

    Wait();
    Arrives(GcRenameReply{.result = 8});     // the window knows what to do
    EXPECT_EQ(TakeTold(), "");
    EXPECT_TRUE(FrIsEnabled(m_opened));

    Wait();
    Arrives(GcRenameReply{.result = GC_CANCELLED});
    EXPECT_EQ(TakeTold(), "failed 1");
}

// Forms place screens by rounded sizes, so at many sizes their corner lies just beside the window.
TEST_F(UiWaitTest, BoxesAreSeenWhateverTheSizeOfTheWindow)
{
    constexpr uint32_t BOX = 0, REFUSAL = 1;
    constexpr float UNTIL_SHOWN = 4;
    const FrameId screen = FrCreate(FR_ROOT, {.proc = &ASKER, .name = u"Root"});
    FrFormApply(FR_ROOT, u"SCREEN");
    const FrameId wait = UiWaitFor(screen, WAIT, GcEvent::RENAME_CHARACTER, GcKind::RENAME_CHARACTER);
    const auto expectSeen = [](FrameId box)
    {
        ASSERT_TRUE(FrIsShown(box));
        for (uint32_t width = 640; width <= 1920; width += 80)
            for (uint32_t height = 480; height <= 1200; height += 36)
            {
                FrSetScreenSize({width, height});
                FrRectResetAll();
                FrLayoutPending();
                EXPECT_TRUE(FrIsVisible(box)) << width << " x " << height;
            }
    };
    FrTimerAdvance(UNTIL_SHOWN);
    expectSeen(FrGetChild(wait, BOX));
    Arrives(GcRenameReply{.result = 25, .newName = u"Mira"});
    expectSeen(FrGetChild(wait, REFUSAL));
}
