#include "Ui/BareControls/CtlMarkupTag.h"

#include "Base/rtl/Char.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/TokenTable.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Frame/FrFont.h"

#include <optional>

namespace
{
using Kind = CtlMarkupTagKind;
using Tag = CtlMarkupTag;

// --- Names ---

constexpr int32_t CLOSES = 0x100;

constexpr TokenName Open(const char16_t* name, Kind kind)
{
    return {name, static_cast<int32_t>(kind)};
}
constexpr TokenName Close(const char16_t* name, Kind kind)
{
    return {name, static_cast<int32_t>(kind) | CLOSES};
}
constexpr TokenName TAGS[] = {
    Open(u"<brx", Kind::LONG_LINE_BREAK),
    Open(u"<br", Kind::LINE_BREAK),
    Open(u"<img", Kind::IMAGE),
    Open(u"<p", Kind::PARAGRAPH),
    Open(u"<quote", Kind::QUOTE),
    Open(u"<a", Kind::LINK),
    Close(u"</a", Kind::LINK),
    Open(u"<b", Kind::BOLD),
    Close(u"</b", Kind::BOLD),
    Open(u"<c", Kind::COLOR),
    Close(u"</c", Kind::COLOR),
    Open(u"<font", Kind::FONT),
    Close(u"</font", Kind::FONT),
    Open(u"<indent", Kind::INDENT),
    Close(u"</indent", Kind::INDENT),
    Open(u"<li", Kind::ITEM),
    Close(u"</li", Kind::ITEM),
    Open(u"<u", Kind::UNDERLINE),
    Close(u"</u", Kind::UNDERLINE),
    Open(u"<s", Kind::STRIKE),
    Close(u"</s", Kind::STRIKE),
};

constexpr TokenName PARAMS[] = {
    {u"halign=", Tag::HALIGN},
    {u"artSize=", Tag::ART_SIZE},
    {u"consumeV=", Tag::CONSUME_V},
    {u"fileId=", Tag::FILE_ID},
    {u"color=", Tag::COLOR},
    {u"size=", Tag::SIZE},
    {u"hoverColor=", Tag::HOVER_COLOR},
    {u"textFlow=", Tag::TEXT_FLOW},
    {u"viewPos=", Tag::VIEW_POS},
    {u"viewSize=", Tag::VIEW_SIZE},
    {u"=", Tag::VALUE},
};

constexpr TokenName ALIGNS[] = {
    {u"center", static_cast<int32_t>(CtlMarkupAlign::CENTRE)},
    {u"left", static_cast<int32_t>(CtlMarkupAlign::LEFT)},
    {u"right", static_cast<int32_t>(CtlMarkupAlign::RIGHT)},
};

struct NamedColor
{
    const char16_t* name;
    uint32_t argb;
};
constexpr NamedColor COLORS[] = {
    {u"CinName", 0xFFFFD373},       {u"ItemBonus", 0xFFA0F5F8},    {u"ItemCommon", 0xFFFFFFFF},
    {u"ItemAssign", 0xFF6CC16D},    {u"ItemEnhance", 0xFFA0F5F8},  {u"ItemCustom", 0xFFA0A0A0},
    {u"ItemUncommon", 0xFFB38AEC},  {u"ItemRestrict", 0xFFF67D4D}, {u"ItemRare", 0xFFFFD24F},
    {u"ItemSell", 0xFFFFFF00},      {u"ItemUnique", 0xFF00FF00},   {u"Label", CTL_COLOR_LABEL},
    {u"ItemUniquePvp", 0xFFED1C24}, {u"Quest", 0xFF00FF00},        {u"ItemDull", 0xFFA0A0A0},
    {u"SkillDull", 0xFFA0A0A0},     {u"ItemBasic", 0xFFFFFFFF},    {u"Warning", 0xFFED0002},
};

// Answers none when the text begins with no name of the table.
template <const auto& NAMES>
std::optional<int32_t> Match(const char16_t*& at)
{
    static const TokenTable& table = []() -> const TokenTable&
    {
        auto* made = new TokenTable;
        TokenTableInit(*made, NAMES);
        return *made;
    }();
    const int32_t token = TokenTableMatch(table, &at);
    return token == TOKEN_NONE ? std::nullopt : std::optional(token);
}

// --- Values. They answer where the text goes on, or null when there is none ---

constexpr bool IsEnd(char16_t character)
{
    return !character || character == u'>';
}
constexpr bool IsDigit(char16_t character)
{
    return character >= u'0' && character <= u'9';
}

const char16_t* SkipBlanks(const char16_t* at)
{
    while (CharIsWhite(*at))
        ++at;
    return at;
}
const char16_t* SkipWord(const char16_t* at)
{
    while (!CharIsWhite(*at) && !IsEnd(*at))
        ++at;
    return at;
}

// Up to so many digits; moves behind them.
uint32_t ReadHex(const char16_t*& at, uint32_t most)
{
    uint32_t value = 0;
    for (; most; --most, ++at)
    {
        const char16_t digit = *at | 0x20;     // lower case; digits stay
        if (IsDigit(*at))
            value = value << 4 | static_cast<uint32_t>(*at - u'0');
        else if (digit >= u'a' && digit <= u'f')
            value = value << 4 | static_cast<uint32_t>(digit - u'a' + 10);
        else
            break;
    }
    return value;
}

const char16_t* ReadColor(const char16_t* text, uint32_t& value)
{
    constexpr uint32_t DIGITS = 6, OPAQUE = 0xFF000000;
    const char16_t* end = text + 1;
    value = OPAQUE | ReadHex(end, DIGITS);
    if (end == text + 1 + DIGITS)
        return end;
    CtlMarkupReport(u"CtlTextMl::ConvertParamUnsigned() ERROR: A non-hex character was found in some text that should "
                    u"be a set of six hex digits. Both upper and lower case letters are accepted. Example of a correct "
                    u"number: \"#32F00d\". Context: \"%s\".",
                    text);
    return nullptr;
}

// In any case, as all names in a text. Most styles have none.
uint32_t FindTextStyle(const char16_t* name)
{
    for (uint32_t style = 0; *name && style < TXT_STYLES; ++style)
        if (StrCompareIW(ConstTxtStyleGet(style).name, name) == 0)
            return style;
    return FR_TEXT_STYLE_OWN;
}

// A name that stands for a number: @ for a colour, $ for a text style.
const char16_t* ReadName(const char16_t* text, uint32_t& value)
{
    constexpr ptrdiff_t MOST = 80;
    const char16_t* const end = SkipWord(text + 1);
    char16_t name[MOST + 1];
    if (end - text - 1 > MOST)
        return nullptr;
    *std::copy(text + 1, end, name) = u'\0';
    if (*text == u'$')
    {
        value = FindTextStyle(name);
        return value == FR_TEXT_STYLE_OWN ? nullptr : end;
    }
    const NamedColor* color =
        std::ranges::find_if(COLORS, [&](const NamedColor& row) { return StrCompareIW(row.name, name) == 0; });
    if (color == std::end(COLORS))
        return nullptr;
    value = color->argb;
    return end;
}

const char16_t* ReadNumber(const char16_t* text, uint32_t& value, bool warnsOfSeparators)
{
    if (*text == u'#')
        return ReadColor(text, value);
    if (*text == u'@' || *text == u'$')
        return ReadName(text, value);
    const char16_t* at = text;
    if (*at == u'0' && at[1] == u'x')
    {
        constexpr uint32_t DIGITS = 8;
        at += 2;
        value = ReadHex(at, DIGITS);
        return at;
    }
    uint64_t number = 0;     // never what is left of a larger one
    for (; IsDigit(*at); ++at)
        number = std::min(number * 10 + static_cast<uint32_t>(*at - u'0'), uint64_t{UINT32_MAX});
    if (at == text)
        return nullptr;
    value = static_cast<uint32_t>(number);
    if (warnsOfSeparators && (*at == u',' || *at == u'.'))
        CtlMarkupReport(u"CtlTextMl::ConvertParamUnsigned() WARNING: An unexpected digit separator was found inside of "
                        u"text for an unsigned integer. If this is because of a numerical substitution being made "
                        u"during text decoding, please use \"[nosep]\" to remove these digit serperators. Context: "
                        u"\"%s\".",
                        text);
    return at;
}

const char16_t* ReadPair(const char16_t* text, Vec2& pair)
{
    constexpr uint32_t COUNT = 2, MOST = 4096;     // more than any screen shows
    float values[COUNT] = {};
    if (*text != u'(')
    {
        CtlMarkupReport(u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: Coordinates must begin with a left "
                        u"parenthesis. Example: \"(200, 100)\" Context: \"%s\".",
                        text);
        return nullptr;
    }
    const char16_t* at = text + 1;
    for (uint32_t i = 0; i < COUNT; ++i)
    {
        at = SkipBlanks(at);
        if (*at == u')' || IsEnd(*at))
        {
            CtlMarkupReport(u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but only "
                            u"%u dimension(s) could be parsed out. Context: \"%s\".",
                            COUNT, i, text);
            break;
        }
        if (i > 0 && *at++ != u',')
        {
            CtlMarkupReport(u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: A dimension delimeter was expected, but "
                            u"could not be found. Context: \"%s\".",
                            text);
            return nullptr;
        }
        uint32_t value;
        at = ReadNumber(SkipBlanks(at), value, false);
        if (!at)
            return nullptr;
        if (value > MOST)
        {
            CtlMarkupReport(u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: A dimension is larger than %u. Context: "
                            u"\"%s\".",
                            MOST, text);
            return nullptr;
        }
        values[i] = static_cast<float>(value);
    }
    pair = {values[0], values[1]};
    at = SkipBlanks(at);
    if (*at == u')')
        return at + 1;
    if (IsEnd(*at))
        return at;     // it ends the tag, too
    CtlMarkupReport(u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but the "
                    u"coordinate's end was not found after %u dimensions were parsed out. Context: \"%s\".",
                    COUNT, COUNT, text);
    return nullptr;
}

// --- Parameters ---

const char16_t* ReadAlign(const char16_t* text, uint32_t& value)
{
    const std::optional<int32_t> align = Match<ALIGNS>(text);
    value = static_cast<uint32_t>(align.value_or(0));
    return align ? text : nullptr;
}

const char16_t* ReadValue(uint32_t param, const char16_t* text, Tag::Value& value)
{
    const char16_t* end = nullptr;
    switch (param)
    {
    case Tag::HALIGN:
        if (!(end = ReadAlign(text, value.number)))
            CtlMarkupReport(u"CtlTextMl::ConvertParamSeries() ERROR: Unknown alignment name detected. Context: \"%s\".",
                            text);
        return end;
    case Tag::COLOR:
    case Tag::HOVER_COLOR:
        if (!(end = ReadNumber(text, value.number, true)))
            CtlMarkupReport(u"CtlTextMl::ConvertParamSeries() ERROR: Invalid color detected. Context: \"%s\".", text);
        return end;
    case Tag::ART_SIZE:
    case Tag::SIZE:
    case Tag::VIEW_POS:
    case Tag::VIEW_SIZE:
        if (!(end = ReadPair(text, value.pair)))
            CtlMarkupReport(
                u"CtlTextMl::ConvertParamSeries() ERROR: Invalid coordinate format detected. Context: \"%s\".", text);
        return end;
    default:
        if (!(end = ReadNumber(text, value.number, true)))
            CtlMarkupReport(u"CtlTextMl::ConvertParamSeries() ERROR: Invalid unsigned integer detected. Context: "
                            u"\"%s\".",
                            text);
        return end;
    }
}

// Answers where the tag ends.
const char16_t* ReadParams(const char16_t* const text, Tag& tag)
{
    for (const char16_t* at = SkipBlanks(text);; at = SkipBlanks(at))
    {
        if (IsEnd(*at))
            return at;
        const char16_t* value = at;
        const std::optional<int32_t> param = Match<PARAMS>(value);
        if (!param)
        {
            CtlMarkupReport(u"CtlTextMl::ConvertParamSeries() ERROR: Invalid parameter name detected. Context: "
                            u"\"%s\".",
                            at);
            at = SkipWord(at);
            continue;
        }
        const uint32_t bit = 1u << *param;
        if (tag.given & bit)
        {
            CtlMarkupReport(u"CtlTextMl::ConvertParamSeries() WARNING: Redundant tag parameter found and ignored. Full "
                            u"Context: \"%s\".",
                            text);
            at = SkipWord(value);
            continue;
        }
        if (tag.kind == Kind::LINK && *param == Tag::VALUE && *value >= u'a' && *value <= u'z')
        {
            at = SkipWord(value);     // an address: whoever takes the links reads it
            continue;
        }
        const char16_t* end = ReadValue(static_cast<uint32_t>(*param), value, tag.values[*param]);
        if (end)
            tag.given |= bit;
        at = end ? end : SkipWord(value);
    }
}
}

