#include "Graphics/Image/ImgDxt.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgPixel.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace
{
constexpr uint32_t ALL_TRANSPARENT = 0xFFFFFFFF;     // index 3 for every pixel

// Codes of an interpolated part by the pixel's place between the two values.
constexpr uint32_t EIGHT_VALUE_CODES[8] = {1, 7, 6, 5, 4, 3, 2, 0};     // from alpha1 up to alpha0
constexpr uint32_t SIX_VALUE_CODES[6] = {0, 2, 3, 4, 5, 1};             // from alpha0 up to alpha1
constexpr uint32_t CODE_CLEAR = 6, CODE_OPAQUE = 7;                     // of six-value parts

constexpr uint32_t Multiply(uint32_t channel, uint32_t alpha)
{
    return (channel * alpha + 128) / 255;
}

constexpr uint32_t Divide(uint32_t channel, uint32_t alpha)
{
    return std::min(255u, (255 * channel + alpha / 2) / alpha);
}

template <typename Change>
uint32_t MapColor(uint32_t argb, Change&& change)
{
    return (argb & 0xFF000000) | change(ImgRedOf(argb)) << 16 | change(ImgGreenOf(argb)) << 8 | change(ImgBlueOf(argb));
}

// ---- Colour: the encoder judges colours by luma and chroma --------------------------------------------------------
//
// All values are whole numbers below 2^24, so that floats hold them, their sums and their differences exactly. Four
// pixels, or the four colours of a block, go through each step at once.

using Float4 = float __attribute__((vector_size(16)));
using Double4 = double __attribute__((vector_size(32)));
using Int4 = int32_t __attribute__((vector_size(16)));
using Byte4 = uint8_t __attribute__((vector_size(4)));

constexpr float CHROMA_ZERO = 8388480;

struct Rgb4
{
    Float4 red, green, blue;
};

struct Ycc4
{
    Float4 y2, cb, cr;     // luma counts twice, so it is kept doubled
};

Ycc4 ImgDxtToYCbCr(const Rgb4& c)
{
    const Float4 y = 13992.0f * c.red + 47053.0f * c.green + 4748.0f * c.blue;
    return {y + y, 32897.0f * c.blue - 7540.0f * c.red - 25356.0f * c.green + CHROMA_ZERO,
            32897.0f * c.red - 29881.0f * c.green - 3015.0f * c.blue + CHROMA_ZERO};
}

struct Rgb
{
    int32_t red, green, blue;
};

Rgb ImgDxtFromYCbCr(int64_t y, int64_t cb, int64_t cr)
{
    const auto channel = [](int64_t sum) { return static_cast<int32_t>(std::clamp<int64_t>(sum >> 32, 0, 255)); };
    return {channel((y - 13209184) * 65536 + 103197 * cr), channel((y + 5498944) * 65536 - 12272 * cb - 30688 * cr),
            channel((y - 15566416) * 65536 + 121613 * cb)};
}

constexpr uint32_t Pack565(uint32_t red5, uint32_t green6, uint32_t blue5)
{
    return red5 << 11 | green6 << 5 | blue5;
}

// The four values of a channel that two ends give, with four colours or with three.
inline Float4 MixChannel(uint32_t end0, uint32_t end1, bool fourColor)
{
    constexpr Float4 THIRDS0 = {3, 0, 2, 1}, THIRDS1 = {0, 3, 1, 2};
    constexpr Float4 HALVES0 = {2, 0, 1, 1}, HALVES1 = {0, 2, 1, 1};
    const auto e0 = static_cast<float>(end0), e1 = static_cast<float>(end1);
    // The half more keeps the product of a third from falling below the whole number that it stands for.
    const Float4 mixed =
        fourColor ? (THIRDS0 * e0 + THIRDS1 * e1 + 1.5f) * (1.0f / 3) : (HALVES0 * e0 + HALVES1 * e1 + 1) * 0.5f;
    return __builtin_convertvector(__builtin_convertvector(mixed, Int4), Float4);
}

inline Rgb4 MixColors(uint32_t color0, uint32_t color1)
{
    const bool fourColor = color0 > color1;
    return {MixChannel(ImgBltExpandBits<5, 8>(color0 >> 11), ImgBltExpandBits<5, 8>(color1 >> 11), fourColor),
            MixChannel(ImgBltExpandBits<6, 8>(color0 >> 5 & 63), ImgBltExpandBits<6, 8>(color1 >> 5 & 63), fourColor),
            MixChannel(ImgBltExpandBits<5, 8>(color0 & 31), ImgBltExpandBits<5, 8>(color1 & 31), fourColor)};
}

inline Float4 Magnitude(Float4 value)
{
    return reinterpret_cast<Float4>(reinterpret_cast<Int4>(value) & 0x7FFFFFFF);
}

inline Float4 Distance(const Ycc4& points, const Ycc4& palette, uint32_t entry)
{
    return Magnitude(points.y2 - palette.y2[entry]) + Magnitude(points.cb - palette.cb[entry]) +
           Magnitude(points.cr - palette.cr[entry]);
}

template <typename Vector>
auto SumOf(const Vector& v)
{
    return (v[0] + v[1]) + (v[2] + v[3]);
}

// Finds the two colours and the indices of one block: a first guess along the axis on which the pixels differ most,
// then single steps of the colours' channels for as long as they bring the pixels nearer. Where pixels are still far
// off, the two colours are fitted once more, now that it is known which pixels belong to which.
class ColorSearch
{
public:
    ColorSearch(const ImgDxtPixels& pixels, uint32_t alphaThreshold);

    uint32_t PixelCount() const { return m_count; }
    ImgDxtColorPart Run();

private:
    struct Ends
    {
        uint32_t color0, color1;
    };

    // Blocks with transparent pixels put the smaller colour first, others the larger.
    Ends InOrder(Ends ends) const
    {
        const bool smallerFirst = m_count < IMG_DXT_PIXELS;
        return (ends.color0 < ends.color1) == smallerFirst ? ends : Ends{ends.color1, ends.color0};
    }

    Ends FitEndpoints() const;
    bool Nudge(Ends& ends, uint32_t move) const;
    bool Refit(Ends& ends) const;
    bool Try(Ends ends);
    int32_t MeasureError(const Ycc4& palette);
    void Keep(Ends ends, const Rgb4& colors, const Ycc4& palette);

    static constexpr uint32_t MOVES = 6;     // blue, green and red of both colours
    static constexpr uint32_t GROUPS = IMG_DXT_PIXELS / 4;

    const ImgDxtPixels& m_pixels;
    Ycc4 m_points[GROUPS];
    Int4 m_counts[GROUPS];     // all bits set for pixels that count, none for transparent ones
    uint32_t m_count = 0;
    float m_sums[3] = {};     // blue, green and red of the pixels that count
    Float4 m_distances[GROUPS];

    int32_t m_least = INT32_MAX;     // the best result's error
    Ends m_best{};
    uint32_t m_indices = 0;
    Float4 m_uses = {};         // how many pixels have each of its colours
    float m_misses[3] = {};     // what the best result lacks of blue, green and red
};

ColorSearch::ColorSearch(const ImgDxtPixels& pixels, uint32_t alphaThreshold) : m_pixels(pixels)
{
    Int4 count = {};
    Rgb4 sums = {};
    for (uint32_t group = 0; group < GROUPS; ++group)
    {
        Int4 argb;
        std::memcpy(&argb, &pixels[4 * group], sizeof(argb));
        m_counts[group] = (argb >> 24 & 0xFF) >= static_cast<int32_t>(alphaThreshold);
        count -= m_counts[group];
        const auto channel = [&](int shift) { return __builtin_convertvector(argb >> shift & 0xFF, Float4); };
        const auto counted = [&](int shift)
        { return __builtin_convertvector(argb >> shift & 0xFF & m_counts[group], Float4); };
        m_points[group] = ImgDxtToYCbCr({channel(16), channel(8), channel(0)});
        sums.blue += counted(0);
        sums.green += counted(8);
        sums.red += counted(16);
    }
    m_count = static_cast<uint32_t>(SumOf(count));
    m_sums[0] = SumOf(sums.blue);
    m_sums[1] = SumOf(sums.green);
    m_sums[2] = SumOf(sums.red);
}

ColorSearch::Ends ColorSearch::FitEndpoints() const
{
    constexpr float FAR = 1e9f;
    const auto component = [&](uint32_t c, uint32_t group) {
        return c == 0 ? m_points[group].y2 * 0.5f : c == 1 ? m_points[group].cb : m_points[group].cr;
    };

    float low[3], high[3];
    for (uint32_t c = 0; c < 3; ++c)
    {
        Float4 least = Float4{} + FAR, most = Float4{} - FAR;
        for (uint32_t group = 0; group < GROUPS; ++group)
        {
            const Float4 value = component(c, group);
            const Float4 forLeast = m_counts[group] ? value : Float4{} + FAR;
            const Float4 forMost = m_counts[group] ? value : Float4{} - FAR;
            least = forLeast < least ? forLeast : least;
            most = most < forMost ? forMost : most;
        }
        low[c] = std::min(std::min(least[0], least[1]), std::min(least[2], least[3]));
        high[c] = std::max(std::max(most[0], most[1]), std::max(most[2], most[3]));
    }
    const float extents[3] = {2 * (high[0] - low[0]), high[1] - low[1], high[2] - low[2]};
    const auto axis = static_cast<uint32_t>(std::max_element(extents, extents + 3) - extents);

    // A line through the other two components, by least squares against the axis.
    Double4 values[3][GROUPS];
    double means[3];
    for (uint32_t c = 0; c < 3; ++c)
    {
        Double4 sum = {};
        for (uint32_t group = 0; group < GROUPS; ++group)
        {
            const Float4 value = component(c, group);
            values[c][group] = __builtin_convertvector(m_counts[group] ? value : Float4{}, Double4);
            sum += values[c][group];
        }
        means[c] = SumOf(sum) / m_count;
    }
    Double4 spread = {}, products[3] = {};
    for (uint32_t group = 0; group < GROUPS; ++group)
    {
        const Double4 counted = __builtin_convertvector(-m_counts[group], Double4);
        const Double4 x = (values[axis][group] - means[axis]) * counted;
        spread += x * x;
        for (uint32_t c = 0; c < 3; ++c)
            products[c] += x * values[c][group];
    }

    int64_t ends[2][3];
    for (uint32_t c = 0; c < 3; ++c)
    {
        double slope = SumOf(spread) < 1 ? 0 : SumOf(products[c]) / SumOf(spread);
        if (std::fabs(slope) > 100)
            slope = 0;
        const auto at = [&](double x)
        { return static_cast<int64_t>(std::clamp(means[c] + slope * (x - means[axis]), 0.0, 4294967295.0)); };
        ends[0][c] = c == axis ? static_cast<int64_t>(low[c]) : at(low[axis]);
        ends[1][c] = c == axis ? static_cast<int64_t>(high[c]) : at(high[axis]);
    }

    const Rgb first = ImgDxtFromYCbCr(ends[0][0], ends[0][1], ends[0][2]);
    const Rgb last = ImgDxtFromYCbCr(ends[1][0], ends[1][1], ends[1][2]);
    Ends result = {Pack565(first.red * 31 / 255, first.green * 63 / 255, first.blue * 31 / 255),
                   Pack565((last.red * 31 + 254) / 255, (last.green * 63 + 254) / 255, (last.blue * 31 + 254) / 255)};
    if (result.color0 == result.color1)
    {
        if ((result.color1 & 31) < 31)
            ++result.color1;
        else
            --result.color0;
    }
    return InOrder(result);
}

// The pixels' distances from their nearest colours, in all.
int32_t ColorSearch::MeasureError(const Ycc4& palette)
{
    Int4 sum = {};
    for (uint32_t group = 0; group < GROUPS; ++group)
    {
        // In blocks with transparent pixels the fourth colour equals the third.
        Float4 least = Distance(m_points[group], palette, 0);
        for (uint32_t entry = 1; entry < 4; ++entry)
        {
            const Float4 distance = Distance(m_points[group], palette, entry);
            least = distance < least ? distance : least;
        }
        m_distances[group] = least;
        sum += __builtin_convertvector(least, Int4) & m_counts[group];
    }
    return SumOf(sum);
}

// Takes the colours just measured as the result, with the index of each pixel's nearest colour.
void ColorSearch::Keep(Ends ends, const Rgb4& colors, const Ycc4& palette)
{
    // The indices of a group lie in one byte, which each pixel's lane fills a part of.
    constexpr Int4 LOW_BITS = {0x01, 0x04, 0x10, 0x40}, HIGH_BITS = {0x02, 0x08, 0x20, 0x80};
    Int4 parts = {};
    for (uint32_t group = 0; group < GROUPS; ++group)
    {
        const auto isNearest = [&](uint32_t entry)
        { return Distance(m_points[group], palette, entry) == m_distances[group]; };
        const Int4 is0 = isNearest(0), is1 = isNearest(1) & ~is0, is2 = isNearest(2) & ~is0 & ~is1;
        const Int4 index = (LOW_BITS & ~(is0 | is2)) | (HIGH_BITS & ~(is0 | is1));
        parts |= (index | (~m_counts[group] & (LOW_BITS | HIGH_BITS))) << static_cast<int>(8 * group);
    }
    m_best = ends;
    m_indices = static_cast<uint32_t>((parts[0] | parts[1]) | (parts[2] | parts[3]));

    // How many pixels have each colour tells what they miss. Index 3 is that of transparent pixels where there are any.
    const uint32_t low = m_indices & 0x55555555, high = m_indices >> 1 & 0x55555555;
    const auto ones = static_cast<float>(std::popcount(low & ~high)),
               twos = static_cast<float>(std::popcount(high & ~low));
    const float threes = m_count < IMG_DXT_PIXELS ? 0 : static_cast<float>(std::popcount(low & high));
    m_uses = Float4{static_cast<float>(m_count) - ones - twos - threes, ones, twos, threes};
    m_misses[0] = m_sums[0] - SumOf(m_uses * colors.blue);
    m_misses[1] = m_sums[1] - SumOf(m_uses * colors.green);
    m_misses[2] = m_sums[2] - SumOf(m_uses * colors.red);
}

// Moves one channel of one colour of the best result a step toward what the pixels lack. False after the last move.
bool ColorSearch::Nudge(Ends& ends, uint32_t move) const
{
    static constexpr uint32_t STEPS[3] = {1, 1 << 5, 1 << 11};
    static constexpr uint32_t FIELDS[3] = {31, 63 << 5, 31 << 11};
    if (move >= MOVES)
        return false;
    const uint32_t channel = move / 2;
    ends = m_best;
    uint32_t& color = move % 2 ? ends.color1 : ends.color0;
    const uint32_t stepped = m_misses[channel] > 0 ? color + STEPS[channel] : color - STEPS[channel];
    color = (color & ~FIELDS[channel]) | (stepped & FIELDS[channel]);
    ends = InOrder(ends);
    return true;
}

// Finds by least squares which two colours suit the pixels best if these keep their indices. False when there are no
// two such colours.
bool ColorSearch::Refit(Ends& ends) const
{
    // How much of the first colour is in each of the four.
    constexpr Float4 FOUR = {1, 0, 2.0f / 3, 1.0f / 3}, THREE = {1, 0, 0.5f, 0};
    const Float4 shares = m_best.color0 > m_best.color1 ? FOUR : THREE, rests = 1 - shares;
    const float squares0 = SumOf(m_uses * shares * shares), squares1 = SumOf(m_uses * rests * rests),
                products = SumOf(m_uses * shares * rests);
    const float determinant = squares0 * squares1 - products * products;
    constexpr float LEAST_DETERMINANT = 0.01f;     // any less is rounding: all pixels have one colour
    if (determinant < LEAST_DETERMINANT)
        return false;

    Float4 sum0 = {};     // blue, green and red of the pixels, by their shares
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
    {
        Byte4 channels;
        std::memcpy(&channels, &m_pixels[i], sizeof(channels));
        sum0 += shares[m_indices >> (2 * i) & 3] * __builtin_convertvector(channels, Float4);
    }
    const Float4 sum1 = Float4{m_sums[0], m_sums[1], m_sums[2], 0} - sum0;
    const auto pack = [](const Float4& color)
    {
        const auto narrow = [](float channel, float most)
        { return static_cast<uint32_t>(std::clamp(channel * (most / 255) + 0.5f, 0.0f, most)); };
        return Pack565(narrow(color[2], 31), narrow(color[1], 63), narrow(color[0], 31));
    };
    ends = InOrder({pack((sum0 * squares1 - sum1 * products) / determinant),
                    pack((sum1 * squares0 - sum0 * products) / determinant)});
    return ends.color0 != ends.color1;
}

// Takes the colours as the result when they are nearer to the pixels than the best so far.
bool ColorSearch::Try(Ends ends)
{
    const Rgb4 colors = MixColors(ends.color0, ends.color1);
    const Ycc4 palette = ImgDxtToYCbCr(colors);
    const int32_t error = MeasureError(palette);
    if (error >= m_least)
        return false;
    m_least = error;
    Keep(ends, colors, palette);
    return true;
}

ImgDxtColorPart ColorSearch::Run()
{
    const auto goodEnough = static_cast<int32_t>(m_count << 19);     // half a step of luma a pixel
    uint32_t move = 0;
    Ends ends = FitEndpoints();
    do
    {
        if (Try(ends) && move)
            --move;     // a move that helped is tried again
    } while (m_least >= goodEnough && Nudge(ends, move++));
    if (m_least >= goodEnough && Refit(ends))
        Try(ends);
    return {static_cast<uint16_t>(m_best.color0), static_cast<uint16_t>(m_best.color1), m_indices};
}

// ---- Parts as bytes ------------------------------------------------------------------------------------------------

template <typename Part>
Part Load(const uint8_t* bytes)
{
    Part part;
    std::memcpy(&part, bytes, sizeof(part));
    return part;
}

template <typename Part>
void Store(uint8_t* bytes, const Part& part)
{
    std::memcpy(bytes, &part, sizeof(part));
}
}

