#include "Ui/Screens/Options/DlgOptGrDetails.h"

#include "Graphics/Core/GrDev.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Options/UiSettings.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    HEADER,
    TERRAIN_LABEL,
    TERRAIN,
    REFLECTIONS_LABEL,
    REFLECTIONS,
    TEXTURES_LABEL,
    TEXTURES,
    SHADOWS_LABEL,
    SHADOWS,
    SHADERS_LABEL,
    SHADERS,
    GAMMA_LABEL,
    GAMMA,
    SHARP_TEXTURES,
    GLOW,
    VERTICAL_SYNC,
    DETAILED_ARMOR,
    INTERFACE,
    DETECT
};

constexpr FrChild CHILDREN[] = {
    {HEADER, u"TxtHeader", &CtlTextProc, 0, TEXT_ADVANCED_SETTINGS},
    {TERRAIN_LABEL, u"TxtTerrainQlty", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_TERRAIN},
    {TERRAIN, u"CboTerrainQlty", &UiCtlDropListProc},
    {REFLECTIONS_LABEL, u"TxtReflectQlty", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_REFLECTIONS},
    {REFLECTIONS, u"CboReflectQlty", &UiCtlDropListProc},
    {TEXTURES_LABEL, u"TxtTextureQlty", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_TEXTURES},
    {TEXTURES, u"CboTextureQlty", &UiCtlDropListProc},
    {SHADOWS_LABEL, u"TxtShadowQlty", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SHADOWS},
    {SHADOWS, u"CboShadowQlty", &UiCtlDropListProc},
    {SHADERS_LABEL, u"TxtShaderQlty", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SURFACES},
    {SHADERS, u"CboShaderQlty", &UiCtlDropListProc},
    {GAMMA_LABEL, u"TxtGamma", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_BRIGHTNESS},
    {GAMMA, u"SliderGamma", &UiCtlSliderSkinProc},
    {SHARP_TEXTURES, u"ChkForceFiltering", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_SHARP_TEXTURES},
    {GLOW, u"ChkPostProcess", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_GLOW},
    {VERTICAL_SYNC, u"ChkVsync", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_WAIT_FOR_SCREEN},
    {DETAILED_ARMOR, u"ChkPlayerResolution", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_DETAILED_ARMOR},
    {DETECT, u"BtnAutoDetect", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER, TEXT_CHOOSE_FOR_ME},
};

struct Entry
{
    TextId text;
    uint32_t value;
};
constexpr Entry TERRAINS[] = {{TEXT_TERRAIN_LOW, 1}, {TEXT_TERRAIN_MEDIUM, 2}, {TEXT_TERRAIN_HIGH, 3}};
constexpr Entry MIRRORED[] = {
    {TEXT_REFLECTIONS_SKY, 0}, {TEXT_REFLECTIONS_LAND, 1}, {TEXT_REFLECTIONS_THINGS, 2}, {TEXT_REFLECTIONS_ALL, 3}};
constexpr Entry DETAILS[] = {{TEXT_TEXTURES_LOW, 2}, {TEXT_TEXTURES_MEDIUM, 1}, {TEXT_TEXTURES_HIGH, 0}};
constexpr Entry SHADES[] = {
    {TEXT_SHADOWS_NONE, 0}, {TEXT_SHADOWS_LOW, 1}, {TEXT_SHADOWS_MEDIUM, 2}, {TEXT_SHADOWS_HIGH, 3}};
constexpr Entry SURFACES[] = {{TEXT_SURFACES_LOW, 1}, {TEXT_SURFACES_MEDIUM, 2}, {TEXT_SURFACES_HIGH, 3}};

struct List
{
    uint32_t child;
    UiSetting setting;
    std::span<const Entry> entries;     // by their value: those at the ends stand for all beyond them
};
constexpr List LISTS[] = {
    {TERRAIN, UiSetting::TERRAIN, TERRAINS},  {REFLECTIONS, UiSetting::REFLECTIONS, MIRRORED},
    {TEXTURES, UiSetting::TEXTURES, DETAILS}, {SHADOWS, UiSetting::SHADOWS, SHADES},
    {SHADERS, UiSetting::SHADERS, SURFACES},
};

struct Check
{
    uint32_t child;
    UiSetting setting;
};
constexpr Check CHECKS[] = {
    {SHARP_TEXTURES, UiSetting::SHARP_TEXTURES},
    {GLOW, UiSetting::GLOW},
    {VERTICAL_SYNC, UiSetting::VERTICAL_SYNC},
    {DETAILED_ARMOR, UiSetting::DETAILED_ARMOR},
};

