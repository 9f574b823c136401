// A texture of the ground has four quarters, and each of them covers a whole cell. Any quarter may lie beside any other,
// also turned by half a turn, so all sides are alike: each reads the same from either end. The alpha of a quarter tells
// how far the texture reaches there when it runs out over another one:
//
//     lower half       north-east corner
//     left half        south-east corner
#include "Ground.h"

#include "../Support/Noise.h"
#include "Base/rtl/Ids.h"
#include "Save.h"

#include <cstdio>

namespace
{
constexpr uint32_t QUARTER = 128;                      // texels
constexpr uint32_t MARGIN = 8;                         // mirrors what lies next to it
constexpr float INSIDE = QUARTER - 2 * MARGIN - 1;     // from the middle of the first texel to that of the last
constexpr ImgSize SIZE = {2 * QUARTER, 2 * QUARTER};

struct Tone
{
    const char* color;     // of the palette
    float bright;
};

// Dabs of a broad brush lie over each other like leaves or stones.
struct Look
{
    FileId file;
    Tone under, tones[3];
    float spacing;      // texels between dabs
    float length;       // of a dab, in spacings
    float slimness;     // 1 is round
    float turn;         // how far dabs turn from the north, 1 is any way
    float relief;       // how much lighter they are where the light comes from
    float cover;        // the share of dabs that are there
    float ragged;       // how far its border runs to and fro, as a part of a cell
};
constexpr Look LOOKS[] = {
    // Grass
    {.file = FileId{410010},
     .under = {"grass", 0.97f},
     .tones = {{"grass", 0.97f}, {"grass", 1.02f}, {"meadow", 0.9f}},
     .spacing = 14,
     .length = 1.15f,
     .slimness = 2.0f,
     .turn = 0.3f,
     .relief = 0.035f,
     .cover = 0.7f,
     .ragged = 0.22f},
    // Meadow: drier, with the light of late summer
    {.file = FileId{410011},
     .under = {"meadow", 0.94f},
     .tones = {{"meadow", 0.96f}, {"meadow", 1.0f}, {"meadow", 1.05f}},
     .spacing = 15,
     .length = 1.2f,
     .slimness = 2.2f,
     .turn = 0.3f,
     .relief = 0.035f,
     .cover = 0.7f,
     .ragged = 0.25f},
    // Dirt: trodden, with some flat stones
    {.file = FileId{410012},
     .under = {"dirt", 1.18f},
     .tones = {{"sand", 0.74f}, {"dirt", 1.2f}, {"sand", 0.81f}},
     .spacing = 20,
     .length = 0.8f,
     .slimness = 1.3f,
     .turn = 1,
     .relief = 0.05f,
     .cover = 0.5f,
     .ragged = 0.25f},
    // Rock: slabs
    {.file = FileId{410013},
     .under = {"rock", 0.97f},
     .tones = {{"rock", 0.97f}, {"rock", 0.985f}, {"rock", 1.0f}},
     .spacing = 30,
     .length = 1.15f,
     .slimness = 1.7f,
     .turn = 0.3f,
     .relief = 0.02f,
     .cover = 1,
     .ragged = 0.22f},
    // Crags: the same in the shade, with lichen
    {.file = FileId{410016},
     .under = {"crag", 0.98f},
     .tones = {{"crag", 0.96f}, {"crag", 1.0f}, {"crag", 1.04f}},
     .spacing = 30,
     .length = 1.15f,
     .slimness = 1.7f,
     .turn = 0.3f,
     .relief = 0.02f,
     .cover = 0.8f,
     .ragged = 0.25f},
    // Paving stones, with moss between them
    {.file = FileId{410017},
     .under = {"leaves", 1.06f},
     .tones = {{"rock", 1.0f}, {"sand", 0.84f}, {"rock", 1.07f}},
     .spacing = 19,
     .length = 0.62f,
     .slimness = 1.12f,
     .turn = 1,
     .relief = 0.07f,
     .cover = 1,
     .ragged = 0.14f},
    // Sand
    {.file = FileId{410014},
     .under = {"sand", 0.98f},
     .tones = {{"sand", 0.97f}, {"sand", 1.0f}, {"sand", 1.02f}},
     .spacing = 26,
     .length = 1.1f,
     .slimness = 2.4f,
     .turn = 0.2f,
     .relief = 0.02f,
     .cover = 0.6f,
     .ragged = 0.14f},
    // The floor of the wood: moss, and leaves of last year
    {.file = FileId{410015},
     .under = {"forest", 1.12f},
     .tones = {{"forest", 1.2f}, {"leaves", 0.95f}, {"forest", 1.28f}},
     .spacing = 15,
     .length = 0.9f,
     .slimness = 1.5f,
     .turn = 1,
     .relief = 0.05f,
     .cover = 0.7f,
     .ragged = 0.25f},
};

// A number from 0 to 1.
float Random(uint32_t seed)
{
    return static_cast<float>(HashKey32(seed) & 0xFFFF) / 0xFFFF;
}

class Painter
{
public:
    Painter(const Look& look, const Palette& palette) : m_look(look)
    {
        const auto find = [&](const Tone& tone)
        {
            const Color* color = palette.Find(tone.color);
            m_isSound &= color != nullptr;
            return color ? Brighten(*color, tone.bright) : Color();
        };
        m_under = find(look.under);
        for (size_t i = 0; i < std::size(m_tones); ++i)
            m_tones[i] = find(look.tones[i]);
        m_mean = Mix(m_under, Mix(m_tones[0], Mix(m_tones[1], m_tones[2], 0.5f), 2 / 3.0f), look.cover);
    }