void ImgBltDxtColorPalette(uint32_t (&palette)[4], ImgDxtColorPart part, bool hasAlphaPart)
{
    const uint32_t color0 = ImgPixel<IMG_RGB_565>::Expand(part.color0) & 0xFFFFFF;
    const uint32_t color1 = ImgPixel<IMG_RGB_565>::Expand(part.color1) & 0xFFFFFF;
    const auto mix = [&](uint32_t weight0, uint32_t weight1)
    {
        uint32_t mixed = 0;
        for (uint32_t shift = 0; shift < 24; shift += 8)
            mixed |= ((color0 >> shift & 0xFF) * weight0 + (color1 >> shift & 0xFF) * weight1 + 1) / (weight0 + weight1)
                     << shift;
        return mixed;
    };
    palette[0] = color0;
    palette[1] = color1;
    if (part.IsFourColor())
    {
        palette[2] = mix(2, 1);
        palette[3] = mix(1, 2);
    }
    else
        palette[2] = palette[3] = mix(1, 1);
    if (hasAlphaPart)
        return;
    for (uint32_t entry = 0; entry < 3; ++entry)
        palette[entry] |= 0xFF000000;
    if (part.IsFourColor())
        palette[3] |= 0xFF000000;
}

void ImgBltDxtAlphaPalette(uint32_t (&palette)[8], ImgDxtAlphaPart part)
{
    const uint32_t alpha0 = part & 0xFF, alpha1 = part >> 8 & 0xFF;
    palette[0] = alpha0;
    palette[1] = alpha1;
    if (alpha0 > alpha1)
    {
        for (uint32_t code = 2; code < 8; ++code)
            palette[code] = ((8 - code) * alpha0 + (code - 1) * alpha1 + 3) / 7;
        return;
    }
    for (uint32_t code = 2; code < 6; ++code)
        palette[code] = ((6 - code) * alpha0 + (code - 1) * alpha1 + 2) / 5;
    palette[CODE_CLEAR] = 0;
    palette[CODE_OPAQUE] = 255;
}

