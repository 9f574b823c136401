#include "Ui/Game/Shared/Skill/GmSkHelpers.h"

#include "Client/Character/ChCli.h"
#include "GameControls/GameFixture.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"

namespace
{
class GmSkHelpersTest : public GameWindowTest
{
protected:
    std::string Say(CodedText text)
    {
        const FrameId shown = FrCreate(m_window, {.proc = &CtlTextMlProc, .parameter = text});
        FrSetPlacement(shown, {0, 0, 400, 100});
        Settle();
        const std::string words = Read(shown);
        FrDestroy(shown);
        return words;
    }
};
}

TEST_F(GmSkHelpersTest, SecondsAreToldInQuarters)
{
    struct Case
    {
        float seconds;
        const char* text;
    };
    constexpr Case CASES[] = {{0.1f, "¼"}, {0.74f, "¾"}, {1, "1"}, {1.5f, "1½"}, {3.9f, "4"}};
    for (const Case& is : CASES)
        EXPECT_EQ(Say(GmSkFormatSeconds(is.seconds)), is.text) << is.seconds;
}

TEST_F(GmSkHelpersTest, ValuesDependOnTheRank)
{
    constexpr SkillId POSTURE{170};
    EXPECT_EQ(Say(GmSkDescribeAtRank(POSTURE, 15)),
              "Posture. You block 60% of attacks for 12 seconds. (Attribute: Blades)");
    EXPECT_EQ(Say(GmSkDescribeRange(POSTURE, false)),
              "Posture. For <c=#8fff8f>5...11</c> seconds, you block <c=#8fff8f>24...53</c>% of attacks. (Attribute: "
              "Blades)");
}

// A skill without a word for its type is logged.
TEST_F(GmSkHelpersTest, EachSkillHasAType)
{
    for (const bool isConcise : {false, true})
    {
        PrSetFlag(PR_FLAG_CONCISE_SKILL_TEXT, isConcise);
        for (uint32_t skill = 1; skill < SKILL_COUNT; ++skill)
        {
            const bool isThere = ConstSkillGet(SkillId(skill)).name != TEXT_NONE;
            EXPECT_FALSE(isThere && GmSkGetTypeText(SkillId(skill)) == TEXT_UNNAMED) << skill;
        }
    }
}

// A title whose ranks the server doesn't count has none.
TEST_F(GmSkHelpersTest, RanksComeFromAttributesAndTitles)
{
    constexpr AgentId OWN{7};
    constexpr SkillId OF_TITLE{5};
    m_server.Enter(InstanceKind::TOWN);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN});
    EXPECT_EQ(GmSkGetRank(OF_TITLE, OWN), 0u);
    EXPECT_EQ(GmSkGetRank(SkillId(150), OWN), 0u);
}

// Whoever prepares for a battle where elite skills work needn't take them off the bar.
TEST_F(GmSkHelpersTest, WhereBattlesAreChosenSkillsAreAllowedAsInThem)
{
    constexpr SkillId ELITE{255};     // of all chapters
    constexpr MapId ISLAND{362}, YARD{12};
    for (const MapId map : {ISLAND, YARD})
    {
        m_server.Enter(InstanceKind::TOWN, map);
        EXPECT_TRUE(GmSkIsSkillAllowed(ELITE)) << IdNumber(map);
    }
}