    bool IsSound() const { return m_isSound; }

    // From 0,0 in the north-west of the cell to 1,1.
    Color At(uint32_t quarter, const Vec2& place) const
    {
        const Vec2 folded = {std::min(place.x, 1 - place.x), std::min(place.y, 1 - place.y)};
        const float wander = 0.03f * NoiseAt(place * 7, quarter + 5);
        const float inner = SmoothStep(0.02f, 0.13f, std::min(folded.x, folded.y) + wander);
        // It is the same around all cells, so it mustn't be noticed.
        const Color side = Mix(m_mean, Dabs(folded * INSIDE, 1), 0.5f);
        return inner > 0 ? Mix(side, Dabs(place * INSIDE, 10 + quarter), inner) : side;
    }

    // Each texture covers its half of a side wholly, and runs out over the other half. So borders are wide, which hides the
    // cells, and where two textures meet over a third one, that doesn't show between them.
    float CoverAt(uint32_t quarter, const Vec2& place) const
    {
        float share = place.y;     // of the corners that are covered
        if (quarter == 2)
            share = 1 - place.x;
        else if (quarter != 0)
            share = place.x * (quarter == 1 ? 1 - place.y : place.y);
        const float edge = std::min({place.x, place.y, 1 - place.x, 1 - place.y});
        const float ragged = Billows(place * 4, 70 + quarter, 2) + 0.35f * NoiseAt(place * 15, 90 + quarter);
        return SmoothStep(0, 0.5f, share + m_look.ragged * SmoothStep(0, 0.16f, edge) * ragged);
    }

private:
    struct Dab
    {
        uint32_t rank;
        float cover;
        float light;
        uint32_t tone;
    };

    Color Dabs(const Vec2& texel, uint32_t seed) const
    {
        const float broad = Billows(texel / 40, seed, 2);
        Color color = Brighten(m_under, 1 + 0.05f * broad);
        Dab dabs[25];
        size_t count = 0;
        const auto column = static_cast<int32_t>(std::floor(texel.x / m_look.spacing)),
                   row = static_cast<int32_t>(std::floor(texel.y / m_look.spacing));
        for (int32_t y = row - 2; y <= row + 2; ++y)
            for (int32_t x = column - 2; x <= column + 2; ++x)
                if (FindDab(texel, x, y, seed, dabs[count]))
                    ++count;
        std::ranges::sort(dabs, dabs + count, {}, &Dab::rank);
        for (size_t i = 0; i < count; ++i)
            color = Mix(color, Brighten(m_tones[dabs[i].tone], 1 + m_look.relief * dabs[i].light + 0.05f * broad),
                        dabs[i].cover);
        return color;
    }

    bool FindDab(const Vec2& texel, int32_t x, int32_t y, uint32_t seed, Dab& dab) const
    {
        const uint32_t own =
            HashKey32(static_cast<uint32_t>(x + 64) + static_cast<uint32_t>(y + 64) * 256 + (seed << 16));
        if (Random(own + 1) > m_look.cover)
            return false;
        const Vec2 centre =
            Vec2{static_cast<float>(x) + Random(own + 2), static_cast<float>(y) + Random(own + 3)} * m_look.spacing;
        const float angle = (Random(own + 4) - 0.5f) * 6.2831853f * m_look.turn;
        const float length = m_look.length * m_look.spacing * (0.75f + 0.5f * Random(own + 5));
        const Vec2 from = texel - centre, along = {std::sin(angle), std::cos(angle)};
        const Vec2 part = {Vec2Cross(from, along) * m_look.slimness / length, Vec2Dot(from, along) / length};
        const float distance = std::sqrt(Vec2LengthSquared(part));
        if (distance >= 1)
            return false;
        // The light comes from the west, and from above on the picture.
        const Vec2 toLight = {-0.8f, -0.6f};
        dab = {own, SmoothStep(1, 0.55f, distance), Vec2Dot(from, toLight) / length * m_look.slimness,
               static_cast<uint32_t>(Random(own + 6) * 2.999f)};
        return true;
    }

    const Look& m_look;
    Color m_under, m_tones[3], m_mean;
    bool m_isSound = true;
};

Vec2 PlaceOf(uint32_t x, uint32_t y)
{
    const auto place = [](uint32_t texel)
    {
        const auto at = static_cast<float>(texel % QUARTER) - MARGIN;
        const float mirrored = at < 0 ? -1 - at : at > INSIDE ? 2 * INSIDE + 1 - at : at;
        return mirrored / INSIDE;
    };
    return {place(x), place(y)};
}
}

bool MakeGroundTextures(const Palette& palette, const std::string& folder)
{
    for (const Look& look : LOOKS)
    {
        const Painter painter(look, palette);
        if (!painter.IsSound())
        {
            std::fputs("textures: the palette lacks a colour of the ground\n", stderr);
            return false;
        }
        TexturePicture picture(SIZE);
        picture.Fill(
            [&](uint32_t x, uint32_t y)
            {
                const uint32_t quarter = x / QUARTER + 2 * (y / QUARTER);
                const Vec2 place = PlaceOf(x, y);
                Color color = painter.At(quarter, place);
                color.alpha = painter.CoverAt(quarter, place);
                return ToArgb(color);
            });
        if (!SaveTexture(picture, IMG_DXT3, u"attx", folder + "/" + std::to_string(IdNumber(look.file))))
            return false;
    }
    return true;
}
