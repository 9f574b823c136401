// Texts with tags for colours, fonts, lists, links and pictures, laid out into a rectangle.
//
// Knows no frames: whoever asks brings a ruler for the text. Mistakes in a text are logged, and the tag is left out.
#pragma once

#include "Base/rtl/Array.h"
#include "Ui/Frame/FrText.h"

struct CtlMarkupStyle
{
    bool isLink = false;
    uint32_t link = 0xFFFFFFFF;     // its number, if it has one
    uint32_t linkColor = 0;
    uint32_t linkHoverColor = 0;
    uint32_t linkEffects = 0;

    uint32_t color = 0;     // transparent: that of the text style
    uint32_t effects = 0;
    uint32_t textStyle = FR_TEXT_STYLE_OWN;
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
    enum Source : uint8_t
    {
        LIST,     // the pictures that came with the text
        FILE,
        BULLET
    };
    Source source;
    uint32_t index;     // in the list
    FileId file;
    Rect rect;
    Vec2 art;                // the size of the whole picture
    Vec2 view, viewSize;     // the part of the picture that is seen, from its upper left corner
    CtlMarkupStyle style;
};

struct CtlMarkupLayout
{
    Array<CtlMarkupRun> runs;
    Array<CtlMarkupImage> images;
    Rect extents{};
};

// How text measures and breaks, and what is there.
class CtlMarkupRuler
{
public:
    virtual float LineHeight(uint32_t textStyle) = 0;
    virtual FrTextLayoutOut Layout(const FrTextLayoutRequest& text, Array<FrTextLine>& lines) = 0;
    virtual bool HasFile(FileId file) = 0;

protected:
    ~CtlMarkupRuler() = default;
};

// The mark before list items.
struct CtlMarkupBullet
{
    Vec2 art;
    Vec2 view;
    Vec2 size;
    Vec2 offset;
};

struct CtlMarkupRequest
{
    const char16_t* text;     // ends with a 0
    Rect rect;                // what has no room in it is left out
    CtlMarkupStyle style{};
    uint32_t images = 0;     // how many came with the text
    const CtlMarkupBullet* bullet = nullptr;
    bool isSingleLine = false;
    bool skipsLinks = false;
};

// Fills the layout anew. Its runs point into the text.
void CtlMarkup(const CtlMarkupRequest& request, CtlMarkupRuler& ruler, CtlMarkupLayout& layout);
