#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <cstring>

namespace
{
// Where the keys have a bone, seen from its rest.
struct Pose
{
    MdlQuat rotation;
    Vec3 translation;
    Vec3 scale = {1, 1, 1};
    bool isMoved = false;
    bool isScaled = false;
};

// Rotations that share their times are found at once: see MdlTrack::At.
Pose PoseOf(const MdlBone& bone, MdlTime time, size_t& nextKey)
{
    Pose pose;
    if (bone.rotation.HasKeys())
        pose.rotation = bone.rotation.At(time, nextKey);
    if (bone.translation.HasKeys())
    {
        pose.translation = bone.translation.At(time);
        pose.isMoved = true;
    }
    if (bone.scale.HasKeys())
    {
        pose.scale = bone.scale.At(time);
        pose.isScaled = true;
    }
    return pose;
}

void Blend(Pose& pose, const Pose& other, float part)
{
    pose.rotation = MdlBlend(pose.rotation, other.rotation, part);
    pose.isMoved |= other.isMoved;
    if (pose.isMoved)     // few bones are
        pose.translation = MdlBlend(pose.translation, other.translation, part);
    pose.isScaled |= other.isScaled;
    if (pose.isScaled)
        pose.scale = MdlBlend(pose.scale, other.scale, part);
}

// Turns about the centre, which goes to a place. Whole rows are reckoned with at a time: were they put together in memory, the
// processor would wait for each number before it reads them.
void Turn(const GrMatrix& m, const MdlQuat& q, const Vec3& place, const Vec3& centre, GrMatrix& turned)
{
    using Float4 = float __attribute__((vector_size(16)));
    const float x = 2 * q.x, y = 2 * q.y, z = 2 * q.z;
    const float xx = x * q.x, yy = y * q.y, zz = z * q.z, xy = x * q.y, xz = x * q.z, yz = y * q.z;
    const float xw = x * q.w, yw = y * q.w, zw = z * q.w;
    const auto row = [&centre](float a, float b, float c, float to) {
        return Float4{a, b, c, to - (a * centre.x + b * centre.y + c * centre.z)};
    };
    const Float4 rowX = row(1 - yy - zz, xy + zw, xz - yw, place.x);
    const Float4 rowY = row(xy - zw, 1 - xx - zz, yz + xw, place.y);
    const Float4 rowZ = row(xz + yw, yz - xw, 1 - xx - yy, place.z);
    for (size_t i = 0; i < 3; ++i)
    {
        const float* r = m.rows[i];
        const Float4 product = r[0] * rowX + r[1] * rowY + r[2] * rowZ + Float4{0, 0, 0, r[3]};
        std::memcpy(turned.rows[i], &product, sizeof product);
    }
    turned.flags = m.flags | GR_MATRIX_ROTATED;
}

GrMatrix Scaled(const GrMatrix& m, const Vec3& scale)
{
    const GrMatrixRows rows = {{scale.x, 0, 0, 0}, {0, scale.y, 0, 0}, {0, 0, scale.z, 0}};
    const bool isEven = scale.x == scale.y && scale.y == scale.z;
    return GrMatrixMultiplyRows(m, rows, isEven ? GR_MATRIX_SCALED : GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM);
}

// Keeps the place and size, and turns to the camera.
void FaceCamera(GrMatrix& m, const GrMatrix& rotation)
{
    GrMatrixStrip(m, GR_STRIP_ROTATION);
    m = GrMatrixMultiply(m, rotation);
}

class BonePass
{
public:
    BonePass(MdlInstance& instance, float partnerWeight)
        : m_instance(instance), m_skeleton(*instance.skeleton->content),
          m_bones(instance.Motion(instance.primary.sequence).bones),
          m_partnerBones(instance.Motion(instance.blend.partner.sequence).bones), m_partnerWeight(partnerWeight),
          m_transformCount(GrModelGetBoneCount(instance.model.get())),
          m_secondModel(instance.Has(MDL_SECOND_FOLLOWS) ? instance.secondModel.get() : nullptr),
          m_depthModel(instance.depthModel.get()), m_depthCount(m_depthModel ? GrModelGetBoneCount(m_depthModel) : 0)
    {
    }

