#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Model/MdlInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t MOST_BONES = 0x10000;
constexpr uint32_t MOST_CLOTH_ITERATIONS = 31;
constexpr uint32_t MOST_RANGE_BONES = 4;
constexpr uint32_t LAST_PROGRAM = 2;
constexpr uint32_t MODEL_FORMATS_END = 0x4000;
constexpr size_t LONGEST_CONSTANT = 64;     // their names stay as long as the program

// Only in files: what a stage says of its slot and its texture.
constexpr uint32_t SLOT_NUMBER = 0x1F;
constexpr uint32_t SLOT_HAS_SECOND = 0x20;
constexpr uint8_t TEXTURE_NUMBER = 0x7F;
constexpr uint8_t TEXTURE_IS_CUBE = 0x80;
constexpr uint8_t SORT_NUMBER = 0x7F;

template <size_t COUNT>
uint32_t Convert(const uint8_t (&table)[COUNT], uint32_t value, uint8_t unknown = 0)
{
    return value < COUNT ? table[value] : unknown;
}

constexpr uint8_t SORT_ORDERS[] = {0, 1, 2, 3, 4, 5, 5, 5, 11, 11, 15};
constexpr uint8_t TEXTURE_OPS[] = {GR_OP_REPLACE,        GR_OP_ADD,
                                   GR_OP_ADD_BY_ALPHA,   GR_OP_ADD_TO_FADED,
                                   GR_OP_BLEND,          GR_OP_BLEND_INVERSE,
                                   GR_OP_MULTIPLY,       GR_OP_MULTIPLY_TWICE,
                                   GR_OP_CUT_OUT,        GR_OP_CUT_OUT_INVERSE,
                                   GR_OP_BLEND_BY_COLOR, GR_OP_BLEND_BY_INVERSE_COLOR,
                                   GR_OP_SCREEN};
constexpr uint8_t SLOTS[] = {MDL_NO_SLOT, 0, 1, 2, 3, 4, 5};
constexpr uint8_t CUBE_SLOT = 5;     // as files count; it needs a cube texture, and the others are painted on

// Particles are drawn after all that they could lie in.
constexpr uint32_t SORT_TRANSLUCENT = 11;
constexpr uint32_t SORT_PARTICLES = 15;

struct FlagPair
{
    uint32_t file;
    uint32_t core;
};
uint32_t ConvertFlags(std::span<const FlagPair> pairs, uint32_t flags)
{
    uint32_t converted = 0;
    for (const FlagPair& pair : pairs)
        if (flags & pair.file)
            converted |= pair.core;
    return converted;
}

constexpr FlagPair MATERIAL_FLAGS[] = {
    {MDL_FILE_MATERIAL_TWO_SIDED, GR_MATERIAL_TWO_SIDED},
    {MDL_FILE_MATERIAL_SORT_NEAREST, GR_MATERIAL_SORT_BY_NEAREST},
    {MDL_FILE_MATERIAL_SORT_FARTHEST, GR_MATERIAL_SORT_BY_FARTHEST},
    {MDL_FILE_MATERIAL_NO_DEPTH_WRITE, GR_MATERIAL_NO_DEPTH_WRITE},
};
constexpr FlagPair MATERIAL_OPTIONS[] = {
    {MDL_FILE_MATERIAL_SORT_NEAREST, MDL_MATERIAL_SORTED},
    {MDL_FILE_MATERIAL_SEQUENCE_TIME, MDL_MATERIAL_SEQUENCE_TIME},
    {MDL_FILE_MATERIAL_ONE_LEVEL, MDL_MATERIAL_ONE_LEVEL},
};
uint32_t ModelConvertMaterialFlags(uint8_t flags)
{
    constexpr uint32_t SORT_CENTRE = MDL_FILE_MATERIAL_SORT_NEAREST | MDL_FILE_MATERIAL_SORT_FARTHEST;
    return ConvertFlags(MATERIAL_FLAGS, flags) |
           ((flags & SORT_CENTRE) == SORT_CENTRE ? uint32_t{GR_MATERIAL_SORT_BY_CENTRE} : 0);
}

