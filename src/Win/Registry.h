// The registry: named values in a tree of keys, kept in one readable file for each root.
//
// Each call reads and writes the file as it stands, under a lock, so several programs share it. The machine-wide root
// can't be written unless KY_MACHINE_REGISTRY allows it, as for a user without rights to the machine.
#pragma once

#include "Win/Types.h"

using HKEY = struct WinKey*;
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(uintptr_t{0x80000001});
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(uintptr_t{0x80000002});

constexpr DWORD KEY_READ = 0x20019;
constexpr DWORD KEY_ALL_ACCESS = 0xF003F;
constexpr DWORD REG_SZ = 1;
constexpr DWORD REG_DWORD = 4;

// Each answers 0 or the system's error. Paths separate keys by backslashes; names are found whatever their case.
LONG RegCreateKeyExW(HKEY key, const WCHAR* path, DWORD reserved, WCHAR* keyClass, DWORD options, DWORD access,
                     void* security, HKEY* created, DWORD* disposition);
LONG RegOpenKeyExW(HKEY key, const WCHAR* path, DWORD options, DWORD access, HKEY* opened);
LONG RegCloseKey(HKEY key);
LONG RegDeleteKeyW(HKEY key, const WCHAR* path);     // refused while it has sub-keys

// A size in bytes; data that doesn't fit is an error (234) and tells the size needed.
LONG RegQueryValueExW(HKEY key, const WCHAR* name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LONG RegSetValueExW(HKEY key, const WCHAR* name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LONG RegDeleteValueW(HKEY key, const WCHAR* name);
