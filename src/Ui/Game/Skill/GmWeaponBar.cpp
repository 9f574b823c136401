// Not built yet.
#include "Ui/Game/Skill/GmWeaponBar.h"

constinit const FrClass GmWeaponBarProc{};
