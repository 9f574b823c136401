#include "Frame/FrameFixture.h"
#include "Platform/Evt/EvtOs.h"

#include <limits>

namespace
{
constexpr uint32_t LEFT = 1, RIGHT = 4;     // bits of held buttons

constexpr uint32_t IndexOf(OsMouseButton button)
{
    return static_cast<uint32_t>(button);
}

class FrMouseTest : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        FrSetScreenSize({1000, 1000});
        FrMouseEvent(EvtType::MOUSE_LEFT_WINDOW, {});
        FrLayoutPending();
    }

    FrameId Create(char id, const Rect& rect, uint32_t style = 0, FrameId parent = FR_ROOT);

    // In units of the interface.
    void Move(float x, float y)
    {
        m_mouse.x = x / 1000;
        m_mouse.y = y / 1000;
        Send(EvtType::MOUSE_MOVE, 5);
    }
    void Down(OsMouseButton button = OsMouseButton::LEFT)
    {
        m_mouse.held |= 1u << IndexOf(button);
        Send(EvtType::MOUSE_DOWN, IndexOf(button));
    }
    void Up(OsMouseButton button = OsMouseButton::LEFT)
    {
        m_mouse.held &= ~(1u << IndexOf(button));
        Send(EvtType::MOUSE_UP, IndexOf(button));
    }
    void Send(EvtType type, uint32_t button = 0)
    {
        FrLayoutPending();
        m_mouse.button = button;
        FrMouseEvent(type, m_mouse);
    }
    // What a picture would bring.
    static void NextFrame()
    {
        FrLayoutPending();
        FrMouseDeferredMove();
    }

    EvtMouse m_mouse = {};
};

// Notes what it is told, each word with its id.
class Hearer : public CtlInstance
{
public:
    void Press(const FrPressMsg& in) { Note("press", in); }
    void Move(const FrMouseMoveMsg& in) { Note("move", in); }
    void Look(const FrMouseLookMsg& in) { Note("look", in); }
    void Release(const FrReleaseMsg& in) { Note("release", in); }
    void Wheel(const FrWheelMsg& in) { Note("wheel" + std::to_string(in.delta)); }
    void Hover(const FrHoverMsg& in) { Note(in.isOver ? "+" : "-"); }

protected:
    void Note(const std::string& word) const { FrameFixture::Note(static_cast<char>(FrGetChildId(Frame())) + word); }

private:
    void Note(std::string word, const FrMouse& in) const
    {
        word += (in.isDouble ? "-twice" : "") + std::string(in.isOver ? "" : "-out") +
                std::string(in.held ? std::to_string(in.held) : "");
        Note(word + "@" + std::to_string(int(in.x)) + "," + std::to_string(int(in.y)));
    }
};
constexpr FrRow<Hearer> ROWS[] = {
    FrOn<FrPressMsg, &Hearer::Press>,     FrOn<FrMouseMoveMsg, &Hearer::Move>, FrOn<FrMouseLookMsg, &Hearer::Look>,
    FrOn<FrReleaseMsg, &Hearer::Release>, FrOn<FrWheelMsg, &Hearer::Wheel>,    FrOn<FrHoverMsg, &Hearer::Hover>,
};
constinit const FrClass HEARER = {.rows = ROWS};

FrameId FrMouseTest::Create(char id, const Rect& rect, uint32_t style, FrameId parent)
{
    const FrameId frame = FrCreate(parent, {.id = static_cast<uint32_t>(id), .proc = &HEARER, .style = style});
    FrSetPlacement(frame, rect);
    return frame;
}
}

