#include "Text/Const/ConstColor.h"

#include "Base/rtl/Math.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstTable.h"

#include <numbers>

namespace
{
constexpr uint32_t CAPE_COLORS = 16;
constexpr uint32_t CAPE_SHADES = 16;
constexpr float PI = std::numbers::pi_v<float>;

struct ConstTeam
{
    uint32_t color;
    uint32_t lightColor;
    TextId name;
    ColorAdjust adjust;
};

// The brightness goes from the darkest shade to the lightest.
struct ConstCape
{
    float low;
    float high;
    float contrast;
    float hue;
    float saturation;
    float value;
};

struct PaletteEntry
{
    ColorRecord male;
    ColorRecord female;
    uint32_t flags;
};

// How many colours each profession has in a set. They follow each other in the palette.
struct PaletteRuns
{
    uint32_t counts[PROFESSION_COUNT];
};
#include "Tables/Cape.inc"
#include "Tables/HairColor.inc"
#include "Tables/HairRuns.inc"
#include "Tables/SkinColor.inc"
#include "Tables/SkinRuns.inc"
#include "Tables/Team.inc"
static_assert(std::size(CAPE) == CAPE_COLORS);
static_assert(std::size(SKIN_RUNS) == PALETTE_SETS && std::size(HAIR_RUNS) == PALETTE_SETS);

template <size_t ENTRIES>
struct Palette
{
    std::array<ColorRecord, ENTRIES> colors[SEXES];
    std::array<uint32_t, PALETTE_SETS * PROFESSION_COUNT + 1> starts;

    constexpr Palette(const PaletteEntry (&entries)[ENTRIES], const PaletteRuns (&runs)[PALETTE_SETS])
        : colors(), starts()
    {
        for (size_t i = 0; i < ENTRIES; ++i)
        {
            colors[0][i] = entries[i].male;
            colors[1][i] = entries[i].female;
        }
        for (size_t i = 0; i < PALETTE_SETS * PROFESSION_COUNT; ++i)
            starts[i + 1] = starts[i] + runs[i / PROFESSION_COUNT].counts[i % PROFESSION_COUNT];
    }

    ColorPalette Get(uint32_t set, uint32_t sex, ProfessionId profession) const
    {
        if (!ConstHasRow(set, PALETTE_SETS) || !ConstHasRow(sex, SEXES) ||
            !ConstHasRow(IdNumber(profession), PROFESSION_COUNT))
            return {};
        const uint32_t run = set * PROFESSION_COUNT + IdNumber(profession);
        return {std::span(colors[sex]).subspan(starts[run], starts[run + 1] - starts[run]), starts[run]};
    }
};
constexpr Palette SKIN(SKIN_COLOR, SKIN_RUNS);
constexpr Palette HAIR(HAIR_COLOR, HAIR_RUNS);
static_assert(SKIN.starts.back() == SKIN_COLORS && HAIR.starts.back() == HAIR_COLORS, "the runs fill the palettes");

const ConstTeam& Team(uint32_t team)
{
    constexpr uint32_t LAST = std::size(TEAM) - 1;
    return TEAM[ED_CHECK(team) ? std::min(team, LAST) : LAST];
}

uint8_t ToByte(float part)
{
    return static_cast<uint8_t>(std::clamp(MathRoundToInt(part * 255), 0, 255));
}
}

ColorAdjust ConstColorDecodeRecord(const ColorRecord& record)
{
    return {
        static_cast<float>(record[0] - 128) * 0.003921569f,   static_cast<float>(record[1] * 4) * 0.00390625f,
        static_cast<float>(record[2] * 2) * PI * 0.00390625f, static_cast<float>(record[3] * 4) * 0.00390625f,
        static_cast<float>(record[4] * 2) * 0.00390625f,
    };
}

ColorBytes ConstColorRecordToRgb(const ColorRecord& record)
{
    const ColorRgb color = ColorHslToRgb({
        record[2] * 0.003921569f,
        std::min(record[3] * 0.015625f, 1.0f),
        record[4] * 0.0019607844f + 0.25f,
    });
    return {ToByte(color.blue), ToByte(color.green), ToByte(color.red)};
}

HsvTerms ConstColorPercentToHsv(uint8_t hue, uint8_t saturation, uint8_t value)
{
    const auto turn = static_cast<int8_t>(static_cast<int8_t>(hue) < 0 ? hue + 100 : hue);
    return {
        turn * 0.06283186f,
        static_cast<int8_t>(saturation) * 0.01f + 1,
        static_cast<int8_t>(value) * 0.01f + 1,
    };
}

uint32_t ConstColorGetTeamColor(uint32_t team)
{
    return Team(team).color;
}

uint32_t ConstColorGetTeamLightColor(uint32_t team)
{
    return Team(team).lightColor;
}

TextId ConstColorGetTeamName(uint32_t team)
{
    return Team(team).name;
}

const ColorAdjust& ConstColorGetTeamAdjust(uint32_t team)
{
    return Team(team).adjust;
}

uint8_t ConstColorPackCape(CapeColor cape)
{
    if (!ConstHasRow(cape.color, CAPE_COLORS) || !ConstHasRow(cape.shade, CAPE_SHADES))
        return 0;
    return static_cast<uint8_t>(cape.color << 4 | cape.shade);
}

CapeColor ConstColorUnpackCape(uint32_t packed)
{
    if (!ConstHasRow(packed, CAPE_COLORS * CAPE_SHADES))
        return {};
    return {packed >> 4, packed & 15};
}

ColorAdjust ConstColorGetCapeAdjust(CapeColor cape)
{
    if (!ConstHasRow(cape.shade, CAPE_SHADES))
        cape.shade = 0;
    const ConstCape& row = ConstRow(CAPE, cape.color);
    const float brightness = row.low + (row.high - row.low) * (static_cast<float>(cape.shade) * 0.06666667f);
    return {brightness, row.contrast, row.hue, row.saturation, row.value};
}

ColorAdjust ConstColorDecodeCape(uint32_t packed)
{
    return ConstColorGetCapeAdjust(ConstColorUnpackCape(packed));
}

ColorPalette ConstColorSkinGetPalette(uint32_t set, uint32_t sex, ProfessionId profession)
{
    return SKIN.Get(set, sex, profession);
}

ColorPalette ConstColorHairGetPalette(uint32_t set, uint32_t sex, ProfessionId profession)
{
    return HAIR.Get(set, sex, profession);
}

uint32_t ConstColorSkinGetEntryFlags(uint32_t entry)
{
    return ConstRow(SKIN_COLOR, entry).flags;
}

uint32_t ConstColorHairGetEntryFlags(uint32_t entry)
{
    return ConstRow(HAIR_COLOR, entry).flags;
}
