#include "Ui/Screens/Options/UiSettings.h"

#include "AgentView/AvApi.h"
#include "Base/Error/Check.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/PostProc.h"
#include "Platform/Main/MainCli.h"
#include "Ui/Frame/FrFont.h"
#include "Ui/Screens/UiDevice.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{
// --- How each of them is read, set and kept ---

template <GrSetting KIND>
uint32_t GetOfDevice()
{
    return GrDeviceGetSetting(nullptr, KIND);
}
template <GrSetting KIND>
void SetOfDevice(uint32_t value)
{
    for (const GrBank bank : {GrBank::WINDOWED, GrBank::FULL_SCREEN})
        GrDeviceSetSetting(nullptr, bank, KIND, value);
}

template <MapPref PREF>
uint32_t GetOfMap()
{
    return MapGetPref(PREF);
}
template <MapPref PREF>
void SetOfMap(uint32_t value)
{
    MapSetPref(PREF, value);
    MapApplyTerrainPrefs();
}

uint32_t GetShadows()
{
    return AvPrefsGetShadowQuality(AV_PREF_SHADOWS);
}
void SetShadows(uint32_t value)
{
    AvPrefsSetShadowQuality(AV_PREF_SHADOWS, value);
}

uint32_t HasGlow()
{
    return PostProcIsEnabled();
}
void SetGlow(uint32_t isOn)
{
    if (PostProcIsEnabled() == (isOn != 0))
        return;
    if (isOn)
        PostProcEnable();
    else
        PostProcDisable();
}

void SetVerticalSync(uint32_t isOn)
{
    UiDeviceSetVerticalSync(nullptr, isOn);
}

template <PrEnum ROW>
void KeepEnum(uint32_t value)
{
    PrSetEnum(ROW, static_cast<int32_t>(value));
}
template <PrNumber ROW>
void KeepNumber(uint32_t value)
{
    PrSetNumber(ROW, value);
}
template <PrFlag ROW>
uint32_t GetKept()
{
    return PrGetFlag(ROW);
}
template <PrFlag ROW>
void KeepFlag(uint32_t value)
{
    PrSetFlag(ROW, value);
}

void KeepDetailedArmor(uint32_t isOn)
{
    if (PrGetFlag(PR_FLAG_FULL_CHARACTER_DETAIL) == isOn)
        return;
    PrSetFlag(PR_FLAG_FULL_CHARACTER_DETAIL, isOn);
    AvCharUpdateAllResolutions();
}

constexpr uint32_t AS_IT_IS = ~0u;
struct Row
{
    uint32_t (*get)();
    void (*set)(uint32_t value);
    void (*keep)(uint32_t value);
    uint32_t MainStartRecord::*start;     // null where the device begins with it
    uint32_t inPicture;                   // of the screen that the player takes
    uint32_t qualities[UI_QUALITIES];
};
constexpr Row ROWS[] = {
    {GetOfMap<MapPref::TERRAIN_DETAIL>,
     SetOfMap<MapPref::TERRAIN_DETAIL>,
     KeepEnum<PR_ENUM_TERRAIN_QUALITY>,
     &MainStartRecord::terrainQuality,
     3,
     {1, 2, 3, 3}},
    {GetOfMap<MapPref::REFLECTION>,
     SetOfMap<MapPref::REFLECTION>,
     KeepEnum<PR_ENUM_REFLECTIONS>,
     &MainStartRecord::reflections,
     3,
     {0, 1, 2, 3}},
    {GetOfDevice<GR_SET_SHADER_QUALITY>,
     SetOfDevice<GR_SET_SHADER_QUALITY>,
     KeepEnum<PR_ENUM_SHADER_QUALITY>,
     nullptr,
     AS_IT_IS,
     {1, 2, 3, 3}},
    {GetOfDevice<GR_SET_MATERIAL_MODE>,
     SetOfDevice<GR_SET_MATERIAL_MODE>,
     KeepNumber<PR_NUMBER_TEXTURE_FILTER>,
     nullptr,
     AS_IT_IS,
     {0, 0, 0, 1}},
    {GetShadows, SetShadows, KeepEnum<PR_ENUM_SHADOW_QUALITY>, &MainStartRecord::shadowQuality, 3, {1, 2, 2, 3}},
    {GetOfDevice<GR_SET_TEXTURE_OPTION>,
     SetOfDevice<GR_SET_TEXTURE_OPTION>,
     KeepNumber<PR_NUMBER_TEXTURE_LOD>,
     &MainStartRecord::textureLod,
     0,
     {1, 0, 0, 0}},
    {HasGlow, SetGlow, KeepFlag<PR_FLAG_POST_PROCESS>, &MainStartRecord::postProcess, AS_IT_IS, {0, 0, 1, 1}},
    {GetKept<PR_FLAG_FULL_CHARACTER_DETAIL>, nullptr, KeepDetailedArmor, nullptr, AS_IT_IS, {0, 0, 0, 1}},
    // whatever the quality is
    {GetOfDevice<GR_SET_GAMMA>, SetOfDevice<GR_SET_GAMMA>, KeepNumber<PR_NUMBER_FULLSCREEN_GAMMA>, nullptr, AS_IT_IS},
    {GetOfDevice<GR_SET_VERTICAL_SYNC>, SetVerticalSync, KeepFlag<PR_FLAG_VERTICAL_SYNC>, nullptr, AS_IT_IS},
};
static_assert(std::size(ROWS) == size_t(UiSetting::COUNT));
constexpr auto FIRST_OF_ANY_QUALITY = uint8_t(UiSetting::GAMMA);