TEST_F(FrMouseTest, AFrameKeepsTheMouseFromPressToRelease)
{
    const FrameId a = Create('a', {0, 0, 100, 100});
    Create('b', {100, 0, 200, 100});
    Move(10, 20);
    EXPECT_EQ(TakeTrace(), "a+ amove@10,20");
    Down();
    Move(110, 20);
    Up();
    EXPECT_EQ(TakeTrace(), "apress1@10,20 amove-out1@110,20 arelease-out@110,20");
    NextFrame();
    EXPECT_EQ(TakeTrace(), "a- b+ bmove@10,20") << "the one below gets its turn";

    // A second button goes where the first one went; each message comes once.
    Down();
    Move(10, 20);
    TakeTrace();
    Down(OsMouseButton::RIGHT);
    Move(20, 20);
    Up();
    Up(OsMouseButton::RIGHT);
    EXPECT_EQ(TakeTrace(), "bpress5@-90,20 bmove-out5@-80,20 brelease-out4@-80,20 brelease-out@-80,20");

    // Whoever is disabled loses it.
    NextFrame();
    Down();
    TakeTrace();
    FrEnable(a, 0);
    EXPECT_EQ(TakeTrace(), "arelease-out@20,20 a-");
    Up();
    NextFrame();
    EXPECT_EQ(TakeTrace(), "");
}

TEST_F(FrMouseTest, AButtonThatIsAKeyKeepsNoFrame)
{
    Create('a', {0, 0, 100, 100});
    Create('b', {100, 0, 200, 100});
    Move(10, 20);
    Down(OsMouseButton::EXTRA_1);
    Move(110, 20);
    Down();
    Up();
    EXPECT_EQ(TakeTrace(), "a+ amove@10,20 a- b+ bmove@10,20 bpress1@10,20 brelease@10,20");
}

TEST_F(FrMouseTest, NothingIsClickedWhenTheMouseIsTakenAway)
{
    Create('a', {0, 0, 100, 100});
    Move(10, 20);
    Down();
    TakeTrace();
    m_mouse.second = EVT_MOUSE_TAKEN_AWAY;
    Up();
    EXPECT_EQ(TakeTrace(), "arelease-out@10,20");
}

TEST_F(FrMouseTest, TheHoverFollowsWhatHappensUnderAStillMouse)
{
    Move(10, 10);
    const FrameId a = Create('a', {0, 0, 100, 100});
    NextFrame();
    EXPECT_EQ(TakeTrace(), "a+ amove@10,10");
    NextFrame();
    EXPECT_EQ(TakeTrace(), "") << "nothing has changed";
    const FrameId b = Create('b', {0, 0, 100, 100});
    NextFrame();
    EXPECT_EQ(TakeTrace(), "a- b+ bmove@10,10");
    FrSetPosition(b, {50, 0});
    NextFrame();
    EXPECT_EQ(TakeTrace(), "b- a+ amove@10,10");
    FrShow(a, 0);
    NextFrame();
    EXPECT_EQ(TakeTrace(), "a-");
    FrShow(a, 1);
    NextFrame();
    FrDestroy(a);
    EXPECT_EQ(TakeTrace(), "a+ amove@10,10 a-");

    Move(60, 10);
    EXPECT_EQ(FrGetHoverFrame(), b);
    Send(EvtType::MOUSE_LEFT_WINDOW);
    NextFrame();
    EXPECT_EQ(FrGetHoverFrame(), FrameId{});
}

TEST_F(FrMouseTest, OnlyWhatTakesAnEventIsHitAndNothingBehindAModalFrame)
{
    const FrameId a = Create('a', {0, 0, 100, 100}), b = Create('b', {0, 0, 100, 100});
    FrSetMouseMask(a, FR_MOUSE_WHEEL | FR_MOUSE_RIGHT);
    FrSetMouseMask(b, 0, FR_MOUSE_HOVER);
    Move(10, 10);
    Send(EvtType::MOUSE_WHEEL, static_cast<uint32_t>(-3));
    EXPECT_EQ(TakeTrace(), "a+ amove@10,10 awheel-3");
    Down();
    Up();
    EXPECT_EQ(TakeTrace(), "a- b+ bpress1@10,10 brelease@10,10");
    Down(OsMouseButton::RIGHT);
    Up(OsMouseButton::RIGHT);
    EXPECT_EQ(TakeTrace(), "b- a+ apress4@10,10 arelease@10,10");

    const FrameId modal = Create('m', {0, 0, 10, 10}, FR_STYLE_MODAL | FR_STYLE_WINDOW);
    Create('c', {-500, -500, 500, 500}, 0, modal);
    NextFrame();
    TakeTrace();
    Send(EvtType::MOUSE_WHEEL, 1);
    Move(20, 20);
    EXPECT_EQ(TakeTrace(), "cmove@25,25");
}

