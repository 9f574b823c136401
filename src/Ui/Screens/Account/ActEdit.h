// The pages on which the player changes the account.
#pragma once

#include "Text/TextApi.h"
#include "Ui/Frame/FrMsg.h"

enum ActEditStyle : uint32_t
{
    ACT_EDIT_PASSWORD = 0x800,     // a new password for who has forgotten it
    ACT_EDIT_NOTICE = 0x1000       // the account needs something before one can play
};
extern const FrClass ActEditProc;

FR_MESSAGE(6, ActEditClosed);

TextId ActAccountKindNotice();     // why an account can't play