uint32_t ImgBltUnpremultiply(uint32_t argb)
{
    const uint32_t alpha = ImgAlphaOf(argb);
    return alpha && alpha < 255 ? MapColor(argb, [=](uint32_t channel) { return Divide(channel, alpha); }) : argb;
}

ImgDxtColorPart ImgDxtEncodeColor(const ImgDxtPixels& pixels, uint32_t alphaThreshold)
{
    ColorSearch search(pixels, alphaThreshold);
    if (search.PixelCount())
        return search.Run();

    const uint32_t color =
        Pack565(ImgBltReduceBits<8, 5>(ImgRedOf(pixels[0])), ImgBltReduceBits<8, 6>(ImgGreenOf(pixels[0])),
                ImgBltReduceBits<8, 5>(ImgBlueOf(pixels[0])));
    const uint32_t last = std::max(color, 1u);
    return {static_cast<uint16_t>(last - 1), static_cast<uint16_t>(last), ALL_TRANSPARENT};
}

ImgDxtAlphaPart ImgDxtEncodeAlpha4(const ImgDxtPixels& pixels)
{
    ImgDxtAlphaPart part = 0;
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        part |= uint64_t{ImgBltNibbleOfAlpha(ImgAlphaOf(pixels[i]))} << (4 * i);
    return part;
}

