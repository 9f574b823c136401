#include "Platform/Os/OsUrl.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Win/Kernel.h"
#include "Win/Shell.h"
#include "Win/System.h"

#include <iterator>
#include <string>

namespace
{
// The product settings' section with the addresses.
constexpr char16_t SECTION[] = u"Web";

enum class LinkKind : uint8_t
{
    NONE,
    FIXED,           // the text names the setting with the whole address
    SUPPORT,         // a page of the support site
    NEWS,            // an article of the news site
    WIKI,            // the page is the caller's
    ACCOUNT_HELP     // an address for each language
};

struct Link
{
    LinkKind kind;
    const char* text;
};

constexpr Link LINKS[] = {
    {LinkKind::NONE, ""},
    {LinkKind::SUPPORT, "3d-init-failure"},
    {LinkKind::SUPPORT, "unsupported-hardware"},
    {LinkKind::SUPPORT, "fan-site-listing"},
    {LinkKind::SUPPORT, "game-home"},
    {LinkKind::SUPPORT, "game-manuals"},
    {LinkKind::SUPPORT, "graphics-driver-failure"},
    {LinkKind::SUPPORT, "hardware-failure"},
    {LinkKind::SUPPORT, "networknews"},
    {LinkKind::SUPPORT, "new-player-faq"},
    {LinkKind::FIXED, "Account"},     // 10
    {LinkKind::FIXED, "AccountPasswordReset"},
    {LinkKind::FIXED, "AccountPasswordChange"},
    {LinkKind::SUPPORT, "blocked-region"},
    {LinkKind::SUPPORT, "gold-buying"},
    {LinkKind::SUPPORT, "log-in-security"},
    {LinkKind::SUPPORT, "open-proxy"},
    {LinkKind::SUPPORT, "support"},
    {LinkKind::ACCOUNT_HELP, ""},
    {LinkKind::SUPPORT, "update-notes"},
    {LinkKind::WIKI, "Main_Page"},     // 20
    {LinkKind::NEWS, "2"},
    {LinkKind::NEWS, "4"},
    {LinkKind::NEWS, "5"},
    {LinkKind::NEWS, "1"},
    {LinkKind::NEWS, "3"},
    {LinkKind::FIXED, "AccountCreateChineseSimplified"},
    {LinkKind::FIXED, "AccountCreateJapanese"},
    {LinkKind::FIXED, "AccountCreateKorean"},
    {LinkKind::FIXED, "Store"},
    {LinkKind::FIXED, "AccountCreateChineseTraditional"},     // 30
    {LinkKind::FIXED, "AccountEditChineseSimplified"},
    {LinkKind::FIXED, "AccountEditJapanese"},
    {LinkKind::FIXED, "PublisherAccount"},
    {LinkKind::FIXED, "AccountEditPortal"},
    {LinkKind::FIXED, "AccountEditChineseTraditional"},
    {LinkKind::FIXED, "PasswordChineseTraditional"},
    {LinkKind::FIXED, "PublisherLogin"},
    {LinkKind::FIXED, "Maker"},
    {LinkKind::NEWS, "6"},
    {LinkKind::NEWS, "11"},     // 40
    {LinkKind::NEWS, "12"},
    {LinkKind::NEWS, "13"},
    {LinkKind::NEWS, "14"},
    {LinkKind::NEWS, "15"},
    {LinkKind::NEWS, "16"},
    {LinkKind::NEWS, "17"},
    {LinkKind::NEWS, "18"},
    {LinkKind::FIXED, "Store"},
    {LinkKind::NEWS, "20"},
    {LinkKind::NEWS, "21"},     // 50
    {LinkKind::NEWS, "23"},
};
static_assert(std::size(LINKS) == OS_URL_LINKS);

constexpr const char* LANGUAGE_CODES[] = {"en", "kr", "fr", "de", "it", "es", "cht", "chs", "jpn", "pl", "ru"};
constexpr uint32_t LANGUAGES = static_cast<uint32_t>(OsLanguage::COUNT);
static_assert(std::size(LANGUAGE_CODES) == LANGUAGES);

constinit uint32_t s_language = 0;

// Addresses are plain ASCII.
std::string Address(const std::string& name)
{
    const char16_t* address = SettingGet(SECTION, std::u16string(name.begin(), name.end()).c_str());
    return {address, address + StrLenW(address)};
}

std::string SupportAddress(const char* page)
{
    const std::string language = s_language == 0 ? "" : std::string("-") + LANGUAGE_CODES[s_language];
    return Address("Support") + "/support/" + page + language + ".html";
}

std::string NewsAddress(const char* article)
{
    return Address("News") + "/herald/default.php?id=" + article + "&lang=" + LANGUAGE_CODES[s_language];
}

// Some languages have a page of their own; the others share one.
std::string AccountHelpAddress()
{
    const std::string own = Address(std::string("AccountHelp-") + LANGUAGE_CODES[s_language]);
    return own.empty() ? Address("AccountHelp") : own;
}

std::string LinkAddress(const Link& link, const char* parameter)
{
    switch (link.kind)
    {
    case LinkKind::FIXED:
        return Address(link.text);
    case LinkKind::SUPPORT:
        return Address("Support").empty() ? "" : SupportAddress(link.text);
    case LinkKind::NEWS:
        return Address("News").empty() ? "" : NewsAddress(link.text);
    case LinkKind::WIKI:
        return Address("Wiki").empty() ? "" : Address("Wiki") + "/wiki/" + (*parameter ? parameter : link.text);
    case LinkKind::ACCOUNT_HELP:
        return AccountHelpAddress();
    case LinkKind::NONE:
        break;
    }
    return "";
}

bool IsPlainInUrl(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_';
}

// Primary language numbers of the system's locales.
constexpr struct
{
    WORD primary;
    OsLanguage language;
} LOCALES[] = {
    {0x12, OsLanguage::KOREAN},   {0x0C, OsLanguage::FRENCH},  {0x07, OsLanguage::GERMAN},  {0x10, OsLanguage::ITALIAN},
    {0x0A, OsLanguage::SPANISH},  {0x03, OsLanguage::SPANISH}, {0x2D, OsLanguage::SPANISH}, {0x56, OsLanguage::SPANISH},
    {0x11, OsLanguage::JAPANESE}, {0x15, OsLanguage::POLISH},  {0x19, OsLanguage::RUSSIAN},
};
constexpr WORD PRIMARY_CHINESE = 0x04;

OsLanguage ChineseOf(WORD sublanguage)
{
    switch (sublanguage)
    {
    case 2:     // mainland
    case 4:     // Singapore
        return OsLanguage::CHINESE_SIMPLIFIED;
    case 1:     // Taiwan
    case 3:     // Hong Kong
    case 5:     // Macau
        return OsLanguage::CHINESE_TRADITIONAL;
    default:
        return OsLanguage::ENGLISH;
    }
}
}

