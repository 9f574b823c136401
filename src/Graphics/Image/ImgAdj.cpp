#include "Graphics/Image/ImgAdj.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgCalc.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFamily.h"
#include "Graphics/Image/ImgPixel.h"
#include "Platform/Exe/ExeParallel.h"

#include <algorithm>
#include <cmath>

namespace
{
// A matrix in 16.16 fixed point, for one level after another.
class FixedMatrix
{
public:
    explicit FixedMatrix(const ImgAdjMatrix& matrix)
    {
        // Larger numbers than an entry can mean anything with are cut.
        constexpr float LIMIT = 2147483520;
        for (int row = 0; row < 3; ++row)
            for (int i = 0; i < 4; ++i)
                m_rows[row][i] = static_cast<int32_t>(std::fmin(std::fmax(matrix.rows[row][i] * 65536, -LIMIT), LIMIT));
    }

    // Keeps the alpha byte.
    uint32_t Apply(uint32_t argb) const
    {
        uint32_t result = argb & 0xFF000000;
        for (uint32_t row = 0; row < 3; ++row)
        {
            const int64_t sum = m_rows[row][3] + int64_t{m_rows[row][0]} * ImgBlueOf(argb) +
                                int64_t{m_rows[row][1]} * ImgGreenOf(argb) + int64_t{m_rows[row][2]} * ImgRedOf(argb);
            result |= static_cast<uint32_t>(std::clamp<int64_t>(sum, 0, 0xFFFFFF) >> 16) << (8 * row);
        }
        return result;
    }

private:
    int32_t m_rows[3][4];
};

using Routine = void (*)(uint8_t* level, ImgSize size, const FixedMatrix& matrix);

// The bits of a pixel that are not colour stay as they are.
template <ImgPixelFormat FORMAT, uint32_t KEPT = 0>
void AdjustPixels(uint8_t* level, ImgSize size, const FixedMatrix& matrix)
{
    using Pixel = ImgPixel<FORMAT>;
    const size_t count = size_t{size.width} * size.height;
    for (size_t i = 0; i < count; ++i, level += Pixel::BYTES)
    {
        const uint32_t raw = Pixel::Load(level);
        Pixel::Store(level, (Pixel::Pack(matrix.Apply(Pixel::Expand(raw))) & ~KEPT) | (raw & KEPT));
    }
}

uint32_t Adjust565(uint32_t color, const FixedMatrix& matrix)
{
    using Pixel = ImgPixel<IMG_RGB_565>;
    return Pixel::Pack(matrix.Apply(Pixel::Expand(color)));
}

// Adjusts a colour part by its two colours. They may change their order; the part keeps the mode that it had, or, where
// only one mode exists, gets that.
void AdjustColorPart(ImgDxtColorPart& part, bool isDxt1, const FixedMatrix& matrix)
{
    constexpr uint32_t LOW_BITS = 0x55555555;
    const bool fourColor = !isDxt1 || part.IsFourColor();
    uint32_t color0 = Adjust565(part.color0, matrix), color1 = Adjust565(part.color1, matrix);
    if (color0 == color1)
    {
        if (fourColor)
            part.indices = 0;
    }
    else if ((color0 > color1) != fourColor)
    {
        std::swap(color0, color1);
        // With three colours only the indexes of the first two change places.
        const uint32_t ends = fourColor ? LOW_BITS : ~(part.indices >> 1) & LOW_BITS;
        part.indices ^= ends;
    }
    part.color0 = static_cast<uint16_t>(color0);
    part.color1 = static_cast<uint16_t>(color1);
}

size_t BlockCount(ImgSize size)
{
    return ((size_t{size.width} + 3) / 4) * ((size_t{size.height} + 3) / 4);
}

template <size_t ALPHA_BYTES>
void AdjustColorParts(uint8_t* level, ImgSize size, const FixedMatrix& matrix)
{
    for (size_t i = 0; i < BlockCount(size); ++i, level += ALPHA_BYTES + sizeof(ImgDxtColorPart))
    {
        ImgDxtColorPart part;
        std::memcpy(&part, level + ALPHA_BYTES, sizeof(part));
        AdjustColorPart(part, ALPHA_BYTES == 0, matrix);
        std::memcpy(level + ALPHA_BYTES, &part, sizeof(part));
    }
}

// The brightness lies apart from the colour, so the pixels are made and coded again.
void AdjustDxtL(uint8_t* level, ImgSize size, const FixedMatrix& matrix)
{
    constexpr ImgDxtCoding CODING = ImgDxtCodingOf(IMG_DXTL);
    for (size_t i = 0; i < BlockCount(size); ++i, level += 16)
    {
        ImgDxtPixels pixels;
        ImgDxtDecodeBlock(pixels, level, CODING);
        for (uint32_t& pixel : pixels)
            pixel = matrix.Apply(pixel);
        ImgDxtEncodeBlock(level, pixels, CODING);
    }
}

struct Key
{
    uint32_t format;
    uint32_t Hash() const { return format; }
    bool operator==(const Key&) const = default;
};

constinit ImgFamily<Key> s_family;

class ImgAdjuster : public ImgFamilyMember<Key>
{
public:
    ImgAdjuster(ImgPixelFormat format, Routine adjust) : ImgFamilyMember(s_family, {format}), adjust(adjust) {}
    const Routine adjust;
};

const ImgAdjuster s_adjusters[] = {
    {IMG_ARGB_8888, AdjustPixels<IMG_ARGB_8888, 0xFF000000>},
    {IMG_XRGB_8888, AdjustPixels<IMG_ARGB_8888, 0xFF000000>},
    {IMG_ARGB_4444, AdjustPixels<IMG_ARGB_4444, 0xF000>},
    {IMG_ARGB_1555, AdjustPixels<IMG_ARGB_1555, 0x8000>},
    {IMG_RGB_888, AdjustPixels<IMG_RGB_888>},
    {IMG_RGB_565, AdjustPixels<IMG_RGB_565>},
    {IMG_RGB_555, AdjustPixels<IMG_RGB_555>},
    {IMG_AL_88, AdjustPixels<IMG_AL_88, 0xFF00>},
    {IMG_AL_44, AdjustPixels<IMG_AL_44, 0xF0>},
    {IMG_AL_8, AdjustPixels<IMG_L_8>},
    {IMG_L_8, AdjustPixels<IMG_L_8>},
    {IMG_DXT1, AdjustColorParts<0>},
    {IMG_DXT2, AdjustColorParts<8>},
    {IMG_DXT3, AdjustColorParts<8>},
    {IMG_DXT4, AdjustColorParts<8>},
    {IMG_DXT5, AdjustColorParts<8>},
    {IMG_DXTL, AdjustDxtL},
};
}

