// Not built yet.
#include "Ui/Screens/Character/UiChDelete.h"

constinit const FrClass UiChDeleteProc{};
