#include "Ui/Game/Chat/GmChatMarkup.h"

#include "Base/rtl/Char.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/TypedText.h"
#include "Client/Account/AcctCli.h"
#include "Client/Chat/CtChat.h"
#include "Ui/BareControls/CtlMarkupTag.h"
#include "Ui/Game/Chat/GmChatLog.h"

namespace
{
constexpr std::u16string_view QUOTE = u"<quote>";

std::u16string Filter(std::u16string_view text, uint32_t level)
{
    std::u16string shown(text);
    CtFilterText(shown.data(), level);
    return shown;
}

template <typename... Args>
std::u16string Format(StrFormatW<Args...> format, Args... args)
{
    char16_t text[64];
    StrPrintfW(text, std::size(text), format, args...);
    return text;
}

// Whoever said it is the line's first link.
std::u16string WriteHead(std::u16string_view head, uint32_t filter, std::u16string& sender)
{
    constexpr std::u16string_view OPEN = u"<a=1>", CLOSE = u"</a>";
    std::u16string text(head);
    const size_t from = text.find(OPEN), to = text.rfind(CLOSE);
    if (from == text.npos || to == text.npos || to < from + OPEN.size())
        return text;
    const std::u16string name = text.substr(from + OPEN.size(), to - from - OPEN.size());
    sender = TypedGetPlain(name);
    return text.replace(from + OPEN.size(), name.size(), Filter(name, filter));
}

// The team's lines come in pieces.
std::u16string JoinPieces(std::u16string_view typed)
{
    constexpr std::u16string_view SEPARATOR = u"<p>";
    std::u16string text;
    for (size_t end; (end = typed.find(SEPARATOR)) != typed.npos; typed.remove_prefix(end + SEPARATOR.size()))
        text += typed.substr(0, end);
    return text.append(typed);
}

// Fonts draw nothing for these.
bool IsBlank(char16_t character)
{
    constexpr std::u16string_view WIDE = u"\u3000\u3164\uFFA0";
    const bool isSeparator =
        (character >= 0x2028 && character <= 0x202F) || (character >= 0x205F && character <= 0x206F);
    return CharIsWhite(character) || CharGetScript(character) <= CharScript::CONTROL || isSeparator ||
           WIDE.find(character) != WIDE.npos;
}

// Whoever filled up a line with blanks could write below it what looks like a notice of the game.
std::u16string JoinBlanks(std::u16string_view typed)
{
    std::u16string text;
    for (size_t at = 0; at < typed.size(); ++at)
    {
        const bool isBlank = IsBlank(typed[at]);
        while (isBlank && at + 1 < typed.size() && IsBlank(typed[at + 1]))
            ++at;
        text += isBlank ? u' ' : typed[at];
    }
    return text;
}

bool IsCode(std::u16string_view text)
{
    constexpr std::u16string_view LETTERS = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=";
    return text.find_first_not_of(LETTERS) == text.npos;
}

// [name;code]
struct Template
{
    size_t from, end;
    std::u16string name, code;
};
bool FindTemplate(std::u16string_view text, size_t from, Template& found)
{
    const size_t open = text.find(u'[', from), middle = text.find(u';', open), close = text.find(u']', middle);
    if (close == text.npos || middle == open + 1 || close == middle + 1)
        return false;
    found = {open, close + 1, std::u16string(text.substr(open + 1, middle - open - 1)),
             std::u16string(text.substr(middle + 1, close - middle - 1))};
    return true;
}

std::u16string WriteLink(const GmChatLink& link, const GmChatMarkupRules& rules)
{
    std::u16string text = Format(u"<a=%u color=@Quest>[", link.id);
    text.append(link.isEquipment ? rules.equipment : rules.skills).append(u"</a>");
    text += Format(u"<a=%u color=%u>", link.id, GmChatChannelTextColor(rules.channel));
    text += CtlMarkupQuote(link.name) + u"</a>";
    return text += Format(u"<a=%u color=@Quest>]</a>", link.id);
}
}

GmChatMarkup GmChatMarkupWrite(std::u16string_view line, const GmChatMarkupRules& rules)
{
    const size_t quote = line.find(QUOTE);
    GmChatMarkup out;
    out.text = WriteHead(line.substr(0, quote), rules.filter, out.sender);
    if (quote == line.npos)
        return out;

    const std::u16string said = TypedGetPlain(line.substr(quote + QUOTE.size()));
    const std::u16string typed = JoinBlanks(rules.channel == CHAT_PARTY ? JoinPieces(said) : said);
    const auto write = [&](size_t from, size_t end)
    { out.text += CtlMarkupQuote(Filter(std::u16string_view(typed).substr(from, end - from), rules.filter)); };

    size_t at = 0;
    const bool hasLinks = rules.channel != CHAT_ALL && rules.channel != CHAT_TRADE;
    for (Template found; hasLinks && FindTemplate(typed, at, found); at = found.end)
    {
        const AcctTemplateKind kind =
            IsCode(found.code) ? AcctCliTemplateClassifyCode(found.code.c_str()) : AcctTemplateKind::NONE;
        if (kind == AcctTemplateKind::NONE)
            break;
        write(at, found.from);
        out.links.push_back({static_cast<uint32_t>(out.links.size()) + 2, kind == AcctTemplateKind::EQUIPMENT,
                             found.code, Filter(found.name, rules.filter)});
        out.text += WriteLink(out.links.back(), rules);
    }
    write(at, typed.size());
    return out;
}
