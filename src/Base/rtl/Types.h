// The types that every layer shares.
//
// Wide text is char16_t everywhere; wchar_t has another size on some systems and is not used.
#pragma once

#include <cstddef>
#include <cstdint>

// Milliseconds of a 32-bit clock that wraps: compare two of them only through TimeDiff.
using TimeMs = uint32_t;

// How much later a is than b; negative when it is earlier. Right while they lie less than 24 days apart.
constexpr int32_t TimeDiff(TimeMs a, TimeMs b)
{
    return static_cast<int32_t>(a - b);
}

// Four characters as they stand in a file, read as a little-endian word.
constexpr uint32_t FourCc(const char (&text)[5])
{
    return static_cast<uint32_t>(static_cast<uint8_t>(text[0])) |
           static_cast<uint32_t>(static_cast<uint8_t>(text[1])) << 8 |
           static_cast<uint32_t>(static_cast<uint8_t>(text[2])) << 16 |
           static_cast<uint32_t>(static_cast<uint8_t>(text[3])) << 24;
}
