// Colours that are built in: those of teams, guild capes, skin and hair, and the short forms that colours travel in.
#pragma once

#include "Base/rtl/Color.h"
#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

#include <array>
#include <span>

// A colour adjustment in five bytes.
using ColorRecord = std::array<uint8_t, 5>;
constexpr ColorRecord COLOR_RECORD_NEUTRAL = {0x80, 0x40, 0x00, 0x40, 0x80};

ColorAdjust ConstColorDecodeRecord(const ColorRecord& record);
ColorBytes ConstColorRecordToRgb(const ColorRecord& record);     // for a swatch; blue, green, red

struct HsvTerms
{
    float hue;     // an angle in radians
    float saturation;
    float value;
};

// Hundredths, of which the last two are signed changes.
HsvTerms ConstColorPercentToHsv(uint8_t hue, uint8_t saturation, uint8_t value);

// --- Teams, from 1. Those that have no colours of their own get the last one's. ---

uint32_t ConstColorGetTeamColor(uint32_t team);     // ARGB
uint32_t ConstColorGetTeamLightColor(uint32_t team);
TextId ConstColorGetTeamName(uint32_t team);
const ColorAdjust& ConstColorGetTeamAdjust(uint32_t team);

// --- Guild capes: 16 colours in 16 shades, in one byte ---

struct CapeColor
{
    uint32_t color;
    uint32_t shade;
    bool operator==(const CapeColor&) const = default;
};
uint8_t ConstColorPackCape(CapeColor cape);
CapeColor ConstColorUnpackCape(uint32_t packed);
ColorAdjust ConstColorGetCapeAdjust(CapeColor cape);
ColorAdjust ConstColorDecodeCape(uint32_t packed);

// --- Skin and hair ---

constexpr uint32_t PALETTE_SETS = 4;     // the three body sets, and one for profession 1 alone
constexpr uint32_t SKIN_COLORS = 161;
constexpr uint32_t HAIR_COLORS = 243;
constexpr uint32_t PALETTE_FLAG_OFFERED = 1;     // at character creation

struct ColorPalette
{
    std::span<const ColorRecord> colors;
    uint32_t firstEntry;     // for the flags
};
ColorPalette ConstColorSkinGetPalette(uint32_t set, uint32_t sex, ProfessionId profession);
ColorPalette ConstColorHairGetPalette(uint32_t set, uint32_t sex, ProfessionId profession);
uint32_t ConstColorSkinGetEntryFlags(uint32_t entry);
uint32_t ConstColorHairGetEntryFlags(uint32_t entry);
