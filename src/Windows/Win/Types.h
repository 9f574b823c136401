// The plain types of the system without its headers: who needs no more includes only this.
#pragma once

#include <cstdint>

using BYTE = unsigned char;
using WORD = unsigned short;
using DWORD = uint32_t;
using UINT = uint32_t;
using INT = int32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using BOOL = int32_t;
using LONGLONG = long long;
using ULONGLONG = unsigned long long;
using HRESULT = int32_t;
using WCHAR = char16_t;

// These carry pointers.
using WPARAM = unsigned long long;
using LPARAM = long long;
using LRESULT = long long;
using DWORD_PTR = unsigned long long;

using HANDLE = void*;
using HWND = struct HWND__*;

using POINT = struct tagPOINT;
using SIZE = struct tagSIZE;
using RECT = struct tagRECT;

#define TRUE 1
#define FALSE 0