constexpr FlagPair STAGE_FLAGS[] = {
    {0x1, GR_LAYER_INPUT_ADDED},
    {0x2, GR_LAYER_INPUT_MULTIPLIED},
    {0x4, GR_LAYER_PART_COLOR},
    {0x8, GR_LAYER_LIGHT_COLOR},
    {0x10, GR_LAYER_NO_COLOR},
    {0x20, GR_LAYER_ALPHA_TEST},
    {0x40, GR_LAYER_TRANSFORM},
    {0x80, GR_LAYER_CLAMP_U},
    {0x100, GR_LAYER_CLAMP_V},
    {0x200, 0x200},
    {0x400, 0x400},
    {0x800, GR_LAYER_PART_ALPHA},
    {0x1000, GR_LAYER_LIGHT_ALPHA},
    {0x2000, GR_LAYER_BLURRED},
    {0x4000, GR_LAYER_SHARP},
    {0x8000, GR_LAYER_LINEAR_MIPS},
    {0x10000, GR_LAYER_LAST_DEPTH},
};
constexpr uint32_t LAYER_ALPHA_PART = GR_LAYER_INPUT_ADDED | GR_LAYER_INPUT_MULTIPLIED;
constexpr uint32_t LAYER_INPUTS =
    GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA;
constexpr uint32_t LAYER_LIT = GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA;

// Key times of lights are seconds in files. Nothing for what is no time.
std::optional<MdlTime> ConvertSeconds(float seconds)
{
    const float units = seconds * MDL_SECOND;
    if (!(units >= 0 && units < static_cast<float>(MDL_TIME_MAX)))
        return std::nullopt;
    return static_cast<MdlTime>(units);
}

// Reads section after section. Each function answers whether what it read makes sense; the caller asks the reader whether all
// of it was there.
class GeometryReader
{
public:
    GeometryReader(ByteReader& in, const MdlGeometryHeader& header, MdlGeometryContent& content, bool isForUse)
        : m_in(in), m_header(header), m_content(content), m_memory(*content.memory), m_isForUse(isForUse)
    {
    }

    bool Lights()
    {
        m_content.lights = m_memory.Read<MdlLight>(m_in, m_header.lightCount);
        return m_content.lights.size() <= MDL_LIGHTS_MAX &&
               std::ranges::all_of(m_content.lights,
                                   [](const MdlLight& light) { return MdlAreUsable(std::span(&light.intensity, 3)); });
    }

    bool LightAnimations()
    {
        ByteReader in = Section(MDL_SECTION_LIGHT_ANIMATIONS, m_header.lightAnimationCount);
        const auto animations = m_memory.New<MdlLightAnimation>(in.Left() ? m_header.lightAnimationCount : 0);
        for (MdlLightAnimation& animation : animations)
        {
            const auto record = in.Read<MdlFileLightAnimation>();
            ::new (&animation) MdlLightAnimation{record.light - 1, {}, {}, {}, {}};
            if (animation.light >= m_content.lights.size() || !ReadKeys(in, record.colorKeys, animation.color) ||
                !ReadKeys(in, record.intensityKeys, animation.intensity) ||
                !ReadKeys(in, record.startKeys, animation.start) || !ReadKeys(in, record.endKeys, animation.end))
                return false;
        }
        m_content.lightAnimations = animations;
        return true;
    }

    bool Materials()
    {
        const uint32_t stageCount = m_header.stageCount;
        const auto records = m_memory.Read<MdlFileMaterial>(m_in, m_header.materialCount);
        ByteReader flags = Column<uint16_t>(stageCount);
        ByteReader coordinates = Column<uint8_t>(stageCount);
        ByteReader tracks = Column<uint32_t>(stageCount);
        ByteReader operations = Column<uint8_t>(stageCount);
        ByteReader textures = Column<uint8_t>(stageCount);
        ByteReader slots = Column<uint8_t>(m_header.hasSlots ? stageCount : 0);
        if (m_in.HasFailed() || records.size() > MDL_MATERIALS_MAX)
            return false;

        const std::span<MdlStage> stages = m_memory.New<MdlStage>(stageCount);
        for (MdlStage& stage : stages)
        {
            const uint32_t stageFlags = ModelConvertStageFlags(flags.U16());
            const auto texArray = ModelConvertTextureIndex(static_cast<int8_t>(coordinates.U8()));
            const TextureUse texture = ReadTexture(textures, slots);
            if (!texArray || (texture.number >= m_content.textureNames.size() && !(stageFlags & GR_LAYER_NO_COLOR)))
                return false;
            stage = {texture.number,    texture.isCube, texture.slot,
                     texture.hasSecond, stageFlags,     ModelConvertTextureOp(operations.U8()),
                     *texArray,         tracks.U32()};
        }

        m_materials = m_memory.New<MdlMaterial>(records.size());
        size_t nextStage = 0;
        for (size_t i = 0; i < records.size(); ++i)
        {
            const MdlFileMaterial& record = records[i];
            if (record.stageCount == 0 || record.stageCount > MDL_STAGES_MAX || record.program > LAST_PROGRAM ||
                record.stageCount > stages.size() - nextStage)
                return false;
            MdlMaterial& material =
                *::new (&m_materials[i]) MdlMaterial{{ModelConvertMaterialFlags(record.flags),
                                                      ConvertFlags(MATERIAL_OPTIONS, record.flags), record.colorTrack},
                                                     Convert(SORT_ORDERS, record.sortOrder & SORT_NUMBER),
                                                     record.program,
                                                     stages.subspan(nextStage, record.stageCount)};
            if (std::ranges::any_of(material.stages, [](const MdlStage& stage) { return stage.flags & LAYER_LIT; }))
                material.options |= MDL_MATERIAL_LIT;
            nextStage += record.stageCount;
        }
        m_content.materials = m_materials;
        return nextStage == stages.size();
    }

