// Not built yet.
#include "Ui/Game/Skill/GmSkBar.h"

constinit const FrClass GmSkBarProc{};
