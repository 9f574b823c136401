#include "Ui/BareControls/CtlScroll.h"

#include "BareControls/ControlsFixture.h"
#include "BareControls/PaintedParts.h"
#include "Ui/BareControls/CtlProgress.h"
#include "Ui/BareControls/CtlSlider.h"

#include <random>

namespace
{
// An owner that does as the bar says, unless it is told not to.
class CtlScrollTest : public ControlsTest
{
protected:
    CtlScrollTest()
    {
        ControlsWindow::s_onNote = [this](const FrNotifyMsg& in)
        {
            if (const auto* by = in.As<CtlScrollBy>())
                m_steps += std::to_string(by->lines) + "," + std::to_string(by->pages) + " ";
            else if (const auto* to = in.As<CtlScrollTo>(); to && m_follows)
                FrSendMessage(in.frame, CtlScrollPositionMsg{to->position});
        };
    }

    FrameId AddBar(const Rect& rect, const CtlScrollInfo& info, uint32_t style = 0)
    {
        const FrameId bar = Add(CtlScrollProc, rect, style);
        FrSendMessage(bar, CtlScrollRangeMsg{info.minimum, info.maximum});
        FrSendMessage(bar, CtlScrollPageMsg{info.page});
        FrSendMessage(bar, CtlScrollPositionMsg{info.position});
        return bar;
    }
    std::string TakeSteps() { return std::exchange(m_steps, {}); }

    static const Rect& FindPart(FrameId bar, CtlScrollPart part)
    {
        if (!FrHandlerHas(bar, &PAINTED_PARTS))
            FrHandlerPush(bar, &PAINTED_PARTS);
        PaintedParts::s_rects.clear();
        FrInvalidate(bar);
        Show();
        return PaintedParts::s_rects[part];
    }

    std::string m_steps;
    bool m_follows = true;
};

constexpr float WIDE = 10;     // so are the arrows

int32_t PositionOf(FrameId bar)
{
    return CtlScrollGetRange(bar).position;
}
}

TEST_F(CtlScrollTest, TheThumbShowsHowMuchIsSeen)
{
    struct Case
    {
        float track;
        uint32_t page;
        float thumb;
    };
    constexpr Case CASES[] = {{400, 10, 40}, {200, 10, 32}, {40, 10, 20}, {200, 100, 200}, {200, 5000, 200}};
    for (const Case& test : CASES)
    {
        const FrameId bar = AddBar({0, 0, WIDE, test.track + 2 * WIDE}, {test.page, 0, 99, 1000});
        const Rect thumb = FindPart(bar, CTL_SCROLL_THUMB);
        EXPECT_FLOAT_EQ(thumb.y1 - thumb.y0, test.thumb) << test.track << ", " << test.page;
        EXPECT_FLOAT_EQ(thumb.y0, WIDE) << "at the end";
        EXPECT_EQ(PositionOf(bar), test.page < 100 ? 100 - static_cast<int32_t>(test.page) : 0);
        EXPECT_EQ(CtlScrollIsNeeded(bar), test.page < 100);
        FrDestroy(bar);
    }
}

// Half of everything is seen, so the thumb fills half of the track.
TEST_F(CtlScrollTest, EachPartScrollsItsOwnWay)
{
    constexpr float LONG = 120;
    constexpr struct
    {
        float distance;     // from the upper or left end
        const char* atStart;
        const char* atEnd;
    } CASES[] = {{5, "-1,0 ", "-1,0 "}, {30, "", "0,-1 "}, {90, "0,1 ", ""}, {115, "1,0 ", "1,0 "}};

    for (const bool isLying : {false, true})
        for (const bool isMirrored : {false, true})
        {
            SCOPED_TRACE(std::string(isLying ? "lying" : "upright") + (isMirrored ? ", mirrored" : ""));
            const uint32_t style = isLying * CTL_SCROLL_LYING | isMirrored * CTL_SCROLL_MIRRORED;
            const FrameId bar =
                AddBar(isLying ? Rect{0, 0, LONG, WIDE} : Rect{0, 0, WIDE, LONG}, {50, 10, 109, 10}, style);
            for (const bool isAtEnd : {false, true})
            {
                FrSendMessage(bar, CtlScrollPositionMsg{isAtEnd ? 60 : 10});
                Show();
                for (const auto& test : CASES)
                {
                    // A mirrored bar is the same one, seen from its other end.
                    const float distance = isMirrored ? LONG - test.distance : test.distance;
                    isLying ? Click(distance, 5) : Click(5, LONG - distance);
                    EXPECT_EQ(TakeSteps(), isAtEnd ? test.atEnd : test.atStart)
                        << test.distance << (isAtEnd ? " at the end" : "");
                }
            }
            FrDestroy(bar);
        }
}

