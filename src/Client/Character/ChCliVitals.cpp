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
    static void On(const In::Energy& in)
    {
        CharCliAgentData* data = s_client->agents.Get(in.agent);
        if (!data || !std::isfinite(in.fraction) || !std::isfinite(in.rate))
            return ClientRefuse(in);
        constexpr uint32_t METER_ENERGY = 0;
        VitalsSetForeseenEnergy(data->vitals, in.fraction, in.rate);
        AvCharSetMeter(in.agent, METER_ENERGY, in.fraction, in.rate);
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
    CharPool& pool = vitals.energy[1];
    CharPoolSet(pool, now, fraction * pool.maximum);
    CharPoolSetRate(pool, now, rate * pool.maximum);
}

void VitalsApplyKindA(CharVitals& vitals, AgentEventKind kind, uint32_t value)
{
    using enum AgentEventKind;
    const TimeMs now = AgGetServerTime();
    const bool isAlive = !(vitals.flags & CHAR_DEAD);
    switch (kind)
    {
    case FULL_HEALTH:
        CharPoolSetFraction(vitals.health, now, 1);
        CharPoolSetRate(vitals.health, now, 0);
        break;
    case MOST_ENERGY:
        for (CharPool& pool : vitals.energy)
            if (value)
                CharPoolSetMax(pool, now, value, isAlive);
        break;
    case MOST_HEALTH:
        if (value)
            CharPoolSetMax(vitals.health, now, value, isAlive);
        break;
    default:
        break;
    }
}

void VitalsApplyKindB(CharVitals& vitals, AgentEventKind kind, float value)
{
    using enum AgentEventKind;
    const TimeMs now = AgGetServerTime();
    CharPool& energy = vitals.energy[0];
    CharPool& health = vitals.health;
    switch (kind)
    {
    case WOUND:
    case HEAL:
        CharPoolAdd(health, now, CharPoolPeek(health, now), value * health.maximum, true);
        break;
    case ENERGY_FRACTION:
        SetFraction(energy, now, value);
        break;
    case HEALTH_FRACTION:
        SetFraction(health, now, value);
        break;
    case ENERGY_RATE:
        CharPoolSetRate(energy, now, value * energy.maximum);
        break;
    case HEALTH_RATE:
        CharPoolSetRate(health, now, value * health.maximum);
        break;
    case ENERGY_CHANGE:
    case ENERGY_FORESEEN:
        CharPoolAdd(energy, now, std::min(CharPoolPeek(energy, now), CharPoolPeek(vitals.energy[1], now)),
                    value * energy.maximum, true);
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
    for (CharPool* pool : {&vitals.health, &vitals.energy[0], &vitals.energy[1]})
        Empty(*pool, now);
}
