// What stands on a map besides its ground: the trail, people, places, flags, where the active quest leads, and the player.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Game/Map/MpScale.h"
#include "Ui/Game/Map/MpSigns.h"

void MpMarksAdd(MpSigns& signs, const MpScale& scale);            // as it is now
AgentId MpMarksFindPerson(const MpScale& scale, Vec2 screen);     // whose sign is there, or nobody
