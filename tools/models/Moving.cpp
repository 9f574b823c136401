#include "Moving.h"

#include "Capes.h"
#include "Skeleton.h"

#include "Base/rtl/ByteReader.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrLightning.h"
#include "Model/MdlFormat.h"

#include <cmath>
#include <numbers>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr FileId PUFF{429960}, SPARK{429962}, BEAM{429980};

// ---- Cloth

// Rows below the held ones follow the bones a little, the less the further down.
constexpr float HELD[] = {0.55f, 0.3f, 0.12f};

void WriteCloth(const Sheet& sheet, uint32_t material, std::span<const Push> pushes, Vec2 uvStart, Vec2 uvScale,
                ByteWriter& out)
{
    const Mesh& mesh = sheet.mesh;
    // What hangs on a body goes with it, and what hangs on one bone swings as it likes.
    const bool isWorn = mesh.ranges.size() > 1;
    const size_t heldRows = isWorn ? std::size(HELD) : 0;
    MdlCompactCloth cloth = {};
    cloth.rangeCount = static_cast<uint32_t>(mesh.ranges.size());
    for (const VertexRange& range : mesh.ranges)
        cloth.rangeBoneCount += static_cast<uint32_t>(range.bones.size());
    cloth.material = material;
    cloth.flags = MDL_CLOTH_TWO_SIDED | (isWorn ? MDL_CLOTH_SKINNED : 0);
    cloth.drag = 1;
    cloth.iterations = isWorn ? 5 : 8;     // there may be a crowd of wearers
    cloth.bends = 1;
    cloth.texCoordSets = 1;
    cloth.vertexCount = static_cast<uint16_t>(mesh.vertices.size());
    cloth.indexCount = static_cast<uint32_t>(mesh.indices.size());
    cloth.pinnedCount = static_cast<uint16_t>(sheet.columns);
    cloth.shapeCount = static_cast<uint8_t>(pushes.size());
    cloth.weightCount = static_cast<uint16_t>(heldRows * sheet.columns);
    out.Write(cloth);

    for (const VertexRange& range : mesh.ranges)
        out.U32(static_cast<uint32_t>(range.bones.size()));
    for (const VertexRange& range : mesh.ranges)
        for (const uint8_t bone : range.bones)
            out.U32(bone);
    if (isWorn)
        for (uint32_t range = 0; range < mesh.ranges.size(); ++range)
            for (uint16_t i = 0; i < mesh.ranges[range].count; ++i)
                out.U32(range);
    else
        for (uint32_t i = 0; i < sheet.columns; ++i)
            out.U32(0);
    for (const Vertex& vertex : mesh.vertices)
    {
        out.Write(Turned(vertex.position));
        out.Write(uvStart + vertex.uv * uvScale);
    }
    out.WriteList(std::span<const uint16_t>(mesh.indices));
    for (const Push& push : pushes)
    {
        constexpr GrClothShapeKind KINDS[] = {GrClothShapeKind::HALF_CAPSULE, GrClothShapeKind::PLANE,
                                              GrClothShapeKind::SPHERE};
        out.Write(MdlClothShape{push.bone, KINDS[static_cast<size_t>(push.form)], Turned(push.place),
                                Turned(Unit(push.toward)), push.radius});
    }
    for (uint32_t i = 0; i < cloth.weightCount; ++i)
        out.Write(MdlCompactClothWeight{static_cast<uint16_t>(sheet.columns + i),
                                        static_cast<uint8_t>(HELD[i / sheet.columns] * 255)});
}

// ---- Particles, bolts, streaks

constexpr float BOLT_SECONDS = 0.3f;     // that each is seen

struct Key
{
    float part;     // of its life
    uint32_t argb;
    float size;
};
constexpr Key SMOKE[] = {{0, 0x00A8ACB0, 0.4f}, {0.2f, 0xA0A8ACB0, 0.7f}, {1, 0x00C0C4C8, 1.8f}};
constexpr Key GLOW[] = {{0, 0xFFFFF0B0, 1}, {0.5f, 0xFFFF9030, 0.8f}, {1, 0x00901810, 0.3f}};

