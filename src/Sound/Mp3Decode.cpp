#include "Sound/Mp3Decode.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>
#include <string_view>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t LONG_BANDS = 22;
constexpr uint32_t SHORT_BANDS = 13;
constexpr uint32_t WINDOWS = 3;     // of short blocks
constexpr uint32_t RATE_COUNT = 9;

#include "Sound/Mp3Tables.inc"

constexpr float HALF_ROOT = 0.70710677f;
constexpr float FULL_SCALE = 32767;

// ---- Vectors --------------------------------------------------------------------------------------------------------

// Four numbers at once: of four sub-bands, or of four slots.
constexpr size_t LANES = 4;
typedef float Vector __attribute__((vector_size(16)));
typedef int32_t IntVector __attribute__((vector_size(16)));
static_assert(sizeof(Vector) == LANES * sizeof(float));

inline Vector Load(const float* from)
{
    Vector vector;
    std::memcpy(&vector, from, sizeof vector);
    return vector;
}
inline void Store(float* to, Vector vector)
{
    std::memcpy(to, &vector, sizeof vector);
}
inline Vector Reversed(Vector v)
{
    return __builtin_shufflevector(v, v, 3, 2, 1, 0);
}

// Rows become columns.
inline void Transpose(Vector (&v)[LANES])
{
    const Vector a = __builtin_shufflevector(v[0], v[1], 0, 4, 1, 5);
    const Vector b = __builtin_shufflevector(v[0], v[1], 2, 6, 3, 7);
    const Vector c = __builtin_shufflevector(v[2], v[3], 0, 4, 1, 5);
    const Vector d = __builtin_shufflevector(v[2], v[3], 2, 6, 3, 7);
    v[0] = __builtin_shufflevector(a, c, 0, 1, 4, 5);
    v[1] = __builtin_shufflevector(a, c, 2, 3, 6, 7);
    v[2] = __builtin_shufflevector(b, d, 0, 1, 4, 5);
    v[3] = __builtin_shufflevector(b, d, 2, 3, 6, 7);
}

// ---- Cosines that the compiler computes -----------------------------------------------------------------------------

// Of a part of the full circle.
constexpr double Cosine(uint32_t part, uint32_t circle)
{
    part %= circle;
    const double x = 2 * std::numbers::pi * std::min(part, circle - part) / circle;
    double sum = 0, term = 1;
    for (int i = 1; i < 40; i += 2)
    {
        sum += term;
        term *= -x * x / (i * (i + 1));
    }
    return sum;
}

template <uint32_t N>
constexpr auto HALF_SECANTS = []
{
    std::array<float, N / 2> factors = {};
    for (uint32_t i = 0; i < N / 2; ++i)
        factors[i] = static_cast<float>(0.5 / Cosine(2 * i + 1, 4 * N));
    return factors;
}();

// ---- Huffman codes --------------------------------------------------------------------------------------------------

// Codes are looked up by their next bits: an entry is a value, or leads to a table for the bits behind these.
struct CodeEntry
{
    uint16_t value;       // two of four bits, or where that table begins
    uint8_t length;       // of the code's bits that this entry takes
    uint8_t nextBits;     // 0 for a value
};
constexpr uint32_t FIRST_BITS = 8;
constexpr uint32_t MOST_NEXT_BITS = 6;

struct Code
{
    uint32_t bits;
    uint32_t length;
    uint16_t value;
};

// Calls with each code of a book and its index.
template <typename Visit>
constexpr void ForEachCode(std::string_view codes, Visit&& visit)
{
    Code code = {};
    for (const char letter : codes)
        if (letter != ' ')
            code = {code.bits << 1 | (letter == '1'), code.length + 1, code.value};
        else
        {
            visit(code);
            code = {0, 0, static_cast<uint16_t>(code.value + 1)};
        }
    visit(code);
}

// Whatever bits come, they begin with one code and no more.
constexpr bool IsComplete(std::string_view codes)
{
    constexpr uint32_t ALL = 1 << 20;
    uint32_t filled = 0;
    ForEachCode(codes, [&](const Code& code) { filled += ALL >> code.length; });
    return filled == ALL;
}
static_assert(std::ranges::all_of(CODE_BOOKS, [](const CodeBook& book) { return IsComplete(book.codes); }));
static_assert(std::ranges::all_of(QUAD_BOOKS, IsComplete));

class CodeTable
{
public:
    CodeTable() = default;
    explicit CodeTable(const std::vector<Code>& codes) { Add(codes, 0, FIRST_BITS); }

