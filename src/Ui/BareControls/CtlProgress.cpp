#include "Ui/BareControls/CtlProgress.h"

#include "Base/rtl/Str.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlPaint.h"

#include <cmath>
#include <limits>

namespace
{
constexpr uint32_t FILL_LAYER = 4;
constexpr size_t NUMBERS_LENGTH = 32;
constexpr uint32_t MOST = std::numeric_limits<uint32_t>::max();

class Progress : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        UpdateNumbers();
    }
    void Build(const FrBuildMsg& in)
    {
        const std::u16string_view text = IsNumber() ? std::u16string_view(m_numbers) : m_label.Shown();
        FrSendMessage(Frame(), CtlProgressDrawMsg{in.mask, in.rect, in.outer, m_value, m_maximum,
                                                  text.empty() ? nullptr : text.data()});
    }
    void Measure(FrMeasureMsg& in) { in.needed = {in.width, 1.5f * FrGetFontHeight(Frame())}; }
    void Refresh()
    {
        FrSendMessage(Frame(), CtlProgressChangedMsg{CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM | CTL_PROGRESS_TEXT});
        FrUpdateRect(Frame());
    }

    // --- The plain look ---

    void Draw(const CtlProgressDrawMsg& in);
    void DrawText(CtlDrawTextMsg& in) { CtlPaintText(Frame(), in); }
    void Change(const CtlProgressChangedMsg& in)
    {
        if (in.changed & (CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM) && !MoveFill())
            FrInvalidateMask(Frame(), 1 << FILL_LAYER);
        if (in.changed & CTL_PROGRESS_TEXT)
            FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }

    // --- The owner ---

    void GetValue(CtlProgressGetValueMsg& in) { in.value = m_value; }
    void GetMaximum(CtlProgressGetMaximumMsg& in) { in.maximum = m_maximum; }
    void SetValue(const CtlProgressValueMsg& in) { Set(m_value, in.value); }
    void SetMaximum(const CtlProgressMaximumMsg& in) { Set(m_maximum, in.maximum); }
    void SetPercent(const CtlProgressPercentMsg& in)
    {
        Set(m_value, static_cast<uint32_t>(std::min<uint64_t>(uint64_t{in.percent} * m_maximum / 100, MOST)));
    }
    void SetRate(const CtlProgressRateMsg& in)
    {
        if (in.perSecond == m_rate)
            return;
        m_rate = in.perSecond;
        m_seconds = 0;
        if (m_rate == 0)
            FrMsgUnsubscribe<FrTickMsg>(*this);
        else
            FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Tick(const FrTickMsg& in);

    void SetLabel(const CtlProgressLabelMsg& in);
    void Decode(const FrTextMsg& in)
    {
        if (m_label.OnDecoded(in))
            Refresh();
    }
    void ChangeFontTable() { m_label.OnFontTable(Frame(), 0); }

private:
    bool IsNumber() const { return FrTestStyle(Frame(), CTL_PROGRESS_PERCENT | CTL_PROGRESS_VALUES); }
    bool UpdateNumbers();
    void Set(uint32_t& number, uint32_t value)
    {
        if (std::exchange(number, value) == value)
            return;
        const uint32_t text = UpdateNumbers() ? uint32_t{CTL_PROGRESS_TEXT} : 0;
        FrSendMessage(Frame(), CtlProgressChangedMsg{CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM | text});
    }
    bool MoveFill() const;

    uint32_t m_value = 0, m_maximum = 100;
    float m_rate = 0;         // in values a second
    double m_seconds = 0;     // that the value hasn't followed yet
    CtlLabel m_label;
    char16_t m_numbers[NUMBERS_LENGTH] = u"";

    // The filled part as it was painted, in a bar that lies. It is stretched when the value changes.
    Owned<HGrModel> m_fill;
    Rect m_bar{};
    bool m_isTall = false;
    float m_fillEnd = 0;
};

// --- The plain look ---

void Progress::Draw(const CtlProgressDrawMsg& in)
{
    m_isTall = CtlProgressIsVertical(in.rect);
    if (in.Has(FILL_LAYER))
    {
        m_bar = m_isTall ? CtlProgressTurnRect(in.rect) : in.rect;
        m_fillEnd = m_bar.x0 + (m_bar.x1 - m_bar.x0) * CtlProgressFraction(in.value, in.maximum);
        const HGrModel fill =
            FrSendPaint(Frame(), CTL_PROGRESS_PART_FILL, {m_bar.x0, m_bar.y0, m_fillEnd, m_bar.y1}, FILL_LAYER);
        if (m_isTall)
            CtlProgressTurnModel(fill);
        m_fill.reset(fill ? HandleDuplicate(fill) : nullptr);
    }

    constexpr float LEAST_ROOM = 0.85f;     // for a line of text
    const bool hasRoom = !m_isTall && in.rect.y1 - in.rect.y0 >= LEAST_ROOM * FrGetFontHeight(Frame());
    if (in.Has(FR_LAYER_TEXT) && in.text && hasRoom)
        FrSendMessage(Frame(), CtlDrawTextMsg{{.text = in.text,
                                               .rect = in.rect,
                                               .flags = FR_TEXT_CENTRE | FR_TEXT_MIDDLE | FR_TEXT_SINGLE_LINE,
                                               .effects = FNT_EFFECT_SHADOW}});
}

