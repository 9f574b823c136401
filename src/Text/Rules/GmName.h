// What names, e-mail addresses and passwords must look like before a server sees them.
//
// The checks copy the text and put '#' in place of each character that may not stand there, so that a window can mark
// it; what is wrong comes as bits or as a code.
#pragma once

#include "Base/rtl/Types.h"

#include <span>

// The codes that checks of texts answer. 0 is no error.
enum GmTextError : uint32_t
{
    GM_TEXT_OK = 0,
    GM_TEXT_NOT_WHOLE = 27,     // a name of less than two letters, or no e-mail address
    GM_TEXT_BAD_CHARACTER = 28,
    GM_TEXT_TOO_LONG = 30,
    GM_TEXT_CHAT_REFUSED = 138
};

// What a name is written in. Every script takes the letters A to Z too.
enum class GmScript : uint32_t
{
    HAN_SIMPLIFIED,
    HAN_TRADITIONAL,
    LATIN,
    JAPANESE,
    HANGUL
};
constexpr uint32_t GM_SCRIPTS = 5;

// The rules of names, as bits: those that a name broke, or those that a kind of name has.
enum GmNameRule : uint32_t
{
    GM_NAME_TOO_LONG = 0x01,
    GM_NAME_TOO_SHORT = 0x02,
    GM_NAME_NOT_NATIVE = 0x04,     // no character of the script itself
    GM_NAME_ONE_WORD = 0x08,
    GM_NAME_BAD_CHARACTER = 0x10,     // or one in a place that its kind may not take
    GM_NAME_DIGIT = 0x20,
    GM_NAME_SPACE = 0x40
};

struct GmNameResult
{
    uint32_t broken;        // GmNameRule
    uint32_t remaining;     // characters that the name may still get; wide ones take two
};

// The output gets the checked copy and must have room for a character at least.
GmNameResult GmNameValidateCharacter(std::span<char16_t> output, const char16_t* name, GmScript script);
GmNameResult GmNameValidateGuild(std::span<char16_t> output, const char16_t* name, GmScript script);
GmNameResult GmNameValidateTag(std::span<char16_t> output, const char16_t* name, GmScript script);

uint32_t GmNameGetRules(GmScript script);     // of characters and guilds
uint32_t GmNameGetTagRules(GmScript script);

struct GmNameLengths
{
    uint32_t least;
    uint32_t most;
    bool operator==(const GmNameLengths&) const = default;
};
GmNameLengths GmNameGetLengths(GmScript script);
GmNameLengths GmNameGetGuildLengths(GmScript script);
GmNameLengths GmNameGetTagLengths(GmScript script);

// The scripts that accounts of a region choose from, the usual one first.
std::span<const GmScript> GmNameGetScripts(uint32_t region);
std::span<const GmScript> GmNameGetTagScripts(uint32_t region);

// Words begin with a capital letter and stand one space apart; in place.
GmTextError GmNameNormalize(char16_t* name);

enum GmEmailOptions : uint32_t
{
    GM_EMAIL_NO_DOT = 2,       // the domain needs none
    GM_EMAIL_BACKSLASH = 4     // may stand for the @; a semicolon is allowed too
};

// The output gets the address in lower case, checked.
GmTextError GmNameCheckEmail(std::span<char16_t> output, const char16_t* address, uint32_t options);
bool GmEmailCharAllowed(char16_t character, uint32_t options);

bool GmPasswordIsLongEnough(const char16_t* password);
