#include "Platform/Install/InUninstall.h"

#include "Base/Error/Check.h"

void InUninstall()
{
    ED_NOT_IMPLEMENTED();
}
