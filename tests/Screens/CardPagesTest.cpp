// Pages on which the player chooses a card.
#include "Shell/ShellFixture.h"
#include "Ui/Screens/Character/UiCardSelect.h"
#include "Ui/Screens/Character/UiKindPage.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

namespace
{
using CardPagesTest = ShellTest;
}

TEST_F(CardPagesTest, WithoutACardNoKindOfCharacterIsChosen)
{
    constexpr uint32_t CARDS = 2;
    Open(CrPvpPvmProc, 0, {}, {1000, 700});
    FrSendMessage(At(CARDS), CardSelectSetSelection{-1});
    Click(At(u"Next"));
    EXPECT_EQ(TakeHeard(), "");
}

// The cards are made anew, and name the same profession as the text beside them.
TEST_F(CardPagesTest, AnotherSexKeepsTheProfession)
{
    constexpr uint32_t CARDS = 0, ORACLE = 5;
    CrContextCreate({});
    CrContextSetChapter(1);
    CrContextConfirmProfession(ProfessionId{ORACLE});
    Open(CrProfessionProc, 0, {}, {1000, 636});
    const auto chosen = [&] { return FrSendMessage(At(CARDS), CardSelectGetSelection{}).card; };
    EXPECT_EQ(chosen(), int32_t{ORACLE - 1});
    CrContextSetSex(!CrContextGetSex());
    Settle();
    EXPECT_EQ(chosen(), int32_t{ORACLE - 1});
    FrDestroy(m_opened);
    CrContextDestroy();
}
