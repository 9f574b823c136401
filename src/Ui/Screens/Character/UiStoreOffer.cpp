// Not built yet.
#include "Ui/Screens/Character/UiStoreOffer.h"

constinit const FrClass UiStoreOfferProc{};
