#include "AgentView/AvCharInt.h"

#include <algorithm>

namespace
{
struct Known : CCharData
{
    CharView* view = nullptr;     // while it is seen
};
std::vector<std::unique_ptr<Known>> s_records;     // by agent

[[gnu::noinline]] Known& Make(size_t id)
{
    if (s_records.size() <= id)
        s_records.resize(id + 1);
    s_records[id] = std::make_unique<Known>();
    return *s_records[id];
}

Known& Get(AgentId agent)
{
    const size_t id = IdNumber(agent);
    return id < s_records.size() && s_records[id] ? *s_records[id] : Make(id);
}

// At most 1. What is below 0 already isn't pushed lower, and the rest stops there.
float Add(float value, float change)
{
    return std::min(std::max(value + change, std::min(value, 0.0f)), 1.0f);
}

// The fraction that is left when a meter gets room for more or fewer points: they are gained and lost, too.
float Rescale(float fraction, float former, float points)
{
    const float held = former * fraction, gain = points - former;
    return (held + (gain > 0 ? std::min(gain, points - held) : gain)) / points;
}

// For what fights tell all the time: most of them are out of sight, and nothing is queued.
template <typename Event>
void Show(const Known& known, const Event& event)
{
    if (known.view)
        known.view->QueueEvent(event);
}

template <typename Event, typename Change>
void ChangeMeter(AgentId agent, uint32_t meter, const Event& event, Change change)
{
    if (!AvIsSomebody(agent) || !ED_CHECK(meter < METERS))
        return;
    Known& known = Get(agent);
    change(known.meters[meter]);
    Show(known, event);
}
}

void CharMeter::Tick(float seconds)
{
    if (adjustRate != 0)
        adjusted = Add(adjusted, adjustRate * seconds);
    if (rate != 0)
        value = Add(value, rate * seconds);
}

void CharMeter::SetMaximum(uint32_t points)
{
    if (!points)
    {
        *this = {};
        return;
    }
    if (points == maximum)
        return;
    if (maximum)
    {
        const auto former = static_cast<float>(maximum), now = static_cast<float>(points);
        value = Rescale(value, former, now);
        adjusted = Rescale(adjusted, former, now);
        rate *= former / now;
        adjustRate *= former / now;
    }
    maximum = points;
}

float CharMeter::Adjust(float change)
{
    const float former = std::exchange(adjusted, Add(adjusted, change));
    return adjusted - former;
}

void CCharData::Reset()
{
    const uint8_t kept = pose;
    *this = {};
    pose = kept;
}

void CCharData::SetStateFlags(uint32_t flags)
{
    stateFlags = flags;
    if (flags & CHAR_DEAD)
        for (CharMeter& meter : meters)
            meter.adjusted = meter.adjustRate = 0;
}

void CCharData::SetMaximum(uint32_t index, uint32_t maximum)
{
    CharMeter& meter = meters[index];
    if (stateFlags & CHAR_DEAD)
    {
        meter.maximum = maximum;
        return;
    }
    meter.SetMaximum(maximum);
    if (meter.adjusted != 1 && AvMapIsTown())
        meter.adjusted = 1;     // nobody is hurt there
}

CharMeterDisplay CCharData::Display(uint32_t index) const
{
    const CharMeter& meter = meters[index];
    if (stateFlags & CHAR_DEAD)
        return {.maximum = meter.maximum, .value = 1, .stateFlags = stateFlags};
    return {.fraction = std::clamp(std::min(meter.adjusted, meter.value), 0.0f, 1.0f),
            .maximum = meter.maximum,
            .rate = meter.adjustRate,
            .value = std::max(meter.value, 0.0f),
            .stateFlags = stateFlags};
}

CCharData& AvCharGetRecord(AgentId agent)
{
    return Get(agent);
}

const CCharData* AvCharFindRecord(AgentId agent)
{
    return IdNumber(agent) < s_records.size() ? s_records[IdNumber(agent)].get() : nullptr;
}

void AvCharSetView(AgentId agent, CharView* view)
{
    Get(agent).view = view;
}

void AvCharTickRecords(float seconds)
{
    for (const auto& record : s_records)
        if (record)
            for (CharMeter& meter : record->meters)
                meter.Tick(seconds);
}

void AvCharDataShutdown()
{
    s_records.clear();
}

// --- What the server tells of meters ---

void AvCharHealthChange(AgentId agent, AgentId source, float change, uint32_t cause, uint32_t flags)
{
    if (!AvIsSomebody(agent))
        return;
    Known& known = Get(agent);
    const float applied = flags & WOUND_IS_UNSEEN ? 0 : known.meters[METER_HEALTH].Adjust(change);
    Show(known, EvHealth{source, change, applied, cause, flags});
}

void AvCharMeterChange(AgentId agent, AgentId source, uint32_t meter, float change, uint32_t cause, uint32_t flags)
{
    if (!AvIsSomebody(agent) || !ED_CHECK(meter < METERS))
        return;
    if (flags & CHANGE_IS_UNSEEN && !AvManagerFindCharView(agent))
        return;
    Known& known = Get(agent);
    const float applied = known.meters[meter].Adjust(change);
    Show(known, EvMeterChange{source, meter, change, applied, cause, flags});
}

void AvCharMeter0Change(AgentId agent, uint32_t meter, float change)
{
    if (ED_CHECK(meter == METER_ENERGY))
        ChangeMeter(agent, meter, EvEnergy{change}, [&](CharMeter& record) { record.Adjust(change); });
}

void AvCharSetMeter(AgentId agent, uint32_t meter, float value, float rate)
{
    ChangeMeter(agent, meter, EvMeter{meter, value, rate},
                [&](CharMeter& record)
                {
                    record.value = value;
                    record.rate = rate;
                });
}

void AvCharSetMeterMax(AgentId agent, uint32_t meter, uint32_t maximum)
{
    if (!AvIsSomebody(agent) || !ED_CHECK(meter < METERS))
        return;
    Known& known = Get(agent);
    known.SetMaximum(meter, maximum);
    if (known.view && !known.view->data.meters[meter].maximum)
        known.view->data.meters[meter].maximum = maximum;     // one that knew none shows it at once
    Show(known, EvMeterMax{meter, maximum});
}

void AvCharSetMeterRate(AgentId agent, uint32_t meter, float rate)
{
    ChangeMeter(agent, meter, EvMeterRate{meter, rate}, [&](CharMeter& record) { record.adjustRate = rate; });
}

void AvCharSetMeterField(AgentId agent, uint32_t meter, float value)
{
    if (!AvIsSomebody(agent) || !ED_CHECK(meter < METERS))
        return;
    Known& known = Get(agent);
    known.meters[meter].adjusted = value;
    if (known.view)
        known.view->data.meters[meter].adjusted = value;
}
