// Not built yet.
#include "Ui/Windows/Quest/QuestLog.h"

constinit const FrClass QuestLogProc{};