    bool BinaryMaterials()
    {
        const auto records = m_memory.Read<MdlFileBinaryMaterial>(m_in, m_header.binaryMaterialCount);
        ByteReader flags = Column<uint16_t>(m_header.binaryStageCount);
        ByteReader textures = Column<uint8_t>(m_header.binaryStageCount);
        ByteReader slots = Column<uint8_t>(m_header.hasSlots ? m_header.binaryStageCount : 0);
        const std::span<MdlBinaryTexture> uses = m_memory.New<MdlBinaryTexture>(m_header.binaryStageCount);
        for (MdlBinaryTexture& use : uses)
        {
            const TextureUse texture = ReadTexture(textures, slots);
            use = {texture.number, texture.isCube, texture.slot, texture.hasSecond,
                   ModelConvertStageFlags(flags.U16())};
        }
        if (!Constants())
            return false;
        m_in.Skip(uint64_t{m_header.binaryTransformCount} * sizeof(uint32_t));
        const auto transforms = m_memory.Read<uint32_t>(m_in, m_header.binaryTransformCount);
        if (m_in.HasFailed())
            return false;

        m_binaryMaterials = m_memory.New<MdlBinaryMaterial>(records.size());
        size_t nextTexture = 0;
        size_t nextTransform = 0;
        uint32_t nextConstant = 0;
        for (size_t i = 0; i < records.size(); ++i)
        {
            const MdlFileBinaryMaterial& record = records[i];
            if (record.name >= m_content.binaryMaterialNames.size() ||
                record.textureCount > uses.size() - nextTexture ||
                record.transformCount > transforms.size() - nextTransform ||
                record.constantCount > m_header.constantCount - nextConstant)
                return false;
            ::new (&m_binaryMaterials[i])
                MdlBinaryMaterial{{ModelConvertMaterialFlags(record.flags),
                                   ConvertFlags(MATERIAL_OPTIONS, record.flags) | MDL_MATERIAL_LIT, record.colorTrack},
                                  record.name,
                                  uses.subspan(nextTexture, record.textureCount),
                                  nextConstant,
                                  nextConstant + record.constantCount,
                                  transforms.subspan(nextTransform, record.transformCount)};
            nextTexture += record.textureCount;
            nextTransform += record.transformCount;
            nextConstant += record.constantCount;
        }
        m_content.binaryMaterials = m_binaryMaterials;
        return nextTexture == uses.size() && nextTransform == transforms.size() &&
               nextConstant == m_header.constantCount;
    }

    bool Cloth()
    {
        if (!(m_header.flags & MDL_FILE_CLOTH))
            return true;
        const uint32_t size = m_in.U32();
        const uint32_t count = m_in.U32();
        ByteReader in(m_in.Bytes(size));
        if (count == 0 || count > MDL_CLOTH_MAX || count > size / sizeof(MdlFileCloth))
            return false;
        const std::span<MdlCloth> cloth = m_memory.New<MdlCloth>(count);
        for (MdlCloth& one : cloth)
            if (!ReadCloth(in, *::new (&one) MdlCloth{}))
                return false;
        m_content.cloth = cloth;
        return in.AtEnd() && m_clothWork <= MDL_CLOTH_WORK_MAX && m_rangeCount <= MDL_RANGES_MAX;
    }

    bool Lightning()
    {
        if (!(m_header.flags & MDL_FILE_LIGHTNING))
            return true;
        m_content.lightning = m_memory.Read<MdlLightning>(m_in, m_header.lightningCount);
        uint64_t sources = 0;
        uint64_t targets = 0;
        for (const MdlLightning& lightning : m_content.lightning)
        {
            sources += lightning.sourceCount;
            targets += lightning.targetCount;
            if (!AddBone(lightning.bone))
                return false;
        }
        m_content.lightningSources = m_memory.Read<MdlLightningSource>(m_in, sources);
        m_content.lightningTargets = m_memory.Read<MdlLightningTarget>(m_in, targets);
        m_content.options |= MDL_GEOMETRY_WORLD_BONE;
        return std::max({m_content.lightning.size(), sources, targets}) <= MDL_LIGHTNING_MAX && sources > 0 &&
               targets > 0 && HasMaterial(0);     // with which it is drawn
    }

