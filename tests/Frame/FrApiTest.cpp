#include "Frame/FrameFixture.h"

#include <vector>

namespace
{
using FrApi = FrameFixture;

FR_MESSAGE(64, TestAsk, uint32_t answer;);

// Notes the life of a frame. NAME tells the classes apart.
template <char NAME>
class Traced : public CtlInstance
{
public:
    ~Traced() override { FrApi::Note(Is("freed")); }

    template <typename Message>
    void Hear(const Message&)
    {
        FrApi::Note(Is(Message::NAME));
    }
    void Own(const FrOwnNoteMsg& in) { FrApi::Note(Is("own ") + in.type->name); }
    void Notify(const FrNotifyMsg& in) { FrApi::Note(Is("child ") + in.type->name); }

    static std::string Is(const char* what) { return std::string(1, NAME) + ':' + what; }
};
template <char NAME>
constexpr FrRow<Traced<NAME>> TRACED[] = {
    FrOn<FrCreateMsg, &Traced<NAME>::template Hear<FrCreateMsg>>,
    FrOn<FrReadyMsg, &Traced<NAME>::template Hear<FrReadyMsg>>,
    FrOn<FrDestroyMsg, &Traced<NAME>::template Hear<FrDestroyMsg>>,
    FrOn<FrCloseMsg, &Traced<NAME>::template Hear<FrCloseMsg>>,
    FrOn<FrOwnNoteMsg, &Traced<NAME>::Own>,
    FrOn<FrNotifyMsg, &Traced<NAME>::Notify>,
};
template <char NAME>
void Open()
{
    FrApi::Note(Traced<NAME>::Is("open"));
}
template <char NAME>
void Close()
{
    FrApi::Note(Traced<NAME>::Is("close"));
}
template <char NAME, const FrClass* BASE = nullptr>
constinit const FrClass TRACED_CLASS = {.rows = TRACED<NAME>, .base = BASE, .open = Open<NAME>, .close = Close<NAME>};

const FrClass* const PARENT = &TRACED_CLASS<'P'>;
const FrClass* const CHAIN = &TRACED_CLASS<'c', &TRACED_CLASS<'b', &TRACED_CLASS<'a'>>>;

// What one class answers to a closing frame.
class Veto : public CtlInstance
{
public:
    void Ask(FrCloseMsg& in) { in.veto = Flags(); }
};
constexpr FrRow<Veto> VETO[] = {FrOn<FrCloseMsg, &Veto::Ask>};
constinit const FrClass VETO_CLASS = {.rows = VETO};
}

TEST_F(FrApi, ClassesComeFromTheLowestUpAndEndFromTheTopDown)
{
    const FrameId parent = FrCreate(FR_ROOT, {.proc = PARENT});
    TakeTrace();

    const FrameId frame = FrCreate(parent, {.proc = CHAIN});
    EXPECT_EQ(TakeTrace(), "c:open b:open a:open a:FrCreateMsg b:FrCreateMsg c:FrCreateMsg "
                           "c:own FrCreatedNote b:own FrCreatedNote a:own FrCreatedNote P:child FrCreatedNote "
                           "c:FrReadyMsg b:FrReadyMsg a:FrReadyMsg");
    FrDestroy(frame);
    EXPECT_EQ(TakeTrace(), "c:own FrDestroyedNote b:own FrDestroyedNote a:own FrDestroyedNote P:child FrDestroyedNote "
                           "c:FrDestroyMsg b:FrDestroyMsg a:FrDestroyMsg c:freed b:freed a:freed");
    FrDestroyRoot();
    EXPECT_EQ(TakeTrace(), "P:own FrDestroyedNote P:FrDestroyMsg P:freed a:close b:close c:close P:close");
}

