#include "Graphics/Image/ImgScale.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgChannel.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace
{
using Float4 = float __attribute__((vector_size(16)));
using Int4 = int32_t __attribute__((vector_size(16)));
using UInt4 = uint32_t __attribute__((vector_size(16)));

constexpr uint32_t TAPS = 4;

// The source rows or columns that a destination row or column is made from, and how much each counts.
struct Taps
{
    uint32_t at[TAPS];
    float weights[TAPS];
};

std::vector<Taps> MakeTaps(uint32_t toSide, uint32_t fromSide, float k)
{
    std::vector<Taps> all(toSide);
    const float step = 1.0f / static_cast<float>(toSide);
    for (uint32_t i = 0; i < toSide; ++i)
    {
        const float place = (static_cast<float>(i) + 0.5f) * static_cast<float>(fromSide) * step - 0.5f;
        const float start = std::floor(place);
        const float t = place - start;
        Taps& taps = all[i];
        taps.weights[0] = k * (2 * t * t - t * t * t - t);
        taps.weights[1] = (2 - k) * t * t * t + (k - 3) * t * t + 1;
        taps.weights[2] = (k - 2) * t * t * t + (3 - 2 * k) * t * t + k * t;
        taps.weights[3] = k * t * t * t - k * t * t;
        for (uint32_t tap = 0; tap < TAPS; ++tap)
        {
            const int64_t at = static_cast<int64_t>(start) - 1 + tap, side = fromSide;
            taps.at[tap] = static_cast<uint32_t>((at % side + side) % side);
        }
    }
    return all;
}

// A pixel's blue, green, red and alpha, or sums of them. With alpha, they are there twice: the second time multiplied
// by it. Without, every pixel is opaque and the second half isn't needed.
template <bool HAS_ALPHA>
struct Sums;

template <>
struct Sums<false>
{
    Float4 plain;

    // Takes the channels where they lie in the word, and brings them down by exact factors.
    static Sums Of(uint32_t argb)
    {
        constexpr UInt4 BLUE = {0xFF, 0, 0, 0}, OTHERS = {0, 0xFF, 0xFF00, 0xFF0000};
        constexpr Float4 FACTORS = {1, 1, 1.0f / 0x100, 1.0f / 0x10000};
        const UInt4 word = UInt4{} + argb;
        const UInt4 channels = (word & BLUE) | (word >> 8 & OTHERS);
        return {__builtin_convertvector(reinterpret_cast<const Int4&>(channels), Float4) * FACTORS};
    }
    void Add(const Sums& other, float weight) { plain += other.plain * weight; }
};

template <>
struct Sums<true>
{
    Float4 plain;
    Float4 weighted;

    static Sums Of(uint32_t argb)
    {
        const Float4 plain = Sums<false>::Of(argb).plain;
        return {plain, plain * plain[3]};
    }
    void Add(const Sums& other, float weight)
    {
        plain += other.plain * weight;
        weighted += other.weighted * weight;
    }
};

// To whole numbers from 0 to 255, halves to the even one.
Int4 RoundToBytes(Float4 value)
{
    constexpr float ROUNDER = 12582912;     // 1.5 * 2^23: the sum has no bits left below 1
    value = value > 0 ? value : Float4{};
    value = value < 255 ? value : Float4{} + 255;
    return __builtin_convertvector((value + ROUNDER) - ROUNDER, Int4);
}

template <bool HAS_ALPHA>
uint32_t Narrow(const Sums<HAS_ALPHA>& sums)
{
    Int4 bytes = RoundToBytes(sums.plain);
    const int32_t alpha = bytes[3];
    if constexpr (HAS_ALPHA)
        if (alpha != 0 && alpha != 255)
            bytes = RoundToBytes(sums.weighted / sums.plain[3]);
    return ImgArgb(static_cast<uint32_t>(alpha), static_cast<uint32_t>(bytes[2]), static_cast<uint32_t>(bytes[1]),
                   static_cast<uint32_t>(bytes[0]));
}

// Each destination row first gathers its four source rows into one row of sums, then takes its pixels from there.
template <bool HAS_ALPHA>
void Scale(uint32_t* to, ImgSize toSize, const uint32_t* from, ImgSize fromSize, float sharpness)
{
    const std::vector<Taps> rows = MakeTaps(toSize.height, fromSize.height, sharpness);
    const std::vector<Taps> columns = MakeTaps(toSize.width, fromSize.width, sharpness);
    std::vector<Sums<HAS_ALPHA>> gathered(fromSize.width);
    for (const Taps& row : rows)
    {
        const uint32_t* source[TAPS];
        for (uint32_t tap = 0; tap < TAPS; ++tap)
            source[tap] = from + size_t{row.at[tap]} * fromSize.width;
        for (uint32_t x = 0; x < fromSize.width; ++x)
        {
            Sums<HAS_ALPHA> sums = {};
            for (uint32_t tap = 0; tap < TAPS; ++tap)
                sums.Add(Sums<HAS_ALPHA>::Of(source[tap][x]), row.weights[tap]);
            gathered[x] = sums;
        }
        for (const Taps& column : columns)
        {
            Sums<HAS_ALPHA> sums = {};
            for (uint32_t tap = 0; tap < TAPS; ++tap)
                sums.Add(gathered[column.at[tap]], column.weights[tap]);
            *to++ = Narrow(sums);
        }
    }
}
}

void ImgScaleArgb(uint32_t* to, ImgSize toSize, const uint32_t* from, ImgSize fromSize, float sharpness)
{
    if (!ED_CHECK(toSize.width && toSize.height && fromSize.width && fromSize.height))
        return;
    const uint32_t* end = from + size_t{fromSize.width} * fromSize.height;
    const uint32_t common = std::accumulate(from, end, ~0u, [](uint32_t a, uint32_t b) { return a & b; });
    if (ImgAlphaOf(common) == 255)
        Scale<false>(to, toSize, from, fromSize, sharpness);
    else
        Scale<true>(to, toSize, from, fromSize, sharpness);
}
