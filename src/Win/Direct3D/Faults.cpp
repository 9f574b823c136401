#include "Base/Error/Check.h"
#include "Win/Direct3DFaults.h"

void GfxFailNext(GfxCall, HRESULT, int, int)
{
    ED_NOT_IMPLEMENTED();
}

void GfxFailNothing()
{
    ED_NOT_IMPLEMENTED();
}
