#include "Ui/Screens/Create/CharCreate.h"

#include "Events/MissionEvents.h"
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