TEST_F(FrApi, ChildrenEndBeforeTheirParentAndTheLastOneFirst)
{
    const FrameId parent = FrCreate(FR_ROOT, {.proc = &TRACED_CLASS<'1'>});
    FrCreate(parent, {.proc = &TRACED_CLASS<'2'>});
    FrCreate(FrCreate(parent, {.proc = &TRACED_CLASS<'3'>}), {.proc = &TRACED_CLASS<'4'>});
    TakeTrace();
    FrDestroy(parent);
    const std::string trace = TakeTrace();
    EXPECT_LT(trace.find("4:FrDestroyMsg"), trace.find("3:FrDestroyMsg"));
    EXPECT_LT(trace.find("3:FrDestroyMsg"), trace.find("2:FrDestroyMsg"));
    EXPECT_LT(trace.find("2:FrDestroyMsg"), trace.find("1:FrDestroyMsg"));
}

TEST_F(FrApi, ChildrenThatLeaveAnotherInTheirPlaceAreDestroyedWithIt)
{
    struct Heir : CtlInstance
    {
        void Destroy()
        {
            const FrameId parent = FrGetParent(Frame());
            const uint32_t lives = FrGetUserValue(parent);
            FrSetUserValue(parent, lives - 1);
            if (lives)
                FrCreate(parent, {});
        }
    };
    static constexpr FrRow<Heir> ROWS[] = {FrOn<FrDestroyMsg, &Heir::Destroy>};
    static constinit const FrClass HEIR = {.rows = ROWS};

    const FrameId parent = FrCreate(FR_ROOT, {});
    FrSetUserValue(parent, 1);
    FrCreate(parent, {.proc = &HEIR});
    FrDestroyChildren(parent);
    EXPECT_EQ(FrGetRelative(parent, FrRelative::FIRST), FrameId{});
}

TEST_F(FrApi, AFrameStaysOpenWhenAnyClassOrTheParentHasAVeto)
{
    struct Parent : CtlInstance
    {
        void Ask(FrCloseNote& in) { in.veto = Flags(); }
    };
    static constexpr FrRow<Parent> ROWS[] = {FrFrom<3, FrCloseNote, &Parent::Ask>};
    static constinit const FrClass PARENT_CLASS = {.rows = ROWS};

    const FrameId parent = FrCreate(FR_ROOT, {.proc = &PARENT_CLASS});
    const FrameId frame = FrCreate(parent, {.id = 3, .proc = &VETO_CLASS});
    FrHandlerSetFlags(frame, &VETO_CLASS, 1);
    EXPECT_FALSE(FrClose(frame));
    FrHandlerSetFlags(frame, &VETO_CLASS, 0, 1);
    FrHandlerSetFlags(parent, &PARENT_CLASS, 1);
    EXPECT_FALSE(FrClose(frame));
    EXPECT_TRUE(FrIsValid(frame));
    FrHandlerSetFlags(parent, &PARENT_CLASS, 0, 1);
    EXPECT_TRUE(FrClose(frame));
    EXPECT_FALSE(FrIsValid(frame));
}

