#include "Base/rtl/Color.h"

#include <algorithm>

namespace
{
// Close to a third, two thirds and a sixth. Stored item colours were made with exactly these.
constexpr float THIRD = 0.333333f;
constexpr float TWO_THIRDS = 0.666666f;
constexpr float SIXTH = 1.0f / 6.0f;

float HueToChannel(float p, float q, float t)
{
    if (t < 0)
        t += 1;
    if (t > 1)
        t -= 1;
    float channel = p;
    if (6 * t < 1)
        channel = p + (q - p) * 6 * t;
    else if (2 * t < 1)
        channel = q;
    else if (3 * t < 2)
        channel = p + (q - p) * (TWO_THIRDS - t) * 6;
    return std::clamp(channel, 0.0f, 1.0f);
}
}

ColorRgb ColorHslToRgb(const ColorHsl& color)
{
    const float lightness = color.lightness;
    if (color.saturation == 0)
        return {lightness, lightness, lightness};
    const float q = lightness < 0.5f ? lightness * (1 + color.saturation)
                                     : lightness + color.saturation - lightness * color.saturation;
    const float p = 2 * lightness - q;
    return {HueToChannel(p, q, color.hue + THIRD), HueToChannel(p, q, color.hue),
            HueToChannel(p, q, color.hue - THIRD)};
}

ColorHsl ColorRgbToHsl(const ColorRgb& color)
{
    const float most = std::max({color.red, color.green, color.blue});
    const float least = std::min({color.red, color.green, color.blue});
    const float lightness = (most + least) / 2;
    if (most == least)
        return {0, 0, lightness};

    const float range = most - least;
    const float saturation = lightness < 0.5f ? range / (most + least) : range / (2 - most - least);
    const auto distance = [&](float channel) { return (range / 2 + (most - channel) * SIXTH) / range; };
    float hue = 0;
    if (color.red == most)
        hue = distance(color.blue) - distance(color.green);
    else if (color.green == most)
        hue = THIRD + distance(color.red) - distance(color.blue);
    else
        hue = TWO_THIRDS + distance(color.green) - distance(color.red);
    if (hue < 0)
        hue += 1;
    if (hue > 1)
        hue -= 1;
    return {hue, saturation, lightness};
}

ColorBytes ColorAverageRgb(std::span<const ColorBytes> colors)
{
    ColorBytes average = {255, 255, 255};
    if (colors.empty())
        return average;
    for (size_t channel = 0; channel < average.size(); ++channel)
    {
        size_t missing = 0;
        for (const ColorBytes& color : colors)
            missing += 255u - color[channel];
        average[channel] = static_cast<uint8_t>(255 - missing / colors.size());
    }
    return average;
}
