// How compact model files hold times and angles: as the difference from what the keys before let expect.
#pragma once

#include "Base/rtl/ByteReader.h"

#include <array>
#include <utility>

// Six bits and a sign, then seven bits a byte. The last byte that such a number can have has no mark that others follow.
inline void WriteCode(ByteWriter& out, uint32_t magnitude, bool sign, uint32_t bits)
{
    uint32_t rest = magnitude >> 6;
    out.U8(static_cast<uint8_t>((magnitude & 0x3F) | sign << 6 | (rest != 0) << 7));
    for (uint32_t told = 13; rest; told += 7)
    {
        const bool isLast = told >= bits;
        const uint32_t more = isLast ? 0 : rest >> 7;
        out.U8(static_cast<uint8_t>(isLast ? rest : (rest & 0x7F) | (more != 0) << 7));
        rest = more;
    }
}
inline std::vector<uint8_t> TimeCodes(const std::vector<uint32_t>& times)
{
    std::vector<uint8_t> codes;
    ByteWriter out(codes);
    uint32_t last = 0, beforeLast = 0;
    for (const uint32_t time : times)
    {
        const uint32_t expected = 2 * last - beforeLast;
        const bool isLater = time >= expected;
        WriteCode(out, isLater ? time - expected : expected - time, isLater, 32);
        beforeLast = std::exchange(last, time);
    }
    return codes;
}
inline std::vector<uint8_t> AngleCodes(const std::vector<std::array<uint16_t, 3>>& keys)
{
    std::vector<uint8_t> codes;
    ByteWriter out(codes);
    std::array<uint16_t, 3> last = {};
    for (const auto& key : keys)
        for (size_t i = 0; i < last.size(); ++i)
        {
            const auto change = static_cast<uint16_t>(key[i] - last[i]);
            const bool isBack = change >= 0x8000;
            WriteCode(out, isBack ? 0x10000u - change : change, isBack, 16);
            last[i] = key[i];
        }
    return codes;
}
