#include "Events/ControlEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Screens/AccountFixture.h"
#include "Ui/Screens/Account/ActDlgLogin.h"
#include "Ui/Screens/Account/ActEmail.h"
#include "Ui/Screens/Account/ActFrLogin.h"
#include "Ui/Shell/UiWait.h"

void ParamParseLine(const char16_t* commandLine);     // its header and the fixture's have a constant of one name

namespace
{
class ActLoginTest : public AccountTest
{
protected:
    ActLoginTest() { Open(ActFrLoginProc, 0, {}, {SIDE, SIDE}); }

    template <typename... Names>
    FrameId Field(Names... names)
    {
        return At(u"Login", u"Login", names...);
    }
    void LogIn(const char16_t* account = u"mira@example.org", const char16_t* password = u"throw-away")
    {
        CtlEditSetText(Field(u"EditAccount"), u"");
        Type(Field(u"EditAccount"), account);
        Type(Field(u"EditPassword"), password);
        Press(KEY_ENTER);
        Settle();
    }
    static GcLoginReply Accepted() { return {.account = u"mira@example.org"}; }
};
}

TEST_F(ActLoginTest, ANewcomerLogsInByKeys)
{
    EXPECT_FALSE(FrIsEnabled(At(u"Login", u"BtnLogin")));
    Type(Field(u"EditAccount"), u"mira@example.org");
    Press(KEY_TAB);
    m_user.Type(u"throw-away");
    Settle();
    EXPECT_TRUE(FrIsEnabled(At(u"Login", u"BtnLogin")));
    Press(KEY_ENTER);
    EXPECT_FALSE(FrIsEnabled(At(u"Login"))) << "the log-in isn't under way";
    Arrives(Accepted());
    EXPECT_EQ(TakeHeard(), "0UiLoggedIn");
}

TEST_F(ActLoginTest, TheEndingOfALanguageStandsBehindTheName)
{
    TextSetLanguage(LANGUAGE_KOREAN);
    const auto place = [this](const char16_t* name)
    {
        Type(Field(u"EditAccount"), name);
        return FrGetPositionFromTop(FrGetChild(Field(u"EditAccount"), 0)).x;
    };
    const float first = place(u"m");
    EXPECT_GT(place(u"iraculous"), first + 20);
    TextSetLanguage(LANGUAGE_ENGLISH);
}

TEST_F(ActLoginTest, AFailureIsToldAndThePasswordForgotten)
{
    for (const uint32_t result : {11u, GC_CONNECTION_ENDS})
    {
        SCOPED_TRACE(result);
        LogIn();
        Arrives(GcLoginReply{.result = result});
        Press(KEY_ENTER);     // the error's button
        Settle();
        EXPECT_TRUE(FrIsEnabled(At(u"Login")));
        EXPECT_EQ(Read(Field(u"EditPassword")), "");
        EXPECT_EQ(Read(Field(u"EditAccount")), "mira@example.org");
        EXPECT_TRUE(FrHasKeyFocus(Field(u"EditPassword")));
    }

    for (const auto& [address, problem] :     // nobody is asked
         {std::pair(u"mira@@example.org", "can't contain the marked"), std::pair(u"mira.example", "isn't a valid")})
    {
        LogIn(address);
        EXPECT_TRUE(FrIsEnabled(At(u"Login")));
        EXPECT_NE(Read(m_opened).find(problem), std::string::npos);
        Press(KEY_ENTER);
        Settle();
    }
}

TEST_F(ActLoginTest, AfterThePortalTheGamesOwnServerIsAskedOnce)
{
    LogIn();
    Arrives(GcLoginReply{.result = 11, .wasPortal = 1});
    EXPECT_FALSE(FrIsEnabled(At(u"Login")));
    Arrives(GcLoginReply{.result = 11});
    EXPECT_NE(Read(m_opened).find("password is wrong"), std::string::npos);
}

TEST_F(ActLoginTest, AccountsAreLedThroughTheirStepsInOrder)
{
    LogIn();
    GcGetAccount().region = 2;
    Arrives(GcNameKindNotice{2});
    GcLoginReply reply = Accepted();
    reply.asksMatrix = 1;
    reply.matrixCells = {0, 40, 0xFFFFFFFF};     // the last one is no field
    Arrives(reply);
    EXPECT_TRUE(IsOpen(u"ValidationError"));
    EXPECT_FALSE(IsOpen(u"Login"));
    FrNotifyParent(At(u"ValidationError"), ActEmailSkipped{});
    Settle();

    EXPECT_TRUE(IsOpen(u"Eula"));
    Click(At(u"Eula", u"BtnAccept"));
    EXPECT_FALSE(IsOpen(u"Eula"));
    EXPECT_TRUE(IsOpen(u"MatrixCard"));
    TakeHeard();
    Click(At(u"MatrixCard", 6, 4));
    Click(At(u"MatrixCard", 2));
    Arrives(GcLoginTextReply{});
    EXPECT_EQ(TakeHeard(), "0UiLoggedIn");
}

