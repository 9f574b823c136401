// Arithmetic on single channels: between channel widths, between colours and luminance, between two pixels.
//
// Written without tables and branches, so that loops over pixels become vector code. Widening and narrowing give
// back every value; the static checks at the end hold them to their rules.
#pragma once

#include "Base/rtl/Types.h"

// A value of FROM bits in TO bits, by repeating its bits.
template <uint32_t FROM, uint32_t TO>
constexpr uint32_t ImgBltExpandBits(uint32_t value)
{
    static_assert(FROM == 1 || (FROM <= TO && TO <= 2 * FROM));
    if constexpr (FROM == TO)
        return value;
    else if constexpr (FROM == 1)
        return value * ((1u << TO) - 1);
    else
        return value << (TO - FROM) | value >> (2 * FROM - TO);
}

// The nearest value of TO bits to one of FROM bits. All steps fit into 16 bits, so that a vector holds many.
template <uint32_t FROM, uint32_t TO>
constexpr uint16_t ImgBltReduceBits(uint32_t channel)
{
    static_assert(TO <= FROM && FROM <= 8);
    const auto value = static_cast<uint16_t>(channel);
    if constexpr (FROM == TO)
        return value;
    else
        return static_cast<uint16_t>(value - (value >> TO) + (1 << (FROM - TO - 1))) >> (FROM - TO);
}

// An alpha of 8 bits in 4.
constexpr uint32_t ImgBltNibbleOfAlpha(uint32_t alpha)
{
    return (15 * alpha + 128) / 255;
}

// A channel's share under a 4-bit alpha. The shares of an alpha and of its complement add up to the channel.
constexpr uint32_t ImgBltAlphaMul(uint32_t alpha4, uint32_t channel)
{
    return (alpha4 * channel + (alpha4 < 8 ? 8 : 6)) / 15;
}

constexpr uint32_t ImgBltLuminance(uint32_t red, uint32_t green, uint32_t blue)
{
    return (14443 * red + 46649 * green + 4701 * blue) >> 16;
}

constexpr uint32_t ImgArgb(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue)
{
    return alpha << 24 | red << 16 | green << 8 | blue;
}
constexpr uint32_t ImgAlphaOf(uint32_t argb)
{
    return argb >> 24;
}
constexpr uint32_t ImgRedOf(uint32_t argb)
{
    return argb >> 16 & 0xFF;
}
constexpr uint32_t ImgGreenOf(uint32_t argb)
{
    return argb >> 8 & 0xFF;
}
constexpr uint32_t ImgBlueOf(uint32_t argb)
{
    return argb & 0xFF;
}
constexpr uint32_t ImgBltLuminance(uint32_t argb)
{
    return ImgBltLuminance(ImgRedOf(argb), ImgGreenOf(argb), ImgBlueOf(argb));
}

// Lays the source's colour over another's, by the source's alpha in 16 steps; the alpha byte of the result is 0.
constexpr uint32_t ImgBltBlendColor(uint32_t source, uint32_t under)
{
    const uint32_t a = ImgBltNibbleOfAlpha(ImgAlphaOf(source));
    uint32_t color = 0;
    for (uint32_t shift = 0; shift < 24; shift += 8)
        color |= (ImgBltAlphaMul(a, source >> shift & 0xFF) + ImgBltAlphaMul(15 - a, under >> shift & 0xFF)) << shift;
    return color;
}

// The same, with the larger of both alphas.
constexpr uint32_t ImgBltBlendOver(uint32_t source, uint32_t under)
{
    const uint32_t alpha = ImgAlphaOf(source) > ImgAlphaOf(under) ? ImgAlphaOf(source) : ImgAlphaOf(under);
    return alpha << 24 | ImgBltBlendColor(source, under);
}

namespace ImgChannelChecks
{
template <uint32_t FROM, uint32_t TO>
constexpr bool GivesBack()
{
    for (uint32_t value = 0; value < 1u << FROM; ++value)
        if (ImgBltReduceBits<TO, FROM>(ImgBltExpandBits<FROM, TO>(value)) != value)
            return false;
    return true;
}
static_assert(GivesBack<4, 5>() && GivesBack<4, 6>() && GivesBack<4, 8>());
static_assert(GivesBack<5, 6>() && GivesBack<5, 8>() && GivesBack<6, 8>());

template <uint32_t FROM, uint32_t TO>
constexpr bool NarrowsToNearest()
{
    for (uint32_t value = 0; value < 1u << FROM; ++value)
        if (ImgBltReduceBits<FROM, TO>(value) != ((value + 1) * ((1u << TO) - 1) + (1u << (FROM - 1))) >> FROM)
            return false;
    return true;
}
static_assert(NarrowsToNearest<8, 4>() && NarrowsToNearest<8, 5>() && NarrowsToNearest<8, 6>());
static_assert(NarrowsToNearest<6, 4>() && NarrowsToNearest<6, 5>() && NarrowsToNearest<5, 4>());

constexpr bool SharesAddUp()
{
    for (uint32_t alpha = 0; alpha < 16; ++alpha)
        for (uint32_t value = 0; value < 256; ++value)
            if (ImgBltAlphaMul(alpha, value) + ImgBltAlphaMul(15 - alpha, value) != value)
                return false;
    return true;
}
static_assert(SharesAddUp());
static_assert(ImgBltLuminance(0xFFFFFFFF) == 255 && ImgBltLuminance(0x00FF00) == 181);
}
