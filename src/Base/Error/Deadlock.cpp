#include "Base/Error/Deadlock.h"

void EdCheckDeadlock(const ExeThreadList&)
{
}
