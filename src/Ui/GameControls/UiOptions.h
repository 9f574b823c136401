// The window with the player's settings. Its pages come from UiServices.
#pragma once

#include "Ui/GameControls/UiServices.h"

extern const FrClass UiOptionsProc;

enum UiOptionsStyle : uint32_t
{
    UI_OPTIONS_REDUCED = 0x400,       // without keys and interface
    UI_OPTIONS_CUSTOMISES = 0x800     // opens on the page of the interface
};
