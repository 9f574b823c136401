#include "ModelFile.h"

#include "Skeleton.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Riff.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlFormat.h"
#include "Model/ModelApi.h"

#include <cmath>
#include <cstdio>
#include <numeric>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr uint32_t FIRST_VERSION = 1, OUTLINE_VERSION = 2;

std::array<uint16_t, 2> PackNormal(const Vec3& v)
{
    return {static_cast<uint16_t>(std::lround((v.x + 1) / 2 * 0xFFFF)),
            static_cast<uint16_t>(std::lround((v.y + 1) / 2 * 0x7FFF) | (v.z < 0 ? 0x8000 : 0))};
}

// A block's corners below, then those above.
std::vector<Vec3> CornersOf(const Block& block)
{
    std::vector<Vec3> corners;
    for (const float height : {0.0f, block.height})
        for (const Vec2& corner : block.corners)
            corners.push_back(Turned({corner.x, corner.y, height}));
    return corners;
}

class GeometryWriter
{
public:
    explicit GeometryWriter(const FileContentOf& content) : m_content(content) {}

    Bytes Write()
    {
        const auto hasSlot = [](const FileMaterial& material) { return material.slot >= 0; };
        constexpr float FIRST_REDUCTION = 0.3f / 72, SECOND_REDUCTION = 1.0f / 72;     // of the height
        MdlGeometryHeader header = {};
        header.version = MDL_VERSION;
        header.flags = MDL_FILE_GEOSETS | MDL_FILE_MATRIX_INDEX |
                       (m_content.lights.empty() ? 0 : MDL_GEOMETRY_TABLE[MDL_SECTION_LIGHTS].flag) |
                       (m_content.blocks.empty() ? 0 : MDL_GEOMETRY_TABLE[MDL_SECTION_COLLISION].flag) |
                       (HasFlicker() ? MDL_GEOMETRY_TABLE[MDL_SECTION_LIGHT_ANIMATIONS].flag : 0) |
                       (HasGroups() ? MDL_GEOMETRY_TABLE[MDL_SECTION_VISIBILITY_ACTIONS].flag : 0) |
                       (m_content.streaks.empty() ? 0 : MDL_GEOMETRY_TABLE[MDL_SECTION_STREAKS].flag) |
                       (m_content.lightning.empty() ? 0 : MDL_FILE_LIGHTNING) |
                       (m_content.cloth.empty() ? 0 : MDL_FILE_CLOTH) |
                       (m_content.emitters.empty() ? 0 : MDL_FILE_EMITTERS);
        header.identity = {m_content.identity, 0};
        header.materialCount = header.stageCount = static_cast<uint8_t>(m_content.materials.size());
        header.binaryMaterialCount = static_cast<uint8_t>(m_content.shadedMaterials.size());
        header.binaryTransformCount = header.binaryMaterialCount;
        for (const FileShadedMaterial& material : m_content.shadedMaterials)
            header.binaryStageCount += static_cast<uint8_t>(material.textures.size());
        header.hasSlots = std::ranges::any_of(m_content.materials, hasSlot);
        header.fileFlags = (m_content.sways ? MDL_FILE_SWAYS : 0) | m_content.material;
        header.reduction[0] = FIRST_REDUCTION * m_content.height;
        header.reduction[1] = SECOND_REDUCTION * m_content.height;
        m_out.Write(header);
        m_chunk.resize(MDL_COMPACT_GEOMETRY_HEADER_SIZE);

        if (!m_content.lights.empty())
            WriteLights();
        if (HasFlicker())
            WriteFlicker();
        WriteMaterials(header.hasSlots);
        WriteShadedMaterials(header.hasSlots);
        m_out.Bytes(m_content.cloth);
        m_out.Bytes(m_content.lightning);
        m_out.U32(static_cast<uint32_t>(m_content.meshes.size()));
        for (const FileMesh& mesh : m_content.meshes)
            WriteMesh(mesh);
        if (!m_content.blocks.empty())
            WriteCollision();
        m_out.Bytes(m_content.streaks);
        if (HasGroups())
            WriteGroups();
        m_out.Bytes(m_content.emitters);
        return std::move(m_chunk);
    }

private:
    void WriteLights()
    {
        m_out.U32(static_cast<uint32_t>(m_content.lights.size()));
        for (const Light& light : m_content.lights)
        {
            const auto byte = [](float part) { return static_cast<uint8_t>(part * 255 + 0.5f); };
            m_out.Write(MdlLight{0,
                                 byte(light.color.red),
                                 byte(light.color.green),
                                 byte(light.color.blue),
                                 light.intensity,
                                 light.range / 4,
                                 light.range,
                                 {}});
        }
    }