// Its colour, and the light of its bone in all movements.
void WriteGlowTrack(const Description& model, uint32_t track, const Glow& glow, ByteWriter& out)
{
    constexpr float KEYS_PER_SECOND = 12;
    std::vector<uint32_t> times, colors;
    for (const PlacedMove& placed : PlaceMoves(model))
    {
        const std::vector<MoveKey>& keys = placed.move->bones[glow.bone][LIGHT_AXIS];
        const int last = keys.empty() ? 0 : std::max(2, static_cast<int>(placed.move->seconds * KEYS_PER_SECOND));
        for (int i = 0; i <= last; ++i)
        {
            const float part = static_cast<float>(i) / static_cast<float>(std::max(last, 1));
            Color color = glow.color;
            color.alpha *= keys.empty() ? 1 : std::clamp(ValueAt(keys, part, placed.move->isOnce), 0.0f, 1.0f);
            times.push_back(static_cast<uint32_t>(placed.start) +
                            static_cast<uint32_t>(part * static_cast<float>(placed.end - placed.start)));
            colors.push_back(ToArgb(color));
        }
    }
    out.Write(MdlFileTrack{track, static_cast<uint32_t>(times.size())});
    out.WriteList(times);
    out.WriteList(colors);
}

template <typename ValueOf>
void WriteTrack(uint32_t id, std::span<const Key> keys, float seconds, ByteWriter& out, ValueOf&& valueOf)
{
    out.Write(MdlFileTrack{id, static_cast<uint32_t>(keys.size())});
    for (const Key& key : keys)
        out.U32(static_cast<uint32_t>(key.part * seconds * MDL_SECOND));
    for (const Key& key : keys)
        out.Write(valueOf(key));
}
std::vector<Key> KeysOf(const Emitter& emitter)
{
    if (emitter.picture)
    {
        constexpr float FIRST = 0.12f, LAST = 0.55f;     // between them it is seen best
        const uint32_t clear = ToArgb(*emitter.color) & 0xFFFFFF,
                       seen = clear | (emitter.adds ? 0xB0000000 : 0xF0000000);
        const float grows = emitter.lastSize / emitter.size - 1;
        return {{0, clear, 1}, {FIRST, seen, 1 + FIRST * grows}, {LAST, seen, 1 + LAST * grows}, {1, clear, 1 + grows}};
    }
    std::vector<Key> keys;
    std::ranges::copy(emitter.glows ? GLOW : SMOKE, std::back_inserter(keys));
    if (emitter.color)
    {
        // Several lie over one another, and over bright ground.
        constexpr uint32_t CLEAR = 0xFFFFFF, HALF = 0x90000000, LESS = 0x50000000;
        keys[0].argb = (ToArgb(Mix(*emitter.color, {1, 1, 1, 1}, 0.2f)) & CLEAR) | HALF;
        keys[1].argb = (ToArgb(*emitter.color) & CLEAR) | LESS;
        keys[2].argb = ToArgb(*emitter.color) & CLEAR;
    }
    return keys;
}

// Emitters have the first colour tracks, then comes that of all bolts, then those of the streaks.
uint32_t BoltTrack(const Description& model)
{
    return static_cast<uint32_t>(model.emitters.size()) + 1;
}
uint32_t StreakTrack(const Description& model, size_t streak)
{
    return BoltTrack(model) + (model.bolts.empty() ? 0 : 1) + static_cast<uint32_t>(streak);
}

uint32_t GlowTrack(const Description& model, size_t glow)
{
    return StreakTrack(model, model.streaks.size() + glow);
}

