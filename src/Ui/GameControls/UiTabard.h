// The cape of a guild. Frames that show the same one share its picture.
#pragma once

#include "Model/CpsApi.h"
#include "Ui/Frame/Frame.h"

// The parameter is a UiTabardDesign; without an emblem or a colour nothing is shown until UiTabardMsg comes.
extern const FrClass UiTabardProc;

enum UiTabardStyle : uint32_t
{
    UI_TABARD_OWN = 0x400,     // that of the player's guild
    UI_TABARD_FINE = 0x800,
    UI_TABARD_SHADED = 0x1000
};

struct UiTabardDesign
{
    uint32_t teamColor = 0;
    const EmblemDesign* emblem = nullptr;     // null: plain
};
FR_MESSAGE_LIKE(64, UiTabardMsg, UiTabardDesign);
