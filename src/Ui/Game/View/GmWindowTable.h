// The windows of the view as rows.
#pragma once

#include "Platform/Pref/PrApi.h"
#include "Ui/Game/View/GmView.h"

#include <optional>

enum GmWindowFlags : uint32_t
{
    GM_WINDOW_REMEMBERED = 1,     // whether it was open, on the next map, too
    GM_WINDOW_MODAL = 2,
    GM_WINDOW_OWN = 4     // of the own character: its key does nothing while one only watches
};

// What the player opens and closes, by GmWindow.
struct GmWindowRow
{
    const char16_t* name;     // in the forms
    const FrClass* proc;
    uint32_t skin;     // UiCtlDlgFlags
    TextId title;
    uint32_t key;     // the action that opens and closes it, or 0
    PrWindow place;
    uint32_t flags = 0;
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
    const FrClass* proc;
    uint32_t style;     // of queues their priority
    TextId label;
    int32_t order;     // in which it is drawn
    GmHudWhen when;
    PrWindow place, observerPlace;
    std::optional<GmHudWhen> staysShown{};     // whatever the player stored
    bool (*isWanted)() = nullptr;     // on this map
    uint32_t townStyle = 0;           // in towns, besides the usual one
};
std::span<const GmHudRow> GmHudGetRows();
