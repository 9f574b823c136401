#include "Graphics/Image/ImgFlip.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFamily.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

namespace
{
// What is moved about: pixels by their bits, or blocks by their parts.
enum Kind : uint32_t
{
    COLOR_BLOCKS = 0,
    ALPHA4_BLOCKS = 1,     // alpha of 4 bits, then colour
    ALPHA8_BLOCKS = 2,     // interpolated alpha, then colour
    ALPHA_ONLY_BLOCKS = 3
};

uint32_t KindOf(ImgPixelFormat format)
{
    switch (format)
    {
    case IMG_DXT1:
        return COLOR_BLOCKS;
    case IMG_DXT2:
    case IMG_DXT3:
        return ALPHA4_BLOCKS;
    case IMG_DXT4:
    case IMG_DXT5:
    case IMG_DXTL:
        return ALPHA8_BLOCKS;
    case IMG_DXTA:
        return ALPHA_ONLY_BLOCKS;
    default:
        return ImgFmtGetBitsPerPixel(format);
    }
}

struct Flags
{
    bool horizontal;
    bool vertical;
};

// Mirrors the pixels of one block, as far as they lie inside the level.
template <uint32_t KIND>
void MirrorBlock(uint8_t* block, ImgSize level, Flags flags)
{
    const auto mirror = [&](uint64_t fields, uint32_t bits)
    { return ImgDxtMirrorFields(fields, bits, level, flags.horizontal, flags.vertical); };
    if constexpr (KIND != COLOR_BLOCKS)
    {
        ImgDxtAlphaPart part;
        std::memcpy(&part, block, sizeof(part));
        part = KIND == ALPHA4_BLOCKS ? mirror(part, 4) : (part & 0xFFFF) | mirror(part >> 16, 3) << 16;
        std::memcpy(block, &part, sizeof(part));
        block += sizeof(part);
    }
    if constexpr (KIND != ALPHA_ONLY_BLOCKS)
    {
        ImgDxtColorPart part;
        std::memcpy(&part, block, sizeof(part));
        part.indices = static_cast<uint32_t>(mirror(part.indices, 2));
        std::memcpy(block, &part, sizeof(part));
    }
}

// Exchanges each unit with the one at the mirrored place. Sizes count units.
template <size_t BYTES>
void MirrorUnits(uint8_t* level, ImgSize size, Flags flags)
{
    const auto at = [&](size_t x, size_t y) { return level + (y * size.width + x) * BYTES; };
    for (size_t y = 0; y < size.height; ++y)
        for (size_t x = 0; x < size.width; ++x)
        {
            uint8_t* here = at(x, y);
            uint8_t* there = at(flags.horizontal ? size.width - 1 - x : x, flags.vertical ? size.height - 1 - y : y);
            if (here < there)
                std::swap_ranges(here, here + BYTES, there);
        }
}

template <uint32_t KIND, bool HORIZONTAL, bool VERTICAL>
void Flip(uint8_t* level, ImgSize size)
{
    constexpr Flags FLAGS = {HORIZONTAL, VERTICAL};
    if constexpr (KIND >= 8)
        MirrorUnits<KIND / 8>(level, size, FLAGS);
    else
    {
        constexpr size_t BYTES = KIND == ALPHA4_BLOCKS || KIND == ALPHA8_BLOCKS ? 16 : 8;
        const ImgSize blocks = {(size.width + 3) / 4, (size.height + 3) / 4};
        MirrorUnits<BYTES>(level, blocks, FLAGS);
        // A level within one block has pixels outside; elsewhere whole blocks are mirrored.
        const ImgSize inBlock = size.width <= 4 && size.height <= 4 ? size : ImgSize{4, 4};
        for (size_t i = 0; i < size_t{blocks.width} * blocks.height; ++i)
            MirrorBlock<KIND>(level + i * BYTES, inBlock, FLAGS);
    }
}

using Routine = void (*)(uint8_t* level, ImgSize size);

struct Key
{
    uint32_t kind;
    uint32_t horizontal;
    uint32_t vertical;
    uint32_t Hash() const
    {
        return (vertical + horizontal) ^ kind << 2 ^ (kind >= 8 ? static_cast<uint32_t>(std::bit_width(kind) - 1) : 0);
    }
    bool operator==(const Key&) const = default;
};

constinit ImgFamily<Key> s_family;

class ImgFlipper : public ImgFamilyMember<Key>
{
public:
    ImgFlipper(const Key& key, Routine flip) : ImgFamilyMember(s_family, key), flip(flip) {}
    const Routine flip;
};

template <uint32_t KIND>
struct Flippers
{
    const ImgFlipper horizontal{{KIND, 1, 0}, Flip<KIND, true, false>};
    const ImgFlipper vertical{{KIND, 0, 1}, Flip<KIND, false, true>};
    const ImgFlipper both{{KIND, 1, 1}, Flip<KIND, true, true>};
};

const Flippers<8> s_bytes;
const Flippers<16> s_words;
const Flippers<24> s_triples;
const Flippers<32> s_doubles;
const Flippers<COLOR_BLOCKS> s_colorBlocks;
const Flippers<ALPHA4_BLOCKS> s_alpha4Blocks;
const Flippers<ALPHA8_BLOCKS> s_alpha8Blocks;
const Flippers<ALPHA_ONLY_BLOCKS> s_alphaBlocks;

const ImgFlipper* FindFlipper(uint32_t kind, Flags flags)
{
    return static_cast<const ImgFlipper*>(s_family.Find({kind, flags.horizontal, flags.vertical}));
}

// Mirrors a level by way of its pixels.
void FlipPixels(const ImgView& level, Flags flags)
{
    std::vector<uint32_t> pixels(size_t{level.size.width} * level.size.height);
    uint8_t* levels[] = {reinterpret_cast<uint8_t*>(pixels.data())};
    const ImgView argb = {levels, nullptr, IMG_ARGB_8888, level.size, 1};
    ImgBltLevels(argb, level);
    FindFlipper(32, flags)->flip(levels[0], level.size);
    ImgBltLevels(level, argb);
}
}

void ImgFlipLevels(const ImgView& image, bool horizontal, bool vertical)
{
    const Flags flags = {horizontal, vertical};
    if (!horizontal && !vertical)
        return;
    if (!ED_CHECK(image.format < IMG_FORMAT_COUNT && image.format != IMG_DXTN))
        return;
    const ImgFlipper* flipper = FindFlipper(KindOf(image.format), flags);
    if (!ED_CHECK(flipper))
        return;

    const ImgSize block = ImgFmtGetBlockSize(image.format);
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        const ImgSize size = ImgLevelSize(image.size, level);
        const bool isOneBlock = size.width <= block.width && size.height <= block.height;
        const bool endsWithBlock =
            (!horizontal || size.width % block.width == 0) && (!vertical || size.height % block.height == 0);
        if (isOneBlock || endsWithBlock)
            flipper->flip(image.levels[level], size);
        else
            FlipPixels(ImgViewOfLevel(image, level), flags);
    }
}