constexpr uint32_t PLAIN_GAMMA = 65404;     // the step of the slider that comes nearest to 1.0
}

uint32_t UiSettingGet(UiSetting setting)
{
    return ED_CHECK(setting < UiSetting::COUNT) ? ROWS[size_t(setting)].get() : 0;
}

void UiSettingSet(UiSetting setting, uint32_t value)
{
    if (!ED_CHECK(setting < UiSetting::COUNT))
        return;
    if (setting == UiSetting::GLOW && GrDeviceGetApi(nullptr) != GrApi::DIRECT3D_9)
        return;     // what is kept may serve another device
    const Row& row = ROWS[size_t(setting)];
    if (row.set)
        row.set(value);
    row.keep(value);
}

uint32_t UiSettingsGetQuality()
{
    constexpr uint32_t LEAST_TERRAIN = 1, MOST_TERRAIN = 3, BEST = 3;
    const uint32_t terrain = UiSettingGet(UiSetting::TERRAIN);
    uint32_t quality = std::clamp(terrain, LEAST_TERRAIN, MOST_TERRAIN) - LEAST_TERRAIN;
    if (UiSettingGet(UiSetting::GLOW))
        quality = 2;
    if (UiSettingGet(UiSetting::REFLECTIONS) == BEST && UiSettingGet(UiSetting::SHADOWS) == BEST)
        quality = UI_QUALITIES - 1;
    return quality;
}

void UiSettingsSetQuality(uint32_t quality)
{
    if (!ED_CHECK(quality < UI_QUALITIES))
        return;
    for (uint8_t i = 0; i < FIRST_OF_ANY_QUALITY; ++i)
        UiSettingSet(UiSetting(i), ROWS[i].qualities[quality]);
}

void UiSettingsSetRecommended()
{
    constexpr uint32_t BEST_SHADERS = 3;     // that the device has, as at the first start
    const PrRecommendedGraphics best = PrGetRecommendedGraphics(true);
    const std::pair<UiSetting, uint32_t> SETTINGS[] = {
        {UiSetting::SHADOWS, best.shadowQuality},   {UiSetting::TERRAIN, best.terrainQuality},
        {UiSetting::REFLECTIONS, best.reflections}, {UiSetting::SHADERS, BEST_SHADERS},
        {UiSetting::TEXTURES, best.textureLod},     {UiSetting::SHARP_TEXTURES, best.extra},
        {UiSetting::GLOW, best.postProcess},        {UiSetting::VERTICAL_SYNC, true},
        {UiSetting::DETAILED_ARMOR, false},         {UiSetting::GAMMA, PLAIN_GAMMA},
    };
    for (const auto& [setting, value] : SETTINGS)
        UiSettingSet(setting, value);
}

void UiSettingsStart(const MainStartRecord& start)
{
    for (const Row& row : ROWS)
        if (row.start)
            row.set(start.*row.start);
}

UiBestPicture::UiBestPicture()
{
    for (size_t i = 0; i < std::size(ROWS); ++i)
        if (ROWS[i].inPicture != AS_IT_IS)
        {
            m_before[i] = ROWS[i].get();
            ROWS[i].set(ROWS[i].inPicture);
        }
}

UiBestPicture::~UiBestPicture()
{
    for (size_t i = 0; i < std::size(ROWS); ++i)
        if (ROWS[i].inPicture != AS_IT_IS)
            ROWS[i].set(m_before[i]);
}

int32_t UiInterfaceSizeFor(uint32_t width, uint32_t height)
{
    constexpr uint32_t SMALL_WIDTH = 800, SMALL_HEIGHT = 600;
    constexpr struct
    {
        int32_t step;
        uint32_t width, height;
    } LARGE[] = {{2, 1317, 987}, {1, 1171, 878}};     // where 1024 x 768 units remain, for which the windows are made
    if (width <= SMALL_WIDTH || height <= SMALL_HEIGHT)
        return UI_SIZE_AUTOMATIC;
    for (const auto& large : LARGE)
        if (width >= large.width && height >= large.height)
            return large.step;
    return 0;
}

void UiSettingsFitInterface()
{
    const int32_t fitting =
        UiInterfaceSizeFor(GrDeviceGetSetting(nullptr, GR_SET_WIDTH), GrDeviceGetSetting(nullptr, GR_SET_HEIGHT));
    const int32_t chosen = PrGetEnum(PR_ENUM_UI_SCALE);
    const int32_t step = fitting < 0 || chosen < 0 ? fitting : chosen;
    if (step != FrGetTextSize())
        FrSetTextSize(step);
}
