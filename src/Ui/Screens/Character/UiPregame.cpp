// Not built yet.
#include "Ui/Screens/Character/UiPregame.h"

constinit const FrClass UiPregameProc{};