    bool Geosets()
    {
        if (m_header.geosetCount > MDL_GEOSETS_MAX)
            return false;
        const std::span<MdlGeoset> geosets = m_memory.New<MdlGeoset>(m_header.geosetCount);
        for (MdlGeoset& geoset : geosets)
            if (!ReadGeoset(*::new (&geoset) MdlGeoset{}))
                return false;
        m_content.geosets = geosets;
        return true;
    }

    // The walls behind them belong to nobody.
    bool Collision()
    {
        ByteReader in = Section(MDL_SECTION_COLLISION, m_header.collisionCount);
        const std::span<MdlMesh> meshes = m_memory.New<MdlMesh>(in.Left() ? m_header.collisionCount : 0);
        for (MdlMesh& mesh : meshes)
        {
            const auto record = in.Read<MdlFileMesh>();
            ::new (&mesh) MdlMesh{};
            mesh.indices = m_memory.Read<uint16_t>(in, record.indexCount);
            mesh.vertices = m_memory.Read<Vec3>(in, record.vertexCount);
            if (mesh.indices.empty() || mesh.vertices.empty() || !AreBelow(mesh.indices, record.vertexCount) ||
                !MdlAreUsable(mesh.vertices))
                return false;
        }
        m_content.collision = meshes;
        Section(MDL_SECTION_WALLS, m_header.wallCount);
        return true;
    }

    bool Streaks()
    {
        m_content.streakSets = m_memory.Read<MdlStreakSet>(m_in, m_header.streakSetCount);
        m_content.streaks = m_memory.Read<MdlStreak>(m_in, m_header.streakCount);
        uint64_t count = 0;
        for (const MdlStreakSet& set : m_content.streakSets)
        {
            count += set.count;
            if (!AddBone(set.bone) || !HasMaterial(set.material == -1 ? 0 : static_cast<uint32_t>(set.material)))
                return false;
        }
        return count == m_content.streaks.size() &&
               std::ranges::all_of(m_content.streaks, [](const MdlStreak& streak)
                                   { return MdlAreUsable(streak.ends) && MdlAreUsable(streak.drifts); });
    }

    bool VisibilityActions()
    {
        ByteReader in = Section(MDL_SECTION_VISIBILITY_ACTIONS, m_header.visibilityActionCount);
        const auto lists =
            m_memory.New<std::span<const MdlVisibilityAction>>(in.Left() ? m_header.visibilityActionCount : 0);
        for (auto& list : lists)
        {
            const uint32_t count = in.U32();
            if (count > MDL_RECORDS_MAX)
                return false;
            ::new (&list) std::span<const MdlVisibilityAction>(m_memory.Read<MdlVisibilityAction>(in, count));
        }
        m_content.visibilityActions = lists;
        return lists.size() <= MDL_VISIBILITY_GROUPS_MAX;
    }

    bool Emitters()
    {
        const uint64_t size = uint64_t{m_header.emitterCount} * sizeof(MdlEmitter) +
                              uint64_t{m_header.sourceCount} * sizeof(MdlFileSource) +
                              uint64_t{m_header.planeCount} * (sizeof(MdlFilePlane) + sizeof(uint32_t));
        if (size != m_header.emitterSize || m_header.emitterCount > MDL_EMITTERS_MAX)
            return false;
        const auto emitters = m_memory.Read<MdlEmitter>(m_in, m_header.emitterCount);
        const auto sources = m_memory.Read<MdlFileSource>(m_in, m_header.sourceCount);
        const auto planes = m_memory.Read<MdlFilePlane>(m_in, m_header.planeCount);
        ByteReader responses = Column<uint32_t>(m_header.planeCount);
        if (m_in.HasFailed())
            return false;

        uint64_t sourceCount = 0;
        uint64_t planeCount = 0;
        for (const MdlEmitter& emitter : emitters)
        {
            sourceCount += emitter.sourceCount;
            planeCount += emitter.planeCount;
            if (emitter.sourceCount > MDL_SOURCES_MAX || emitter.planeCount > MDL_PLANES_MAX || !(emitter.drag >= 0) ||
                !AddBone(emitter.bone) || !MarkForParticles(emitter.material))
                return false;
        }
        if (sourceCount != sources.size() || sourceCount > MDL_RECORDS_MAX || planeCount != planes.size())
            return false;
        m_content.emitters = emitters;
        m_content.sources = SortSources(sources);

        const std::span<GrCloudPlane> all = m_memory.New<GrCloudPlane>(planes.size());
        for (size_t i = 0; i < all.size(); ++i)
        {
            const auto& plane = planes[i].plane;
            const uint32_t response = responses.U32();
            all[i] = {{plane[0], plane[1], plane[2], plane[3]},
                      response <= static_cast<uint32_t>(GrCloudResponse::VANISH) ? GrCloudResponse{response}
                                                                                 : GrCloudResponse::BOUNCE,
                      planes[i].extra};
        }
        m_content.planes = all;
        return true;
    }