    void Run(const GrMatrix& place)
    {
        // Level 0 is the place, and each bone's matrix lies above that of its parent.
        std::array<GrMatrix, MDL_BONE_DEPTH_MAX + 1> levels;
        levels[0] = place;
        uint32_t depth = 0;
        const std::span<const MdlBone> bones = m_skeleton.motions.front()->bones;
        for (uint32_t i = 0; i < bones.size(); ++i)
        {
            const MdlBone& bone = bones[i];
            depth -= bone.flags & MDL_BONE_PARENT;
            GrMatrix& matrix = levels[depth + 1];
            const Pose pose = PoseAt(i);
            const Vec3 place = bone.pivot + pose.translation;
            if (!pose.isScaled && !(bone.flags & MORE_THAN_TURNS))
                Turn(levels[depth], pose.rotation, place, bone.pivot, matrix);
            else
            {
                Turn(levels[depth], pose.rotation, place, {}, matrix);
                Finish(bone, pose, matrix);
                matrix = GrMatrixTranslateLocal(matrix, -bone.pivot);
            }
            ++depth;
            if (!(bone.flags & MDL_BONE_NO_TRANSFORM))
                SetNextTransform(matrix);
        }
    }

private:
    static constexpr uint32_t MORE_THAN_TURNS =
        MDL_BONE_LIGHT | MDL_BONE_LOCATIONS | MDL_BONE_BILLBOARD | MDL_BONE_BILLBOARD_UPRIGHT;

    Pose PoseAt(uint32_t bone)
    {
        Pose pose = PoseOf(m_bones[bone], m_instance.primary.time, m_nextKey);
        if (m_partnerWeight != 0)
            Blend(pose, PoseOf(m_partnerBones[bone], m_instance.blend.partner.time, m_nextPartnerKey), m_partnerWeight);
        const std::vector<MdlDeformerState>& deformers = m_instance.deformers;
        for (; m_deformer < deformers.size() && deformers[m_deformer].bone == bone; ++m_deformer)
        {
            const MdlDeformerState& state = deformers[m_deformer];
            size_t nextKey = 0;
            Blend(pose, PoseOf(m_instance.Motion(state.sequence).bones[bone], state.time, nextKey), state.weight);
        }
        return pose;
    }

    // The matrix has its origin in the pivot.
    void Finish(const MdlBone& bone, const Pose& pose, GrMatrix& matrix)
    {
        if (bone.flags & MDL_BONE_BILLBOARD)
            FaceCamera(matrix, MdlGetView().rotation);
        else if (bone.flags & MDL_BONE_BILLBOARD_UPRIGHT)
            FaceCamera(matrix, MdlGetView().upright);
        if (pose.isScaled)
            matrix = Scaled(matrix, pose.scale);
        if (bone.flags & MDL_BONE_LIGHT)
            PlaceLight(matrix);
        PlaceLocations(matrix, (bone.flags & MDL_BONE_LOCATIONS) >> MDL_BONE_LOCATIONS_SHIFT);
    }

    void PlaceLight(const GrMatrix& matrix)
    {
        constexpr Vec3 FORWARD = {0, 1, 0};
        const size_t light = m_light++;
        const HGrLight handle = m_instance.lights[light].get();
        if (m_instance.geometry->content->lights[light].kind == MDL_LIGHT_DIRECTIONAL)
            GrLightSetDirection(handle, GrMatrixTransformVector(matrix, FORWARD), false);
        else
            GrLightSetPosition(handle, GrMatrixGetTranslation(matrix), false);
    }

    void PlaceLocations(const GrMatrix& matrix, uint32_t count)
    {
        for (const size_t end = m_location + count; m_location < end; ++m_location)
            m_instance.locations[m_location].matrix =
                GrMatrixTranslateLocal(matrix, m_skeleton.locations[m_location].offset);
    }

