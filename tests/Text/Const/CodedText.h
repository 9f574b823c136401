// Coded strings in a readable form: "1634 (1: 12, 7: 05, 11: 1632)" is text 1634 with a number, a literal and a text.
#pragma once

#include "Base/rtl/Str.h"
#include "Text/TextParser.h"

#include <string>

inline std::string CodedTextToString(const char16_t*& at)
{
    const auto number = [&]
    {
        uint32_t value = 0;
        for (bool more = true; more; ++at)
        {
            value = value * WORD_VALUE_RANGE + ((*at & ~WORD_BIT_MORE) - WORD_VALUE_BASE);
            more = *at & WORD_BIT_MORE;
        }
        return std::to_string(value);
    };
    std::string text = number();
    const char* before = " (";
    while (TextIsParam(*at))
    {
        const uint32_t kind = *at++ - WORD_VALUE_BASE;
        text += before + std::to_string(kind) + ": ";
        before = ", ";
        if (TextFormOfKind(kind) == TextParam::Form::NUMBER)
        {
            text += number();
            continue;
        }
        if (TextFormOfKind(kind) == TextParam::Form::CODED)
            for (text += CodedTextToString(at); *at == WORD_JOIN;)
                text += " | " + CodedTextToString(++at);
        for (; *at != TERM_INTERMEDIATE && *at != WORD_END; ++at)
            text += static_cast<char>(*at);
        ++at;
    }
    return before[0] == ',' ? text + ")" : text;
}

inline std::string Told(const char16_t* coded)
{
    return coded ? CodedTextToString(coded) : "null";
}