ImgDxtAlphaPart ImgDxtEncodeAlpha8(const ImgDxtPixels& pixels)
{
    uint32_t least = 255, most = 0;               // between the ends
    uint32_t leastOfAll = 255, mostOfAll = 0;     // with them
    for (const uint32_t pixel : pixels)
    {
        const uint32_t alpha = ImgAlphaOf(pixel);
        least = std::min(least, alpha ? alpha : 255);
        most = std::max(most, alpha < 255 ? alpha : 0);
        leastOfAll = std::min(leastOfAll, alpha);
        mostOfAll = std::max(mostOfAll, alpha);
    }

    uint32_t alpha0, alpha1;
    uint64_t codes = 0;
    if (most > least && 7 * (most - least) >= 5 * (mostOfAll - leastOfAll))
    {
        alpha0 = mostOfAll;
        alpha1 = leastOfAll;
        const uint32_t range = alpha0 - alpha1;
        for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
            codes |= uint64_t{EIGHT_VALUE_CODES[7 * (ImgAlphaOf(pixels[i]) - alpha1 + range / 14) / range]} << (3 * i);
    }
    else
    {
        alpha0 = std::min(least, 254u);
        alpha1 = std::max(most, alpha0 + 1);
        const uint32_t range = alpha1 - alpha0;
        for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        {
            const uint32_t alpha = ImgAlphaOf(pixels[i]);
            const uint32_t code = alpha == 0     ? CODE_CLEAR
                                  : alpha == 255 ? CODE_OPAQUE
                                                 : SIX_VALUE_CODES[5 * (alpha - alpha0 + range / 10) / range];
            codes |= uint64_t{code} << (3 * i);
        }
    }
    return alpha0 | alpha1 << 8 | codes << 16;
}

