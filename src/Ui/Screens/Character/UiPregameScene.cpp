#include "Ui/Screens/Character/UiPregameScene.h"

#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/PostProc.h"
#include "Model/ModelArriving.h"
#include "Model/ModelLocation.h"
#include "Sound/SndApi.h"
#include "Ui/Frame/FrScreen.h"

#include <cmath>

namespace
{
constexpr float FAR = 48000;
// Models take the lights twice, and the sum of all isn't cut off before it is twice as bright as their textures.
constexpr float SHARE = 0.5f;

// An evening: the sun is low in the west, and a fire burns beside whoever stands there.
constexpr uint32_t SUN = 0xFFF3B878, SHADE = 0xFF6A7C98, FIRE = 0xFFFFC480, MOON = 0xFF9CB4D0, HAZE_COLOR = 0xFF8C7C84,
                   WHITE = 0xFFFFFFFF;
constexpr Vec3 FROM_SUN = {-0.42f, 0.72f, 0.55f}, FROM_FIRE = {-0.9f, 0.1f, -0.25f},
               FROM_VIEWER = {0.3f, -0.85f, 0.44f};

struct PartFile
{
    FileId file;
    uint32_t flags;
};
constexpr uint32_t NEAR = MODEL_NO_IMPOSTOR | MODEL_READY_AT_ONCE;
}

enum UiPregameScene::Part : uint32_t
{
    GROUND,     // knows where the characters stand
    HALO,       // around the head of the chosen one
    WATER,
    FINE_WATER,     // where the device can draw it
    HAZE,           // over the fire; shows what lies behind it
    PEDESTAL,       // grows with who stands on it
    SKY,            // goes with the camera
    TREES,
    HILLS,
    FLAMES     // they shine by themselves
};

namespace
{
constexpr PartFile PARTS[] = {
    {FileId{301007}, NEAR},
    {FileId{301072}, NEAR},
    {FileId{300852}, NEAR},
    {FileId{300851}, NEAR},
    {FileId{229360}, NEAR},
    {FileId{164377}, NEAR},
    {FileId{301069}, NEAR | MODEL_NO_FOG},
    {FileId{301016}, NEAR},
    {FileId{301026}, NEAR},
    {FileId{420780}, NEAR | MODEL_NO_FOG},
};
}

UiPregameScene::UiPregameScene()
    : m_sun(GrLightCreate(GrLightKind::DIRECTIONAL, SUN, 0.85f * SHARE)), m_zone(GrLightZoneCreate(0)),
      m_fire(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, FIRE, 0.4f * SHARE)),
      m_moon(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, MOON, 0.2f * SHARE)),
      m_shining(GrLightZoneCreate(GR_ZONE_EXCLUSIVE)),
      m_glow(GrLightCreateInZone(m_shining.get(), GrLightKind::DIRECTIONAL, WHITE, 0))
{
    GrLightSetDirection(m_sun.get(), FROM_SUN, false);
    GrLightSetSecondColor(m_sun.get(), SHADE, 0.8f * SHARE);
    GrLightSetDirection(m_fire.get(), FROM_FIRE, false);
    GrLightSetDirection(m_moon.get(), FROM_VIEWER, false);
    GrLightSetSecondColor(m_glow.get(), WHITE, SHARE);     // everywhere alike
    PostProcReset();

    std::vector<Owned<HFile>> files;
    for (const PartFile& part : PARTS)
        files.emplace_back(ModelOpenFile(part.file));
    for (size_t i = 0; i < m_parts.size(); ++i)
        if (Owned<HModel> model(ModelCreate(PARTS[i].file, {}, PARTS[i].flags)); ModelIsLoaded(model.get()))
            m_parts[i] = std::move(model);
    if (!m_parts[GROUND])
        return;
    ModelAnimate(m_parts[GROUND].get(), nullptr, 0);
    std::vector<Vec3> positions, directions;
    ModelQueryLinkLocation(m_parts[GROUND].get(), MODEL_GROUND, positions, &directions);
    if (!positions.empty() && !directions.empty())
        m_stand = {positions[0], directions[0]};
    if (m_parts[PEDESTAL])
        ModelSetPosition(m_parts[PEDESTAL].get(), m_stand.position, m_stand.direction);
}

UiPregameScene::~UiPregameScene()
{
    PostProcReset();
}

