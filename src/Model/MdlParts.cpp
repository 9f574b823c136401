#include "Base/rtl/Log.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrLightning.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrStreak.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace
{
constexpr uint32_t DEFAULT_MATERIAL = 0;
constexpr uint32_t STREAK_FLAGS = GR_STREAK_SOLID | GR_STREAK_FIXED_TEXTURE | GR_STREAK_BY_DISTANCE;

// Where bolts start and end until their locations are known.
constexpr Vec3 FIRST_SOURCE = {-100, 0, 0};
constexpr Vec3 FIRST_TARGET = {100, 0, 0};

uint32_t CountBones(const MdlMotion& motion, uint32_t flag)
{
    return static_cast<uint32_t>(
        std::ranges::count_if(motion.bones, [flag](const MdlBone& bone) { return bone.flags & flag; }));
}

// ---- What the build may rely on -------------------------------------------------------------------------------------

// The geometry's chunk can't tell whether the skeleton has the bones, lights and locations that it names.
bool Fits(const MdlGeometryContent& geometry, const MdlSkeletonContent& skeleton)
{
    const MdlMotion& motion = *skeleton.motions.front();
    const size_t transforms = motion.bones.size() - CountBones(motion, MDL_BONE_NO_TRANSFORM);
    const auto hasLocation = [&skeleton](const auto& user) { return user.location < skeleton.locations.size(); };
    const auto hasEnd = [&](const auto& end)
    { return (end.flags & MDL_LIGHTNING_PLACE_BY_EFFECT) || hasLocation(end); };
    const auto hasTargets = [&skeleton](std::span<const MdlVisibilityAction> actions)
    {
        return std::ranges::all_of(
            actions, [&skeleton](const MdlVisibilityAction& action)
            { return action.kind != MdlVisibilityKind::LOCATION || action.index < skeleton.locations.size(); });
    };
    return !skeleton.sequences.empty() && !skeleton.isCompositeBase && geometry.boneCount <= transforms &&
           CountBones(motion, MDL_BONE_LIGHT) <= geometry.lights.size() &&
           std::ranges::all_of(geometry.sources, hasLocation) && std::ranges::all_of(geometry.streaks, hasLocation) &&
           std::ranges::all_of(geometry.lightningSources, hasEnd) &&
           std::ranges::all_of(geometry.lightningTargets, hasEnd) &&
           std::ranges::all_of(geometry.visibilityActions, hasTargets);
}

// ---- Parts ----------------------------------------------------------------------------------------------------------

void ListParts(const MdlGeometryContent& geometry, MdlGeometryParts& parts)
{
    const auto add = [&parts](uint32_t run, const auto& list, auto&& materialOf)
    {
        for (const auto& one : list)
            parts.materials.push_back(materialOf(one));
        parts.firstPart[run + 1] = static_cast<uint32_t>(parts.materials.size());
    };
    const auto ownMaterial = [](const auto& one) { return one.material; };
    add(MDL_RUN_GEOSETS, geometry.geosets, ownMaterial);
    add(MDL_RUN_EMITTERS, geometry.emitters, ownMaterial);
    add(MDL_RUN_CLOTH, geometry.cloth, ownMaterial);
    add(MDL_RUN_LIGHTNING, geometry.lightning, [](const MdlLightning&) { return DEFAULT_MATERIAL; });
    add(MDL_RUN_STREAKS, geometry.streakSets,
        [](const MdlStreakSet& set)
        { return set.material < 0 ? DEFAULT_MATERIAL : static_cast<uint32_t>(set.material); });
}

// Levels that show the same triangles share a geoset, and all share the vertices.
bool MakeGeosets(const MdlGeometryContent& geometry, MdlGeometryParts& parts)
{
    for (const MdlGeoset& geoset : geometry.geosets)
    {
        HGrGeoset first = nullptr;
        for (uint32_t level = 0; level < MDL_DETAIL_LEVELS; ++level)
        {
            const std::span<const uint16_t> indices = geoset.indices[level];
            const auto count = static_cast<uint32_t>(indices.size());
            HGrGeoset made = nullptr;
            if (level == 0)
                first = made = MdlCreateGeoset(geoset, geometry.memory);
            else if (count == geoset.indices[level - 1].size())
                made = HandleDuplicate(parts.geosets[level - 1].back().get());
            else
                made = GrGeosetCreateShared(first, count, indices.data(), 0, geometry.memory);
            if (!made)
                return false;
            parts.geosets[level].emplace_back(made);
        }
    }
    return true;
}

// ---- How far it reaches ---------------------------------------------------------------------------------------------

// What follows a bone turns about its pivot. So each bone adds at the most the way to the next one, and what its keys move
// and stretch.
class ReachFinder
{
public:
    ReachFinder(const MdlGeometryContent& geometry, const MdlSkeletonContent& skeleton)
        : m_skeleton(skeleton), m_bones(skeleton.motions.front()->bones)
    {
        for (uint32_t i = 0; i < m_bones.size(); ++i)
            if (!(m_bones[i].flags & MDL_BONE_NO_TRANSFORM))
                m_transforms.push_back({m_bones[i].pivot, -1});
        for (const MdlGeoset& geoset : geometry.geosets)
            AddVertices(geoset);
    }

    float Find() const
    {
        std::array<Joint, MDL_BONE_DEPTH_MAX + 1> levels = {};
        uint32_t depth = 0;
        auto transform = m_transforms.begin();
        float reach = 0;
        for (size_t i = 0; i < m_bones.size(); ++i)
        {
            const MdlBone& bone = m_bones[i];
            depth -= bone.flags & MDL_BONE_PARENT;
            const Joint& parent = levels[depth];
            const Keys keys = MostOf(i);
            const float way = Length(bone.pivot - parent.pivot) + keys.distance;
            const Joint joint = {bone.pivot, parent.reach + parent.scale * way, parent.scale * keys.scale};
            levels[++depth] = joint;
            if (bone.flags & MDL_BONE_NO_TRANSFORM)
                continue;
            if (transform->squared >= 0)
                reach = std::max(reach, joint.reach + joint.scale * std::sqrt(transform->squared));
            ++transform;
        }
        return reach;
    }

private:
    struct Transform
    {
        Vec3 pivot;
        float squared;     // distance from there to the farthest vertex that follows it; below 0 without any
    };
    struct Joint
    {
        Vec3 pivot;
        float reach = 0;     // of the pivot
        float scale = 1;     // of what follows it
    };
    struct Keys
    {
        float distance = 0;
        float scale = 1;
    };

    static float Length(const Vec3& v) { return std::sqrt(Vec3LengthSquared(v)); }

    void AddVertices(const MdlGeoset& geoset)
    {
        std::vector<std::span<const uint32_t>> ranges;
        std::span<const uint32_t> bones = geoset.bones;
        for (const uint32_t count : geoset.rangeCounts)
        {
            ranges.push_back(bones.first(count));
            bones = bones.subspan(count);
        }
        const bool hasRanges = geoset.format & GR_FVF_MATRIX_INDEX;
        for (const uint8_t* at = geoset.vertices.data(); at != geoset.vertices.data() + geoset.vertices.size();
             at += geoset.vertexSize)
        {
            Vec3 position;
            std::memcpy(&position, at, sizeof position);
            for (const uint32_t bone : ranges[hasRanges ? at[sizeof position] : 0])
            {
                Transform& followed = m_transforms[bone];
                followed.squared = std::max(followed.squared, Vec3LengthSquared(position - followed.pivot));
            }
        }
    }

    // In all movements.
    Keys MostOf(size_t bone) const
    {
        Keys most;
        for (const std::shared_ptr<const MdlMotion>& motion : m_skeleton.motions)
        {
            for (const Vec3& way : motion->bones[bone].translation.values)
                most.distance = std::max(most.distance, Length(way));
            for (const Vec3& scale : motion->bones[bone].scale.values)
                most.scale = std::max({most.scale, scale.x, scale.y, scale.z});
        }
        return most;
    }

    const MdlSkeletonContent& m_skeleton;
    std::span<const MdlBone> m_bones;
    std::vector<Transform> m_transforms;
};

// ---- Texture transforms ---------------------------------------------------------------------------------------------

// Gives each stage its transform: that of its track, or one of the two for stages without one.
class TransformChooser
{
public:
    TransformChooser(const MdlMotion& motion, MdlGeometryParts& parts)
        : m_tracks(motion.textureTracks), m_parts(parts), m_next(static_cast<uint32_t>(m_tracks.size()))
    {
        parts.projectedTracks.resize(m_tracks.size());
    }

    uint32_t Choose(uint32_t track, bool isProjected)
    {
        if (const MdlTextureTrack* found = MdlFindTrack(m_tracks, track))
        {
            const auto index = static_cast<uint32_t>(found - m_tracks.data());
            if (isProjected)
                m_parts.projectedTracks[index] = true;
            return index;
        }
        std::optional<uint32_t>& transform = isProjected ? m_parts.projectedTransform : m_parts.identityTransform;
        if (!transform)
            transform = m_next++;
        return *transform;
    }
    uint32_t NextFree() const { return m_next; }

private:
    std::span<const MdlTextureTrack> m_tracks;
    MdlGeometryParts& m_parts;
    uint32_t m_next;
};

void ChooseTransforms(const MdlGeometryContent& geometry, const MdlMotion& motion, MdlGeometryParts& parts)
{
    TransformChooser chooser(motion, parts);
    for (const MdlMaterial& material : geometry.materials)
        for (const MdlStage& stage : material.stages)
            parts.stageTransforms.push_back(
                stage.flags & GR_LAYER_TRANSFORM ? chooser.Choose(stage.textureTrack, stage.texArray < 0) : 0);
    for (const MdlBinaryMaterial& material : geometry.binaryMaterials)
        for (const uint32_t track : material.textureTracks)
            parts.binaryTransforms.push_back(chooser.Choose(track, false));
    parts.effectTransform = parts.projectedTransform.value_or(chooser.NextFree());
}

// ---- Particles, cloth, bolts, streaks, lights -----------------------------------------------------------------------

template <typename Key, typename Value>
std::vector<Key> KeysOf(const MdlTrack<Value>& track)
{
    std::vector<Key> keys;
    for (size_t i = 0; i < track.times.size(); ++i)
        keys.push_back({static_cast<float>(track.times[i]) * MDL_SECONDS_PER_UNIT,
                        std::bit_cast<decltype(Key::value)>(track.values[i])});
    return keys;
}

GrRange RangeOf(const float (&range)[2])
{
    return {range[0], range[1]};
}

GrLightningSpread SpreadOf(uint32_t spread)
{
    return spread <= static_cast<uint32_t>(GrLightningSpread::BALL) ? GrLightningSpread{spread}
                                                                    : GrLightningSpread::DISC;
}

class EffectMaker
{
public:
    explicit EffectMaker(MdlInstance& instance)
        : m_instance(instance), m_geometry(*instance.geometry->content),
          m_motion(*instance.skeleton->content->motions.front()), m_worldBone(instance.geometry->parts->worldBone)
    {
    }

    bool MakeEmitters()
    {
        std::span<const GrCloudPlane> planes = m_geometry.planes;
        for (uint32_t i = 0; i < m_geometry.emitters.size(); ++i)
        {
            const MdlEmitter& emitter = m_geometry.emitters[i];
            const HGrCloud cloud = GrCloudCreate({.bone = BoneOf(emitter.bone),
                                                  .acceleration = emitter.acceleration,
                                                  .wind = emitter.wind,
                                                  .drag = emitter.drag,
                                                  .size = emitter.size,
                                                  .lifetime = RangeOf(emitter.lifetime),
                                                  .flags = emitter.flags});
            if (!cloud)
                return false;
            m_instance.emitters.emplace_back(cloud);
            for (const MdlSource& source : m_geometry.sources)
                if (source.emitter == i && !AddSource(cloud, source))
                    return false;

            SetSizes(cloud, emitter.scaleTrack);
            if (const auto keys = ColorsOf(emitter.material); !keys.empty())
                GrCloudSetColors(cloud, keys);
            if (emitter.pictureCount)
                GrCloudSetFrames(cloud, {emitter.columns, emitter.rows, emitter.firstPicture, emitter.pictureCount,
                                         emitter.pictureRate});
            if (emitter.planeCount)
                GrCloudSetPlanes(cloud, planes.first(emitter.planeCount));
            planes = planes.subspan(emitter.planeCount);
        }
        m_instance.emitterIsOn.assign(m_geometry.emitters.size(), 1);
        return true;
    }

    bool MakeCloth()
    {
        const bool isLitByDevice = GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_TRANSFORM;
        for (const MdlCloth& one : m_geometry.cloth)
        {
            const bool isSkinned = one.flags & MDL_CLOTH_SKINNED;
            const HGrCloth cloth = GrClothCreate({.texCoordSets = one.texCoordSets,
                                                  .vertices = one.vertices,
                                                  .indices = one.indices,
                                                  .pinnedCount = one.pinnedCount,
                                                  .vertexBones = one.vertexRanges,
                                                  .rangeCounts = one.rangeCounts,
                                                  .rangeBones = one.bones,
                                                  .flags = (one.flags & MDL_CLOTH_TWO_SIDED ? GR_CLOTH_TWO_SIDED : 0u) |
                                                           (isLitByDevice ? 0u : GR_CLOTH_UNIT_NORMALS) |
                                                           (isSkinned ? GR_CLOTH_SKINNED : 0u)});
            if (!cloth)
                return false;
            m_instance.cloth.emplace_back(cloth);
            if (!GrClothSetConstraints(cloth, 0, one.constraints[0]) ||
                (isSkinned && !one.weights.empty() && !GrClothSetSkinWeights(cloth, one.weights)))
                return false;
            if (one.coarseVertexCount &&
                (!GrClothSetCoarseLevel(cloth, one.coarseVertexCount, one.coarseIndices, one.places) ||
                 !GrClothSetConstraints(cloth, 1, one.constraints[1])))
                return false;
            for (const MdlClothShape& shape : one.shapes)
                if (!GrClothAddShape(cloth, {shape.kind, shape.bone, shape.point, shape.direction, shape.radius}))
                    return false;
        }
        return true;
    }

    bool MakeLightning()
    {
        std::span<const MdlLightningSource> sources = m_geometry.lightningSources;
        std::span<const MdlLightningTarget> targets = m_geometry.lightningTargets;
        const auto colors = m_geometry.lightning.empty() ? std::vector<GrColorKey>() : ColorsOf(DEFAULT_MATERIAL);
        for (const MdlLightning& one : m_geometry.lightning)
        {
            const HGrLightning lightning = GrLightningCreate(
                {BoneOf(static_cast<int32_t>(one.bone)), RangeOf(one.lifetime), one.flags, one.flickerRate,
                 one.segments, one.scrollRate, one.textureLength, one.halfWidth, one.roughness});
            if (!lightning)
                return false;
            m_instance.lightning.emplace_back(lightning);
            for (const MdlLightningSource& source : sources.first(one.sourceCount))
                if (GrLightningAddSource(lightning, MdlLightningSourceOf(source, FIRST_SOURCE)) < 0)
                    return false;
            for (const MdlLightningTarget& target : targets.first(one.targetCount))
                if (GrLightningAddTarget(lightning, MdlLightningTargetOf(target, FIRST_TARGET)) < 0)
                    return false;
            sources = sources.subspan(one.sourceCount);
            targets = targets.subspan(one.targetCount);
            if (!colors.empty())
                GrLightningSetColors(lightning, colors);
        }
        return true;
    }

    bool MakeStreaks()
    {
        std::span<const MdlStreak> streaks = m_geometry.streaks;
        for (const MdlStreakSet& set : m_geometry.streakSets)
        {
            const HGrStreak made = GrStreakCreate(BoneOf(set.bone));
            if (!made)
                return false;
            m_instance.streaks.emplace_back(made);
            for (const MdlStreak& streak : streaks.first(set.count))
                if (GrStreakAdd(
                        made, {streak.flags & STREAK_FLAGS, streak.duration, streak.interval, streak.textureScale}) < 0)
                    return false;
            streaks = streaks.subspan(set.count);
        }
        return true;
    }

    void MakeLights()
    {
        for (const MdlLight& light : m_geometry.lights)
        {
            const uint32_t color = 0xFF000000u | static_cast<uint32_t>(light.red) << 16 |
                                   static_cast<uint32_t>(light.green) << 8 | light.blue;
            const GrLightKind kind =
                light.kind == MDL_LIGHT_DIRECTIONAL ? GrLightKind::DIRECTIONAL : GrLightKind::POINT;
            m_instance.lights.emplace_back(GrLightCreate(kind, color, light.intensity));
            if (light.end != 0 && kind == GrLightKind::POINT)
                GrLightSetRange(m_instance.lights.back().get(), light.start, light.end);
        }
    }

private:
    uint32_t BoneOf(int32_t bone) const { return bone < 0 ? m_worldBone : static_cast<uint32_t>(bone); }

    static bool AddSource(HGrCloud cloud, const MdlSource& source)
    {
        constexpr GrEmitterKind KINDS[] = {GrEmitterKind::RING, GrEmitterKind::LINE, GrEmitterKind::SURFACE,
                                           GrEmitterKind::BALL, GrEmitterKind::RECTANGLE};
        return GrCloudAddEmitter(cloud,
                                 {.kind = source.kind < std::size(KINDS) ? KINDS[source.kind] : GrEmitterKind::BALL,
                                  .interval = source.interval,
                                  .radius = RangeOf(source.radius),
                                  .velocity = source.velocity,
                                  .speedAlongPath = RangeOf(source.speedAlongPath),
                                  .speedAlongOffset = RangeOf(source.speedAlongOffset),
                                  .randomSpeed = RangeOf(source.randomSpeed),
                                  .weight = {source.leastWeight, source.mostWeight}}) >= 0;
    }

    void SetSizes(HGrCloud cloud, uint32_t trackId)
    {
        if (!trackId)
            return;
        if (const auto* track = MdlFindTrack(m_motion.scaleTracks, trackId))
            GrCloudSetSizes(cloud, KeysOf<GrSizeKey>(track->track));
        else
            LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "%S: missing cloud scale anim",
                         FileShownName(m_instance.skeleton->File()).Text());
    }

    std::vector<GrColorKey> ColorsOf(uint32_t material) const
    {
        const auto* track = MdlFindTrack(m_motion.colorTracks, m_geometry.Material(material).colorTrack);
        return track ? KeysOf<GrColorKey>(track->track) : std::vector<GrColorKey>();
    }

    MdlInstance& m_instance;
    const MdlGeometryContent& m_geometry;
    const MdlMotion& m_motion;
    uint32_t m_worldBone;
};
}

