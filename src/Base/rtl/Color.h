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

// How pictures are recoloured: brightness and contrast first, then the rest. What it starts with changes nothing.
struct ColorAdjust
{
    float brightness = 0;
    float contrast = 1;
    float hue = 0;     // an angle in radians
    float saturation = 1;
    float value = 1;
    bool operator==(const ColorAdjust&) const = default;
};

struct ColorHsl
{
    float hue;
    float saturation;
    float lightness;
};

ColorRgb ColorHslToRgb(const ColorHsl& color);
ColorHsl ColorRgbToHsl(const ColorRgb& color);

// The channels of 0xAARRGGBB: red, green, blue, alpha.
constexpr std::array<float, 4> ColorFromArgb(uint32_t argb)
{
    const auto channel = [argb](int shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// The average of colours of three bytes, each channel rounded up. White for none.
using ColorBytes = std::array<uint8_t, 3>;
ColorBytes ColorAverageRgb(std::span<const ColorBytes> colors);

// The colour of four bytes that all have this value.
constexpr uint32_t Color4Fill(uint8_t value)
{
    return value * 0x01010101u;
}
