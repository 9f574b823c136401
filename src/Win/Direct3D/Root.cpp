#include "Win/Direct3D9.h"

#include "Base/Error/Check.h"

IDirect3D9* Direct3DCreate9(UINT)
{
    ED_NOT_IMPLEMENTED();
    return nullptr;
}
