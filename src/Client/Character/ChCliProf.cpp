#include "Client/Character/ChCliInt.h"

namespace
{
const ProfessionRecord* Find(AgentId agent)
{
    return s_client->professions.Find(agent);
}

struct Receiver
{
    static void On(const In::ProfessionSet& in)
    {
        if (in.primary > PROFESSION_UNKNOWN || in.secondary > PROFESSION_UNKNOWN)
            return ClientRefuse(in);
        ProfessionRecord* record = CharPutRecord(s_client->professions, in.agent);
        if (!record)
            return ClientRefuse(in);
        record->primary = in.primary;
        record->secondary = in.secondary;
        record->isForMatches = in.flag != 0;
        GamePost(ProfessionsChanged{in.agent, in.primary, in.secondary});
        AttribUpdateAgent(in.agent);
    }
    static void On(const In::ProfessionSecondaryBits& in)
    {
        ProfessionRecord* record = s_client->professions.Find(in.agent);
        if (!record)
            return LogPrint(LOG_FAILURE,
                            "OnProfessionSecondaryBits (agent %d, secondaryBits %d): Agent not found in sort array",
                            IdNumber(in.agent), in.bits);
        record->secondaryBits = in.bits;
        GamePost(SecondaryBitsChanged{in.agent, in.bits});
    }
};
const GameReceiver<Receiver> s_receiver;
}

bool ProfessionHas(AgentId agent, ProfessionId profession)
{
    const ProfessionRecord* record = Find(agent);
    return record && (record->primary == profession || record->secondary == profession);
}

bool ProfessionIsForMatches(AgentId agent)
{
    const ProfessionRecord* record = Find(agent);
    return record && record->isForMatches;
}

ProfessionId CharCliAgentGetPrimary(AgentId agent)
{
    const ProfessionRecord* record = Find(agent);
    return record ? record->primary : PROFESSION_UNKNOWN;
}

ProfessionId CharCliAgentGetSecondary(AgentId agent)
{
    const ProfessionRecord* record = Find(agent);
    return record ? record->secondary : PROFESSION_UNKNOWN;
}

uint32_t CharCliAgentGetSecondaryBits(AgentId agent)
{
    const ProfessionRecord* record = Find(agent);
    return record ? record->secondaryBits : 0;
}
