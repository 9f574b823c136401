// Which characters the chat of a region takes: players there can't all show the others' scripts.
#pragma once

#include "Text/Rules/GmName.h"

enum GmChatProblem : uint32_t
{
    GM_CHAT_TOO_LONG = 0x01,
    GM_CHAT_NO_TEXT = 0x02,     // control characters and such as belong to no script
    GM_CHAT_OTHER_SCRIPT = 0x08
};

struct GmChatResult
{
    GmTextError error;     // GM_TEXT_CHAT_REFUSED when anything is wrong
    uint32_t problems;     // GmChatProblem
};

// The output gets the line with '#' in place of what it may not contain.
GmChatResult GmChatTextFilter(std::span<char16_t> output, const char16_t* line, uint32_t region, bool allowAll);
