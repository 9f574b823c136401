// Not built yet.
#include "Ui/Game/Skill/GmDeckBuilder.h"

constinit const FrClass GmDeckBuilderProc{};