void ImgDxtDecodeAlpha4(ImgDxtPixels& pixels, ImgDxtAlphaPart part)
{
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | static_cast<uint32_t>(part >> (4 * i) & 15) * 0x11000000;
}

void ImgDxtDecodeAlpha8(ImgDxtPixels& pixels, ImgDxtAlphaPart part)
{
    uint32_t palette[8];
    ImgBltDxtAlphaPalette(palette, part);
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | palette[part >> (16 + 3 * i) & 7] << 24;
}

uint32_t ImgDxtEncodeBlock(uint8_t* block, ImgDxtPixels& pixels, ImgDxtCoding coding)
{
    if (coding.mode == IMG_DXT_BRIGHTNESS)
        for (uint32_t& pixel : pixels)
            pixel = (pixel & 0xFFFFFF) | std::max({ImgRedOf(pixel), ImgGreenOf(pixel), ImgBlueOf(pixel)}) << 24;

    uint32_t words = 0;
    if (coding.alpha >= IMG_DXT_EXPLICIT)
    {
        const bool isExplicit = coding.alpha == IMG_DXT_EXPLICIT;
        const ImgDxtAlphaPart alpha = isExplicit ? ImgDxtEncodeAlpha4(pixels) : ImgDxtEncodeAlpha8(pixels);
        Store(block, alpha);
        words = 2;
        if (coding.mode == IMG_DXT_ALPHA_ONLY)
            return words;

        // The colour is coded for the alpha that decoding will find.
        if (coding.mode != IMG_DXT_PLAIN)
        {
            if (isExplicit)
                ImgDxtDecodeAlpha4(pixels, alpha);
            else
                ImgDxtDecodeAlpha8(pixels, alpha);
        }
    }

    if (coding.mode == IMG_DXT_PREMULTIPLIED)
        for (uint32_t& pixel : pixels)
            pixel = MapColor(pixel, [a = ImgAlphaOf(pixel)](uint32_t channel) { return Multiply(channel, a); });
    else if (coding.mode == IMG_DXT_BRIGHTNESS)
        for (uint32_t& pixel : pixels)
            pixel = ImgAlphaOf(pixel) ? ImgBltUnpremultiply(pixel) : 0;

    Store(block + 4 * words, ImgDxtEncodeColor(pixels, coding.alpha == IMG_DXT_ONE_BIT ? 128 : 0));
    return words + 2;
}

