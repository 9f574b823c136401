// Where the texts lie in the archive, for the text service.
#pragma once

#include "Base/rtl/Types.h"

#include <span>

// The archive names of a language's string files, in the order of their texts. All are null for a language without.
std::span<const char16_t* const> ConstTextGetLanguageFiles(uint32_t language);

// One bit for each text, the first one lowest, set for those that are stored enciphered. Only servers, which send the
// key along, may name such a text; one that the client itself encodes doesn't show.
const uint32_t* ConstTextGetEncryptedMask();
