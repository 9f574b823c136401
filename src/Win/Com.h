// Objects that the system offers by their class id. This system has none: creating one is refused, and callers go on
// without.
#pragma once

#include "Win/ComObject.h"

// A text that crosses from one side to the other; who takes it frees it.
using BSTR = WCHAR*;
BSTR SysAllocString(const WCHAR* text);
void SysFreeString(BSTR text);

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
