#include "Ui/Game/Item/GmWeaponBar.h"

#include "Client/Item/ItCli.h"
#include "GameControls/GameFixture.h"

namespace
{
constexpr AgentId OWN{7}, INVENTORY{1};

class GmWeaponBarTest : public GameWindowTest
{
protected:
    GmWeaponBarTest()
    {
        m_server.Enter(InstanceKind::FIELD);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
        for (const uint32_t set : {0u, 2u})
            PrSetFlag(PrFlag(PR_FLAG_WEAPON_SET_1 + set), false);
        Open(GmWeaponBarProc, 0, {}, {169, 52});
    }

    // The set that the client asked for since the last time, or none.
    static std::string Asked()
    {
        const bool isAsked = GameServer::CountSent<Out::WeaponSetSelect>() > 0;
        const std::string set = isAsked ? std::to_string(GameServer::Sent<Out::WeaponSetSelect>().set) : "none";
        GameServer::ForgetSent();
        return set;
    }
    void Activate(uint32_t set) { m_server.Say(In::WeaponSetActive{.agent = INVENTORY, .set = set}); }
};
}

TEST_F(GmWeaponBarTest, OnlySetsThatAreShownAreTaken)
{
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 2u);
    FrSendMessage(m_opened, GmWeaponBarSelectMsg{2});
    EXPECT_EQ(Asked(), "none");
    FrSendMessage(m_opened, GmWeaponBarSelectMsg{1});
    EXPECT_EQ(Asked(), "1");
    FrSendMessage(m_opened, GmWeaponBarSelectMsg{3});
    EXPECT_EQ(Asked(), "none") << "the first change is still under way";
    m_server.Say(In::WeaponSetRefused{.kind = 3, .set = 1});
    FrSendMessage(m_opened, GmWeaponBarCycleMsg{true});
    EXPECT_EQ(Asked(), "1");
    m_user.Wait(11);
    FrSendMessage(m_opened, GmWeaponBarCycleMsg{true});
    EXPECT_EQ(Asked(), "1") << "no answer has come";

    PrSetFlag(PR_FLAG_WEAPON_SET_3, true);
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 3u);
    PrSetFlag(PR_FLAG_WEAPON_SET_2, false);
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 2u);
}
