#include "Text/Rules/GmName.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Char.h"
#include "Base/rtl/Str.h"

#include <algorithm>

namespace
{
constexpr char16_t MARK = u'#';
constexpr size_t LEAST_PASSWORD = 7;

// What a character is, a bit each. MISPLACED joins the class of one that may not follow its predecessor.
enum CharClass : uint32_t
{
    OTHER = 0x01,
    SPACE = 0x02,
    LOWER = 0x04,
    UPPER = 0x08,
    DIGIT = 0x10,
    HANGUL = 0x20,
    IDEOGRAPH = 0x40,
    KANA = 0x80,
    MIDDLE_DOT = 0x100,
    LONG_VOWEL = 0x200,
    MISPLACED = 0x400
};
constexpr uint32_t ANYWHERE = ~0u;
constexpr uint32_t NOWHERE = 0;

enum NameOptions : uint32_t
{
    ONE_WORD_WILL_DO = 1,
    CAPITALS_ANYWHERE = 2,
    WIDE_COUNT_ONCE = 4
};

struct NameKind
{
    uint32_t rules;
    uint32_t options;
    GmNameLengths lengths;
};

struct ScriptRules
{
    uint32_t rules;     // of characters and guilds
    GmNameLengths character;
    GmNameLengths guild;
    uint32_t native;            // classes of the script's own characters
    uint32_t wide;              // those that count twice
    uint32_t letterFollows;     // classes besides letters that a letter may follow
    uint8_t cjk;                // which ideographs belong to it
};
constexpr ScriptRules SCRIPTS[GM_SCRIPTS] = {
    {0x77, {4, 16}, {4, 16}, IDEOGRAPH, IDEOGRAPH, IDEOGRAPH, CHAR_CJK_SIMPLIFIED},
    {0x77, {3, 16}, {3, 16}, IDEOGRAPH, IDEOGRAPH, IDEOGRAPH, CHAR_CJK_TRADITIONAL},
    {0x3B, {3, 19}, {3, 31}, 0, 0, 0, 0},
    {0x77,
     {4, 16},
     {4, 16},
     IDEOGRAPH | KANA,
     IDEOGRAPH | KANA | MIDDLE_DOT | LONG_VOWEL,
     IDEOGRAPH | KANA,
     CHAR_CJK_JAPANESE},
    {0x17, {3, 19}, {3, 31}, HANGUL, 0, HANGUL, 0},
};
constexpr uint32_t TAG_RULES = 0x73;
constexpr GmNameLengths TAG_LENGTHS = {2, 4};

bool IsScript(GmScript script)
{
    return static_cast<uint32_t>(script) < GM_SCRIPTS;
}

const ScriptRules& RulesOf(GmScript script)
{
    return SCRIPTS[static_cast<uint32_t>(script)];
}

struct Classified
{
    uint32_t kind;
    uint32_t mayFollow;     // the classes of its predecessor
};

// The characters that only some scripts have.
Classified ClassifyNative(char16_t c, GmScript script)
{
    const ScriptRules& rules = RulesOf(script);
    if (script == GmScript::HANGUL && c >= 0xAC00 && c <= 0xD7A3)
        return {HANGUL, ANYWHERE};
    if (rules.cjk && c >= 0x4E00 && c <= 0x9FA5 && CharGetCjkFlags(c) & rules.cjk)
        return {IDEOGRAPH, ANYWHERE};
    if (script == GmScript::JAPANESE)
    {
        if (c == 0x30FB)
            return {MIDDLE_DOT, LOWER | UPPER | DIGIT | IDEOGRAPH | KANA};     // not after a long vowel either
        if (c == 0x30FC)
            return {LONG_VOWEL, IDEOGRAPH | KANA};
        if ((c >= 0x3041 && c <= 0x3094) || (c >= 0x30A1 && c < 0x30FB))
            return {KANA, ANYWHERE};
    }
    return {OTHER, NOWHERE};
}

Classified Classify(char16_t c, GmScript script, uint32_t options)
{
    const bool hasSpaces = script == GmScript::LATIN || script == GmScript::HANGUL;
    const uint32_t follows = RulesOf(script).letterFollows;
    if (c >= u'A' && c <= u'Z')
        return {UPPER, options & CAPITALS_ANYWHERE ? OTHER | SPACE | LOWER | UPPER | follows : OTHER | SPACE};
    if (c >= u'a' && c <= u'z')
        return {LOWER, OTHER | LOWER | UPPER | follows | (script == GmScript::HANGUL ? DIGIT : 0u)};
    if (c == u' ')
        return {SPACE, hasSpaces ? ~uint32_t{SPACE} : NOWHERE};
    if (c >= u'0' && c <= u'9')
        return {DIGIT, script == GmScript::HANGUL ? ANYWHERE : NOWHERE};
    return ClassifyNative(c, script);
}

class NameCheck
{
public:
    NameCheck(std::span<char16_t> output, const char16_t* name, GmScript script, const NameKind& kind)
        : m_output(output), m_name(name), m_script(script), m_kind(kind), m_remaining(kind.lengths.most),
          m_last(kind.options & CAPITALS_ANYWHERE ? OTHER : SPACE)
    {
    }

