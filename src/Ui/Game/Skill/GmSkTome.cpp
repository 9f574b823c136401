// Not built yet.
#include "Ui/Game/Skill/GmSkTome.h"

constinit const FrClass GmSkTomeProc{};
