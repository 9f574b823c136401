// Not built yet.
#include "Ui/Windows/Attrib/AttribList.h"

constinit const FrClass AttribListProc{};
