#include "Ui/Screens/UiDevice.h"

#include "Base/rtl/Path.h"
#include "Download/Alert/Alert.h"
#include "Graphics/Core/DdiCaps.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Win/Window.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace
{
constexpr GrBank BANKS[] = {GrBank::FULL_SCREEN, GrBank::WINDOWED};
constexpr uint32_t COLOR_BITS = 24;

// --- Devices that make trouble ---

struct DeviceRange
{
    uint32_t vendor, first, last;
};
constexpr DeviceRange UNSUPPORTED[] = {
    {0x10DE, 0x0020, 0x0020}, {0x10DE, 0x0028, 0x002D}, {0x10DE, 0x002E, 0x002F},
    {0x10DE, 0x00A0, 0x00A0}, {0x5333, 0x8A26, 0x8A26}, {0x5333, 0x8D04, 0x8D04},
};
constexpr DeviceRange WEAK[] = {
    {0x1002, 0x4337, 0x4337}, {0x1002, 0x4C59, 0x4C5A}, {0x1002, 0x4C57, 0x4C57}, {0x1002, 0x5159, 0x515A},
    {0x1002, 0x5144, 0x5144}, {0x1002, 0x5157, 0x5157}, {0x8086, 0x7800, 0x7800}, {0x8086, 0x7120, 0x712A},
    {0x8086, 0x1132, 0x1132}, {0x8086, 0x2562, 0x2562}, {0x8086, 0x3582, 0x3582}, {0x8086, 0x2572, 0x2572},
    {0x10DE, 0x0100, 0x010F}, {0x10DE, 0x0110, 0x011F}, {0x10DE, 0x0150, 0x015F},
};
constexpr uint32_t KNOWN_VENDORS[] = {0x1002, 0x10DE, 0x8086};

bool Holds(std::span<const DeviceRange> ranges, uint32_t vendor, uint32_t device)
{
    return std::ranges::any_of(ranges, [=](const DeviceRange& range)
                               { return range.vendor == vendor && device >= range.first && device <= range.last; });
}

// --- Settings ---

// What is tried when the player's own settings don't work.
struct PlainMode
{
    uint32_t width, height, colorBits;
};
constexpr PlainMode PLAIN_MODES[] = {{1024, 768, 32}, {1024, 768, 16}, {800, 600, 32}, {800, 600, 16}, {640, 480, 16}};

void SetSize(HGrDevice device, GrBank bank, uint32_t width, uint32_t height)
{
    GrDeviceSetSetting(device, bank, GR_SET_WIDTH, width);
    GrDeviceSetSetting(device, bank, GR_SET_HEIGHT, height);
}

GrDisplayMode DisplayMode()
{
    return {static_cast<uint32_t>(GetSystemMetrics(SM_CXSCREEN)), static_cast<uint32_t>(GetSystemMetrics(SM_CYSCREEN)),
            COLOR_BITS, 0};
}

bool s_isFullScreenTried = false;

// Where the window stands. Other screens may lie left of the main one or above it, and preferences have no sign.
struct PlaceRow
{
    GrSetting setting;
    PrNumber distance;
    PrFlag isNegative;
};
constexpr PlaceRow PLACE[] = {{GR_SET_WINDOW_X, PR_NUMBER_WINDOW_X, PR_FLAG_WINDOW_IS_LEFT},
                              {GR_SET_WINDOW_Y, PR_NUMBER_WINDOW_Y, PR_FLAG_WINDOW_IS_ABOVE}};

// With a smoothing that the adapter lacks there would be no window. It may be another adapter than the last time.
uint32_t ChooseSamples(GrApi api)
{
    const auto level = static_cast<uint32_t>(PrGetEnum(PR_ENUM_MULTI_SAMPLE));
    GrAdapterInfo adapter;
    GrDeviceQueryApi(api, 0, {}, &adapter);
    return level > 0 && adapter.caps & DDI_CAP_SAMPLES_2 << (level - 1) ? level : 0;
}

void ApplyPreferences(HGrDevice device, GrApi api)
{
    const GrDisplayMode mode = UiDeviceChooseMode(UiDeviceListModes(api), UiDeviceGetWantedMode(DisplayMode()),
                                                  DisplayMode(), UiGetStartRecord()->safeDisplayMode);
    SetSize(device, GrBank::FULL_SCREEN, mode.width, mode.height);
    GrDeviceSetSetting(device, GrBank::FULL_SCREEN, GR_SET_REFRESH_RATE, mode.refreshRate);
    GrDeviceSetSetting(device, GrBank::FULL_SCREEN, GR_SET_COLOR_BITS, mode.colorBits);

    const GrDisplayMode window = UiDeviceGetStoredWindow();
    SetSize(device, GrBank::WINDOWED, window.width, window.height);
    for (const PlaceRow& row : PLACE)
    {
        const uint32_t distance = PrGetNumber(row.distance);
        GrDeviceSetSetting(device, GrBank::WINDOWED, row.setting, PrGetFlag(row.isNegative) ? 0 - distance : distance);
    }

    UiDeviceSetVerticalSync(device, PrGetFlag(PR_FLAG_VERTICAL_SYNC));
    const uint32_t samples = ChooseSamples(api);
    for (const GrBank bank : BANKS)
    {
        GrDeviceSetSetting(device, bank, GR_SET_GAMMA, PrGetNumber(PR_NUMBER_FULLSCREEN_GAMMA));
        GrDeviceSetSetting(device, bank, GR_SET_MULTISAMPLE, samples);
        GrDeviceSetSetting(device, bank, GR_SET_SHADER_QUALITY,
                           static_cast<uint32_t>(PrGetEnum(PR_ENUM_SHADER_QUALITY)));
        GrDeviceSetSetting(device, bank, GR_SET_MATERIAL_MODE, PrGetNumber(PR_NUMBER_TEXTURE_FILTER));
    }
}

// Of all displays: the window may stand on any.
uint32_t FastestRefresh(GrApi api)
{
    constexpr uint32_t USUAL_REFRESH = 60, MOST_DISPLAYS = 8;
    uint32_t fastest = USUAL_REFRESH;
    for (uint32_t adapter = 0; adapter < MOST_DISPLAYS; ++adapter)
    {
        const std::vector<GrDisplayMode> modes = UiDeviceListModes(api, adapter);
        if (modes.empty())
            break;
        fastest = std::max(fastest, std::ranges::max(modes, {}, &GrDisplayMode::refreshRate).refreshRate);
    }
    return fastest;
}

bool Apply(HGrDevice device, GrBank bank)
{
    GrDeviceSelectSettingBank(device, bank);
    return GrDeviceApplySettings(device);
}

bool ApplyAnything(HGrDevice device)
{
    const bool isWindowed =
        !ParamGetSwitch(ParamSlot::MCE) && (PrGetFlag(PR_FLAG_WINDOWED) || ParamGetSwitch(ParamSlot::WINDOWED));
    if ((!isWindowed && Apply(device, GrBank::FULL_SCREEN)) || Apply(device, GrBank::WINDOWED))
        return true;
    for (const GrBank bank : BANKS)
        GrDeviceSetSetting(device, bank, GR_SET_MULTISAMPLE, 0);
    GrDeviceSetSetting(device, GrBank::FULL_SCREEN, GR_SET_REFRESH_RATE, 0);
    return std::ranges::any_of(PLAIN_MODES,
                               [device](const PlainMode& mode)
                               {
                                   SetSize(device, GrBank::FULL_SCREEN, mode.width, mode.height);
                                   GrDeviceSetSetting(device, GrBank::FULL_SCREEN, GR_SET_COLOR_BITS, mode.colorBits);
                                   return Apply(device, GrBank::FULL_SCREEN);
                               });
}
}

