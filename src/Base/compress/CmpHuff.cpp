#include "Base/compress/CmpHuff.h"

#include "Base/Error/Check.h"

#include <algorithm>

namespace
{
constexpr uint32_t COUNT_BITS = 16;
constexpr size_t MAX_RUN = 8;

// The code lengths of a table are coded as runs: symbol (run - 1) * 32 + length. The code for them is fixed.
constexpr std::array<uint8_t, MAX_RUN* 32> RUN_CODE_LENGTHS = {
    4,  10, 10, 7,  6,  6,  5,  4,  3,  3,  3,  4,  4,  7,  11, 15, 15, 15, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16,
    16, 16, 16, 6,  16, 13, 9,  8,  7,  7,  7,  6,  5,  5,  6,  6,  10, 13, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16,
    16, 16, 16, 16, 16, 16, 6,  16, 16, 10, 10, 10, 9,  8,  7,  7,  6,  8,  8,  11, 14, 16, 16, 16, 16, 16, 16, 16, 16,
    16, 16, 16, 16, 16, 16, 16, 16, 16, 9,  16, 16, 9,  11, 10, 10, 9,  9,  8,  8,  11, 11, 14, 16, 16, 16, 16, 16, 16,
    16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 10, 16, 16, 12, 11, 11, 12, 10, 9,  9,  10, 11, 13, 15, 16, 16, 16,
    16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 9,  16, 16, 16, 11, 11, 12, 12, 10, 10, 11, 15, 15, 16,
    16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 10, 16, 16, 16, 13, 16, 14, 12, 11, 10, 12,
    16, 15, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 5,  16, 16, 16, 13, 11, 13, 12,
    9,  10, 15, 16, 14, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16,
};

// Gives out the codes: within a length, by rising symbol number from the highest free code down.
constexpr void AssignCodes(std::span<const uint8_t> lengths, std::span<CmpHuffCode> codes)
{
    int64_t next = 0;
    for (uint8_t length = 1; length <= CMP_MAX_CODE_LENGTH; ++length)
    {
        next = 2 * next + 1;
        for (size_t symbol = 0; symbol < lengths.size(); ++symbol)
            if (lengths[symbol] == length)
                codes[symbol] = {static_cast<uint32_t>(next--), length};
    }
}

constexpr auto RUN_CODES = []
{
    std::array<CmpHuffCode, RUN_CODE_LENGTHS.size()> codes;
    AssignCodes(RUN_CODE_LENGTHS, codes);
    return codes;
}();

constexpr auto RUN_DECODER = []
{
    CmpHuffDecoder decoder{};
    decoder.Init(RUN_CODE_LENGTHS);
    return decoder;
}();
static_assert(RUN_CODES[8].code == 7 && RUN_CODES[9].code == 6 && RUN_CODES[10].code == 5);

// How many symbols get a code of each length; the last depths serve trees that are still too deep.
using LengthCounts = std::array<uint32_t, 64>;

// Builds the tree over the weights, which rise, and counts its leaves by depth.
LengthCounts CountLengths(std::span<const uint64_t> weights)
{
    struct Node
    {
        uint64_t weight;
        int firstChild;     // -1 for a symbol; its second child follows it
    };
    std::array<Node, 2 * CMP_MAX_SYMBOLS> nodes;
    const size_t nodeCount = 2 * weights.size() - 1;
    size_t nextWeight = 0, unmerged = 0;
    for (size_t i = 0; i < nodeCount; ++i)
    {
        const bool canMerge = i - unmerged >= 2;
        const uint64_t merged = canMerge ? nodes[unmerged].weight + nodes[unmerged + 1].weight : 0;
        if (nextWeight < weights.size() && (!canMerge || weights[nextWeight] <= merged))
            nodes[i] = {weights[nextWeight++], -1};
        else
        {
            nodes[i] = {merged, static_cast<int>(unmerged)};
            unmerged += 2;
        }
    }

    LengthCounts counts{};
    std::array<uint8_t, 2 * CMP_MAX_SYMBOLS> depths;
    depths[nodeCount - 1] = 0;
    for (size_t i = nodeCount; i-- > 0;)
    {
        if (nodes[i].firstChild < 0)
            ++counts[depths[i]];
        else
            depths[static_cast<size_t>(nodes[i].firstChild)] = depths[static_cast<size_t>(nodes[i].firstChild) + 1] =
                static_cast<uint8_t>(depths[i] + 1);
    }
    return counts;
}

// Moves symbols up from below the greatest length, as JPEG does (ISO/IEC 10918-1, K.3). The code stays complete.
void LimitLengths(LengthCounts& counts)
{
    for (size_t deepest = counts.size() - 1; deepest > CMP_MAX_CODE_LENGTH; --deepest)
        while (counts[deepest] > 0)
        {
            size_t split = deepest - 2;
            while (counts[split] == 0)
                --split;
            counts[deepest] -= 2;
            counts[deepest - 1] += 1;
            counts[split + 1] += 2;
            counts[split] -= 1;
        }
}

// The lengths of the used symbols' codes: the more frequent, the shorter.
void ChooseLengths(std::span<const uint32_t> frequencies, std::span<uint8_t> lengths)
{
    struct Used
    {
        uint32_t frequency;
        uint32_t symbol;
    };
    std::array<Used, CMP_MAX_SYMBOLS> used;
    size_t usedCount = 0;
    for (uint32_t symbol = 0; symbol < frequencies.size(); ++symbol)
        if (frequencies[symbol])
            used[usedCount++] = {frequencies[symbol], symbol};
    if (usedCount < 2)
        return;
    std::sort(used.begin(), used.begin() + static_cast<ptrdiff_t>(usedCount),
              [](const Used& a, const Used& b)
              { return a.frequency != b.frequency ? a.frequency > b.frequency : a.symbol < b.symbol; });

    std::array<uint64_t, CMP_MAX_SYMBOLS> weights;
    for (size_t i = 0; i < usedCount; ++i)
        weights[i] = used[usedCount - 1 - i].frequency;
    LengthCounts counts = CountLengths(std::span(weights).first(usedCount));
    LimitLengths(counts);

    size_t next = 0;
    for (uint8_t length = 1; length <= CMP_MAX_CODE_LENGTH; ++length)
        for (uint32_t i = 0; i < counts[length]; ++i)
            lengths[used[next++].symbol] = length;
}

// The runs go from the last symbol down to the first.
void WriteLengths(CmpWordWriter& writer, std::span<const uint8_t> lengths)
{
    writer.Write(COUNT_BITS, static_cast<uint32_t>(lengths.size()));
    for (size_t left = lengths.size(); left > 0;)
    {
        const uint8_t length = lengths[left - 1];
        size_t run = 1;
        while (run < left && run < MAX_RUN && lengths[left - 1 - run] == length)
            ++run;
        const CmpHuffCode& code = RUN_CODES[(run - 1) * 32 + length];
        writer.Write(code.length, code.code);
        left -= run;
    }
}
}

