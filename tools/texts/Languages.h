// The languages with the names that their files have in data/texts.
#pragma once

#include "Text/LangApi.h"

struct Language
{
    uint32_t id;
    const char* file;     // without one, all of it is English
};
inline constexpr Language LANGUAGES[] = {
    {LANGUAGE_ENGLISH, "en.txt"},
    {LANGUAGE_KOREAN, "ko.txt"},
    {LANGUAGE_FRENCH, "fr.txt"},
    {LANGUAGE_GERMAN, "de.txt"},
    {LANGUAGE_ITALIAN, "it.txt"},
    {LANGUAGE_SPANISH, "es.txt"},
    {LANGUAGE_CHINESE_TRADITIONAL, "zh-Hant.txt"},
    {LANGUAGE_CHINESE_SIMPLIFIED, "zh-Hans.txt"},
    {LANGUAGE_JAPANESE, "ja.txt"},
    {LANGUAGE_POLISH, "pl.txt"},
    {LANGUAGE_RUSSIAN, "ru.txt"},
    {LANGUAGE_EXTRA, nullptr},
};
