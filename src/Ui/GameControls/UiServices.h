// What controls need from the screens above them. Any of it may be null; then they do without.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/FrMsg.h"

enum UiOptionsPage : uint32_t
{
    UI_OPTIONS_GENERAL,
    UI_OPTIONS_GRAPHICS,
    UI_OPTIONS_SOUND,
    UI_OPTIONS_KEYS,
    UI_OPTIONS_INTERFACE,
    UI_OPTIONS_PAGES
};

struct UiServices
{
    const FrClass* optionsPages[UI_OPTIONS_PAGES] = {};

    // How many districts a map has in a region, by language. False while the answer is on its way: DistrictCounts tells.
    bool (*areDistrictCountsKnown)(MapId map, int32_t region) = nullptr;
    uint32_t (*getDistrictCount)(MapId map, int32_t region, uint32_t language) = nullptr;
    void (*askDistrictCounts)(MapId map, int32_t region) = nullptr;
};
inline constinit UiServices g_uiServices = {};
