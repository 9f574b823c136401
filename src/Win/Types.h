// The plain types of the Windows interfaces, with their sizes there: a DWORD has 32 bits on every system.
#pragma once

#include <cstdint>

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using INT = int32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using BOOL = int32_t;
using LONGLONG = int64_t;
using ULONGLONG = uint64_t;
using HRESULT = int32_t;
using WCHAR = char16_t;

// These carry pointers.
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using DWORD_PTR = uintptr_t;

constexpr BOOL TRUE = 1;
constexpr BOOL FALSE = 0;

// A kernel object: event, thread, mutex, file, process.
using HANDLE = void*;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(static_cast<intptr_t>(-1));

// Windows are known by numbers of 32 bits: nothing stands at the address.
using HWND = struct HWND__*;

// The program, or a library that it has loaded (Win/Library.h).
using HMODULE = const struct WinLibrary*;
using HINSTANCE = HMODULE;

union LARGE_INTEGER
{
    LONGLONG QuadPart;
};
union ULARGE_INTEGER
{
    ULONGLONG QuadPart;
};

struct POINT
{
    LONG x;
    LONG y;
};

struct SIZE
{
    LONG cx;
    LONG cy;
};

struct RECT
{
    LONG left;
    LONG top;
    LONG right;
    LONG bottom;
};
