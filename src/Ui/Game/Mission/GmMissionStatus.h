// The clock of the mission, what the party waits for, and the next tournament.
#pragma once

#include "Ui/Frame/Frame.h"

// The only child of a UiPlacementContainerProc, which keeps it at its own size.
extern const FrClass GmMissionStatusProc;

FR_MESSAGE(64, GmMissionStatusBattlesMsg, bool isOpen;);     // as the event BattlesOpened

// --- One line of it, with a time and buttons ---

extern const FrClass GmMissionStatusEntryProc;

enum GmMissionStatusFlags : uint32_t
{
    GM_STATUS_ALERT = 0x1,
    GM_STATUS_CHOOSE = 0x2,     // has the button for the battle
    GM_STATUS_CANCEL = 0x8,
    GM_STATUS_BOXED = 0x10,
    GM_STATUS_SHOW = 0x40     // has the button for the tournament
};
enum class GmStatusTime : uint32_t
{
    NONE,
    DOWN,
    UP,
    CLOCK     // that of the mission
};
FR_MESSAGE(64, GmMissionStatusEntryMsg, uint32_t seconds = 0; uint32_t flags = 0; CodedText text;
           GmStatusTime time = GmStatusTime::NONE; uint32_t event = 0;);