TEST_F(FrMouseTest, WhileItLooksAroundTheMouseIsNowhere)
{
    Create('a', {0, 0, 100, 100});
    Create('b', {0, 0, 1000, 1000}, FR_STYLE_VIEWPORT);
    Move(500, 750);
    Down(OsMouseButton::RIGHT);
    EXPECT_EQ(TakeTrace(), "b+ bmove@0,0 b-") << "it doesn't take that button";
    Up(OsMouseButton::RIGHT);
    Down();
    m_mouse.x = 2;
    m_mouse.y = -1;
    Send(EvtType::MOUSE_LOOK_MOVE);
    m_mouse.x = std::numeric_limits<float>::infinity();
    Down(OsMouseButton::RIGHT);
    Up();
    EXPECT_EQ(TakeTrace(), "b+ bpress1@0,0 blook-out1@2,-1 bpress5@0,0 brelease-out4@0,0");
}

TEST_F(FrMouseTest, PopupsCloseWithAPressElsewhere)
{
    const FrameId opener = Create('o', {0, 0, 100, 100}), other = Create('x', {500, 0, 600, 100});
    const auto open = [&](FrameId parent, float x) {
        return Create('p', {x, 0, x + 50, 50}, FR_STYLE_POPUP | FR_STYLE_WINDOW, parent);
    };
    const auto press = [&](float x)
    {
        Move(x, 10);
        Down();
        Up();
    };
    const FrameId outer = open(opener, 200), inner = open(outer, 100);
    press(310);     // in the inner one
    EXPECT_TRUE(FrIsValid(inner));
    press(210);     // its parent
    EXPECT_TRUE(FrIsValid(inner));
    press(10);     // the parent of the outer one
    EXPECT_TRUE(FrIsValid(outer) && !FrIsValid(inner));
    press(510);
    EXPECT_FALSE(FrIsValid(outer));

    const FrameId first = open(opener, 200), second = open(other, 100);
    EXPECT_TRUE(!FrIsValid(first) && FrIsValid(second));
    EXPECT_TRUE(FrMouseCancelKey());
    EXPECT_FALSE(FrIsValid(second) || FrMouseCancelKey());
    const FrameId hidden = open(opener, 200);
    FrShow(hidden, false);
    EXPECT_FALSE(FrMouseCancelKey()) << "the key is for others";
    EXPECT_FALSE(FrIsValid(hidden));
}

// Else the player attacks whoever stands behind a message, or puts on what lies in the bag below it.
TEST_F(FrMouseTest, TheSecondClickOnWhatHasClosedIsNoneOnWhatLayBehind)
{
    constexpr struct
    {
        uint32_t styleBehind;
        bool closes;
        const char* heard;
    } CASES[] = {
        {0, false, "wpress-twice1@10,10"},
        {0, true, ""},
        {FR_STYLE_WINDOW, true, "bpress1@10,10"},
    };
    for (const auto& c : CASES)
    {
        const FrameId behind = Create('b', {0, 0, 100, 100}, c.styleBehind),
                      window = Create('w', {0, 0, 100, 100}, FR_STYLE_WINDOW);
        Move(10, 10);
        Down();
        Up();
        if (c.closes)
            FrDestroy(window);
        NextFrame();
        TakeTrace();
        m_mouse.second = EVT_MOUSE_DOUBLE;
        Down();
        m_mouse.second = 0;
        const std::string heard = TakeTrace();
        EXPECT_TRUE(c.closes && !c.styleBehind ? heard.find("press") == heard.npos : heard == c.heard) << heard;
        Up();
        FrDestroy(window);
        FrDestroy(behind);
    }
}