    bool HasFlicker() const { return std::ranges::any_of(m_content.lights, Changes); }
    static bool Changes(const Light& light) { return light.flicker > 0 || !light.course.empty(); }
    // No two moments look alike, but the last is as the first.
    void WriteFlicker()
    {
        const auto steps = static_cast<uint32_t>(m_content.seconds / LIGHT_STEP) + 1;
        m_out.U32(static_cast<uint32_t>(std::ranges::count_if(m_content.lights, Changes)));
        for (uint32_t i = 0; i < m_content.lights.size(); ++i)
        {
            const Light& light = m_content.lights[i];
            if (!Changes(light))
                continue;
            m_out.Write(MdlFileLightAnimation{i + 1, 0, 0, steps + 1, 0, 0});
            for (uint32_t key = 0; key <= steps; ++key)
                m_out.Write(m_content.seconds * static_cast<float>(key) / static_cast<float>(steps));
            for (uint32_t key = 0; key <= steps; ++key)
            {
                const auto at = static_cast<float>(key % steps);
                const float dark = 0.5f + 0.3f * std::sin(at * 1.3f) + 0.2f * std::sin(at * 3.1f + 1);
                const float part =
                    light.course.empty() ? 1 : light.course[std::min<size_t>(key, light.course.size() - 1)];
                m_out.Write(light.intensity * part * (1 - light.flicker * dark));
            }
        }
    }

    bool HasGroups() const { return m_content.groups || !m_content.timedEmitters.empty(); }
    // The first group only holds the others.
    void WriteGroups()
    {
        const auto write = [this](const std::vector<MdlVisibilityAction>& actions)
        {
            m_out.U32(static_cast<uint32_t>(actions.size()));
            m_out.WriteList(std::span<const MdlVisibilityAction>(actions));
        };
        m_out.U32(m_content.groups + 1 + static_cast<uint32_t>(m_content.timedEmitters.size()));
        for (uint32_t group = 0; group <= m_content.groups; ++group)
        {
            std::vector<MdlVisibilityAction> actions;
            for (uint32_t i = 0; group > 0 && i < m_content.meshes.size(); ++i)
                if (m_content.meshes[i].group == group)
                    actions.push_back({MdlVisibilityKind::GEOSET, i});
            write(actions);
        }
        for (const uint32_t emitter : m_content.timedEmitters)
            write({{MdlVisibilityKind::EMITTER, emitter}});
    }

    void WriteMaterials(bool hasSlots)
    {
        constexpr uint16_t LIT = 0x2 | 0x8, COLORED = LIT | 0x1000, MOVES = 0x40, AS_TOLD = 0x2 | 0x4 | 0x800;
        constexpr uint8_t HAS_MASK = 0x20, REPLACES = 0, ADDS_BY_ALPHA = 2, BLENDS = 4;
        const std::vector<FileMaterial>& materials = m_content.materials;
        for (const FileMaterial& material : materials)
        {
            const uint32_t flags = (material.isTwoSided ? MDL_FILE_MATERIAL_TWO_SIDED : 0) |
                                   (material.look != FileLook::SOLID ? MDL_FILE_MATERIAL_NO_DEPTH_WRITE : 0) |
                                   (material.isPicture ? MDL_FILE_MATERIAL_SEQUENCE_TIME : 0);
            m_out.Write(MdlFileMaterial{static_cast<uint8_t>(flags), 0, material.colorTrack, 0, 1});
        }
        // Ground cover has the light of the ground, particles their own colours.
        const auto isParticle = [](const FileMaterial& material)
        { return material.look == FileLook::SMOKE || material.look == FileLook::GLOWS; };
        for (const FileMaterial& material : materials)
            m_out.U16((material.isPicture     ? AS_TOLD
                       : isParticle(material) ? COLORED
                       : m_content.sways      ? uint16_t{0}
                                              : LIT) |
                      (material.textureTrack ? MOVES : uint16_t{0}));
        for (size_t i = 0; i < materials.size(); ++i)
            m_out.U8(0);     // coordinate set
        for (const FileMaterial& material : materials)
            m_out.U32(material.textureTrack);
        for (const FileMaterial& material : materials)
            m_out.U8(material.look == FileLook::GLOWS                      ? ADDS_BY_ALPHA
                     : material.look != FileLook::SOLID || m_content.sways ? BLENDS
                                                                           : REPLACES);
        for (const FileMaterial& material : materials)
            m_out.U8(material.texture);
        if (hasSlots)
            for (const FileMaterial& material : materials)
                m_out.U8(static_cast<uint8_t>(material.slot + 1) | (material.hasMask ? HAS_MASK : 0));
    }

