#include "Ui/GameControls/UiCtlProgress.h"

#include "GameControls/SkinsFixture.h"
#include "Support/Allocations.h"
#include "Ui/GameControls/UiCtlAnimSelection.h"

namespace
{
class UiCtlProgressTest : public SkinsTest
{
protected:
    static constexpr Rect PLACE = {0, 0, 200, 30};
    static constexpr uint32_t OVERLAY = 5, TEXT = 6, GLOW = 9;

    static void Wait(float seconds)
    {
        FrBroadcast(FrTickMsg{seconds, seconds});
        Show();
    }
    static size_t CountModels(FrameId frame, uint32_t layer) { return FrFind(frame)->layers[layer].Count(); }
};
}

TEST_F(UiCtlProgressTest, ALoadingBarFlashesAndChangesItsColorSoftly)
{
    const FrameId bar = Add(UiCtlProgressLoadProc, PLACE);
    const auto setColor = [&](uint32_t color)
    {
        FrSendMessage(bar, UiCtlProgressLoadColorMsg{color});
        Show();
        return CountModels(bar, OVERLAY);
    };
    EXPECT_EQ(setColor(2), 0u) << "there was none before";
    EXPECT_EQ(setColor(1), 1u);
    Wait(0.29f);
    EXPECT_EQ(CountModels(bar, OVERLAY), 1u);
    Wait(0.02f);
    EXPECT_EQ(CountModels(bar, OVERLAY), 0u);

    FrSendMessage(bar, UiCtlProgressFlashMsg{});
    Wait(1.19f);
    EXPECT_EQ(CountModels(bar, GLOW), 1u);
    Wait(0.02f);
    EXPECT_EQ(CountModels(bar, GLOW), 0u);
}

TEST_F(UiCtlProgressTest, AStatusBarFadesToAnotherKindUnlessItIsPale)
{
    constexpr uint32_t RED = 5, BLUE = 3, NONE = 9, NO_TINT = 8;
    for (const uint32_t style : {0u, uint32_t{UI_CTL_PROGRESS_PALE}})
    {
        const FrameId bar = Add(UiCtlProgressStatusProc, PLACE, style);
        const auto fades = [&](uint32_t kind, uint32_t tint)
        {
            FrSendMessage(bar, UiCtlProgressKindMsg{kind});
            FrSendMessage(bar, UiCtlProgressTintMsg{tint});
            Show();
            const bool isFading = CountModels(bar, OVERLAY) == 1;
            Wait(0.21f);
            EXPECT_EQ(CountModels(bar, OVERLAY), 0u);
            return isFading;
        };
        EXPECT_FALSE(fades(RED, NO_TINT)) << "there was no kind before";
        EXPECT_EQ(fades(BLUE, NO_TINT), style == 0);
        EXPECT_FALSE(fades(NONE, NO_TINT));
        EXPECT_FALSE(fades(NONE, 0));
        EXPECT_FALSE(fades(RED, 0));
        EXPECT_EQ(fades(RED, 3), style == 0);

        FrShow(bar, false);
        FrSendMessage(bar, UiCtlProgressTintMsg{NO_TINT});
        FrShow(bar, true);
        Show();
        EXPECT_EQ(CountModels(bar, OVERLAY), 0u) << "nobody has seen the old one";

        CtlProgressSet(bar, 5, 10);
        FrSendMessage(bar, UiCtlProgressThresholdMsg{10});
        Show();
        EXPECT_EQ(CountModels(bar, OVERLAY), 0u);
        CtlProgressSet(bar, 5, 11);
        Show();
        EXPECT_EQ(CountModels(bar, OVERLAY), 1u) << "the threshold is below the maximum now";
    }
}

TEST_F(UiCtlProgressTest, ArrowsStayOnTheBar)
{
    const float arrow = FrGetFontHeight(m_window) * 10 / 16;
    for (const int32_t direction : {1, -1})
    {
        const FrameId bar = Add(UiCtlProgressMissionProc, {0, 0, 4 + 9 * arrow, 30});
        for (const int32_t count : {0, 1, 3, 5, 100})
        {
            FrSendMessage(bar, UiCtlProgressArrowsMsg{count * direction});
            Show();
            EXPECT_EQ(CountModels(bar, TEXT), count == 100 ? 0u : static_cast<size_t>(count)) << count * direction;
        }
    }
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(UiCtlProgressTest, MovingBarsTakeNoMemory)
{
    constexpr const FrClass* CLASSES[] = {&CtlProgressProc,         &UiCtlProgressLoadProc,   &UiCtlProgressMissionProc,
                                          &UiCtlProgressSmoothProc, &UiCtlProgressStatusProc, &UiCtlAnimSelectionProc};
    Array<FrameId> bars;
    for (const FrClass* proc : CLASSES)
        for (const Rect& place : {PLACE, Rect{300, 0, 330, 200}})
        {
            const FrameId bar = bars.Add(Add(*proc, place));
            FrSendMessage(bar, UiCtlProgressLoadColorMsg{0});
            FrSendMessage(bar, UiCtlProgressKindMsg{5});
            CtlProgressSet(bar, 1000, 1'000'000);
            FrSendMessage(bar, CtlProgressRateMsg{100'000});
        }
    for (uint32_t i = 0; i < 20; ++i)
        Wait(0.02f);
    EXPECT_EQ(CountSteadyAllocations([] { Wait(0.01f); }), 0u);
    EXPECT_GT(FrSendMessage(bars[0], CtlProgressGetValueMsg{}).value, 41'000u);
}
#endif