GrDisplayMode UiDeviceGetWantedMode(const GrDisplayMode& display)
{
    const GrDisplayMode stored = {PrGetNumber(PR_NUMBER_SCREEN_SIZE_X), PrGetNumber(PR_NUMBER_SCREEN_SIZE_Y),
                                  COLOR_BITS, PrGetNumber(PR_NUMBER_REFRESH)};
    const bool isChosen = PrGetFlag(PR_FLAG_SCREEN_SIZE_CHOSEN) ||
                          stored.width != PrConstGetNumber(PR_NUMBER_SCREEN_SIZE_X)->byDefault ||
                          stored.height != PrConstGetNumber(PR_NUMBER_SCREEN_SIZE_Y)->byDefault;
    GrDisplayMode wanted = isChosen ? stored : display;
    if (stored.refreshRate)
        wanted.refreshRate = stored.refreshRate;
    return wanted;
}

GrDisplayMode UiDeviceGetStoredWindow()
{
    constexpr uint32_t LEAST_WIDTH = 320, LEAST_HEIGHT = 240;
    const GrDisplayMode stored = {PrGetNumber(PR_NUMBER_WINDOW_WIDTH), PrGetNumber(PR_NUMBER_WINDOW_HEIGHT)};
    if (stored.width >= LEAST_WIDTH && stored.height >= LEAST_HEIGHT)
        return stored;
    return {PrConstGetNumber(PR_NUMBER_WINDOW_WIDTH)->byDefault, PrConstGetNumber(PR_NUMBER_WINDOW_HEIGHT)->byDefault};
}

GrDisplayMode UiDeviceChooseMode(std::span<const GrDisplayMode> modes, GrDisplayMode wanted,
                                 const GrDisplayMode& display, bool isSafe)
{
    constexpr GrDisplayMode SAFE = {800, 600, COLOR_BITS, 0};
    const auto hasSize = [&](const GrDisplayMode& mode)
    { return mode.width == wanted.width && mode.height == wanted.height && mode.colorBits == wanted.colorBits; };
    if (isSafe)
        return SAFE;
    if (std::ranges::none_of(modes, hasSize))
        wanted = display;
    if (std::ranges::none_of(modes, hasSize))
        return SAFE;
    if (std::ranges::find(modes, wanted) == modes.end())
        wanted.refreshRate = 0;
    return wanted;
}

