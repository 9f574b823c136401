#include "Client/Character/ChCliInt.h"

#include "Base/rtl/Time.h"

namespace
{
struct Receiver
{
    // --- What agents keep up on others ---

    static void On(const In::BuffSourceAdd& in)
    {
        if (!Fits(in.source, in.skill))
            return ClientRefuse(in);
        BuffState* state = CharPutRecord(s_client->buffs, in.source);
        if (state && state->sources.Has(in.buff))
            return LogPrint(LOG_FAILURE, "BuffSourceAdd (agent %d, skill %d): BuffId exists on agent already",
                            IdNumber(in.source), IdNumber(in.skill));
        if (!state || state->sources.Count() >= BUFFS_MOST)
            return ClientRefuse(in);
        const BuffSource buff{in.skill, in.level, in.buff, in.target};
        state->sources.Put(in.buff) = buff;
        GamePost(BuffSourceAdded{in.source, &buff});
    }
    static void On(const In::BuffSourceRemove& in)
    {
        BuffState* state = s_client->buffs.Find(in.source);
        if (!state)
            return LogPrint(LOG_FAILURE, "BuffSourceRemove (agent %d, buffId %d): No BuffState exists for agent",
                            IdNumber(in.source), IdNumber(in.buff));
        if (!state->sources.Remove(in.buff))
            return LogPrint(LOG_FAILURE, "BuffSourceRemove (agent %d, buffId %d): BuffId is not on agent",
                            IdNumber(in.source), IdNumber(in.buff));
        GamePost(BuffSourceRemoved{in.source, in.buff});
    }

    // --- What lies on agents ---

    static void On(const In::BuffTargetAdd& in)
    {
        if (!Fits(in.target, in.skill))
            return ClientRefuse(in);
        AddTarget(in, {in.skill, in.level, in.buff, in.source});
    }
    static void On(const In::BuffTargetAddTimed& in)
    {
        if (!Fits(in.target, in.skill) || !std::isfinite(in.seconds))
            return ClientRefuse(in);
        AddTarget(in, {in.skill, in.level, in.buff, {}, in.seconds, TimeGetMs()});
    }
    template <typename Message>
    static void AddTarget(const Message& in, const BuffTarget& buff)
    {
        BuffState* state = CharPutRecord(s_client->buffs, in.target);
        if (state && state->targets.Has(buff.buff))
            return LogPrint(LOG_FAILURE,
                            "BuffTargetAdd (agent %d, skill %d, buffId %d): BuffId exists on agent already",
                            IdNumber(in.target), IdNumber(buff.skill), IdNumber(buff.buff));
        if (!state || state->targets.Count() >= BUFFS_MOST)
            return ClientRefuse(in);
        state->targets.Put(buff.buff) = buff;
        GamePost(BuffAdded{in.target, &buff});
    }

    // Only what ends by itself can last longer.
    static void On(const In::BuffTargetExtend& in)
    {
        BuffState* state = s_client->buffs.Find(in.target);
        if (!state)
            return LogPrint(LOG_FAILURE, "BuffTargetExtendTimed (agent %d, buffId %d): No BuffState exists for agent",
                            IdNumber(in.target), IdNumber(in.buff));
        BuffTarget* buff = state->targets.Find(in.buff);
        if (!buff)
            return LogPrint(LOG_FAILURE, "BuffTargetExtendTimed (agent %d, buffId %d): BuffId not found for agent",
                            IdNumber(in.target), IdNumber(in.buff));
        if (buff->source != AgentId{} || !std::isfinite(in.seconds))
            return ClientRefuse(in);
        buff->seconds = in.seconds;
        buff->start = TimeGetMs();
        GamePost(BuffChanged{in.target, in.buff, in.level, in.seconds});
    }
    static void On(const In::BuffTargetRemove& in)
    {
        BuffState* state = s_client->buffs.Find(in.target);
        if (!state)
            return LogPrint(LOG_FAILURE, "BuffTargetRemove (agent %d, buffId %d): No BuffState exists for agent",
                            IdNumber(in.target), IdNumber(in.buff));
        if (!state->targets.Remove(in.buff))
            return LogPrint(LOG_FAILURE, "BuffTargetRemove (agent %d, buffId %d): BuffId is not on agent",
                            IdNumber(in.target), IdNumber(in.buff));
        GamePost(BuffRemoved{in.target, in.buff});
    }

    static bool Fits(AgentId agent, SkillId skill) { return CharIsAgentId(agent) && IdNumber(skill) < SKILL_COUNT; }
};
const GameReceiver<Receiver> s_receiver;
}

std::span<const BuffSource> CharCliBuffEnumSource(AgentId agent)
{
    const BuffState* state = s_client->buffs.Find(agent);
    return state ? std::span<const BuffSource>(state->sources) : std::span<const BuffSource>();
}

std::span<const BuffTarget> CharCliBuffEnumTarget(AgentId agent)
{
    const BuffState* state = s_client->buffs.Find(agent);
    return state ? std::span<const BuffTarget>(state->targets) : std::span<const BuffTarget>();
}