uint32_t PlaceOf(const std::vector<Point>& points, uint32_t id)
{
    return static_cast<uint32_t>(std::ranges::find(points, id, &Point::id) - points.begin());
}

FileMaterial MakeGlowing(std::vector<FileId>& textures, FileId texture, uint32_t colorTrack)
{
    textures.push_back(texture);
    FileMaterial material;
    material.texture = static_cast<uint8_t>(textures.size() - 1);
    material.isTwoSided = true;
    material.look = FileLook::GLOWS;
    material.colorTrack = colorTrack;
    return material;
}

// A square, or a wall around a centre whose picture ends where it began.
Mesh MakeGlowMesh(const Glow& glow)
{
    Mesh mesh;
    const bool isVeil = glow.form == Glow::VEIL;
    const uint16_t columns = isVeil ? 25 : 2;
    for (uint16_t row = 0; row < 2; ++row)
        for (uint16_t column = 0; column < columns; ++column)
        {
            const float across = static_cast<float>(column) / static_cast<float>(columns - 1), up = row;
            const float angle = across * 2 * std::numbers::pi_v<float>, radius = row ? glow.topRadius : glow.radius;
            const Vec3 way = isVeil ? Vec3{std::sin(angle) * radius, std::cos(angle) * radius, up * glow.height}
                             : glow.form == Glow::DISC
                                 ? Vec3{across * 2 - 1, up * 2 - 1, 0} * glow.radius
                                 : Vec3{1 - across * 2, 0, up * 2 - 1} * glow.radius;     // seen from the front
            mesh.vertices.push_back({glow.place + way, {0, 0, 1}, {across, 1 - up}});
        }
    for (uint16_t column = 0; column + 1 < columns; ++column)
    {
        const auto next = static_cast<uint16_t>(column + 1), above = static_cast<uint16_t>(column + columns),
                   last = static_cast<uint16_t>(above + 1);
        mesh.indices.insert(mesh.indices.end(), {column, above, next, next, above, last});
    }
    mesh.ranges = {{{static_cast<uint8_t>(glow.bone)}, static_cast<uint16_t>(mesh.vertices.size())}};
    return mesh;
}

// Brightest along its middle.
Picture PaintBeam()
{
    constexpr uint32_t SIZE = 32;
    Picture picture = {SIZE, SIZE, {}, {}};
    for (uint32_t i = 0; i < SIZE * SIZE; ++i)
    {
        const float across = (static_cast<float>(i / SIZE) + 0.5f) / SIZE * 2 - 1, near = 1 - std::abs(across);
        picture.pixels.push_back(ToArgb({1, 1, 1, std::min(1.0f, 0.6f * near * near + std::pow(near, 12.0f))}));
    }
    return picture;
}

Picture PaintSpot(uint32_t size, bool isRough)
{
    Picture picture = {size, size, {}, {}};
    for (uint32_t i = 0; i < size * size; ++i)
    {
        const auto place = [size](uint32_t at)
        { return (static_cast<float>(at) + 0.5f) / static_cast<float>(size) * 2 - 1; };
        const float x = place(i % size), y = place(i / size), round = std::max(0.0f, 1 - x * x - y * y);
        const float billow =
            std::sin(4 * x + 1.4f * std::sin(3 * y + 1)) * std::cos(3.4f * y + 1.6f * std::sin(2.6f * x));
        const float rough = isRough ? 0.76f + 0.24f * billow : round;
        picture.pixels.push_back(ToArgb({1, 1, 1, round * rough}));
    }
    return picture;
}
}

void ClothWriter::Add(const Sheet& sheet, uint32_t material, std::span<const Push> pushes, Vec2 uvStart, Vec2 uvScale)
{
    ByteWriter out(records);
    WriteCloth(sheet, material, pushes, uvStart, uvScale, out);
    ++count;
}

Bytes ClothWriter::Finish() const
{
    if (!count)
        return {};
    Bytes section;
    ByteWriter out(section);
    out.U32(static_cast<uint32_t>(records.size()));
    out.U32(count);
    out.Bytes(records);
    return section;
}

