// The font that is built into the client: text can be shown before any file can be read.
#pragma once

#include "Graphics/Image/Font/FntRle.h"
#include "Graphics/Image/ImgFmt.h"

struct FntBuiltinDesc
{
    uint16_t firstCodePoint;
    FntBytes glyphs;     // one stream for each character from there on
    ImgSize cell;
};

FntBuiltinDesc FntBuiltinGetDesc();
