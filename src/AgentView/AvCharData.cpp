#include "AgentView/AvCharInt.h"

#include <algorithm>

namespace
{
std::vector<std::unique_ptr<CCharData>> s_records;     // by agent

// At most 1. What is below 0 already isn't pushed lower, and the rest stops there.
float Add(float value, float change)
{
    return std::clamp(value + change, std::min(value, 0.0f), 1.0f);
}

// The fraction that is left when a meter gets room for more or fewer points: they are gained and lost, too.
float Rescale(float fraction, float former, float points)
{
    const float held = former * fraction, gain = points - former;
    return (held + (gain > 0 ? std::min(gain, points - held) : gain)) / points;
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
    const size_t id = IdNumber(agent);
    if (s_records.size() <= id)
        s_records.resize(id + 1);
    if (!s_records[id])
        s_records[id] = std::make_unique<CCharData>();
    return *s_records[id];
}

const CCharData* AvCharFindRecord(AgentId agent)
{
    return IdNumber(agent) < s_records.size() ? s_records[IdNumber(agent)].get() : nullptr;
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
