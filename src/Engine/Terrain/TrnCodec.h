// The terrain's own packed forms: bits from the highest of each byte on, heights, and the masks of shadows.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Services/MsGrid.h"

// Past the end all bits are 0.
class TrnBitReader
{
public:
    explicit TrnBitReader(std::span<const uint8_t> bytes) : m_bytes(bytes) { Refill(); }

    // 0 to 32 bits; they stay where they are.
    uint32_t Peek(uint32_t count) const { return static_cast<uint32_t>(m_window >> 32 >> (32 - count)); }
    void Skip(uint32_t count)
    {
        m_window <<= count;
        m_count -= std::min(count, m_count);
        if (m_count < 32)
            Refill();
    }
    uint32_t Read(uint32_t count)
    {
        const uint32_t value = Peek(count);
        Skip(count);
        return value;
    }

    void Align() { Skip(m_count % 8); }     // to the next whole byte
    bool IsAtEnd() const { return !m_count; }
    size_t BytesRead() const { return m_next - m_count / 8; }     // a byte that was begun counts

private:
    void Refill()
    {
        if (m_bytes.size() - m_next >= sizeof(uint32_t))
        {
            uint32_t word;
            std::memcpy(&word, m_bytes.data() + m_next, sizeof word);
            m_window |= uint64_t{__builtin_bswap32(word)} << (32 - m_count);
            m_next += sizeof word;
            m_count += 32;
            return;
        }
        for (; m_next < m_bytes.size() && m_count <= 56; m_count += 8)
            m_window |= uint64_t{m_bytes[m_next++]} << (56 - m_count);
    }

    std::span<const uint8_t> m_bytes;
    size_t m_next = 0;
    uint64_t m_window = 0;     // its highest bit comes next
    uint32_t m_count = 0;      // of the window's bits; at least 32 of them, as long as there are so many
};

// A code whose words are told by their lengths alone. Words of up to 8 bits, nearly all of them, are found at once.
class TrnHuffman
{
public:
    static constexpr uint32_t SYMBOLS = 1024;
    static constexpr uint32_t LONGEST = 18;

    // Reads the lengths. False when no code can have them, or the bits end.
    bool Read(TrnBitReader& in);

    // What no word begins with stands for its own first eight bits.
    uint32_t Decode(TrnBitReader& in) const
    {
        const Entry entry = m_fast[in.Peek(8)];
        if (!entry.length)
            return DecodeLong(in);
        in.Skip(entry.length);
        return entry.symbol;
    }

private:
    struct Entry
    {
        uint16_t symbol;
        uint16_t length;     // 0: the word is longer
    };
    struct Length
    {
        uint32_t firstCode, end;     // of the words
        uint32_t firstSymbol;
    };

    uint32_t DecodeLong(TrnBitReader& in) const;

    std::array<Entry, 256> m_fast;
    std::array<Length, LONGEST + 1> m_lengths;
    std::array<uint16_t, SYMBOLS> m_symbols;
};

// Fills the grid from the packed heights that the reader stands at. False when they are damaged.
bool TrnDecodeHeights(ByteReader& in, MsGrid<float>& heights);

// A bit for each eighth of a cell of a block, and 8 around it; the highest of each byte first.
constexpr uint32_t TRN_SHADOW_PITCH = TERRAIN_SHADOW_SIDE / 8;
using TrnShadowMask = std::array<uint8_t, TERRAIN_SHADOW_SIDE * TRN_SHADOW_PITCH>;

bool TrnDecodeShadow(std::span<const uint8_t> code, TrnShadowMask& mask);     // false: damaged
std::vector<uint8_t> TrnEncodeShadow(const TrnShadowMask& mask);
