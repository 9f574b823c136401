#include "Ui/Screens/UiRoot.h"

#include "Client/Chat/CtChat.h"
#include "Events/ControlEvents.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcRequest.h"
#include "Shell/ShellFixture.h"
#include "Ui/Shell/UiContext.h"

namespace
{
constexpr uint32_t LINK_QUESTION = 8, LEAVE_QUESTION = 9;

class UiRootTest : public ShellTest
{
protected:
    UiRootTest()
    {
        GcConnUseAuthServer(u"127.0.0.1:9");     // where nobody is
        UiContextCreate();
        CtChatInit();
        Open(UiRootProc, FR_STYLE_FILL);
    }
    ~UiRootTest() override
    {
        FrDestroy(m_opened);
        GcRequestDestroyAll();
        GcAuthClose();
        CtChatExit();
        UiContextDestroy();
    }

    bool Has(uint32_t child) const { return FrIsValid(FrGetChild(m_opened, child)); }
};
}

TEST_F(UiRootTest, WhatAScreenHasAskedEndsWithIt)
{
    const auto ask = []
    {
        GamePost(UrlWanted{"https://kyrovan.example/"});
        GamePost(LeaveConfirmed{true});
    };
    GamePost(PlayingChanged{true, 0});
    ask();
    EXPECT_TRUE(Has(LINK_QUESTION) && Has(LEAVE_QUESTION));
    GamePost(PlayingChanged{false, 0});
    EXPECT_FALSE(Has(LINK_QUESTION) || Has(LEAVE_QUESTION));
    ask();
    GamePost(PlayingChanged{false, 0});
    EXPECT_TRUE(Has(LINK_QUESTION)) << "which no game has asked";
    GamePost(LoginShown{});
    EXPECT_FALSE(Has(LINK_QUESTION) || Has(LEAVE_QUESTION)) << "but the choice of characters";
}
