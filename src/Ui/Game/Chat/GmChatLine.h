// What becomes of a typed line: where it goes, or what it does here.
//
// Knows no frames.
#pragma once

#include "Base/rtl/Types.h"

#include <optional>
#include <string>
#include <string_view>

// As preferences keep them.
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
char16_t GmChatTabGetSign(GmChatTab tab);     // by which a message names its channel

// How many characters the message may have besides the name of whom it is whispered to.
uint32_t GmChatLineGetLimit(GmChatTab tab, std::u16string_view name);

// Whose sign it is, if any.
std::optional<GmChatTab> GmChatTabFind(char16_t sign);

// As the server takes it; empty when nothing is said. A message can name its own channel with its first character.
std::u16string GmChatLineBuild(GmChatTab tab, std::u16string_view name, std::u16string_view message);
bool GmChatLineNamesChannel(std::u16string_view message);

enum class GmChatCommand : int32_t
{
    NONE,     // or one of the server's
    DUMP,     // the first three are for the server's own people
    EXAMINE,
    TOGGLE_EXAMINE,
    WIKI,
    HELP
};
struct GmChatCommandLine
{
    GmChatCommand command = GmChatCommand::NONE;
    std::u16string argument;
};
GmChatCommandLine GmChatLineFindCommand(std::u16string_view message);
