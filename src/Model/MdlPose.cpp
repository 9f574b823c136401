#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"

#include <algorithm>

namespace
{
// Where the keys have a bone, seen from its rest.
struct Pose
{
    Vec3 translation;
    MdlQuat rotation;
    Vec3 scale = {1, 1, 1};
    bool isTurned = false;
    bool isScaled = false;
};

Pose PoseOf(const MdlBone& bone, MdlTime time)
{
    Pose pose;
    pose.isTurned = bone.rotation.HasKeys();
    pose.isScaled = bone.scale.HasKeys();
    if (bone.translation.HasKeys())
        pose.translation = bone.translation.At(time);
    if (pose.isTurned)
        pose.rotation = bone.rotation.At(time);
    if (pose.isScaled)
        pose.scale = bone.scale.At(time);
    return pose;
}

void Blend(Pose& pose, const Pose& other, float part)
{
    pose.translation = MdlBlend(pose.translation, other.translation, part);
    pose.isTurned |= other.isTurned;
    if (pose.isTurned)
        pose.rotation = MdlBlend(pose.rotation, other.rotation, part);
    pose.isScaled |= other.isScaled;
    if (pose.isScaled)
        pose.scale = MdlBlend(pose.scale, other.scale, part);
}

GrMatrix Turned(const GrMatrix& m, const MdlQuat& q, const Vec3& translation)
{
    const float x = 2 * q.x, y = 2 * q.y, z = 2 * q.z;
    const float xx = x * q.x, yy = y * q.y, zz = z * q.z, xy = x * q.y, xz = x * q.z, yz = y * q.z;
    const float xw = x * q.w, yw = y * q.w, zw = z * q.w;
    const GrMatrixRows rows = {{1 - yy - zz, xy + zw, xz - yw, translation.x},
                               {xy - zw, 1 - xx - zz, yz + xw, translation.y},
                               {xz + yw, yz - xw, 1 - xx - yy, translation.z}};
    return GrMatrixMultiplyRows(m, rows, GR_MATRIX_ROTATED);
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
          m_secondModel(instance.Has(MDL_SECOND_FOLLOWS) ? instance.secondModel.get() : nullptr)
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
            matrix = Moved(levels[depth], bone, PoseAt(i));
            ++depth;

            if (bone.flags & MDL_BONE_LIGHT)
                PlaceLight(matrix);
            if (bone.flags & MDL_BONE_LOCATIONS)
                PlaceLocations(matrix, (bone.flags & MDL_BONE_LOCATIONS) >> MDL_BONE_LOCATIONS_SHIFT);
            matrix = GrMatrixTranslateLocal(matrix, -bone.pivot);
            if (!(bone.flags & MDL_BONE_NO_TRANSFORM))
                SetNextTransform(matrix);
        }
    }

private:
    Pose PoseAt(uint32_t bone)
    {
        Pose pose = PoseOf(m_bones[bone], m_instance.primary.time);
        if (m_partnerWeight != 0)
            Blend(pose, PoseOf(m_partnerBones[bone], m_instance.blend.partner.time), m_partnerWeight);
        const std::vector<MdlDeformerState>& deformers = m_instance.deformers;
        for (; m_deformer < deformers.size() && deformers[m_deformer].bone == bone; ++m_deformer)
        {
            const MdlDeformerState& state = deformers[m_deformer];
            Blend(pose, PoseOf(m_instance.Motion(state.sequence).bones[bone], state.time), state.weight);
        }
        return pose;
    }

    static GrMatrix Moved(const GrMatrix& parent, const MdlBone& bone, const Pose& pose)
    {
        const Vec3 translation = bone.pivot + pose.translation;
        GrMatrix matrix =
            pose.isTurned ? Turned(parent, pose.rotation, translation) : GrMatrixTranslateLocal(parent, translation);
        if (bone.flags & MDL_BONE_BILLBOARD)
            FaceCamera(matrix, MdlGetView().rotation);
        else if (bone.flags & MDL_BONE_BILLBOARD_UPRIGHT)
            FaceCamera(matrix, MdlGetView().upright);
        return pose.isScaled ? Scaled(matrix, pose.scale) : matrix;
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
        GrTransLoadMatrix(GR_TRANS_MODEL, matrix);
        GrModelSetTransform(m_instance.model.get(), transform);
        if (m_secondModel)
            GrModelSetTransform(m_secondModel, transform);
    }

    MdlInstance& m_instance;
    const MdlSkeletonContent& m_skeleton;
    std::span<const MdlBone> m_bones;
    std::span<const MdlBone> m_partnerBones;
    float m_partnerWeight;
    uint32_t m_transformCount;
    HGrModel m_secondModel;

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
