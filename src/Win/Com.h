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

// As people write them:  GuidOf("00000000-0000-0000-C000-000000000046")
consteval GUID GuidOf(const char (&text)[37])
{
    const auto number = [&text](int place, int digits)
    {
        uint64_t value = 0;
        for (; digits; ++place)
        {
            const char digit = text[place];
            if (digit == '-')
                continue;
            value = value << 4 | static_cast<uint64_t>(digit <= '9' ? digit - '0' : digit - 'A' + 10);
            --digits;
        }
        return value;
    };
    GUID guid = {static_cast<uint32_t>(number(0, 8)),
                 static_cast<uint16_t>(number(9, 4)),
                 static_cast<uint16_t>(number(14, 4)),
                 {}};
    const uint64_t rest = number(19, 16);
    for (int i = 0; i < 8; ++i)
        guid.Data4[i] = static_cast<uint8_t>(rest >> (56 - 8 * i));
    return guid;
}

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);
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
