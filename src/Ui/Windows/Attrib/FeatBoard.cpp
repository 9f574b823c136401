// Not built yet.
#include "Ui/Windows/Attrib/FeatBoard.h"

constinit const FrClass FeatBoardProc{};
