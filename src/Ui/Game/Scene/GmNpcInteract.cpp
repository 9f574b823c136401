// Not built yet.
#include "Ui/Game/Scene/GmNpcInteract.h"

constinit const FrClass GmNpcInteractProc{};
