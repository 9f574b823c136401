#include "Ui/Screens/UiReconnect.h"

#include "Shell/ShellFixture.h"
#include "Text/TextNames.h"

namespace
{
using UiReconnectTest = ShellTest;
}

TEST_F(UiReconnectTest, YesWaitsUntilTheSecondsHavePassed)
{
    Open(UiReconnectProc, 0, UiReconnectParam{true, TEXT_GAME_NOT_REACHED});
    const FrameId yes = At(u"BtnYes"), left = At(u"TxtTimer");
    for (const char* shown : {"00:03", "00:02", "00:01"})
    {
        EXPECT_EQ(Read(left), shown);
        EXPECT_FALSE(FrIsEnabled(yes));
        FrBroadcast(FrTickMsg{1, 1});
        Settle();
    }
    EXPECT_FALSE(FrIsValid(left));
    EXPECT_TRUE(FrIsEnabled(yes));
}