// One cell for each two units.
Sheet MakeDrapeSheet(const Drape& drape)
{
    const auto cellsOf = [](const Vec3& side) { return std::clamp(static_cast<uint32_t>(Length(side) / 2), 2u, 16u); };
    const uint32_t columns = cellsOf(drape.pinned) + 1, rows = cellsOf(drape.free) + 1;
    std::vector<Vec3> places;
    std::vector<Vec2> uvs;
    for (uint32_t row = 0; row < rows; ++row)
        for (uint32_t column = 0; column < columns; ++column)
        {
            uvs.push_back({static_cast<float>(row) / static_cast<float>(rows - 1),
                           static_cast<float>(column) / static_cast<float>(columns - 1)});
            places.push_back(drape.corner + drape.free * uvs.back().x + drape.pinned * uvs.back().y);
        }
    if (drape.isCape)
        for (Vec2& uv : uvs)
            uv = PlaceOnDrape(uv.y, uv.x);
    const BoneNumbers bone = {static_cast<uint8_t>(drape.bone)};
    return MakeSheet(places, uvs, std::vector(rows, bone), columns);
}

Bytes MakeLightningSection(const Description& model)
{
    if (model.bolts.empty())
        return {};
    const std::vector<Point> points = SortPoints(model);
    const auto count = static_cast<uint32_t>(model.bolts.size());
    const auto spread = static_cast<uint16_t>(GrLightningSpread::BALL);
    Bytes section;
    ByteWriter out(section);
    for (int i = 0; i < 3; ++i)     // each has one source and one target
        out.U32(count);
    for (const Bolts& bolts : model.bolts)
        out.Write(MdlLightning{.bone = ~0u,
                               .lifetime = {BOLT_SECONDS / 2, BOLT_SECONDS},
                               .flags = GR_LIGHTNING_OWN_PHASES,
                               .flickerRate = 18,
                               .segments = 9,
                               .scrollRate = 0,
                               .textureLength = 20,
                               .halfWidth = bolts.halfWidth,
                               .roughness = 0.22f,
                               .sourceCount = 1,
                               .targetCount = 1});
    for (const Bolts& bolts : model.bolts)
        out.Write(
            MdlLightningSource{spread, 0, {0, bolts.radius[0]}, bolts.interval, ~0u, PlaceOf(points, bolts.points[0])});
    for (const Bolts& bolts : model.bolts)
        out.Write(MdlLightningTarget{spread, 0, {0, bolts.radius[1]}, PlaceOf(points, bolts.points[1])});
    return section;
}

Bytes MakeEmitterSection(const Description& model, uint32_t firstMaterial)
{
    if (model.emitters.empty())
        return {};
    const std::vector<Point> points = SortPoints(model);
    const auto count = static_cast<uint32_t>(model.emitters.size());
    uint32_t sources = 0;
    for (const Emitter& emitter : model.emitters)
        sources += static_cast<uint32_t>(emitter.points.size());
    Bytes section;
    ByteWriter out(section);
    out.U32(count * static_cast<uint32_t>(sizeof(MdlEmitter)) + sources * static_cast<uint32_t>(sizeof(MdlFileSource)));
    out.U32(count);
    out.U32(sources);
    out.U32(0);     // planes
    for (uint32_t i = 0; i < count; ++i)
    {
        const Emitter& from = model.emitters[i];
        MdlEmitter emitter = {};
        emitter.flags = from.isUpright ? GR_CLOUD_SQUARES : GR_CLOUD_ROTATED;
        emitter.bone = from.staysWithBone ? static_cast<int32_t>(points[PlaceOf(points, from.points[0])].bone) : -1;
        emitter.material = firstMaterial + i;
        emitter.size = from.size;
        emitter.acceleration = Turned({0, 0, -from.fall});
        emitter.lifetime[0] = from.seconds * 0.8f;
        emitter.lifetime[1] = from.seconds;
        emitter.scaleTrack = i + 1;
        emitter.columns = emitter.rows = 1;
        emitter.sourceCount = static_cast<uint32_t>(from.points.size());
        out.Write(emitter);
    }
    for (const Emitter& from : model.emitters)
        for (const uint32_t point : from.points)
        {
            MdlFileSource source = {};
            source.kind = MDL_SOURCE_BALL;
            source.location = PlaceOf(points, point);
            source.interval = from.seconds / from.count;
            source.leastWeight = source.mostWeight = 1;
            source.bone = points[source.location].bone;
            source.radius[1] = from.radius;
            source.velocity = Turned({0, 0, from.speed});
            source.speedAlongOffset[0] = from.out * 0.7f;
            source.speedAlongOffset[1] = from.out;
            source.randomSpeed[1] = (std::abs(from.speed) + from.out) / 4;
            out.Write(source);
        }
    return section;
}

