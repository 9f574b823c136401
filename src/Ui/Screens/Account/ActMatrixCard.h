// Two more steps that some accounts ask for: values from a printed card, and a confirmation that comes by mail.
#pragma once

#include "Net/Client/GcReply.h"
#include "Ui/Frame/FrMsg.h"

struct ActMatrixCardParam
{
    GcMatrixCells cells = {};     // 0 to 80, row by row, in the order in which their values are to be entered
};
extern const FrClass ActMatrixCardProc;

FR_MESSAGE(6, ActMatrixCancelled);
FR_MESSAGE(7, ActMatrixEntered, const char16_t* text;);

extern const FrClass ActDlgSecondaryAuthProc;

FR_MESSAGE(6, ActSecondaryAuthEnded);     // given up, or refused
