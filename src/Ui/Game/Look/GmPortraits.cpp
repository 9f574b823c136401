// Not built yet.
#include "Ui/Game/Look/GmPortraits.h"

constinit const FrClass GmPortraitsProc{};