CmpHuffEncoder CmpHuffBuildTable(std::span<const uint32_t> frequencies, CmpWordWriter* writer)
{
    CmpHuffEncoder encoder;
    if (!ED_CHECK(frequencies.size() <= CMP_MAX_SYMBOLS))
        return encoder;
    while (!frequencies.empty() && frequencies.back() == 0)
        frequencies = frequencies.first(frequencies.size() - 1);
    encoder.count = frequencies.size();

    std::array<uint8_t, CMP_MAX_SYMBOLS> buffer{};
    const std::span lengths = std::span(buffer).first(encoder.count);
    ChooseLengths(frequencies, lengths);
    AssignCodes(lengths, encoder.codes);
    if (writer)
        WriteLengths(*writer, lengths);
    return encoder;
}

bool CmpHuffReadTable(CmpWordReader& reader, size_t alphabetSize, CmpHuffDecoder& decoder)
{
    const size_t count = reader.Read(COUNT_BITS);
    if (count > alphabetSize)
        return false;

    std::array<uint8_t, CMP_MAX_SYMBOLS> lengths{};
    bool anyLength = false;
    for (size_t left = count; left > 0;)
    {
        const auto [symbol, bits] = RUN_DECODER.Decode(static_cast<uint32_t>(reader.Window() >> 32));
        reader.Skip(bits);
        const size_t run = static_cast<size_t>(symbol) / 32 + 1;
        const auto length = static_cast<uint8_t>(symbol % 32);
        if (run > left)
            return false;
        left -= run;
        std::fill_n(lengths.begin() + static_cast<ptrdiff_t>(left), run, length);
        anyLength |= length > 0;
    }
    if (count == 0 || anyLength)
        return decoder.Init(std::span(lengths).first(count));
    decoder.InitSingle(static_cast<uint16_t>(count - 1));
    return true;
}