// The next log-in asks for other fields.
TEST_F(ActLoginTest, WhoeverLogsInAgainIsAskedForTheCardToo)
{
    constexpr uint32_t CARD = 5, SEND = 2, KEYPAD = 6;
    std::u16string_view(u"mira@example.org").copy(GcGetAccount().name, GC_ACCOUNT_NAME_SIZE - 1);
    Open(ActDlgAuthProc, FR_STYLE_MODAL | FR_STYLE_WINDOW, {}, {SIDE, SIDE});
    GcLoginReply reply = Accepted();
    reply.asksMatrix = 1;
    for (const uint32_t result : {226, 0})
    {
        Type(At(u"CtlLogin", u"EditPassword"), u"throw-away");
        Press(KEY_ENTER);
        Settle();
        Arrives(reply);
        ASSERT_TRUE(FrIsValid(FrGetChild(m_opened, CARD)));
        EXPECT_EQ(TakeHeard(), "");
        Click(At(CARD, KEYPAD, 4));
        Click(At(CARD, SEND));
        EXPECT_FALSE(FrIsEnabled(At(CARD))) << "it can't be cancelled any more";
        Arrives(GcLoginTextReply{GcPlainReply{.result = result}});
        if (result)
            Press(KEY_ENTER);
        Settle();
    }
    EXPECT_EQ(TakeHeard(), "0ActDlgAuthEnded");
}

TEST_F(ActLoginTest, AfterAnErrorWhoeverLogsInAgainTypesThePassword)
{
    constexpr uint32_t UNREACHABLE = 58;
    std::u16string_view(u"mira@example.org").copy(GcGetAccount().name, GC_ACCOUNT_NAME_SIZE - 1);
    Open(ActDlgAuthProc, FR_STYLE_MODAL | FR_STYLE_WINDOW, {}, {SIDE, SIDE});
    Type(At(u"CtlLogin", u"EditPassword"), u"throw-away");
    Press(KEY_ENTER);
    Settle();
    Arrives(GcLoginReply{.result = UNREACHABLE});
    EXPECT_NE(Read(m_opened).find("can't be reached"), std::string::npos);
    Press(KEY_ENTER);
    Settle();
    EXPECT_TRUE(FrHasKeyFocus(At(u"CtlLogin", u"EditPassword")));
}

TEST_F(ActLoginTest, AnAddressThatIsNotConfirmedCanBeChangedOrAskedAgain)
{
    constexpr uint32_t CHANGE = 1, SEND_AGAIN = 2, WAIT = 5;
    for (const uint32_t link : {CHANGE, SEND_AGAIN})
    {
        LogIn();
        Arrives(GcNameKindNotice{2});
        Arrives(Accepted());
        const FrameId error = At(u"ValidationError");
        FrNotifyParent(At(u"ValidationError", link), CtlLinkClicked{1});
        Settle();
        EXPECT_EQ(IsOpen(u"Rename"), link == CHANGE);
        EXPECT_EQ(FrIsValid(FrGetChild(error, WAIT)), link == SEND_AGAIN);
        Press(KEY_ESCAPE);
        Settle();
    }
}

// The answer may come after the player has given it up, or never.
TEST_F(ActLoginTest, AfterAChangeOfTheAddressOneCanLogInWithTheNewOne)
{
    const auto change = [this]
    {
        LogIn();
        Arrives(GcNameKindNotice{2});
        Arrives(Accepted());
        FrNotifyParent(At(u"ValidationError"), ActEmailChangeWanted{});
        Settle();
        for (const char16_t* field : {u"EditEmail1", u"EditEmail2", u"EditPass"})
            Type(At(u"Rename", field), u"vale@example.org");
        Press(KEY_ENTER);
        Settle();
    };
    change();
    Arrives(GcChangeAccountReply{.result = GC_CONNECTION_LOST});
    Press(KEY_ENTER);     // the error's button
    Settle();
    EXPECT_FALSE(IsOpen(u"Rename")) << "it would ask for another log-in with the former name";
    EXPECT_TRUE(IsOpen(u"Login"));

    change();
    Arrives(GcChangeAccountReply{.result = GC_CANCELLED});
    Arrives(GcChangeAccountReply{.oldName = u"mira@example.org", .newName = u"vale@example.org"});
    EXPECT_EQ(std::u16string(PrGetString(PR_STRING_EMAIL)), u"vale@example.org");
    Press(KEY_ESCAPE);
    Settle();
    EXPECT_TRUE(IsOpen(u"Login"));
    EXPECT_EQ(Read(Field(u"EditAccount")), "vale@example.org");
}

