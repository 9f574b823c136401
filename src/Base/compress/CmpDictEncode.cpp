// LZ77 with Huffman codes. An index finds where the next bytes stood before, and the longest such match goes out as its length
// and distance, in bytes.
#include "Base/compress/CmpDict.h"

#include "Base/rtl/Array.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <memory>

namespace
{
constexpr uint32_t LOCAL_BIAS = 2;
constexpr uint32_t REF_BIAS = 5;
constexpr uint32_t MIN_LOCAL = LOCAL_BIAS + 1;
constexpr uint32_t MIN_REF = REF_BIAS + 1;
constexpr uint32_t MAX_LOCAL = 255 + MIN_LOCAL;
constexpr uint32_t MAX_REF = 255 + MIN_REF;

constexpr uint32_t WINDOW = 32768;
constexpr uint32_t NO_POSITION = 0x80000000;     // further back than the window from any position

// A search looks at up to MAX_CANDIDATES places. Every CHECK_CANDIDATES of them it ends if what it has is good enough.
constexpr uint32_t CHECK_CANDIDATES = 64;
constexpr uint32_t MAX_CANDIDATES = 256;
constexpr uint32_t GOOD_LOCAL = 9;
constexpr uint32_t GOOD_REF = 12;

// Matches only pay while there are enough of them; when their share changes, a new block with its own codes starts.
constexpr uint32_t MANY_MATCHES = 5120;

constexpr auto LENGTH_CODES = []
{
    std::array<uint8_t, 256> codes{};
    for (uint8_t code = 0; code < CMP_LENGTH_CODES; ++code)
        for (size_t value = CMP_LENGTHS[code].base; value < codes.size(); ++value)
            codes[value] = code;
    return codes;
}();

// The code of a value in the row of power codes.
uint32_t CmpDistCode(uint32_t value)
{
    if (value < 4)
        return value;
    const uint32_t topBit = static_cast<uint32_t>(std::bit_width(value)) - 1;
    return 2 * topBit + (value >> (topBit - 1) & 1);
}

uint32_t CmpRefOffsetCode(int32_t offset)
{
    return 2 * CmpDistCode(static_cast<uint32_t>(std::abs(offset))) + (offset <= 0 ? 1 : 0);
}

uint32_t Load32(const uint8_t* at)
{
    uint32_t value;
    std::memcpy(&value, at, 4);
    return value;
}

// How many bytes agree, up to the limit. Both places have at least that many.
uint32_t MatchLength(const uint8_t* a, const uint8_t* b, uint32_t limit)
{
    uint32_t length = 0;
    for (; length + 8 <= limit; length += 8)
    {
        uint64_t left, right;
        std::memcpy(&left, a + length, 8);
        std::memcpy(&right, b + length, 8);
        if (left != right)
            return length + static_cast<uint32_t>(std::countr_zero(left ^ right)) / 8;
    }
    while (length < limit && a[length] == b[length])
        ++length;
    return length;
}

// Spreads the first bytes over the high bits. Their order counts: texts are full of words that share their letters.
uint64_t HashPrefix(uint64_t prefix)
{
    constexpr uint64_t GOLDEN_RATIO = 0x9E3779B97F4A7C15;
    return prefix * GOLDEN_RATIO;
}

struct Match
{
    uint32_t length = 0;     // 0 when there is none
    uint32_t position = 0;
};

// Whether a search ends before this candidate, with the best length so far.
constexpr bool IsSearchOver(uint32_t number, uint32_t best, uint32_t good)
{
    return number % CHECK_CANDIDATES == 0 && (best > good || number == MAX_CANDIDATES);
}

// Finds earlier places of the source that begin like the current one.
class WindowIndex
{
public:
    explicit WindowIndex(std::span<const uint8_t> source)
        : m_source(source.data()), m_size(static_cast<uint32_t>(source.size()))
    {
        m_head.fill(NO_POSITION);
    }

    void Insert(uint32_t position)
    {
        if (position + MIN_LOCAL >= m_size)
            return;
        uint32_t& head = m_head[HashAt(position)];
        m_back[position % WINDOW] = static_cast<uint16_t>(std::min(position - head, FAR_BACK));
        head = position;
    }

