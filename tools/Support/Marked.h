// Words with tags, for a text that is made up:  {TEXT_STRING, Str1(CodedText(Marked(u"<b>Wait</b>").c_str()))}
//
// Only texts of the client and of servers have tags. In Lit1 and the others nothing acts as one.
#pragma once

#include "Text/TextParser.h"

#include <string>

inline std::u16string Marked(std::u16string_view words)
{
    std::u16string coded{CONCAT_LITERAL};
    return coded.append(words) + TERM_INTERMEDIATE;
}