// Which a slow server may ask at any time: the player's blade could be taken apart.
TEST_F(FrMouseTest, WhoeverClicksOnInOnePlaceAnswersNoQuestionThatHasComeThere)
{
    constexpr struct
    {
        float seconds, x;
        bool answers;
    } CASES[] = {{0.2f, 10, false}, {1.2f, 10, true}, {0.2f, 60, true}};
    for (const auto& c : CASES)
    {
        const auto click = [&]
        {
            TakeTrace();
            Down();
            Up();
            return TakeTrace().find("press") != std::string::npos;
        };
        const FrameId behind = Create('b', {0, 0, 100, 100});
        Move(10, 10);
        EXPECT_TRUE(click());
        const FrameId question = Create('q', {0, 0, 100, 100}, FR_STYLE_MODAL);
        FrMouseAdvance(c.seconds);
        Move(c.x, 10);
        for (uint32_t i = 0; i < 10; ++i)
        {
            EXPECT_EQ(click(), c.answers);
            FrMouseAdvance(0.25f);
        }
        FrMouseAdvance(0.35f);
        EXPECT_TRUE(click());
        FrDestroy(question);
        FrDestroy(behind);
    }
}

TEST_F(FrMouseTest, AQuestionIsAnsweredAtOnceAfterAClickBesideItOrInItsList)
{
    for (const bool hasList : {false, true})
    {
        const FrameId question = Create('q', {0, 0, 100, 100}, FR_STYLE_MODAL);
        const FrameId list = Create('l', {90, 0, 100, 100}, FR_STYLE_POPUP | FR_STYLE_WINDOW, question);
        FrShow(list, hasList);
        Move(105, 10);
        Down();
        Up();
        FrDestroy(list);
        Move(95, 10);
        TakeTrace();
        Down();
        EXPECT_NE(TakeTrace().find("qpress"), std::string::npos) << hasList;
        Up();
        FrDestroy(question);
    }
}

// --- Borders ---

namespace
{
// The zone is chosen by the test.
class Framed : public Hearer
{
public:
    void HitEdge(FrEdgeHitMsg& in) { in.zone = in.zone == FrZone::NONE ? in.zone : s_zone; }
    void Move() { Note("moves"); }
    void MoveEnd() { Note("moved"); }
    void Resize() { Note("resizes"); }
    void ResizeEnd() { Note("resized"); }
    void Close(FrCloseMsg& in) { in.veto = s_veto; }

    static inline FrZone s_zone;
    static inline bool s_veto;
};
constexpr FrRow<Framed> FRAMED_ROWS[] = {
    FrOn<FrEdgeHitMsg, &Framed::HitEdge>,     FrOn<FrMoveMsg, &Framed::Move>,
    FrOn<FrMoveEndMsg, &Framed::MoveEnd>,     FrOn<FrResizeMsg, &Framed::Resize>,
    FrOn<FrResizeEndMsg, &Framed::ResizeEnd>, FrOn<FrCloseMsg, &Framed::Close>,
};
constinit const FrClass FRAMED = {.rows = FRAMED_ROWS};
}

