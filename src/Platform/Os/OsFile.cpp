#include "Platform/Os/OsFile.h"

#include "Win/File.h"

void OsFileGrantEveryone(const char16_t* path)
{
    SECURITY_DESCRIPTOR everyone;
    InitializeSecurityDescriptor(&everyone, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&everyone, TRUE, nullptr, FALSE);
    SetFileSecurityW(path, DACL_SECURITY_INFORMATION, &everyone);
}
