// Not built yet.
#include "Ui/Controls/Ctl3dModel.h"

constinit const FrClass Ctl3dModelProc{};
constinit const FrClass CtlDragModelProc{};