TEST_F(FrMouseTest, BordersMoveAndResizeTheirFrame)
{
    constexpr Rect RECT = {100, 100, 300, 200};
    constexpr struct
    {
        FrZone zone;
        Vec2 travel;
        Rect rect;
        const char* trace;
    } CASES[] = {
        {FrZone::CAPTION, {3, 0}, RECT, ""},
        {FrZone::CAPTION, {30, -40}, {130, 60, 330, 160}, "fmoves fmoved"},
        {FrZone::LEFT, {30, 50}, {130, 100, 300, 200}, "fresizes fresized"},
        {FrZone::LEFT, {900, 0}, {290, 100, 300, 200}, "fresizes fresized"},
        {FrZone::TOP_RIGHT, {30, 50}, {100, 100, 330, 250}, "fresizes fresized"},
        {FrZone::BOTTOM_LEFT, {-30, 50}, {70, 150, 300, 200}, "fresizes fresized"},
        {FrZone::TOP, {0, -90}, {100, 100, 300, 120}, "fresizes fresized"},       // its least height
        {FrZone::RIGHT, {600, 0}, {100, 100, 500, 200}, "fresizes fresized"},     // its most width
        {FrZone::OTHER, {30, 0}, RECT, ""},
    };
    for (const auto& c : CASES)
    {
        const FrameId frame = FrCreate(FR_ROOT, {.id = 'f', .proc = &FRAMED, .style = FR_STYLE_WINDOW});
        FrSetPlacement(frame, RECT);
        FrSetMinSize(frame, {0, 20});
        FrSetMaxSize(frame, {400, 0});
        Framed::s_zone = c.zone;
        Move(200, 150);
        Down();
        Move(200 + c.travel.x, 150 + c.travel.y);
        Up();
        FrLayoutPending();
        EXPECT_EQ(FrFind(frame)->outer, c.rect) << &c - CASES;
        EXPECT_EQ(TakeTrace(), c.trace) << &c - CASES;
        FrDestroy(frame);
    }
}

TEST_F(FrMouseTest, ACloseBoxClosesWhenItIsReleasedWhereItWasPressed)
{
    const FrameId frame = FrCreate(FR_ROOT, {.id = 'f', .proc = &FRAMED, .style = FR_STYLE_WINDOW});
    FrSetPlacement(frame, {100, 100, 200, 200});
    Framed::s_zone = FrZone::CLOSE;
    const auto click = [&](float releaseX)
    {
        Move(150, 150);
        Down();
        Move(releaseX, 150);
        Up();
        return !FrIsValid(frame);
    };
    Framed::s_veto = false;
    EXPECT_FALSE(click(500));
    Framed::s_veto = true;
    EXPECT_FALSE(click(160));
    Framed::s_veto = false;
    EXPECT_TRUE(click(160));
}

// --- Drag and drop ---

namespace
{
struct Cargo
{
    uint32_t weight;
};

// Accepts what weighs no more than its limit.
class Dock : public Hearer
{
public:
    void Press(const FrPressMsg&) { FrDragBegin(Frame(), OsMouseButton::LEFT, s_mode, Cargo{s_weight}); }
    void Enter(const FrDropTargetMsg& in) { Note(in.isTarget ? ">" : "<"); }
    void Over(FrDragOverMsg& in) { in.answer = in.As<Cargo>()->weight <= s_limit; }
    void Drop(const FrDropMsg& in) { Note("gets" + std::to_string(in.As<Cargo>()->weight)); }
    void Move(const FrDragMoveMsg& in) { Note("drags" + std::to_string(in.answer)); }
    void End(const FrDragEndMsg& in)
    {
        Note("ends" + std::to_string(in.answer));
        FrDragCancel();
        if (s_endings > 0 && --s_endings > 0)
            FrDragBegin(Frame(), OsMouseButton::LEFT, s_mode, *in.As<Cargo>());
    }