void OsUrlSetLanguage(uint32_t language)
{
    s_language = language < LANGUAGES ? language : 0;
}

const char* OsUrlLanguageCode(uint32_t language)
{
    return ED_CHECK(language < LANGUAGES) ? LANGUAGE_CODES[language] : LANGUAGE_CODES[0];
}

void OsUrlBuild(uint32_t link, size_t size, char* out)
{
    OsUrlBuildWithParam(link, "", size, out);
}

void OsUrlBuildWithParam(uint32_t link, const char* parameter, size_t size, char* out)
{
    if (!ED_CHECK(parameter && out && size != 0))
        return;
    out[0] = 0;
    if (!ED_CHECK(link > 0 && link < OS_URL_LINKS))
        return;
    const Link& row = LINKS[link];
    if (!ED_CHECK(!*parameter || row.kind == LinkKind::WIKI || row.kind == LinkKind::ACCOUNT_HELP))
        return;
    StrCopyA(out, LinkAddress(row, parameter).c_str(), size);
}

void OsUrlWikiSearch(const char16_t* text, size_t size, char* out)
{
    constexpr uint32_t WIKI_LINK = 20;
    if (!ED_CHECK(text && *text))
        return;
    std::string utf8(StrUtf8MaxSize(text), '\0');
    StrToUtf8(utf8.data(), text, utf8.size());

    char page[256] = "?search=";
    char* const encoded = page + StrLenA(page);
    OsUrlEncode(encoded, utf8.c_str(), static_cast<size_t>(std::end(page) - encoded));
    OsUrlBuildWithParam(WIKI_LINK, page, size, out);
}

size_t OsUrlEncodedSize(const char* text)
{
    return 3 * StrLenA(text) + 1;
}

void OsUrlEncode(char* out, const char* text, size_t size)
{
    if (!ED_CHECK(out && text && size != 0))
        return;
    size_t length = 0;
    for (; *text; ++text)
    {
        const uint8_t byte = static_cast<uint8_t>(*text);
        const bool plain = IsPlainInUrl(*text) || *text == ' ';
        if (length + (plain ? 1 : 3) >= size)
            break;
        if (plain)
        {
            out[length++] = *text == ' ' ? '+' : *text;
            continue;
        }
        out[length++] = '%';
        out[length++] = StrHexDigit(byte >> 4);
        out[length++] = StrHexDigit(byte);
    }
    out[length] = 0;
}

void OsUrlOpen(uint32_t link)
{
    char address[256];
    OsUrlBuild(link, sizeof(address), address);
    if (address[0])
        OsShellOpen(address);
}

bool OsShellOpen(const char* target)
{
    if (!ED_CHECK(target && *target))
        return false;
    std::u16string wide(StrSizeA(target), u'\0');
    OsStrToWide(wide.data(), target, wide.size());
    return OsShellOpenW(wide.c_str());
}

bool OsShellOpenW(const char16_t* target)
{
    constexpr uintptr_t LAST_ERROR = 32;     // of what the call answers
    return ED_CHECK(target && *target) &&
           reinterpret_cast<uintptr_t>(ShellExecuteW(HWND{}, u"open", target, nullptr, nullptr, SW_SHOWNORMAL)) >
               LAST_ERROR;
}

uint32_t OsGetUserLanguage()
{
    const LANGID locale = GetUserDefaultLangID();
    if (PRIMARYLANGID(locale) == PRIMARY_CHINESE)
        return static_cast<uint32_t>(ChineseOf(SUBLANGID(locale)));
    for (const auto& row : LOCALES)
        if (row.primary == PRIMARYLANGID(locale))
            return static_cast<uint32_t>(row.language);
    return static_cast<uint32_t>(OsLanguage::ENGLISH);
}

int32_t OsGetUserCountryRegion()
{
    switch (GetUserDefaultLangID())
    {
    case 0x0409:     // English, United States
    case 0x1009:     // English, Canada
    case 0x0C0C:     // French, Canada
        return 0;
    case 0x0412:     // Korean, Korea
        return 1;
    default:
        return -1;
    }
}