    void WriteShadedMaterials(bool hasSlots)
    {
        const std::vector<FileShadedMaterial>& materials = m_content.shadedMaterials;
        std::vector<uint8_t> textures;
        for (const FileShadedMaterial& material : materials)
        {
            const auto count = static_cast<uint8_t>(material.textures.size());
            m_out.Write(MdlFileBinaryMaterial{0, material.name, 0, count, 0, 1});
            textures.insert(textures.end(), material.textures.begin(), material.textures.end());
        }
        m_out.WriteList(std::vector<uint16_t>(textures.size()));     // flags
        m_out.Bytes(textures);
        m_out.Bytes(Bytes(hasSlots ? textures.size() : 0));
        m_out.WriteList(std::vector<uint32_t>(materials.size()));     // spare
        for (const FileShadedMaterial& material : materials)
            m_out.U32(material.textureTrack);
    }

    void WriteMesh(const FileMesh& from)
    {
        const Mesh& mesh = *from.mesh;
        const auto count = static_cast<uint16_t>(mesh.vertices.size());
        MdlCompactGeoset geoset = {};
        geoset.material = from.material;
        geoset.indexCount = static_cast<uint32_t>(mesh.indices.size());
        geoset.vertexCount = count;
        geoset.texCoordSets = m_content.sways ? 2 : 1;
        geoset.rangeCount = static_cast<uint32_t>(mesh.ranges.size());
        for (const VertexRange& range : mesh.ranges)
            geoset.boneCount += static_cast<uint32_t>(range.bones.size());
        std::vector<MdlSeam> seams;
        for (uint32_t i = 0; i < count; ++i)
            if (const SeamPlace& place = mesh.vertices[i].seam; place.seam)
                seams.push_back({i, {place.seam, place.place}});
        geoset.seamCount = static_cast<uint32_t>(seams.size());
        m_out.Write(geoset);
        m_out.WriteList(mesh.indices);
        for (const Vertex& vertex : mesh.vertices)
            m_out.Write(Turned(vertex.position));
        for (const Vertex& vertex : mesh.vertices)
            m_out.Write(PackNormal(Turned(vertex.normal)));
        // All coordinates lie between 0 and 1: one run each way for each set.
        const std::vector<uint16_t> lengths(geoset.texCoordSets, count), nothing(geoset.texCoordSets);
        for (int i = 0; i < 2; ++i)
            m_out.U16(static_cast<uint16_t>(geoset.texCoordSets));
        for (const std::vector<uint16_t>& both : {lengths, nothing})
            for (int i = 0; i < 2; ++i)
                m_out.WriteList(both);
        const auto write = [&](const Vec2& uv)
        {
            for (const float part : {uv.x, uv.y})
                m_out.U16(static_cast<uint16_t>(std::lround(std::clamp(part, 0.0f, 1.0f) * 0xFFFF)));
        };
        for (const Vertex& vertex : mesh.vertices)
            write(from.start + vertex.uv * from.scale);
        constexpr float TALL = 72;     // what gives way to the wind as far as it can
        for (const Vertex& vertex : mesh.vertices)
            if (m_content.sways)
                write({vertex.position.z / TALL, 0});
        for (const VertexRange& range : mesh.ranges)
            m_out.U16(range.count);
        for (const VertexRange& range : mesh.ranges)
            m_out.U8(static_cast<uint8_t>(range.bones.size()));
        for (const VertexRange& range : mesh.ranges)
            m_out.Bytes(range.bones);
        m_out.WriteList(std::span<const MdlSeam>(seams));
    }

