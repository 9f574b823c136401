// Somebody's name, professions and level.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

#include <string>

extern const FrClass GmAgentLabelProc;

enum GmAgentLabelStyle : uint32_t
{
    GM_AGENT_LABEL_NO_LEVEL = 0x400,
    GM_AGENT_LABEL_NO_NAME = 0x800,
    GM_AGENT_LABEL_PALE = 0x1000,
    GM_AGENT_LABEL_PLAYER = 0x2000     // counts as a player's character, whatever it is
};

// Whom it names is told by GmAgentMsg, or with its player's number:
FR_MESSAGE(68, GmAgentLabelPlayerMsg, PlayerId player;);
FR_MESSAGE(65, GmAgentLabelColorMsg, uint32_t color;);
FR_MESSAGE(66, GmAgentLabelFollowMsg, bool follows;);     // the agent's changes, as it does at first
FR_MESSAGE(67, GmAgentLabelEffectsMsg, uint32_t effects;);
FR_MESSAGE(69, GmAgentLabelNameMsg, CodedText name;);
FR_MESSAGE(70, GmAgentLabelProfessionsMsg, ProfessionId primary, secondary; int32_t level;);

CodedText GmAgentLabelGetName(FrameId label);

// Coded: the short names of both professions, and the level.
constexpr int32_t GM_LEVEL_NONE = -1;
std::u16string GmProfessionText(ProfessionId primary, ProfessionId secondary, int32_t level = GM_LEVEL_NONE);
std::u16string GmAgentProfessionText(AgentId agent, bool withLevel);