GrLightningSource MdlLightningSourceOf(const MdlLightningSource& source, const Vec3& position)
{
    return {{SpreadOf(source.spread), RangeOf(source.radius), position}, source.interval, source.targets};
}

GrLightningEnd MdlLightningTargetOf(const MdlLightningTarget& target, const Vec3& position)
{
    return {SpreadOf(target.spread), RangeOf(target.radius), position};
}

const MdlGeometryParts& MdlGetParts(MdlGeometry& geometry, const MdlSkeleton& skeleton)
{
    const auto isMadeFor = [&skeleton](const auto& parts)
    { return parts && parts->skeleton.lock() == skeleton.content; };
    if (isMadeFor(geometry.parts))
        return *geometry.parts;
    if (geometry.parts)     // the skeleton's file was loaded again, and may have changed
        geometry.SetContent(geometry.content);
    const MdlGeometryContent& content = *geometry.content;
    geometry.parts = content.parts.lock();
    if (isMadeFor(geometry.parts))
        return *geometry.parts;

    const auto made = std::make_shared<MdlGeometryParts>();
    content.parts = geometry.parts = made;
    MdlGeometryParts& parts = *made;
    const MdlMotion& motion = *skeleton.content->motions.front();
    parts.skeleton = skeleton.content;
    parts.fits = Fits(content, *skeleton.content) && MakeGeosets(content, parts);
    if (!parts.fits)
        return parts;
    ListParts(content, parts);
    ChooseTransforms(content, motion, parts);
    parts.worldBone = static_cast<uint32_t>(motion.bones.size()) - CountBones(motion, MDL_BONE_NO_TRANSFORM);
    parts.reach = ReachFinder(content, *skeleton.content).Find();
    return parts;
}

