#include "Platform/Os/OsClipboard.h"

#include "Base/rtl/Str.h"
#include "Win/Clipboard.h"
#include "Win/Window.h"

#include <cstring>

namespace
{
// Others have it open for moments, such as a history of what was copied.
bool Open()
{
    constexpr int TRIES = 10;
    constexpr DWORD PAUSE_MS = 5;
    for (int i = 0; i < TRIES; ++i)
    {
        if (OpenClipboard(GetActiveWindow()))     // without an owner it may take nothing
            return true;
        Sleep(PAUSE_MS);
    }
    return false;
}
}

size_t OsClipboardGetText(size_t most, Array<char16_t>* text)
{
    if (!ED_CHECK(most > 0 && text && text->IsEmpty()))
        return 0;
    if (IsClipboardFormatAvailable(CF_UNICODETEXT) && Open())
    {
        const HGLOBAL block = GetClipboardData(CF_UNICODETEXT);
        if (const auto* found = static_cast<const char16_t*>(GlobalLock(block)))
        {
            text->Append(std::span(found, std::min(StrLenW(found), most - 1)));
            GlobalUnlock(block);
        }
        CloseClipboard();
    }
    text->Add(u'\0');
    return text->Count();
}

bool OsClipboardSetText(const char16_t* text)
{
    if (!ED_CHECK(text) || !Open())
        return false;
    EmptyClipboard();
    const size_t size = StrSizeW(text);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, size);
    bool isTaken = false;
    if (void* bytes = GlobalLock(block))
    {
        std::memcpy(bytes, text, size);
        GlobalUnlock(block);
        isTaken = SetClipboardData(CF_UNICODETEXT, block);
        if (!isTaken)
            GlobalFree(block);
    }
    CloseClipboard();
    return isTaken;
}
