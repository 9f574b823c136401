#include "Platform/Os/OsFile.h"

#include "Win/File.h"

namespace
{
bool SetAccessList(const char16_t* path, const ACL* list)
{
    SECURITY_DESCRIPTOR descriptor;
    InitializeSecurityDescriptor(&descriptor, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&descriptor, TRUE, list, FALSE);
    return SetFileSecurityW(path, DACL_SECURITY_INFORMATION, &descriptor);
}
}

void OsFileGrantEveryone(const char16_t* path)
{
    SetAccessList(path, nullptr);
}

bool OsFileAllowRunning(const char16_t* path)
{
    return SetAccessList(path, &ACL_PROGRAM);
}