    // What one walks on is only its top; all else is closed.
    void WriteCollision()
    {
        m_out.U32(static_cast<uint32_t>(m_content.blocks.size()));
        for (const Block& block : m_content.blocks)
        {
            const std::vector<Vec3> corners = CornersOf(block);
            const auto count = static_cast<uint16_t>(block.corners.size());
            std::vector<uint16_t> indices;
            const auto add = [&](int a, int b, int c)
            {
                for (const int corner : {a, b, c})
                    indices.push_back(static_cast<uint16_t>(corner));
            };
            for (int i = 1; i + 1 < count; ++i)
                add(count, count + i + 1, count + i);
            for (int i = 0; i < count && block.IsSolid(); ++i)
            {
                const int next = (i + 1) % count;
                add(i, i + count, next);
                add(next, i + count, next + count);
            }
            m_out.Write(MdlFileMesh{static_cast<uint32_t>(indices.size()), static_cast<uint32_t>(corners.size())});
            m_out.WriteList(indices);
            for (const Vec3& corner : corners)
                m_out.Write(corner);
        }
    }

    const FileContentOf& m_content;
    Bytes m_chunk;
    ByteWriter m_out{m_chunk};
};

// ---- What path-finding and sight know of a model -----------------------------------------------------------------------

// Lines on the ground, and those around each part that one can walk on. Both have the same doors.
class OutlineWriter
{
public:
    Bytes Write(const std::vector<Block>& blocks)
    {
        uint8_t part = 0;
        for (const Block& block : blocks)
        {
            const uint8_t firstLink = m_links;
            if (!block.IsSolid())
                AddLine(block, ++part, 0);
            m_links = firstLink;
            if (block.kind == BlockKind::BRIDGE)
                AddDoors(block, part);
            else
                AddLine(block.IsSolid() ? MakeRoom(block) : block, 0, part);
        }
        if (m_points.empty())
            return {};
        Bytes chunk;
        ByteWriter out(chunk);
        out.U32(OUTLINE_VERSION);
        out.U32(static_cast<uint32_t>(m_points.size()));
        out.WriteList(m_points);
        return chunk;
    }

private:
    void Add(const Block& block, size_t corner, uint8_t part, uint8_t otherPart)
    {
        const size_t place = corner % block.corners.size();
        const bool isDoor = corner < block.corners.size() && block.areDoors[place];
        m_points.push_back({.part = part,
                            .link = isDoor ? ++m_links : uint8_t{0},
                            .otherPart = isDoor ? otherPart : uint8_t{0},
                            .position = {block.corners[place].x, block.corners[place].y, 0}});
    }
    void AddLine(const Block& block, uint8_t part, uint8_t otherPart)
    {
        for (size_t corner = 0; corner <= block.corners.size(); ++corner)
            Add(block, corner, part, otherPart);
        m_points.back().flags = MODEL_OUTLINE_END;
        if (part)     // a lone point says that there is ground within
            AddPoint(MiddleOf(block), part, MODEL_OUTLINE_BREAK);
    }

    // A door has ground before it only, so each end of a bridge rests on a little that is closed.
    void AddDoors(const Block& block, uint8_t otherPart)
    {
        constexpr float depth = 10;
        for (size_t corner = 0; corner < block.corners.size(); ++corner)
            if (block.areDoors[corner])
            {
                const Vec2 start = block.corners[corner], end = block.corners[(corner + 1) % block.corners.size()],
                           middle = (start + end) / 2, way = MiddleOf(block) - middle,
                           inward = way * (depth / std::sqrt(Vec2LengthSquared(way)));
                Add(block, corner, 0, otherPart);
                AddPoint(end, 0, 0);
                AddPoint(end + inward, 0, 0);
                AddPoint(start + inward, 0, 0);
                AddPoint(start, 0, MODEL_OUTLINE_END);
            }
    }