void ImgDxtDecodeBlock(ImgDxtPixels& pixels, const uint8_t* block, ImgDxtCoding coding)
{
    const bool hasAlphaPart = coding.alpha != IMG_DXT_ONE_BIT;
    if (!ED_CHECK(coding.alpha != IMG_DXT_OPAQUE))
        coding.alpha = IMG_DXT_INTERPOLATED;

    if (coding.mode == IMG_DXT_ALPHA_ONLY)
        std::fill(pixels, pixels + IMG_DXT_PIXELS, 0);
    else
    {
        const auto color = Load<ImgDxtColorPart>(block + (hasAlphaPart ? 8 : 0));
        uint32_t palette[4];
        ImgBltDxtColorPalette(palette, color, hasAlphaPart);
        for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
            pixels[i] = palette[color.indices >> (2 * i) & 3];
    }

    if (coding.alpha == IMG_DXT_EXPLICIT)
        ImgDxtDecodeAlpha4(pixels, Load<ImgDxtAlphaPart>(block));
    else if (coding.alpha == IMG_DXT_INTERPOLATED)
        ImgDxtDecodeAlpha8(pixels, Load<ImgDxtAlphaPart>(block));

    if (coding.mode == IMG_DXT_PREMULTIPLIED)
        for (uint32_t& pixel : pixels)
            pixel = ImgBltUnpremultiply(pixel);
    else if (coding.mode == IMG_DXT_BRIGHTNESS)
        for (uint32_t& pixel : pixels)
            pixel = 0xFF000000 |
                    MapColor(pixel, [a = ImgAlphaOf(pixel)](uint32_t channel) { return Multiply(channel, a); });
}

