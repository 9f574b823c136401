#include "Ui/Screens/Create/CharCreate.h"

#include "../../tools/Support/Pockets.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcAccount.h"
#include "Shell/ShellFixture.h"
#include "Ui/Screens/Create/CrContext.h"

namespace
{
class CharCreateTest : public ShellTest
{
protected:
    CharCreateTest()
    {
        Open(CharCreateProc, 0, CharCreateParam{}, {1000, 700});
        CrContextConfirmProfession(CrContextGetProfession());     // which the server was told at once
        CrContextSetState(CrState::NAME);
        CrContextSetNameValid(true);
        Settle();
        EXPECT_TRUE(CrContextCanCreate());
    }

    void AskAndWait()
    {
        constexpr float UNTIL_BOX = 4;
        Click(At(u"StateCreate"));
        EXPECT_FALSE(FrIsEnabled(At(u"StatePrev")));
        FrTimerAdvance(UNTIL_BOX);
        Settle();
        EXPECT_TRUE(FrIsVisible(At(WAIT)));
    }

    static constexpr uint32_t REFUSAL = 17, WAIT = 18;
};

uint32_t s_shown;
class Page : public CtlInstance
{
public:
    void Show() { ++s_shown; }
};
constexpr FrRow<Page> ROWS[] = {FrHear<CrProfessionChanged, &Page::Show>};
constinit const FrClass PageProc = {.rows = ROWS};
}

TEST_F(CharCreateTest, WhoeverWaitsForASilentServerCanGiveUp)
{
    constexpr uint32_t CANCEL = 2;
    AskAndWait();
    Click(At(WAIT, CANCEL));
    EXPECT_EQ(TakeHeard(), "0CrCancelled");
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, WAIT)));
}

TEST_F(CharCreateTest, ARefusalTakesThePlaceOfTheWait)
{
    AskAndWait();
    GamePost(CreationRefused{29});
    Settle();
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, WAIT)));
    EXPECT_TRUE(FrIsVisible(At(REFUSAL)));
}

TEST_F(CharCreateTest, NoNewCharacterTakesThePlaceOfAnotherOneOfTheAccount)
{
    GcAccountAddCharacter(u"Nora Vale")->block = {1};
    AskAndWait();
    GamePost(CharacterCreated{{2}, u"Nora Vale", 0, {}});
    Settle();
    EXPECT_TRUE(FrIsVisible(At(WAIT)));
    GcGetAccount().characters.Clear();
}

// It would lead to the log-in.
TEST_F(CharCreateTest, ACharacterThatNobodyWantedIsNotPlayed)
{
    GamePost(CharacterCreated{.name = u"Somebody"});
    Settle();
    EXPECT_TRUE(FrIsEnabled(At(u"StateCreate")));
    EXPECT_FALSE(GamePost(IsPlayAsked{}).answer);
}

// Else a server that repeats itself by the thousand leaves the player waiting for minutes, and fills the memory.
TEST_F(CharCreateTest, WhatTheServerSaysAgainIsShownOnceAFrame)
{
    Settle();
    s_shown = 0;
    FrCreate(m_window, {.proc = &PageProc});
    for (int i = 0; i < 3; ++i)
        CrContextConfirmProfession(CrContextGetProfession());
    CrContextUpdate();
    EXPECT_EQ(s_shown, 1u);
}

TEST_F(CharCreateTest, ClothesWithoutAModelAreNotLookedFor)
{
    GameServer server;
    Pockets pockets(server);
    pockets.Put(pockets.Make({.file = 0}), Pockets::EQUIPMENT, ITEM_SLOT_COAT);
    CrContextSetState(CrState::BODY);     // dresses the character anew
    Settle();
    EXPECT_TRUE(CrContextGetSlotItem(1) != ItemId{});
}