    uint32_t Read(Mp3Bits& bits) const
    {
        CodeEntry entry = m_entries[bits.Peek(FIRST_BITS)];
        while (entry.nextBits)
            [[unlikely]]
            {
                bits.Skip(entry.length);
                entry = m_entries[entry.value + bits.Peek(entry.nextBits)];
            }
        bits.Skip(entry.length);
        return entry.value;
    }

private:
    // The codes begin with the same bits, which are passed over. Answers where their table begins.
    size_t Add(const std::vector<Code>& codes, uint32_t passed, uint32_t width)
    {
        const size_t start = m_entries.size();
        m_entries.resize(start + (size_t{1} << width));
        std::vector<std::vector<Code>> longer(size_t{1} << width);
        for (const Code& code : codes)
        {
            const uint32_t left = code.length - passed;
            const uint32_t rest = code.bits & ((1u << left) - 1);
            if (left > width)
                longer[rest >> (left - width)].push_back(code);
            else
                std::fill_n(m_entries.begin() + static_cast<ptrdiff_t>(start + (size_t{rest} << (width - left))),
                            size_t{1} << (width - left), CodeEntry{code.value, static_cast<uint8_t>(left), 0});
        }
        for (size_t i = 0; i < longer.size(); ++i)
        {
            if (longer[i].empty())
                continue;
            const uint32_t longest = std::ranges::max(longer[i], {}, &Code::length).length - passed - width;
            const uint32_t next = std::min(longest, MOST_NEXT_BITS);
            const size_t there = Add(longer[i], passed + width, next);
            m_entries[start + i] = {static_cast<uint16_t>(there), static_cast<uint8_t>(width),
                                    static_cast<uint8_t>(next)};
        }
        return start;
    }

    std::vector<CodeEntry> m_entries;
};

// ---- How the values of a granule lie in the stream ------------------------------------------------------------------

// Bands of long blocks, then of short ones, of which each window stands by itself.
struct Layout
{
    uint32_t longCount;
    uint32_t count;
    uint16_t edges[MP3_MOST_SEGMENTS + 1];
};
enum BlockKind
{
    LONG,
    SHORT,
    MIXED
};

constexpr Layout MakeLayout(uint32_t rate, BlockKind kind)
{
    constexpr uint32_t SHORT_BEHIND_LONG = 3;
    const uint32_t longInMixed = rate < 3 ? 8 : 6;
    Layout layout = {};
    layout.longCount = kind == LONG ? LONG_BANDS : kind == MIXED ? longInMixed : 0;
    for (uint32_t band = 0; band < layout.longCount; ++band)
        layout.edges[++layout.count] = LONG_EDGES[rate][band + 1];
    for (uint32_t band = kind == MIXED ? SHORT_BEHIND_LONG : 0; band < SHORT_BANDS && kind != LONG; ++band)
        for (uint32_t window = 0; window < WINDOWS; ++window, ++layout.count)
            layout.edges[layout.count + 1] = static_cast<uint16_t>(
                layout.edges[layout.count] + SHORT_EDGES[rate][band + 1] - SHORT_EDGES[rate][band]);
    return layout;
}
constexpr auto LAYOUTS = []
{
    std::array<std::array<Layout, 3>, RATE_COUNT> layouts = {};
    for (uint32_t rate = 0; rate < RATE_COUNT; ++rate)
        for (const BlockKind kind : {LONG, SHORT, MIXED})
            layouts[rate][kind] = MakeLayout(rate, kind);
    return layouts;
}();
static_assert(
    []
    {
        for (const auto& layouts : LAYOUTS)
            for (const Layout& layout : layouts)
                if (layout.edges[layout.count] != MP3_VALUES)
                    return false;
        return true;
    }(),
    "the bands hold all values");

bool IsShort(const Mp3Part& part)
{
    return part.hasSwitched && part.blockType == 2;
}
BlockKind KindOf(const Mp3Part& part)
{
    return !IsShort(part) ? LONG : part.isMixed ? MIXED : SHORT;
}

// ---- Tables that are made once --------------------------------------------------------------------------------------

// Gains are powers of the fourth root of two.
constexpr int32_t LEAST_GAIN = -400, MOST_GAIN = 60;
constexpr int32_t USUAL_GAIN = 210;
constexpr uint32_t MOST_VALUE = 15 + (1 << 13);

struct Tables
{
    CodeTable pairs[std::size(CODE_BOOKS)];
    CodeTable quads[std::size(QUAD_BOOKS)];
    float powers[MOST_VALUE];     // x^(4/3)
    float gains[MOST_GAIN - LEAST_GAIN];
    Vector windows[4][2 * MP3_SLOTS];     // by block type; the lanes are sub-bands
    Vector shortWindow[2 * MP3_SLOTS / WINDOWS];
    Vector synthesis[MP3_SUBBANDS / 2 + 1][2][16];     // below: by output and its mirror image
};
const Tables* s_tables = nullptr;

