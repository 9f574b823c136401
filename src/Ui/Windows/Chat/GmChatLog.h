// What was said since the client started, line by line. Lines fade away unless the chat is open.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmChatLogProc;

FR_MESSAGE(64, GmChatLogActiveMsg, bool isActive;);          // the chat is open
FR_MESSAGE(6, GmChatNameClicked, const char16_t* name;);     // tells its parent: plain

// Of a channel: what is said there, and names.
uint32_t GmChatChannelTextColor(uint32_t channel);
uint32_t GmChatChannelLinkColor(uint32_t channel);
