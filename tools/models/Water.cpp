#include "Water.h"

#include "../Support/Noise.h"
#include "KeyCodes.h"
#include "Skeleton.h"

#include "Model/MdlFormat.h"

#include <numbers>

namespace
{
constexpr FileId FALLING{429982}, LYING{429984}, SKY{296939};
constexpr float TEXTURE_SIZE = 48;     // in the world

uint32_t TrackOf(size_t water)
{
    return static_cast<uint32_t>(water + 1);
}

Mesh MakeMesh(const Water& water)
{
    Mesh mesh;
    const auto columns = static_cast<uint16_t>(water.sides + 1);
    const size_t rows = water.rings.size();
    constexpr uint32_t RECTANGLE = 4;     // whose sides have the radii as their distances
    const bool isRectangle = water.sides == RECTANGLE;
    const float firstAngle = isRectangle ? std::numbers::pi_v<float> / 4 : 0,
                wide = isRectangle ? std::numbers::sqrt2_v<float> : 1;
    for (size_t row = 0; row < rows; ++row)
        for (uint16_t column = 0; column < columns; ++column)
        {
            const float part = static_cast<float>(column) / static_cast<float>(water.sides);
            const float angle = firstAngle + 2 * std::numbers::pi_v<float> * part;
            const Ring& ring = water.rings[row];
            const Vec3 out = {std::sin(angle), std::cos(angle), 0};
            const Vec3 place = ring.centre + out * Vec3{ring.radius[0], ring.radius[1], 0} * wide;
            mesh.vertices.push_back({place,
                                     water.lies ? Vec3{0, 0, 1} : Unit(out + Vec3{0, 0, 0.6f}),
                                     {part, static_cast<float>(row) / static_cast<float>(rows - 1)}});
        }
    for (uint16_t row = 0; row + 1u < rows; ++row)
        for (uint16_t column = 0; column + 1 < columns; ++column)
        {
            const auto first = static_cast<uint16_t>(row * columns + column), next = static_cast<uint16_t>(first + 1),
                       below = static_cast<uint16_t>(first + columns), last = static_cast<uint16_t>(below + 1);
            mesh.indices.insert(mesh.indices.end(), {first, below, next, next, below, last});
        }
    mesh.ranges = {{water.rings[0].bones[1], static_cast<uint16_t>(mesh.vertices.size())}};
    return mesh;
}

// How often the texture lies on it, around and along.
Vec3 RepeatsOf(const Water& water)
{
    float widest = 0, length = 0;
    for (size_t i = 0; i < water.rings.size(); ++i)
    {
        widest = std::max(widest, water.rings[i].radius[0]);
        if (i)
            length += std::hypot(water.rings[i].centre.z - water.rings[i - 1].centre.z,
                                 water.rings[i].radius[0] - water.rings[i - 1].radius[0]);
    }
    const float around = std::round(2 * std::numbers::pi_v<float> * widest / TEXTURE_SIZE);
    return {std::max(1.0f, around), std::max(0.5f, length / TEXTURE_SIZE), 1};
}

template <typename ColorAt>
Picture PaintSquare(uint32_t size, const ColorAt& colorAt)
{
    Picture picture = {size, size, {}, {}};
    for (uint32_t i = 0; i < size * size; ++i)
        picture.pixels.push_back(
            ToArgb(colorAt(Vec2{static_cast<float>(i % size) + 0.5f, static_cast<float>(i / size) + 0.5f} /
                           static_cast<float>(size))));
    return picture;
}
}

std::vector<Mesh> MakeWaterMeshes(const Description& model)
{
    std::vector<Mesh> meshes;
    std::ranges::transform(model.waters, std::back_inserter(meshes), MakeMesh);
    return meshes;
}

