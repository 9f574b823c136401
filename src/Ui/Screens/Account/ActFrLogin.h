// The first screen: the player logs in, and is led through whatever the account asks for.
#pragma once

#include "Net/Client/GcReply.h"
#include "Ui/Frame/FrMsg.h"

struct ActLoginDefaults     // what the fields hold at first; null is nothing
{
    const char16_t* account = nullptr;
    const char16_t* character = nullptr;
};
extern const FrClass ActFrLoginProc;

FR_MESSAGE(64, ActLogInMsg, const char16_t* password;);     // at once, with what the other fields hold

FR_MESSAGE(6, UiLoggedIn, const GcLoginReply* reply;);     // address, agreement and card are settled, too
FR_MESSAGE(7, UiAccountCreateWanted, uint32_t region;);
