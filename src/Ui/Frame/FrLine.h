// Lines of text: where a text may break, in every script, and where its lines go in their rectangle.
//
// Knows neither frames nor fonts: whoever asks brings a ruler. Each character belongs to exactly one line, also the white
// space that a break swallows. Heights grow upward.
#pragma once

#include "Graphics/Core/GrFont.h"
#include "Ui/Frame/FrText.h"

// How a font measures: the characters that fit, and their room.
class FrRuler
{
public:
    virtual GrFontExtent Measure(std::u16string_view text, float maxWidth) = 0;

    // The room of the first characters of what was measured last.
    virtual float WidthOf(size_t count) const = 0;

protected:
    ~FrRuler() = default;
};

bool FrTextIsCjk(char16_t character);     // scripts that are written without spaces, and Korean

// Whether the next line may begin with the character at this place.
bool FrTextCanBreakAt(std::u16string_view text, size_t place);

struct FrLineExtent
{
    uint32_t drawn = 0;        // characters
    uint32_t consumed = 0;     // with the white space behind them
    float width = 0;
};

// The next line. The indent is room at its start that is taken already: a word that doesn't fit behind it leaves the
// line empty. Otherwise a line takes at least one character, unless there is no width at all.
FrLineExtent FrTextBreakLine(std::u16string_view text, float width, float indent, FrRuler& ruler);

// Everything about a block of lines but its text.
struct FrLineBlock
{
    Rect rect;
    uint32_t flags = 0;       // FrTextFlags
    float lineHeight = 0;     // more than 0
    float pixelSize = 1;      // boxes start on whole pixels
    Vec2* pen = nullptr;      // where the text before it ended, from the upper left corner; moved to this one's end
};

// Breaks as many lines as the rectangle has room for, at least one, and places them. Appends them.
void FrLinesMake(std::u16string_view text, const FrLineBlock& block, FrRuler& ruler, Array<FrTextLine>& lines);