Bytes MakeStreakSection(const Description& model, uint32_t material)
{
    if (model.streaks.empty())
        return {};
    const std::vector<Point> points = SortPoints(model);
    const auto count = static_cast<uint32_t>(model.streaks.size());
    Bytes section;
    ByteWriter out(section);
    out.U32(1);
    out.U32(count);
    out.Write(MdlStreakSet{count, static_cast<int32_t>(material), -1, 0});
    for (size_t i = 0; i < count; ++i)
    {
        const Streak& from = model.streaks[i];
        MdlStreak streak = {};
        streak.duration = from.seconds;
        streak.interval = from.seconds / 16;
        streak.location = PlaceOf(points, from.point);
        streak.textureScale = 1;
        streak.colorTrack = StreakTrack(model, i);
        streak.ends[1] = Turned(from.edge);
        out.Write(streak);
    }
    return section;
}

Bytes MakeColorTracks(const Description& model)
{
    Bytes section;
    ByteWriter out(section);
    const auto colorOf = [](const Key& key) { return key.argb; };
    const auto write = [&](uint32_t id, std::span<const Key> keys, float seconds)
    { WriteTrack(id, keys, seconds, out, colorOf); };
    const size_t count =
        model.emitters.size() + (model.bolts.empty() ? 0 : 1) + model.streaks.size() + model.glows.size();
    if (!count)
        return {};
    out.U32(static_cast<uint32_t>(count));
    for (size_t i = 0; i < model.emitters.size(); ++i)
        write(static_cast<uint32_t>(i + 1), KeysOf(model.emitters[i]), model.emitters[i].seconds);
    if (!model.bolts.empty())
    {
        const uint32_t color = ToArgb(model.bolts[0].color);
        const Key keys[] = {{0, color, 1}, {0.6f, color, 1}, {1, color & 0xFFFFFF, 1}};
        write(BoltTrack(model), keys, BOLT_SECONDS);
    }
    for (size_t i = 0; i < model.streaks.size(); ++i)
    {
        const Key key[] = {{0, ToArgb(model.streaks[i].color), 1}};
        write(StreakTrack(model, i), key, 1);
    }
    for (size_t i = 0; i < model.glows.size(); ++i)
        WriteGlowTrack(model, GlowTrack(model, i), model.glows[i], out);
    return section;
}

Bytes MakeScaleTracks(const Description& model)
{
    if (model.emitters.empty())
        return {};
    Bytes section;
    ByteWriter out(section);
    out.U32(static_cast<uint32_t>(model.emitters.size()));
    for (size_t i = 0; i < model.emitters.size(); ++i)
    {
        const Emitter& emitter = model.emitters[i];
        WriteTrack(static_cast<uint32_t>(i + 1), KeysOf(emitter), emitter.seconds, out,
                   [&](const Key& key) { return key.size * emitter.size; });
    }
    return section;
}

