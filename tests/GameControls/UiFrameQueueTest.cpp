#include "Ui/GameControls/UiFrameQueue.h"

#include "BareControls/ControlsFixture.h"
#include "Events/ControlEvents.h"

#include <random>

namespace
{
// Hears whether popups are open.
class Hearer : public CtlInstance
{
public:
    void Hear(const QueueShown& in) { s_isShown = in.isShown; }

    static inline bool s_isShown;
};
constexpr FrRow<Hearer> ROWS[] = {FrHear<QueueShown, &Hearer::Hear>};
constinit const FrClass HEARER = {.rows = ROWS};

class UiFrameQueueTest : public ControlsTest
{
protected:
    UiFrameQueueTest()
    {
        Hearer::s_isShown = false;
        FrCreate(FR_ROOT, {.proc = &HEARER});
    }
};
constexpr Rect PLACE = {0, 0, 100, 100};
}

// Against a list of who waits, after every step.
TEST_F(UiFrameQueueTest, OnePopupOfAllQueuesIsShown)
{
    struct Popup
    {
        FrameId frame;
        uint32_t priority;
    };
    const FrameId queues[] = {Add(UiFrameQueueProc, PLACE, 0, 5), Add(UiFrameQueueProc, PLACE, 0, 9),
                              Add(UiFrameQueueProc, PLACE, 0, 5)};
    constexpr uint32_t PRIORITIES[] = {5, 9, 5};
    std::vector<Popup> waiting, rested;     // those that wait with the shown one, the oldest first
    FrameId shown{};
    const auto choose = [&]
    {
        shown = {};
        uint32_t best = 0;
        for (const Popup& popup : waiting)
            if (popup.priority > best)
            {
                best = popup.priority;
                shown = popup.frame;
            }
    };

    std::mt19937 random(3);
    for (uint32_t step = 0; step < 2000; ++step)
    {
        const auto take = [&](std::vector<Popup>& from)
        {
            const auto at = from.begin() + random() % from.size();
            const Popup popup = *at;
            from.erase(at);
            return popup;
        };
        const uint32_t deed = random() % 5;
        if (deed <= 1 && waiting.size() + rested.size() < 10)
        {
            const uint32_t queue = random() % std::size(queues);
            const FrameId popup = UiFrameQueueAdd(queues[queue], {.id = step, .proc = &CtlDefProc});
            waiting.push_back({popup, PRIORITIES[queue]});
            if (shown == FrameId{})
                choose();
        }
        else if (deed == 2 && !waiting.empty())
        {
            const Popup popup = take(waiting);
            if (popup.frame == shown)
                choose();
            rested.push_back(popup);
            FrNotifyParent(popup.frame, CtlTurnDone{});
        }
        else if (deed == 3 && !waiting.empty())
        {
            const Popup popup = take(waiting);
            if (popup.frame == shown)
                choose();
            FrDestroy(popup.frame);
        }
        else if (deed == 4 && !rested.empty())
        {
            waiting.push_back(take(rested));
            if (shown == FrameId{})
                choose();
            FrNotifyParent(waiting.back().frame, CtlTurnWanted{});
        }

        ASSERT_EQ(Hearer::s_isShown, shown != FrameId{}) << step;
        for (const std::vector<Popup>* popups : {&waiting, &rested})
            for (const Popup& popup : *popups)
            {
                ASSERT_EQ(FrIsShown(popup.frame), popup.frame == shown) << step;
                ASSERT_EQ(FrNotifyParent(popup.frame, CtlTurnIsMine{}).isMine, popup.frame == shown) << step;
            }
    }
    FrDestroyChildren(m_window);
    EXPECT_FALSE(Hearer::s_isShown);
}

TEST_F(UiFrameQueueTest, AQueueCanEndWithItsLastPopup)
{
    const FrameId queue = Add(UiFrameQueueProc, PLACE, UI_FRAME_QUEUE_ENDS_EMPTY);
    const FrameId first = UiFrameQueueAdd(queue, {.id = 1, .proc = &CtlDefProc});
    UiFrameQueueAdd(queue, {.id = 2, .proc = &CtlDefProc});
    EXPECT_TRUE(FrNotifyParent(first, CtlTurnOthers{}).areWaiting);
    FrSendMessage(queue, UiFrameQueueCloseMsg{2});     // hidden, and so it ends
    EXPECT_FALSE(FrNotifyParent(first, CtlTurnOthers{}).areWaiting);
    FrSendMessage(queue, UiFrameQueueCloseMsg{1});
    EXPECT_TRUE(FrIsValid(first));
    EXPECT_FALSE(FrIsShown(first));
    FrDestroy(first);
    EXPECT_FALSE(FrIsValid(queue));
}

TEST_F(UiFrameQueueTest, ChildrenStandWhereTheirContainerDoes)
{
    struct Case
    {
        Rect container;
        Vec2 place;
    };
    constexpr Case CASES[] = {
        {{10, 400, 210, 600}, {0, 75}},     // at the left, in the middle of the other direction
        {{780, 0, 980, 200}, {150, 0}},
        {{400, 790, 600, 990}, {75, 150}},
        {{0, 0, 1000, 1000}, {0, 0}},     // equal distances
    };
    for (const Case& test : CASES)
    {
        const FrameId container = Add(UiPlacementContainerProc, test.container);
        const FrameId child =
            UiPlacementCreateChild(container, {.id = 1, .proc = &SIZED_FRAME, .parameter = FrArea{50, 50}});
        Show();
        const FrMetrics metrics = FrGetMetrics(child);
        EXPECT_EQ(metrics.position.x, test.place.x) << test.container.x0;
        EXPECT_EQ(metrics.position.y, test.place.y) << test.container.x0;
        FrDestroy(container);
    }
}