// The twelfths of the way between two neighbouring values of a channel decide which pair of end values and which of
// the mixes between them come nearest; the channels then agree on one mix.
ImgDxtColorPart ImgDxtSolidBlock(uint32_t color, bool isDxt1)
{
    constexpr uint32_t TWELFTHS = 12;
    uint32_t lower = 0, upper = 0;     // the end colours that belong to places 0 and 12
    uint32_t places = 0, mixed = 0;
    const auto addChannel = [&](uint32_t value, uint32_t bits, uint32_t shift)
    {
        const auto widen = [=](uint32_t v) { return v << (8 - bits) | v >> (2 * bits - 8); };
        const uint32_t below = (value - (value >> bits)) >> (8 - bits);
        const uint32_t place = TWELFTHS * (value - widen(below)) / (widen(below + 1) - widen(below));
        const uint32_t a = below + (place >= 6 ? 1 : 0);
        const uint32_t b = below + ((place >= 2 && place < 6) || place >= 10 ? 1 : 0);
        lower |= a << shift;
        upper |= b << shift;
        if (a != b)
        {
            places += a == below ? place : TWELFTHS - place;
            ++mixed;
        }
    };
    addChannel(ImgBlueOf(color), 5, 0);
    addChannel(ImgGreenOf(color), 6, 5);
    addChannel(ImgRedOf(color), 5, 11);

    uint32_t place = mixed ? (places + mixed / 2) / mixed : 0;
    const bool threeColor = isDxt1 && (!mixed || place == 5 || place == 6);
    if (!mixed && !threeColor)
    {
        // Four-colour parts need two different colours; the second one is not used.
        if (upper == 0xFFFF)
        {
            --lower;
            place = TWELFTHS;
        }
        else
        {
            ++upper;
            place = 0;
        }
    }

    const bool lowerFirst = threeColor != (upper < lower);
    const uint32_t color0 = lowerFirst ? lower : upper, color1 = lowerFirst ? upper : lower;
    uint32_t index = 2;
    if (!threeColor)
    {
        const uint32_t fromFirst = lowerFirst ? place : TWELFTHS - place;
        index = fromFirst <= 1 ? 0 : fromFirst <= 5 ? 2 : fromFirst <= 9 ? 3 : 1;
    }
    return {static_cast<uint16_t>(color0), static_cast<uint16_t>(color1), index * 0x55555555};
}

