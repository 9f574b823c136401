// Tells that the log-in was lost, and opens the log-in dialog (UiServices) again. Tells UiLoginDialogEnded.
#pragma once

#include "Ui/Frame/FrMsg.h"

// Whoever types a password there has to end the dialog: else the rest of it would go to the game, and from there to the chat.
FR_MESSAGE(64, UiReauthIsAskingMsg, bool isAsking;);

extern const FrClass UiReauthProc;
