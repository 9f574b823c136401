// Asks whether the player wants back into the game that was lost.
#pragma once

#include "Ui/Frame/FrMsg.h"

struct UiReconnectParam
{
    bool isDelayed = false;     // "Yes" waits for some seconds, which are counted
    CodedText text;
};
extern const FrClass UiReconnectProc;

FR_MESSAGE(6, UiReconnectWanted);
FR_MESSAGE(7, UiReconnectDeclined);
