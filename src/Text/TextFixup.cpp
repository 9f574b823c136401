#include "Text/TextFixup.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Text/LangApi.h"
#include "Text/TextParser.h"

#include <algorithm>
#include <array>

namespace
{
using std::u16string_view;

constexpr uint32_t ANY_LANGUAGE = LANGUAGE_IDS;

// Where a tag may stand.
enum class Place : uint8_t
{
    BEHIND_WORD,
    ELSEWHERE,
    ANYWHERE
};

enum class Action : uint8_t
{
    WRITE,         // the first form, always
    SEPARATOR,     // of thousands
    SEX_WORD,      // replaces the word before it when the person is female
    PLURAL_WORD,
    MARKER,
    PLURAL_ENDING,     // is added to a plural
    VOWEL_ENDING,      // replaces the last vowel of a plural
    FRENCH_AL,
    PARTICLE,

    // These and barriers end every search for markers.
    BARRIER,
    ENGLISH_AN,
    ENGLISH_THE,
    FRENCH_UN,
    FRENCH_LE,
    GERMAN_EIN,
    GERMAN_DER,
    ITALIAN_UN,
    ITALIAN_IL,
    SPANISH_UN,
    SPANISH_EL
};

// What markers say.
enum Marks : uint16_t
{
    MASCULINE = 1,
    FEMININE = 2,
    NEUTER = 4,
    GENDERS = MASCULINE | FEMININE | NEUTER,
    PLURAL = 8,
    PLURAL_NUMBER = 16,     // what number formatting writes behind all numbers but 1
    SINGULAR = 32,
    PROPER = 64,
    NO_ARTICLE = 128,
    NO_SEPARATOR = 256,
    MALE_SUBJECT = 512,
    FEMALE_SUBJECT = 1024
};
}

struct TextTag
{
    uint32_t language;
    Action action;
    u16string_view name;
    Place place;
    uint16_t marks = 0;
    std::array<u16string_view, 4> forms = {};     // of articles: masculine, feminine, neuter, plural
};

