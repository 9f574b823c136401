// A meadow with models on it, and with characters that the client puts together: the frame for scenes of what models can do.
#pragma once

#include "Scene.h"

#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Model/CpsApi.h"
#include "Text/Rules/CharData.h"

#include <vector>

constexpr ImgSize PEOPLE_SIZE = {1000, 640};
constexpr FileId EFFECTS{206255}, COMPOSITES{13290};
constexpr FileId MEADOW{420400};
constexpr uint32_t WALK = 0x365BE353, RUN = 0x365BEA51, ATTACK = 0x337C96C1, READY = 0x3712868A, DYING = 0x30213BC4,
                   RELEASE = 0x305009BE, CAST = 0x30321B82;
constexpr ModelSequenceId STAND{1};
constexpr ModelSequenceId SequenceOf(uint32_t movement)
{
    return ModelSequenceId{23 * movement + 17 - 0x20000000};
}
constexpr Vec3 TO_EYE = {0, -1, 0};

struct Daylight
{
    uint32_t sky;
    uint32_t sun;
    uint32_t shade;
};
constexpr Daylight AFTERNOON = {0xFFB9C7CE, 0xFFF2DCB0, 0xFFA6ADB8}, EVENING = {0xFF2C3448, 0xFF4A4E68, 0xFF363C50};

// Models on a meadow.
class Country : public Scene
{
public:
    void Draw(HGrDevice device, float seconds) override
    {
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, m_daylight.sky);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 4000);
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
    Country(const Vec3& eye, const Vec3& target, const Daylight& daylight = AFTERNOON)
        : m_eye(eye), m_target(target), m_daylight(daylight)
    {
        ModelSetCacheHold(true);
        ModelEffectsInitialize(EFFECTS);
        GrLightSetDirection(m_sun.get(), {0.62f, 0.45f, 0.64f}, false);
        GrLightSetSecondColor(m_sun.get(), daylight.shade, 0.8f);
        Add(MEADOW, {0, 150, 0});
    }
    ~Country() override
    {
        m_models.clear();
        ModelCacheRelease();
        ModelSetCacheHold(false);
    }

    // As it is after so many seconds of the movement.
    HModel Add(FileId file, const Vec3& place, const Vec3& forward = {0, 1, 0}, ModelSequenceId movement = STAND,
               float time = 0)
    {
        return Place(ModelCreate(file, place, MODEL_READY_AT_ONCE | MODEL_NO_IMPOSTOR), place, forward, movement, time);
    }
    HModel Place(HModel model, const Vec3& place, const Vec3& forward, ModelSequenceId movement, float time)
    {
        m_models.emplace_back(model);
        ModelSetPosition(model, place, forward);
        ModelPlaySequence(model, movement, MODEL_PLAY_AT_ONCE);
        ModelAnimate(model, nullptr, time);
        return model;
    }

private:
    const Vec3 m_eye;
    const Vec3 m_target;
    const Daylight m_daylight;
    Owned<HArchive> m_archive = OpenArchive();
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, m_daylight.sun, 1.15f)};
    std::vector<Owned<HModel>> m_models;
    std::vector<HGrModel> m_list;
};

// Those whom the client dresses.
class Characters : public Country
{
public:
    void Draw(HGrDevice device, float seconds) override
    {
        CompositeProcessPending();
        Country::Draw(device, seconds);
    }

protected:
    Characters(const Vec3& eye, const Vec3& target) : Country(eye, target) { CompositeInitialize(COMPOSITES); }
    ~Characters() override
    {
        m_composites.clear();
        CompositeShutdown();
    }

    struct Look
    {
        uint32_t profession;
        uint32_t sex;
        uint32_t choice;     // of face, hair and their colours
        uint32_t dye;
    };
    HCompositePlayer AddCharacter(const Look& look, const Vec3& place, const Vec3& forward, uint32_t movement = 0)
    {
        const uint32_t appearance =
            CharDataMakeField(APPEARANCE_PROFESSION, look.profession) | CharDataMakeField(APPEARANCE_SEX, look.sex) |
            CharDataMakeField(APPEARANCE_BODY_SET, look.profession > 8   ? 2
                                                   : look.profession > 6 ? 1
                                                                         : 0) |
            CharDataMakeField(APPEARANCE_FACE, look.choice) | CharDataMakeField(APPEARANCE_HAIR_STYLE, look.choice) |
            CharDataMakeField(APPEARANCE_HAIR_COLOR, look.choice) |
            CharDataMakeField(APPEARANCE_SKIN_COLOR, look.choice);
        auto made = CompositePlayerCreate(COMPOSITE_FULL_DETAIL, CompositeResolution::FULL, appearance, place);
        if (look.dye)
            for (uint32_t piece = 0; piece < 4; ++piece)
                CompositePlayerSetItem(made.composite.get(), 4001 + 10 * look.profession + piece, look.dye, 1);
        CompositeProcessPending();
        Place(made.model.release(), place, forward, movement ? SequenceOf(movement) : STAND,
              0.3f * static_cast<float>(look.choice));
        m_composites.push_back(std::move(made.composite));
        return m_composites.back().get();
    }

private:
    std::vector<Owned<HCompositePlayer>> m_composites;
};