TEST_F(CtlScrollTest, KeysScroll)
{
    const FrameId bar = AddBar({0, 0, WIDE, 100}, {10, 0, 99, 0}),
                  mirrored = AddBar({0, 0, WIDE, 100}, {10, 0, 99, 0}, CTL_SCROLL_MIRRORED);
    const auto press = [&](FrameId frame)
    {
        for (const uint32_t key : {KEY_PAGE_DOWN, KEY_PAGE_UP, KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP, KEY_SPACE})
            FrSendMessage(frame, FrKeyDownMsg{{key}});
        return TakeSteps();
    };
    EXPECT_EQ(press(bar), "0,1 0,-1 1,0 -1,0 1,0 -1,0 ");
    EXPECT_EQ(press(mirrored), "0,-1 0,1 -1,0 1,0 -1,0 1,0 ");
}

TEST_F(CtlScrollTest, AHeldArrowRepeatsWhileTheMouseIsOverIt)
{
    AddBar({0, 0, WIDE, 100}, {10, 0, 99, 0});
    Move(5, 5);
    Down();
    EXPECT_EQ(TakeSteps(), "1,0 ");
    FrTimerAdvance(0.45f);
    EXPECT_EQ(TakeSteps(), "");
    for (const float seconds : {0.06f, 0.11f, 0.11f})
    {
        FrTimerAdvance(seconds);
        EXPECT_EQ(TakeSteps(), "1,0 ");
    }
    Move(5, 50);
    FrTimerAdvance(0.11f);
    EXPECT_EQ(TakeSteps(), "");
    Move(5, 5);
    FrTimerAdvance(0.11f);
    EXPECT_EQ(TakeSteps(), "1,0 ");
    Up();
    FrTimerAdvance(1);
    EXPECT_EQ(TakeSteps(), "");
}

TEST_F(CtlScrollTest, ADraggedThumbStaysUnderTheMouse)
{
    constexpr float LONG = 120;
    for (const uint32_t style : {0u, uint32_t{CTL_SCROLL_MIRRORED}, uint32_t{CTL_SCROLL_LYING},
                                 CTL_SCROLL_LYING | uint32_t{CTL_SCROLL_MIRRORED}})
    {
        const bool isLying = style & CTL_SCROLL_LYING, isMirrored = style & CTL_SCROLL_MIRRORED;
        SCOPED_TRACE(style);
        const FrameId bar = AddBar(isLying ? Rect{0, 0, LONG, WIDE} : Rect{0, 0, WIDE, LONG},
                                   {50, 10, 109, isMirrored ? 60 : 10}, style);
        // From the upper or left end; the thumb begins there.
        const auto move = [&](float distance) { isLying ? Move(distance, 5) : Move(5, LONG - distance); };
        const auto findThumb = [&]
        {
            const Rect thumb = FindPart(bar, CTL_SCROLL_THUMB);
            return isLying ? thumb.x0 : LONG - thumb.y1;
        };
        move(15);
        Down();
        move(35);
        EXPECT_EQ(PositionOf(bar), isMirrored ? 40 : 30);
        EXPECT_FLOAT_EQ(findThumb(), 30);
        m_follows = false;
        move(45.4f);
        EXPECT_EQ(PositionOf(bar), isMirrored ? 40 : 30);
        EXPECT_NEAR(findThumb(), 40.4f, 1e-4);
        m_follows = true;
        move(1000);
        EXPECT_EQ(PositionOf(bar), isMirrored ? 10 : 60);
        EXPECT_FLOAT_EQ(findThumb(), 60);
        Up();
        FrDestroy(bar);
    }
}

TEST_F(CtlScrollTest, ASlideIsJustAsLongAtAnyFrameRate)
{
    const FrameId bar = AddBar({0, 0, WIDE, 100}, {10, 0, 999, 0});
    for (const int32_t steps : {10, 32, 333})
        for (const float rate : {10.0f, 60.0f, 240.0f, 1000.0f})
            for (const int32_t direction : {1, -1})
            {
                const int32_t before = PositionOf(bar);
                FrSendMessage(bar, CtlScrollSlideMsg{steps * direction});
                FrBroadcast(FrTickMsg{1 / rate});
                for (float seconds = 0; seconds < 0.3f; seconds += 1 / rate)
                    FrBroadcast(FrTickMsg{1 / rate});
                EXPECT_EQ(PositionOf(bar), before + steps * direction) << "at " << rate;
            }

    const int32_t start = PositionOf(bar);
    for (int i = 0; i < 5; ++i)
    {
        FrSendMessage(bar, CtlScrollSlideMsg{20});
        FrBroadcast(FrTickMsg{0.01f});
    }
    FrBroadcast(FrTickMsg{0.25f});
    EXPECT_EQ(PositionOf(bar), start + 100) << "those that come quickly add up";

    FrSendMessage(bar, CtlScrollSlideMsg{-100});
    FrBroadcast(FrTickMsg{0.25f});
    FrSendMessage(bar, CtlScrollSlideMsg{100});
    FrBroadcast(FrTickMsg{0.1f});
    const int32_t reached = PositionOf(bar);
    EXPECT_GT(reached, 50) << "it is fast at first";
    Click(5, 50);
    FrBroadcast(FrTickMsg{0.1f});
    EXPECT_EQ(PositionOf(bar), reached) << "a press stops it";
}

