// Tells that the log-in was lost, and opens the log-in dialog (UiServices) again. Tells UiLoginDialogEnded.
#pragma once

#include "Ui/Frame/FrMsg.h"

// Whoever types a password there has to end the dialog: else the rest of it would go to the game, and from there to the chat.
FR_MESSAGE(64, UiReauthIsAskingMsg, bool isAsking;);

extern const FrClass UiReauthProc;

// The dialog itself, a child of whoever hears UiLoginDialogEnded of it, and closes it then.
class UiLoginDialog
{
public:
    void Open(FrameId parent, uint32_t child);
    void Close();     // whoever was writing goes on

private:
    FrameId m_dialog{};
    FrameId m_writtenIn{};
};
