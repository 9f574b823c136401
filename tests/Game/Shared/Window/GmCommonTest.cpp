#include "GameControls/WindowFixture.h"
#include "Ui/Game/Shared/Window/GmGrid.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiFrameQueue.h"

// --- Arithmetic ---

TEST(GmGrid, SuitsTheRoom)
{
    struct Case
    {
        uint32_t count;
        FrArea room;
        bool isRow;
        float overlap;
        uint32_t columns, rows;
        float cell;
    };
    constexpr Case CASES[] =
        {
            {8, {400, 50}, false, 0, 8, 1, 50},
            {8, {100, 100}, false, 0, 2, 4, 25},     // 0.5 lies nearer to 1 than 2 does
            {8, {50, 400}, false, 0, 1, 8, 50},
            {8, {50, 400}, true, 0, 8, 1, 6.25f},
            {8, {50, 0}, false, 0, 8, 1, 0},
            {4, {169, 52}, false, 0.25f, 4, 1, 52},
            {4, {91, 91}, false, 0.25f, 2, 2, 52},
        };
    for (const Case& is : CASES)
    {
        const GmGrid grid = GmGridFit(is.count, is.room, is.isRow, is.overlap);
        EXPECT_EQ(grid.columns, is.columns) << is.room.width;
        EXPECT_EQ(grid.rows, is.rows) << is.room.width;
        EXPECT_FLOAT_EQ(grid.cell, is.cell) << is.room.width;
        const Rect last = grid.Cell(is.count - 1, grid.Size().height);
        EXPECT_FLOAT_EQ(last.x1, grid.Size().width);
        EXPECT_FLOAT_EQ(last.y0, 0);
    }
}

TEST(GmSide, ArtTurnsTowardTheMiddle)
{
    const Rect margins = {1, 2, 3, 4};
    const auto around = [&](const Rect& rect) { return GmSide(rect, {100, 100}).Around(rect, margins); };
    EXPECT_EQ(around({10, 10, 30, 20}), (Rect{9, 8, 33, 24})) << "below";
    EXPECT_EQ(around({10, 80, 30, 90}), (Rect{9, 92, 33, 76})) << "above: upside down";
    EXPECT_EQ(around({80, 10, 90, 30}), (Rect{91, 8, 77, 34})) << "tall, at the right";
}

// --- Notices ---

namespace
{
class Window : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { FrHandlerPush(Frame(), &GmNoticeProc, in.Number()); }
    void Note() { s_shown += std::to_string(FrGetChildId(Frame())); }

    static inline std::string s_shown;
};
constexpr FrRow<Window> ROWS[] = {FrOn<FrCreateMsg, &Window::Create>, FrOn<GmNoticeShownMsg, &Window::Note>};
constinit const FrClass WINDOW = {.rows = ROWS};

class GmNoticeTest : public WindowTest
{
protected:
    GmNoticeTest()
    {
        Window::s_shown.clear();
        Open(UiFrameQueueProc, 0, 1, {200, 200});
    }
    FrameId Add(uint32_t id, uint32_t flags = 0)
    {
        return UiFrameQueueAdd(m_opened, {.id = id, .proc = &WINDOW, .parameter = flags});
    }
    static void Stay(FrameId notice, float seconds) { FrSendMessage(notice, GmNoticeStayMsg{seconds}); }
    std::string Shown(float seconds)
    {
        m_user.Wait(seconds);
        return std::exchange(Window::s_shown, {});
    }
};
}

TEST_F(GmNoticeTest, EachWaitsForItsTextAndItsTurn)
{
    const FrameId first = Add(1), second = Add(2);
    EXPECT_EQ(Shown(1), "") << "the first one's text isn't there";
    Stay(second, 1);
    EXPECT_EQ(Shown(1), "");
    Stay(first, 3);
    EXPECT_EQ(Shown(3), "1");
    EXPECT_EQ(Shown(1.5f), "2") << "after its seconds, and one to fade in";
    m_user.Wait(4);
    EXPECT_FALSE(FrIsValid(first) || FrIsValid(second));
}

TEST_F(GmNoticeTest, SomeHurryAndSomeComeBack)
{
    const FrameId slow = Add(1, GM_NOTICE_HURRY);
    Stay(slow, 20);
    EXPECT_EQ(Shown(2), "1");
    Stay(Add(2), 1);
    EXPECT_EQ(Shown(1.5f), "");
    EXPECT_EQ(Shown(1), "2") << "four seconds are enough while another one waits";
    m_user.Wait(5);

    const FrameId blurb = Add(3, GM_NOTICE_RETURNS | GM_NOTICE_CLICK);
    EXPECT_EQ(Shown(1), "");
    Stay(blurb, 2);
    EXPECT_EQ(Shown(5), "3");
    EXPECT_FALSE(FrIsShown(blurb));
    Stay(blurb, 2);
    EXPECT_EQ(Shown(1), "3");
    FrSendMessage(blurb, FrPressMsg{{.button = OsMouseButton::LEFT, .isDouble = true}});
    EXPECT_EQ(FrGetAlpha(blurb), 0);
    EXPECT_TRUE(FrIsValid(blurb));
}
