// What was said since the client started, line by line. Lines fade away unless the chat is open.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmChatLogProc;

FR_MESSAGE(64, GmChatLogActiveMsg, bool isActive;);     // the chat is open

// To the parent: the plain name of whoever said something.
FR_MESSAGE(6, GmChatNameClicked, const char16_t* name;);

// Pushed on a frame that lives as long as the interface: keeps all lines for the logs that are still to be made.
extern const FrClass GmChatStoreProc;

// What is said on a channel, and names and links there.
uint32_t GmChatChannelTextColor(uint32_t channel);
uint32_t GmChatChannelLinkColor(uint32_t channel);
