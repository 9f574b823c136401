// Files, folders and disks of the Windows interfaces.
//
// Paths have the Windows form: "C:\a\b" is a/b below the root folder, which is "/" unless WinSetRoot or the
// environment variable KY_ROOT moved it, and "Z:\a\b" is always /a/b of the machine. A name that doesn't exist as
// written is looked up without regard to the case of ASCII letters.
#pragma once

#include "Win/Kernel.h"
#include "Win/Words.h"

#include <string>

constexpr DWORD MAX_PATH = 260;

// ------------------------------------------------------------------------------------------------ files

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD GENERIC_WRITE = 0x40000000;

// What others may do with the file while it is open. An open that wants more than an earlier one shares, or shares
// less than an earlier one uses, fails with ERROR_SHARING_VIOLATION; this holds between processes too.
constexpr DWORD FILE_SHARE_READ = 1;
constexpr DWORD FILE_SHARE_WRITE = 2;
constexpr DWORD FILE_SHARE_DELETE = 4;

constexpr DWORD CREATE_NEW = 1;
constexpr DWORD CREATE_ALWAYS = 2;     // of an existing file: succeeds with the last error ERROR_ALREADY_EXISTS
constexpr DWORD OPEN_EXISTING = 3;
constexpr DWORD OPEN_ALWAYS = 4;     // of an existing file: the same error
constexpr DWORD TRUNCATE_EXISTING = 5;

constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x01;
constexpr DWORD FILE_ATTRIBUTE_HIDDEN = 0x02;
constexpr DWORD FILE_ATTRIBUTE_SYSTEM = 0x04;
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

constexpr DWORD FILE_FLAG_DELETE_ON_CLOSE = 0x04000000;
constexpr DWORD FILE_FLAG_SEQUENTIAL_SCAN = 0x08000000;
constexpr DWORD FILE_FLAG_RANDOM_ACCESS = 0x10000000;

// INVALID_HANDLE_VALUE on failure. Close it with CloseHandle.
HANDLE CreateFileW(const WCHAR* path, DWORD access, DWORD share, SECURITY_ATTRIBUTES* security, DWORD disposition,
                   DWORD flagsAndAttributes, HANDLE templateFile);

// A place in the file for one read or write, which then leaves the file's own position alone.
struct OVERLAPPED
{
    uintptr_t Internal;
    uintptr_t InternalHigh;
    DWORD Offset;
    DWORD OffsetHigh;
    HANDLE hEvent;
};

// A read that meets the end of the file succeeds with fewer bytes. One from a pipe waits until something is there; when
// nobody can write any more it fails with ERROR_BROKEN_PIPE.
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, OVERLAPPED* place);
BOOL WriteFile(HANDLE file, const void* buffer, DWORD size, DWORD* written, OVERLAPPED* place);

// Programs get only what they inherit. Ends of pipes can be inherited if their attributes say so, until they are told not to.
BOOL CreatePipe(HANDLE* readEnd, HANDLE* writeEnd, SECURITY_ATTRIBUTES* security, DWORD size);
constexpr DWORD HANDLE_FLAG_INHERIT = 1;
BOOL SetHandleInformation(HANDLE pipe, DWORD mask, DWORD flags);

constexpr DWORD FILE_BEGIN = 0;
constexpr DWORD FILE_CURRENT = 1;
constexpr DWORD FILE_END = 2;
constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF;
constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF;

// The new position's low word. All ones may be an answer too: it failed only when the last error isn't 0.
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD from);
BOOL SetFilePointerEx(HANDLE file, LARGE_INTEGER distance, LARGE_INTEGER* position, DWORD from);
BOOL SetEndOfFile(HANDLE file);
BOOL FlushFileBuffers(HANDLE file);
DWORD GetFileSize(HANDLE file, DWORD* sizeHigh);     // all ones: as for SetFilePointer
BOOL GetFileSizeEx(HANDLE file, LARGE_INTEGER* size);

