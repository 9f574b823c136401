#include "Engine/Terrain/TrnTex.h"

namespace
{
constexpr uint32_t TEXELS = 16;

// The texels of a block, channel by channel in the units of RGB 565: so all of them are reckoned at once.
struct Texels
{
    alignas(32) std::array<uint16_t, TEXELS> blue, green, red;
};

struct Palette
{
    std::array<uint16_t, 4> blue, green, red;
};

std::array<uint16_t, 4> Spread(uint32_t first, uint32_t second)
{
    return {static_cast<uint16_t>(first), static_cast<uint16_t>(second),
            static_cast<uint16_t>((2 * first + second + 1) / 3), static_cast<uint16_t>((first + 2 * second + 1) / 3)};
}

void Decode(uint64_t block, Texels& texels)
{
    const auto first = static_cast<uint32_t>(block & 0xFFFF), second = static_cast<uint32_t>(block >> 16 & 0xFFFF);
    const Palette palette = {Spread(first & 0x1F, second & 0x1F), Spread(first >> 5 & 0x3F, second >> 5 & 0x3F),
                             Spread(first >> 11, second >> 11)};
    for (uint32_t i = 0; i < TEXELS; ++i)
    {
        const uint32_t index = block >> (32 + 2 * i) & 3;
        texels.blue[i] = palette.blue[index];
        texels.green[i] = palette.green[index];
        texels.red[i] = palette.red[index];
    }
}

void BlendChannel(std::array<uint16_t, TEXELS>& below, const std::array<uint16_t, TEXELS>& above,
                  const std::array<uint16_t, TEXELS>& weights)
{
    // At most 255 * 63, which fits 16 bits; the product with 258 needs more.
    for (uint32_t i = 0; i < TEXELS; ++i)
        below[i] = static_cast<uint16_t>(
            static_cast<uint32_t>(weights[i] * above[i] + (255 - weights[i]) * below[i]) * 258 >> 16);
}

void Blend(Texels& below, const TrnBlock& layer)
{
    Texels above;
    Decode(layer.color, above);
    alignas(32) std::array<uint16_t, TEXELS> weights;
    for (uint32_t i = 0; i < TEXELS; ++i)
        weights[i] = static_cast<uint16_t>((layer.coverage >> 4 * i & 15) * 17);
    BlendChannel(below.blue, above.blue, weights);
    BlendChannel(below.green, above.green, weights);
    BlendChannel(below.red, above.red, weights);
}

// --- Coding: the darkest and the brightest texel are the block's colours, and all others lie on the line between ---

constexpr uint32_t MOST_KEY = 439;

struct Steps
{
    std::array<uint32_t, MOST_KEY + 1> factors{}, halves{};     // by the range of keys
    constexpr Steps()
    {
        for (uint32_t range = 0; range <= MOST_KEY; ++range)
        {
            factors[range] = range ? std::min(65535u, 196608 / range) : 1;
            halves[range] = 32768 / factors[range];
        }
    }
};
constexpr Steps STEPS;

uint64_t Encode(const Texels& texels)
{
    // With the texel's number in the low bits, counted down the columns, no two are equal.
    alignas(32) std::array<uint16_t, TEXELS> keys;
    for (uint32_t i = 0; i < TEXELS; ++i)
        keys[i] = static_cast<uint16_t>((texels.blue[i] + 5 * texels.green[i] + 3 * texels.red[i]) << 4 |
                                        (i % 4 << 2 | i / 4));
    uint32_t least = keys[0], most = keys[0];
    for (uint32_t i = 1; i < TEXELS; ++i)
    {
        least = std::min<uint32_t>(least, keys[i]);
        most = std::max<uint32_t>(most, keys[i]);
    }
    const auto colorOf = [&](uint32_t key)
    {
        const uint32_t i = (key & 3) << 2 | (key >> 2 & 3);
        return uint32_t{texels.blue[i]} | uint32_t{texels.green[i]} << 5 | uint32_t{texels.red[i]} << 11;
    };
    const uint32_t dark = colorOf(least), bright = colorOf(most);
    const uint32_t first = least >> 4, range = (most >> 4) - first;
    const uint32_t factor = STEPS.factors[range], half = STEPS.halves[range];

    const bool isBrightFirst = bright > dark;
    // Levels 0 to 3 from dark to bright, as the palette numbers them.
    const uint32_t codes = isBrightFirst ? 0x2D : 0x78;     // 1 3 2 0, or 0 2 3 1
    uint64_t indices = 0;
    for (uint32_t i = 0; i < TEXELS; ++i)
    {
        const uint32_t level = std::min(3u, ((keys[i] >> 4) - first + half) * factor >> 16);
        indices |= uint64_t{codes >> 2 * level & 3} << 2 * i;
    }
    return indices << 32 | uint64_t{isBrightFirst ? dark : bright} << 16 | (isBrightFirst ? bright : dark);
}
}

uint64_t TrnBlendBlocks(const TrnBlock& base, const TrnBlock& first, const TrnBlock& second)
{
    if (second.coverage == TRN_COVERS_ALL)
        return second.color;
    const uint64_t below = first.coverage == TRN_COVERS_ALL ? first.color : base.color;
    const bool blendsFirst = first.coverage && first.coverage != TRN_COVERS_ALL;
    if (!blendsFirst && !second.coverage)
        return below;
    Texels texels;
    Decode(below, texels);
    if (blendsFirst)
        Blend(texels, first);
    if (second.coverage)
        Blend(texels, second);
    return Encode(texels);
}

uint64_t TrnReduceBlocks(const std::array<uint64_t, 4>& blocks)
{
    Texels texels;
    for (uint32_t quarter = 0; quarter < 4; ++quarter)
    {
        Texels from;
        Decode(blocks[quarter], from);
        const auto reduce = [&](const std::array<uint16_t, TEXELS>& source, std::array<uint16_t, TEXELS>& to)
        {
            for (uint32_t i = 0; i < 4; ++i)
            {
                const uint32_t at = i / 2 * 8 + i % 2 * 2;
                to[(quarter / 2 * 2 + i / 2) * 4 + quarter % 2 * 2 + i % 2] =
                    static_cast<uint16_t>((source[at] + source[at + 1] + source[at + 4] + source[at + 5]) / 4);
            }
        };
        reduce(from.blue, texels.blue);
        reduce(from.green, texels.green);
        reduce(from.red, texels.red);
    }
    return Encode(texels);
}
