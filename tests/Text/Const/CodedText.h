// Coded strings in a readable form: "1634 (1: 12, 7: 05, 11: 1632)" is text 1634 with a number, a literal and a text.
#pragma once

#include "Base/rtl/Str.h"
#include "Text/TextParser.h"

#include <string>

// Up to the end of the string, which may hold several texts.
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
            text += CodedTextToString(at);
        for (; *at != TERM_INTERMEDIATE && *at != WORD_END; ++at)
            text += static_cast<char>(*at);
        ++at;
    }
    if (before[0] == ',')
        text += ")";
    return *at == WORD_JOIN ? text + " | " + CodedTextToString(++at) : text;
}

inline std::string Told(CodedText text)
{
    const char16_t* words = text;
    return words ? CodedTextToString(words) : "null";
}