    // The longest match that is longer than this; the nearest of equals.
    Match Find(uint32_t position, uint32_t longerThan) const
    {
        uint32_t best = std::max(longerThan, MIN_LOCAL - 1);
        if (position + best >= m_size)
            return {};
        const uint8_t* const here = m_source + position;
        const uint32_t limit = std::min(MAX_LOCAL, m_size - position);
        if (best >= limit)
            return {};

        // A longer match has the same last bytes too: most candidates end there.
        const uint8_t* lastBytes = here + std::max(best, MIN_LOCAL) - MIN_LOCAL;
        uint32_t last = best < MIN_LOCAL ? First3(here) : Load32(lastBytes);
        uint32_t lastMask = best < MIN_LOCAL ? 0xFFFFFF : 0xFFFFFFFF;

        Match match;
        uint32_t back = position - m_head[HashAt(position)];
        for (uint32_t number = 1; back <= WINDOW; ++number, back += m_back[(position - back) % WINDOW])
        {
            if (IsSearchOver(number, best, GOOD_LOCAL))
                break;
            if ((Load32(lastBytes - back) ^ last) & lastMask)
                continue;
            const uint32_t length = MatchLength(here - back, here, limit);
            if (length <= best)
                continue;
            best = length;
            match = {length, position - back};
            if (length == limit)
                break;
            lastBytes = here + best - MIN_LOCAL;
            last = Load32(lastBytes);
            lastMask = 0xFFFFFFFF;
        }
        return match;
    }

private:
    static constexpr uint32_t FAR_BACK = UINT16_MAX;     // leads out of the window from anywhere

    static uint32_t First3(const uint8_t* at) { return static_cast<uint32_t>(at[0] | at[1] << 8 | at[2] << 16); }

    uint32_t HashAt(uint32_t position) const
    {
        return HashPrefix(First3(m_source + position)) >> (64 - std::bit_width(WINDOW - 1));
    }

    const uint8_t* m_source;
    uint32_t m_size;
    std::array<uint32_t, WINDOW> m_head;     // the latest position of each hash
    std::array<uint16_t, WINDOW> m_back;     // from a position to the one before it with its hash, or FAR_BACK
};

// Finds places of the reference that begin like the current one of the source.
class ReferenceIndex
{
public:
    ReferenceIndex(std::span<const uint8_t> source, std::span<const uint8_t> reference)
        : m_source(source), m_reference(reference), m_head(std::make_unique<uint32_t[]>(HEADS))
    {
        std::fill_n(m_head.get(), HEADS, NO_POSITION);
        if (reference.size() < MIN_REF + 1)
            return;
        m_next.Resize(reference.size() - MIN_REF);
        for (uint32_t position = 0; position < m_next.Count(); ++position)
        {
            uint32_t& head = m_head[HashOf(reference.data() + position)];
            m_next.Data()[position] = head;
            head = position;
        }
    }

    Match Find(uint32_t position) const
    {
        const size_t left = m_source.size() - position;
        if (left < MIN_REF)
            return {};
        const uint8_t* const here = m_source.data() + position;
        uint32_t best = MIN_REF - 1;
        Match match;
        uint32_t candidate = m_head[HashOf(here)];
        for (uint32_t number = 1; candidate != NO_POSITION && best < left && !IsSearchOver(number, best, GOOD_REF);
             ++number, candidate = m_next.Data()[candidate])
        {
            if (candidate + best >= std::min(m_reference.size(), m_source.size()))
                continue;
            const uint8_t* const there = m_reference.data() + candidate;
            if (there[best] != here[best])
                continue;
            const size_t limit = std::min({m_reference.size() - candidate, left, size_t{MAX_REF}});
            const uint32_t length = MatchLength(there, here, static_cast<uint32_t>(limit));
            if (length <= best)
                continue;
            best = length;
            match = {length, candidate};
            if (length == MAX_REF)
                break;
        }
        return match;
    }

private:
    static constexpr uint32_t HEAD_BITS = 18;
    static constexpr size_t HEADS = 1 << HEAD_BITS;

    static size_t HashOf(const uint8_t* at)
    {
        uint64_t prefix = 0;
        std::memcpy(&prefix, at, MIN_REF);
        return HashPrefix(prefix) >> (64 - HEAD_BITS);
    }