// Which of the 18 results of a long transform is its output at a place.
constexpr uint32_t ResultAt(uint32_t place)
{
    return place < 9 ? 9 + place : place < 27 ? 26 - place : place - 27;
}

double LongWindow(uint32_t type, uint32_t place)
{
    const auto sine = [](uint32_t index, uint32_t length)
    { return std::sin(std::numbers::pi / length * (index + 0.5)); };
    constexpr uint32_t SHORT_LENGTH = 12;
    // The window of type 3 is that of type 1 backwards.
    if (type == 3)
        return LongWindow(1, 35 - place);
    if (type != 1 || place < 18)
        return sine(place, 36);
    return place < 24 ? 1 : place < 30 ? sine(place - 18, SHORT_LENGTH) : 0;
}

// Every second sample of every second sub-band is upside down.
Vector Turned(float value, uint32_t place)
{
    const float other = place % 2 ? -value : value;
    return Vector{value, other, value, other};
}

void MakeWindows(Tables& tables)
{
    for (uint32_t type = 0; type < 4; ++type)
        for (uint32_t place = 0; place < 2 * MP3_SLOTS; ++place)
        {
            const uint32_t result = ResultAt(place);
            const double sign = place < 9 ? 1 : -1;
            const double factor = 0.5 / std::cos(std::numbers::pi / 72 * (2 * result + 1));
            tables.windows[type][place] =
                Turned(static_cast<float>(sign * factor * LongWindow(type, place)), place % MP3_SLOTS);
        }
    for (uint32_t place = 0; place < std::size(tables.shortWindow); ++place)
        tables.shortWindow[place] = Vector{} + static_cast<float>(std::sin(std::numbers::pi / 12 * (place + 0.5)));
}

float SynthesisWindow(uint32_t index)
{
    const uint32_t mirrored = index <= 256 ? index : 512 - index;
    const auto value = static_cast<float>(SYNTHESIS_WINDOW[mirrored]) * (FULL_SCALE / 65536);
    return index > 256 && index % 64 ? -value : value;
}

// The wave of a slot has 64 values, which are 32 cosine sums with signs: sums 16 to 31, 0, then -31 to 0 and back to
// -15. An output and its mirror image take the same sums, so both are made at once.
void MakeSynthesis(Tables& tables)
{
    for (uint32_t output = 0; output <= MP3_SUBBANDS / 2; ++output)
        for (uint32_t i = 0; i < 8; ++i)
        {
            const uint32_t mirror = MP3_SUBBANDS - output;
            auto& [own, other] = tables.synthesis[output];
            own[2 * i] = Vector{} + (output < 16 ? SynthesisWindow(64 * i + output) : 0);
            own[2 * i + 1] = Vector{} - SynthesisWindow(64 * i + 32 + output);
            other[2 * i] = Vector{} - SynthesisWindow(64 * i + mirror);
            other[2 * i + 1] = Vector{} - (output ? SynthesisWindow(64 * i + 32 + mirror) : 0);
        }
}

// ---- Scale factors --------------------------------------------------------------------------------------------------

// What intensity stereo needs to know of the right channel's: the value that means "not this band", where it is one.
constexpr uint8_t NO_SUCH_SCALE = 0xFF;
using ScaleEnds = uint8_t[MP3_MOST_SEGMENTS];

void ReadScales1(Mp3Bits& bits, const Mp3Part& part, BlockKind kind, uint32_t kept, uint8_t* scales)
{
    constexpr uint8_t LOWER[] = {11, 18, 17};     // segments with the first length
    constexpr uint8_t ALL[] = {21, 36, 35};
    constexpr uint8_t GROUPS[] = {0, 6, 11, 16, 21};
    const auto& lengths = SCALE_BITS[part.scaleBits];
    if (kind != LONG)
        kept = 0;
    for (uint32_t group = 0, i = 0; i < ALL[kind]; ++i)
    {
        group += kind == LONG && i == GROUPS[group + 1];
        if (!(kept & 8 >> group))
            scales[i] = static_cast<uint8_t>(bits.Read(lengths[i < LOWER[kind] ? 0 : 1]));
    }
    scales[ALL[kind]] = scales[ALL[kind] + 1] = scales[ALL[kind] + 2] = 0;
}

