#include "Base/rtl/Log.h"
#include "Graphics/Core/GrEffectInt.h"

namespace
{
constexpr float TO_UNIT = 1.0f / RANDOM_EFFECT_MAX;
constexpr float TABLE_RATE = 60;     // entries a second

uint32_t Mix(uint32_t from, uint32_t to, float place)
{
    uint32_t mixed = 0;
    for (uint32_t shift = 0; shift < 32; shift += 8)
    {
        const auto a = static_cast<float>(from >> shift & 0xFF), b = static_cast<float>(to >> shift & 0xFF);
        mixed |= static_cast<uint32_t>(a + (b - a) * place) << shift;
    }
    return mixed;
}
float Mix(float from, float to, float place)
{
    return from + (to - from) * place;
}

template <typename Value>
Value ValueAt(std::span<const GrKey<Value>> keys, float time)
{
    const auto next = std::find_if(keys.begin(), keys.end(), [time](const auto& key) { return key.time > time; });
    if (next == keys.begin())
        return keys.front().value;
    if (next == keys.end())
        return keys.back().value;
    const GrKey<Value>& last = *(next - 1);
    return Mix(last.value, next->value, (time - last.time) / (next->time - last.time));
}

template <typename Value>
void FillTable(Array<Value>& table, std::span<const GrKey<Value>> keys, size_t count, float rate)
{
    table.Clear();
    for (size_t i = 0; i < count; ++i)
        table.Append(ValueAt(keys, rate > 0 ? static_cast<float>(i) / rate : 0));
}
}

bool GrEffectAccepts(const DdiDynamicOutput& output, const CIGrDynamicGeoset& geoset)
{
    return ED_CHECK(output.format == GR_EFFECT_FORMAT) && ED_CHECK(output.vertexCount == geoset.GetVertexCount()) &&
           ED_CHECK(output.indexCount == geoset.GetIndexCount());
}

bool GrEffectIsRange(const GrRange& range)
{
    return range.min <= range.max || GrEffectRefuse("a range ends before it begins");
}

bool GrEffectIsBone(uint32_t bone)
{
    return bone < GR_MOST_BONES || GrEffectRefuse("it names an impossible bone");
}

bool GrEffectRefuse(const char* reason)
{
    LogPrint(LOG_FAILURE, "Effect refused: %s.\n", reason);
    return false;
}

float GrEffectRandom(float from, float to)
{
    return from == to ? from : from + static_cast<float>(RandomEffectNext()) * (to - from) * TO_UNIT;
}

float GrEffectRandom(const GrRange& range)
{
    return GrEffectRandom(range.min, range.max);
}

void GrEffectFillTable(Array<uint32_t>& table, std::span<const GrColorKey> keys, size_t count, float rate)
{
    FillTable(table, keys, count, rate);
}

void GrEffectFillTable(Array<float>& table, std::span<const GrSizeKey> keys, size_t count, float rate)
{
    FillTable(table, keys, count, rate);
}

size_t GrEffectTableCount(float life, size_t most)
{
    const float entries = std::max(life, 0.0f) * TABLE_RATE;
    return entries < static_cast<float>(most) ? static_cast<size_t>(entries) + 1 : most;
}
