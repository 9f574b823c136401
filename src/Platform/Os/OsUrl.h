// Web links that the user interface opens, and the languages that they and the installer know.
//
// The addresses behind the links are product settings: a link without one has an empty address and opens nothing.
#pragma once

#include "Base/rtl/Types.h"

enum class OsLanguage : uint32_t
{
    ENGLISH,
    KOREAN,
    FRENCH,
    GERMAN,
    ITALIAN,
    SPANISH,
    CHINESE_TRADITIONAL,
    CHINESE_SIMPLIFIED,
    JAPANESE,
    POLISH,
    RUSSIAN,
    COUNT
};

// The language of every link from now on; a number that is no language counts as English.
void OsUrlSetLanguage(uint32_t language);
const char* OsUrlLanguageCode(uint32_t language);

constexpr uint32_t OS_URL_LINKS = 52;     // links are numbered from 1

// The address of a link, 8-bit and cut to the buffer. Only wiki links take a parameter, their page, which must be
// encoded already.
void OsUrlBuild(uint32_t link, size_t size, char* out);
void OsUrlBuildWithParam(uint32_t link, const char* parameter, size_t size, char* out);

// The address of the wiki's search for a text.
void OsUrlWikiSearch(const char16_t* text, size_t size, char* out);

// Encodes bytes for use inside an address; what doesn't fit whole ends the text.
size_t OsUrlEncodedSize(const char* text);
void OsUrlEncode(char* out, const char* text, size_t size);

void OsUrlOpen(uint32_t link);

// Opens a document or an address with the program that the desktop has for it. False when there is none.
bool OsShellOpen(const char* target);
bool OsShellOpenW(const char16_t* target);

// The language of the user's locale, as an OsLanguage.
uint32_t OsGetUserLanguage();

// The region that the user's country belongs to: 0 North America, 1 Korea, -1 any other.
int32_t OsGetUserCountryRegion();
