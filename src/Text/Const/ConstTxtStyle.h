// The styles that texts of the user interface are written in.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t TXT_STYLES = 15;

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