    // Ways are lines, but who goes there has a body: it stays out of walls.
    static Block MakeRoom(const Block& block)
    {
        constexpr float body = 16;
        Block wider = block;
        const size_t count = block.corners.size();
        const auto outward = [&](size_t edge)
        {
            const Vec2 way = block.corners[(edge + 1) % count] - block.corners[edge % count];
            const Vec2 across = Vec2{way.y, -way.x} / std::sqrt(Vec2LengthSquared(way));
            return Vec2Dot(across, block.corners[edge % count] - MiddleOf(block)) < 0 ? -across : across;
        };
        for (size_t corner = 0; corner < count; ++corner)
        {
            const Vec2 before = outward(corner + count - 1), behind = outward(corner);
            wider.corners[corner] += (before + behind) * (body / (1 + Vec2Dot(before, behind)));
        }
        return wider;
    }

    void AddPoint(const Vec2& place, uint8_t part, uint8_t flags)
    {
        m_points.push_back({.part = part, .flags = flags, .position = {place.x, place.y, 0}});
    }
    static Vec2 MiddleOf(const Block& block)
    {
        Vec2 sum;
        for (const Vec2& corner : block.corners)
            sum += corner;
        return sum / static_cast<float>(block.corners.size());
    }

    std::vector<ModelOutlinePoint> m_points;
    uint8_t m_links = 0;
};

constexpr uint32_t BLOCKS_ALL = 0, BUT_THE_CAMERA = 4;

// The camera looks past whatever is thin, such as a trunk, which fades instead.
uint32_t KindOfObstacle(const Block& block)
{
    constexpr float THIN = 30;
    const auto isThin = [&block](float Vec2::*axis)
    {
        const auto [least, most] = std::ranges::minmax(block.corners, {}, axis);
        return most.*axis - least.*axis <= THIN;
    };
    return isThin(&Vec2::x) && isThin(&Vec2::y) ? BUT_THE_CAMERA : BLOCKS_ALL;
}

// All planes look outwards, and heights are below 0.
void WriteGable(const Gable& gable, ByteWriter& out)
{
    const Vec2 way = gable.to - gable.from, along = way / std::hypot(way.x, way.y), side = {-along.y, along.x};
    const float slope = gable.width / (gable.high - gable.low), length = std::hypot(1.0f, slope);
    out.U32(BLOCKS_ALL);
    out.U32(5);
    out.Write(std::array<float, 4>{0, 0, 1, gable.low});
    for (const auto& [end, ahead] : {std::pair(gable.to, along), std::pair(gable.from, -along)})
        out.Write(std::array<float, 4>{ahead.x, ahead.y, 0, -Vec2Dot(ahead, end)});
    for (const Vec2& across : {side, -side})
    {
        const float away = Vec2Dot(across, gable.from) + slope * gable.high;
        out.Write(std::array<float, 4>{across.x / length, across.y / length, -slope / length, -away / length});
    }
}

Bytes MakeObstacles(const std::vector<Block>& blocks, const std::vector<Gable>& gables)
{
    const auto count = static_cast<uint32_t>(std::ranges::count_if(blocks, &Block::IsSolid) + gables.size());
    if (!count)
        return {};
    Bytes chunk;
    ByteWriter out(chunk);
    out.U32(FIRST_VERSION);
    out.U32(count);
    for (const Block& block : blocks)
    {
        if (!block.IsSolid())
            continue;
        out.U32(KindOfObstacle(block));
        // All planes look outwards.
        out.U32(static_cast<uint32_t>(block.corners.size()) + 2);
        out.Write(std::array<float, 4>{0, 0, -1, -block.height});
        out.Write(std::array<float, 4>{0, 0, 1, 0});
        const Vec2 middle = std::accumulate(block.corners.begin(), block.corners.end(), Vec2{}) /
                            static_cast<float>(block.corners.size());
        for (size_t i = 0; i < block.corners.size(); ++i)
        {
            const Vec2 a = block.corners[i], b = block.corners[(i + 1) % block.corners.size()], way = b - a;
            Vec2 out2 = Vec2{way.y, -way.x} / std::hypot(way.x, way.y);
            if (Vec2Dot(out2, a - middle) < 0)
                out2 = -out2;
            out.Write(std::array<float, 4>{out2.x, out2.y, 0, -Vec2Dot(out2, a)});
        }
    }
    for (const Gable& gable : gables)
        WriteGable(gable, out);
    return chunk;
}