    std::span<const uint8_t> m_source, m_reference;
    std::unique_ptr<uint32_t[]> m_head;     // the last position of each hash
    Array<uint32_t> m_next;                 // the one before it
};

// Gathers symbols and writes them block by block, each block with the codes that suit it.
class BlockWriter
{
public:
    BlockWriter(CmpWordWriter& writer, bool withReference)
        : m_writer(writer), m_mainSymbols(withReference ? CMP_REFERENCE_SYMBOLS : CMP_PLAIN_SYMBOLS),
          m_offsetSymbols(withReference ? CMP_OFFSET_SYMBOLS : 0)
    {
        constexpr size_t USUAL_SYMBOLS = 16384;
        constexpr size_t USUAL_COPIES = 6144;
        m_items.Reserve(USUAL_SYMBOLS);
        if (withReference)
            m_offsets.Reserve(USUAL_COPIES);
    }

    void PutLiteral(uint8_t byte)
    {
        ++m_mainCounts[byte];
        Put({byte, 0});
    }

    void PutLocal(uint32_t length, uint32_t distance)
    {
        ++m_matches;
        ++m_mainCounts[CMP_LOCAL_SYMBOL + LENGTH_CODES[length - MIN_LOCAL]];
        ++m_distanceCounts[CmpDistCode(distance - 1)];
        Put({static_cast<uint16_t>(FIRST_LOCAL + length - MIN_LOCAL), static_cast<uint16_t>(distance - 1)});
    }

    void PutReference(uint32_t length, int32_t offset)
    {
        ++m_matches;
        ++m_mainCounts[CMP_REF_SYMBOL + LENGTH_CODES[length - MIN_REF]];
        ++m_offsetCounts[CmpRefOffsetCode(offset)];
        m_offsets.Add(offset);
        Put({static_cast<uint16_t>(FIRST_REF + length - MIN_REF), 0});
    }

    void Finish()
    {
        if (!m_items.IsEmpty())
            WriteBlock();
    }

private:
    // What is put out: a byte, or a length above the shortest, moved up by one of these.
    static constexpr uint32_t FIRST_LOCAL = 256;
    static constexpr uint32_t FIRST_REF = 512;

    struct Item
    {
        uint16_t value;
        uint16_t distance;     // less one
    };

    void Put(Item item)
    {
        m_items.Add(item);
        if (m_items.Count() % CMP_BLOCK_UNIT != 0)
            return;
        if (m_items.Count() == CMP_MAX_BLOCK_SYMBOLS || 2 * m_matches - m_matchesBefore >= MANY_MATCHES)
            WriteBlock();
        else
            m_matchesBefore = m_matches;
    }

    void WriteBlock()
    {
        const CmpHuffEncoder mainCode = CmpHuffBuildTable(std::span(m_mainCounts).first(m_mainSymbols), &m_writer);
        const CmpHuffEncoder distanceCode = CmpHuffBuildTable(m_distanceCounts, &m_writer);
        CmpHuffEncoder offsetCode;
        if (m_offsetSymbols)
            offsetCode = CmpHuffBuildTable(m_offsetCounts, &m_writer);
        m_writer.Write(CMP_BLOCK_UNIT_BITS, static_cast<uint32_t>((m_items.Count() - 1) / CMP_BLOCK_UNIT));

        const int32_t* offset = m_offsets.Data();
        for (const Item& item : m_items)
        {
            if (item.value < FIRST_LOCAL)
                CmpHuffWriteSymbol(mainCode, m_writer, item.value);
            else if (item.value < FIRST_REF)
            {
                WriteLength(mainCode, CMP_LOCAL_SYMBOL, item.value - FIRST_LOCAL);
                WritePower(distanceCode, CmpDistCode(item.distance), CmpDistCode(item.distance), item.distance);
            }
            else
            {
                WriteLength(mainCode, CMP_REF_SYMBOL, item.value - FIRST_REF);
                const uint32_t symbol = CmpRefOffsetCode(*offset);
                WritePower(offsetCode, symbol, symbol / 2, static_cast<uint32_t>(std::abs(*offset)));
                ++offset;
            }
        }

        m_items.Clear();
        m_offsets.Clear();
        m_mainCounts.fill(0);
        m_distanceCounts.fill(0);
        m_offsetCounts.fill(0);
        m_matches = m_matchesBefore = 0;
    }

