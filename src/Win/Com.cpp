#include "Win/Com.h"

#include <cstdio>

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

int StringFromGUID2(const GUID& guid, WCHAR* text, int size)
{
    char narrow[40];
    const int length = snprintf(narrow, sizeof(narrow), "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}",
                                guid.Data1, guid.Data2, guid.Data3, guid.Data4[0], guid.Data4[1], guid.Data4[2],
                                guid.Data4[3], guid.Data4[4], guid.Data4[5], guid.Data4[6], guid.Data4[7]);
    if (length + 1 > size)
        return 0;
    for (int i = 0; i <= length; ++i)
        text[i] = static_cast<WCHAR>(narrow[i]);
    return length + 1;
}
