#include "Ui/GameControls/UiCtlAnimSelection.h"

#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Frame/FrMesh.h"
#include "Ui/GameControls/UiCtlEdit.h"

#include <cmath>

namespace
{
// --- The border ---

// A ring around the square from 0 to 1. The texture runs once around it, from the upper left corner clockwise.
Owned<HGrGeoset> MakeRing(const Vec2& thickness, float textureTop)
{
    constexpr size_t CORNERS = 5;     // the first one once more at the end
    constexpr Vec2 PLACES[CORNERS] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}, {0, 1}};
    constexpr uint16_t INDICES[] = {0, 1, 6, 0, 6, 5, 6, 1, 2, 6, 2, 7, 8, 7, 2, 8, 2, 3, 4, 9, 8, 4, 8, 3};
    FrMeshVertex vertices[2 * CORNERS];
    for (size_t i = 0; i < CORNERS; ++i)
    {
        const auto [x, y] = PLACES[i];
        const float u = static_cast<float>(i) / (CORNERS - 1);
        vertices[i] = {{x, y, 0}, {u, textureTop}};
        vertices[CORNERS + i] = {{x + thickness.x * (1 - 2 * x), y + thickness.y * (1 - 2 * y), 0},
                                 {u, textureTop + 0.5f}};
    }
    return Owned<HGrGeoset>(GrGeosetCreate(std::size(vertices), FR_MESH_FORMAT, vertices, std::size(INDICES), INDICES));
}

// Two rings, of which one moves.
Owned<HGrModel> MakeBorder(const Vec2& thickness)
{
    constexpr uint32_t FLAGS = GR_MATERIAL_OVERLAY & ~GR_MATERIAL_NO_ANTIALIASING, SORT_ORDER = 15;
    const Owned<HGrTexture> texture(GrTextureLoad(ART_MARQUEE.name, GR_TEX_ONE_LEVEL));
    GrMatLayer layer = {texture.get(), GR_OP_ADD_BY_ALPHA, GR_LAYER_PART_COLOR | GR_LAYER_FADES | GR_LAYER_CLAMP_V};
    const Owned<HGrMaterial> still(GrMaterialCreate({&layer, 1}, FLAGS, SORT_ORDER));
    layer.flags |= GR_LAYER_TRANSFORM;
    const Owned<HGrMaterial> moving(GrMaterialCreate({&layer, 1}, FLAGS, SORT_ORDER));

    const Owned<HGrGeoset> lower = MakeRing(thickness, 0.5f), upper = MakeRing(thickness, 0);
    const HGrGeoset rings[] = {lower.get(), upper.get()};
    const HGrMaterial materials[] = {still.get(), moving.get()};
    return Owned<HGrModel>(GrModelCreate(rings, materials));
}

class AnimSelection : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 9;
        const FrArea size = {in.rect.x1, in.rect.y1};
        if (!in.Has(LAYER) || size.width <= 0 || size.height <= 0)
            return;
        if (std::exchange(m_size, size) != size)
        {
            const float thickness = (IsCalm() ? 0.051948f : 0.12987f) * std::min(size.width, size.height);
            m_model = MakeBorder({thickness / size.width, thickness / size.height});
            MoveLights();
        }
        if (!m_model)
            return;
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransScaleXyz(GR_TRANS_MODEL, {size.width, size.height, 1});
        GrModelSetTransform(m_model.get(), 0);
        const HGrModel model = m_model.get();
        FrContentAddModels(Frame(), {&model, 1}, LAYER);
    }
    void Tick(const FrTickMsg& in)
    {
        m_offset = std::fmod(m_offset + in.seconds * (IsCalm() ? 0.2f : 0.5f), 1.0f);
        MoveLights();
    }