// Answers whether there is emphasis.
bool ReadScales2(Mp3Bits& bits, const Mp3Part& part, BlockKind kind, bool isIntensity, uint8_t* scales, ScaleEnds& ends)
{
    const uint32_t wanted = isIntensity ? part.scaleBits / 2 : part.scaleBits;
    const ScaleRow* row = isIntensity ? INTENSITY_SCALE_ROWS : SCALE_ROWS;
    uint32_t start = 0;
    for (; wanted >= row->end; ++row)
        start = row->end;
    uint32_t digits = wanted - start;
    uint32_t lengths[4];
    for (size_t i = 4; i-- > 0; digits /= row->digits[i])
        lengths[i] = digits % row->digits[i];

    std::fill_n(scales, MP3_MOST_SEGMENTS, uint8_t{0});
    std::fill(std::begin(ends), std::end(ends), NO_SUCH_SCALE);
    uint32_t at = 0;
    for (size_t i = 0; i < 4; ++i)
        for (uint32_t left = row->counts[kind][i]; left > 0; --left, ++at)
        {
            scales[at] = static_cast<uint8_t>(bits.Read(lengths[i]));
            ends[at] = lengths[i] ? static_cast<uint8_t>((1 << lengths[i]) - 1) : NO_SUCH_SCALE;
        }
    return row->preEmphasis;
}

// ---- Values ---------------------------------------------------------------------------------------------------------

// The sign is the next bit, unless the value is 0.
inline float ReadSigned(Mp3Bits& bits, float value)
{
    const uint32_t sign = bits.Peek(1) << 31;
    bits.Skip(value != 0);
    return std::bit_cast<float>(std::bit_cast<uint32_t>(value) ^ sign);
}

template <bool HAS_MORE>
void ReadPairs(Mp3Bits& bits, const CodeTable& table, uint32_t moreBits, float* out, const float* end)
{
    constexpr uint32_t LARGEST = 15;
    const float* powers = s_tables->powers;
    const auto read = [&](uint32_t value)
    {
        if (HAS_MORE && value == LARGEST) [[unlikely]]
        {
            value += bits.Peek(moreBits);
            bits.Skip(moreBits);
        }
        return ReadSigned(bits, powers[value]);
    };
    for (; out < end; out += 2)
    {
        bits.Fill();
        const uint32_t pair = table.Read(bits);
        out[0] = read(pair >> 4);
        out[1] = read(pair & 15);
    }
}

// Reads all values of a part, without their scale. Answers how many there are; behind them are zeros.
size_t ReadValues(Mp3Bits& bits, const Mp3Frame& frame, const Mp3Part& part, size_t endOfPart, float* values)
{
    const size_t bigEnd = std::min<size_t>(part.bigPairs * 2, MP3_VALUES);
    size_t ends[] = {0, 0, bigEnd};
    if (part.hasSwitched)
        ends[0] = FIRST_REGIONS[frame.rate][part.blockType == 2 ? 0 : 1], ends[1] = MP3_VALUES;
    else
    {
        const uint32_t first = part.regions[0] + 1u;
        ends[0] = LONG_EDGES[frame.rate][std::min(first, LONG_BANDS)];
        ends[1] = LONG_EDGES[frame.rate][std::min(first + part.regions[1] + 1, LONG_BANDS)];
    }
    size_t at = 0;
    for (size_t region = 0; region < std::size(ends); ++region)
    {
        const size_t end = std::clamp(ends[region], at, bigEnd);
        const PairTable& table = PAIR_TABLES[part.tables[region]];
        if (table.book == NO_BOOK)
            std::fill(values + at, values + end, 0.0f);
        else if (table.moreBits)
            ReadPairs<true>(bits, s_tables->pairs[table.book], table.moreBits, values + at, values + end);
        else
            ReadPairs<false>(bits, s_tables->pairs[table.book], 0, values + at, values + end);
        at = end;
    }
    for (; at + 4 <= MP3_VALUES && bits.Position() < endOfPart; at += 4)
    {
        bits.Fill();
        const uint32_t quad = s_tables->quads[part.quadBook].Read(bits);
        for (uint32_t i = 0; i < 4; ++i)
            values[at + i] = ReadSigned(bits, quad & 8 >> i ? 1.0f : 0.0f);
    }
    std::fill(values + at, values + MP3_VALUES, 0.0f);
    return at;
}

void Scale(const Mp3Part& part, const Layout& layout, const uint8_t* scales, bool preEmphasis, size_t count,
           float* values)
{
    const uint32_t shift = part.hasCoarseScales ? 2 : 1;
    for (uint32_t i = 0; i < layout.count && layout.edges[i] < count; ++i)
    {
        int32_t gain = part.gain - USUAL_GAIN;
        if (i < layout.longCount)
            gain -= (scales[i] + (preEmphasis ? PRE_EMPHASIS[i] : 0)) << shift;
        else
            gain -= (scales[i] << shift) + 8 * part.windowGains[(i - layout.longCount) % WINDOWS];
        const float factor = s_tables->gains[gain - LEAST_GAIN];
        for (size_t value = layout.edges[i]; value < layout.edges[i + 1]; ++value)
            values[value] *= factor;
    }
}

// ---- Stereo ---------------------------------------------------------------------------------------------------------

