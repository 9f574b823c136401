// Conversions between UTF-16 and the 8-bit text of a code page.
//
// A size counts the destination's units with the terminator, and the result is always terminated when the size is
// not 0. All answer the length of the result; text that doesn't fit is cut to size - 1 units.
#pragma once

#include "Base/rtl/Types.h"

// To and from the system's own code page.
size_t OsStrToAnsi(char* dest, const char16_t* source, size_t size);
size_t OsStrToWide(char16_t* dest, const char* source, size_t size);

// To and from what plain windows show, in which no letter is lost that the code page lacks.
size_t OsStrToShown(char* dest, const char16_t* source, size_t size);
size_t OsStrFromShown(char16_t* dest, const char* source, size_t size);

size_t OsStrWideToMulti(char* dest, const char16_t* source, size_t size, uint32_t codePage);
size_t OsStrMultiToWide(char16_t* dest, const char* source, size_t size, uint32_t codePage);
