// The picture of a map, with a caption.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/Frame.h"

// The parameter is the MapId; UI_MISSION_IMAGE_NONE: no picture yet.
extern const FrClass UiMissionImageProc;
constexpr MapId UI_MISSION_IMAGE_NONE{877};

enum UiMissionImageStyle : uint32_t
{
    UI_MISSION_IMAGE_NO_BORDER = 0x400,
    UI_MISSION_IMAGE_NO_CAPTION = 0x800
};

FR_MESSAGE(64, UiMissionImageMsg, MapId map;);
