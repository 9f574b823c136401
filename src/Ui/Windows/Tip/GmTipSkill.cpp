// Not built yet.
#include "Ui/Windows/Tip/GmTipSkill.h"

constinit const FrClass GmTipSkillProc{};