// Texts may be long, and full of mistakes.
const char16_t* CtlMarkupCite(const char16_t* text)
{
    constexpr size_t MOST = 800;
    static char16_t cited[MOST + 1];
    size_t count = 0;
    while (count < MOST && text[count] && (!count || text[count - 1] != u'>'))
        ++count;
    *std::copy_n(text, count, cited) = u'\0';
    return cited;
}

void CtlMarkupLog(std::u16string_view report)
{
    if (const size_t end = report.find(u'>'); end != report.npos)
        report = report.substr(0, end + 1);
    LogPrintW(LOG_FAILURE, u"%.*s", static_cast<int>(report.size()), report.data());
}

const char16_t* CtlMarkupReadTag(const char16_t* text, CtlMarkupTag& tag)
{
    tag.text = text;
    tag.given = 0;
    const char16_t* at = text;
    const std::optional<int32_t> name = Match<TAGS>(at);
    tag.kind = name ? static_cast<Kind>(*name & ~CLOSES) : Kind::UNKNOWN;
    tag.closes = name && *name & CLOSES;
    if (name)
        at = ReadParams(at, tag);
    else
    {
        CtlMarkupReport(u"CtlTextMl::Markup() ERROR: Invalid tag name detected. Context: \"%s\".", text);
        while (!IsEnd(*at))
            ++at;
    }
    return *at ? at + 1 : at;
}

std::u16string CtlMarkupQuote(std::u16string_view typed)
{
    if (typed.empty())
        return {};
    char16_t tag[24];
    StrPrintfW(tag, std::size(tag), u"<quote=%u>", static_cast<uint32_t>(typed.size()));
    return std::u16string(tag).append(typed);
}
