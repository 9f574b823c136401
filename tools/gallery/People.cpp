#include "Scene.h"

#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Model/ModelApi.h"

#include <vector>

namespace
{
constexpr uint32_t SKY = 0xFFB9C7CE;
constexpr FileId PERSON = 420000, WOLF = 420100, HOUSE = 420200, TREE = 420300, MEADOW = 420400;
constexpr uint32_t WALK = 0x365BE353, RUN = 0x365BEA51, ATTACK = 0x337C96C1, READY = 0x3712868A;
constexpr ModelSequenceId SequenceOf(uint32_t movement)
{
    return ModelSequenceId{23 * movement + 17 - 0x20000000};
}

// A person in the phases of the walk, one who runs, stands and strikes, a wolf, and what they live beside.
class People : public Scene
{
public:
    People()
    {
        constexpr int PHASES = 6;
        for (int i = 0; i < PHASES; ++i)
            Add(PERSON, {-165.0f + 44 * static_cast<float>(i), -10, 0}, {0.9f, -0.45f, 0}, SequenceOf(WALK),
                0.95f * static_cast<float>(i) / PHASES);
        Add(PERSON, {-120, -75, 0}, {0.15f, -1, 0}, ModelSequenceId{1}, 0);
        Add(PERSON, {-70, -75, 0}, {0.9f, -0.45f, 0}, SequenceOf(RUN), 0);
        Add(PERSON, {-20, -75, 0}, {0.9f, -0.45f, 0}, SequenceOf(RUN), 0.2f);
        Add(PERSON, {30, -75, 0}, {0.6f, -0.8f, 0}, SequenceOf(READY), 0);
        Add(WOLF, {95, -75, 0}, {0.85f, -0.5f, 0}, ModelSequenceId{1}, 0);
        Add(WOLF, {120, -10, 0}, {0.9f, -0.4f, 0}, SequenceOf(WALK), 0.3f);
        Add(MEADOW, {0, 150, 0}, {0, 1, 0}, ModelSequenceId{1}, 0);
        Add(HOUSE, {-190, 520, 0}, {0.35f, -1, 0}, ModelSequenceId{1}, 0);
        Add(TREE, {260, 560, 0}, {0, 1, 0}, ModelSequenceId{1}, 0);
        GrLightSetDirection(m_sun.get(), {0.62f, 0.45f, 0.64f}, false);
        GrLightSetSecondColor(m_sun.get(), 0xFFA6ADB8, 0.8f);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, SKY);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 3000);
        const Vec3 eye = {0, -520, -150}, target = {0, 0, -86};
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
        ModelAdvanceTime(seconds);
        ModelViewChanged(eye, target - eye);
        m_list.clear();
        for (const Owned<HModel>& model : m_models)
            ModelAnimate(model.get(), &m_list, seconds);
        GrModelBindCurrentViewMany(m_list);
        GrDeviceRenderModels(device, m_list);
    }

private:
    void Add(FileId file, const Vec3& place, const Vec3& forward, ModelSequenceId movement, float time)
    {
        const HModel model = ModelCreate(file, place, MODEL_READY_AT_ONCE | MODEL_NO_IMPOSTOR);
        m_models.emplace_back(model);
        ModelSetPosition(model, place, forward);
        ModelPlaySequence(model, movement, MODEL_PLAY_AT_ONCE);
        ModelAnimate(model, nullptr, time);
    }

    Owned<HArchive> m_archive = OpenArchive();
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFF2DCB0, 1.15f)};
    std::vector<Owned<HModel>> m_models;
    std::vector<HGrModel> m_list;
};
}

std::unique_ptr<Scene> MakePeople()
{
    return std::make_unique<People>();
}
