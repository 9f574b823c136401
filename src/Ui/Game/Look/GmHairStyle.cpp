// Not built yet.
#include "Ui/Game/Look/GmHairStyle.h"

constinit const FrClass GmHairStyleProc{};