void AddWaters(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content)
{
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!model.waters[i].lies)
        {
            content.textures.push_back(FALLING);
            content.meshes.push_back({&meshes[i], static_cast<uint8_t>(content.materials.size())});
            FileMaterial& material = content.materials.emplace_back();
            material.texture = static_cast<uint8_t>(content.textures.size() - 1);
            material.look = FileLook::FLOWS;
            material.textureTrack = TrackOf(i);
        }
    for (size_t i = 0; i < meshes.size(); ++i)
        if (model.waters[i].lies)
        {
            const auto texture = static_cast<uint8_t>(content.textures.size());
            content.textures.insert(content.textures.end(), {LYING, SKY});
            content.shaders = {WATER_SURFACE};
            const size_t material = content.materials.size() + content.shadedMaterials.size();
            content.meshes.push_back({&meshes[i], static_cast<uint8_t>(material)});
            content.shadedMaterials.push_back(
                {0, {texture, static_cast<uint8_t>((texture + 1) | SHADED_CUBE)}, TrackOf(i)});
        }
}

std::vector<uint8_t> MakeWaveTracks(const Description& model)
{
    if (model.waters.empty())
        return {};
    std::vector<uint8_t> section;
    ByteWriter out(section);
    out.U32(static_cast<uint32_t>(model.waters.size()));
    out.U32(0);
    for (size_t i = 0; i < model.waters.size(); ++i)
    {
        const Water& water = model.waters[i];
        out.Write(MdlFileTextureTrack{{0.5f, 0.5f, 0}, MDL_TEXTURE_TRACK_LOOPS, TrackOf(i)});
        out.Write(std::array<uint16_t, 2>{2, 1});
        out.Bytes(TimeCodes({0, static_cast<uint32_t>(water.seconds * MDL_SECOND)}));
        out.WriteList(std::vector<Vec3>{{0, 0, 0}, {0, -1, 0}});
        out.Bytes(TimeCodes({0}));
        out.Write(RepeatsOf(water));
    }
    return section;
}

// Both repeat on all sides.
bool SaveWaterTextures(const Palette& palette, const Output& output)
{
    constexpr uint32_t SIZE = 128;
    const Color *water = palette.Find("water"), *sky = palette.Find("sky"), *foam = palette.Find("cloud");
    if (!water || !sky || !foam)
    {
        std::fputs("models: the palette lacks a colour of the water\n", stderr);
        return false;
    }
    // Strands that hang together, and gaps between them.
    const auto falling = [&](const Vec2& place)
    {
        constexpr float TURN = 2 * std::numbers::pi_v<float>;
        const auto wave = [&](float count, float sway, float start)
        { return std::sin(TURN * (count * place.x + start + sway * std::sin(TURN * (place.y + start)))); };
        const float strand = 0.45f * wave(3, 0.25f, 0) + 0.35f * wave(5, 0.2f, 0.3f) + 0.25f * wave(8, 0.3f, 0.7f);
        Color color = Mix(Mix(*water, *sky, 0.55f), *foam, 0.75f * SmoothStep(0.1f, 0.95f, strand));
        color.alpha = 0.42f + 0.4f * SmoothStep(-0.5f, 0.8f, strand);
        return color;
    };
    // Rings that run outward; their alpha is their height.
    const auto lying = [&](const Vec2& place)
    {
        const float bend = 0.08f * NoiseAt(place * 4.0f, 11, 4);
        const float wave = std::sin(2 * std::numbers::pi_v<float> * (2 * place.y + bend * 2)) * 0.5f +
                           NoiseAt(place * 6.0f, 13, 6) * 0.4f;
        Color color = Brighten(Mix(*water, *sky, 0.12f + 0.12f * wave), 1 + 0.1f * wave);
        color.alpha = std::clamp(0.5f + 0.5f * wave, 0.0f, 1.0f);
        return color;
    };
    return output.SaveTexture(FALLING, PaintSquare(SIZE, falling), false, false) &&
           output.SaveTexture(LYING, PaintSquare(SIZE, lying), false, false);
}