void Unmix(float* left, float* right, size_t from, size_t to)
{
    for (size_t i = from; i < to; ++i)
    {
        const float middle = left[i] * HALF_ROOT, side = right[i] * HALF_ROOT;
        left[i] = middle + side;
        right[i] = middle - side;
    }
}

// How loud each side is, by the position that the right channel's scale factor tells.
std::pair<float, float> Balance(uint32_t position, bool isVersion1, bool isCoarse)
{
    if (isVersion1)
    {
        constexpr uint32_t RIGHTMOST = 6;
        if (position >= RIGHTMOST)
            return {1.0f, 0.0f};
        const float ratio = std::tan(static_cast<float>(position) * std::numbers::pi_v<float> / 12);
        return {ratio / (1 + ratio), 1 / (1 + ratio)};
    }
    const float less = std::pow(isCoarse ? HALF_ROOT : 0.8408964f, static_cast<float>((position + 1) / 2));
    return position % 2 ? std::pair(less, 1.0f) : std::pair(1.0f, less);
}

// Above its last value the right channel is a copy of the left one, band by band with a balance of its own.
void SpreadIntensity(const Mp3Frame& frame, const Mp3Part& part, const Layout& layout, const uint8_t* scales,
                     const ScaleEnds& ends, float* left, float* right)
{
    const bool isVersion1 = frame.granules == 2;
    const uint32_t middle = isVersion1 ? 3 : 0;
    const auto hasValues = [&](uint32_t band)
    {
        return std::any_of(right + layout.edges[band], right + layout.edges[band + 1],
                           [](float value) { return value != 0; });
    };
    bool isSilent[WINDOWS] = {true, true, true};
    for (uint32_t i = layout.count; i-- > 0;)
    {
        const size_t from = layout.edges[i], to = layout.edges[i + 1];
        bool isCopy;
        if (i >= layout.longCount)
            isCopy = isSilent[(i - layout.longCount) % WINDOWS] &= !hasValues(i);
        else
            isCopy = isSilent[0] = isSilent[0] && isSilent[1] && isSilent[2] && !hasValues(i);

        // The last band has no position: it goes with the one before it, or lies in the middle where that is no copy.
        const uint32_t step = i < layout.longCount ? 1 : WINDOWS;
        const bool isLast = i + step >= layout.count;
        const uint32_t source = isLast ? i - step : i;
        const bool isInMiddle = isLast && isCopy && hasValues(source);
        if (isCopy && (isInMiddle || scales[source] != ends[source]))
        {
            const auto [l, r] = Balance(isInMiddle ? middle : scales[source], isVersion1, part.scaleBits & 1);
            for (size_t value = from; value < to; ++value)
            {
                right[value] = left[value] * r;
                left[value] *= l;
            }
        }
        else if (frame.middleSide)
            Unmix(left, right, from, to);
    }
}

// ---- From bands to time ---------------------------------------------------------------------------------------------

// The windows of short blocks are put into one another: of each sub-band first the lowest values of all three.
void Interleave(const Layout& layout, float* values)
{
    float ordered[MP3_VALUES];
    for (uint32_t i = layout.longCount; i < layout.count; i += WINDOWS)
    {
        const size_t start = layout.edges[i], width = layout.edges[i + 1] - start;
        for (size_t value = 0; value < width; ++value)
            for (size_t window = 0; window < WINDOWS; ++window)
                ordered[start + WINDOWS * value + window] = values[start + window * width + value];
    }
    const size_t start = layout.edges[layout.longCount];
    std::copy(ordered + start, ordered + MP3_VALUES, values + start);
}

// What leaked from each sub-band into its neighbour goes back.
void TakeBackLeaks(float* values, size_t subbands)
{
    constexpr auto FACTORS = []
    {
        // 1 / sqrt(1 + c^2), by Newton's method.
        std::array<std::array<float, 8>, 2> factors = {};
        for (size_t i = 0; i < 8; ++i)
        {
            const double square = 1 + LEAKS[i] * LEAKS[i];
            double root = 1;
            for (int step = 0; step < 20; ++step)
                root = (root + square / root) / 2;
            factors[0][i] = static_cast<float>(1 / root);
            factors[1][i] = static_cast<float>(LEAKS[i] / root);
        }
        return factors;
    }();
    for (size_t edge = MP3_SLOTS; edge < subbands * MP3_SLOTS; edge += MP3_SLOTS)
        for (size_t i = 0; i < 8; i += LANES)
        {
            float* below = values + edge - LANES - i;
            float* above = values + edge + i;
            const Vector own = Load(&FACTORS[0][i]), leak = Load(&FACTORS[1][i]);
            const Vector a = Reversed(Load(below)), b = Load(above);
            Store(below, Reversed(a * own - b * leak));
            Store(above, b * own + a * leak);
        }
}

