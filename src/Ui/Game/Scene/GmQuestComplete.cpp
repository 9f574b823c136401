// Not built yet.
#include "Ui/Game/Scene/GmQuestComplete.h"

constinit const FrClass GmQuestCompleteProc{};
