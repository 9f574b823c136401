#include "Client/Character/ChCliInt.h"

namespace
{
struct Receiver
{
    static void On(const In::Morale& in)
    {
        CharCliAgentData* data = s_client->agents.Get(in.agent);
        if (!data)
            return;
        data->morale = in.value;
        GamePost(MoraleChanged{in.agent, in.value});
    }
};
const GameReceiver<Receiver> s_receiver;

// A share of a pool, which a server may send as anything.
void SetFraction(CharPool& pool, TimeMs time, float fraction)
{
    if (fraction <= 1)
        CharPoolSetFraction(pool, time, fraction);
}

void Empty(CharPool& pool, TimeMs time)
{
    CharPoolSetFraction(pool, time, 0);
    CharPoolSetRate(pool, time, 0);
}
}

uint32_t CharCliAgentGetMorale(AgentId agent)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return data ? data->morale : 0;
}

void VitalsSetPool1(CharVitals& vitals, float fraction, float rate)
{
    if (!std::isfinite(fraction) || !std::isfinite(rate))
        return;
    const TimeMs now = AgGetServerTime();
    CharPool& pool = vitals.health[1];
    CharPoolSet(pool, now, fraction * pool.maximum);
    CharPoolSetRate(pool, now, rate * pool.maximum);
}

void VitalsApplyKindA(CharVitals& vitals, uint32_t kind, uint32_t value)
{
    const TimeMs now = AgGetServerTime();
    const bool isAlive = !(vitals.flags & CHAR_DEAD);
    switch (kind)
    {
    case 32:
        CharPoolSetFraction(vitals.energy, now, 1);
        CharPoolSetRate(vitals.energy, now, 0);
        break;
    case 41:
        for (CharPool& pool : vitals.health)
            if (value)
                CharPoolSetMax(pool, now, value, isAlive);
        break;
    case 42:
        if (value)
            CharPoolSetMax(vitals.energy, now, value, isAlive);
        break;
    default:
        break;
    }
}

void VitalsApplyKindB(CharVitals& vitals, uint32_t kind, float value)
{
    if (!std::isfinite(value))
        return;
    const TimeMs now = AgGetServerTime();
    CharPool& health = vitals.health[0];
    CharPool& energy = vitals.energy;
    switch (kind)
    {
    case 16:
    case 55:
        CharPoolAdd(energy, now, CharPoolPeek(energy, now), value * energy.maximum, true);
        break;
    case 33:
        SetFraction(health, now, value);
        break;
    case 34:
        SetFraction(energy, now, value);
        break;
    case 43:
        CharPoolSetRate(health, now, value * health.maximum);
        break;
    case 44:
        CharPoolSetRate(energy, now, value * energy.maximum);
        break;
    case 52:
    case 62:
        CharPoolAdd(health, now, std::min(CharPoolPeek(health, now), CharPoolPeek(vitals.health[1], now)),
                    value * health.maximum, true);
        break;
    default:
        break;
    }
}

void VitalsSetFlags(CharVitals& vitals, uint32_t flags)
{
    vitals.flags = flags;
    if (!(flags & CHAR_DEAD))
        return;
    const TimeMs now = AgGetServerTime();
    for (CharPool* pool : {&vitals.energy, &vitals.health[0], &vitals.health[1]})
        Empty(*pool, now);
}
