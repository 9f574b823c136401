// The dialog in which the player logs in, and the small one that does it again from within the game.
#pragma once

#include "Messages/AddressState.h"
#include "Net/Client/GcReply.h"
#include "Ui/Screens/Account/ActCtlLogin.h"

// The parameter is an ActLoginDefaults.
extern const FrClass ActDlgLoginProc;

FR_MESSAGE(64, ActDlgLoginSubmitMsg, const char16_t* password;);     // at once, with what the other fields hold
FR_MESSAGE(65, ActDlgLoginClearMsg);

FR_MESSAGE(6, ActDlgLoggedIn, const GcLoginReply* reply; AddressState address;);
FR_MESSAGE(7, ActDlgCreateWanted);
FR_MESSAGE(10, ActDlgPortalNotice, uint32_t value;);     // several accounts belong to the one of the portal

extern const FrClass ActDlgAuthProc;
FR_MESSAGE(6, ActDlgAuthEnded, bool isLoggedIn;);

// An error dialog: the address with a # for each character that it can't have.
FrameId ActTellBadAddress(FrameId parent, uint32_t child, const char16_t* checked);