// ---- The whole file ------------------------------------------------------------------------------------------------------

Bytes MakeNames(const std::vector<FileId>& files)
{
    Bytes names;
    ByteWriter out(names);
    out.U32(FIRST_VERSION);
    out.U32(static_cast<uint32_t>(files.size()));
    for (const FileId file : files)
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(file, name);
        out.WriteList(std::u16string_view(name, std::char_traits<char16_t>::length(name) + 1));
    }
    return names;
}

Bytes WithPictureHeader(const Bytes& picture)
{
    Bytes chunk;
    ByteWriter out(chunk);
    out.Write(std::array<uint32_t, 4>{1, 0, 1, 16});
    out.Bytes(picture);
    return chunk;
}

Picture Halved(const Picture& picture)
{
    Picture half = {picture.width / 2, picture.height / 2, {}, {}};
    for (uint32_t y = 0; y < half.height; ++y)
        for (uint32_t x = 0; x < half.width; ++x)
        {
            std::array<uint32_t, 5> sum = {};
            for (const uint32_t corner : {0u, 1u, 2u, 3u})
            {
                const size_t place = size_t{2 * y + corner / 2} * picture.width + 2 * x + corner % 2;
                for (uint32_t part = 0; part < 4; ++part)
                    sum[part] += picture.pixels[place] >> 8 * part & 0xFF;
                sum[4] += picture.mask[place];
            }
            half.pixels.push_back(sum[3] / 4 << 24 | sum[2] / 4 << 16 | sum[1] / 4 << 8 | sum[0] / 4);
            half.mask.push_back(static_cast<uint8_t>(sum[4] / 4));
        }
    return half;
}
}

Bytes MakeCompactFile(const FileContentOf& content)
{
    const Owned<HRiff> file(RiffCreate(content.picture.empty() ? MDL_FILE_TYPE : MDL_FILE_TYPE_PICTURE));
    const auto add = [&file](MdlChunk id, const Bytes& bytes)
    {
        if (bytes.empty())
            return;
        RiffBeginChunk(file.get(), id)->Append(std::span<const uint8_t>(bytes));
        RiffEndChunk(file.get(), id);
    };
    if (!content.materials.empty())
        add(MDL_COMPACT_GEOMETRY, GeometryWriter(content).Write());
    add(MDL_COMPACT_SKELETON, content.skeleton);
    const auto addNames = [&add](MdlChunk id, const std::vector<FileId>& files)
    { add(id, files.empty() ? Bytes() : MakeNames(files)); };
    addNames(MDL_COMPACT_TEXTURES, content.textures);
    addNames(MDL_COMPACT_SOUNDS, content.sounds);
    addNames(MDL_COMPACT_BINARY_MATERIALS, content.shaders);
    addNames(MDL_COMPACT_ATTACHED_MODELS, content.attached);
    if (content.animationFile != FILE_ID_NONE)
        addNames(MDL_COMPACT_ANIMATION_FILES, {content.animationFile});
    add(MDL_COMPACT_OUTLINE, OutlineWriter().Write(content.blocks));
    add(MDL_COMPACT_OBSTACLES, MakeObstacles(content.blocks, content.gables));
    if (!content.picture.empty())
    {
        add(MDL_COMPACT_PICTURE, WithPictureHeader(content.picture));
        add(MDL_COMPACT_PICTURE_MASK, WithPictureHeader(content.pictureMask));
    }
    Array<uint8_t> bytes;
    RiffSave(file.get(), bytes);
    return {bytes.begin(), bytes.end()};
}