void UiDeviceKeepMode()
{
    const GrBank bank = GrDeviceGetSettingBank(nullptr);
    const bool isFull = bank == GrBank::FULL_SCREEN;
    if ((bank != GrBank::WINDOWED && !isFull) || (isFull && s_isFullScreenTried))
        return;     // pictures that nobody sees, or perhaps nobody
    PrSetFlag(PR_FLAG_WINDOWED, !isFull);
    if (isFull)
        return;     // its size may be what another screen had room for
    PrSetNumber(PR_NUMBER_WINDOW_WIDTH, GrDeviceGetSetting(nullptr, GR_SET_WIDTH));
    PrSetNumber(PR_NUMBER_WINDOW_HEIGHT, GrDeviceGetSetting(nullptr, GR_SET_HEIGHT));
}

void UiDeviceKeepScreenSize()
{
    PrSetFlag(PR_FLAG_SCREEN_SIZE_CHOSEN, 1);
    PrSetNumber(PR_NUMBER_SCREEN_SIZE_X, GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_WIDTH));
    PrSetNumber(PR_NUMBER_SCREEN_SIZE_Y, GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_HEIGHT));
}

void UiDeviceKeepPlace()
{
    for (const PlaceRow& row : PLACE)
    {
        const auto place = static_cast<int32_t>(GrDeviceGetSetting(nullptr, row.setting));
        PrSetNumber(row.distance, static_cast<uint32_t>(std::abs(place)));
        PrSetFlag(row.isNegative, place < 0);
    }
}

void UiDeviceBeginTrial()
{
    s_isFullScreenTried = true;
}

void UiDeviceEndTrial()
{
    s_isFullScreenTried = false;
}

std::vector<GrDisplayMode> UiDeviceListModes(GrApi api, uint32_t adapter)
{
    constexpr size_t MOST_MODES = 1000;     // whatever a driver says
    std::vector<GrDisplayMode> modes;
    GrDisplayMode mode;
    while (modes.size() < MOST_MODES && GrDeviceEnumMode(api, adapter, static_cast<uint32_t>(modes.size()), mode))
        modes.push_back(mode);
    return modes;
}

void UiDeviceSetVerticalSync(HGrDevice device, bool isOn)
{
    // One more: rates are told rounded down, and pictures that do wait must not wait twice.
    const uint32_t limit = isOn ? FastestRefresh(GrDeviceGetApi(device)) + 1 : 0;
    for (const GrBank bank : BANKS)
    {
        GrDeviceSetSetting(device, bank, GR_SET_VERTICAL_SYNC, isOn);
        GrDeviceSetSetting(device, bank, GR_SET_FRAME_RATE, limit);
    }
}

UiDriverWarning UiDeviceGetWarning(uint32_t vendor, uint32_t device)
{
    if (Holds(UNSUPPORTED, vendor, device))
        return UiDriverWarning::ALWAYS;
    const bool isKnown = std::ranges::find(KNOWN_VENDORS, vendor) != std::end(KNOWN_VENDORS);
    return !isKnown || Holds(WEAK, vendor, device) ? UiDriverWarning::ONCE : UiDriverWarning::NONE;
}

Owned<HGrDevice> UiDeviceCreate()
{
    const GrApi api = ParamGetSwitch(ParamSlot::DX8) ? GrApi::DIRECT3D_8 : GrDeviceChooseApi();
    Owned<HGrDevice> device(GrDeviceCreate(api, 0));
    if (!device)
        return nullptr;
    GrDeviceSetWindowTitle(device.get(), AppGetProductName());
    ApplyPreferences(device.get(), api);
    return ApplyAnything(device.get()) ? std::move(device) : nullptr;
}

bool UiDeviceCheckDriver(HGrDevice device)
{
    constexpr uint32_t UNSUPPORTED_TEXT = 57, QUESTION_TEXT = 56, DRIVER_PAGE = 2;
    const uint32_t id = GrDeviceGetSetting(device, GR_SET_ADAPTER_16);
    const UiDriverWarning warning = UiDeviceGetWarning(GrDeviceGetSetting(device, GR_SET_ADAPTER_17), id);
    if (warning != UiDriverWarning::ALWAYS)
    {
        const uint32_t kept = id & 0xFFFF;     // as much as the setting holds: some numbers are longer
        if (kept == PrGetNumber(PR_NUMBER_LAST_DEVICE))
            return true;
        PrSetNumber(PR_NUMBER_LAST_DEVICE, kept);
        if (warning == UiDriverWarning::NONE)
            return true;
    }
    const HWND window = GrDeviceGetWindow(device);
    ShowWindow(window, SW_MINIMIZE);
    if (!AlertAsk(ConstTxtEmbGet(UNSUPPORTED_TEXT), ConstTxtEmbGet(QUESTION_TEXT), DRIVER_PAGE))
        return false;
    ShowWindow(window, SW_RESTORE);
    return GrDeviceApplySettings(device);
}
