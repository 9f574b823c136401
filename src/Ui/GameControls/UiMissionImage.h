// The picture of a map, with a caption.
#pragma once

#include "Text/Const/ConstMission.h"
#include "Ui/Frame/Frame.h"

// The parameter is the MapId; UI_MISSION_IMAGE_NONE: no picture yet.
extern const FrClass UiMissionImageProc;
constexpr MapId UI_MISSION_IMAGE_NONE = MISSION_NONE;

enum UiMissionImageStyle : uint32_t
{
    UI_MISSION_IMAGE_NO_BORDER = 0x400,
    UI_MISSION_IMAGE_NO_CAPTION = 0x800
};

FR_MESSAGE(64, UiMissionImageMsg, MapId map;);
