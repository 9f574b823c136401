#include "Graphics/Image/Font/FntConv.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Graphics/Image/ImgCalc.h"
#include "Graphics/Image/ImgFamily.h"

#include <algorithm>

namespace
{
constexpr uint32_t EFFECT_BITS = 0x7D;

struct Key
{
    uint32_t bytes;
    uint32_t effects;
    uint32_t Hash() const { return bytes ^ effects << 2; }
    bool operator==(const Key&) const = default;
};

struct Area
{
    uint8_t* to;
    size_t toPitch;     // in pixels
    const uint8_t* from;
    ImgSize size;
    const uint32_t* table;
};
using Routine = void (*)(const Area& area);

constinit ImgFamily<Key> s_family;

class FntConverter : public ImgFamilyMember<Key>
{
public:
    FntConverter(uint32_t bytes, uint32_t effects, Routine convert)
        : ImgFamilyMember(s_family, {bytes, effects}), convert(convert)
    {
    }
    const Routine convert;
};

// One band, seen from one of its pixels.
struct Pixel
{
    const uint8_t* at;
    uint32_t x, y;
    ImgSize size;

    uint32_t Coverage() const { return *at; }

    // The sum of all pixels up to a distance in both directions.
    uint32_t SumAround(uint32_t distance) const
    {
        const uint8_t* band = at - y * size_t{size.width} - x;
        uint32_t sum = 0;
        for (uint32_t row = y - std::min(y, distance); row <= std::min(y + distance, size.height - 1); ++row)
            for (uint32_t column = x - std::min(x, distance); column <= std::min(x + distance, size.width - 1);
                 ++column)
                sum += band[row * size_t{size.width} + column];
        return sum;
    }
};

// The place in a colour table for a glyph's pixel over a backdrop of some strength.
uint32_t OverBackdrop(uint32_t strength, uint32_t coverage)
{
    return 256 * (strength / 16 + 1) + coverage;
}

uint32_t Plain(const Pixel& pixel)
{
    return pixel.Coverage();
}

uint32_t Inverted(const Pixel& pixel)
{
    return 255 - pixel.Coverage();
}

uint32_t Wide(const Pixel& pixel)
{
    return pixel.x ? std::max<uint32_t>(pixel.Coverage(), pixel.at[-1]) : pixel.Coverage();
}

uint32_t Outline(const Pixel& pixel)
{
    return OverBackdrop(std::min(pixel.SumAround(1) / 2, 255u), pixel.Coverage());
}

uint32_t Shadow(const Pixel& pixel)
{
    const bool hasCaster = pixel.x && pixel.y;
    return OverBackdrop(hasCaster ? *(pixel.at - pixel.size.width - 1) : 0, pixel.Coverage());
}

uint32_t ShadowAbove(const Pixel& pixel)
{
    const bool hasCaster = pixel.x + 1 < pixel.size.width && pixel.y + 1 < pixel.size.height;
    return OverBackdrop(hasCaster ? *(pixel.at + pixel.size.width + 1) : 0, pixel.Coverage());
}

uint32_t Glow(const Pixel& pixel)
{
    return OverBackdrop(std::min(pixel.SumAround(2) / 12, 255u), pixel.Coverage());
}

// Writes each pixel from the place in the table that the effect chooses.
template <typename Word, uint32_t (*EFFECT)(const Pixel&)>
void Convert(const Area& area)
{
    const uint8_t* from = area.from;
    for (uint32_t y = 0; y < area.size.height; ++y)
    {
        Word* to = reinterpret_cast<Word*>(area.to) + y * area.toPitch;
        for (uint32_t x = 0; x < area.size.width; ++x, ++from)
            to[x] = static_cast<Word>(area.table[EFFECT({from, x, y, area.size})]);
    }
}

const FntConverter s_converters[] = {
    {1, 0, Convert<uint8_t, Plain>},
    {2, 0, Convert<uint16_t, Plain>},
    {4, 0, Convert<uint32_t, Plain>},
    {2, FNT_EFFECT_WIDE, Convert<uint16_t, Wide>},
    {1, FNT_EFFECT_INVERTED, Convert<uint8_t, Inverted>},
    {2, FNT_EFFECT_INVERTED, Convert<uint16_t, Inverted>},
    {4, FNT_EFFECT_INVERTED, Convert<uint32_t, Inverted>},
    {2, FNT_EFFECT_OUTLINE, Convert<uint16_t, Outline>},
    {1, FNT_EFFECT_SHADOW, Convert<uint8_t, Shadow>},
    {2, FNT_EFFECT_SHADOW, Convert<uint16_t, Shadow>},
    {4, FNT_EFFECT_SHADOW, Convert<uint32_t, Shadow>},
    {2, FNT_EFFECT_SHADOW_ABOVE, Convert<uint16_t, ShadowAbove>},
    {2, FNT_EFFECT_GLOW, Convert<uint16_t, Glow>},
};

const FntConverter* FindConverter(uint32_t bytes, uint32_t effects)
{
    return static_cast<const FntConverter*>(s_family.Find({bytes, effects}));
}
}

void FontConvert(const FontConvertTarget& to, const uint8_t* const* coverages, ImgSize size, uint32_t levelCount,
                 uint32_t effects, const uint32_t* colorTable)
{
    effects &= EFFECT_BITS;
    const FntConverter* converter = FindConverter(to.bytesPerPixel, effects);
    if (!converter)
    {
        LogPrintW(LOG_FAILURE, u"FontConvert(): No converter available for effects 0x%x", effects);
        converter = FindConverter(to.bytesPerPixel, 0);
    }
    if (!ED_CHECK(converter) || !ED_CHECK(to.width >= size.width + to.at.x))
        return;

    for (uint32_t level = 0; level < levelCount; ++level)
    {
        const ImgSize part = ImgLevelSize(size, level);
        const size_t pitch = ImgLevelSize({to.width, 1}, level).width;
        const size_t start = (to.at.y >> level) * pitch + (to.at.x >> level);
        if (!ED_CHECK(to.levels[level] && coverages[level]))
            return;
        converter->convert({to.levels[level] + start * to.bytesPerPixel, pitch, coverages[level], part, colorTable});
    }
}
