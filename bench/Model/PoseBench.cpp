#include "Model/PersonFile.h"
#include "Support/Allocations.h"
#include "Support/Figure.h"

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>
#include <glm/glm.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

namespace
{
constexpr size_t PEOPLE = 200;
constexpr float PART = 0.3f;     // of the second sequence

// What one writes who has glm and no time.
class PlainPeople
{
public:
    PlainPeople()
    {
        for (uint32_t bone = 0; bone < PERSON_BONES; ++bone)
        {
            const Vec3 pivot = PersonPivot(bone);
            m_pivots.emplace_back(pivot.x, pivot.y, pivot.z);
            for (uint32_t key = 0; key < PERSON_KEYS; ++key)
            {
                const MdlQuat q = PersonKey(bone, key);
                m_keys[bone].emplace_back(q.w, -q.x, -q.y, -q.z);     // glm turns the other way
                m_times[bone].push_back(static_cast<float>(key) / 10);
            }
        }
    }
    void Pose(size_t person, const glm::mat4& place, float first, float second)
    {
        std::array<glm::mat4, PERSON_BONES + 1> levels;
        levels[0] = place;
        size_t depth = 0;
        for (uint32_t bone = 0; bone < PERSON_BONES; ++bone)
        {
            depth -= PERSON_BACK[bone];
            const glm::quat q = Blend(At(bone, first), At(bone, second), PART);
            levels[depth + 1] =
                glm::translate(glm::translate(levels[depth], m_pivots[bone]) * glm::mat4_cast(q), -m_pivots[bone]);
            m_bones[person][bone] = levels[++depth];
        }
    }
    const glm::mat4& Bone(size_t person, uint32_t bone) const { return m_bones[person][bone]; }

private:
    static glm::quat Blend(const glm::quat& a, const glm::quat& b, float part)
    {
        return glm::normalize(a * (1 - part) + b * (glm::dot(a, b) < 0 ? -part : part));
    }
    glm::quat At(uint32_t bone, float time) const
    {
        const std::vector<float>& times = m_times[bone];
        const auto next = static_cast<size_t>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
        if (next == 0)
            return m_keys[bone].front();
        if (next == times.size())
            return m_keys[bone].back();
        return Blend(m_keys[bone][next - 1], m_keys[bone][next],
                     (time - times[next - 1]) / (times[next] - times[next - 1]));
    }

    std::vector<glm::vec3> m_pivots;
    std::array<std::vector<glm::quat>, PERSON_BONES> m_keys;
    std::array<std::vector<float>, PERSON_BONES> m_times;
    std::vector<std::array<glm::mat4, PERSON_BONES>> m_bones = std::vector<std::array<glm::mat4, PERSON_BONES>>(PEOPLE);
};

class People
{
public:
    People() : m_skeleton(new MdlSkeleton(u"person")), m_geometry(new MdlGeometry(u"person"))
    {
        constexpr uint32_t POSITIONS = 0x1, RANGES = 0x2;
        const MdlFileGeoset geoset = {0, 0, {3, 3, 3}, PERSON_BONES, POSITIONS | RANGES, PERSON_BONES, PERSON_BONES, 0};
        const Array<uint8_t> file = MakePersonFile(MakePersonSkeleton(), MakeGeometry(geoset, 0));
        Require(MdlReadFile(file, u"person", m_skeleton.Get(), m_geometry.Get()), "a person's model");
        for (size_t i = 0; i < PEOPLE; ++i)
        {
            models.emplace_back(MdlCreate(*m_geometry, *m_skeleton, {static_cast<float>(i), 0, 0}, 0, {}));
            Require(ModelIsLoaded(models.back().get()), "a person");
        }
    }

    std::vector<Owned<HModel>> models;

private:
    MdlSkeletonRef m_skeleton;
    MdlGeometryRef m_geometry;
};
}

BENCH(ModelPose)
{
    DdiRecorder layer;
    const Owned<HGrDevice> device(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
    const People people;
    PlainPeople plain;
    float seconds = 0;

    // Each person is in another place of both sequences.
    const auto first = [&seconds](size_t person)
    { return std::fmod(seconds + 0.037f * static_cast<float>(person), 4.9f); };
    const auto pose = [&]
    {
        seconds += 0.016f;
        for (size_t i = 0; i < PEOPLE; ++i)
        {
            MdlInstance& instance = *MdlGetInstance(people.models[i].get());
            const std::span<const MdlSequence> sequences = instance.skeleton->content->sequences;
            const auto time = static_cast<MdlTime>(first(i) * MDL_SECOND);
            instance.primary = {0, time, &sequences[0]};
            instance.blend.partner = {0, time + 5 * MDL_SECOND, &sequences[1]};
            MdlPoseBones(instance, MdlGetPlacement(instance), PART);
        }
    };
    const auto poseWithGlm = [&]
    {
        seconds += 0.016f;
        for (size_t i = 0; i < PEOPLE; ++i)
            plain.Pose(i, glm::translate(glm::mat4(1), {static_cast<float>(i), 0, 0}), first(i), first(i) + 5);
    };

    pose();
    seconds -= 0.016f;
    poseWithGlm();
    for (size_t person : {size_t{0}, PEOPLE - 1})
        for (uint32_t bone = 0; bone < PERSON_BONES; ++bone)
        {
            GrModelLoadTransform(MdlGetInstance(people.models[person].get())->model.get(), bone);
            const Vec3 ours = GrMatrixTransformPoint(GrTransGetMatrix(GR_TRANS_MODEL), {1, 2, 3});
            const glm::vec4 theirs = plain.Bone(person, bone) * glm::vec4(1, 2, 3, 1);
            Require(std::sqrt(Vec3LengthSquared(ours - Vec3{theirs.x, theirs.y, theirs.z})) < 0.1f, "the same poses");
        }
    CompareSpeed("200 people of 25 bones posed, two sequences blended, against a plain loop with glm", 1, pose,
                 poseWithGlm);

    std::vector<HGrModel> list;
    const auto frame = [&]
    {
        list.clear();
        ModelAdvanceTime(0.016f);
        for (const Owned<HModel>& model : people.models)
            ModelAnimate(model.get(), &list, 0.016f);
    };
    PrintNone("allocations in a steady frame of 200 people", CountAllocations(frame, 100), 0, "allocations");
    Require(list.size() == PEOPLE, "everybody is drawn");
}
