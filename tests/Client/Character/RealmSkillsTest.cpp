// The character client beside a realm: whatever the player changes of ranks and skills, and however fast, both agree in the
// end.
#include "Client/Character/ChCliInt.h"
#include "Client/Chat/CommCli.h"
#include "Client/RealmPlayer.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcGameCmd.h"

#include <random>

namespace
{
constexpr int ROUNDS = 10, REQUESTS = 60;
int s_round = 0;
uint32_t s_copy = 100;     // none twice, or nobody could tell which one is meant
std::mt19937 s_random{11};

uint32_t Pick(size_t count)
{
    return static_cast<uint32_t>(s_random() % count);
}

// As the realm lists them.
std::string List()
{
    const AgentId own = CharCliPlayerGetAgent();
    std::string list = "free " + std::to_string(CharCliAttribGetFreePoints(own)) + " ranks";
    for (const AttribEntry& entry : CharCliAttribEnum(own))
        if (entry.rank)
            list += " " + std::to_string(IdNumber(entry.attribute)) + ":" + std::to_string(entry.rank);
    list += " bar";
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
    {
        const auto [skill, copy] = CharCliSkillBarGetSlot(own, slot);
        list += " " + std::to_string(IdNumber(skill)) + "." + std::to_string(copy);
    }
    return list;
}

void ChangeAnything()
{
    const AgentId own = CharCliPlayerGetAgent();
    const std::vector<KnownSkill> skills = CharCliKnownSkillEnum();
    const std::span<const AttribEntry> attributes = CharCliAttribEnum(own);
    const SkillId skill = skills[Pick(skills.size())].skill;
    const AttributeId attribute = attributes[Pick(attributes.size())].attribute;
    switch (Pick(12))
    {
    default:
        return CharCliAttribIncrease(own, attribute);
    case 0:
    case 1:
        return CharCliAttribDecrease(own, attribute);
    case 2:
    case 3:
    case 4:
        return CharCliSkillBarEditSwap(own, Pick(SKILL_BAR_SLOTS), Pick(SKILL_BAR_SLOTS));
    case 5:
    case 6:
        return CharCliSkillBarEditSlot(own, Pick(SKILL_BAR_SLOTS), skill, ++s_copy);
    case 8:
        return CharCliSkillBarEditSlot(own, Pick(SKILL_BAR_SLOTS), {}, 0);
    case 7:
        return CharCliSkillBarEditAll(own, std::array{skill, skills[0].skill, skill});
    }
}

void Say(const char16_t* line)
{
    CommCliSendChat(line, AgentId{});
}

void EndRound()
{
    Say(u"!realm skills");
    Say(u"!realm send Announcement #2243");     // when it comes, all else has come
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
        static_cast<MapWanted*>(event)->isLoaded = true;
    if (&type == &FR_TYPE<ControlGained>)
    {
        Say(u"!realm send ControlFlags 2");     // bars can be changed where one fights
        EndRound();
    }
    if (&type == &FR_TYPE<Announcement>)
    {
        ClientProcess::Note(List());
        if (++s_round > ROUNDS)
            return GcGameLeave();
        for (int i = 0; i < REQUESTS; ++i)
            ChangeAnything();
        if (s_round % 3 == 0)
            CharCliAgentSetProfession(CharCliPlayerGetAgent(), ProfessionId{2 + Pick(9)});
        EndRound();
    }
    if (&type == &FR_TYPE<GameConnectionClosed>)
        EvtPostQuit();
}

void Start()
{
    GameSetPostProc(OnPost);
    RealmPlayerEnter([](uint32_t) {});
}
}

TEST(RealmSkills, BothEndsAgreeWhatWasLearnt)
{
    EXPECT_EQ(ClientProcess::RunWithRealm(Start).size(), ROUNDS + 1);
}
