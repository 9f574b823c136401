#include "Ui/Game/Target/GmSkMonitor.h"

#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "GameControls/GameFixture.h"
#include "Ui/Game/Skill/GmSkWarmup.h"

namespace
{
constexpr AgentId OWN{7}, FOE{8}, OTHER{9};
constexpr SkillId SKILL{150};

class GmSkMonitorTest : public GameWindowTest
{
protected:
    GmSkMonitorTest()
    {
        m_server.Enter(InstanceKind::FIELD);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    }
    static size_t Count(FrameId frame) { return FrGetChildren(frame).Count(); }
};
}

TEST_F(GmSkMonitorTest, LongUsesOfTheOwnCharacterHaveABar)
{
    Open(GmSkWarmupProc, 0, {}, {240, 24});
    GamePost(SkillStarted{OWN, SKILL, 1.49f, 0});
    GamePost(SkillStarted{FOE, SKILL, 3, 0});
    EXPECT_EQ(Count(m_opened), 0u);
    GamePost(SkillStarted{OWN, SKILL, 1.5f, 0});
    EXPECT_EQ(Count(m_opened), 1u);
    GamePost(SkillFinished{OWN, SKILL});
    GamePost(SkillStarted{OWN, SKILL, 2, 0});
    EXPECT_EQ(Count(m_opened), 2u) << "the first one still fades";
    GamePost(SkillStopped{OWN, SKILL});
    GamePost(SkillStopped{OWN, SKILL});
    m_user.Wait(3);
    EXPECT_EQ(Count(m_opened), 0u);
    for (int i = 0; i < 1000; ++i)
        GamePost(SkillStarted{OWN, SKILL, 100, 0});
    EXPECT_EQ(Count(m_opened), 16u) << "those that are hidden go";
}

TEST_F(GmSkMonitorTest, TheTargetShowsWhatItHasDoneBefore)
{
    Open(GmSkMonitorProc, 0, {}, {240, 32});
    const auto choose = [](AgentId target) { GamePost(TargetChanged{.target = target, .targetChanged = true}); };
    GamePost(SkillStarted{FOE, SKILL, 3, 0});
    GamePost(SkillUsed{FOE, SKILL});
    GamePost(SkillUsed{OTHER, SKILL});
    EXPECT_EQ(Count(m_opened), 0u) << "nobody is chosen";
    choose(FOE);
    ASSERT_EQ(Count(m_opened), 1u);
    EXPECT_EQ(Count(At(0)), 2u);
    GamePost(SkillUsed{FOE, SKILL});
    EXPECT_EQ(Count(At(0)), 3u);
    for (int i = 0; i < 1000; ++i)
        GamePost(SkillUsed{FOE, SKILL});
    EXPECT_EQ(Count(At(0)), 16u) << "those that are hidden go";
    choose({});
    m_user.Wait(0.3f);
    EXPECT_EQ(Count(m_opened), 0u);
    GamePost(AgentGone{FOE});
    choose(FOE);
    EXPECT_EQ(Count(At(0)), 0u) << "it is another one by now";
}
