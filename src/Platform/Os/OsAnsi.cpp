#include "Platform/Os/OsAnsi.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Win/Shell.h"
#include "Win/System.h"

int OsAnsiGetWindowText(HWND window, char16_t* buffer, int size)
{
    if (!ED_CHECK(size > 0))
        return 0;
    return GetWindowTextW(window, buffer, size);
}

size_t OsAnsiGetPersonalFolder(size_t size, char16_t* buffer)
{
    if (!ED_CHECK(size >= MAX_PATH))
        return 0;
    if (!SHGetSpecialFolderPathW(HWND{}, buffer, CSIDL_PERSONAL, TRUE))
        buffer[0] = 0;
    return StrLenW(buffer);
}

size_t OsAnsiFormatSystemMessage(uint32_t messageId, size_t size, char16_t* buffer)
{
    if (!ED_CHECK(size > 0))
        return 0;
    char text[1024];
    const DWORD flags = FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS;
    const DWORD length = FormatMessageA(flags, nullptr, messageId, 0, text, sizeof(text), nullptr);
    text[length < sizeof(text) ? length : 0] = 0;
    for (char* at = text; *at; ++at)
        if (*at == '\r' || *at == '\n')
            *at = ' ';
    return OsStrToWide(buffer, text, size);
}
