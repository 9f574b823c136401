// Where the texts lie in the data archive: 99 string files for each language, with 1024 texts each.
#pragma once

#include "Base/rtl/Ids.h"

constexpr uint32_t STRING_FILES = 99;     // of one language
constexpr uint32_t STRINGS_PER_FILE = 1024;

// The string file of a language that holds the texts from index x 1024 on.
constexpr FileId TextFileId(uint32_t language, uint32_t index)
{
    constexpr uint32_t FIRST = 400000;
    return FileId{FIRST + 100 * language + index};
}
