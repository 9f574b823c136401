// What becomes of a line that was typed: where it goes, or what it does here.
//
// Knows no frames.
#pragma once

#include "Client/Chat/CommCli.h"

#include <string>
#include <string_view>

// In the order of their numbers, which preferences keep.
enum class GmChatTab : uint32_t
{
    ALL,
    ALLIANCE,
    GUILD,
    TEAM,
    TRADE,
    WHISPER,
    COUNT
};
uint32_t GmChatTabGetChannel(GmChatTab tab);

constexpr uint32_t GM_CHAT_LIMIT = 122;     // of a line with its end

// How many characters the message may have, with one for the end.
uint32_t GmChatLineGetLimit(GmChatTab tab, std::u16string_view name);

// The line as servers take it; empty when there is nothing to say. The name is the one to whisper to.
std::u16string GmChatLineBuild(GmChatTab tab, std::u16string_view name, std::u16string_view message);

enum class GmChatCommand : uint32_t
{
    NONE,
    DUMP,
    EXAMINE,
    TOGGLE_EXAMINE,
    WIKI,
    HELP
};
struct GmChatCommandLine
{
    GmChatCommand command = GmChatCommand::NONE;
    std::u16string_view argument;
};
GmChatCommandLine GmChatLineFindCommand(std::u16string_view message);
