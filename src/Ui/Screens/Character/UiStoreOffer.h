// One thing of the store that the account doesn't have yet.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass UiStoreOfferProc;     // tells CtlClicked

FR_MESSAGE(64, UiStoreOfferFlagsMsg, uint32_t flags;);     // as the server answers GcRequestCharacterSelectQuery