    // What can only be told when all sections are there.
    bool Rest()
    {
        if (!m_content.emitters.empty() || !m_content.cloth.empty() || !m_content.lightning.empty())
            m_content.options |= MDL_GEOMETRY_FULL_PASS;
        return std::ranges::all_of(m_content.visibilityActions,
                                   [this](std::span<const MdlVisibilityAction> list) {
                                       return std::ranges::all_of(list, [this](const MdlVisibilityAction& action)
                                                                  { return HasTarget(action); });
                                   });
    }

private:
    struct TextureUse
    {
        uint8_t number;
        bool isCube;
        uint8_t slot;
        bool hasSecond;
    };
    static TextureUse ReadTexture(ByteReader& textures, ByteReader& slots)
    {
        const uint8_t texture = textures.U8();
        const uint8_t slot = slots.U8();     // 0, which is none, without the column
        TextureUse use = {static_cast<uint8_t>(texture & TEXTURE_NUMBER), (texture & TEXTURE_IS_CUBE) != 0,
                          static_cast<uint8_t>(Convert(SLOTS, slot & SLOT_NUMBER, MDL_NO_SLOT)),
                          (slot & SLOT_HAS_SECOND) != 0};
        if (((slot & SLOT_NUMBER) == CUBE_SLOT) != use.isCube)
            use.slot = MDL_NO_SLOT;
        return use;
    }

    ByteReader Section(MdlGeometrySection section, uint32_t count)
    {
        return ByteReader(MdlTakeSection(m_in, MDL_GEOMETRY_TABLE[section], count));
    }
    template <typename Value>
    ByteReader Column(uint32_t count)
    {
        return ByteReader(m_in.Bytes(uint64_t{count} * sizeof(Value)));
    }

    template <typename Value>
    bool ReadKeys(ByteReader& in, uint32_t count, MdlTrack<Value>& track)
    {
        const auto seconds = m_memory.Read<float>(in, count);
        const std::span<MdlTime> times = m_memory.New<MdlTime>(seconds.size());
        for (size_t i = 0; i < times.size(); ++i)
        {
            const std::optional<MdlTime> time = ConvertSeconds(seconds[i]);
            if (!time || (i > 0 && *time < times[i - 1]))
                return false;
            times[i] = *time;
        }
        track.times = times;
        track.values = m_memory.Read<Value>(in, count);
        if constexpr (std::is_same_v<Value, float>)
            return MdlAreUsable(track.values);
        return true;
    }

    bool Constants()
    {
        const uint32_t count = m_header.constantCount;
        ByteReader flags = Column<uint32_t>(count);
        ByteReader tracks = Column<uint32_t>(count);
        if (m_in.HasFailed())
            return false;
        const std::span<MdlConstant> constants = m_memory.New<MdlConstant>(count);
        for (MdlConstant& constant : constants)
        {
            std::string name;
            for (char c = static_cast<char>(m_in.U8()); c; c = static_cast<char>(m_in.U8()))
                name += c;
            if (m_in.HasFailed() || name.size() > LONGEST_CONSTANT)
                return false;
            const GrMatConst id = m_isForUse ? GrMatConstDefineVector(name.c_str()) : GrMatConst{};
            constant = {flags.U32(), tracks.U32(), m_isForUse ? GrMatConstGetName(id) : "", id};
        }
        m_content.constants = constants;
        return true;
    }

