// Heights are packed by a Haar wavelet transform: a square of them is its mean and differences, of which most are small and have
// short Huffman codes. Each tile has codes of its own. Heights are whole units of the map.
#include "Engine/Terrain/TrnCodec.h"

namespace
{
constexpr uint32_t TILE = MS_GRID_TILE;
constexpr uint32_t GROUP = 4;     // heights are transformed in squares of so many
constexpr uint32_t SYMBOL_BITS = 10;
constexpr uint32_t ESCAPE = TrnHuffman::SYMBOLS - 1;
constexpr int32_t SYMBOL_ZERO = TrnHuffman::SYMBOLS / 2;

// A number from a range that the tile chooses.
struct Range
{
    int32_t base;
    uint32_t bits;

    int32_t Read(TrnBitReader& in) const { return static_cast<int32_t>(in.Read(bits)) + base; }
};
Range ReadRange(TrnBitReader& in)
{
    const int32_t base = static_cast<int16_t>(in.Read(16));
    return {base, in.Read(4) + 1};
}

// Four values from their mean, the difference of their halves, and those within each half.
struct Four
{
    int32_t values[GROUP];
};
constexpr Four Inverse(int32_t mean, int32_t halves, int32_t first, int32_t second)
{
    const int32_t low = mean - halves, high = mean + halves;
    return {low - first, low + first, high - second, high + second};
}

void StoreGroup(const int32_t (&c)[GROUP * GROUP], MsGrid<float>& heights, uint32_t column, uint32_t row)
{
    Four columns[GROUP];
    for (uint32_t i = 0; i < GROUP; ++i)
        columns[i] = Inverse(c[i], c[GROUP + i], c[2 * GROUP + i], c[3 * GROUP + i]);
    for (uint32_t j = 0; j < GROUP; ++j)
    {
        const Four line =
            Inverse(columns[0].values[j], columns[1].values[j], columns[2].values[j], columns[3].values[j]);
        float* to = &heights.At(column, row + j);
        for (uint32_t i = 0; i < GROUP; ++i)
            to[i] = static_cast<float>(line.values[i]);
    }
}

bool DecodeTile(TrnBitReader& in, TrnHuffman& huffman, MsGrid<float>& heights, uint32_t left, uint32_t top)
{
    const Range first = ReadRange(in), escaped = ReadRange(in);
    in.Align();
    if (!huffman.Read(in))
        return false;
    for (uint32_t row = top; row < top + TILE; row += GROUP)
        for (uint32_t column = left; column < left + TILE; column += GROUP)
        {
            int32_t coefficients[GROUP * GROUP];
            if (in.IsAtEnd())
                return false;
            coefficients[0] = first.Read(in);
            for (uint32_t i = 1; i < GROUP * GROUP; ++i)
            {
                if (in.IsAtEnd())
                    return false;
                const uint32_t symbol = huffman.Decode(in);
                coefficients[i] = symbol == ESCAPE ? escaped.Read(in) : static_cast<int32_t>(symbol) - SYMBOL_ZERO;
            }
            StoreGroup(coefficients, heights, column, row);
        }
    in.Align();
    return true;
}

// --- Shadows: lengths of runs, dark and light in turn. Each row begins with a light one. ---

constexpr uint8_t LONG_RUN = 255;     // 254 bits, and the run goes on
constexpr uint32_t LONGEST_RUN = 254;

void SetBits(uint8_t* row, uint32_t first, uint32_t count)
{
    for (uint32_t i = first; i < first + count;)
        if (i % 8 == 0 && i + 8 <= first + count)
        {
            row[i / 8] = 0xFF;
            i += 8;
        }
        else
        {
            row[i / 8] = static_cast<uint8_t>(row[i / 8] | 0x80 >> i % 8);
            ++i;
        }
}

bool IsSet(const uint8_t* row, uint32_t bit)
{
    return row[bit / 8] << bit % 8 & 0x80;
}
}

