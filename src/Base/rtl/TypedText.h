// What somebody typed, such as a name, within texts that controls read for tags.
//
// Decoded texts hold another sign in place of each < that was typed. Fonts draw it as a <, and no control takes it for
// the beginning of a tag.
#pragma once

#include <algorithm>
#include <string>

constexpr char16_t TYPED_LESS = 0xFDD0;     // stands for no character anywhere

// The words as they were typed, for whoever needs them as such.
inline std::u16string TypedGetPlain(std::u16string_view decoded)
{
    std::u16string plain(decoded);
    std::ranges::replace(plain, TYPED_LESS, u'<');
    return plain;
}
