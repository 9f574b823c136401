// Profiles: settings in named sections and keys, each key with a list of values. They are read from text files:
//
//     ; a comment
//     [Section]
//     Key = first, "second, with a comma", third
//
// Names make no difference between A-Z and a-z. One thread at a time uses a profile.
#pragma once

#include "Base/rtl/Handle.h"

#include <string_view>

using HProfile = HandleTo<class Profile>*;
using HProfSectionEnum = HandleTo<class ProfileSectionEnum>*;
using HProfKeyEnum = HandleTo<class ProfileKeyEnum>*;

// The caller closes every handle with HandleClose.
HProfile ProfileCreate();

// Adds a file's values to the profile, in place of those with the same section, key and index. It is read when the
// profile is next used. False when the file can't be opened.
bool ProfileLoad(HProfile profile, const char16_t* name);

// The same with the text of a file, which begins with U+FEFF. One with more entries than any settings have leaves the profile
// empty.
bool ProfileParse(HProfile profile, std::u16string_view text);

// False when the file could not be written. Everything can be saved but a double quote in a value.
bool ProfileSave(HProfile profile, const char16_t* name);

// The names in the order in which they came; null at the end.
HProfSectionEnum ProfileSectionEnumCreate(HProfile profile);
const char16_t* ProfileSectionEnumNext(HProfSectionEnum enumerator);
HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* section);
const char16_t* ProfileKeyEnumNext(HProfKeyEnum enumerator);

// The value at an index, from 0 on; the fallback when it is missing, empty or no number. A text holds until its value
// changes or the profile ends.
const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* fallback, uint32_t index = 0);
int32_t ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, int32_t fallback,
                      uint32_t index = 0);
uint32_t ProfileGetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, uint32_t fallback,
                            uint32_t index = 0);
float ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, float fallback,
                      uint32_t index = 0);

// Answers the stored copy.
const char16_t* ProfileSetString(HProfile profile, const char16_t* section, const char16_t* key, const char16_t* value,
                                 uint32_t index = 0);
void ProfileSetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, uint32_t value,
                        uint32_t index = 0);
