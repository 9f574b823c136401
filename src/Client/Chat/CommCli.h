// Lines of the chat: showing the client's own, and sending the player's. Game thread only.
#pragma once

#include "Messages/ChatChannel.h"
#include "Text/TextApi.h"

constexpr uint32_t CHAT_CHANNELS = 15;     // ChatChannel, with those that nobody uses

void CommCliShowText(uint32_t channel, CodedText text);
void CommCliSendChat(const char16_t* text, AgentId agent);     // its first letter says to whom
void CommCliForwardAgain();                                    // what waits for the log-in, once that has ended
TextId CommCliResultText(uint32_t code);                       // TextId{} for a code without one
void CommCliFreeRing();
void CommCliReset();
