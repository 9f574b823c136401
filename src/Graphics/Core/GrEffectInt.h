// What clouds, lightning and streaks have in common: their vertices, their random numbers, and tables by age.
#pragma once

#include "Base/rtl/Random.h"
#include "Graphics/Core/GrEffect.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrMat.h"

#include <algorithm>
#include <utility>

constexpr GrFvf GR_EFFECT_FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;

struct GrEffectVertex
{
    Vec3 position;
    uint32_t color;
    Vec2 uv;
};
static_assert(sizeof(GrEffectVertex) == GrFvfGetSize(GR_EFFECT_FORMAT));

constexpr uint32_t GR_EFFECT_MOST_VERTICES = 0x10000;     // that 16-bit indices can name

// What one effect has of the vertices that there may be for all together. Models may have hundreds of effects, and stand
// everywhere; what finds no room isn't seen.
class GrEffectShare
{
public:
    GrEffectShare() = default;
    GrEffectShare(const GrEffectShare&) = delete;
    GrEffectShare& operator=(const GrEffectShare&) = delete;
    ~GrEffectShare() { Set(0); }

    void Set(uint32_t vertices) { s_taken += vertices - std::exchange(m_vertices, vertices); }
    static uint32_t Left() { return MOST - std::min(s_taken, MOST); }

private:
    static constexpr uint32_t MOST = 4 * GR_EFFECT_MOST_VERTICES;     // fights have a hundredth
    inline static uint32_t s_taken = 0;
    uint32_t m_vertices = 0;
};

// Returns the memory of an outbreak once most of it is over: thousands of effects may have theirs in turn.
template <typename T>
void GrEffectGiveBack(Array<T>& array)
{
    constexpr size_t LITTLE = 8192 / sizeof(T);
    if (array.Capacity() > LITTLE && array.Capacity() / 4 > array.Count())
        array.Realloc(2 * array.Count());
}

// Whether the buffers of a device fit.
bool GrEffectAccepts(const DdiDynamicOutput& output, const CIGrDynamicGeoset& geoset);

// Descriptions may come from files: a range or a bone that is none is refused, with a line in the log.
bool GrEffectIsRange(const GrRange& range);
bool GrEffectIsBone(uint32_t bone);
bool GrEffectRefuse(const char* reason);     // false

// --- Random numbers, all from the one sequence of the effects ---

float GrEffectRandom(float from, float to);
float GrEffectRandom(const GrRange& range);

// Vectors as long as the range says. From 0 on, they are spread evenly over the whole ball.
inline RandomVecRange GrEffectVectors(const GrRange& range)
{
    return {range.min, range.max - range.min};
}

inline bool GrEffectIsZero(const GrRange& range)
{
    return range.min == 0 && range.max == 0;
}

// --- Tables ---

// Entry i holds for the age i / rate. A rate of 0 is that of a table with one entry.
void GrEffectFillTable(Array<uint32_t>& table, std::span<const GrColorKey> keys, size_t count, float rate);
void GrEffectFillTable(Array<float>& table, std::span<const GrSizeKey> keys, size_t count, float rate);

// How many entries a life needs at so many a second, and at most.
size_t GrEffectTableCount(float life, size_t most);
