// Not built yet.
#include "Ui/Shell/DnStat.h"

constinit const FrClass DnStatProc{};

void DnStatEnable(bool)
{
}
