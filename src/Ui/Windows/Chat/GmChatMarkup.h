// What players have typed, as the chat's lines show it: nothing in it can open a tag, and links to templates are links.
//
// Knows no frames. The texts are decoded.
#pragma once

#include "Base/rtl/Types.h"

#include <string>
#include <string_view>
#include <vector>

struct GmChatLink
{
    uint32_t id;     // in the line, from 2 on: 1 is whoever said it
    std::u16string code, name;
    bool isSkills;     // else equipment
};

struct GmChatMarkupLine
{
    uint32_t channel;
    uint32_t filter;                               // how strict (CtFilterText)
    std::u16string_view skills{}, equipment{};     // what links are called
};

// Changes the text in place. What stands before its first <quote> is the client's own, and may hold tags.
std::vector<GmChatLink> GmChatMarkupRewrite(std::u16string& text, const GmChatMarkupLine& line);
