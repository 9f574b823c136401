// The windows of the view as rows. Those whose class isn't there yet never open.
#pragma once

#include "Platform/Pref/PrApi.h"
#include "Ui/Game/View/GmView.h"

constexpr uint32_t GM_NO_START_SLOT = UINT32_MAX;

// What the player opens and closes, by GmWindow.
struct GmWindowRow
{
    const char16_t* name;     // in the forms
    const FrClass* proc = nullptr;
    uint32_t skin = 0;     // UiCtlDlgFlags
    bool isModal = false;
    TextId title = TEXT_NONE;
    uint32_t key = 0;                          // the action that opens it, or none
    uint32_t startSlot = GM_NO_START_SLOT;     // in the start menu
    PrWindow place = PR_WINDOW_NONE;
    bool isRemembered = false;     // whether it was open, on the next map, too
};
const GmWindowRow& GmWindowGetRow(GmWindow window);

// What is always there while one plays or watches.
enum class GmHudWhen : uint8_t
{
    ALWAYS,
    PLAYING,
    OBSERVING
};
struct GmHudRow
{
    const char16_t* name;
    GmChild child;
    const FrClass* proc = nullptr;
    uint32_t style = 0;
    uint32_t parameter = 0;
    TextId label = TEXT_NONE;
    int32_t order = 0;     // in which it is drawn
    GmHudWhen when = GmHudWhen::ALWAYS;
    PrWindow place = PR_WINDOW_NONE;
    PrWindow observerPlace = PR_WINDOW_NONE;
    bool isAlwaysShown = false;       // whatever the player stored
    bool (*isWanted)() = nullptr;     // on this map
};
std::span<const GmHudRow> GmHudGetRows();
