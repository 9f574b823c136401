// Small answers that the windows of the game and the screens around them share.
#pragma once

#include "Text/TextApi.h"

#include <string_view>

// How a map is shown on other maps: ConstMission::kind, or that nobody may go there yet.
constexpr uint32_t GM_LOCATION_LOCKED = 10;
uint32_t GmMapGetLocationKind(MapId map);

float GmTextGetReadSeconds(std::u16string_view text);     // decoded

CodedText GmSkillGetDescription(SkillId skill, bool isConcise);     // at all ranks at once

// Text 100267 when the type has no label. The flags are those of the item's data.
TextId GmItemGetTypeLabel(uint32_t type, uint32_t flags);

// Who belongs to the own party, and everybody for whoever only watches.
bool GmPlayerIsOnOwnSide(PlayerId player);
bool GmAgentIsOnOwnSide(AgentId agent);
