// Writes texts as string files hold them.
#pragma once

#include "Text/TextInt.h"

#include <algorithm>
#include <bit>
#include <string>
#include <string_view>

// The characters with codes of their own; the code of the first one is 1.
inline constexpr std::u16string_view RECORD_SHORT_CODES = u"0123456strnum()[]<>%#/:-'\" ,.!\n";

// Each character takes as many bits as the text's own range of letters asks for.
inline std::string TextWriteRecord(std::u16string_view text)
{
    constexpr uint32_t FIRST_BASE_CODE = 32;
    const auto shortCode = [](char16_t c) { return static_cast<uint32_t>(RECORD_SHORT_CODES.find(c) + 1); };
    uint32_t lowest = 0xFFFF;
    uint32_t highest = 0;
    for (const char16_t c : text)
        if (!shortCode(c))
        {
            lowest = std::min<uint32_t>(lowest, c);
            highest = std::max<uint32_t>(highest, c);
        }
    const uint32_t highestCode = highest ? highest - lowest + FIRST_BASE_CODE : FIRST_BASE_CODE - 1;
    uint32_t bits = static_cast<uint32_t>(std::bit_width(highestCode));
    const bool isPlain = bits >= RECORD_MOST_BITS;     // such records are read as UTF-16
    if (isPlain)
        bits = RECORD_MOST_BITS;
    const uint32_t base = isPlain || !highest ? 0 : lowest;

    std::string data;
    uint64_t window = 0;
    uint32_t windowBits = 0;
    for (const char16_t c : text)
    {
        const uint32_t code = isPlain ? c : shortCode(c) ? shortCode(c) : c - base + FIRST_BASE_CODE;
        window |= uint64_t(code) << windowBits;
        for (windowBits += bits; windowBits >= 8; windowBits -= 8, window >>= 8)
            data += static_cast<char>(window);
    }
    if (windowBits)
        data += static_cast<char>(window);

    const size_t size = sizeof(TextRecord) + data.size();
    if (size > 0xFFFF)
        return {};     // too long for any record
    const char header[] = {static_cast<char>(size),      static_cast<char>(size >> 8), static_cast<char>(base),
                           static_cast<char>(base >> 8), static_cast<char>(bits),      0};
    return std::string(header, sizeof(header)) + data;
}
