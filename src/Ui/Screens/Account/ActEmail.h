// An account's name is an e-mail address: the notice that it isn't confirmed yet, and the dialog that changes it.
#pragma once

#include "Net/Client/GcReply.h"
#include "Ui/Frame/FrMsg.h"

struct ActValidationParam
{
    const char16_t* account = nullptr;
};
extern const FrClass ActDlgValidationErrorProc;

FR_MESSAGE(6, ActEmailChangeWanted);
FR_MESSAGE(7, ActEmailCancelled);
FR_MESSAGE(8, ActEmailSkipped);     // the player goes on without it
FR_MESSAGE(9, ActEmailSent);        // another message is on its way

extern const FrClass ActCtlChangeEmailProc;

FR_MESSAGE(6, ActEmailChanged, const GcChangeAccountReply* reply;);
FR_MESSAGE(7, ActEmailChangeCancelled);
