// Not built yet.
#include "Platform/Install/InFolder.h"

#include "Platform/Install/InInstall.h"

void InGetDefaultFolder(uint32_t size, char16_t* path)
{
    InGetInstallPath(size, path);
}

bool InBrowseFolder(uint32_t, char16_t*)
{
    return false;
}

bool InCheckFolder(HWND, uint32_t, char16_t*)
{
    return true;
}
