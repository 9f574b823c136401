// Writes glyph streams, the counterpart of the reader in Graphics/Image/Font/FntRle.h.
#pragma once

#include "Graphics/Image/Font/FntRle.h"

#include <algorithm>
#include <vector>

struct GlyphBitmap
{
    uint32_t top = 0;     // empty rows above it
    uint32_t width = 1;
    uint32_t height = 1;
    std::vector<uint8_t> levels = {0};     // of coverage, 0 to 15
};

class GlyphWriter
{
public:
    // Appends a glyph; sides are at most 128 and the top 127.
    void Write(const GlyphBitmap& glyph)
    {
        m_atHigh = false;
        Number(glyph.top);
        Number(glyph.width - 1);
        Number(glyph.height - 1);
        const bool isTwoLevel = std::all_of(glyph.levels.begin(), glyph.levels.end(),
                                            [](uint8_t level) { return level == 0 || level == 15; });
        Nibble(isTwoLevel ? glyph.levels[0] : 1);
        for (size_t i = 0; i < glyph.levels.size();)
        {
            const uint8_t level = glyph.levels[i];
            size_t run = 1;
            while ((level == 0 || level == 15) && i + run < glyph.levels.size() && glyph.levels[i + run] == level)
                ++run;
            if (!isTwoLevel)
                Nibble(level);
            if (level == 0 || level == 15)
                RunLength(run);
            i += run;
        }
    }

    const std::vector<uint8_t>& Bytes() const { return m_bytes; }

private:
    void Nibble(uint32_t value)
    {
        if (m_atHigh)
            m_bytes.back() |= static_cast<uint8_t>(value << 4);
        else
            m_bytes.push_back(static_cast<uint8_t>(value));
        m_atHigh = !m_atHigh;
    }
    void Number(uint32_t value)
    {
        Nibble(value < 8 ? value : 8 | (value & 7));
        if (value >= 8)
            Nibble(value >> 3);
    }
    void RunLength(size_t length)
    {
        size_t left = length - 1;
        if (left < 15)
            return Nibble(static_cast<uint32_t>(left));
        Nibble(15);
        for (left -= 15; left >= 15; left -= 15)
            Nibble(15);
        Nibble(static_cast<uint32_t>(left));
    }

    std::vector<uint8_t> m_bytes;
    bool m_atHigh = false;
};
