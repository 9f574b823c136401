// The pages that the making of an account and its changes share: e-mail address with password, and postal address.
#pragma once

#include "Net/Client/GcReply.h"
#include "Ui/Screens/Account/ActCtlLogin.h"

// Both tell ActPageChecked whenever something has changed.
extern const FrClass ActCrEmailProc;
extern const FrClass ActCrAddressProc;

FR_MESSAGE(6, ActPageChecked, bool isValid;);

FR_MESSAGE(64, ActCrEmailGetMsg, ActLoginCredentials* credentials;);     // account and password
FR_MESSAGE(64, ActCrAddressGetMsg, GcPersonalData address;);
FR_MESSAGE(65, ActCrAddressSetMsg, GcPersonalData address;);

// A landscape across the top of a page, in one of six colours. Pushed on pages.
extern const FrClass ActPageBandProc;

enum ActPageBandFlags : uint32_t
{
    ACT_BAND_OTHER = 0x1,     // picture
    ACT_BAND_SECOND = 0x4,
    ACT_BAND_THIRD = 0x8
};
