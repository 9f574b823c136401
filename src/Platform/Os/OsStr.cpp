#include "Platform/Os/OsStr.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"
#include "Win/System.h"

#include <algorithm>
#include <string>

namespace
{
// The system's conversions count in int; no text that the client converts comes near that.
int CallSize(size_t size)
{
    return static_cast<int>(std::min<size_t>(size, INT32_MAX));
}

template <typename Char>
bool IsValid(const Char* dest, size_t size)
{
    return ED_CHECK(size != SIZE_MAX) && ED_CHECK(dest || size == 0) && size != 0;
}
}

size_t OsStrToAnsi(char* dest, const char16_t* source, size_t size)
{
    return OsStrWideToMulti(dest, source, size, CP_ACP);
}

size_t OsStrToWide(char16_t* dest, const char* source, size_t size)
{
    return OsStrMultiToWide(dest, source, size, CP_ACP);
}

size_t OsStrToShown(char* dest, const char16_t* source, size_t size)
{
    return OsStrWideToMulti(dest, source, size, CP_UTF8);
}

size_t OsStrFromShown(char16_t* dest, const char* source, size_t size)
{
    return OsStrMultiToWide(dest, source, size, CP_UTF8);
}

size_t OsStrWideToMulti(char* dest, const char16_t* source, size_t size, uint32_t codePage)
{
    if (!IsValid(dest, size))
        return 0;
    const int written = WideCharToMultiByte(codePage, 0, source, -1, dest, CallSize(size), nullptr, nullptr);
    if (written > 0)
        return static_cast<size_t>(written) - 1;

    // Too long. One by one, so that the cut never leaves half a character of several bytes.
    size_t length = 0;
    for (const char16_t* at = source; *at;)
    {
        const int units = *at >= 0xD800 && *at < 0xDC00 && at[1] ? 2 : 1;
        char bytes[8];
        const int count = WideCharToMultiByte(codePage, 0, at, units, bytes, sizeof(bytes), nullptr, nullptr);
        if (count <= 0 || length + static_cast<size_t>(count) >= size)
            break;
        std::copy_n(bytes, count, dest + length);
        length += static_cast<size_t>(count);
        at += units;
    }
    dest[length] = 0;
    return length;
}

size_t OsStrMultiToWide(char16_t* dest, const char* source, size_t size, uint32_t codePage)
{
    if (!IsValid(dest, size))
        return 0;
    const int written = MultiByteToWideChar(codePage, 0, source, -1, dest, CallSize(size));
    if (written > 0)
        return static_cast<size_t>(written) - 1;

    const int needed = MultiByteToWideChar(codePage, 0, source, -1, nullptr, 0);
    std::u16string whole(static_cast<size_t>(std::max(needed, 1)), u'\0');
    MultiByteToWideChar(codePage, 0, source, -1, whole.data(), needed);
    return StrCopyCountW(dest, whole.c_str(), size);
}