TEST_F(ActLoginTest, TheNextAccountIsNotAskedForACharacterOfTheCommandLine)
{
    ParamParseLine(u"-character=Mira");
    EXPECT_EQ(std::u16string(ActLoginGetDefaults().character), u"Mira");
    LogIn();
    Arrives(GcLoginReply{.account = u"mira@example.org", .secondName = u"Old Friend"});
    EXPECT_EQ(std::u16string(ActLoginGetDefaults().character), u"Old Friend");
    ParamParseLine(u"");
}

TEST_F(ActLoginTest, ACharacterIsSuggestedForItsOwnAccountOnly)
{
    constexpr char16_t ACCOUNT[] = u"mira@example.org";
    Open(ActFrLoginProc, 0, ActLoginDefaults{ACCOUNT, u"Mira Vale"}, {SIDE, SIDE});
    const auto suggests = [this](const char16_t* account)
    {
        CtlEditSetText(Field(u"EditAccount"), u"");
        Type(Field(u"EditAccount"), account);
        return Read(Field(u"EditSecurity"));
    };
    EXPECT_EQ(suggests(u"other@example.org"), "");
    EXPECT_EQ(suggests(ACCOUNT), "Mira Vale");
    Type(Field(u"EditSecurity"), u"Aldo Hill");
    EXPECT_EQ(suggests(u"other@example.org"), "Aldo Hill") << "the player has typed it";
}

TEST_F(ActLoginTest, TheNextAccountIsNotToldToConfirmItsAddressToo)
{
    LogIn();
    Arrives(GcNameKindNotice{2});
    Arrives(Accepted());
    FrNotifyParent(At(u"ValidationError"), ActEmailCancelled{});
    Settle();
    EXPECT_TRUE(IsOpen(u"Login"));
    LogIn(u"other@example.org");
    Arrives(Accepted());
    EXPECT_FALSE(IsOpen(u"ValidationError"));
}

TEST_F(ActLoginTest, WhoeverDeclinesBeginsAnew)
{
    LogIn();
    GcGetAccount().region = 2;
    Arrives(Accepted());
    Press(KEY_ESCAPE);
    Settle();
    EXPECT_FALSE(IsOpen(u"Eula"));
    EXPECT_TRUE(IsOpen(u"Login"));
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_EQ(GcGetAccount().name[0], 0);
}

TEST_F(ActLoginTest, ANewAccountIsTheNextToLogIn)
{
    Type(Field(u"EditSecurity"), u"Somebody");
    LogIn();
    Arrives(GcLoginReply{.result = 11});
    Press(KEY_ENTER);
    Arrives(GcCreateAccountReply{.account = u"ana@example.org"});
    EXPECT_EQ(Read(Field(u"EditAccount")), "ana@example.org");
    EXPECT_EQ(Read(Field(u"EditSecurity")), "") << "who belongs to the account before";
}

TEST_F(ActLoginTest, WhoeverNeedsHelpGetsToTheSupport)
{
    static std::string address;
    GameSetPostProc(
        [](const FrType& type, void* event)
        {
            if (&type == &FR_TYPE<UrlWanted>)
                address = static_cast<UrlWanted*>(event)->address;
        });
    Click(At(u"Login", u"UrlSupport"));
    EXPECT_TRUE(address.ends_with("/support.html")) << address;
}

// A server that says it by the thousand would keep the player waiting for minutes.
TEST_F(ActLoginTest, NewsAreNoNewWindowEachTime)
{
    constexpr uint32_t MARK = 99;
    const FrameId mark = FrCreate(At(u"Motd"), {.id = MARK, .proc = &CtlTextProc});
    const EvtApp notice{0, static_cast<uint32_t>(GcEvent::DATA_FILE), 0};
    FrBroadcast(FrAppMsg{&notice});
    EXPECT_EQ(FrGetChild(At(u"Motd"), MARK), mark);
}
