#include "Ui/Game/Chat/GmChatLine.h"

#include "Base/Error/Check.h"
#include "Base/rtl/TokenTable.h"
#include "Messages/ChatChannel.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr size_t LINE = 122;     // of a line with its first character

struct Tab
{
    uint32_t channel;
    char16_t prefix;
};
constexpr Tab TABS[] = {{CHAT_ALL, u'!'},   {CHAT_ALLIANCE, u'%'}, {CHAT_GUILD, u'@'},
                        {CHAT_PARTY, u'#'}, {CHAT_TRADE, u'$'},    {CHAT_WHISPER, u'"'}};
static_assert(std::size(TABS) == size_t(GmChatTab::COUNT));

const Tab& GetTab(GmChatTab tab)
{
    return TABS[ED_CHECK(tab < GmChatTab::COUNT) ? size_t(tab) : 0];
}

constexpr std::u16string_view SPACES = u" \t\n\v\f\r";

constexpr TokenName COMMANDS[] = {
    {u".chatDump", int32_t(GmChatCommand::DUMP)},
    {u".examine", int32_t(GmChatCommand::EXAMINE)},
    {u".toggleexamine", int32_t(GmChatCommand::TOGGLE_EXAMINE)},
    {u"wiki", int32_t(GmChatCommand::WIKI)},
    // in each language
    {u"help", int32_t(GmChatCommand::HELP)},
    {u"도움", int32_t(GmChatCommand::HELP)},
    {u"도움줘", int32_t(GmChatCommand::HELP)},
    {u"aide", int32_t(GmChatCommand::HELP)},
    {u"hilfe", int32_t(GmChatCommand::HELP)},
    {u"aiuto", int32_t(GmChatCommand::HELP)},
    {u"ayuda", int32_t(GmChatCommand::HELP)},
    {u"幫助", int32_t(GmChatCommand::HELP)},
    {u"帮助", int32_t(GmChatCommand::HELP)},
    {u"ヘルプ", int32_t(GmChatCommand::HELP)},
    {u"pomoc", int32_t(GmChatCommand::HELP)},
    {u"помощь", int32_t(GmChatCommand::HELP)},
};
}

uint32_t GmChatTabGetChannel(GmChatTab tab)
{
    return GetTab(tab).channel;
}

char16_t GmChatTabGetSign(GmChatTab tab)
{
    return GetTab(tab).prefix;
}

std::optional<GmChatTab> GmChatTabFind(char16_t sign)
{
    const auto found = std::ranges::find(TABS, sign, &Tab::prefix);
    return found != std::end(TABS) ? std::optional(GmChatTab(found - TABS)) : std::nullopt;
}

uint32_t GmChatLineGetLimit(GmChatTab tab, std::u16string_view name)
{
    constexpr size_t PREFIX = 1, COMMA = 1;
    const size_t taken = PREFIX + (tab == GmChatTab::WHISPER ? name.size() + COMMA : 0);
    return static_cast<uint32_t>(taken < LINE ? LINE - taken : 0);
}

bool GmChatLineNamesChannel(std::u16string_view message)
{
    constexpr std::u16string_view PREFIXES = u"!\"#$%/@";
    return !message.empty() && PREFIXES.find(message.front()) != PREFIXES.npos;
}

std::u16string GmChatLineBuild(GmChatTab tab, std::u16string_view name, std::u16string_view message)
{
    const bool namesChannel = GmChatLineNamesChannel(message);
    if (message.substr(namesChannel).find_first_not_of(SPACES) == message.npos)
        return {};
    std::u16string line;
    if (!namesChannel)
        line += GetTab(tab).prefix;
    if (!namesChannel && tab == GmChatTab::WHISPER)
        line.append(name) += u',';
    return line.append(message);
}

GmChatCommandLine GmChatLineFindCommand(std::u16string_view message)
{
    static const TokenTable table = []
    {
        TokenTable all;
        TokenTableInit(all, COMMANDS);
        return all;
    }();
    if (!message.starts_with(u'/'))
        return {};
    const std::u16string_view text = message.substr(1);
    const std::u16string word(text.substr(0, text.find(u' ')));
    const int32_t token = TokenTableFind(table, word.c_str());
    if (token == TOKEN_NONE)
        return {};
    const size_t argument = text.find_first_not_of(u' ', word.size());
    return {GmChatCommand(token), std::u16string(argument == text.npos ? u"" : text.substr(argument))};
}
