// What the chat adds to its text boxes: it sees their keys first, colours what is typed, and says what is wrong with it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmChatEditHook;     // pushed on a text box

FR_MESSAGE(79, GmChatEditWarningMsg, TextId text;);     // TEXT_NONE: nothing is wrong

// To the box's parent. Keys and characters that it has taken don't reach the box.
FR_MESSAGE(12, GmChatEditAsksColor, uint32_t color = 0;);
FR_MESSAGE_LIKE(13, GmChatEditKey, FrKey, bool isTaken = false;);
FR_MESSAGE(14, GmChatEditCharacter, char16_t character; bool isTaken = false;);

// The channels that the log shows, as a row of check boxes.
extern const FrClass GmChatFiltersProc;
