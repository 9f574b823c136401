// What the sources of the string module share.
#pragma once

#include <cstdarg>
#include <cstddef>

// Writes as much of the formatted text as the room takes, without a terminator, and answers the whole length.
template <typename Char>
size_t StrFormatInto(Char* buffer, size_t room, const Char* format, va_list args);

template <typename Char>
constexpr size_t StrUnits(const Char* text)
{
    size_t length = 0;
    while (text[length])
        ++length;
    return length;
}