    GmNameResult Run()
    {
        size_t length = 0;
        while (length < m_output.size() && m_name[length])
            Take(length++);
        if (length == m_output.size())
            m_broken |= GM_NAME_TOO_LONG;
        else
            End(length);
        if (m_broken & GM_NAME_TOO_LONG)
            MarkWhatIsTooLong(std::min(length, m_output.size() - 1));
        m_output[std::min(length, m_output.size() - 1)] = 0;
        return {m_broken, m_remaining};
    }

private:
    // Spaces and digits are always wrong in the scripts of ideographs, which refuse them by their class already.
    bool IsRefused(uint32_t kind) const
    {
        return (kind == SPACE && m_kind.rules & GM_NAME_SPACE) || (kind == DIGIT && m_kind.rules & GM_NAME_DIGIT);
    }

    void Take(size_t at)
    {
        const Classified character = Classify(m_name[at], m_script, m_kind.options);
        uint32_t kind = character.kind;
        const bool fits = m_last & character.mayFollow;
        if (!fits && character.mayFollow != NOWHERE)
            kind |= MISPLACED;
        m_output[at] = fits && !IsRefused(kind) ? m_name[at] : MARK;

        const bool isWide = kind & RulesOf(m_script).wide;
        m_remaining -= std::min(m_remaining, isWide ? 2u : 1u);
        m_wide += isWide;
        m_seen |= kind;
        m_last = m_script == GmScript::LATIN && kind == DIGIT ? OTHER : kind;
    }

    size_t Weight(size_t length, size_t wide) const { return length + (m_kind.options & WIDE_COUNT_ONCE ? 0 : wide); }

    void End(size_t length)
    {
        const bool isLatin = m_script == GmScript::LATIN;
        const size_t weight = Weight(length, m_wide);
        if (weight < m_kind.lengths.least)
            m_broken |= GM_NAME_TOO_SHORT;
        if (!length)
        {
            m_broken |= isLatin ? GM_NAME_ONE_WORD : GM_NAME_NOT_NATIVE;
            return;
        }
        if (weight > m_kind.lengths.most)
            m_broken |= GM_NAME_TOO_LONG;
        if (m_seen & (OTHER | MISPLACED))
            m_broken |= GM_NAME_BAD_CHARACTER;
        const bool mayHaveDigits = m_script == GmScript::HANGUL && !(m_kind.rules & GM_NAME_DIGIT);
        if (m_seen & DIGIT && !mayHaveDigits)
            m_broken |= GM_NAME_DIGIT;
        const bool mayHaveSpaces = (isLatin || m_script == GmScript::HANGUL) && !(m_kind.rules & GM_NAME_SPACE);
        if (m_seen & SPACE && !mayHaveSpaces)
            m_broken |= GM_NAME_SPACE;

        const uint32_t notLast =
            (mayHaveSpaces ? SPACE : 0u) | (m_script == GmScript::JAPANESE ? SPACE | MIDDLE_DOT : 0u);
        if (m_last & notLast)
        {
            m_output[length - 1] = MARK;
            m_broken |= GM_NAME_BAD_CHARACTER;
        }
        if (isLatin && mayHaveSpaces && !(m_seen & SPACE) && !(m_kind.options & ONE_WORD_WILL_DO))
            m_broken |= GM_NAME_ONE_WORD;
        if (!isLatin && m_kind.rules & GM_NAME_NOT_NATIVE && !(m_seen & RulesOf(m_script).native))
            m_broken |= GM_NAME_NOT_NATIVE;
    }

    void MarkWhatIsTooLong(size_t length)
    {
        const auto isWide = [&](char16_t c)
        { return (Classify(c, m_script, m_kind.options).kind & RulesOf(m_script).wide) != 0; };
        auto wide = static_cast<size_t>(std::count_if(m_name, m_name + length, isWide));
        for (; length && Weight(length, wide) > m_kind.lengths.most; --length)
        {
            wide -= isWide(m_name[length - 1]);
            m_output[length - 1] = MARK;
        }
    }

    std::span<char16_t> m_output;
    const char16_t* m_name;
    GmScript m_script;
    const NameKind& m_kind;
    uint32_t m_remaining;
    uint32_t m_last;         // class of the character before
    uint32_t m_seen = 0;     // all classes together
    size_t m_wide = 0;
    uint32_t m_broken = 0;
};

GmNameResult Validate(std::span<char16_t> output, const char16_t* name, GmScript script, const NameKind& kind)
{
    if (!ED_CHECK(name && !output.empty() && IsScript(script)))
        return {};
    return NameCheck(output, name, script, kind).Run();
}

constexpr GmScript NAME_SCRIPTS[][2] = {
    {GmScript::LATIN},
    {GmScript::HANGUL, GmScript::LATIN},
    {GmScript::LATIN},
    {GmScript::HAN_TRADITIONAL, GmScript::LATIN},
    {GmScript::JAPANESE, GmScript::LATIN},
    {GmScript::HAN_SIMPLIFIED, GmScript::LATIN},
    {GmScript::HAN_SIMPLIFIED, GmScript::LATIN},
};
}

