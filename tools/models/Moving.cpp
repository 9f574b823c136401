#include "Moving.h"

#include "Skeleton.h"

#include "Base/rtl/ByteReader.h"
#include "Graphics/Core/GrCloud.h"
#include "Model/MdlFormat.h"

#include <cmath>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr FileId PUFF{429960}, SPARK{429962};

// ---- Cloth

// One cell for each two units, and columns of vertices from the pinned edge on.
void WriteDrape(const Drape& drape, uint32_t material, ByteWriter& out)
{
    const auto cellsOf = [](const Vec3& side)
    { return std::clamp(static_cast<uint32_t>(std::sqrt(Vec3LengthSquared(side)) / 2), 2u, 16u); };
    const uint32_t columns = cellsOf(drape.free) + 1, rows = cellsOf(drape.pinned) + 1;
    MdlCompactCloth cloth = {};
    cloth.rangeCount = cloth.rangeBoneCount = 1;
    cloth.material = material;
    cloth.flags = MDL_CLOTH_TWO_SIDED;
    cloth.drag = 1;
    cloth.iterations = 8;
    cloth.bends = 1;
    cloth.texCoordSets = 1;
    cloth.vertexCount = static_cast<uint16_t>(columns * rows);
    cloth.indexCount = 6 * (columns - 1) * (rows - 1);
    cloth.pinnedCount = static_cast<uint16_t>(rows);
    out.Write(cloth);
    out.U32(1);     // bone in the only range
    out.U32(drape.bone);
    for (uint32_t row = 0; row < rows; ++row)
        out.U32(0);
    for (uint32_t column = 0; column < columns; ++column)
        for (uint32_t row = 0; row < rows; ++row)
        {
            const Vec2 uv = {static_cast<float>(column) / static_cast<float>(columns - 1),
                             static_cast<float>(row) / static_cast<float>(rows - 1)};
            out.Write(Turned(drape.corner + drape.free * uv.x + drape.pinned * uv.y));
            out.Write(uv);
        }
    for (uint32_t column = 0; column + 1 < columns; ++column)
        for (uint32_t row = 0; row + 1 < rows; ++row)
        {
            const uint32_t first = column * rows + row, next = first + rows;
            for (const uint32_t corner : {first, next, first + 1, first + 1, next, next + 1})
                out.U16(static_cast<uint16_t>(corner));
        }
}

// ---- Particles

struct Key
{
    float part;     // of its life
    uint32_t argb;
    float size;
};
constexpr Key SMOKE[] = {{0, 0x00A8ACB0, 0.4f}, {0.2f, 0xA0A8ACB0, 0.7f}, {1, 0x00C0C4C8, 1.8f}};
constexpr Key GLOW[] = {{0, 0xFFFFF0B0, 1}, {0.5f, 0xFFFF9030, 0.8f}, {1, 0x00901810, 0.3f}};

template <typename ValueOf>
void WriteTracks(const std::vector<Emitter>& emitters, ByteWriter& out, ValueOf&& valueOf)
{
    out.U32(static_cast<uint32_t>(emitters.size()));
    for (size_t i = 0; i < emitters.size(); ++i)
    {
        const std::span<const Key> keys = emitters[i].glows ? std::span<const Key>(GLOW) : SMOKE;
        out.Write(MdlFileTrack{static_cast<uint32_t>(i + 1), static_cast<uint32_t>(keys.size())});
        for (const Key& key : keys)
            out.U32(static_cast<uint32_t>(key.part * emitters[i].seconds * MDL_SECOND));
        for (const Key& key : keys)
            out.Write(valueOf(key, emitters[i]));
    }
}

Picture PaintSpot(uint32_t size, bool isRough)
{
    Picture picture = {size, size, {}, {}};
    for (uint32_t i = 0; i < size * size; ++i)
    {
        const auto place = [size](uint32_t at)
        { return (static_cast<float>(at) + 0.5f) / static_cast<float>(size) * 2 - 1; };
        const float x = place(i % size), y = place(i / size), round = std::max(0.0f, 1 - x * x - y * y);
        const float rough = isRough ? 0.75f + 0.25f * std::sin(7 * x + 2) * std::sin(9 * y) : round;
        picture.pixels.push_back(ToArgb({1, 1, 1, round * rough}));
    }
    return picture;
}
}

