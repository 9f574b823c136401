#include "Platform/Os/OsClipboard.h"

#include "Base/rtl/Str.h"
#include "Win/Clipboard.h"

#include <cstring>

size_t OsClipboardGetText(size_t most, Array<char16_t>* text)
{
    if (!ED_CHECK(most > 0 && text && text->IsEmpty()))
        return 0;
    if (IsClipboardFormatAvailable(CF_UNICODETEXT) && OpenClipboard(0))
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
    if (!ED_CHECK(text) || !OpenClipboard(0))
        return false;
    EmptyClipboard();
    const size_t size = StrSizeW(text);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, size);
    if (void* bytes = GlobalLock(block))
    {
        std::memcpy(bytes, text, size);
        GlobalUnlock(block);
        if (!SetClipboardData(CF_UNICODETEXT, block))
            GlobalFree(block);
    }
    return CloseClipboard();
}
