#include "Scene.h"

#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Model/ModelApi.h"

#include <vector>

namespace
{
constexpr uint32_t SKY = 0xFFB9C7CE;
constexpr FileId PERSON{420000}, WOLF{420100}, HOUSE{420200}, TREE{420300}, MEADOW{420400};
constexpr uint32_t WALK = 0x365BE353, RUN = 0x365BEA51, ATTACK = 0x337C96C1, READY = 0x3712868A, DYING = 0x30213BC4,
                   RELEASE = 0x305009BE;
constexpr ModelSequenceId STAND{1};
constexpr ModelSequenceId SequenceOf(uint32_t movement)
{
    return ModelSequenceId{23 * movement + 17 - 0x20000000};
}

// Models on a meadow in the afternoon.
class Country : public Scene
{
public:
    void Draw(HGrDevice device, float seconds) override
    {
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, SKY);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 3000);
        GrTransLookAt(GR_TRANS_VIEW, m_eye, m_target, {0, 0, -1});
        ModelAdvanceTime(seconds);
        ModelViewChanged(m_eye, m_target - m_eye);
        m_list.clear();
        for (const Owned<HModel>& model : m_models)
            ModelAnimate(model.get(), &m_list, seconds);
        GrModelBindCurrentViewMany(m_list);
        GrDeviceRenderModels(device, m_list);
    }

protected:
    Country(const Vec3& eye, const Vec3& target) : m_eye(eye), m_target(target)
    {
        GrLightSetDirection(m_sun.get(), {0.62f, 0.45f, 0.64f}, false);
        GrLightSetSecondColor(m_sun.get(), 0xFFA6ADB8, 0.8f);
        Add(MEADOW, {0, 150, 0}, {0, 1, 0}, STAND, 0);
    }

    // As it is after so many seconds of the movement.
    void Add(FileId file, const Vec3& place, const Vec3& forward, ModelSequenceId movement, float time)
    {
        const HModel model = ModelCreate(file, place, MODEL_READY_AT_ONCE | MODEL_NO_IMPOSTOR);
        m_models.emplace_back(model);
        ModelSetPosition(model, place, forward);
        ModelPlaySequence(model, movement, MODEL_PLAY_AT_ONCE);
        ModelAnimate(model, nullptr, time);
    }

private:
    const Vec3 m_eye;
    const Vec3 m_target;
    Owned<HArchive> m_archive = OpenArchive();
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFF2DCB0, 1.15f)};
    std::vector<Owned<HModel>> m_models;
    std::vector<HGrModel> m_list;
};

// A person in the phases of the walk, some who run and stand, wolves, and what they live beside.
class People : public Country
{
public:
    People() : Country({0, -520, -150}, {0, 0, -86})
    {
        constexpr int PHASES = 6;
        for (int i = 0; i < PHASES; ++i)
            Add(PERSON, {-165.0f + 44 * static_cast<float>(i), -10, 0}, {0.9f, -0.45f, 0}, SequenceOf(WALK),
                0.95f * static_cast<float>(i) / PHASES);
        Add(PERSON, {-120, -75, 0}, {0.15f, -1, 0}, STAND, 0);
        Add(PERSON, {-70, -75, 0}, {0.9f, -0.45f, 0}, SequenceOf(RUN), 0);
        Add(PERSON, {-20, -75, 0}, {0.9f, -0.45f, 0}, SequenceOf(RUN), 0.2f);
        Add(PERSON, {30, -75, 0}, {0.6f, -0.8f, 0}, SequenceOf(READY), 0);
        Add(WOLF, {95, -75, 0}, {0.85f, -0.5f, 0}, STAND, 0);
        Add(WOLF, {120, -10, 0}, {0.9f, -0.4f, 0}, SequenceOf(WALK), 0.3f);
        Add(HOUSE, {-190, 520, 0}, {0.35f, -1, 0}, STAND, 0);
        Add(TREE, {260, 560, 0}, {0, 1, 0}, STAND, 0);
    }
};

// What a person and a wolf can do besides, each in five phases from the left to the right.
class Moves : public Country
{
public:
    Moves() : Country({0, -760, -480}, {0, 20, -20})
    {
        constexpr struct
        {
            uint32_t movement;
            float personSeconds;
            float wolfSeconds;
        } ROWS[] = {{DYING, 1.6f, 1.3f}, {RELEASE, 0.7f, 0}, {ATTACK, 0.9f, 0.8f}, {RUN, 0.64f, 0.5f}};
        float y = -180;
        for (const auto& row : ROWS)
        {
            for (int i = 0; i < 5; ++i)
            {
                const float part = static_cast<float>(i) / 5 + 0.1f, x = 52 * static_cast<float>(i);
                Add(PERSON, {x - 265, y, 0}, {0.85f, -0.5f, 0}, SequenceOf(row.movement), part * row.personSeconds);
                if (row.wolfSeconds > 0)
                    Add(WOLF, {x * 1.2f + 10, y, 0}, {0.6f, -0.8f, 0}, SequenceOf(row.movement),
                        part * row.wolfSeconds);
            }
            y += 130;
        }
    }
};
}

std::unique_ptr<Scene> MakePeople()
{
    return std::make_unique<People>();
}

std::unique_ptr<Scene> MakeMoves()
{
    return std::make_unique<Moves>();
}