struct FILE_STANDARD_INFO
{
    LARGE_INTEGER AllocationSize;
    LARGE_INTEGER EndOfFile;
    DWORD NumberOfLinks;
    BYTE DeletePending;
    BYTE Directory;
};
enum FILE_INFO_BY_HANDLE_CLASS
{
    FileStandardInfo = 1
};
BOOL GetFileInformationByHandleEx(HANDLE file, FILE_INFO_BY_HANDLE_CLASS what, void* information, DWORD size);
BOOL GetFileTime(HANDLE file, FILETIME* created, FILETIME* accessed, FILETIME* written);
BOOL SetFileTime(HANDLE file, const FILETIME* created, const FILETIME* accessed, const FILETIME* written);

constexpr DWORD FILE_TYPE_UNKNOWN = 0;
constexpr DWORD FILE_TYPE_DISK = 1;
constexpr DWORD FILE_TYPE_CHAR = 2;
constexpr DWORD FILE_TYPE_PIPE = 3;
DWORD GetFileType(HANDLE file);

// Both fail with ERROR_SHARING_VIOLATION while somebody has the file open without sharing deletion.
BOOL DeleteFileW(const WCHAR* path);
BOOL MoveFileW(const WCHAR* from, const WCHAR* to);     // never replaces a file

constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
BOOL MoveFileExW(const WCHAR* from, const WCHAR* to, DWORD flags);

DWORD GetFileAttributesW(const WCHAR* path);
BOOL SetFileAttributesW(const WCHAR* path, DWORD attributes);     // only the read-only attribute is kept

constexpr DWORD DACL_SECURITY_INFORMATION = 4;
BOOL SetFileSecurityW(const WCHAR* path, DWORD parts, void* descriptor);

// ------------------------------------------------------------------------------------------------ folders

BOOL CreateDirectoryW(const WCHAR* path, SECURITY_ATTRIBUTES* security);     // its parent must exist
BOOL RemoveDirectoryW(const WCHAR* path);                                    // must be empty

struct WIN32_FIND_DATAW
{
    DWORD dwFileAttributes;
    FILETIME ftCreationTime;
    FILETIME ftLastAccessTime;
    FILETIME ftLastWriteTime;
    DWORD nFileSizeHigh;
    DWORD nFileSizeLow;
    DWORD dwReserved0;
    DWORD dwReserved1;
    WCHAR cFileName[MAX_PATH];
    WCHAR cAlternateFileName[14];
};

// The entries of a folder whose names match the pattern's last part ('*' and '?'), "." and ".." among them.
// INVALID_HANDLE_VALUE with ERROR_FILE_NOT_FOUND when none does. Links to folders aren't marked as folders, so that
// searches that go down can't leave their tree.
HANDLE FindFirstFileW(const WCHAR* pattern, WIN32_FIND_DATAW* data);
BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* data);
BOOL FindClose(HANDLE search);

// These answer the length in characters; when the buffer is too small, the size that it needs, with the terminator.
DWORD GetCurrentDirectoryW(DWORD size, WCHAR* buffer);
DWORD GetTempPathW(DWORD size, WCHAR* buffer);     // ends with a backslash
DWORD GetFullPathNameW(const WCHAR* name, DWORD size, WCHAR* buffer, WCHAR** filePart);
BOOL SetCurrentDirectoryW(const WCHAR* path);

// The path of the running program (null: there are no other modules). Cut to the buffer when it is too small.
DWORD GetModuleFileNameW(HMODULE module, WCHAR* buffer, DWORD size);

// Bytes, free for this user, in all and free in all. The folder must exist.
constexpr UINT DRIVE_FIXED = 3;
constexpr UINT DRIVE_RAMDISK = 6;
DWORD GetLogicalDrives();     // one bit a letter, of which this system has C alone
UINT GetDriveTypeW(const WCHAR* root);
BOOL GetDiskFreeSpaceExW(const WCHAR* folder, ULARGE_INTEGER* available, ULARGE_INTEGER* total, ULARGE_INTEGER* free);

// ------------------------------------------------------------------------------------------------ the host's paths

// Moves the root that "C:\" names, for tests and for trial runs; the current folder becomes "C:\".
void WinSetRoot(const std::string& hostFolder);

std::u16string WinPathFromHost(const std::string& hostPath);     // the other way: WinPathToHost
std::u16string WinNamesFromHost(std::string_view names);         // a part of such a path, or one name

// UTF-8 and UTF-16 text, for names that go to the host and come from it. Wrong characters become U+FFFD.
std::string WinTextToHost(std::u16string_view text);
std::u16string WinTextFromHost(std::string_view text);
