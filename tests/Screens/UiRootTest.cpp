#include "Ui/Screens/UiRoot.h"

#include "Client/Chat/CtChat.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcRequest.h"
#include "Shell/ShellFixture.h"
#include "Text/Const/ConstKey.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiContext.h"

namespace
{
constexpr uint32_t GAME = 2, LINK_QUESTION = 8, LEAVE_QUESTION = 9, LOG_IN = 11;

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

class Playing : public CtlInstance
{
public:
    void Answer(ScreenAsked& in) { in.screen = uint32_t(s_screen); }

    inline static UiScreen s_screen{};
};
constexpr FrRow<Playing> PLAYING_ROWS[] = {FrHear<ScreenAsked, &Playing::Answer>};
constinit const FrClass PLAYING = {.rows = PLAYING_ROWS};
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

// Or what lies behind the screens would show in the last row of pixels.
TEST_F(UiRootTest, ScreensReachTheWindowsEdge)
{
    FrSetScreenSize({1000, 604});     // no whole number of units
    Settle();
    const FrArea screen = FrGetScreenSize(), game = FrGetSize(At(GAME));
    EXPECT_EQ(game.width, screen.width);
    EXPECT_EQ(game.height, screen.height);
}

// Its end would go to the game, and from there to the chat.
TEST_F(UiRootTest, APasswordIsTypedToItsEndWhateverServersDo)
{
    GamePost(PlayingChanged{true, 0});
    const auto connect = [] { GamePost(GameConnecting{}); };
    connect();
    GamePost(LogInWanted{});
    Settle();
    const FrameId password = At(LOG_IN, u"CtlLogin", u"EditPassword");
    EXPECT_TRUE(FrHasKeyFocus(password));
    m_user.Type(u"throw");
    connect();     // which shows another screen
    const FrameId chat = FrCreate(At(GAME), {.id = 99, .proc = &CtlEditProc});
    FrSetKeyFocus(chat);
    m_user.Type(u"-away");
    EXPECT_EQ(Read(password), "throw-away");
    EXPECT_EQ(Read(chat), "");

    Press(KEY_ESCAPE);
    EXPECT_FALSE(Has(LOG_IN));
    EXPECT_TRUE(FrHasKeyFocus(chat));
    GamePost(LogInWanted{});
    EXPECT_TRUE(Has(LOG_IN));
    GamePost(LoginShown{});
    EXPECT_FALSE(Has(LOG_IN)) << "there one logs in anyway";
}

// As when the server was started anew meanwhile.
TEST_F(UiRootTest, ALogInThatFailsForWantOfOneBeginsAnew)
{
    std::u16string_view(u"mira@example.org").copy(GcGetAccount().name, GC_ACCOUNT_NAME_SIZE - 1);
    GamePost(LogInWanted{});
    Settle();
    m_user.Type(u"throw-away");
    Press(KEY_ENTER);
    EXPECT_FALSE(FrIsEnabled(At(LOG_IN)));
    Arrives(GcLoginReply{.result = GC_CONNECTION_ENDS});
    EXPECT_TRUE(FrIsEnabled(At(LOG_IN)));
    EXPECT_TRUE(FrHasKeyFocus(At(LOG_IN, u"CtlLogin", u"EditPassword")));
    GcGetAccount() = {};
}

// Or the question would wait behind the dialog.
TEST_F(UiRootTest, WhoeverLogsOutTypesNoPassword)
{
    constexpr uint32_t LOG_OUT = 1;
    FrKeyMapSet(FrKeyMap(ConstKeyGetDefaultMap(), KEY_CODES));
    FrCreate(m_opened, {.id = 99, .proc = &PLAYING});
    for (const UiScreen screen : {UiScreen::GAME, UiScreen::LOADING})
    {
        Playing::s_screen = screen;
        GamePost(LogInWanted{});
        Settle();
        Press(KEY_F1 + 11);
        EXPECT_FALSE(Has(LOG_IN));
        EXPECT_EQ(Has(LOG_OUT), screen == UiScreen::GAME);
        Press(KEY_ESCAPE);
        EXPECT_FALSE(Has(LOG_OUT));
    }
}
