// Not built yet.
#include "Ui/Windows/Menu/DlgDev.h"

constinit const FrClass DlgDevTextProc{};
constinit const FrClass DlgDevSoundProc{};
