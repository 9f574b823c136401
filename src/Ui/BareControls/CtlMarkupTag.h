// The tags of marked-up texts, such as <c=@Warning> and <img fileId=1337 size=(32,32)>.
//
// Names are matched without their case, and the first one that a text begins with is taken: <brx> before <br>, <br>
// before <b>. Mistakes are logged, and what is wrong is left out.
#pragma once

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Ui/Frame/FrMsg.h"

enum class CtlMarkupTagKind : uint8_t
{
    LINE_BREAK,
    LONG_LINE_BREAK,
    IMAGE,
    PARAGRAPH,
    QUOTE,

    // These hold until they are closed.
    LINK,
    BOLD,
    COLOR,
    FONT,
    INDENT,
    ITEM,
    UNDERLINE,
    STRIKE,

    UNKNOWN
};

enum class CtlMarkupAlign : uint8_t
{
    CENTRE = 1,
    LEFT = 2,
    RIGHT = 3
};

struct CtlMarkupTag
{
    enum Param : uint8_t
    {
        HALIGN,
        ART_SIZE,
        CONSUME_V,
        FILE_ID,
        COLOR,
        SIZE,
        HOVER_COLOR,
        TEXT_FLOW,
        VIEW_POS,
        VIEW_SIZE,
        VALUE,     // that stands right behind the name
        PARAMS
    };

    bool Has(Param param) const { return given >> param & 1; }
    uint32_t Number(Param param, uint32_t otherwise) const { return Has(param) ? values[param].number : otherwise; }
    Vec2 Pair(Param param, Vec2 otherwise) const { return Has(param) ? values[param].pair : otherwise; }

    const char16_t* text = nullptr;     // from its < on, for reports
    CtlMarkupTagKind kind = CtlMarkupTagKind::UNKNOWN;
    bool closes = false;
    uint32_t given = 0;     // a bit for each parameter

    struct Value
    {
        uint32_t number;
        Vec2 pair;
    };
    Value values[PARAMS];
};

// The text begins with < and ends with a 0. Answers where it goes on behind the tag.
const char16_t* CtlMarkupReadTag(const char16_t* text, CtlMarkupTag& tag);

// Logs a mistake with the text that it cites, up to the end of the first tag there.
void CtlMarkupLog(std::u16string_view report);
const char16_t* CtlMarkupCite(const char16_t* text);     // lasts until the next one
constexpr uint32_t CtlMarkupCite(uint32_t number)
{
    return number;
}
template <typename... Args>
void CtlMarkupReport(StrFormatW<Args...> format, Args... args)
{
    char16_t report[1024];
    StrPrintfW(report, std::size(report), format, CtlMarkupCite(args)...);
    CtlMarkupLog(report);
}

// What somebody typed, for a text with tags: nothing in it is read as one.
std::u16string CtlMarkupQuote(std::u16string_view typed);
