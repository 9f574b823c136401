#include "Win/Com.h"

#include <sys/random.h>

HRESULT CoInitialize(void*)
{
    return S_OK;
}

void CoUninitialize()
{
}

HRESULT CoCreateInstance(const GUID&, void*, DWORD, const GUID&, void** object)
{
    *object = nullptr;
    return REGDB_E_CLASSNOTREG;
}

HRESULT CoCreateGuid(GUID* guid)
{
    if (getrandom(guid, sizeof(*guid), 0) != sizeof(*guid))
        return E_FAIL;
    guid->Data3 = static_cast<uint16_t>((guid->Data3 & 0x0FFF) | 0x4000);     // made from random numbers
    guid->Data4[0] = static_cast<uint8_t>((guid->Data4[0] & 0x3F) | 0x80);
    return S_OK;
}
