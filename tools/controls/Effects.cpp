#include "Stage.h"

#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Effect/GmEffect.h"
#include "Ui/Game/Shared/Effect/GmEffectIcon.h"

namespace
{
constexpr AgentId AGENT{7}, OTHER{8};

SkillId FindOfType(uint32_t type, uint32_t after = 1)
{
    for (uint32_t i = after; i < SKILL_COUNT; ++i)
        if (ConstSkillGet(SkillId{i}).type == type)
            return SkillId{i};
    return {};
}

void BuildEffects(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    uint32_t buff = 0;
    const auto add = [&](SkillId skill, float seconds)
    {
        ++buff;
        if (seconds > 0)
            server.Say(In::BuffTargetAddTimed{
                .target = AGENT, .skill = skill, .level = 12, .buff = BuffId{buff}, .seconds = seconds});
        else
            server.Say(
                In::BuffTargetAdd{.target = AGENT, .source = OTHER, .skill = skill, .level = 12, .buff = BuffId{buff}});
    };
    for (const uint32_t type : {4, 8, 10, 5, 3, 12, 6, 15, 16})
        add(FindOfType(type), type % 2 ? 0 : 30);
    add(FindOfType(5, 300), 2);
    for (const uint32_t kept : {1u, 2u, 3u})
        server.Say(In::BuffSourceAdd{.target = OTHER,
                                     .source = AGENT,
                                     .skill = FindOfType(5, 200 * kept),
                                     .level = 3,
                                     .buff = BuffId{100 + kept}});

    board.Row(u"Effects: wide, tall, few that find their size themselves, and what the agent keeps up");
    FrameId first{};
    struct Monitor
    {
        FrArea size;
        uint32_t style;
    };
    for (const Monitor& monitor :
         {Monitor{{376, 104}, GM_EFFECT_OFFERED_SIZE}, Monitor{{52, 300}, GM_EFFECT_OFFERED_SIZE},
          Monitor{{200, 30}, GM_EFFECT_SMALL}, Monitor{{160, 48}, GM_EFFECT_UPKEEP}})
    {
        const FrameId frame = board.Add(GmEffectProc, monitor.size, monitor.style);
        FrSendMessage(frame, GmAgentMsg{AGENT});
        if (first == FrameId{})
            first = frame;
    }
    board.Play(
        [=](User& user)
        {
            user.Wait(2);
            user.Move(FrGetChild(first, GM_EFFECT_SKILL + IdNumber(FindOfType(8))));
            user.Wait(1);
        });
}
const BoardEntry s_effects("effects", BuildEffects);
}
