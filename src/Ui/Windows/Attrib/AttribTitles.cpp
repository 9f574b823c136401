// Not built yet.
#include "Ui/Windows/Attrib/Attributes.h"

constinit const FrClass AttribTitlesPageProc{};
