#include "Base/compress/CmpDict.h"

#include <algorithm>
#include <bit>
#include <memory>

namespace
{
// What a fast look-up finds. Two literals that fit into the index together are one entry.
struct MainEntry
{
    enum Kind : uint8_t
    {
        ONE_LITERAL = 1,     // as numbers these two are the bytes to put out
        TWO_LITERALS = 2,
        LOCAL,
        REF,
        OTHER     // a longer code or none: CmpHuffDecoder::Decode
    };

    uint8_t bits;     // with the extra bits
    Kind kind;
    // The literals, the first one lowest; or a code's shortest length and, from EXTRA_SHIFT on, its extra bits' mask.
    uint16_t value;
};
constexpr uint32_t EXTRA_SHIFT = 10;
constexpr uint32_t LENGTH_MASK = (1 << EXTRA_SHIFT) - 1;

struct DistanceEntry
{
    uint16_t shortest;
    uint16_t extraMask;
    uint8_t bits;     // with the extra bits; 0xFF sends to CmpHuffDecoder::Decode
};
constexpr uint8_t DISTANCE_OTHER = 0xFF;

constexpr uint32_t MAIN_TABLE_BITS = 11;
constexpr uint32_t DISTANCE_TABLE_BITS = 10;

// The fast loop looks at the ends of the buffers once a round, so a whole round must fit before them.
constexpr size_t MAX_ROUND_SYMBOLS = 6;
constexpr size_t ROUND_INPUT_BITS = 192;
constexpr size_t COPY_UNIT = 16;
constexpr size_t MAX_LENGTH = 255 + 15 + 1;
constexpr size_t ROUND_OUTPUT = 8 + MAX_LENGTH + 2 * COPY_UNIT;

// A code and its extra bits stand at the window's top; turned around, the extra bits are the lowest.
uint32_t ExtraBits(uint64_t window, uint32_t bits, uint32_t mask)
{
    return static_cast<uint32_t>(std::rotl(window, static_cast<int>(bits))) & mask;
}

template <size_t UNIT>
void CopyUnits(uint8_t* to, const uint8_t* from, const uint8_t* end)
{
    do
    {
        std::memcpy(to, from, UNIT);
        to += UNIT;
        from += UNIT;
    } while (to < end);
}

// Copies within the output, where the source may run into the destination and so repeat itself.
// Reads and writes up to a unit too much.
inline void CopyBack(uint8_t* to, size_t distance, size_t length)
{
    const uint8_t* const from = to - distance;
    const uint8_t* const end = to + length;
    if (distance >= COPY_UNIT)
        return CopyUnits<COPY_UNIT>(to, from, end);
    if (distance >= 8)
        return CopyUnits<8>(to, from, end);

    // Repeat the few bytes until they fill a word, and write it in steps of whole repeats.
    constexpr std::array<uint8_t, 8> STEPS = {0, 8, 8, 6, 8, 5, 6, 7};
    uint64_t pattern;
    std::memcpy(&pattern, from, 8);
    pattern &= (uint64_t{1} << distance * 8) - 1;
    for (size_t bits = distance * 8; bits < 64; bits *= 2)
        pattern |= pattern << bits;
    do
    {
        std::memcpy(to, &pattern, 8);
        to += STEPS[distance];
    } while (to < end);
}

template <bool WITH_REFERENCE>
class Decoder
{
public:
    Decoder(std::span<uint8_t> destination, CmpWordReader& reader, std::span<const uint8_t> reference)
        : m_reader(reader), m_start(destination.data()), m_out(destination.data()),
          m_end(destination.data() + destination.size()), m_reference(reference)
    {
    }

    bool Run()
    {
        m_localBias = m_reader.Read(CMP_BIAS_BITS);
        if (WITH_REFERENCE)
            m_refBias = m_reader.Read(CMP_BIAS_BITS);
        while (m_out < m_end)
            if (!ReadTables() || !DecodeBlock() || m_reader.Overran())
                return false;
        return true;
    }

private:
    bool ReadTables()
    {
        constexpr size_t MAIN_SYMBOLS = WITH_REFERENCE ? CMP_REFERENCE_SYMBOLS : CMP_PLAIN_SYMBOLS;
        if (!CmpHuffReadTable(m_reader, MAIN_SYMBOLS, m_mainCode) ||
            !CmpHuffReadTable(m_reader, CMP_DISTANCE_SYMBOLS, m_distanceCode))
            return false;
        if (WITH_REFERENCE && !CmpHuffReadTable(m_reader, CMP_OFFSET_SYMBOLS, m_offsetCode))
            return false;

        CmpHuffFillTable<MAIN_TABLE_BITS>(m_mainCode, m_main, MainEntry{0, MainEntry::OTHER, 0},
                                          [this](size_t symbol, uint32_t length) { return MakeMain(symbol, length); });
        PairLiterals();
        CmpHuffFillTable<DISTANCE_TABLE_BITS>(m_distanceCode, m_distance, DistanceEntry{0, 0, DISTANCE_OTHER},
                                              MakeDistance);
        return true;
    }

