// Not built yet.
#include "Ui/Game/Skill/GmSkWarmup.h"

constinit const FrClass GmSkWarmupProc{};