ImgDxtAlphaPart ImgDxtUniformAlphaBlock(uint32_t alpha)
{
    if (!ED_CHECK(alpha < 256))
        return 0;
    return alpha * 257;
}

uint32_t ImgSampleAlpha(const uint8_t* level, ImgPixelFormat format, ImgSize size, float u, float v)
{
    if (!ED_CHECK(level) || !ED_CHECK(format == IMG_DXT5) || !ED_CHECK(size.width && size.height) ||
        !ED_CHECK(u >= 0 && u <= 1 && v >= 0 && v <= 1))
        return 255;
    const auto x = static_cast<uint32_t>(static_cast<float>(size.width - 1) * u);
    const auto y = static_cast<uint32_t>(static_cast<float>(size.height - 1) * v);
    const size_t blocksInRow = (size.width + 3) / 4;
    const auto part = Load<ImgDxtAlphaPart>(level + (y / 4 * blocksInRow + x / 4) * 16);

    const uint32_t code = part >> (16 + 3 * (4 * (y % 4) + x % 4)) & 7;
    const uint32_t alpha0 = part & 0xFF, alpha1 = part >> 8 & 0xFF;
    // Between the ends it rounds up more often than decoding does: whoever picks by alpha relies on it.
    if (alpha0 <= alpha1 && code >= 2 && code < CODE_CLEAR)
        return ((6 - code) * alpha0 + (code - 1) * alpha1 + 3) / 5;
    uint32_t palette[8];
    ImgBltDxtAlphaPalette(palette, part);
    return palette[code];
}

uint64_t ImgDxtMirrorFields(uint64_t fields, uint32_t bits, ImgSize level, bool horizontal, bool vertical)
{
    const uint64_t mask = (1u << bits) - 1;
    uint64_t mirrored = fields;
    for (uint32_t y = 0; y < std::min(level.height, IMG_DXT_SIDE); ++y)
        for (uint32_t x = 0; x < std::min(level.width, IMG_DXT_SIDE); ++x)
        {
            const uint32_t fromX = horizontal ? level.width - 1 - x : x, fromY = vertical ? level.height - 1 - y : y;
            const uint32_t to = bits * (IMG_DXT_SIDE * y + x), from = bits * (IMG_DXT_SIDE * fromY + fromX);
            mirrored = (mirrored & ~(mask << to)) | (fields >> from & mask) << to;
        }
    return mirrored;
}
