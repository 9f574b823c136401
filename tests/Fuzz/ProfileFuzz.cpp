#include "Fuzz/Fuzz.h"

#include "Base/rtl/Profile.h"

#include <string>

// The bytes are a profile's text. Every value is asked for as text and as a number.
void FuzzOne(std::span<const uint8_t> input)
{
    std::u16string text = u"\uFEFF";
    for (const uint8_t byte : input)
        text += static_cast<char16_t>(byte);
    const HProfile profile = ProfileCreate();
    ProfileParse(profile, text);

    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* section = ProfileSectionEnumNext(sections))
    {
        const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, section);
        while (const char16_t* key = ProfileKeyEnumNext(keys))
        {
            ProfileGetInt(profile, section, key, 0);
            ProfileGetUnsigned(profile, section, key, 0, 1);
            ProfileGetFloat(profile, section, key, 0);
        }
        HandleClose(keys);
    }
    HandleClose(sections);
    HandleClose(profile);
}
