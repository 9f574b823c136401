#include "Platform/Os/OsFile.h"

#include "Win/File.h"

namespace
{
SECURITY_DESCRIPTOR Describe(ACL* list)
{
    SECURITY_DESCRIPTOR descriptor;
    InitializeSecurityDescriptor(&descriptor, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&descriptor, TRUE, list, FALSE);
    return descriptor;
}

bool SetAccessList(const char16_t* path, ACL* list)
{
    SECURITY_DESCRIPTOR descriptor = Describe(list);
    return SetFileSecurityW(path, DACL_SECURITY_INFORMATION, &descriptor);
}
}

HANDLE OsFileCreatePrivate(const char16_t* path)
{
    SECURITY_DESCRIPTOR descriptor = Describe(WinAccessList(WinAccess::OWNER_ONLY));
    SECURITY_ATTRIBUTES security = {sizeof security, &descriptor, FALSE};
    const HANDLE file = CreateFileW(path, GENERIC_WRITE, 0, &security, CREATE_NEW, 0, nullptr);
    // Windows has added those whom the folder lets into new files. They can't have opened it yet: it is open here, and not shared.
    if (file != INVALID_HANDLE_VALUE)
        SetAccessList(path, WinAccessList(WinAccess::OWNER_ONLY));
    return file;
}

void OsFilePreparePrivate(const char16_t* path)
{
    if (const HANDLE file = OsFileCreatePrivate(path); file != INVALID_HANDLE_VALUE)
        CloseHandle(file);
}

void OsFileGrantEveryone(const char16_t* path)
{
    SetAccessList(path, nullptr);
}

bool OsFileAllowRunning(const char16_t* path)
{
    return SetAccessList(path, WinAccessList(WinAccess::PROGRAM));
}

bool OsFileHasOtherNames(const char16_t* path)
{
    const HANDLE file = CreateFileW(path, 0, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_EXISTING, 0, nullptr);
    FILE_STANDARD_INFO information = {};
    const bool isKnown = file != INVALID_HANDLE_VALUE &&
                         GetFileInformationByHandleEx(file, FileStandardInfo, &information, sizeof information);
    if (file != INVALID_HANDLE_VALUE)
        CloseHandle(file);
    return isKnown && information.NumberOfLinks > 1;
}