TEST_F(FrApi, AnIdNeverNamesAnotherFrame)
{
    EXPECT_EQ(FrGetParent(FrCreate(FR_ROOT, {})), FR_ROOT);
    const FrameId kept = FrCreate(FR_ROOT, {.id = 5});
    FrSetUserValue(kept, 7);
    FrDestroy(kept);
    for (int i = 0; i < 100'000; ++i)
    {
        const FrameId other = FrCreate(FR_ROOT, {.id = 5});
        ASSERT_NE(other, kept);
        FrDestroy(other);
    }
    for (const FrameId dead : {kept, FrameId{}, FrameId{0xFFFFFFFF}})
    {
        EXPECT_FALSE(FrIsValid(dead));
        EXPECT_EQ(FrGetUserValue(dead), 0u);
        EXPECT_EQ(FrCreate(dead, {}), FrameId{});
        EXPECT_EQ(FrGetChild(dead, 0), FrameId{});
        EXPECT_FALSE(FrClose(dead));
        FrDestroy(dead);
        FrShow(dead, true);
        EXPECT_EQ(FrSendMessage(dead, TestAsk{3}).answer, 3u);
    }
}

TEST_F(FrApi, AParameterReachesAllClassesAsWhatItIs)
{
    struct Param
    {
        uint32_t a, b;
    };
    struct Other
    {
        uint32_t a;
    };
    struct Reader : CtlInstance
    {
        void Create(const FrCreateMsg& in)
        {
            Note(std::to_string(in.Number()) + (in.Text() ? "t" : "-") + std::to_string(in.Get<Param>().b) +
                 std::to_string(in.Get<Other>().a));
        }
    };
    static constexpr FrRow<Reader> ROWS[] = {FrOn<FrCreateMsg, &Reader::Create>};
    static constinit const FrClass BASE = {.rows = ROWS};
    static constinit const FrClass READER = {.rows = ROWS, .base = &BASE};

    FrCreate(FR_ROOT, {.proc = &READER, .parameter = 8});
    FrCreate(FR_ROOT, {.proc = &BASE, .parameter = CodedText(u"text")});
    FrCreate(FR_ROOT, {.proc = &BASE, .parameter = Param{1, 2}});
    EXPECT_EQ(TakeTrace(), "8-00 8-00 0t00 0-20");
}

// --- The stack of classes ---

TEST_F(FrApi, PushedClassesAreCreatedOnceAndAnswerFirst)
{
    struct Control : CtlInstance
    {
        void Create()
        {
            Note("control");
            FrHandlerPush(Frame(), &TRACED_CLASS<'s'>, 9);
        }
    };
    static constexpr FrRow<Control> ROWS[] = {FrOn<FrCreateMsg, &Control::Create>};
    static constinit const FrClass BASE = {.rows = ROWS};
    static constinit const FrClass TOP = {.rows = TRACED<'t'>, .base = &BASE};

    const FrameId frame = FrCreate(FR_ROOT, {.proc = &TOP});
    EXPECT_EQ(TakeTrace(), "control s:open s:FrCreateMsg t:FrCreateMsg s:own FrCreatedNote t:own FrCreatedNote "
                           "s:FrReadyMsg t:FrReadyMsg");
    EXPECT_TRUE(FrHandlerHas(frame, &TRACED_CLASS<'s'>));

    FrHandlerReplace(frame, 1, &TRACED_CLASS<'r'>);
    EXPECT_EQ(TakeTrace(), "t:FrDestroyMsg r:open r:FrCreateMsg t:freed");
    FrHandlerPop(frame, 2);
    EXPECT_EQ(TakeTrace(), "s:freed");
    EXPECT_FALSE(FrHandlerHas(frame, &TRACED_CLASS<'s'>));
    FrSendMessage(frame, FrCloseMsg{});
    EXPECT_EQ(TakeTrace(), "r:FrCloseMsg");
}

TEST_F(FrApi, AFrameThatEndsWhileItIsCreatedTellsOnlyTheClassesThatItHad)
{
    struct Quitter : CtlInstance
    {
        ~Quitter() override { Note("freed"); }
        void Create()
        {
            FrDestroy(FrGetParent(Frame()));
            Note(std::to_string(++m_steps));     // the object is still there
        }
        void Destroy() { Note("end"); }
        int m_steps = 0;
    };
    static constexpr FrRow<Quitter> ROWS[] = {
        FrOn<FrCreateMsg, &Quitter::Create>,
        FrOn<FrDestroyMsg, &Quitter::Destroy>,
    };
    static constinit const FrClass QUITTER = {.rows = ROWS};
    static constinit const FrClass TOP = {.rows = TRACED<'t'>, .base = &QUITTER};

    const FrameId parent = FrCreate(FR_ROOT, {});
    const FrameId frame = FrCreate(parent, {.proc = &TOP});
    EXPECT_FALSE(FrIsValid(frame));
    EXPECT_FALSE(FrIsValid(parent));
    EXPECT_EQ(TakeTrace(), "end 1 freed");
}
