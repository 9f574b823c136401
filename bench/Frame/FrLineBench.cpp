#include "Graphics/Core/GrFont.h"
#include "Support/Allocations.h"
#include "Support/Figure.h"
#include "Ui/Frame/FrLine.h"

#include <string>
#include <unicode/brkiter.h>
#include <vector>

namespace
{
constexpr float WIDTH = 400, HEIGHT = 14;
constexpr size_t CHARACTERS = 10'000;

class FontRuler final : public FrRuler
{
public:
    GrFontExtent Measure(std::u16string_view text, float maxWidth) override
    {
        return GrFontMeasure(m_font.get(), text, maxWidth, HEIGHT, 0, &m_widths);
    }
    float WidthOf(size_t count) const override { return m_widths.Of(count); }

private:
    GrFontWidths m_widths;
    Owned<HGrFont> m_font{GrFontCreateDefault()};
};

std::u16string MakeText()
{
    static constexpr std::u16string_view WORDS[] = {u"the ",  u"traveller ", u"who ",     u"crossed ", u"a ",
                                                    u"wide ", u"valley ",    u"before, ", u"rain. ",   u"(nobody) ",
                                                    u"came ", u"back ",      u"home-",    u"bound "};
    std::u16string text;
    uint32_t random = 1;
    while (text.size() < CHARACTERS)
    {
        random = random * 1664525 + 1013904223;
        text += WORDS[(random >> 16) % std::size(WORDS)];
    }
    text.resize(CHARACTERS);
    return text;
}
}

// A long text broken into lines as a frame does it, with the font's own measure; beside ICU, which finds the places
// where lines may break, and a sum of widths that are known beforehand.
BENCH(Lines)
{
    const std::u16string text = MakeText();
    FontRuler ruler;
    Array<FrTextLine> lines;
    const auto ours = [&]
    {
        lines.Clear();
        FrLinesMake(text, {.rect = {0, 0, WIDTH, FR_TEXT_ANY_HEIGHT}, .lineHeight = HEIGHT}, ruler, lines);
    };

    float widths[128];
    for (char16_t character = 0; character < std::size(widths); ++character)
        widths[character] = ruler.Measure({&character, 1}, GR_FONT_ANY_WIDTH).width;
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> breaks(
        icu::BreakIterator::createLineInstance(icu::Locale::getUS(), error));
    Require(U_SUCCESS(error), "ICU's line breaks");
    const icu::UnicodeString rivalText(false, text.data(), static_cast<int32_t>(text.size()));
    std::vector<int32_t> starts;
    const auto rival = [&]
    {
        starts.clear();
        breaks->setText(rivalText);
        float lineWidth = 0;
        int32_t last = 0;
        for (int32_t place = breaks->next(); place != icu::BreakIterator::DONE; last = place, place = breaks->next())
        {
            float width = 0;
            for (int32_t i = last; i < place; ++i)
                width += widths[text[static_cast<size_t>(i)]];
            if (lineWidth + width > WIDTH)
            {
                starts.push_back(last);
                lineWidth = 0;
            }
            lineWidth += width;
        }
    };
    ours();
    rival();
    Require(lines.Count() > 100 && lines.Count() < 2 * starts.size(), "breaking the text into lines");
    CompareSpeed("10,000 characters broken into lines, against ICU", 0.5, ours, rival);
    PrintNone("lines: allocations", CountAllocations(ours, 10), CountAllocations(rival, 10), "in 10 texts");
}
