// What players have typed, as the chat's lines show it: nothing in it can open a tag, and templates are links.
//
// Knows no frames. All texts are decoded.
#pragma once

#include "Base/rtl/Types.h"

#include <string>
#include <string_view>
#include <vector>

struct GmChatLink     // to a template
{
    uint32_t id;     // in the line, from 2 on: 1 is whoever said it
    bool isEquipment;
    std::u16string code, name;
};

struct GmChatMarkup
{
    std::u16string text;
    std::u16string sender;     // also where the text hides a part of the name
    std::vector<GmChatLink> links;
};

struct GmChatMarkupRules
{
    uint32_t channel;
    uint32_t filter;                               // how much is hidden (CtFilterText)
    std::u16string_view skills{}, equipment{};     // what links begin with
};

// What stands before the first <quote> is the client's own, and keeps its tags.
GmChatMarkup GmChatMarkupWrite(std::u16string_view line, const GmChatMarkupRules& rules);
