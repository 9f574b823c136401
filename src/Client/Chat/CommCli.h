// Lines of the chat: showing the client's own, and sending the player's. Game thread only.
#pragma once

#include "Text/TextApi.h"

// The channels by which lines are coloured and filtered.
enum ChatChannel : uint32_t
{
    CHAT_ERROR = 7,     // isn't kept
    CHAT_GAME = 10,     // the game's own lines
    CHAT_AWAY = 13,
    CHAT_WHISPER = 14,
    CHAT_CHANNELS = 15
};

void CommCliShowText(uint32_t channel, CodedText text);
void CommCliSendChat(const char16_t* text, AgentId agent);     // its first letter says to whom
TextId CommCliResultText(uint32_t code);                       // TextId{} for a code without one
void CommCliFreeRing();
void CommCliReset();