ImgAdjMatrix ImgAdjMatrixIdentity()
{
    return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};
}

void ImgAdjMatrixConcat(const ImgAdjMatrix& change, ImgAdjMatrix& matrix)
{
    const ImgAdjMatrix before = matrix;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column)
        {
            float sum = column == 3 ? change.rows[row][3] : 0;
            for (int k = 0; k < 3; ++k)
                sum += change.rows[row][k] * before.rows[k][column];
            matrix.rows[row][column] = sum;
        }
}

void ImgAdjMatrixBrightnessContrast(ImgAdjMatrix& matrix, float brightness, float contrast)
{
    ImgAdjMatrixBrightnessContrastRgb(matrix, brightness, brightness, brightness, contrast);
}

void ImgAdjMatrixBrightnessContrastRgb(ImgAdjMatrix& matrix, float blue, float green, float red, float contrast)
{
    const auto offset = [=](float brightness) { return (2 * brightness + 1 - contrast) * 128; };
    ImgAdjMatrixConcat(
        {{{contrast, 0, 0, offset(blue)}, {0, contrast, 0, offset(green)}, {0, 0, contrast, offset(red)}}}, matrix);
}

void ImgAdjMatrixScale(ImgAdjMatrix& matrix, float blue, float green, float red)
{
    ImgAdjMatrixConcat({{{blue, 0, 0, 0}, {0, green, 0, 0}, {0, 0, red, 0}}}, matrix);
}

void ImgAdjMatrixHueSaturationValue(ImgAdjMatrix& matrix, float angle, float saturation, float value)
{
    // Two axes of colour difference and the grey axis; the second matrix leads back.
    constexpr float A = 0.707107f, B = 0.408248f, C = 0.816497f, D = 0.57735f;
    constexpr ImgAdjMatrix TO_AXES = {{{A, 0, -A, 0}, {-B, C, -B, 0}, {D, D, D, 0}}};
    constexpr ImgAdjMatrix FROM_AXES = {{{A, -B, D, 0}, {0, C, D, 0}, {-A, -B, D, 0}}};
    const float cosine = std::cos(angle) * saturation, sine = std::sin(angle) * saturation;
    ImgAdjMatrixConcat(TO_AXES, matrix);
    ImgAdjMatrixConcat({{{cosine, sine, 0, 0}, {-sine, cosine, 0, 0}, {0, 0, value, 0}}}, matrix);
    ImgAdjMatrixConcat(FROM_AXES, matrix);
}

void ImgAdjApply(const ImgView& image, const ImgAdjMatrix& matrix)
{
    const uint32_t flags = ImgFmtGetFlags(image.format);
    if (!ED_CHECK(flags & (IMG_FMT_COLOR | IMG_FMT_INTENSITY) && !(flags & IMG_FMT_PALETTE)) ||
        !ED_CHECK(image.levelCount))
        return;
    const auto adjuster = static_cast<const ImgAdjuster*>(s_family.Find({image.format}));
    if (!ED_CHECK(adjuster))
        return;
    const FixedMatrix fixed(matrix);
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        constexpr uint32_t PIXELS = 8192;     // of a strip, as long as there are several
        const ImgSize size = ImgLevelSize(image.size, level);
        const uint32_t height = std::max(PIXELS / size.width, 4u) & ~3u;
        const uint64_t stripBytes = ImgCalcLevelBytes(image.format, {size.width, height}, 0);
        ExeParallelFor(
            (size.height + height - 1) / height,
            [&](uint32_t strip)
            {
                const uint32_t left = size.height - strip * height;
                adjuster->adjust(image.levels[level] + strip * stripBytes, {size.width, std::min(height, left)}, fixed);
            });
    }
}
