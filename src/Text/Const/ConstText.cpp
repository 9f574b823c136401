#include "Text/Const/ConstText.h"

#include "Platform/Main/MainCli.h"
#include "Text/Const/ConstTable.h"
#include "Text/LangApi.h"
#include "Text/TextFiles.h"

namespace
{
struct EncryptedTexts
{
    std::span<const TextId> texts;
};
#include "Tables/EncryptedTexts.inc"

constexpr auto TEXTS = IdNumber(TEXT_NONE);

constexpr auto ENCRYPTED_MASK = []
{
    std::array<uint32_t, (TEXTS + 31) / 32> words{};
    for (const TextId text : ENCRYPTED_TEXTS[0].texts)
        words[IdNumber(text) / 32] |= 1u << IdNumber(text) % 32;
    return words;
}();

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.setEncryptedTexts = [] { TextSetEncryptedMask(TEXTS, ConstTextGetEncryptedMask()); };
    return true;
}();

constexpr bool HasTexts(uint32_t language)
{
    return language <= LANGUAGE_RUSSIAN || language == LANGUAGE_EXTRA;
}

// An archive name is the file's id in two characters.
constexpr uint32_t NAME_BASE = 65280;
constexpr uint32_t NAME_FIRST = 256;
struct ArchiveName
{
    char16_t text[3];
};

constexpr auto NAMES = []
{
    std::array<std::array<ArchiveName, STRING_FILES>, LANGUAGE_IDS> names{};
    for (uint32_t language = 0; language < LANGUAGE_IDS; ++language)
        for (uint32_t i = 0; i < STRING_FILES; ++i)
        {
            const uint32_t number = IdNumber(TextFileId(language, i)) - 1;
            names[language][i] = {{static_cast<char16_t>(number % NAME_BASE + NAME_FIRST),
                                   static_cast<char16_t>(number / NAME_BASE + NAME_FIRST)}};
        }
    return names;
}();

constexpr auto FILES = []
{
    std::array<std::array<const char16_t*, STRING_FILES>, LANGUAGE_IDS> files{};
    for (uint32_t language = 0; language < LANGUAGE_IDS; ++language)
        for (uint32_t i = 0; i < STRING_FILES; ++i)
            files[language][i] = HasTexts(language) ? NAMES[language][i].text : nullptr;
    return files;
}();
}

std::span<const char16_t* const> ConstTextGetLanguageFiles(uint32_t language)
{
    return FILES[ConstHasRow(language, LANGUAGE_IDS) ? language : uint32_t(LANGUAGE_ENGLISH)];
}

const uint32_t* ConstTextGetEncryptedMask()
{
    return ENCRYPTED_MASK.data();
}
