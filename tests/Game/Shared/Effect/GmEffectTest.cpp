#include "Ui/Game/Shared/Effect/GmEffect.h"

#include "../../../../tools/Support/Server.h"
#include "Client/Character/ChCliInt.h"
#include "GameControls/WindowFixture.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Effect/GmEffectFloater.h"
#include "Ui/Game/Shared/Effect/GmEffectIcon.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"

#include <random>
#include <set>

namespace
{
constexpr AgentId AGENT{7}, OTHER{8};
constexpr SkillId SIGIL{1}, SPELL{3};
constexpr float TICK = 1 / 60.0f;
}

class GmEffectTest : public WindowTest
{
protected:
    GmEffectTest() { m_server.Enter(InstanceKind::FIELD); }

    void Add(uint32_t buff, SkillId skill, uint32_t level, float seconds = 0, AgentId agent = AGENT)
    {
        if (seconds > 0)
            m_server.Say(In::BuffTargetAddTimed{
                .target = agent, .skill = skill, .level = level, .buff = BuffId{buff}, .seconds = seconds});
        else
            m_server.Say(In::BuffTargetAdd{
                .target = agent, .source = OTHER, .skill = skill, .level = level, .buff = BuffId{buff}});
    }
    void Remove(uint32_t buff, AgentId agent = AGENT)
    {
        m_server.Say(In::BuffTargetRemove{.target = agent, .buff = BuffId{buff}});
    }
    void Show(AgentId agent = AGENT, uint32_t style = GM_EFFECT_OFFERED_SIZE)
    {
        Open(GmEffectProc, style, {}, {400, 104});
        FrSendMessage(m_opened, GmAgentMsg{agent});
        Settle();
    }
    static void Pass(float seconds)
    {
        for (float time = 0; time < seconds; time += TICK)
            FrBroadcast(FrTickMsg{TICK, TICK});
    }

    GameServer m_server;
};

// Whatever comes and goes, there is an icon for each skill that works on the agent, and none else, in the order of their
// groups.
TEST_F(GmEffectTest, IconsFollowTheServer)
{
    Add(1, SIGIL, 5);
    Show();
    std::mt19937 random{5};
    const auto pick = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
    for (int step = 0; step < 400; ++step)
    {
        const AgentId agent = pick(4) ? AGENT : OTHER;
        const uint32_t buff = 1 + pick(24);
        switch (pick(6))
        {
        case 0:
            Remove(buff, agent);
            break;
        case 1:
            m_server.Say(In::BuffTargetExtend{.target = agent, .level = pick(120), .buff = BuffId{buff}, .seconds = 3});
            break;
        case 2:
            m_server.Say(In::Morale{.agent = agent, .value = pick(8) ? pick(3) * 50 : 1u << 31});
            break;
        case 3:
            Pass(0.1f);
            break;
        default:
            Add(buff, SkillId{1 + 150 * pick(2) + pick(8)}, pick(120), static_cast<float>(pick(5)), agent);
        }

        std::set<uint32_t> wanted, shown;
        for (const BuffTarget& target : CharCliBuffEnumTarget(AGENT))
            wanted.insert(GM_EFFECT_SKILL + IdNumber(target.skill));
        if (const uint32_t morale = CharCliAgentGetMorale(AGENT); morale && morale != 100)
            wanted.insert(GM_EFFECT_MORALE);
        uint32_t group = 0;
        for (const FrameId icon : FrGetChildren(m_opened))
        {
            shown.insert(FrGetChildId(icon));
            ASSERT_LE(group, FrGetUserValue(icon)) << step;
            group = FrGetUserValue(icon);
        }
        ASSERT_EQ(shown, wanted) << step;
    }
}

TEST_F(GmEffectTest, TheTimeOfAnIconOnlyGrows)
{
    Add(1, SPELL, 5, 10);
    Show();
    const FrameId icon = At(GM_EFFECT_SKILL + IdNumber(SPELL));
    const auto isDim = [&] { return FrGetAlpha(FrGetChild(icon, 0)) < 1; };
    const auto extend = [&](float seconds)
    { m_server.Say(In::BuffTargetExtend{.target = AGENT, .level = 5, .buff = BuffId{1}, .seconds = seconds}); };

    Pass(5);
    extend(1);     // less than what is left
    Pass(1.5f);
    EXPECT_FALSE(isDim());
    extend(30);
    Pass(25);
    EXPECT_FALSE(isDim()) << "it blinks in the last four seconds only";
    Pass(6);
    EXPECT_TRUE(isDim()) << "it is over, though the server says nothing";
    Remove(1);
    Settle();
    EXPECT_FALSE(FrIsValid(icon));
}

TEST_F(GmEffectTest, ADoubleClickDropsWhatIsKeptUp)
{
    CharAgentRecord own;
    s_client->own = &own;
    m_server.Say(In::BuffSourceAdd{.target = OTHER, .source = AGENT, .skill = SPELL, .level = 5, .buff = BuffId{77}});
    Add(1, SPELL, 5);
    Show(AGENT, GM_EFFECT_OFFERED_SIZE | GM_EFFECT_UPKEEP);
    ASSERT_EQ(FrGetChildren(m_opened).Count(), 1u) << "only what the agent does to others";
    const FrameId icon = At(GM_EFFECT_UPKEEP_OF + 77);
    Click(icon);
    EXPECT_EQ(m_server.CountSent<Out::BuffDrop>(), 0u);
    m_user.DoubleClick(icon);
    EXPECT_EQ(m_server.Sent<Out::BuffDrop>().buff, BuffId{77});
    s_client->own = nullptr;
}

TEST_F(GmEffectTest, AFloaterTellsWhenItIsOver)
{
    const Owned<HGrModel> model = FrModelQuad({0, 0, 1, 1}, FrModelColorMaterial(0xFFFFFFFF));
    const FrameId floater = GmEffectFloaterCreate(m_window, 3, false, model.get(), {0, 0, 1, 1});
    ControlsTest::Show();
    Pass(0.45f);
    EXPECT_EQ(TakeHeard(), "");
    Pass(0.1f);
    EXPECT_EQ(TakeHeard(), "3GmEffectFloaterDone");
    EXPECT_TRUE(FrIsValid(floater)) << "it is its parent's to end";
}

// Also one whose icon is there already, and the one that has an icon of its own.
TEST_F(GmEffectTest, TheHelpKnowsWhatCameLast)
{
    GmHelpGuideHistoryCreate();
    constexpr SkillId ANOTHER{4};
    Add(1, ANOTHER, 5);
    Show();
    Add(2, SPELL, 5);
    Add(3, ANOTHER, 5);
    EXPECT_EQ(GmHelpGuideHistoryGet().skills, (std::vector{ANOTHER, SPELL}));
    Add(4, GM_EFFECT_FOES_SKILL, 5);
    EXPECT_EQ(GmHelpGuideHistoryGet().skills, (std::vector{GM_EFFECT_FOES_SKILL, ANOTHER, SPELL}));
    GmHelpGuideHistoryDestroy();
}
