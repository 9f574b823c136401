// The pixel formats without blocks, as types that templates over formats are made from.
//
// Each knows its bytes, reads and writes a pixel's raw value, widens a raw value into ARGB 8888 and packs one back.
#pragma once

#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgFmt.h"

#include <algorithm>
#include <bit>
#include <cstring>

// The palettes of a conversion; only P 8 looks at them.
struct ImgPalettes
{
    const uint32_t* colors = nullptr;      // 256 ARGB 8888 words
    const uint8_t* indexMap = nullptr;     // see ImgPal.h
};

// The channels of an ARGB 8888 pixel in words of 16 bits: code on them makes vectors of twice as many pixels.
struct ImgNarrowChannels
{
    explicit constexpr ImgNarrowChannels(uint32_t argb)
        : ImgNarrowChannels(static_cast<uint16_t>(argb >> 16), static_cast<uint16_t>(argb))
    {
    }
    constexpr ImgNarrowChannels(uint16_t high, uint16_t low)
        : alpha(high >> 8), red(high & 0xFF), green(low >> 8), blue(low & 0xFF)
    {
    }
    uint16_t alpha, red, green, blue;
};

template <typename Word>
struct ImgWordPixel
{
    static constexpr size_t BYTES = sizeof(Word);

    constexpr ImgWordPixel() = default;
    explicit constexpr ImgWordPixel(const ImgPalettes&) {}

    static uint32_t Load(const uint8_t* pixel)
    {
        Word word;
        std::memcpy(&word, pixel, BYTES);
        return word;
    }
    static void Store(uint8_t* pixel, uint32_t value)
    {
        const auto word = static_cast<Word>(value);
        std::memcpy(pixel, &word, BYTES);
    }
};

template <ImgPixelFormat FORMAT>
struct ImgPixel;

template <>
struct ImgPixel<IMG_ARGB_8888> : ImgWordPixel<uint32_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return raw; }
    static uint32_t Pack(uint32_t argb) { return argb; }
};

template <>
struct ImgPixel<IMG_XRGB_8888> : ImgWordPixel<uint32_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return raw | 0xFF000000; }
    static uint32_t Pack(uint32_t argb) { return argb; }
};

template <>
struct ImgPixel<IMG_ARGB_4444> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw)
    {
        const uint32_t nibbles = (raw & 0xF000) << 12 | (raw & 0xF00) << 8 | (raw & 0xF0) << 4 | (raw & 0xF);
        return nibbles | nibbles << 4;
    }
    static uint32_t Pack(uint32_t argb)
    {
        const ImgNarrowChannels c(argb);
        return static_cast<uint16_t>(ImgBltReduceBits<8, 4>(c.alpha) << 12 | ImgBltReduceBits<8, 4>(c.red) << 8 |
                                     ImgBltReduceBits<8, 4>(c.green) << 4 | ImgBltReduceBits<8, 4>(c.blue));
    }
};

template <>
struct ImgPixel<IMG_RGB_555> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw)
    {
        return ImgArgb(255, ImgBltExpandBits<5, 8>(raw >> 10 & 31), ImgBltExpandBits<5, 8>(raw >> 5 & 31),
                       ImgBltExpandBits<5, 8>(raw & 31));
    }
    static uint32_t Pack(uint32_t argb)
    {
        const ImgNarrowChannels c(argb);
        return static_cast<uint16_t>(ImgBltReduceBits<8, 5>(c.red) << 10 | ImgBltReduceBits<8, 5>(c.green) << 5 |
                                     ImgBltReduceBits<8, 5>(c.blue));
    }
};

template <>
struct ImgPixel<IMG_ARGB_1555> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw)
    {
        return (ImgPixel<IMG_RGB_555>::Expand(raw) & 0xFFFFFF) | (raw >> 15) * 0xFF000000;
    }
    static uint32_t Pack(uint32_t argb) { return ImgPixel<IMG_RGB_555>::Pack(argb) | argb >> 31 << 15; }
};

template <>
struct ImgPixel<IMG_RGB_565> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw)
    {
        return ImgArgb(255, ImgBltExpandBits<5, 8>(raw >> 11), ImgBltExpandBits<6, 8>(raw >> 5 & 63),
                       ImgBltExpandBits<5, 8>(raw & 31));
    }
    static uint32_t Pack(uint32_t argb)
    {
        const ImgNarrowChannels c(argb);
        return static_cast<uint16_t>(ImgBltReduceBits<8, 5>(c.red) << 11 | ImgBltReduceBits<8, 6>(c.green) << 5 |
                                     ImgBltReduceBits<8, 5>(c.blue));
    }
};

