#include "Ui/GameControls/Ctl3dModel.h"

#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <numbers>

namespace
{
class Model3d : public CtlInstance
{
public:
    void Draw(const FrDrawMsg& in);

    // --- From its owner ---

    void SetEye(const Ctl3dModelEyeMsg& in) { m_eye = in.eye; }
    void SetTarget(const Ctl3dModelTargetMsg& in) { m_target = in.target; }
    void SetLight(const Ctl3dModelLightMsg& in);
    void SetModel(const Ctl3dModelMsg& in)
    {
        m_model.reset(ModelCreate(in.model, {}, MODEL_NO_IMPOSTOR | MODEL_FULL_DETAIL | MODEL_READY_AT_ONCE));
    }
    void GetModel(Ctl3dModelGetMsg& in) { in.model = m_model.get(); }
    void Play(const Ctl3dModelSequenceMsg& in)
    {
        if (ED_CHECK(m_model))
            ModelPlaySequence(m_model.get(), ModelSequenceId{in.sequence}, in.playFlags);
    }

private:
    Vec3 m_eye{}, m_target{};
    Owned<HGrLightZone> m_zone;     // holds nothing but the light
    Owned<HGrLight> m_light;
    Owned<HModel> m_model;
    std::vector<HGrModel> m_list;     // keeps its room
};

void Model3d::SetLight(const Ctl3dModelLightMsg& in)
{
    m_light.reset();
    if (in.intensity == 0 && in.secondIntensity == 0)
        return;
    m_zone.reset(GrLightZoneCreate(GR_ZONE_EXCLUSIVE));
    m_light.reset(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, in.color, in.intensity));
    GrLightSetDirection(m_light.get(), in.direction, false);
    GrLightSetSecondColor(m_light.get(), in.secondColor, in.secondIntensity);
}

// Over what lies behind the frame: only the depths begin anew.
void Model3d::Draw(const FrDrawMsg& in)
{
    constexpr float ANGLE = std::numbers::pi_v<float> / 6, FAR = 1000;
    if (!m_model || !ModelIsLoaded(m_model.get()) || !m_light || m_eye == m_target)
        return;
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, m_eye, m_target, {0, 0, -1});
    FrSetViewProjection(Frame(), ANGLE, FAR);

    ModelViewPush();
    ModelViewChanged(m_eye, m_target - m_eye);
    m_list.clear();
    ModelAnimate(m_model.get(), &m_list, in.seconds);
    ModelViewPop();

    GrModelBindCurrentViewMany(m_list);
    GrModelSetLightZone(m_list, m_zone.get());
    GrDeviceClear(nullptr, DDI_CLEAR_DEPTH, 0);
    GrDevicePushFog(nullptr);
    GrDeviceSetFog(nullptr, 0, 0, 0);
    GrDeviceSetHaze(nullptr, 0, 0);
    GrDeviceRenderModels(nullptr, m_list);
    GrDevicePopFog(nullptr);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
}

constexpr FrRow<Model3d> ROWS[] = {
    FrOn<FrDrawMsg, &Model3d::Draw>,
    // from its owner
    FrOn<Ctl3dModelEyeMsg, &Model3d::SetEye>,
    FrOn<Ctl3dModelLightMsg, &Model3d::SetLight>,
    FrOn<Ctl3dModelMsg, &Model3d::SetModel>,
    FrOn<Ctl3dModelSequenceMsg, &Model3d::Play>,
    FrOn<Ctl3dModelTargetMsg, &Model3d::SetTarget>,
    FrOn<Ctl3dModelGetMsg, &Model3d::GetModel>,
};

class DragModel : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        Hold(in.Get<CtlDragModel>());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 4;
        if (const HGrModel model = m_model.get(); model && in.Has(LAYER))
            FrContentAddModels(Frame(), {&model, 1}, LAYER);
    }
    void SetModel(const CtlDragModelMsg& in)
    {
        Hold(in);
        FrInvalidate(Frame());
    }

private:
    void Hold(const CtlDragModel& dragged) { m_model.reset(dragged.model ? HandleDuplicate(dragged.model) : nullptr); }

    Owned<HGrModel> m_model;
};

constexpr FrRow<DragModel> DRAG_ROWS[] = {
    FrOn<FrCreateMsg, &DragModel::Create>,
    FrOn<FrBuildMsg, &DragModel::Build>,
    FrOn<CtlDragModelMsg, &DragModel::SetModel>,
};
}

constinit const FrClass Ctl3dModelProc = {.rows = ROWS, .style = FR_STYLE_VIEWPORT};
constinit const FrClass CtlDragModelProc = {.rows = DRAG_ROWS};