// Sums of cosines: out[n] = sum of in[m] * cos(pi m (2n + 1) / 18).
inline void Cosines9(const Vector (&in)[9], Vector (&out)[9])
{
    constexpr auto COSINES = []
    {
        std::array<std::array<float, 9>, 4> cosines = {};
        for (uint32_t n = 0; n < 4; ++n)
            for (uint32_t m = 0; m < 9; ++m)
                cosines[n][m] = static_cast<float>(Cosine(m * (2 * n + 1), 36));
        return cosines;
    }();
#pragma GCC unroll 4
    for (size_t n = 0; n < 4; ++n)
    {
        const auto& c = COSINES[n];
        const Vector even = in[0] + in[2] * c[2] + in[4] * c[4] + in[6] * c[6] + in[8] * c[8];
        const Vector odd = in[1] * c[1] + in[3] * c[3] + in[5] * c[5] + in[7] * c[7];
        out[n] = even + odd;
        out[8 - n] = even - odd;
    }
    out[4] = in[0] - in[2] + in[4] - in[6] + in[8];
}

using Overlap = float (&)[MP3_SLOTS][LANES];

// The transform of long blocks for four sub-bands. The window makes up for what the results lack (ResultAt).
void TransformLong(const Vector (&in)[MP3_SLOTS], uint32_t type, Overlap overlap, Vector* out)
{
    Vector even[9], odd[9], evenSums[9], oddSums[9];
    even[0] = in[0];
    odd[0] = in[1] + in[0];
#pragma GCC unroll 8
    for (size_t i = 1; i < 9; ++i)
    {
        even[i] = in[2 * i] + in[2 * i - 1];
        odd[i] = in[2 * i + 1] + in[2 * i] + in[2 * i - 1] + in[2 * i - 2];
    }
    Cosines9(even, evenSums);
    Cosines9(odd, oddSums);
    Vector results[MP3_SLOTS];
#pragma GCC unroll 9
    for (size_t n = 0; n < 9; ++n)
    {
        const Vector sum = oddSums[n] * HALF_SECANTS<9 * 2>[n];
        results[n] = evenSums[n] + sum;
        results[17 - n] = evenSums[n] - sum;
    }
    const auto& window = s_tables->windows[type];
#pragma GCC unroll 18
    for (size_t i = 0; i < MP3_SLOTS; ++i)
    {
        out[i] = results[ResultAt(static_cast<uint32_t>(i))] * window[i] + Load(overlap[i]);
        Store(overlap[i], results[ResultAt(static_cast<uint32_t>(i + MP3_SLOTS))] * window[i + MP3_SLOTS]);
    }
}

// That of short blocks: three transforms, one after the other in the middle.
void TransformShort(const Vector (&in)[MP3_SLOTS], Overlap overlap, Vector* out)
{
    constexpr size_t RESULTS = 6;
    constexpr auto COSINES = []
    {
        std::array<std::array<float, RESULTS>, RESULTS> cosines = {};
        for (uint32_t n = 0; n < RESULTS; ++n)
            for (uint32_t k = 0; k < RESULTS; ++k)
                cosines[n][k] = static_cast<float>(Cosine((2 * n + 1) * (2 * k + 1), 48));
        return cosines;
    }();
    Vector both[2 * MP3_SLOTS] = {};
    for (size_t window = 0; window < WINDOWS; ++window)
    {
        Vector results[RESULTS] = {};
        for (size_t n = 0; n < RESULTS; ++n)
            for (size_t k = 0; k < RESULTS; ++k)
                results[n] += in[WINDOWS * k + window] * COSINES[n][k];
        Vector* place = both + RESULTS * (window + 1);
        for (size_t i = 0; i < 2 * RESULTS; ++i)
        {
            const Vector result = i < 3 ? results[i + 3] : i < 9 ? -results[8 - i] : -results[i - 9];
            place[i] += result * s_tables->shortWindow[i];
        }
    }
    for (uint32_t i = 0; i < MP3_SLOTS; ++i)
    {
        const Vector turned = Turned(1, i);
        out[i] = both[i] * turned + Load(overlap[i]);
        Store(overlap[i], both[i + MP3_SLOTS] * turned);
    }
}

// The samples of each sub-band, from a slot on.
using Subbands = float (&)[MP3_SUBBANDS][Mp3Channel::ROOM];