template <>
struct ImgPixel<IMG_RGB_888>
{
    static constexpr size_t BYTES = 3;

    constexpr ImgPixel() = default;
    explicit constexpr ImgPixel(const ImgPalettes&) {}

    static uint32_t Load(const uint8_t* pixel) { return pixel[0] | pixel[1] << 8 | pixel[2] << 16; }
    static void Store(uint8_t* pixel, uint32_t value)
    {
        pixel[0] = static_cast<uint8_t>(value);
        pixel[1] = static_cast<uint8_t>(value >> 8);
        pixel[2] = static_cast<uint8_t>(value >> 16);
    }
    static uint32_t Expand(uint32_t raw) { return raw | 0xFF000000; }
    static uint32_t Pack(uint32_t argb) { return argb; }
};

template <>
struct ImgPixel<IMG_R_32F> : ImgWordPixel<uint32_t>
{
    using ImgWordPixel::ImgWordPixel;
    // Values above 1 wrap; what no pixel should hold counts as the nearest that it may.
    static uint32_t Expand(uint32_t raw)
    {
        const float scaled = std::bit_cast<float>(raw) * 255.0f;
        const auto value = static_cast<uint32_t>(scaled > 0 ? std::min(scaled, 4194303.0f) : 0.0f);
        return (value & 0xFF) * 0x010101 | 0xFF000000;
    }
};

template <>
struct ImgPixel<IMG_AL_88> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return (raw & 0xFF) * 0x010101 | (raw >> 8) << 24; }
    static uint32_t Pack(uint32_t argb) { return ImgBltLuminance(argb) | ImgAlphaOf(argb) << 8; }
};

template <>
struct ImgPixel<IMG_AL_44> : ImgWordPixel<uint8_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return (raw & 15) * 0x111111 | (raw >> 4) * 0x11000000; }
    static uint32_t Pack(uint32_t argb)
    {
        return ImgBltReduceBits<8, 4>(ImgBltLuminance(argb)) | ImgBltReduceBits<8, 4>(ImgAlphaOf(argb)) << 4;
    }
};

template <>
struct ImgPixel<IMG_L_8> : ImgWordPixel<uint8_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return raw * 0x010101 | 0xFF000000; }
    static uint32_t Pack(uint32_t argb) { return ImgBltLuminance(argb); }
};

template <>
struct ImgPixel<IMG_AL_8> : ImgWordPixel<uint8_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return raw * 0x01010101; }
    static uint32_t Pack(uint32_t argb) { return ImgBltLuminance(argb); }
};

template <>
struct ImgPixel<IMG_A_8> : ImgWordPixel<uint8_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw) { return raw << 24 | 0xFFFFFF; }
    static uint32_t Pack(uint32_t argb) { return ImgAlphaOf(argb); }
};

template <>
struct ImgPixel<IMG_VU_88> : ImgWordPixel<uint16_t>
{
    using ImgWordPixel::ImgWordPixel;
    static uint32_t Expand(uint32_t raw)
    {
        const uint32_t unsignedPair = raw ^ 0x8080;
        return (unsignedPair & 0xFF) << 16 | (unsignedPair & 0xFF00) | 0xFF0000FF;
    }
    static uint32_t Pack(uint32_t argb) { return (ImgRedOf(argb) | ImgGreenOf(argb) << 8) ^ 0x8080; }
};

template <>
struct ImgPixel<IMG_P_8> : ImgWordPixel<uint8_t>
{
    static constexpr uint32_t CLEAR = 65536;     // the index map's entry for pixels that are more clear than not

    // Keeps a palette of its own, so that writing pixels can't seem to change it.
    explicit ImgPixel(const ImgPalettes& palettes) : indexMap(palettes.indexMap)
    {
        if (palettes.colors)
            std::memcpy(colors, palettes.colors, sizeof(colors));
    }

    uint32_t Expand(uint32_t raw) const { return colors[raw]; }
    uint32_t Pack(uint32_t argb) const
    {
        return indexMap[ImgAlphaOf(argb) >= 128 ? ImgPixel<IMG_RGB_565>::Pack(argb) : CLEAR];
    }

    uint32_t colors[IMG_PALETTE_SIZE];
    const uint8_t* indexMap;
};