namespace
{
constexpr uint32_t Key(u16string_view name)
{
    uint32_t key = 0;
    for (const char16_t character : name)
        key = key * 31 + (character >= u'a' && character <= u'z' ? character - 32u : character);
    return key;
}

bool IsSameName(u16string_view a, u16string_view b)
{
    return a.size() == b.size() && StrCompareIW(a.data(), b.data(), a.size()) == 0;
}

constexpr size_t BUCKETS = 64;
constexpr size_t BucketOf(u16string_view name)
{
    return Key(name) % BUCKETS;
}

using enum Action;
using enum Place;

// The names of tags with a replacement text end with its opening quotation mark.
constexpr auto TAGS = []
{
    std::array tags = {
        TextTag{ANY_LANGUAGE, BARRIER, u"b", ANYWHERE},
        TextTag{ANY_LANGUAGE, WRITE, u"lbracket", ANYWHERE, 0, {u"["}},
        TextTag{ANY_LANGUAGE, WRITE, u"rbracket", ANYWHERE, 0, {u"]"}},
        TextTag{ANY_LANGUAGE, WRITE, u"null", ANYWHERE},
        TextTag{ANY_LANGUAGE, SEPARATOR, u"sep", ANYWHERE},
        TextTag{ANY_LANGUAGE, SEX_WORD, u"f:\"", BEHIND_WORD},
        TextTag{ANY_LANGUAGE, PLURAL_WORD, u"\"", BEHIND_WORD},
        TextTag{ANY_LANGUAGE, PLURAL_WORD, u"pl:\"", BEHIND_WORD},
        TextTag{ANY_LANGUAGE, MARKER, u"m", ELSEWHERE, MASCULINE},
        TextTag{ANY_LANGUAGE, MARKER, u"f", ELSEWHERE, FEMININE},
        TextTag{ANY_LANGUAGE, MARKER, u"n", ELSEWHERE, NEUTER},
        TextTag{ANY_LANGUAGE, MARKER, u"pm", ELSEWHERE, MASCULINE | PLURAL},
        TextTag{ANY_LANGUAGE, MARKER, u"pf", ELSEWHERE, FEMININE | PLURAL},
        TextTag{ANY_LANGUAGE, MARKER, u"pn", ELSEWHERE, NEUTER | PLURAL},
        TextTag{ANY_LANGUAGE, MARKER, u"p", ELSEWHERE, PLURAL},
        TextTag{ANY_LANGUAGE, MARKER, u"proper", ELSEWHERE, PROPER},
        TextTag{ANY_LANGUAGE, MARKER, u"u", ELSEWHERE, NO_ARTICLE},
        TextTag{ANY_LANGUAGE, MARKER, u"nosep", ELSEWHERE, NO_SEPARATOR},
        TextTag{ANY_LANGUAGE, MARKER, u"male", ELSEWHERE, MALE_SUBJECT},
        TextTag{ANY_LANGUAGE, MARKER, u"female", ELSEWHERE, FEMALE_SUBJECT},
        TextTag{ANY_LANGUAGE, MARKER, u"plur", ANYWHERE, PLURAL_NUMBER},
        TextTag{ANY_LANGUAGE, MARKER, u"sing", ANYWHERE, SINGULAR},

        TextTag{LANGUAGE_ENGLISH, ENGLISH_AN, u"an", ANYWHERE},
        TextTag{LANGUAGE_ENGLISH, ENGLISH_THE, u"the", ANYWHERE},
        TextTag{LANGUAGE_ENGLISH, PLURAL_ENDING, u"s", BEHIND_WORD, 0, {u"s"}},

        // Behind a consonant, behind a vowel, and where neither can be told.
        TextTag{LANGUAGE_KOREAN, PARTICLE, u"이가", ANYWHERE, 0, {u"이", u"가", u"이(가)"}},
        TextTag{LANGUAGE_KOREAN, PARTICLE, u"은는", ANYWHERE, 0, {u"은", u"는", u"은(는)"}},
        TextTag{LANGUAGE_KOREAN, PARTICLE, u"을를", ANYWHERE, 0, {u"을", u"를", u"을(를)"}},
        TextTag{LANGUAGE_KOREAN, PARTICLE, u"과와", ANYWHERE, 0, {u"과", u"와", u"과(와)"}},
        TextTag{LANGUAGE_KOREAN, PARTICLE, u"으로로", ANYWHERE, 0, {u"으로", u"로", u"(으)로"}},

        TextTag{LANGUAGE_FRENCH, FRENCH_UN, u"un", ANYWHERE, 0, {u"un", u"une", u"un(e)", u"des"}},
        TextTag{LANGUAGE_FRENCH, FRENCH_LE, u"le", ANYWHERE, 0, {u"le", u"la", u"le(la)", u"les"}},
        TextTag{LANGUAGE_FRENCH, PLURAL_ENDING, u"s", BEHIND_WORD, 0, {u"s"}},
        TextTag{LANGUAGE_FRENCH, PLURAL_ENDING, u"x", BEHIND_WORD, 0, {u"x"}},
        TextTag{LANGUAGE_FRENCH, FRENCH_AL, u"al", BEHIND_WORD},

        TextTag{LANGUAGE_GERMAN, GERMAN_EIN, u"ein", ANYWHERE, 0, {u"ein", u"eine", u"ein"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_EIN, u"einen", ANYWHERE, 0, {u"einen", u"eine", u"ein"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_EIN, u"einem", ANYWHERE, 0, {u"einem", u"einer", u"einem"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_EIN, u"eines", ANYWHERE, 0, {u"eines", u"einer", u"eines"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_DER, u"der", ANYWHERE, 0, {u"der", u"die", u"das", u"die"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_DER, u"den", ANYWHERE, 0, {u"den", u"die", u"das", u"die"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_DER, u"dem", ANYWHERE, 0, {u"dem", u"der", u"dem", u"den"}},
        TextTag{LANGUAGE_GERMAN, GERMAN_DER, u"des", ANYWHERE, 0, {u"des", u"der", u"des", u"der"}},
        TextTag{LANGUAGE_GERMAN, PLURAL_ENDING, u"e", BEHIND_WORD, 0, {u"e"}},
        TextTag{LANGUAGE_GERMAN, PLURAL_ENDING, u"en", BEHIND_WORD, 0, {u"en"}},
        TextTag{LANGUAGE_GERMAN, PLURAL_ENDING, u"er", BEHIND_WORD, 0, {u"er"}},
        TextTag{LANGUAGE_GERMAN, PLURAL_ENDING, u"n", BEHIND_WORD, 0, {u"n"}},
        TextTag{LANGUAGE_GERMAN, PLURAL_ENDING, u"s", BEHIND_WORD, 0, {u"s"}},

        TextTag{LANGUAGE_ITALIAN, ITALIAN_UN, u"un", ANYWHERE},
        TextTag{LANGUAGE_ITALIAN, ITALIAN_IL, u"il", ANYWHERE},
        TextTag{LANGUAGE_ITALIAN, VOWEL_ENDING, u"a", BEHIND_WORD, 0, {u"a"}},
        TextTag{LANGUAGE_ITALIAN, VOWEL_ENDING, u"e", BEHIND_WORD, 0, {u"e"}},
        TextTag{LANGUAGE_ITALIAN, VOWEL_ENDING, u"i", BEHIND_WORD, 0, {u"i"}},
        TextTag{LANGUAGE_ITALIAN, VOWEL_ENDING, u"hi", BEHIND_WORD, 0, {u"hi"}},
        TextTag{LANGUAGE_ITALIAN, VOWEL_ENDING, u"_", BEHIND_WORD},

        TextTag{LANGUAGE_SPANISH, SPANISH_UN, u"un", ANYWHERE},
        TextTag{LANGUAGE_SPANISH, SPANISH_EL, u"el", ANYWHERE},
        TextTag{LANGUAGE_SPANISH, PLURAL_ENDING, u"s", BEHIND_WORD, 0, {u"s"}},
        TextTag{LANGUAGE_SPANISH, PLURAL_ENDING, u"es", BEHIND_WORD, 0, {u"es"}},
    };
    std::sort(tags.begin(), tags.end(),
              [](const TextTag& a, const TextTag& b) { return BucketOf(a.name) < BucketOf(b.name); });
    return tags;
}();

// The first tag of each bucket, and the end.
constexpr auto BUCKET_STARTS = []
{
    std::array<uint8_t, BUCKETS + 1> starts = {};
    for (size_t bucket = 0; bucket <= BUCKETS; ++bucket)
        starts[bucket] = static_cast<uint8_t>(std::count_if(
            TAGS.begin(), TAGS.end(), [bucket](const TextTag& tag) { return BucketOf(tag.name) < bucket; }));
    return starts;
}();

// The German article in the same case.
const TextTag* DefiniteOf(u16string_view indefinite)
{
    const u16string_view names[][2] = {{u"ein", u"der"}, {u"einen", u"den"}, {u"einem", u"dem"}, {u"eines", u"des"}};
    for (const auto& [from, to] : names)
        if (from == indefinite)
            return TextFixupLookup(to, LANGUAGE_GERMAN, false);
    return nullptr;
}

constexpr bool IsSeparator(char16_t c)
{
    return c <= 47 || (c >= 58 && c <= 64) || (c >= 91 && c <= 96) || (c >= 123 && c <= 191) || c == TYPED_LESS;
}

bool IsOneOf(char16_t c, u16string_view set)
{
    return set.find(c) != u16string_view::npos;
}

bool IsVowel(char16_t c)
{
    return IsOneOf(StrCharToLowerW(c), u"aeiouàäèëìïòöùü");
}

constexpr bool IsDigit(char16_t c)
{
    return c >= u'0' && c <= u'9';
}

// A backslash protects the character behind it; one at the end of a literal has nothing to protect.
bool IsEscape(const char16_t* at)
{
    return at[0] == u'\\' && at[1] >= STRING_CHAR_FIRST;
}

// How many segments around a tag can matter to it. It keeps a text of nothing but tags from taking seconds.
constexpr size_t MOST_AROUND = 1024;

class Fixup
{
public:
    Fixup(Array<char16_t>& display, const char16_t* source, uint32_t language, uint32_t sex,
          Array<TextSegment>& segments)
        : m_out(display), m_source(source), m_language(language), m_sex(sex), m_segments(segments)
    {
    }

    void Run()
    {
        Split();
        for (m_at = 0; m_at < m_segments.Count(); ++m_at)
        {
            const TextSegment& segment = m_segments.Data()[m_at];
            if (segment.kind == Kind::TAG)
                Apply(segment);
            else if (segment.kind == Kind::WORD)
                Write({segment.start, segment.end});
            else
                WriteText(segment.start, segment.end);
        }
        m_out.Append(WORD_END);
    }

private:
    using Kind = TextSegment::Kind;

    // ------------------------------------------------------------------------------------------------ splitting

    void Split()
    {
        const char16_t* at = m_source;
        while (*at)
        {
            if (*at == u'[')
                if (const char16_t* end = FindTagEnd(at))
                {
                    AddTag(at, end);
                    at = end;
                    continue;
                }
            if (*at == u'<' && !m_isInMarkup && HasMarkupEnd(at))
                m_isInMarkup = true;
            const size_t length = IsEscape(at) ? 2 : 1;
            Add(at, at + length, KindOf(*at));
            if (*at == u'>')
                m_isInMarkup = false;
            at += length;
        }
    }

    Kind KindOf(char16_t character) const
    {
        if (character == TERM_INTERMEDIATE || character == CONCAT_LITERAL || character == u'\\')
            return Kind::OTHER;
        return m_isInMarkup ? Kind::MARKUP : IsSeparator(character) ? Kind::OTHER : Kind::WORD;
    }

    // The place behind the closing bracket; null when the tag doesn't end, and is plain text.
    static const char16_t* FindTagEnd(const char16_t* at)
    {
        for (++at; *at >= STRING_CHAR_FIRST && *at != u'['; at += IsEscape(at) ? 2 : 1)
            if (*at == u']')
                return at + 1;
        return nullptr;
    }

    bool HasMarkupEnd(const char16_t* at)
    {
        if (!m_lastMarkupEnd)
        {
            m_lastMarkupEnd = m_source;
            for (const char16_t* c = at; *c; c += IsEscape(c) ? 2 : 1)
                if (*c == u'>')
                    m_lastMarkupEnd = c;
        }
        return at < m_lastMarkupEnd;
    }

    // Lengthens the last segment where it can.
    void Add(const char16_t* start, const char16_t* end, Kind kind)
    {
        if (!m_segments.IsEmpty() && m_segments.Last().kind == kind)
            m_segments.Last().end = end;
        else
            m_segments.Append(TextSegment{start, end, kind, nullptr});
        m_isBehindWord = kind == Kind::WORD;
    }

    void AddTag(const char16_t* start, const char16_t* end)
    {
        const u16string_view content(start + 1, end - 1);
        const bool hasText = content.size() > 1 && content.back() == u'"';
        const u16string_view name = hasText ? content.substr(0, content.find(u'"') + 1) : content;
        const TextTag* tag = TextFixupLookup(name, m_language, m_isBehindWord);
        if (!tag && m_language != LANGUAGE_ENGLISH)
            tag = TextFixupLookup(name, LANGUAGE_ENGLISH, m_isBehindWord);
        if (tag)
        {
            m_segments.Append(TextSegment{start, end, Kind::TAG, tag});
            if (!m_subject)
                m_subject = tag->marks & (MALE_SUBJECT | FEMALE_SUBJECT);
            return;
        }
        ReportUnknown({start, end}, name);
        Add(start, end, Kind::OTHER);
    }

    // Once for each text: a damaged one may hold thousands.
    void ReportUnknown(u16string_view tag, u16string_view name)
    {
        if (std::exchange(m_hasReported, true))
            return;
        char16_t shown[16];
        StrCopyW(shown, tag.data(), std::min(tag.size() + 1, std::size(shown)));
        LogPrint(LOG_FAILURE, "Invalid text fixup %S hash %u language %u position %u", shown,
                 StrHashIW(name.data(), name.size()), m_language, m_isBehindWord ? 0u : 1u);
        LogPrint(LOG_FAILURE, "in text string \"%S\"", m_source);
    }

    // -------------------------------------------------------------------------------------------------- writing

    void Write(u16string_view text) { m_out.Append(std::span(text)); }

    // Without the words that frame literal text, and without escapes.
    void WriteText(const char16_t* at, const char16_t* end)
    {
        while (at < end)
        {
            if (IsEscape(at))
                ++at;
            if (*at >= STRING_CHAR_FIRST)
                m_out.Append(*at);
            ++at;
        }
    }

    void ReplaceLastWord(const TextSegment& segment)
    {
        while (!m_out.IsEmpty() && !IsSeparator(m_out.Last()))
            m_out.Pop();
        const u16string_view tag(segment.start, segment.end);
        const size_t first = tag.find(u'"');
        const size_t last = tag.rfind(u'"');
        if (first < last)
            WriteText(segment.start + first + 1, segment.start + last);
    }

    void DropSpace()
    {
        if (m_at + 1 >= m_segments.Count())
            return;
        TextSegment& next = m_segments.Data()[m_at + 1];
        if (next.kind == Kind::OTHER && *next.start == u' ')
            ++next.start;
    }

    // An article that isn't there leaves no gap.
    void WriteArticle(u16string_view article)
    {
        Write(article);
        if (article.empty() || article.back() == u'\'')
            DropSpace();
    }

    // -------------------------------------------------------------------------------------------------- looking around

    static bool EndsSearch(const TextSegment& segment)
    {
        return segment.kind == Kind::TAG && segment.tag->action >= BARRIER;
    }

    // Visits the segments next to the tag, up to a barrier or article, until the visitor answers true.
    template <typename Visitor>
    void LookAhead(Visitor&& visit) const
    {
        const size_t end = std::min(m_segments.Count(), m_at + MOST_AROUND);
        for (size_t i = m_at + 1; i < end && !EndsSearch(m_segments.Data()[i]); ++i)
            if (visit(m_segments.Data()[i]))
                return;
    }
    template <typename Visitor>
    void LookBack(Visitor&& visit) const
    {
        const size_t end = m_at - std::min(m_at, MOST_AROUND);
        for (size_t i = m_at; i-- > end && !EndsSearch(m_segments.Data()[i]);)
            if (visit(m_segments.Data()[i]))
                return;
    }

    static uint32_t MarksOf(const TextSegment& segment) { return segment.kind == Kind::TAG ? segment.tag->marks : 0u; }

    bool IsMarkedAhead(uint32_t mark) const
    {
        bool found = false;
        LookAhead([&](const TextSegment& segment) { return found = MarksOf(segment) & mark; });
        return found;
    }

    bool IsPluralBefore() const
    {
        uint32_t marks = 0;
        LookBack([&](const TextSegment& segment)
                 { return (marks = MarksOf(segment) & (PLURAL | PLURAL_NUMBER | SINGULAR)); });
        return marks & (PLURAL | PLURAL_NUMBER);
    }

    // A number counts only what stands directly behind it, so it is none of the tag's when a word comes between.
    static bool IsCountedWord(const TextSegment& segment)
    {
        return segment.kind == Kind::WORD && !IsDigit(*segment.start);
    }

    bool IsPluralAhead() const
    {
        bool isPlural = false;
        bool hasWord = false;
        LookAhead(
            [&](const TextSegment& segment)
            {
                hasWord |= IsCountedWord(segment);
                const uint32_t marks = MarksOf(segment);
                isPlural = (marks & PLURAL) || ((marks & PLURAL_NUMBER) && !hasWord);
                return isPlural || (marks & SINGULAR);
            });
        return isPlural;
    }

    uint32_t GenderAhead() const
    {
        uint32_t gender = 0;
        LookAhead([&](const TextSegment& segment) { return (gender = MarksOf(segment) & GENDERS); });
        return gender ? gender : uint32_t(NEUTER);
    }

    // The gender, with PLURAL or without. Only the first noun's markers count, but a number may stand behind it.
    uint32_t GenderAndNumberAhead() const
    {
        uint32_t gender = 0;
        uint32_t plural = 0;
        bool hasWord = false;
        LookAhead(
            [&](const TextSegment& segment)
            {
                hasWord |= IsCountedWord(segment);
                const uint32_t marks = MarksOf(segment);
                if (marks & GENDERS)
                    gender = gender ? gender : marks & (GENDERS | PLURAL);
                else if ((marks & PLURAL) || ((marks & PLURAL_NUMBER) && !hasWord))
                    plural = PLURAL;
                else if (marks & SINGULAR)
                    plural = 0;
                return false;
            });
        return (gender ? gender : uint32_t(NEUTER)) | plural;
    }

    // Null when there is none.
    const char16_t* NextWord() const
    {
        const char16_t* word = nullptr;
        LookAhead([&](const TextSegment& segment)
                  { return (word = segment.kind == Kind::WORD ? segment.start : nullptr); });
        return word;
    }

    bool HasNoSeparators() const
    {
        bool found = false;
        LookBack([&](const TextSegment& segment)
                 { return (found = MarksOf(segment) & NO_SEPARATOR) || segment.kind == Kind::OTHER; });
        return found;
    }

    // The first subject of the whole text counts.
    bool IsFemaleSubject() const { return m_subject ? m_subject == FEMALE_SUBJECT : m_sex == 1; }

    // ------------------------------------------------------------------------------------------------------ the tags

    void Apply(const TextSegment& segment)
    {
        const TextTag& tag = *segment.tag;
        switch (tag.action)
        {
        case MARKER:
        case BARRIER:
            return;
        case WRITE:
            return Write(tag.forms[0]);
        case SEPARATOR:
            if (!HasNoSeparators())
                m_out.Append(TextFixupSeparator(m_language));
            return;
        case SEX_WORD:
            if (IsFemaleSubject())
                ReplaceLastWord(segment);
            return;
        case PLURAL_WORD:
            if (IsPluralBefore())
                ReplaceLastWord(segment);
            return;
        case PLURAL_ENDING:
            if (IsPluralBefore())
                Write(tag.forms[0]);
            return;
        case VOWEL_ENDING:
            if (IsPluralBefore())
                ReplaceEnding(IsVowel, tag.forms[0]);
            return;
        case FRENCH_AL:
            if (IsPluralBefore())
                ReplaceEnding([](char16_t c) { return c == u'l'; }, u"ux");
            return;
        case PARTICLE:
            return Write(tag.forms[ParticleForm(tag)]);
        default:
            return ApplyArticle(tag);
        }
    }

    template <typename Accept>
    void ReplaceEnding(Accept&& accept, u16string_view ending)
    {
        if (m_out.IsEmpty() || !accept(m_out.Last()))
            return;
        m_out.Pop();
        Write(ending);
    }

    // By the sound that the word before the particle ends with. An L counts as a vowel before 로.
    size_t ParticleForm(const TextTag& tag) const
    {
        constexpr size_t BEHIND_CONSONANT = 0, BEHIND_VOWEL = 1, UNKNOWN = 2;
        constexpr int FINALS = 28, FINAL_L = 8;
        const bool isDirection = tag.forms[BEHIND_VOWEL] == u"로";
        char16_t last = 0;
        LookBack([&](const TextSegment& segment)
                 { return (last = segment.kind == Kind::WORD ? segment.end[-1] : u'\0'); });
        if (last >= 0xAC00 && last <= 0xD7A3)
        {
            const int final = (last - 0xAC00) % FINALS;
            return final == 0 || (final == FINAL_L && isDirection) ? BEHIND_VOWEL : BEHIND_CONSONANT;
        }
        if (!IsDigit(last))
            return UNKNOWN;
        return IsOneOf(last, isDirection ? u"036" : u"013678") ? BEHIND_CONSONANT : BEHIND_VOWEL;
    }

    void ApplyArticle(const TextTag& tag)
    {
        if (IsMarkedAhead(NO_ARTICLE))
            return WriteArticle(u"");
        const bool isProper = IsMarkedAhead(PROPER);
        switch (tag.action)
        {
        case ENGLISH_AN:
            return WriteArticle(isProper ? u"" : EnglishAn());
        case ENGLISH_THE:
            return WriteArticle(isProper ? u"" : u"the");
        case FRENCH_UN:
            return isProper ? FrenchLe(*TextFixupLookup(u"le", LANGUAGE_FRENCH, false)) : WriteForm(tag);
        case FRENCH_LE:
            return FrenchLe(tag);
        case GERMAN_EIN:
            return WriteForm(isProper ? *DefiniteOf(tag.name) : tag);
        case GERMAN_DER:
            return WriteForm(tag);
        case ITALIAN_UN:
            return WriteItalian(!isProper);
        case ITALIAN_IL:
            return WriteItalian(false);
        case SPANISH_UN:
            return WriteSpanish(!isProper);
        default:
            return WriteSpanish(false);
        }
    }

    u16string_view EnglishAn() const
    {
        const char16_t* word = NextWord();
        if (!word)
            return u"a(n)";
        return IsOneOf(StrCharToLowerW(*word), u"8aeiou") ? u"an" : u"a";
    }

    // French and German: one plural for all genders.
    void WriteForm(const TextTag& tag)
    {
        if (IsPluralAhead())
            return WriteArticle(tag.forms[3]);
        const uint32_t gender = GenderAhead();
        WriteArticle(tag.forms[gender == MASCULINE ? 0 : gender == FEMININE ? 1 : 2]);
    }

    void FrenchLe(const TextTag& tag)
    {
        const char16_t* word = NextWord();
        if (word && IsOneOf(StrCharToLowerW(*word), u"aeiouyàâæèéêëîïôœŒùûü") && !IsPluralAhead())
            return WriteArticle(u"l'");
        WriteForm(tag);
    }

    // Masculine, feminine, both plurals, and neuter of either number.
    size_t RomanceForm() const
    {
        const uint32_t gender = GenderAndNumberAhead();
        if (gender & NEUTER)
            return 4;
        return (gender & MASCULINE ? 0 : 1) + (gender & PLURAL ? 2 : 0);
    }

    void WriteSpanish(bool isIndefinite)
    {
        static constexpr u16string_view FORMS[2][5] = {{u"el", u"la", u"los", u"las", u"el"},
                                                       {u"un", u"una", u"unos", u"unas", u"un"}};
        WriteArticle(FORMS[isIndefinite][RomanceForm()]);
    }

    void WriteItalian(bool isIndefinite)
    {
        static constexpr u16string_view FORMS[2][3][5] = {
            {{u"il", u"la", u"i", u"le", u"il"},
             {u"l'", u"l'", u"gli", u"le", u"l'"},
             {u"lo", u"la", u"gli", u"le", u"lo"}},
            {{u"un", u"una", u"dei", u"delle", u"un"},
             {u"un", u"un'", u"degli", u"delle", u"un"},
             {u"uno", u"una", u"degli", u"delle", u"uno"}},
        };
        if (const char16_t* word = NextWord())
            WriteArticle(FORMS[isIndefinite][ItalianSound(word)][RomanceForm()]);
    }

    // How the word begins: 0 with a plain consonant, 1 with a vowel, 2 with sounds that ask for "lo".
    static size_t ItalianSound(const char16_t* word)
    {
        const char16_t first = StrCharToLowerW(word[0]);
        const char16_t second = StrCharToLowerW(word[1]);
        if (IsOneOf(first, u"iìï") && IsVowel(second))
            return 2;
        if (IsVowel(first) || first == u'h' || first == u'y')
            return 1;
        const bool isHard = (first == u'g' && second == u'n') ||
                            (first == u'p' && (second == u'n' || second == u's')) ||
                            (first == u's' && !IsVowel(second)) || first == u'x' || first == u'z';
        return isHard ? 2 : 0;
    }

    Array<char16_t>& m_out;
    const char16_t* const m_source;
    const uint32_t m_language;
    const uint32_t m_sex;
    Array<TextSegment>& m_segments;

    size_t m_at = 0;     // the segment at work
    uint32_t m_subject = 0;
    const char16_t* m_lastMarkupEnd = nullptr;
    bool m_isInMarkup = false;
    bool m_isBehindWord = false;
    bool m_hasReported = false;
};
}

void TextFixupRun(Array<char16_t>& display, const char16_t* source, uint32_t language, uint32_t sex,
                  Array<TextSegment>& segments)
{
    segments.Clear();
    Fixup(display, source, language, sex, segments).Run();
    segments.Clear();
}

const TextTag* TextFixupLookup(u16string_view name, uint32_t language, bool isBehindWord)
{
    const Place wrongPlace = isBehindWord ? ELSEWHERE : BEHIND_WORD;
    const size_t bucket = BucketOf(name);
    for (size_t i = BUCKET_STARTS[bucket]; i < BUCKET_STARTS[bucket + 1]; ++i)
    {
        const TextTag& tag = TAGS[i];
        if ((tag.language == language || tag.language == ANY_LANGUAGE) && tag.place != wrongPlace &&
            IsSameName(tag.name, name))
            return &tag;
    }
    return nullptr;
}

bool TextFixupIsWord(char16_t character)
{
    return !IsSeparator(character);
}

char16_t TextFixupSeparator(uint32_t language)
{
    constexpr char16_t NO_BREAK_SPACE = 0xA0;
    if (language == LANGUAGE_POLISH || language == LANGUAGE_RUSSIAN)     // a comma begins decimals there
        return NO_BREAK_SPACE;
    return language >= LANGUAGE_FRENCH && language <= LANGUAGE_SPANISH ? u'.' : u',';
}