void TransformBands(const Mp3Part& part, const float* values, size_t subbands, Mp3Channel& channel, Subbands samples,
                    size_t slot)
{
    constexpr size_t ROUND_SLOTS = (MP3_SLOTS + LANES - 1) / LANES * LANES;
    const uint32_t type = part.hasSwitched ? part.blockType : 0;
    for (size_t group = 0; group < MP3_SUBBANDS / LANES; ++group)
    {
        Overlap overlap = channel.overlap[group];
        Vector out[ROUND_SLOTS] = {};
        if (group * LANES < subbands)
        {
            Vector in[MP3_SLOTS];
            for (size_t i = 0; i < ROUND_SLOTS; i += LANES)
            {
                Vector rows[LANES];
                for (size_t lane = 0; lane < LANES; ++lane)
                    rows[lane] = Load(values + (group * LANES + lane) * MP3_SLOTS + i);
                Transpose(rows);
                std::copy_n(rows, std::min(LANES, MP3_SLOTS - i), in + i);
            }
            const auto transform = [&](uint32_t which, Overlap from, Vector* to)
            { which == 2 ? TransformShort(in, from, to) : TransformLong(in, which, from, to); };
            if (group == 0 && type != 0 && part.isMixed)
            {
                // The two lowest sub-bands are long ones.
                float other[MP3_SLOTS][LANES];
                std::copy_n(&overlap[0][0], MP3_SLOTS * LANES, &other[0][0]);
                Vector longOut[ROUND_SLOTS];
                transform(0, other, longOut);
                transform(type, overlap, out);
                for (size_t i = 0; i < MP3_SLOTS; ++i)
                {
                    out[i] = __builtin_shufflevector(longOut[i], out[i], 0, 1, 6, 7);
                    std::copy_n(other[i], 2, overlap[i]);
                }
            }
            else
                transform(type, overlap, out);
        }
        else
            for (size_t i = 0; i < MP3_SLOTS; ++i)
            {
                out[i] = Load(overlap[i]);
                Store(overlap[i], Vector{});
            }

        for (size_t i = 0; i < ROUND_SLOTS; i += LANES)
        {
            Vector rows[LANES] = {out[i], out[i + 1], out[i + 2], out[i + 3]};
            Transpose(rows);
            for (size_t lane = 0; lane < LANES; ++lane)
                Store(&samples[group * LANES + lane][slot + i], rows[lane]);
        }
    }
}

// ---- From sub-bands to samples --------------------------------------------------------------------------------------

// Sums of cosines in place: x[n] = sum of x[k] * cos(pi n (2k + 1) / 2N). Half as many of sums make the even ones,
// half as many of differences the odd ones.
template <size_t N>
[[gnu::always_inline]] inline void SumCosines(Vector* x)
{
    if constexpr (N > 1)
    {
        Vector sums[N / 2], differences[N / 2];
#pragma GCC unroll 16
        for (size_t k = 0; k < N / 2; ++k)
        {
            sums[k] = x[k] + x[N - 1 - k];
            differences[k] = (x[k] - x[N - 1 - k]) * HALF_SECANTS<N>[k];
        }
        SumCosines<N / 2>(sums);
        SumCosines<N / 2>(differences);
#pragma GCC unroll 16
        for (size_t k = 0; k < N / 2; ++k)
        {
            x[2 * k] = sums[k];
            x[2 * k + 1] = k + 1 < N / 2 ? differences[k] + differences[k + 1] : differences[k];
        }
    }
}

// Rounds to whole numbers within 16 bits, which are then the lower half of each lane.
inline IntVector Round(Vector value)
{
    constexpr float MOST = 32767, LEAST = -32768;
    constexpr float ALIGN = 3 << 22;     // beside it a float has no room for fractions
    value = value < MOST ? value : Vector{} + MOST;
    value = value > LEAST ? value : Vector{} + LEAST;
    return std::bit_cast<IntVector>(value + ALIGN);
}

void Synthesize(Subbands samples, size_t slots, Mp3Channel& channel, int16_t* out, size_t stride)
{
    constexpr size_t PAST = Mp3Channel::PAST;
    constexpr size_t HALF = MP3_SUBBANDS / 2;
    for (size_t slot = 0; slot < slots; slot += LANES)
    {
        Vector sums[MP3_SUBBANDS];
        for (size_t i = 0; i < MP3_SUBBANDS; ++i)
            sums[i] = Load(&samples[i][slot]);
        SumCosines<MP3_SUBBANDS>(sums);
        for (size_t i = 0; i < MP3_SUBBANDS; ++i)
            Store(&channel.waves[i][PAST + slot], sums[i]);
    }
    for (size_t slot = 0; slot < slots; slot += LANES)
    {
        IntVector rounded[MP3_SUBBANDS];
        for (size_t i = 0; i <= HALF; ++i)
        {
            const float* even = &channel.waves[i < HALF ? HALF + i : 0][PAST + slot];
            const float* odd = &channel.waves[HALF - i][PAST + slot];
            const auto& [window, mirrorWindow] = s_tables->synthesis[i];
            Vector own = {}, ownOdd = {}, mirror = {}, mirrorOdd = {};
#pragma GCC unroll 8
            for (size_t tap = 0; tap < 16; tap += 2)
            {
                const Vector a = Load(even - tap), b = Load(odd - tap - 1);
                own += a * window[tap];
                ownOdd += b * window[tap + 1];
                mirror += a * mirrorWindow[tap];
                mirrorOdd += b * mirrorWindow[tap + 1];
            }
            rounded[i] = Round(own + ownOdd);
            if (i > 0 && i < HALF)
                rounded[MP3_SUBBANDS - i] = Round(mirror + mirrorOdd);
        }
        for (size_t lane = 0; lane < std::min(LANES, slots - slot); ++lane)
            for (size_t i = 0; i < MP3_SUBBANDS; ++i)
                out[((slot + lane) * MP3_SUBBANDS + i) * stride] = static_cast<int16_t>(rounded[i][lane]);
    }
    for (auto& wave : channel.waves)
        std::copy_n(wave + slots, PAST, wave);
}
}

