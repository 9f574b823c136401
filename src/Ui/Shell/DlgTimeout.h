// A message box that answers "no" by itself when the player doesn't, and counts the seconds until then.
#pragma once

#include "Ui/BareControls/DlgMsg.h"

// The parameter is its text. Tells DlgMsgAnswered.
extern const FrClass DlgTimeoutProc;

// Opens one with two buttons. A box that the child's id still has from before goes.
FrameId DlgTimeoutAsk(FrameId asker, uint32_t child, CodedText question, uint32_t seconds);
