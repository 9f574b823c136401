// Not built yet.
#include "Ui/Screens/Account/ActConciseOffer.h"

constinit const FrClass ActConciseOfferProc{};
