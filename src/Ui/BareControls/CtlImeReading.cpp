#include "Ui/BareControls/CtlImeReading.h"

#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlPaint.h"

#include <string>

namespace
{
constexpr size_t MOST_STRINGS = 20;
constexpr uint32_t LAYER_SELECTION = 4;
constexpr float GAP_BESIDE = 3, GAP_BELOW = 2;

class Reading : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        constexpr uint32_t BACKGROUND = 0x80000000, SELECTION = 0xC8C83232;
        CtlPaintColor(Frame(), in, in.part == CTL_IME_READING_SELECTION ? SELECTION : BACKGROUND);
        return FrFlow::STOP;
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(FR_LAYER_TEXT))
            m_isHorizontal ? DrawBeside(in) : DrawBelow(in);
    }
    FrFlow SetMargins(FrMarginsMsg& in) { return in.Answer({3, 2, 3, 2}); }
    void Measure(FrMeasureMsg& in);
    void Redraw()
    {
        FrInvalidate(Frame());
        FrUpdateRect(Frame());
    }
    void Set(const CtlImeReadingMsg& in);
    void DrawText(CtlDrawTextMsg& in) { CtlPaintText(Frame(), in); }

private:
    void DrawBeside(const FrBuildMsg& in);
    void DrawBelow(const FrBuildMsg& in);
    void Draw(const std::u16string& text, const Rect& rect, uint32_t flags)
    {
        if (!text.empty())
            FrSendMessage(Frame(), CtlDrawTextMsg{{.text = text, .rect = rect, .flags = flags}, CtlGetState(Frame())});
    }
    FrArea SizeOf(const std::u16string& text) const
    {
        constexpr Rect ANY = {0, 0, 1e6f, 1e6f};
        return FrTextMeasure(Frame(), {.text = text, .rect = ANY, .flags = FR_TEXT_SINGLE_LINE});
    }

    bool m_isHorizontal = false;
    int32_t m_selected = -1;
    Array<std::u16string> m_strings;
};

void Reading::Set(const CtlImeReadingMsg& in)
{
    m_isHorizontal = in.isHorizontal;
    m_selected = in.selected;
    m_strings.Clear();
    const char16_t* text = in.strings;
    for (size_t i = 0; i < std::min<size_t>(in.count, MOST_STRINGS); ++i)
        text += m_strings.Add(text).size() + 1;
    Redraw();
}

void Reading::DrawBeside(const FrBuildMsg& in)
{
    float x = 0;
    for (const std::u16string& text : m_strings)
    {
        Draw(text, {x, 0, in.rect.x1, in.rect.y1}, FR_TEXT_SINGLE_LINE | FR_TEXT_MIDDLE);
        x += SizeOf(text).width + GAP_BESIDE;
    }
}

void Reading::DrawBelow(const FrBuildMsg& in)
{
    float top = in.rect.y1;
    for (size_t i = 0; i < m_strings.Count(); ++i)
    {
        const Rect line = {0, top - SizeOf(m_strings[i]).height, in.rect.x1, top};
        if (static_cast<int64_t>(i) == m_selected && in.Has(LAYER_SELECTION))
            FrSendPaint(Frame(), CTL_IME_READING_SELECTION, line, LAYER_SELECTION);
        Draw(m_strings[i], line, FR_TEXT_SINGLE_LINE);
        top = line.y0 - GAP_BELOW;
    }
}

// Strings below one another have room for four at least, so that the window doesn't jump while one types.
void Reading::Measure(FrMeasureMsg& in)
{
    constexpr float LEAST_LINES = 4, SPARE = 6;
    const float line = FrGetFontHeight(Frame()), count = static_cast<float>(m_strings.Count());
    FrArea sum{}, most = {m_isHorizontal ? 0 : line, line};
    for (const std::u16string& text : m_strings)
    {
        const FrArea size = SizeOf(text);
        sum = {sum.width + size.width, sum.height + size.height};
        most = {std::max(most.width, size.width), std::max(most.height, size.height)};
    }
    if (m_isHorizontal)
        in.needed = {sum.width + GAP_BESIDE * std::max(count - 1, 0.0f), most.height};
    else
        in.needed = {most.width, sum.height + (count < LEAST_LINES ? (LEAST_LINES - count) * line + SPARE
                                                                   : GAP_BELOW * (count - 1))};
}

constexpr FrRow<Reading> ROWS[] = {
    FrOn<FrPaintMsg, &Reading::Paint>,
    FrOn<FrBuildMsg, &Reading::Build>,
    FrOn<FrMarginsMsg, &Reading::SetMargins>,
    FrOn<FrMeasureMsg, &Reading::Measure>,
    FrOn<FrFontMsg, &Reading::Redraw>,
    // from the text box
    FrOn<CtlImeReadingMsg, &Reading::Set>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &Reading::DrawText>,
};
}

constinit const FrClass CtlImeReadingProc = {.rows = ROWS, .base = &CtlDefControlProc};
