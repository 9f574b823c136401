#include "Ui/GameControls/UiInterfaceState.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

TEST(UiInterfaceState, ADetourGoesOnWhereItLeft)
{
    UiInterfaceState state;
    state.InitAt(10, 2);
    state.SetNextOf(2, 5);
    EXPECT_TRUE(state.Enter(7));
    EXPECT_FALSE(state.Enter(7));
    EXPECT_EQ(state.GoNext(), 5);
    EXPECT_EQ(state.GoBack(), 7);
    EXPECT_EQ(state.GoNext(), 5);
    EXPECT_EQ(state.GetNextOf(2), 5);

    state.ClearLinks();
    EXPECT_EQ(state.GetCurrent(), 5);
    EXPECT_EQ(state.GetBack(), UiInterfaceState::NONE);
}

TEST(UiInterfaceState, ACallWithoutItsStateChangesNothing)
{
    UiInterfaceState state;
    state.Init(3);
    CheckRecorder checks;
    state.GoNext();
    state.Enter(1);
    EXPECT_EQ(state.GetCurrent(), UiInterfaceState::NONE);
    state.SetCurrent(1);
    state.SetBack(1);
    state.SetNextOf(3, 0);
    state.GoNext();
    state.GoBack();
    state.SetCurrent(3);
    EXPECT_EQ(state.GetCurrent(), 1);
    EXPECT_EQ(state.GetBack(), UiInterfaceState::NONE);
    EXPECT_GT(checks.Take(), 0);
}
