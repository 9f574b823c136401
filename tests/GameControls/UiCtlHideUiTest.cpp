#include "Ui/GameControls/UiCtlHideUi.h"

#include "GameControls/PlayFixture.h"

namespace
{
class UiCtlHideUiTest : public PlayTest
{
protected:
    static void Wait(float seconds)
    {
        for (float time = 0; time < seconds; time += 0.25f)
        {
            FrTimerAdvance(0.25f);
            FrBroadcast(FrTickMsg{0.25f, 0.25f});
        }
    }
};
constexpr Rect PLACE = {0, 0, 200, 20};
}

TEST_F(UiCtlHideUiTest, TheInterfaceHidesWhileThePlayerRests)
{
    const FrameId toggle = Add(UiCtlHideUiProc, PLACE);
    Wait(20);
    EXPECT_TRUE(FrIsInterfaceShown());
    CtlBtnSetChecked(toggle, true);
    Wait(10);
    EXPECT_TRUE(FrIsInterfaceShown());
    Happens(EvtType::MOUSE_MOVE);     // the countdown begins again
    Wait(10);
    EXPECT_TRUE(FrIsInterfaceShown());
    Wait(2);
    EXPECT_FALSE(FrIsInterfaceShown());
    Happens(EvtType::KEY_DOWN);
    EXPECT_TRUE(FrIsInterfaceShown());

    CtlBtnSetChecked(toggle, false);
    Wait(20);
    EXPECT_TRUE(FrIsInterfaceShown());
}

TEST_F(UiCtlHideUiTest, ThereIsOneToggleAndItsEndShowsTheInterface)
{
    const FrameId first = Add(UiCtlHideUiProc, PLACE), second = Add(UiCtlHideUiProc, PLACE);
    EXPECT_FALSE(FrIsValid(first));
    CtlBtnSetChecked(second, true);
    Wait(20);
    EXPECT_FALSE(FrIsInterfaceShown());
    FrDestroy(second);
    EXPECT_TRUE(FrIsInterfaceShown());
    Happens(EvtType::MOUSE_MOVE);     // nobody hears it
}