    // No part uses those beyond the last.
    void SetNextTransform(const GrMatrix& matrix)
    {
        const uint32_t transform = m_transform++;
        if (transform >= m_transformCount)
            return;
        GrModelSetTransform(m_instance.model.get(), transform, matrix);
        if (m_secondModel)
            GrModelSetTransform(m_secondModel, transform, matrix);
        if (transform < m_depthCount)
            GrModelSetTransform(m_depthModel, transform, matrix);
    }

    MdlInstance& m_instance;
    const MdlSkeletonContent& m_skeleton;
    std::span<const MdlBone> m_bones;
    std::span<const MdlBone> m_partnerBones;
    float m_partnerWeight;
    uint32_t m_transformCount;
    HGrModel m_secondModel;
    HGrModel m_depthModel;
    uint32_t m_depthCount;

    size_t m_nextKey = 0;
    size_t m_nextPartnerKey = 0;
    size_t m_deformer = 0;
    size_t m_light = 0;
    size_t m_location = 0;
    uint32_t m_transform = 0;
};

// ---- Textures -------------------------------------------------------------------------------------------------------

struct TexturePose
{
    Vec3 translation;
    Vec3 scale = {1, 1, 1};
};

TexturePose PoseOf(const MdlTextureTrack& track, MdlTime time)
{
    TexturePose pose = {track.base};
    if (track.translation.HasKeys())
        pose.translation += track.translation.At(time);
    if (track.scale.HasKeys())
        pose.scale = track.scale.At(time);
    return pose;
}

TexturePose LoopedPose(const MdlTextureTrack& track)
{
    MdlTime length = 0;
    for (const std::span<const MdlTime> times : {track.translation.times, track.scale.times})
        if (!times.empty())
            length = std::max(length, times.back());
    return PoseOf(track, MdlGetLoopTime(length));
}

// Animation files may lack the track.
TexturePose PoseIn(const MdlInstance& instance, const MdlTextureTrack& track, const MdlPlayState& state)
{
    const MdlTextureTrack* found = MdlFindTrack(instance.Motion(state.sequence).textureTracks, track.id);
    return found ? PoseOf(*found, state.time) : TexturePose{track.base};
}

void PoseTextures(const MdlInstance& instance, float partnerWeight)
{
    constexpr Vec3 CENTRE = {0.5f, 0.5f, 0};
    const std::span<const MdlTextureTrack> tracks = instance.Motion(nullptr).textureTracks;
    for (uint32_t i = 0; i < tracks.size(); ++i)
    {
        const MdlTextureTrack& track = tracks[i];
        TexturePose pose;
        if (track.flags & MDL_TEXTURE_TRACK_LOOPS)
            pose = LoopedPose(track);
        else
            pose = PoseIn(instance, track, instance.primary);
        if (partnerWeight != 0 && !(track.flags & MDL_TEXTURE_TRACK_LOOPS))
        {
            const TexturePose partner = PoseIn(instance, track, instance.blend.partner);
            pose.translation = MdlBlend(pose.translation, partner.translation, partnerWeight);
            pose.scale = MdlBlend(pose.scale, partner.scale, partnerWeight);
        }

        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrTransTranslate(GR_TRANS_TEXTURE, pose.translation);
        GrTransScaleXyz(GR_TRANS_TEXTURE, pose.scale);
        GrTransTranslate(GR_TRANS_TEXTURE, -CENTRE);
        if (track.flags & MDL_TEXTURE_TRACK_PROJECTED || instance.geometry->parts->projectedTracks[i])
        {
            GrTransTranslate(GR_TRANS_TEXTURE, CENTRE);
            GrTransScaleXyz(GR_TRANS_TEXTURE, {0.5f, -0.5f, 1});
        }
        GrModelSetTextureTransform(instance.model.get(), i);
    }
}
}

void MdlPoseBones(MdlInstance& instance, const GrMatrix& place, float partnerWeight)
{
    BonePass(instance, partnerWeight).Run(place);
    PoseTextures(instance, partnerWeight);
}