private:
    bool IsCalm() const { return FrTestStyle(Frame(), UI_CTL_ANIM_SELECTION_CALM); }
    void MoveLights() const
    {
        if (!m_model)
            return;
        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrTransTranslate(GR_TRANS_TEXTURE, {-m_offset, 0, 0});
        GrModelSetTextureTransform(m_model.get(), 0);
    }

    Owned<HGrModel> m_model;
    FrArea m_size{};        // that it was made for: all its sides are equally thick
    float m_offset = 0;     // in lengths of the texture
};

constexpr FrRow<AnimSelection> ROWS[] = {
    FrOn<FrBuildMsg, &AnimSelection::Build>,
    FrHear<FrTickMsg, &AnimSelection::Tick>,
};

// --- The text box with a label ---

enum : uint32_t
{
    EDIT,
    LABEL
};

class LabeledEdit : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<UiCtlLabeledEditParam>();
        FrCreate(Frame(), {.id = EDIT, .proc = &UiCtlEditProc, .style = parameter.editStyle | FR_STYLE_ARRANGED});
        const FrameId label = FrCreate(
            Frame(), {.id = LABEL, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = parameter.label});
        FrSendMessage(label, CtlTextMlEffectsMsg{FNT_EFFECT_SHADOW});
        FrIgnoreMouse(label);
    }
    void Enable(const FrEnableMsg& in) { FrEnable(Child(EDIT), in.isEnabled); }

    // The label stands at the height of the box's middle.
    void LayOut(const FrLayoutMsg& in)
    {
        const float edit = FrMeasure(Child(EDIT), in).height, label = FrMeasure(Child(LABEL), in).height;
        FrRoom room = in;
        Margins before(room), behind(room);
        before.Inset(MARGINS_TOP, std::max((edit - label) / 2, 0.0f));
        const Rect place = before.Place(Child(LABEL), MARGINS_LEFT | MARGINS_TOP);
        behind.Inset(MARGINS_LEFT, place.x1 + FrGetFontHeight(Frame()) / 2);
        behind.Place(Child(EDIT), MARGINS_TOP | MARGINS_FILL_WIDTH);
    }
    void Measure(FrMeasureMsg& in)
    {
        in.needed = {in.width, std::max(FrMeasure(Child(EDIT), in).height, FrMeasure(Child(LABEL), in).height)};
    }

    // To its owner it is the text box itself.
    void Hear(const FrNotifyMsg& in)
    {
        if (in.child == EDIT && in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }
    void HandOn(const FrAnyMsg& in) { FrSendMessage(Child(EDIT), in); }

    void GetLabelSize(UiCtlLabeledEditGetSizeMsg& in) { in.label = FrMeasure(Child(LABEL)); }
    void SetColor(const UiCtlLabeledEditColorMsg& in) { FrSendMessage(Child(LABEL), CtlTextMlColorMsg{in.color}); }
};

constexpr FrRow<LabeledEdit> LABELED_EDIT_ROWS[] = {
    FrOn<FrCreateMsg, &LabeledEdit::Create>,
    FrOn<FrEnableMsg, &LabeledEdit::Enable>,
    FrOn<FrNotifyMsg, &LabeledEdit::Hear>,
    FrOn<FrLayoutMsg, &LabeledEdit::LayOut>,
    FrOn<FrMeasureMsg, &LabeledEdit::Measure>,
    // from its owner
    FrOn<UiCtlLabeledEditGetSizeMsg, &LabeledEdit::GetLabelSize>,
    FrOn<UiCtlLabeledEditColorMsg, &LabeledEdit::SetColor>,
    FrRest<&LabeledEdit::HandOn>,
};
}

constinit const FrClass UiCtlAnimSelectionProc = {.rows = ROWS};
constinit const FrClass UiCtlLabeledEditProc = {.rows = LABELED_EDIT_ROWS};

FrArea UiCtlLabeledEditGetLabelSize(FrameId frame)
{
    return FrSendMessage(frame, UiCtlLabeledEditGetSizeMsg{}).label;
}