void UiPregameScene::SetScale(float scale)
{
    if (m_parts[PEDESTAL])
        ModelSetScale(m_parts[PEDESTAL].get(), scale);
}

// One of the lights wobbles, as that of a fire does.
void UiPregameScene::Update(float seconds)
{
    constexpr float REACH = 0.1f;
    m_seconds += seconds;
    const float x = std::sin(m_seconds * 2.223f), y = std::sin(m_seconds * 3.223f + 0.1243123f);
    GrLightSetDirection(m_fire.get(), FROM_FIRE + Vec3{x, y, 0} * REACH, false);
    // In each picture: the options may have turned it off and on, and a server may open a map while a character is made.
    PostProcSetBase(PostProcMode::SCREEN, 0.5f);
    PostProcSetBaseTint(WHITE, 0, 1);
}

void UiPregameScene::Light(const UiChFigure& figure) const
{
    static std::vector<HGrModel>& models = *new std::vector<HGrModel>;     // keeps its room
    models.clear();
    UiChModelAppendModels(figure, models);
    GrModelSetLightZone(models, m_zone.get());
}

void UiPregameScene::Add(uint32_t part, float seconds, std::vector<HGrModel>& list)
{
    if (m_parts[part])
        ModelAnimate(m_parts[part].get(), &list, seconds);
}

// In its own colours, whatever the light of the evening is.
void UiPregameScene::AddShining(uint32_t part, float seconds)
{
    const size_t before = m_models.size();
    Add(part, seconds, m_models);
    GrModelSetLightZone(std::span(m_models).subspan(before), m_shining.get());
}

void UiPregameScene::AddHalo(const UiChFigure& figure, float seconds)
{
    if (!m_parts[HALO])
        return;
    const std::optional<UiChPlace> head = UiChModelQueryLink(figure, MODEL_HEAD);
    const Vec3 usual = m_stand.position + Vec3{0, 0, -60};
    ModelSetPosition(m_parts[HALO].get(), head ? head->position : usual, m_stand.direction);
    Add(HALO, seconds, m_models);
}

void UiPregameScene::Draw(FrameId frame, const UiPregameCam::View& view, float seconds, const UiChFigure& figure)
{
    constexpr uint32_t FINE = 2;     // of the shader quality
    SndSetListener(view.eye, view.target - view.eye);
    GrDeviceFlush(nullptr);
    GrDeviceSetFog(nullptr, HAZE_COLOR, 1190, 13503);
    GrDeviceSetHaze(nullptr, 4999, 5000);
    if (const HGrTexture behind = PostProcGetTexture(POSTPROC_SCENE); behind != m_seenBehind && m_parts[HAZE])
        ModelSetTexture(m_parts[HAZE].get(), MODEL_SLOTS - 1, m_seenBehind = behind);

    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, view.eye, view.target, {0, 0, -1});
    FrSetViewProjection(frame, view.angle, FAR);
    ModelViewChanged(view.eye, view.target - view.eye);

    m_models.clear();
    m_overlay.clear();
    for (const uint32_t part : {GROUND, TREES, HILLS})
        Add(part, seconds, m_models);
    AddShining(FLAMES, seconds);
    const bool isFine = GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_PIXEL_SHADERS_1_4 &&
                        GrDeviceGetSetting(nullptr, GR_SET_SHADER_QUALITY) >= FINE;
    Add(isFine && m_parts[FINE_WATER] ? FINE_WATER : WATER, seconds, m_models);
    if (m_seenBehind)
        Add(HAZE, seconds, m_overlay);
    if (figure)
    {
        Add(PEDESTAL, seconds, m_models);
        AddHalo(figure, seconds);
        Light(figure);
        UiChModelAppendModels(figure, m_models);
    }
    GrModelBindCurrentViewMany(m_models);
    GrModelBindCurrentViewMany(m_overlay);
    DrawSky(view, seconds, frame);
    PostProcRender(m_models, &m_overlay, true, HAZE_COLOR);
}

// It stays as far away, wherever the camera goes.
void UiPregameScene::DrawSky(const UiPregameCam::View& view, float seconds, FrameId frame)
{
    const size_t before = m_models.size();
    AddShining(SKY, seconds);
    const Vec3 eye = {0, 0, view.eye.z};
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, eye, eye + (view.target - view.eye), {0, 0, -1});
    FrSetViewProjection(frame, view.angle, FAR);
    GrModelBindCurrentViewMany(std::span(m_models).subspan(before));
}
