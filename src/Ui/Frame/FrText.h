// Text in lines, as it fits a rectangle.
#pragma once

#include "Base/rtl/Array.h"
#include "Ui/Frame/FrFont.h"
#include "Ui/Frame/FrMsg.h"

#include <string_view>

struct GrFontWidths;

enum FrTextFlags : uint32_t
{
    FR_TEXT_CENTRE = 0x1,     // each line; else they begin at the left
    FR_TEXT_RIGHT = 0x2,
    FR_TEXT_MIDDLE = 0x4,     // the whole block; else it begins at the top
    FR_TEXT_BOTTOM = 0x8,
    FR_TEXT_SINGLE_LINE = 0x10
};

constexpr float FR_TEXT_ANY_HEIGHT = 1e7f;

struct FrTextLayoutRequest
{
    std::u16string_view text;     // up to its first 0
    Rect rect;                    // in the frame's client area
    uint32_t flags = 0;           // FrTextFlags
    uint32_t style = FR_TEXT_STYLE_OWN;
    uint32_t effects = 0;     // of GrFont.h, besides those of style and font
    uint32_t color = 0;       // transparent: the style's

    // Where the text before ended, from the rectangle's upper left corner; the text goes on there and moves it.
    Vec2* pen = nullptr;
};

struct FrTextLine
{
    const char16_t* text;
    uint32_t count;        // of characters drawn
    uint32_t consumed;     // with the space or line feed behind them
    Rect box;
};

struct FrTextLayoutOut
{
    Rect extents;        // of all lines; empty without any
    size_t consumed;     // how many characters had room
};

// The answers are added to whichever arrays are given.
FrTextLayoutOut FrTextLayout(FrameId frame, const FrTextLayoutRequest& request, Array<Owned<HGrModel>>* models,
                             Array<FrTextLine>* lines = nullptr);
FrArea FrTextMeasure(FrameId frame, const FrTextLayoutRequest& request, Array<FrTextLine>* lines = nullptr);

// On one line: the room of each beginning of the text, for carets and selections. Answers that of the whole text.
float FrTextMeasureWidths(FrameId frame, const FrTextLayoutRequest& request, GrFontWidths& widths);

// Has a coded text decoded: FrTextMsg brings it with the cookie, inside this call when all is there. A request replaces
// the frame's last one with the same cookie.
void FrTextRequest(FrameId frame, CodedText text, uint32_t cookie);