    void WriteLength(const CmpHuffEncoder& mainCode, size_t firstSymbol, uint32_t value)
    {
        const uint32_t code = LENGTH_CODES[value];
        CmpHuffWriteSymbol(mainCode, m_writer, firstSymbol + code);
        m_writer.Write(CMP_LENGTHS[code].extraBits, value - CMP_LENGTHS[code].base);
    }

    void WritePower(const CmpHuffEncoder& code, uint32_t symbol, uint32_t power, uint32_t value)
    {
        CmpHuffWriteSymbol(code, m_writer, symbol);
        m_writer.Write(CmpPowerCode(power).extraBits, value - CmpPowerCode(power).base);
    }

    CmpWordWriter& m_writer;
    const size_t m_mainSymbols, m_offsetSymbols;
    Array<Item> m_items;
    Array<int32_t> m_offsets;     // of the reference copies among the items
    std::array<uint32_t, CMP_REFERENCE_SYMBOLS> m_mainCounts{};
    std::array<uint32_t, CMP_DISTANCE_SYMBOLS> m_distanceCounts{};
    std::array<uint32_t, CMP_OFFSET_SYMBOLS> m_offsetCounts{};
    uint32_t m_matches = 0;
    uint32_t m_matchesBefore = 0;     // at the last look at the share of matches
};
}

// Both encoders put a match off by one byte (lazy matching): when the next position has a longer one, a literal goes out instead.
//
// Between two steps, the index has all positions before the current one, and all bytes before it have gone out, but for a match
// that is pending: that begins one byte before.

void CmpDictEncodePlain(std::span<const uint8_t> source, CmpWordWriter& writer)
{
    writer.Write(CMP_METHOD_BITS, static_cast<uint32_t>(CmpMethod::PLAIN));
    writer.Write(CMP_BIAS_BITS, LOCAL_BIAS);

    const auto index = std::make_unique<WindowIndex>(source);
    BlockWriter block(writer, false);
    Match pending;     // found at the position before
    for (uint32_t position = 0; position < source.size();)
    {
        const Match match = index->Find(position, pending.length);
        if (pending.length && !match.length)
        {
            block.PutLocal(pending.length, position - 1 - pending.position);
            for (const uint32_t end = position - 1 + pending.length; position < end; ++position)
                index->Insert(position);
            pending = {};
            continue;
        }
        if (pending.length)
            block.PutLiteral(source[position - 1]);
        else if (!match.length)
            block.PutLiteral(source[position]);
        index->Insert(position);
        pending = match;
        ++position;
    }
    block.Finish();
}

void CmpDictEncodeRef(std::span<const uint8_t> source, std::span<const uint8_t> reference, CmpWordWriter& writer)
{
    writer.Write(CMP_METHOD_BITS, static_cast<uint32_t>(CmpMethod::REFERENCE));
    writer.Write(CMP_BIAS_BITS, LOCAL_BIAS);
    writer.Write(CMP_BIAS_BITS, REF_BIAS);

    const auto index = std::make_unique<WindowIndex>(source);
    const ReferenceIndex referenceIndex(source, reference);
    BlockWriter block(writer, true);
    Match pending;
    bool isPendingLocal = true;
    int64_t ahead = 0;     // the decoder expects a copy from where it stands in the output, this much further on
    int64_t lastCopy = 0;
    for (uint32_t position = 0; position < source.size();)
    {
        const Match copy = referenceIndex.Find(position);
        const Match local = index->Find(position, 0);
        const uint32_t longest = std::max(copy.length, local.length);
        if (pending.length && pending.length >= longest)
        {
            const uint32_t start = position - 1;
            if (isPendingLocal)
                block.PutLocal(pending.length, start - pending.position);
            else
            {
                const int64_t from = pending.position;
                block.PutReference(pending.length, static_cast<int32_t>(from - (start + ahead)));
                if (CmpIsNear(from, lastCopy, REF_BIAS))
                    ahead = from - start;
                lastCopy = from;
            }
            for (const uint32_t end = start + pending.length; position < end; ++position)
                index->Insert(position);
            pending = {};
            continue;
        }
        if (pending.length)
            block.PutLiteral(source[position - 1]);
        else if (!longest)
            block.PutLiteral(source[position]);
        index->Insert(position);
        isPendingLocal = local.length >= copy.length;
        pending = isPendingLocal ? local : copy;
        ++position;
    }
    block.Finish();
}
