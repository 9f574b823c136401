// Not built yet.
#include "Ui/Game/Skill/GmSkPlace.h"

constinit const FrClass GmSkPlaceProc{};