    bool ReadGeoset(MdlGeoset& geoset)
    {
        const auto record = m_in.Read<MdlFileGeoset>();
        if (record.indexCounts[0] == 0 || record.vertexCount == 0 || record.format >= MODEL_FORMATS_END)
            return false;
        geoset.material = record.material;
        geoset.isDetail = record.isDetail;
        geoset.format = ModelVertexFormatToGraphics(record.format);
        geoset.vertexSize = GrFvfGetSize(geoset.format);
        geoset.vertexCount = record.vertexCount;

        for (uint32_t level = 0; level < MDL_DETAIL_LEVELS; ++level)
        {
            const uint32_t count = record.indexCounts[level];
            geoset.indices[level] = level > 0 && count == record.indexCounts[level - 1]
                                        ? geoset.indices[level - 1]
                                        : m_memory.Read<uint16_t>(m_in, count);
            if (!AreBelow(geoset.indices[level], record.vertexCount))
                return false;
        }

        const auto words =
            m_memory.Read<uint32_t>(m_in, uint64_t{record.vertexCount} * geoset.vertexSize / sizeof(uint32_t));
        geoset.vertices = {reinterpret_cast<const uint8_t*>(words.data()), words.size_bytes()};
        geoset.rangeCounts = m_memory.Read<uint32_t>(m_in, record.rangeCount);
        geoset.bones = m_memory.Read<uint32_t>(m_in, record.boneCount);
        geoset.seams = m_memory.Read<MdlSeam>(m_in, record.seamCount);
        m_seamCount += record.seamCount;
        m_rangeCount += record.rangeCount;
        return !m_in.HasFailed() && m_seamCount <= MDL_SEAMS_MAX && HasMaterial(geoset.material) &&
               (geoset.format & GR_FVF_POSITION) && AreRangesWhole(geoset) && AreSeamsInOrder(geoset);
    }

    bool AreRangesWhole(const MdlGeoset& geoset)
    {
        uint64_t bones = 0;
        for (const uint32_t count : geoset.rangeCounts)
        {
            if (count == 0 || count > MOST_RANGE_BONES)
                return false;
            bones += count;
        }
        if (bones == 0 || bones != geoset.bones.size() || m_rangeCount > MDL_RANGES_MAX ||
            !std::ranges::all_of(geoset.bones, [this](uint32_t bone) { return AddBone(bone); }))
            return false;

        if (!(geoset.format & GR_FVF_MATRIX_INDEX))
            return geoset.rangeCounts.size() == 1;
        // Four at a time, which don't wait for one another.
        const auto* words = reinterpret_cast<const uint32_t*>(geoset.vertices.data()) +
                            ModelVertexAttrOffset(geoset.format, GR_FVF_MATRIX_INDEX) / sizeof(uint32_t);
        const size_t step = geoset.vertexSize / sizeof(uint32_t);
        std::array<uint32_t, 4> greatest = {};
        uint32_t vertex = 0;
        for (; vertex + 4 <= geoset.vertexCount; vertex += 4, words += 4 * step)
            for (size_t i = 0; i < greatest.size(); ++i)
                greatest[i] = std::max(greatest[i], words[i * step]);
        for (; vertex < geoset.vertexCount; ++vertex, words += step)
            greatest[0] = std::max(greatest[0], *words);
        return std::ranges::max(greatest) < geoset.rangeCounts.size();
    }
    static bool AreSeamsInOrder(const MdlGeoset& geoset)
    {
        return std::ranges::is_sorted(geoset.seams, std::less_equal(), &MdlSeam::vertex) &&
               (geoset.seams.empty() || geoset.seams.back().vertex < geoset.vertexCount);
    }