    static inline FrDragMode s_mode;
    static inline uint32_t s_weight = 5, s_limit = 10;
    static inline int s_endings = 0;
};
constexpr FrRow<Dock> DOCK_ROWS[] = {
    FrOn<FrPressMsg, &Dock::Press>, FrOn<FrDropTargetMsg, &Dock::Enter>, FrOn<FrDragOverMsg, &Dock::Over>,
    FrOn<FrDropMsg, &Dock::Drop>,   FrOn<FrDragMoveMsg, &Dock::Move>,    FrOn<FrDragEndMsg, &Dock::End>,
};
constinit const FrClass DOCK = {.rows = DOCK_ROWS};

class FrDragTest : public FrMouseTest
{
protected:
    void SetUp() override
    {
        FrMouseTest::SetUp();
        Dock::s_mode = FrDragMode::RELEASE;
        Dock::s_weight = 5;
        m_source = FrCreate(FR_ROOT, {.id = 's', .proc = &DOCK});
        m_target = FrCreate(FR_ROOT, {.id = 't', .proc = &DOCK});
        FrSetPlacement(m_source, {0, 0, 100, 100});
        FrSetPlacement(m_target, {100, 0, 200, 100});
        FrSetMouseMask(m_target, FR_MOUSE_DROP);
        Move(10, 10);
    }

    FrameId m_source, m_target;
};
}

TEST_F(FrDragTest, TheTargetDecidesWhatIsDropped)
{
    Down();
    Move(110, 10);
    Up();
    EXPECT_EQ(TakeTrace(), "sdrags0 t> sdrags1 tgets5 t< sends1");

    Dock::s_weight = 50;
    Move(10, 10);
    Down();
    Move(110, 10);
    Up();
    EXPECT_EQ(TakeTrace(), "sdrags0 t> sdrags0 t< sends0");

    Move(10, 10);
    Down();
    EXPECT_TRUE(FrMouseCancelKey());
    EXPECT_EQ(TakeTrace(), "sdrags0 sends0");
    Up();
}

TEST_F(FrDragTest, NothingIsDroppedWhenAnotherProgramComesToTheFront)
{
    Down();
    Move(110, 10);
    TakeTrace();
    FrHandleEvent({.type = EvtType::FOCUS_LOST, .size = 0, .live = true}, nullptr);
    Up();
    EXPECT_EQ(TakeTrace(), "t< sends0");
}

// Systems differ in whether they first tell that the focus has gone, or the mouse.
TEST_F(FrDragTest, NothingIsDroppedWhenTheMouseIsTakenAway)
{
    Down();
    Move(110, 10);
    TakeTrace();
    m_mouse.second = EVT_MOUSE_TAKEN_AWAY;
    Up();
    FrHandleEvent({.type = EvtType::FOCUS_LOST, .size = 0, .live = true}, nullptr);
    EXPECT_EQ(TakeTrace(), "t< sends0");
}

TEST_F(FrDragTest, ADragMayLastUntilTheNextPress)
{
    Dock::s_mode = FrDragMode::NEXT_PRESS;
    Down();
    Up();
    Move(110, 10);
    EXPECT_EQ(TakeTrace(), "sdrags0 t> sdrags1");
    Down();
    EXPECT_EQ(TakeTrace(), "tgets5 t< sends1") << "and the press goes nowhere else";
    Up();
    NextFrame();
    EXPECT_EQ(FrGetHoverFrame(), m_target);
}

TEST_F(FrDragTest, WhoeverEndsEndsTheDrag)
{
    Down();
    Move(110, 10);
    TakeTrace();
    FrDestroy(m_target);
    Move(120, 10);
    EXPECT_EQ(TakeTrace(), "t< sdrags0");
    FrDestroy(m_source);
    EXPECT_EQ(TakeTrace(), "sends0");
    Up();
    EXPECT_FALSE(FrDragIsOn());
}

TEST_F(FrDragTest, ASourceMayBeginTheNextDragWhenOneEnds)
{
    Dock::s_endings = 3;
    Down();
    FrDragBegin(m_source, OsMouseButton::LEFT, FrDragMode::RELEASE, Cargo{7});
    EXPECT_EQ(TakeTrace(), "sdrags0 sends0 sdrags0");
    FrDragCancel();
    FrDragCancel();
    EXPECT_EQ(TakeTrace(), "sends0 sdrags0 sends0");
    EXPECT_FALSE(FrDragIsOn());
    Up();
}

