#include "Text/Const/ConstItemColor.h"

#include "Base/rtl/Math.h"
#include "Text/Const/ConstTable.h"

#include <numbers>

namespace
{
struct ConstDye
{
    ColorRecord color;
};
#include "Tables/Dye.inc"
static_assert(std::size(DYE) == DYE_SETS * DYE_COUNT);

constexpr uint32_t DYE_SET_UNKNOWN = 1;     // for items of a set that there isn't
constexpr uint32_t MOST_DYES = 4;
constexpr uint32_t SINGLE_DYE_END = 16;
constexpr uint32_t STARTERS[STARTER_DYES] = {9, 2, 3, 4, 5, 6, 7, 8};

// Part of a packed colour: the lowest number stands for min, the highest for max.
struct Field
{
    uint32_t shift;
    uint32_t mask;
    float min;
    float step;

    constexpr Field(uint32_t bits, uint32_t lowestBit, float from, float to)
        : shift(lowestBit), mask((1u << bits) - 1), min(from), step(1 / (static_cast<float>(mask) / (to - from)))
    {
    }
    float Of(uint32_t word) const { return static_cast<float>(word >> shift & mask) * step + min; }
};
constexpr Field BRIGHTNESS(2, 14, -0.25f, 0);
constexpr Field CONTRAST(2, 12, 0.5f, 1.25f);
constexpr Field HUE(5, 7, 0, 2 * std::numbers::pi_v<float>);
constexpr Field SATURATION(5, 2, 0, 2.214f);
constexpr Field VALUE(2, 0, 1.0f, 1.3f);

uint8_t ToByte(float value)
{
    return static_cast<uint8_t>(std::clamp(MathRoundToInt(value), 0, 255));
}

// The dyes of a word, lowest nibble first. Words come from servers: what is no dye, or one too many, is skipped.
struct DyeList
{
    std::array<const ColorRecord*, MOST_DYES> dyes;
    uint32_t count = 0;

    DyeList(uint32_t word, uint32_t dyeSet)
    {
        for (; word; word >>= 4)
        {
            const uint32_t dye = word & 15;
            if (dye && dye < DYE_COUNT && count < MOST_DYES)
                dyes[count++] = &ConstItemGetDyeRecord(dye, dyeSet);
        }
    }
};

ColorRecord Mix(const DyeList& list)
{
    // Mixed dyes come out with a little more contrast and saturation.
    constexpr uint32_t MORE_CONTRAST = 10;
    constexpr float MORE_SATURATION = 0.1f;

    std::array<ColorBytes, MOST_DYES> swatches;
    uint32_t brightness = 0;
    uint32_t contrast = 0;
    for (uint32_t i = 0; i < list.count; ++i)
    {
        swatches[i] = ConstColorRecordToRgb(*list.dyes[i]);
        brightness += (*list.dyes[i])[0];
        contrast += (*list.dyes[i])[1];
    }
    const ColorBytes average = ColorAverageRgb(std::span(swatches).first(list.count));
    const ColorHsl hsl =
        ColorRgbToHsl({average[2] * 0.003921569f, average[1] * 0.003921569f, average[0] * 0.003921569f});
    return {
        static_cast<uint8_t>(brightness / list.count),
        static_cast<uint8_t>(MORE_CONTRAST + contrast / list.count),
        ToByte(hsl.hue * 255),
        ToByte((hsl.saturation + MORE_SATURATION) * 63.75f),
        ToByte(hsl.lightness * 255),
    };
}
}

ColorAdjust ConstItemColorDecodeAny(uint32_t word, uint32_t itemFlags, uint32_t dyeSet)
{
    return itemFlags & ITEM_DYED ? ConstItemColorDecode(word, dyeSet) : ConstItemColorUnpackWord(word);
}

bool ConstItemColorIsNeutral(uint32_t word, uint32_t itemFlags)
{
    return word == (itemFlags & ITEM_DYED ? 0 : ITEM_COLOR_NEUTRAL);
}

ColorAdjust ConstItemColorDecode(uint32_t word, uint32_t dyeSet)
{
    if (!ED_CHECK(word))
        return {};
    if (dyeSet >= DYE_SETS)
        dyeSet = DYE_SET_UNKNOWN;
    const DyeList list(word, dyeSet);
    if (!list.count)
        return {};
    return ConstColorDecodeRecord(word < SINGLE_DYE_END ? *list.dyes[0] : Mix(list));
}

ColorAdjust ConstItemColorUnpackWord(uint32_t word)
{
    return {BRIGHTNESS.Of(word), CONTRAST.Of(word), HUE.Of(word), SATURATION.Of(word), VALUE.Of(word)};
}

uint32_t ConstItemColorGetStarterDye(uint32_t index)
{
    return index < STARTER_DYES ? STARTERS[index] : 0;
}

const ColorRecord& ConstItemGetDyeRecord(uint32_t dye, uint32_t dyeSet)
{
    if (!ConstHasRow(dye, DYE_COUNT) || !ConstHasRow(dyeSet, DYE_SETS))
        return COLOR_RECORD_NEUTRAL;
    return DYE[dyeSet * DYE_COUNT + dye].color;
}