// Building the layer anew for each step would need new memory. False when there is nothing to stretch.
bool Progress::MoveFill() const
{
    const float start = FrSnapToPixel(m_bar.x0), painted = FrSnapToPixel(m_fillEnd) - start;
    if (!m_fill || painted <= 0)
        return false;
    const float end = m_bar.x0 + (m_bar.x1 - m_bar.x0) * CtlProgressFraction(m_value, m_maximum);
    const float scale = (FrSnapToPixel(end) - start) / painted;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransScaleTranslate(GR_TRANS_MODEL, {scale, 1, 1}, {start - start * scale, 0, 0});
    GrModelSetTransform(m_fill.get(), 0);
    if (m_isTall)
        CtlProgressTurnModel(m_fill.get());
    return true;
}

// --- The value ---

// Whether they are others now.
bool Progress::UpdateNumbers()
{
    char16_t text[NUMBERS_LENGTH] = u"";
    if (FrTestStyle(Frame(), CTL_PROGRESS_PERCENT))
        StrPrintfW(text, std::size(text), u"%llu%%", m_maximum ? uint64_t{m_value} * 100 / m_maximum : 0);
    else if (FrTestStyle(Frame(), CTL_PROGRESS_VALUES))
        StrPrintfW(text, std::size(text), u"%u / %u", m_value, m_maximum);
    if (std::u16string_view(text) == m_numbers)
        return false;
    std::ranges::copy(text, m_numbers);
    return true;
}

// In whole numbers; what is left of the time counts for the next one.
void Progress::Tick(const FrTickMsg& in)
{
    if (m_value <= m_maximum)
    {
        const double rate = std::abs(m_rate);
        m_seconds += in.seconds;
        const auto steps = static_cast<uint32_t>(std::min<double>(m_seconds * rate, MOST));
        if (steps == 0)
            return;
        m_seconds -= steps / rate;
        Set(m_value, m_rate > 0 ? m_value + std::min(m_maximum - m_value, steps) : m_value - std::min(m_value, steps));
        if (m_value != 0 && m_value != m_maximum)
            return;
    }
    m_rate = 0;
    FrMsgUnsubscribe<FrTickMsg>(*this);
    FrNotifyParent(Frame(), CtlProgressEnded{});
}

// --- The label ---

void Progress::SetLabel(const CtlProgressLabelMsg& in)
{
    if (!ED_CHECK(!IsNumber()))
        return;
    if (!in.label)
    {
        if (m_label.IsEmpty())
            return;
        m_label.Clear();
        Refresh();
    }
    else if (m_label.IsLiteral() || std::u16string_view(m_label.Stored()) != std::u16string_view(in.label))
        m_label.SetCoded(Frame(), in.label);
}

constexpr FrRow<Progress> ROWS[] = {
    FrOn<FrCreateMsg, &Progress::Create>,
    FrOn<FrBuildMsg, &Progress::Build>,
    FrOn<FrMeasureMsg, &Progress::Measure>,
    FrOn<FrFontMsg, &Progress::Refresh>,
    FrOn<FrTextMsg, &Progress::Decode>,
    FrHearWhile<FrTickMsg, &Progress::Tick>,
    FrHear<FrFontTableMsg, &Progress::ChangeFontTable>,
    // from its owner
    FrOn<CtlProgressGetValueMsg, &Progress::GetValue>,
    FrOn<CtlProgressGetMaximumMsg, &Progress::GetMaximum>,
    FrOn<CtlProgressValueMsg, &Progress::SetValue>,
    FrOn<CtlProgressRateMsg, &Progress::SetRate>,
    FrOn<CtlProgressMaximumMsg, &Progress::SetMaximum>,
    FrOn<CtlProgressPercentMsg, &Progress::SetPercent>,
    FrOn<CtlProgressLabelMsg, &Progress::SetLabel>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &Progress::DrawText>,
    FrOn<CtlProgressDrawMsg, &Progress::Draw>,
    FrOn<CtlProgressChangedMsg, &Progress::Change>,
};
}

constinit const FrClass CtlProgressProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlProgressSet(FrameId bar, uint32_t value, uint32_t maximum)
{
    FrSendMessage(bar, CtlProgressMaximumMsg{maximum});
    FrSendMessage(bar, CtlProgressValueMsg{value});
}

float CtlProgressFraction(uint32_t value, uint32_t maximum)
{
    return maximum ? static_cast<float>(std::min(value, maximum)) / static_cast<float>(maximum) : 0;
}

bool CtlProgressIsVertical(const Rect& rect)
{
    return rect.y1 - rect.y0 > rect.x1 - rect.x0;
}

Rect CtlProgressTurnRect(const Rect& rect)
{
    return {rect.y0, -rect.x1, rect.y1, -rect.x0};
}

void CtlProgressTurnModel(HGrModel model)
{
    constexpr GrMatrix QUARTER = {{{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}}, GR_MATRIX_ROTATED};
    if (!model)
        return;
    GrModelLoadTransform(model, 0);
    GrModelSetTransform(model, 0, GrMatrixMultiply(QUARTER, GrTransGetMatrix(GR_TRANS_MODEL)));
}