class Graphics : public CtlInstance
{
public:
    void Create();
    void Show();
    void Hear(const FrNotifyMsg& in);
    void ChooseGamma(const CtlChanged& in) { Set(UiSetting::GAMMA, DlgGammaFromStep(in.value)); }
    void Detect()
    {
        UiSettingsSetRecommended();
        Show();
        FrNotifyParent(Frame(), DlgOptGrDetailsChanged{});
    }

private:
    void Set(UiSetting setting, uint32_t value)
    {
        UiSettingSet(setting, value);
        FrNotifyParent(Frame(), DlgOptGrDetailsChanged{});
    }
};

void Graphics::Create()
{
    FrSetLabel(Frame(), TEXT_GRAPHICS_OPTIONS);
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
    for (const uint32_t label :
         {TERRAIN_LABEL, REFLECTIONS_LABEL, TEXTURES_LABEL, SHADOWS_LABEL, SHADERS_LABEL, GAMMA_LABEL})
        CtlTextSetLook(Child(label), {.color = CTL_COLOR_LABEL});
    for (const List& list : LISTS)
        for (const Entry& entry : list.entries)
            CtlDropListAddItem(Child(list.child), entry.text, entry.value);
    FrSendMessage(Child(GAMMA), CtlSliderRangeMsg{{0, DLG_GAMMA_STEPS}});

    const GrApi api = GrDeviceGetApi(nullptr);
    FrEnable(Child(GLOW), api == GrApi::DIRECT3D_9);
    if (api == GrApi::DIRECT3D_8 || api == GrApi::DIRECT3D_9)
        FrCreate(Frame(), {.id = INTERFACE,
                           .proc = &CtlTextProc,
                           .parameter = CodedText(TEXT_GRAPHICS_INTERFACE,
                                                  Str1(api == GrApi::DIRECT3D_8 ? TEXT_DIRECT3D_8 : TEXT_DIRECT3D_9)),
                           .name = u"TxtInterface"});
    FrFormApply(Frame(), u"DlgGraphics");
    Show();
}

void Graphics::Show()
{
    for (const List& list : LISTS)
    {
        const auto [least, most] = std::ranges::minmax(list.entries, {}, &Entry::value);
        CtlDropListChooseValue(Child(list.child), std::clamp(UiSettingGet(list.setting), least.value, most.value));
    }
    for (const Check& check : CHECKS)
        CtlBtnSetChecked(Child(check.child), UiSettingGet(check.setting));
    CtlSliderSetValue(Child(GAMMA), DlgGammaToStep(UiSettingGet(UiSetting::GAMMA)));
    FrEnable(Child(GAMMA), GrDeviceGetSettingBank(nullptr) == GrBank::FULL_SCREEN);     // a window can't have its own
}

void Graphics::Hear(const FrNotifyMsg& in)
{
    if (in.As<CtlChanged>())
    {
        for (const List& list : LISTS)
            if (list.child == in.child)
                Set(list.setting, CtlDropListGetChosenValue(Child(in.child)));
    }
    else if (const auto* checked = in.As<CtlChecked>())
        for (const Check& check : CHECKS)
            if (check.child == in.child)
                Set(check.setting, checked->isChecked);
}

constexpr FrRow<Graphics> ROWS[] = {
    FrOn<FrCreateMsg, &Graphics::Create>,
    FrOn<DlgOptGrDetailsShowMsg, &Graphics::Show>,
    FrOn<FrNotifyMsg, &Graphics::Hear>,
    FrFrom<GAMMA, CtlChanged, &Graphics::ChooseGamma>,
    FrFrom<DETECT, CtlClicked, &Graphics::Detect>,
};

// --- Brightness ---

constexpr double LEAST_GAMMA = 0.5, GAMMA_RANGE = 3, ONE = 65536;
}

uint32_t DlgGammaFromStep(int32_t step)
{
    return static_cast<uint32_t>((step * GAMMA_RANGE / DLG_GAMMA_STEPS + LEAST_GAMMA) * ONE);
}

int32_t DlgGammaToStep(uint32_t gamma)
{
    constexpr int32_t PLAIN_STEP = 166;     // what comes nearest to 1.0
    if (gamma == 0)
        return PLAIN_STEP;
    // A step's own value is rounded down, so without the half it would lead to the step below.
    const double step = (gamma / ONE - LEAST_GAMMA) / GAMMA_RANGE * DLG_GAMMA_STEPS + 0.5;
    return std::clamp(static_cast<int32_t>(step), 0, DLG_GAMMA_STEPS);
}

constinit const FrClass DlgOptGrDetailsProc = {.rows = ROWS};
