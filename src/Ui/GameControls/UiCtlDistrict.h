// Chooses among the districts of a map.
#pragma once

#include "Text/Const/ConstMission.h"
#include "Ui/Frame/Frame.h"

struct UiDistrict
{
    MapId map = MISSION_NONE;
    int32_t region = 0;         // as GmRegion.h counts them
    uint32_t language = 18;     // none
    uint32_t number = 0;        // any
};

// One list of the likeliest ones, from which the dialog opens.
extern const FrClass UiCtlDistrictProc;

enum UiCtlDistrictStyle : uint32_t
{
    UI_CTL_DISTRICT_HIGH = 0x400,       // fills its frame
    UI_CTL_DISTRICT_TRAVELS = 0x800     // asks the player and goes there, in place of telling
};

FR_MESSAGE_LIKE(64, UiCtlDistrictMsg, UiDistrict);
FR_MESSAGE_LIKE(6, UiCtlDistrictChosen, UiDistrict);

// All of them.
extern const FrClass UiCtlDistrictDialogProc;
constexpr uint32_t UI_CTL_DISTRICT_DIALOG_TRAVELS = 0x400;     // a style

FR_MESSAGE_LIKE(64, UiCtlDistrictDialogMsg, UiDistrict);
FR_MESSAGE_LIKE(64, UiCtlDistrictAccepted, UiDistrict);
FR_MESSAGE(65, UiCtlDistrictCancelled);
FR_MESSAGE_LIKE(66, UiCtlDistrictChanged, UiDistrict);
