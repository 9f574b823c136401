// Colours as people mix them: hue, saturation and lightness, and averages. Channels go from 0 to 1.
#pragma once

#include "Base/rtl/Types.h"

#include <array>
#include <span>

struct ColorRgb
{
    float red;
    float green;
    float blue;
};

struct ColorHsl
{
    float hue;
    float saturation;
    float lightness;
};

ColorRgb ColorHslToRgb(const ColorHsl& color);
ColorHsl ColorRgbToHsl(const ColorRgb& color);

// The average of colours of three bytes, each channel rounded up. White for none.
using ColorBytes = std::array<uint8_t, 3>;
ColorBytes ColorAverageRgb(std::span<const ColorBytes> colors);

// The colour of four bytes that all have this value.
constexpr uint32_t Color4Fill(uint8_t value)
{
    return value * 0x01010101u;
}