TEST_F(CtlScrollTest, ShowsAPartWithTheLeastMove)
{
    struct Case
    {
        int32_t first, end, position;
    };
    constexpr Case CASES[] = {{35, 40, 35}, {45, 48, 40}, {48, 55, 45},     // before, inside, behind
                              {20, 39, 29}, {51, 80, 51}, {30, 70, 40},     // more than a page
                              {95, 200, 90}};
    for (const Case& test : CASES)
    {
        const FrameId bar = AddBar({0, 0, WIDE, 100}, {10, 0, 99, 40});
        FrSendMessage(bar, CtlScrollShowMsg{test.first, test.end});
        EXPECT_EQ(PositionOf(bar), test.position) << test.first << " to " << test.end;
        FrDestroy(bar);
    }
}

TEST_F(CtlScrollTest, StaysInItsRangeWhateverItIsTold)
{
    const FrameId bar = Add(CtlScrollProc, {0, 0, WIDE, 100});
    std::mt19937 random(1);
    const auto number = [&]
    {
        constexpr int32_t MOST = std::numeric_limits<int32_t>::max();
        return random() % 4 ? static_cast<int32_t>(random() % 50) - 25 : random() % 2 ? MOST : -MOST - 1;
    };
    for (uint32_t i = 0; i < 2000; ++i)
    {
        const int32_t a = number(), b = number(), c = number();
        switch (random() % 5)
        {
        case 0:
            FrSendMessage(bar, CtlScrollRangeMsg{std::min(a, b), std::max(a, b)});
            break;
        case 1:
            FrSendMessage(bar, CtlScrollPageMsg{static_cast<uint32_t>(a)});
            break;
        case 2:
            FrSendMessage(bar, CtlScrollPositionMsg{a});
            break;
        case 3:
            FrSendMessage(bar, CtlScrollShowMsg{std::min(a, b), std::max(a, b)});
            break;
        case 4:
            FrSendMessage(bar, CtlScrollSlideMsg{c});
            FrBroadcast(FrTickMsg{0.2f});
            break;
        }
        const CtlScrollInfo info = CtlScrollGetRange(bar);
        ASSERT_GE(info.position, info.minimum);
        ASSERT_LE(info.position, info.maximum);
        const Rect thumb = FindPart(bar, CTL_SCROLL_THUMB);
        ASSERT_GE(thumb.y0, WIDE - 1e-3f);
        ASSERT_LE(thumb.y1, 100 - WIDE + 1e-3f);
    }
}

// Whatever slides may end while it tells something.
TEST_F(CtlScrollTest, TheirOwnersMayEndThemAtAnyTime)
{
    constexpr Rect PLACE = {0, 0, 20, 100};
    constexpr CtlSliderRange RANGE = {0, 100};
    for (const FrClass* proc : {&CtlScrollProc, &CtlSliderProc, &CtlProgressProc})
        for (uint32_t fatal = 1; fatal <= 12; ++fatal)
        {
            const FrameId control = Add(*proc, PLACE, CTL_SLIDER_UPRIGHT * (proc == &CtlSliderProc), RANGE);
            uint32_t notes = 0;
            ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
            {
                if (++notes == fatal)
                    FrDestroy(in.frame);
            };
            FrSendMessage(control, CtlScrollRangeMsg{0, 99});
            FrSendMessage(control, CtlScrollSlideMsg{50});
            FrSendMessage(control, CtlProgressRateMsg{1000});
            for (const float y : {5.0f, 95.0f, 50.0f})
            {
                FrBroadcast(FrTickMsg{0.05f});
                Move(10, y);
                Down();
                FrTimerAdvance(0.6f);
                Move(10, y + 20);
                FrTimerAdvance(0.2f);
                Up();
                FrSendMessage(control, FrKeyDownMsg{{KEY_UP}});
            }
            EXPECT_EQ(FrIsValid(control), notes < fatal);
            FrDestroy(control);
        }
}