GmNameResult GmNameValidateCharacter(std::span<char16_t> output, const char16_t* name, GmScript script)
{
    return Validate(output, name, script, {GmNameGetRules(script), 0, GmNameGetLengths(script)});
}

GmNameResult GmNameValidateGuild(std::span<char16_t> output, const char16_t* name, GmScript script)
{
    return Validate(output, name, script, {GmNameGetRules(script), 0, GmNameGetGuildLengths(script)});
}

GmNameResult GmNameValidateTag(std::span<char16_t> output, const char16_t* name, GmScript script)
{
    return Validate(output, name, script, {TAG_RULES, CAPITALS_ANYWHERE | WIDE_COUNT_ONCE, TAG_LENGTHS});
}

uint32_t GmNameGetRules(GmScript script)
{
    return IsScript(script) ? RulesOf(script).rules : 0;
}

uint32_t GmNameGetTagRules(GmScript)
{
    return TAG_RULES;
}

GmNameLengths GmNameGetLengths(GmScript script)
{
    return IsScript(script) ? RulesOf(script).character : GmNameLengths{};
}

GmNameLengths GmNameGetGuildLengths(GmScript script)
{
    return IsScript(script) ? RulesOf(script).guild : GmNameLengths{};
}

GmNameLengths GmNameGetTagLengths(GmScript script)
{
    return IsScript(script) ? TAG_LENGTHS : GmNameLengths{};
}

std::span<const GmScript> GmNameGetScripts(uint32_t region)
{
    const auto& scripts = NAME_SCRIPTS[region < std::size(NAME_SCRIPTS) ? region : 0];
    return {scripts, scripts[0] == GmScript::LATIN ? 1u : 2u};
}

std::span<const GmScript> GmNameGetTagScripts(uint32_t region)
{
    return GmNameGetScripts(region).first(1);
}

GmTextError GmNameNormalize(char16_t* name)
{
    if (!ED_CHECK(name))
        return GM_TEXT_NOT_WHOLE;
    char16_t* end = name;
    uint32_t letters = 0;
    bool isWordStart = true;
    for (const char16_t* at = name; *at; ++at)
    {
        if (CharIsWhite(*at))
        {
            isWordStart = true;
            continue;
        }
        const char16_t letter = isWordStart ? CharToUpper(*at) : CharToLower(*at);
        if (isWordStart && letters)
            *end++ = u' ';
        *end++ = letter;
        ++letters;
        isWordStart = false;
    }
    *end = 0;
    return letters < 2 ? GM_TEXT_NOT_WHOLE : GM_TEXT_OK;
}

GmTextError GmNameCheckEmail(std::span<char16_t> output, const char16_t* address, uint32_t options)
{
    if (!ED_CHECK(address && !output.empty()))
        return GM_TEXT_NOT_WHOLE;

    // An address must have these, in this order, each behind something else.
    const char16_t* pending = options & GM_EMAIL_NO_DOT ? u"@" : u"@.";
    bool hasAt = false;
    char16_t last = 0;
    GmTextError error = GM_TEXT_OK;
    for (size_t i = 0; i < output.size(); ++i)
    {
        const char16_t typed = CharToLower(address[i]);
        output[i] = typed;
        if (!typed)
            return *pending ? GM_TEXT_NOT_WHOLE : error;
        const char16_t c = typed == u'\\' && options & GM_EMAIL_BACKSLASH ? u'@' : typed;
        const bool isPending = c == *pending;
        if (isPending)
        {
            ++pending;
            if (i == 0)
                error = GM_TEXT_NOT_WHOLE;
        }
        const bool isSign = c == u'@' || c == u'.';
        const bool isBad = !GmEmailCharAllowed(typed, options) || (c == u'+' && hasAt) || (c == u'@' && !isPending) ||
                           (isSign && (last == u'@' || last == u'.')) ||
                           (!address[i + 1] && !(c >= u'0' && c <= u'9') && !CharIsLetter(c));
        if (isBad)
        {
            output[i] = MARK;
            error = GM_TEXT_BAD_CHARACTER;
        }
        hasAt |= c == u'@';
        last = c;
    }
    output.back() = 0;
    return GM_TEXT_TOO_LONG;
}

bool GmEmailCharAllowed(char16_t character, uint32_t options)
{
    if ((character >= u'a' && character <= u'z') || (character >= u'0' && character <= u'9'))
        return true;
    const char16_t* signs = options & GM_EMAIL_BACKSLASH ? u"+-.@_;\\" : u"+-.@_";
    return character && StrFindCharW(signs, character);
}

bool GmPasswordIsLongEnough(const char16_t* password)
{
    return ED_CHECK(password) && StrLenW(password) >= LEAST_PASSWORD;
}