void Mp3DecodeInit()
{
    auto* tables = new Tables;
    for (size_t i = 0; i < std::size(CODE_BOOKS); ++i)
    {
        std::vector<Code> codes;
        ForEachCode(CODE_BOOKS[i].codes,
                    [&](Code code)
                    {
                        const uint32_t side = CODE_BOOKS[i].side;
                        code.value = static_cast<uint16_t>(code.value / side << 4 | code.value % side);
                        codes.push_back(code);
                    });
        tables->pairs[i] = CodeTable(codes);
    }
    for (size_t i = 0; i < std::size(QUAD_BOOKS); ++i)
    {
        std::vector<Code> codes;
        ForEachCode(QUAD_BOOKS[i], [&](const Code& code) { codes.push_back(code); });
        tables->quads[i] = CodeTable(codes);
    }
    for (uint32_t i = 0; i < MOST_VALUE; ++i)
        tables->powers[i] = static_cast<float>(std::pow(i, 4.0 / 3));
    for (int32_t gain = LEAST_GAIN; gain < MOST_GAIN; ++gain)
        tables->gains[gain - LEAST_GAIN] = static_cast<float>(std::exp2(gain / 4.0));
    MakeWindows(*tables);
    MakeSynthesis(*tables);
    s_tables = tables;
}

void Mp3DecodeFrame(const Mp3Frame& frame, const uint8_t* data, size_t position, Mp3Channel (&channels)[2],
                    int16_t* samples)
{
    constexpr size_t BEYOND = 4;     // transforms look at a few values behind the last
    alignas(32) float subbands[2][MP3_SUBBANDS][Mp3Channel::ROOM];
    for (uint32_t granule = 0; granule < frame.granules; ++granule)
    {
        alignas(32) float values[2][MP3_VALUES + BEYOND] = {};
        ScaleEnds ends;
        size_t used = 0;
        const Layout* layouts[2] = {};
        for (uint32_t i = 0; i < frame.channels; ++i)
        {
            const Mp3Part& part = frame.parts[granule][i];
            const BlockKind kind = KindOf(part);
            const Layout& layout = *(layouts[i] = &LAYOUTS[frame.rate][kind]);
            uint8_t* scales = channels[i].scales;
            const size_t end = position + part.bits;
            Mp3Bits bits(data, position);
            bool preEmphasis = part.preEmphasis;
            if (frame.granules == 2)
            {
                ReadScales1(bits, part, kind, granule ? frame.keptScales[i] : 0, scales);
                std::fill(std::begin(ends), std::end(ends), uint8_t{7});
            }
            else
                preEmphasis = ReadScales2(bits, part, kind, i == 1 && frame.intensity, scales, ends);
            const size_t count = ReadValues(bits, frame, part, end, values[i]);
            Scale(part, layout, scales, preEmphasis, count, values[i]);
            position = end;
            used = IsShort(part) ? MP3_VALUES : std::max(used, count);
        }
        if (frame.channels == 2 && frame.intensity)
            SpreadIntensity(frame, frame.parts[granule][1], *layouts[1], channels[1].scales, ends, values[0],
                            values[1]);
        else if (frame.channels == 2 && frame.middleSide)
            Unmix(values[0], values[1], 0, used);

        // Leaks reach eight values further.
        const size_t bands = std::clamp<size_t>((used + 7) / MP3_SLOTS + 1, 2, MP3_SUBBANDS);
        for (uint32_t i = 0; i < frame.channels; ++i)
        {
            const Mp3Part& part = frame.parts[granule][i];
            if (IsShort(part))
                Interleave(*layouts[i], values[i]);
            else
                TakeBackLeaks(values[i], bands);
            TransformBands(part, values[i], bands, channels[i], subbands[i], granule * MP3_SLOTS);
        }
    }
    for (uint32_t i = 0; i < frame.channels; ++i)
        Synthesize(subbands[i], frame.granules * MP3_SLOTS, channels[i], samples + i, frame.channels);
}
