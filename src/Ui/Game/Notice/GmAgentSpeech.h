// What somebody says to the player, beside a portrait.
#pragma once

#include "Ui/Frame/Frame.h"

// For a queue (UiFrameQueue.h). The parameter is the event NpcSpeech.
extern const FrClass GmAgentSpeechProc;
constexpr uint32_t GM_AGENT_SPEECH_RIGHT = 0x400;     // a style: the portrait's side