bool Output::SaveModel(const FileContentOf& content) const
{
    for (const FileMesh& mesh : content.meshes)
        if (mesh.mesh->vertices.size() > UINT16_MAX)
        {
            std::fprintf(stderr, "models: %u has too many vertices\n", content.id);
            return false;
        }
    const Bytes compact = MakeCompactFile(content);
    const auto findAnimation = [&content](const std::u16string&) {
        return ModelAnimationFile{ModelExpand(content.animation, u"", {}).model, content.animation};
    };
    const ModelExpanded expanded = ModelExpand(compact, u"", findAnimation);
    if (!expanded.isWhole)
    {
        std::fprintf(stderr, "models: %u can't be expanded\n", content.id);
        return false;
    }
    const auto save = [&](uint32_t stream, const Bytes& bytes)
    {
        const std::string name = std::to_string(content.id);
        return bytes.empty() || SaveBytes(stream ? name + "-" + std::to_string(stream) : name, bytes);
    };
    return save(MDL_STREAM_COMPACT, compact) && save(MDL_STREAM_BLOATED_MODEL, expanded.model) &&
           save(MDL_STREAM_COLLISION, expanded.collision) && save(MDL_STREAM_PICTURE, expanded.picture) &&
           save(MDL_STREAM_PICTURE_MASK, expanded.pictureMask);
}

Bytes Output::MakeTexture(const Picture& picture, bool isMask)
{
    const auto isClear = [](uint32_t pixel) { return pixel >> 24 != 0xFF; };
    const bool hasAlpha = isMask || std::ranges::any_of(picture.pixels, isClear);
    const ImgPixelFormat format = hasAlpha ? IMG_DXT5 : IMG_DXT1;
    const ImgSize size = {picture.width, picture.height};
    const uint32_t levels = GrImageCountLevels(size);
    const ImgView plain = {GrImageAlloc(IMG_ARGB_8888, size), nullptr, IMG_ARGB_8888, size, levels};
    const ImgView blocks = {GrImageAlloc(format, size), nullptr, format, size, levels};
    if (isMask)
    {
        auto* pixels = reinterpret_cast<uint32_t*>(plain.levels[0]);
        for (size_t i = 0; i < picture.mask.size(); ++i)
            pixels[i] = picture.mask[i] * 0x01010101u;
    }
    else
        std::memcpy(plain.levels[0], picture.pixels.data(), picture.pixels.size() * sizeof(uint32_t));
    GrImageBuildMips(plain, 1, 0, GR_IMAGE_FILTER_CRISP);
    GrImageBlt(blocks, plain);
    Array<uint8_t> file;
    ImgAtexWrite(blocks, IMG_ATEX_MAGIC, file);
    GrImageFree(plain.levels);
    GrImageFree(blocks.levels);
    return {file.begin(), file.end()};
}

bool Output::SaveTexture(FileId file, const Picture& picture, bool withMask, bool withHalf) const
{
    const uint32_t id = IdNumber(file);
    // The mask's file comes two after that of the picture: odd ones are half as large.
    if (!SaveBytes(std::to_string(id), MakeTexture(picture, false)) ||
        (withMask && !SaveBytes(std::to_string(id + 2), MakeTexture(picture, true))))
        return false;
    if (!withHalf)
        return true;
    const Picture half = Halved(picture);
    return SaveBytes(std::to_string(id + 1), MakeTexture(half, false)) &&
           (!withMask || SaveBytes(std::to_string(id + 3), MakeTexture(half, true)));
}

bool Output::SaveBytes(const std::string& name, std::span<const uint8_t> bytes) const
{
    {
        // Two at once would write into one another, and who is last would be another one each time.
        const std::lock_guard guard(m_lock);
        if (!m_names.insert(name).second)
        {
            std::fprintf(
                stderr,
                "models: two make the file %s. Textures have 5000 more than their models, and items need the next "
                "even number, too\n",
                name.c_str());
            return false;
        }
    }
    const std::string path = m_folder + "/" + name;
    std::ofstream out(path, std::ios::binary);
    if (!bytes.empty() && out.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes)).flush())
        return true;
    std::fprintf(stderr, "models: %s can't be written\n", path.c_str());
    return false;
}
