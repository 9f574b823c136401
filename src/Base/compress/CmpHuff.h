// Huffman codes of compressed blocks: made from symbol frequencies, and carried in front of each block.
//
// Codes are canonical with shorter codes taking the numerically largest values: lengths 1, 2, 3, 3 give
// 1, 01, 001, 000. The only used symbol of an alphabet is coded with no bits at all.
#pragma once

#include "Base/compress/CmpIo.h"

#include <array>

constexpr size_t CMP_MAX_SYMBOLS = 314;     // of the largest alphabet
constexpr uint32_t CMP_MAX_CODE_LENGTH = 31;

struct CmpHuffCode
{
    uint32_t code = 0;
    uint8_t length = 0;
};

struct CmpHuffEncoder
{
    std::array<CmpHuffCode, CMP_MAX_SYMBOLS> codes;
    size_t count = 0;     // the alphabet up to its last used symbol
};

// Builds the code for these frequencies, one a symbol, and writes its table when there is a writer.
CmpHuffEncoder CmpHuffBuildTable(std::span<const uint32_t> frequencies, CmpWordWriter* writer);

// The symbol must have had a frequency above 0.
inline void CmpHuffWriteSymbol(const CmpHuffEncoder& encoder, CmpWordWriter& writer, size_t symbol)
{
    writer.Write(encoder.codes[symbol].length, encoder.codes[symbol].code);
}

// Decodes any symbol of a code, by its length. Faster tables are built from it: see CmpHuffFillTable.
class CmpHuffDecoder
{
public:
    static constexpr int CORRUPT = -1;

    struct Symbol
    {
        int symbol;     // or CORRUPT
        uint32_t length;
    };

    // Makes the code from one length a symbol; 0 is a symbol that does not occur. False when the lengths
    // need more codes than there are.
    constexpr bool Init(std::span<const uint8_t> lengths);

    // Makes the code of a single symbol, which takes no bits.
    constexpr void InitSingle(uint16_t symbol);

    // The symbol at the start of these 32 bits. Bits that begin no code are symbol 0 and take no bits.
    constexpr Symbol Decode(uint32_t bits) const;

    // The symbols by rising code length, and how many have a length of at most this.
    std::span<const uint16_t> SymbolsUpTo(uint32_t length) const { return std::span(m_symbols).first(m_end[length]); }
    uint32_t CountUpTo(uint32_t length) const { return m_end[length]; }

private:
    // The smallest code of each length, moved up to bit 31. Codes of a length that has none stay above them.
    std::array<uint64_t, CMP_MAX_CODE_LENGTH + 1> m_limits;
    std::array<uint16_t, CMP_MAX_CODE_LENGTH + 1> m_end;     // in m_symbols, behind the last one of each length
    std::array<uint16_t, CMP_MAX_SYMBOLS> m_symbols;         // by length, then by number
};

// Reads a table for an alphabet of this size. False when it is damaged.
bool CmpHuffReadTable(CmpWordReader& reader, size_t alphabetSize, CmpHuffDecoder& decoder);

// Fills a look-up table of 2 to the BITS entries, indexed by the next bits of the stream. Entries that begin a
// longer code, or none, keep the value other; they are for CmpHuffDecoder::Decode.
// makeEntry(symbol, length) answers the entry of a symbol.
template <uint32_t BITS, typename Entry, typename MakeEntry>
void CmpHuffFillTable(const CmpHuffDecoder& decoder, std::array<Entry, 1 << BITS>& table, const Entry& other,
                      MakeEntry&& makeEntry)
{
    // The codes were given out from the top down, so the entries are filled from the end.
    size_t top = table.size();
    uint32_t done = 0;
    for (uint32_t length = 0; length <= BITS; ++length)
    {
        const size_t width = table.size() >> length;
        for (const uint16_t symbol : decoder.SymbolsUpTo(length).subspan(done))
        {
            std::fill_n(table.begin() + static_cast<ptrdiff_t>(top - width), width, makeEntry(symbol, length));
            top -= width;
        }
        done = decoder.CountUpTo(length);
    }
    std::fill_n(table.begin(), top, other);
}

constexpr bool CmpHuffDecoder::Init(std::span<const uint8_t> lengths)
{
    std::array<uint16_t, CMP_MAX_CODE_LENGTH + 1> counts{};
    for (const uint8_t length : lengths)
        ++counts[length];

    m_limits[0] = uint64_t{1} << 32;
    m_end[0] = 0;
    std::array<uint16_t, CMP_MAX_CODE_LENGTH + 1> next{};
    int64_t free = 1;     // how many codes of the length are still free
    for (uint32_t length = 1; length <= CMP_MAX_CODE_LENGTH; ++length)
    {
        free = 2 * free - counts[length];
        if (free < 0)
            return false;
        m_limits[length] = static_cast<uint64_t>(free) << (32 - length);
        next[length] = m_end[length - 1];
        m_end[length] = static_cast<uint16_t>(m_end[length - 1] + counts[length]);
    }
    for (size_t symbol = 0; symbol < lengths.size(); ++symbol)
        if (lengths[symbol])
            m_symbols[next[lengths[symbol]]++] = static_cast<uint16_t>(symbol);
    return true;
}

constexpr void CmpHuffDecoder::InitSingle(uint16_t symbol)
{
    m_limits.fill(0);
    m_end.fill(1);
    m_symbols[0] = symbol;
}

constexpr CmpHuffDecoder::Symbol CmpHuffDecoder::Decode(uint32_t bits) const
{
    for (uint32_t length = 0; length <= CMP_MAX_CODE_LENGTH; ++length)
        if (bits >= m_limits[length])
            return {m_symbols[m_end[length] - 1 - static_cast<size_t>((bits - m_limits[length]) >> (32 - length))],
                    length};

    // Eight bits that begin some long code must go on as one.
    const uint64_t lowest = m_limits[CMP_MAX_CODE_LENGTH];
    if (bits >> 24 == lowest >> 24)
        return {CORRUPT, 0};
    return {0, 0};
}