Bytes MakeClothSection(std::span<const Drape> drapes, uint32_t firstMaterial)
{
    if (drapes.empty())
        return {};
    Bytes records, section;
    ByteWriter out(records);
    for (const Drape& drape : drapes)
        WriteDrape(drape, firstMaterial++, out);
    ByteWriter head(section);
    head.U32(static_cast<uint32_t>(records.size()));
    head.U32(static_cast<uint32_t>(drapes.size()));
    head.Bytes(records);
    return section;
}

Bytes MakeEmitterSection(const Description& model, uint32_t firstMaterial)
{
    if (model.emitters.empty())
        return {};
    const std::vector<Point> points = SortPoints(model);
    const auto count = static_cast<uint32_t>(model.emitters.size());
    Bytes section;
    ByteWriter out(section);
    out.U32(count * static_cast<uint32_t>(sizeof(MdlEmitter) + sizeof(MdlFileSource)));
    out.U32(count);
    out.U32(count);
    out.U32(0);     // planes
    for (uint32_t i = 0; i < count; ++i)
    {
        const Emitter& from = model.emitters[i];
        MdlEmitter emitter = {};
        emitter.flags = GR_CLOUD_ROTATED;
        emitter.bone = -1;
        emitter.material = firstMaterial + i;
        emitter.size = from.size;
        emitter.lifetime[0] = from.seconds * 0.8f;
        emitter.lifetime[1] = from.seconds;
        emitter.scaleTrack = i + 1;
        emitter.columns = emitter.rows = 1;
        emitter.sourceCount = 1;
        out.Write(emitter);
    }
    for (const Emitter& from : model.emitters)
    {
        const auto point = std::ranges::find(points, from.point, &Point::id);
        MdlFileSource source = {};
        source.kind = MDL_SOURCE_BALL;
        source.location = static_cast<uint32_t>(point - points.begin());
        source.interval = from.seconds / from.count;
        source.leastWeight = source.mostWeight = 1;
        source.bone = point->bone;
        source.radius[1] = from.radius;
        source.velocity = Turned({0, 0, from.speed});
        source.randomSpeed[1] = from.speed / 4;
        out.Write(source);
    }
    return section;
}

Bytes MakeParticleTracks(const Description& model)
{
    Bytes sections;
    ByteWriter out(sections);
    WriteTracks(model.emitters, out, [](const Key& key, const Emitter&) { return key.argb; });
    WriteTracks(model.emitters, out, [](const Key& key, const Emitter& emitter) { return key.size * emitter.size; });
    return sections;
}

FileMaterial MakeEmitterMaterial(const Emitter& emitter, size_t index, std::vector<FileId>& textures)
{
    textures.push_back(emitter.glows ? SPARK : PUFF);
    FileMaterial material;
    material.texture = static_cast<uint8_t>(textures.size() - 1);
    material.isTwoSided = true;
    material.look = emitter.glows ? FileLook::GLOWS : FileLook::SMOKE;
    material.colorTrack = static_cast<uint32_t>(index + 1);
    return material;
}

bool SaveParticleTextures(const Output& output)
{
    return output.SaveTexture(PUFF, PaintSpot(64, true), false, false) &&
           output.SaveTexture(SPARK, PaintSpot(32, false), false, false);
}

// A sign in its middle, and a hem.
Picture PaintDrape(const Drape& drape)
{
    constexpr uint32_t WIDTH = 64, HEIGHT = 64;
    Picture picture = {WIDTH, HEIGHT, {}, {}};
    for (uint32_t y = 0; y < HEIGHT; ++y)
        for (uint32_t x = 0; x < WIDTH; ++x)
        {
            const float across = (static_cast<float>(x) + 0.5f) / WIDTH * 2 - 1,
                        down = (static_cast<float>(y) + 0.5f) / HEIGHT * 2 - 1;
            const float hem = std::clamp((std::max(std::abs(across), std::abs(down)) - 0.84f) * 20, 0.0f, 1.0f);
            const float sign = std::clamp((0.42f - std::abs(across) - std::abs(down)) * 12, 0.0f, 1.0f);
            const Color cloth = Mix(drape.color, Brighten(drape.color, 0.7f), hem);
            picture.pixels.push_back(ToArgb(Mix(cloth, drape.sign, sign)));
        }
    return picture;
}
