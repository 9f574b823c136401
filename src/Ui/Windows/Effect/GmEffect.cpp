// Not built yet.
#include "Ui/Windows/Effect/GmEffect.h"

constinit const FrClass GmEffectProc{};
