// Not built yet.
#include "Ui/Windows/Chat/GmEditField.h"

constinit const FrClass GmEditFieldProc{};
constinit const FrClass GmPlusButtonProc{};