    MainEntry MakeMain(size_t symbol, uint32_t length) const
    {
        if (symbol < CMP_LOCAL_SYMBOL)
            return {static_cast<uint8_t>(length), MainEntry::ONE_LITERAL, static_cast<uint16_t>(symbol)};
        const bool isLocal = symbol < CMP_REF_SYMBOL;
        const CmpValueCode& code = CMP_LENGTHS[symbol - (isLocal ? CMP_LOCAL_SYMBOL : CMP_REF_SYMBOL)];
        const uint32_t shortest = code.base + (isLocal ? m_localBias : m_refBias) + 1;
        const uint32_t extraMask = (1u << code.extraBits) - 1;
        return {static_cast<uint8_t>(length + code.extraBits), isLocal ? MainEntry::LOCAL : MainEntry::REF,
                static_cast<uint16_t>(shortest | extraMask << EXTRA_SHIFT)};
    }

    static DistanceEntry MakeDistance(uint32_t symbol, uint32_t length)
    {
        if (symbol >= CMP_DISTANCE_CODES)
            return {0, 0, DISTANCE_OTHER};
        const CmpValueCode code = CmpPowerCode(symbol);
        return {static_cast<uint16_t>(code.base + 1), static_cast<uint16_t>((1 << code.extraBits) - 1),
                static_cast<uint8_t>(length + code.extraBits)};
    }

    // Text is full of short codes that follow each other: where two fit into the index, one look-up finds both.
    void PairLiterals()
    {
        m_single = m_main;
        for (size_t i = 0; i < m_main.size(); ++i)
        {
            const MainEntry first = m_single[i];
            if (first.kind != MainEntry::ONE_LITERAL)
                continue;
            const MainEntry second = m_single[(i << first.bits) % m_main.size()];
            if (second.kind == MainEntry::ONE_LITERAL && first.bits + second.bits <= MAIN_TABLE_BITS)
                m_main[i] = {static_cast<uint8_t>(first.bits + second.bits), MainEntry::TWO_LITERALS,
                             static_cast<uint16_t>(first.value | second.value << 8)};
        }
    }

    bool DecodeBlock()
    {
        size_t left = (m_reader.Read(CMP_BLOCK_UNIT_BITS) + 1) * CMP_BLOCK_UNIT;
        while (left > 0 && m_out < m_end)
        {
            if (!DecodeFast(left))
                return false;
            if (left == 0 || m_out == m_end)
                break;
            if (!DecodeOne())
                return false;
            --left;
        }
        return true;
    }

    // Decodes while whole rounds fit into the buffers and the block, and no code is longer than its table's index.
    bool DecodeFast(size_t& left)
    {
        const size_t bitCount = m_reader.BitCount();
        if (bitCount < ROUND_INPUT_BITS || static_cast<size_t>(m_end - m_out) < ROUND_OUTPUT)
            return true;
        const size_t lastPosition = bitCount - ROUND_INPUT_BITS;
        uint8_t* const lastOut = m_end - ROUND_OUTPUT;
        const uint8_t* const words = m_reader.Data();
        size_t position = m_reader.Position();
        if (position > lastPosition)
            return true;
        uint8_t* out = m_out;
        size_t symbols = left;
        bool sound = true;

        // Each entry is looked up in the bits left over, before the window is loaded again: the two then overlap.
        uint64_t window;
        const auto load = [&] { window = CmpWordReader::WindowAt(words + position / 32 * 4, position % 32); };
        const auto lookUp = [&] { return m_main[window >> (64 - MAIN_TABLE_BITS)]; };
        load();
        MainEntry entry = lookUp();
        const auto putLiterals = [&]
        {
            std::memcpy(out, &entry.value, 2);
            out += entry.kind;
            symbols -= entry.kind;
            position += entry.bits;
            window <<= entry.bits;
            entry = lookUp();
        };
        while (symbols >= MAX_ROUND_SYMBOLS && out <= lastOut && position <= lastPosition)
        {
            if (entry.kind <= MainEntry::TWO_LITERALS)
            {
                putLiterals();
                if (entry.kind <= MainEntry::TWO_LITERALS)
                {
                    putLiterals();
                    if (entry.kind <= MainEntry::TWO_LITERALS)
                    {
                        putLiterals();
                        load();
                        continue;
                    }
                    load();
                }
            }
            if (entry.kind != MainEntry::LOCAL)
                break;

            const size_t length =
                (entry.value & LENGTH_MASK) + ExtraBits(window, entry.bits, entry.value >> EXTRA_SHIFT);
            window <<= entry.bits;
            const DistanceEntry found = m_distance[window >> (64 - DISTANCE_TABLE_BITS)];
            if (found.bits == DISTANCE_OTHER)
                break;
            const size_t distance = found.shortest + ExtraBits(window, found.bits, found.extraMask);
            position += entry.bits + found.bits;
            window <<= found.bits;
            entry = lookUp();
            load();
            if (distance > static_cast<size_t>(out - m_start))
            {
                sound = false;
                break;
            }
            --symbols;
            CopyBack(out, distance, length);
            out += length;
        }
        m_out = out;
        left = symbols;
        m_reader.SetPosition(position);
        return sound;
    }

