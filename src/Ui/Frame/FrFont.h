// Fonts and text styles, and how large texts are.
//
// A style names a font, a colour and effects. Fonts exist in tables, for languages that need other glyphs, and in steps
// of size; the present table and step decide what the fonts' numbers mean.
#pragma once

#include "Text/Const/ConstTxtStyle.h"
#include "Ui/Frame/FrClass.h"

#include <span>

constexpr uint32_t FR_TEXT_STYLE_OWN = 0xFFFFFFFF;     // the frame's; also "there is none"

// Styles are a TxtStyle. Children take over their parent's when they are created.
void FrSetFont(FrameId frame, uint32_t style);
float FrGetFontHeight(FrameId frame);     // of a line, in units of the interface
float FrFontGetHeight(uint32_t style);

enum FrFontTableFlags : uint32_t
{
    FR_FONT_TABLE_KEEP = 1,      // only asks for all texts anew
    FR_FONT_TABLE_COOKIE = 2     // what FrFontTableMsg hands on
};
void FrSetFontTable(uint32_t table, uint32_t flags);

// 0 is the designed size; each step below it a tenth less, and those above it have fonts of their own.
void FrSetTextSize(int32_t step);
int32_t FrGetTextSize();
bool FrIsTextSizeAuto();
float FrGetTextScale();

// --- Definitions, once when the client starts ---

// Characters from the first one up to, but without, the end.
struct FrFontRange
{
    uint32_t first, end;
    const char16_t* file;     // null: no characters
};
struct FrFontDefinition
{
    uint32_t effects;     // of GrFont.h, for every text of the font
    uint32_t width;       // of a cell, in pixels
    uint32_t height;
    std::span<const FrFontRange> ranges;     // none: the built-in font
};
void FrFontDefine(uint32_t table, uint32_t step, uint32_t font, const FrFontDefinition& definition);

struct FrTextStyle
{
    uint32_t font = 0;
    uint32_t effects = 0;
    uint32_t color = 0xFFFFFFFF;     // never transparent
    const char16_t* name = nullptr;
};
void FrTextStyleDefine(uint32_t index, const FrTextStyle& style);
uint32_t FrTextStyleFind(const char16_t* name);     // FR_TEXT_STYLE_OWN when there is none

// All fonts and styles of the game's constant tables.
void FrFontDefineTables();
