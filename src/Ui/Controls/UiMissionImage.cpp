// Not built yet.
#include "Ui/Controls/UiMissionImage.h"

constinit const FrClass UiMissionImageProc{};