bool TrnHuffman::Read(TrnBitReader& in)
{
    // No count needs more bits than this, and wider ones can't be read at once.
    const uint32_t countBits = in.Read(8) + 1;
    if (countBits > 32)
        return false;
    std::array<uint32_t, LONGEST + 1> counts{};
    uint32_t total = 0, room = 1;     // of words that are left, at each length
    for (uint32_t length = 1; length <= LONGEST; ++length)
    {
        room *= 2;
        counts[length] = in.Read(countBits);
        if (counts[length] > std::min(room, SYMBOLS - total))
            return false;
        total += counts[length];
        room -= counts[length];
    }
    if (in.IsAtEnd())
        return false;
    for (uint32_t i = 0; i < total; ++i)
        m_symbols[i] = static_cast<uint16_t>(in.Read(SYMBOL_BITS));

    m_fast.fill({});
    uint32_t code = 0, symbol = 0;
    for (uint32_t length = 1; length <= LONGEST; ++length, code *= 2)
    {
        m_lengths[length] = {code, code + counts[length], symbol};
        for (uint32_t i = 0; i < counts[length]; ++i, ++code, ++symbol)
            if (length <= 8)
                std::fill_n(m_fast.begin() + (code << (8 - length)), 1 << (8 - length),
                            Entry{m_symbols[symbol], static_cast<uint16_t>(length)});
    }
    return true;
}

uint32_t TrnHuffman::DecodeLong(TrnBitReader& in) const
{
    const uint32_t bits = in.Peek(LONGEST);
    for (uint32_t length = 9; length <= LONGEST; ++length)
    {
        const Length& words = m_lengths[length];
        const uint32_t code = bits >> (LONGEST - length);
        if (code < words.end && code >= words.firstCode)
        {
            in.Skip(length);
            return m_symbols[words.firstSymbol + code - words.firstCode];
        }
    }
    in.Skip(LONGEST);
    return bits >> (LONGEST - 8);
}

bool TrnDecodeHeights(ByteReader& in, MsGrid<float>& heights)
{
    TrnBitReader bits(in.Rest());
    TrnHuffman huffman;
    for (uint32_t top = 0; top < heights.Rows(); top += TILE)
        for (uint32_t left = 0; left < heights.Columns(); left += TILE)
            if (!DecodeTile(bits, huffman, heights, left, top))
                return false;
    in.Skip(bits.BytesRead());
    heights.RepeatEdges();
    return true;
}

bool TrnDecodeShadow(std::span<const uint8_t> code, TrnShadowMask& mask)
{
    mask.fill(0);
    size_t next = 0;
    for (uint32_t row = 0; row < TERRAIN_SHADOW_SIDE; ++row)
    {
        bool isDark = false;
        for (uint32_t done = 0; done < TERRAIN_SHADOW_SIDE;)
        {
            if (next == code.size())
                return false;
            const uint8_t byte = code[next++];
            const uint32_t run = std::min<uint32_t>(byte, LONGEST_RUN);
            if (run > TERRAIN_SHADOW_SIDE - done)
                return false;
            if (isDark)
                SetBits(&mask[row * TRN_SHADOW_PITCH], done, run);
            done += run;
            isDark = isDark != (byte != LONG_RUN);
        }
    }
    return true;
}

std::vector<uint8_t> TrnEncodeShadow(const TrnShadowMask& mask)
{
    std::vector<uint8_t> code;
    for (uint32_t row = 0; row < TERRAIN_SHADOW_SIDE; ++row)
    {
        const uint8_t* bits = &mask[row * TRN_SHADOW_PITCH];
        bool isDark = false;
        for (uint32_t first = 0; first < TERRAIN_SHADOW_SIDE; isDark = !isDark)
        {
            uint32_t end = first;
            while (end < TERRAIN_SHADOW_SIDE && IsSet(bits, end) == isDark)
                ++end;
            uint32_t run = end - first;
            for (; run > LONGEST_RUN; run -= LONGEST_RUN)
                code.push_back(LONG_RUN);
            code.push_back(static_cast<uint8_t>(run));
            first = end;
        }
    }
    return code;
}
