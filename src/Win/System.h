// What the Windows interfaces tell about the system: version, machine, languages, code pages, messages.
#pragma once

#include "Win/Types.h"

#include <cstddef>

// ------------------------------------------------------------------------------------------------ version, machine

struct OSVERSIONINFOW
{
    DWORD dwOSVersionInfoSize;
    DWORD dwMajorVersion;
    DWORD dwMinorVersion;
    DWORD dwBuildNumber;
    DWORD dwPlatformId;     // 2: the NT family
    WCHAR szCSDVersion[128];
};

BOOL GetVersionExW(OSVERSIONINFOW* version);
DWORD GetVersion();     // low byte major, next byte minor, high word the build; the top bit is clear

// What the two above answer from now on: 6.1 until a test sets another.
void WinSetVersion(DWORD major, DWORD minor, DWORD build);

struct SYSTEM_INFO
{
    WORD wProcessorArchitecture;     // 9: x86 with 64 bits
    DWORD dwPageSize;
    void* lpMinimumApplicationAddress;
    void* lpMaximumApplicationAddress;
    DWORD dwNumberOfProcessors;
    DWORD dwAllocationGranularity;
};
void GetSystemInfo(SYSTEM_INFO* information);

BOOL GetComputerNameW(WCHAR* buffer, DWORD* size);     // size: characters of the buffer, then of the name

// Replaces %NAME% by the variable's value; unknown names stay. The length with the terminator; 0 on failure.
DWORD ExpandEnvironmentStringsW(const WCHAR* text, WCHAR* buffer, DWORD size);

// Variables of this process, which the programs have that it starts. The length of the value, or the room that it needs when
// that is too little; 0 for none.
DWORD GetEnvironmentVariableW(const WCHAR* name, WCHAR* buffer, DWORD size);
BOOL SetEnvironmentVariableW(const WCHAR* name, const WCHAR* value);     // null takes it away

// ------------------------------------------------------------------------------------------------ languages, text

using LANGID = WORD;     // low ten bits the language, the others its region
constexpr WORD PRIMARYLANGID(LANGID id)
{
    return id & 0x3FF;
}
constexpr WORD SUBLANGID(LANGID id)
{
    return static_cast<WORD>(id >> 10);
}

// From the user's locale (LC_ALL, LC_MESSAGES, LANG); US English when that names none that is known.
LANGID GetUserDefaultLangID();

constexpr UINT CP_ACP = 0;     // the code page of GetACP
constexpr UINT CP_UTF8 = 65001;
UINT GetACP();     // follows from the system's language; 1252 for western ones

// Convert text whose length is given, or up to and with its terminator when the length is -1. They answer the
// units written, or needed when the size is 0; 0 when they fail, with ERROR_INSUFFICIENT_BUFFER when the result is
// too long. What the code page lacks becomes '?', what it doesn't define becomes U+FFFD.
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, WCHAR* buffer, int size);
int WideCharToMultiByte(UINT codePage, DWORD flags, const WCHAR* text, int length, char* buffer, int size,
                        const char* defaultChar, BOOL* usedDefaultChar);

// The system's text for an error number, ending with a line break. The length; 0 when it has none.
constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x200;
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000;
DWORD FormatMessageA(DWORD flags, const void* source, DWORD message, DWORD language, char* buffer, DWORD size,
                     void* arguments);
