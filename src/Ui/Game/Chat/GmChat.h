// The chat: what is said, and a line to write oneself.
//
// It keeps only how it is shown. Lines, drafts and names stay in the chat module (CtChat.h) from one map to the next.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmChatProc;

FR_MESSAGE(64, GmChatCloseMsg);
FR_MESSAGE(65, GmChatFocusMsg);     // of the box that is to be filled next
FR_MESSAGE(66, GmChatIsClosedMsg, bool isClosed;);
FR_MESSAGE(67, GmChatOpenMsg);                               // if it is closed
FR_MESSAGE(68, GmChatQuickMsg);                              // opens a closed one for one line only
FR_MESSAGE(69, GmChatWhisperMsg, const char16_t* name;);     // null: asks for it
FR_MESSAGE(70, GmChatPutAwayMsg);                            // closes it if it was opened for one line, which is empty