    bool ReadCloth(ByteReader& in, MdlCloth& cloth)
    {
        const auto record = in.Read<MdlFileCloth>();
        cloth.material = record.material;
        cloth.flags = record.flags;
        cloth.drag = record.drag;
        cloth.iterations = record.iterations;
        cloth.texCoordSets = record.texCoordSets;
        cloth.pinnedCount = record.pinnedCount;
        cloth.coarseVertexCount = record.coarseVertexCount;
        if (!HasMaterial(record.material) || !MdlIsUsable(cloth.drag) || record.iterations == 0 ||
            record.iterations > MOST_CLOTH_ITERATIONS || record.pinnedCount > record.vertexCount ||
            record.coarseVertexCount > record.vertexCount)
            return false;

        m_rangeCount += record.rangeCount;
        m_clothWork +=
            record.iterations * (record.constraintCounts[0] + uint64_t{record.shapeCount} * record.vertexCount);
        constexpr uint32_t POSITION_FLOATS = 3;
        const bool isSkinned = record.flags & MDL_CLOTH_SKINNED;
        cloth.rangeCounts = m_memory.Read<uint32_t>(in, record.rangeCount);
        cloth.bones = m_memory.Read<uint32_t>(in, record.rangeBoneCount);
        cloth.vertexRanges = m_memory.Read<uint32_t>(in, isSkinned ? record.vertexCount : record.pinnedCount);
        cloth.vertices = m_memory.Read<float>(in, record.vertexCount * (POSITION_FLOATS + 2u * record.texCoordSets));
        cloth.indices = m_memory.Read<uint16_t>(in, record.indexCount);
        cloth.shapes = m_memory.Read<MdlClothShape>(in, record.shapeCount);
        cloth.weights = m_memory.Read<float>(in, record.weightCount);
        for (size_t level = 0; level < cloth.constraints.size(); ++level)
            cloth.constraints[level] = ReadConstraints(in, record.constraintCounts[level]);
        cloth.coarseIndices = m_memory.Read<uint16_t>(in, record.coarseIndexCount);
        if (record.coarseVertexCount)
            cloth.places = ReadPlaces(in, record.vertexCount - record.coarseVertexCount);
        return !in.HasFailed() && std::ranges::all_of(cloth.bones, [this](uint32_t bone) { return AddBone(bone); }) &&
               std::ranges::all_of(cloth.shapes, [this](const MdlClothShape& shape) { return AddBone(shape.bone); });
    }
    std::span<const GrClothConstraint> ReadConstraints(ByteReader& in, uint32_t count)
    {
        ByteReader ends(in.Bytes(count * 2 * sizeof(uint16_t)));
        ByteReader lengths(in.Bytes(count * sizeof(float)));
        if (in.HasFailed())
            return {};
        const std::span<GrClothConstraint> constraints = m_memory.New<GrClothConstraint>(count);
        for (GrClothConstraint& constraint : constraints)
        {
            constraint.first = ends.U16();
            constraint.second = ends.U16();
            constraint.length = lengths.F32();
        }
        return constraints;
    }
    std::span<const GrClothPlace> ReadPlaces(ByteReader& in, uint32_t count)
    {
        ByteReader weights(in.Bytes(count * sizeof(GrClothPlace::weights)));
        ByteReader vertices(in.Bytes(count * sizeof(GrClothPlace::vertices)));
        if (in.HasFailed())
            return {};
        const std::span<GrClothPlace> places = m_memory.New<GrClothPlace>(count);
        for (GrClothPlace& place : places)
        {
            for (float& weight : place.weights)
                weight = weights.F32();
            for (uint16_t& vertex : place.vertices)
                vertex = vertices.U16();
        }
        return places;
    }

    // By their locations, as the pose meets them.
    std::span<const MdlSource> SortSources(std::span<const MdlFileSource> records)
    {
        const std::span<MdlSource> sources = m_memory.New<MdlSource>(records.size());
        size_t next = 0;
        for (uint32_t emitter = 0; emitter < m_content.emitters.size(); ++emitter)
            for (uint32_t i = 0; i < m_content.emitters[emitter].sourceCount; ++i, ++next)
                ::new (&sources[next]) MdlSource{records[next], emitter, 0};
        std::ranges::stable_sort(sources, {}, &MdlSource::location);

        std::array<uint32_t, MDL_EMITTERS_MAX> counts = {};
        for (MdlSource& source : sources)
            source.rank = counts[source.emitter]++;
        return sources;
    }

    bool HasMaterial(uint32_t material) const { return material < m_materials.size() + m_binaryMaterials.size(); }
    bool MarkForParticles(uint32_t material)
    {
        if (!HasMaterial(material))
            return false;
        if (material >= m_materials.size())
        {
            m_binaryMaterials[material - m_materials.size()].options |= MDL_MATERIAL_ONE_LEVEL;
            return true;
        }
        MdlMaterial& one = m_materials[material];
        one.options |= MDL_MATERIAL_ONE_LEVEL;
        if (one.sortOrder == GR_SORT_DEFAULT || one.sortOrder == SORT_TRANSLUCENT)
            one.sortOrder = SORT_PARTICLES;
        return true;
    }

    // -1 is no bone, but the world.
    bool AddBone(uint32_t bone)
    {
        if (bone == ~0u)
        {
            m_content.options |= MDL_GEOMETRY_WORLD_BONE;
            m_content.boneCount = std::max(m_content.boneCount, 1u);
            return true;
        }
        m_content.boneCount = std::max(m_content.boneCount, bone + 1);
        return bone < MOST_BONES;
    }

    static bool AreBelow(std::span<const uint16_t> indices, uint32_t end)
    {
        // Every processor compares several signed numbers at a time, so the order is moved to theirs. Bunches keep it busy.
        constexpr uint16_t HALF = 0x8000;
        const auto toSigned = [](uint16_t index) { return static_cast<int16_t>(index ^ HALF); };
        std::array<int16_t, 32> last;
        last.fill(toSigned(0));
        size_t done = 0;
        for (; done + last.size() <= indices.size(); done += last.size())
            for (size_t i = 0; i < last.size(); ++i)
                last[i] = std::max(last[i], toSigned(indices[done + i]));
        for (; done < indices.size(); ++done)
            last[0] = std::max(last[0], toSigned(indices[done]));
        return static_cast<uint16_t>(std::ranges::max(last) ^ HALF) < end;
    }

