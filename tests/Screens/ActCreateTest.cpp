#include "Ui/Screens/Account/ActCreate.h"

#include "Net/Client/GcApi.h"
#include "Screens/AccountFixture.h"
#include "Ui/Screens/Account/ActChooseAcct.h"
#include "Ui/Screens/Account/ActEdit.h"

namespace
{
class ActCreateTest : public AccountTest
{
protected:
    void Fill(const char16_t* page, std::initializer_list<std::pair<const char16_t*, const char16_t*>> fields)
    {
        for (const auto& [field, text] : fields)
            Type(At(page, field), text);
    }
    bool CanClick(const char16_t* button) { return FrIsEnabled(At(button)) && FrIsVisible(At(button)); }
};
}

TEST_F(ActCreateTest, EachPageMustBeWholeBeforeTheNext)
{
    Open(ActCreateProc, 0, 0, {SIDE, SIDE});
    Click(At(u"BtnNext"));
    EXPECT_FALSE(CanClick(u"BtnNext"));
    EXPECT_FALSE(FrIsVisible(At(u"Address", u"ErrorAddress"))) << "nobody has typed anything";
    Fill(u"Address", {{u"NameFirstEdit", u"Mira"},
                      {u"NameLastEdit", u"Vale"},
                      {u"Address1Edit", u"Lake Road 4"},
                      {u"CityEdit", u"Northend"},
                      {u"PostalEdit", u"12345"}});
    EXPECT_FALSE(CanClick(u"BtnNext")) << "there is no country";
    Type(At(u"Address", u"CountryDroplist"), u"swe");     // finds it
    Press(KEY_ENTER);
    EXPECT_EQ(Read(At(u"Address", u"PostalEdit")), "12345");
    Click(At(u"BtnNext"));

    Fill(
        u"Email",
        {{u"EmailEdit", u"mira@example.org"}, {u"EmailVerifyEdit", u"mira@example.org"}, {u"PasswordEdit", u"secret"}});
    EXPECT_NE(Read(At(u"Email")).find("at least 7"), std::string::npos);
    Fill(u"Email", {{u"PasswordVerifyEdit", u"secret"}});
    EXPECT_FALSE(FrIsVisible(At(u"Email", u"ErrorPasswordVerify"))) << "they don't differ";
    for (const char16_t* field : {u"PasswordEdit", u"PasswordVerifyEdit"})
        CtlEditSetText(At(u"Email", field), u"");
    CtlEditSetText(At(u"Email", u"EmailEdit"), u"");
    Fill(u"Email", {{u"EmailEdit", u"mira"}});
    Click(At(u"Email", u"ErrorEmail"));     // leads to what is wrong
    m_user.Type(u"@example.org");
    Fill(u"Email", {{u"PasswordEdit", u"throw-away"}, {u"PasswordVerifyEdit", u"throw-awai"}});
    EXPECT_FALSE(CanClick(u"BtnCreate"));
    m_user.Key(KEY_BACKSPACE);
    m_user.Type(u"y");
    Settle();

    Click(At(u"BtnPrev"));     // what was entered is still there
    EXPECT_TRUE(CanClick(u"BtnNext"));
    Click(At(u"BtnNext"));
    Click(At(u"BtnCreate"));
    EXPECT_FALSE(FrIsEnabled(m_opened));
    Arrives(GcCreateAccountReply{});
    TakeHeard();
    Press(KEY_ENTER);
    EXPECT_EQ(TakeHeard(), "0ActCreateClosed");
}

TEST_F(ActCreateTest, APortalAsksWhichOfItsAccounts)
{
    static constexpr const char16_t* ACCOUNTS[] = {u"Second", u"First"};
    static std::u16string chosen;
    const GcPortalServices before = g_gcPortalServices;
    g_gcPortalServices.getGameAccounts = [] { return std::span<const char16_t* const>(ACCOUNTS); };
    g_gcPortalServices.requestToken = [](const char16_t* account) { chosen = account; };

    Open(ActCreateProc, 0, 0, {SIDE, SIDE});
    Click(At(u"Login", u"BtnAdd"));
    Type(At(u"Login", u"Auth", u"EditAccount"), u"Mira@example.org");
    Type(At(u"Login", u"Auth", u"EditPassword"), u"throw-away");
    Click(At(u"BtnLogin"));
    Arrives(GcLike<GcEvent{ACT_ACCOUNTS_EVENT}, GcNothing>{});
    EXPECT_NE(Read(m_opened).find("Which account"), std::string::npos);
    Press(KEY_ENTER);
    Settle();
    EXPECT_EQ(chosen, u"First");
    EXPECT_FALSE(FrIsEnabled(m_opened)) << "the log-in doesn't go on";
    Arrives(GcLoginReply{});
    EXPECT_EQ(TakeHeard(), "0ActCreateClosed");
    g_gcPortalServices = before;
}

TEST_F(ActCreateTest, WhatCanBeChangedDependsOnTheAccount)
{
    struct Case
    {
        uint32_t kind;
        bool hasName, hasPartner;
    };
    for (const Case& account : std::initializer_list<Case>{{0, true, false}, {4, false, false}, {8, false, true}})
    {
        GcGetAccount().kind = account.kind;
        Open(ActEditProc, 0, {}, {SIDE, SIDE});
        EXPECT_EQ(IsOpen(u"TypeAccountNameBtn"), account.hasName) << account.kind;
        EXPECT_EQ(IsOpen(u"FarrowgateExplain"), account.hasPartner) << account.kind;
        EXPECT_FALSE(CanClick(u"BtnNext"));
        Click(At(u"TypePasswordBtn"));
        EXPECT_TRUE(CanClick(u"BtnNext"));
        FrDestroy(m_opened);
    }
}
