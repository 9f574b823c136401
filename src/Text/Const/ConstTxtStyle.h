// The styles that texts of the user interface are written in.
#pragma once

#include "Base/rtl/Types.h"

enum TxtStyle : uint32_t
{
    TXT_BODY,
    TXT_BODY_EMPHASIS,
    TXT_BODY_DEEMPHASIS,
    TXT_CONTROL,
    TXT_CONTROL_DISABLED,
    TXT_CONTROL_HIGHLIGHT,
    TXT_TITLEBAR,
    TXT_HEADER_1,
    TXT_HEADER_2,
    TXT_BANNER_SUB,
    TXT_BANNER,
    TXT_CINECAPTION,
    TXT_PAPER_BODY,     // dark, for light backgrounds
    TXT_PAPER_HEADER_1,
    TXT_PAPER_HEADER_2,
    TXT_STYLES
};

struct ConstTxtStyle
{
    uint32_t style;
    uint32_t font;
    uint32_t flags;     // the frame system's
    uint32_t red;
    uint32_t green;
    uint32_t blue;
    const char16_t* name;
};

const ConstTxtStyle& ConstTxtStyleGet(uint32_t style);