TEST_F(FrDragTest, TheImageFollowsTheMouseInFrontOfAllWindows)
{
    Down();
    const FrameId image = FrDragImageCreate(&HEARER, {}, {20, 20}, {5, 5});
    const FrameId window = Create('w', {0, 0, 500, 500}, FR_STYLE_WINDOW);
    FrActivate(window);
    Move(110, 50);
    FrLayoutPending();
    EXPECT_EQ(FrFind(image)->outer, (Rect{105, 45, 125, 65}));
    EXPECT_EQ(FrGetWindows().Last(), FrFind(image));
    Up();
    EXPECT_FALSE(FrIsValid(image));
}

// --- Tips ---

namespace
{
// As large as the number that it is made with, or as its text is long.
class Tip : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_side = in.Text() ? static_cast<uint32_t>(StrLenW(in.Text())) : in.Get<Cargo>().weight;
        FrameFixture::Note("tip" + std::to_string(m_side));
    }
    void Measure(FrMeasureMsg& in) { in.needed = {static_cast<float>(m_side), 10}; }
    void Grow()
    {
        m_side *= 2;
        FrUpdateRect(Frame());
    }

private:
    uint32_t m_side = 0;
};
FR_MESSAGE(64, GrowMsg);
constexpr FrRow<Tip> TIP_ROWS[] = {
    FrOn<FrCreateMsg, &Tip::Create>,
    FrOn<FrMeasureMsg, &Tip::Measure>,
    FrOn<GrowMsg, &Tip::Grow>,
};
constinit const FrClass TIP = {.rows = TIP_ROWS};

FrameId GetTip()
{
    FrLayoutPending();
    return FrGetChild(FR_ROOT, FR_TIP_WINDOW);
}
}

TEST_F(FrMouseTest, TipsShowWhileTheMouseIsOverTheirFrame)
{
    const FrameId a = Create('a', {100, 100, 200, 200}), b = Create('b', {200, 100, 300, 200});
    FrEnable(a, 0);
    FrTipSet(a, &TIP, Cargo{30});
    Move(150, 150);
    const FrameId tip = GetTip();
    EXPECT_EQ(FrFind(tip)->outer, (Rect{200, 200, 230, 210})) << "also while the frame is disabled";
    FrSetPlacement(a, {100, 110, 200, 210});
    EXPECT_EQ(FrFind(GetTip())->outer, (Rect{200, 210, 230, 220})) << "it goes along";
    FrSetPlacement(a, {100, 100, 200, 200});
    FrTipSetPlacement(a, FR_TIP_LEFT, FR_TIP_RIGHT | FR_TIP_TOP, {-1, 2});
    EXPECT_EQ(FrFind(GetTip())->outer, (Rect{69, 142, 99, 152}));
    FrSendMessage(GetTip(), GrowMsg{});
    EXPECT_EQ(FrFind(GetTip())->outer, (Rect{39, 142, 99, 152})) << "what comes later keeps it in its place";
    EXPECT_EQ(TakeTrace(), "tip30 tip30");

    FrTipClear(a);
    EXPECT_FALSE(FrIsValid(GetTip()) || FrTipHas(a));
    FrTipSet(a, &TIP, Cargo{40});
    EXPECT_EQ(FrFind(GetTip())->outer, (Rect{59, 142, 99, 152})) << "the placement stays";
    Move(250, 150);
    EXPECT_EQ(GetTip(), FrameId{});
    Move(150, 150);
    EXPECT_TRUE(FrIsValid(GetTip()));
    FrDestroy(a);
    EXPECT_EQ(GetTip(), FrameId{});
    EXPECT_FALSE(FrTipHas(b));

    TakeTrace();
    FrTipSet(b, &TIP, Cargo{50});
    char16_t text[] = u"text";
    FrTipSet(b, &TIP, CodedText(text));
    text[0] = 0;     // as buffers are used again
    Move(250, 150);
    EXPECT_EQ(TakeTrace(), "tip4 b+ bmove@50,50");
}
