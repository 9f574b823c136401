// Objects that the system offers by their class id. This system has few of them (Shell.h); every other creation is
// refused, and callers go on without.
#pragma once

#include "Win/Types.h"

struct GUID
{
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];

    bool operator==(const GUID&) const = default;
};
static_assert(sizeof(GUID) == 16);

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
constexpr HRESULT REGDB_E_CLASSNOTREG = static_cast<HRESULT>(0x80040154);
constexpr DWORD CLSCTX_INPROC_SERVER = 1;

HRESULT CoInitialize(void* reserved);
void CoUninitialize();
HRESULT CoCreateInstance(const GUID& classId, void* outer, DWORD context, const GUID& interfaceId, void** object);
HRESULT CoCreateGuid(GUID* guid);     // a new one

// Adds a class to those that the system has, or replaces it; null takes it away. The procedure answers a new object with
// one reference, as the interface that its callers ask for.
using WinCreateObject = void* (*)();
void WinProvideClass(const GUID& classId, WinCreateObject create);
