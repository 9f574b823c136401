// Measures marked-up text without fonts: each character is a square box.
#pragma once

#include "Ui/BareControls/CtlMarkup.h"
#include "Ui/Frame/FrLine.h"

class PlainRuler final : public CtlMarkupRuler, FrRuler
{
public:
    static constexpr float WIDTH = 10, HEIGHT = 14;
    static constexpr uint32_t LARGE = 1;     // a text style of twice the height
    static constexpr FileId FILE{1337};      // the only one that is there

    float LineHeight(uint32_t textStyle) override { return textStyle == LARGE ? 2 * HEIGHT : HEIGHT; }
    FrTextLayoutOut Layout(const FrTextLayoutRequest& text, Array<FrTextLine>& lines) override
    {
        const size_t first = lines.Count();
        FrLinesMake(text.text, {text.rect, text.flags, LineHeight(text.style), 1, text.pen}, *this, lines);
        FrTextLayoutOut out{};
        for (size_t i = first; i < lines.Count(); ++i)
        {
            out.consumed += lines[i].consumed;
            out.extents = lines[i].box;
        }
        return out;
    }
    bool HasFile(FileId file) override { return file == FILE; }

private:
    GrFontExtent Measure(std::u16string_view text, float maxWidth) override
    {
        const double most = std::max(double{maxWidth} / WIDTH, 0.0);
        const size_t count = most < static_cast<double>(text.size()) ? static_cast<size_t>(most) : text.size();
        return {count, WidthOf(count)};
    }
    float WidthOf(size_t count) const override { return WIDTH * static_cast<float>(count); }
};