FileMaterial MakeEmitterMaterial(const Description& model, size_t index, std::vector<FileId>& textures)
{
    const Emitter& emitter = model.emitters[index];
    const bool glows = emitter.picture ? emitter.adds : emitter.glows;
    const FileId texture = emitter.picture ? FileId{emitter.picture} : emitter.glows ? SPARK : PUFF;
    FileMaterial material = MakeGlowing(textures, texture, static_cast<uint32_t>(index + 1));
    material.look = glows ? FileLook::GLOWS : FileLook::SMOKE;
    return material;
}

FileMaterial MakeBoltMaterial(const Description& model, std::vector<FileId>& textures)
{
    return MakeGlowing(textures, BEAM, BoltTrack(model));
}

FileMaterial MakeStreakMaterial(std::vector<FileId>& textures)
{
    return MakeGlowing(textures, BEAM, 0);
}

std::vector<Mesh> MakeGlowMeshes(const Description& model)
{
    std::vector<Mesh> meshes;
    std::ranges::transform(model.glows, std::back_inserter(meshes), MakeGlowMesh);
    return meshes;
}

std::vector<float> LightCourseOf(const Description& model, uint32_t bone)
{
    const std::vector<PlacedMove> moves = PlaceMoves(model);
    if (std::ranges::all_of(moves, [bone](const PlacedMove& one) { return one.move->bones[bone][LIGHT_AXIS].empty(); }))
        return {};
    std::vector<float> course;
    for (const auto& [move, start, end] : moves)
        while (static_cast<float>(course.size()) * LIGHT_STEP * MDL_SECOND <= static_cast<float>(end))
        {
            const float time = static_cast<float>(course.size()) * LIGHT_STEP * MDL_SECOND - static_cast<float>(start);
            const std::vector<MoveKey>& keys = move->bones[bone][LIGHT_AXIS];
            const float part = std::clamp(time / static_cast<float>(end - start), 0.0f, 1.0f);
            course.push_back(keys.empty() ? 1 : std::clamp(ValueAt(keys, part, move->isOnce), 0.0f, 1.0f));
        }
    return course;
}

void AddGlows(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content)
{
    for (size_t i = 0; i < meshes.size(); ++i)
    {
        const Glow& glow = model.glows[i];
        content.meshes.push_back({&meshes[i], static_cast<uint8_t>(content.materials.size())});
        content.materials.push_back(MakeGlowing(content.textures, FileId{glow.picture}, GlowTrack(model, i)));
        content.materials.back().look = glow.adds ? FileLook::GLOWS : FileLook::SMOKE;
        content.materials.back().isPicture = true;
    }
}

bool SaveSharedTextures(const Output& output)
{
    return output.SaveTexture(PUFF, PaintSpot(64, true), false, false) &&
           output.SaveTexture(SPARK, PaintSpot(32, false), false, false) &&
           output.SaveTexture(BEAM, PaintBeam(), false, false);
}

// A sign in its middle, and a hem.
Picture PaintDrape(const Drape& drape)
{
    const uint32_t width = drape.isCape ? 256 : 64, height = width / (drape.isCape ? 2 : 1);
    Picture picture = {width, height, {}, {}};
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
        {
            const float across = (static_cast<float>(x) + 0.5f) / static_cast<float>(width) * 2 - 1,
                        down = (static_cast<float>(y) + 0.5f) / static_cast<float>(height) * 2 - 1;
            const float hem = std::clamp((std::max(std::abs(across), std::abs(down)) - 0.84f) * 20, 0.0f, 1.0f);
            const float sign = std::clamp((0.42f - std::abs(across) - std::abs(down)) * 12, 0.0f, 1.0f);
            const Color cloth = Mix(drape.color, Brighten(drape.color, 0.7f), hem);
            picture.pixels.push_back(ToArgb(Mix(cloth, drape.sign, sign)));
        }
    return picture;
}