    // The locations are the skeleton's.
    bool HasTarget(const MdlVisibilityAction& action) const
    {
        switch (action.kind)
        {
        case MdlVisibilityKind::GEOSET:
        case MdlVisibilityKind::GEOSET_TOO:
            return action.index < m_content.geosets.size();
        case MdlVisibilityKind::LIGHT:
            return action.index < m_content.lights.size();
        case MdlVisibilityKind::EMITTER:
            return action.index < m_content.emitters.size();
        case MdlVisibilityKind::LOCATION:
            return true;
        case MdlVisibilityKind::CLOTH:
            return action.index < m_content.cloth.size();
        }
        return false;
    }

    ByteReader& m_in;
    const MdlGeometryHeader& m_header;
    MdlGeometryContent& m_content;
    MdlMemory& m_memory;
    const bool m_isForUse;
    std::span<MdlMaterial> m_materials;
    std::span<MdlBinaryMaterial> m_binaryMaterials;
    uint64_t m_rangeCount = 0;
    uint64_t m_seamCount = 0;
    uint64_t m_clothWork = 0;
};

struct Step
{
    bool (GeometryReader::*read)();
    MdlResult failure;
};
constexpr Step STEPS[] = {
    {&GeometryReader::Lights, MDL_BAD_LIGHTS},       {&GeometryReader::LightAnimations, MDL_BAD_LIGHTS},
    {&GeometryReader::Materials, MDL_BAD_MATERIALS}, {&GeometryReader::BinaryMaterials, MDL_BAD_MATERIALS},
    {&GeometryReader::Cloth, MDL_BAD_CLOTH},         {&GeometryReader::Lightning, MDL_BAD_LIGHTNING},
    {&GeometryReader::Geosets, MDL_BAD_GEOSETS},     {&GeometryReader::Collision, MDL_BAD_GEOSETS},
    {&GeometryReader::Streaks, MDL_BAD_STREAKS},     {&GeometryReader::VisibilityActions, MDL_BAD_VISIBILITY_ACTIONS},
    {&GeometryReader::Emitters, MDL_BAD_EMITTERS},   {&GeometryReader::Rest, MDL_BAD_VISIBILITY_ACTIONS},
};
}

uint32_t ModelConvertStageFlags(uint32_t flags)
{
    uint32_t converted = ConvertFlags(STAGE_FLAGS, flags);

    // Of two that exclude each other neither counts, and one half of a stage is nothing without the other.
    for (const uint32_t both : {LAYER_ALPHA_PART, uint32_t{GR_LAYER_PART_COLOR | GR_LAYER_LIGHT_COLOR},
                                uint32_t{GR_LAYER_PART_ALPHA | GR_LAYER_LIGHT_ALPHA}})
        if ((converted & both) == both)
            converted &= ~both;
    if (!(converted & LAYER_ALPHA_PART))
        converted &= ~LAYER_INPUTS;
    if (!(converted & LAYER_INPUTS))
        converted &= ~LAYER_ALPHA_PART;
    return converted;
}

GrLayerOp ModelConvertTextureOp(uint32_t operation)
{
    return GrLayerOp{Convert(TEXTURE_OPS, operation)};
}

std::optional<int32_t> ModelConvertTextureIndex(int32_t index)
{
    constexpr int32_t LAST_GENERATED = -3;
    if (index < LAST_GENERATED || index >= static_cast<int32_t>(GR_FVF_TEXCOORD_SETS))
        return std::nullopt;
    return index;
}

MdlResult ModelFileParseGeometry(std::span<const uint8_t> chunk, MdlGeometryContent& content, bool isForUse)
{
    ByteReader in(chunk);
    if (in.U32() != MDL_VERSION)
        return MDL_WRONG_VERSION;
    in = ByteReader(chunk);
    const auto header = in.Read<MdlGeometryHeader>();
    if (in.HasFailed())
        return MDL_CUT_OFF;

    if (!content.memory)
        content.memory = std::make_shared<MdlMemory>(chunk.size());
    content.identity = header.identity;
    content.fileFlags = header.fileFlags;
    if (header.fileFlags & MDL_FILE_SWAYS)
        content.options |= MDL_GEOMETRY_SWAYS;

    GeometryReader reader(in, header, content, isForUse);
    for (const Step& step : STEPS)
        if (!(reader.*step.read)() || in.HasFailed())
            return step.failure;
    return in.AtEnd() ? MDL_LOADED : MDL_BYTES_LEFT;
}