bool MdlCreateEffects(MdlInstance& instance)
{
    EffectMaker maker(instance);
    if (!maker.MakeEmitters() || !maker.MakeCloth() || !maker.MakeLightning() || !maker.MakeStreaks())
        return false;
    maker.MakeLights();
    return true;
}

HGrGeoset MdlCreateGeoset(const MdlGeoset& geoset, const std::shared_ptr<MdlMemory>& memory)
{
    return GrGeosetCreateEx(geoset.vertexCount, geoset.format, geoset.vertices.data(),
                            static_cast<uint32_t>(geoset.indices[0].size()), geoset.indices[0].data(),
                            static_cast<uint32_t>(geoset.rangeCounts.size()), geoset.rangeCounts.data(), geoset.bones,
                            0, memory);
}

HGrGeoset MdlGetCollisionMesh(MdlGeometry& geometry, uint32_t mesh)
{
    const std::span<const MdlMesh> meshes = geometry.content->collision;
    if (mesh >= meshes.size())
        return nullptr;
    geometry.collision.resize(meshes.size());
    Owned<HGrGeoset>& geoset = geometry.collision[mesh];
    if (!geoset)
        geoset.reset(GrGeosetCreate(static_cast<uint32_t>(meshes[mesh].vertices.size()), GR_FVF_POSITION,
                                    meshes[mesh].vertices.data(), static_cast<uint32_t>(meshes[mesh].indices.size()),
                                    meshes[mesh].indices.data()));
    return geoset.get();
}
