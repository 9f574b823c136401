// The system calls that take or give text, in UTF-16.
//
// Each has the arguments, the result and the last error of the call that it is named after. The client makes these
// calls only through here, so that a system without wide calls would need changes in one place.
#pragma once

#include "Win/File.h"
#include "Win/Window.h"

inline DWORD OsAnsiGetModuleFileName(HMODULE module, char16_t* buffer, DWORD size)
{
    return GetModuleFileNameW(module, buffer, size);
}
inline DWORD OsAnsiGetFullPathName(const char16_t* name, DWORD size, char16_t* buffer, char16_t** filePart)
{
    return GetFullPathNameW(name, size, buffer, filePart);
}
inline DWORD OsAnsiGetTempPath(DWORD size, char16_t* buffer)
{
    return GetTempPathW(size, buffer);
}
inline DWORD OsAnsiGetCurrentDirectory(DWORD size, char16_t* buffer)
{
    return GetCurrentDirectoryW(size, buffer);
}
inline BOOL OsAnsiSetCurrentDirectory(const char16_t* path)
{
    return SetCurrentDirectoryW(path);
}

inline HANDLE OsAnsiFindFirstFile(const char16_t* pattern, WIN32_FIND_DATAW* data)
{
    return FindFirstFileW(pattern, data);
}
inline BOOL OsAnsiFindNextFile(HANDLE search, WIN32_FIND_DATAW* data)
{
    return FindNextFileW(search, data);
}
inline BOOL OsAnsiCreateDirectory(const char16_t* path, SECURITY_ATTRIBUTES* security)
{
    return CreateDirectoryW(path, security);
}
inline BOOL OsAnsiRemoveDirectory(const char16_t* path)
{
    return RemoveDirectoryW(path);
}
inline DWORD OsAnsiGetFileAttributes(const char16_t* path)
{
    return GetFileAttributesW(path);
}
inline BOOL OsAnsiSetFileAttributes(const char16_t* path, DWORD attributes)
{
    return SetFileAttributesW(path, attributes);
}
inline HANDLE OsAnsiCreateFile(const char16_t* path, DWORD access, DWORD share, SECURITY_ATTRIBUTES* security,
                               DWORD disposition, DWORD flagsAndAttributes, HANDLE templateFile)
{
    return CreateFileW(path, access, share, security, disposition, flagsAndAttributes, templateFile);
}
inline BOOL OsAnsiDeleteFile(const char16_t* path)
{
    return DeleteFileW(path);
}
inline BOOL OsAnsiMoveFile(const char16_t* from, const char16_t* to)
{
    return MoveFileW(from, to);
}

int OsAnsiGetWindowText(HWND window, char16_t* buffer, int size);
inline BOOL OsAnsiSetWindowText(HWND window, const char16_t* text)
{
    return SetWindowTextW(window, text);
}

// The user's documents folder, made when it is missing; the buffer holds at least 260 characters. The length; 0 and
// an empty text when the system has none.
size_t OsAnsiGetPersonalFolder(size_t size, char16_t* buffer);

// The system's text for an error, on one line. The length; 0 and an empty text when it has none.
size_t OsAnsiFormatSystemMessage(uint32_t messageId, size_t size, char16_t* buffer);