    // Decodes any one symbol, up to the very end of the buffers.
    bool DecodeOne()
    {
        const uint64_t window = m_reader.Window();
        MainEntry entry = m_single[window >> (64 - MAIN_TABLE_BITS)];
        if (entry.kind == MainEntry::OTHER)
        {
            const auto [symbol, bits] = m_mainCode.Decode(static_cast<uint32_t>(window >> 32));
            if (symbol == CmpHuffDecoder::CORRUPT)
                return false;
            entry = MakeMain(static_cast<size_t>(symbol), bits);
        }
        m_reader.Skip(entry.bits);
        if (entry.kind == MainEntry::ONE_LITERAL)
        {
            *m_out++ = static_cast<uint8_t>(entry.value);
            return true;
        }
        const size_t length = (entry.value & LENGTH_MASK) + ExtraBits(window, entry.bits, entry.value >> EXTRA_SHIFT);
        if (length > static_cast<size_t>(m_end - m_out))
            return false;
        return entry.kind == MainEntry::LOCAL ? CopyLocal(length) : CopyReference(length);
    }

    // The value of a symbol from a row of power codes, with its extra bits; -1 for corrupt data.
    int64_t ReadPower(const CmpHuffDecoder& code, uint32_t signBits)
    {
        const auto [symbol, bits] = code.Decode(static_cast<uint32_t>(m_reader.Window() >> 32));
        if (symbol == CmpHuffDecoder::CORRUPT)
            return -1;
        m_reader.Skip(bits);
        const CmpValueCode power = CmpPowerCode(static_cast<uint32_t>(symbol) >> signBits);
        const int64_t value = power.base + m_reader.Read(power.extraBits);
        return signBits ? value << 1 | (symbol & 1) : value;
    }

    bool CopyLocal(size_t length)
    {
        const int64_t distance = ReadPower(m_distanceCode, 0) + 1;
        constexpr int64_t MAX_DISTANCE = 32768;
        if (distance < 1 || distance > MAX_DISTANCE || distance > m_out - m_start)
            return false;
        for (size_t i = 0; i < length; ++i, ++m_out)
            *m_out = *(m_out - distance);
        return true;
    }

    bool CopyReference(size_t length)
    {
        const int64_t code = ReadPower(m_offsetCode, 1);
        if (code < 0)
            return false;
        const int64_t produced = m_out - m_start;
        const int64_t position = m_ahead + produced + (code & 1 ? -(code >> 1) : code >> 1);
        if (position < 0 || position + static_cast<int64_t>(length) > static_cast<int64_t>(m_reference.size()))
            return false;
        std::memcpy(m_out, m_reference.data() + position, length);
        m_out += length;
        if (CmpIsNear(position, m_lastCopy, m_refBias))
            m_ahead = position - produced;
        m_lastCopy = position;
        return true;
    }

    CmpWordReader& m_reader;
    uint8_t* const m_start;
    uint8_t* m_out;
    uint8_t* const m_end;
    std::span<const uint8_t> m_reference;
    uint32_t m_localBias = 0, m_refBias = 0;

    // The next reference copy is expected where the output stands, this much further on.
    int64_t m_ahead = 0;
    int64_t m_lastCopy = 0;

    CmpHuffDecoder m_mainCode, m_distanceCode, m_offsetCode;
    std::array<MainEntry, 1 << MAIN_TABLE_BITS> m_main, m_single;
    std::array<DistanceEntry, 1 << DISTANCE_TABLE_BITS> m_distance;
};
}

bool CmpDictDecodePlain(std::span<uint8_t> destination, CmpWordReader& reader)
{
    return Decoder<false>(destination, reader, {}).Run();
}

bool CmpDictDecodeRef(std::span<uint8_t> destination, CmpWordReader& reader, std::span<const uint8_t> reference)
{
    return Decoder<true>(destination, reader, reference).Run();
}
