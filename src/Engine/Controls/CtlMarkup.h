// Texts with tags for colours, fonts, lists, links and pictures, laid out into a rectangle.
//
// Knows no frames: whoever asks brings a ruler for the runs. Mistakes in a text are logged, and the tag is left out.
#pragma once

#include "Base/rtl/Array.h"
#include "Ui/Frame/FrText.h"

constexpr int32_t CTL_MARKUP_NO_LINK = -1;

struct CtlMarkupStyle
{
    int32_t link = CTL_MARKUP_NO_LINK;     // that the text belongs to
    uint32_t color = 0;                    // transparent: that of the text style
    uint32_t effects = 0;
    uint32_t textStyle = FR_TEXT_STYLE_OWN;
    uint32_t linkColor = 0;
    uint32_t linkHoverColor = 0;
    uint32_t linkEffects = 0;
};

// Text in one style on one line.
struct CtlMarkupRun
{
    std::u16string_view text;
    Rect rect;
    CtlMarkupStyle style;
};

struct CtlMarkupImage
{
    int32_t index;     // among the pictures that came with the text; -1: the file
    FileId file;
    Rect rect;
    FrArea art;     // the size of the whole picture,
    Rect view;      // and the part of it that is seen
    int32_t link;
    bool isBullet;
};

struct CtlMarkupLayout
{
    Array<CtlMarkupRun> runs;
    Array<CtlMarkupImage> images;
    Rect extents{};
};

// How the text of a run measures and breaks.
class CtlMarkupRuler
{
public:
    virtual float LineHeight(uint32_t textStyle) = 0;
    virtual FrTextLayoutOut Layout(const FrTextLayoutRequest& text, Array<FrTextLine>& lines) = 0;

protected:
    ~CtlMarkupRuler() = default;
};

// The runs point into the text.
void CtlMarkup(std::u16string_view text, const Rect& rect, const CtlMarkupStyle& base, uint32_t images,
               CtlMarkupRuler& ruler, CtlMarkupLayout& out);
