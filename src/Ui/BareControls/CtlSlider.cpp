#include "Ui/BareControls/CtlSlider.h"

#include "Base/rtl/Polygon.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlPaint.h"

#include <cmath>

namespace
{
constexpr uint32_t TRACK_LAYER = 4, THUMB_LAYER = 5;

// While a press beside the thumb draws it there.
enum Timer : uint32_t
{
    DELAY,
    STEPS
};
constexpr float DELAY_SECONDS = 0.25f;

class Slider : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& range = in.Get<CtlSliderRange>();
        if (ED_CHECK(range.minimum <= range.maximum))
            m_range = range;
        m_value = m_target = m_range.minimum;
    }

    // --- Looks ---

    FrFlow Paint(FrPaintMsg& in);
    void Build(const FrBuildMsg& in);
    void Measure(FrMeasureMsg& in);
    void Enable() { FrInvalidateMask(Frame(), 1 << THUMB_LAYER); }
    void Focus() { FrInvalidate(Frame()); }
    void ChangeFont() { FrUpdateRect(Frame()); }
    FrFlow GetLook(CtlSliderLookMsg& in)
    {
        in = {.track = 4, .thumb = {8, 16}};
        return FrFlow::STOP;
    }

    // --- The user ---

    void KeyDown(const FrKeyDownMsg& in);
    void Press(const FrPressMsg& in);
    void Move(const FrMouseMoveMsg& in);
    void Release(const FrReleaseMsg& in);
    void Expire(const FrTimerMsg& in);

    // --- The owner ---

    void SetRange(const CtlSliderRangeMsg& in);
    void SetValue(const CtlSliderValueMsg& in)
    {
        if (ED_CHECK(in.value >= m_range.minimum && in.value <= m_range.maximum))
            ChangeValue(in.value);
    }
    void GetValue(CtlSliderGetValueMsg& in) { in.value = m_value; }

private:
    bool IsUpright() const { return FrTestStyle(Frame(), CTL_SLIDER_UPRIGHT); }
    float Along(const FrMouse& mouse) const { return IsUpright() ? mouse.y : mouse.x; }

    int64_t Steps() const { return int64_t{m_range.maximum} - m_range.minimum; }
    double Fraction() const
    {
        return Steps() ? static_cast<double>(int64_t{m_value} - m_range.minimum) / static_cast<double>(Steps()) : 0;
    }
    int32_t FindValue(double fraction) const
    {
        return static_cast<int32_t>(m_range.minimum + std::llround(fraction * static_cast<double>(Steps())));
    }
    int32_t ValueAt(float thumbMiddle) const
    {
        return FindValue(m_travel > 0 ? std::clamp((thumbMiddle - m_thumbLength / 2) / m_travel, 0.0f, 1.0f) : 0);
    }

    Rect FindThumb() const;
    void PlaceThumb() const;
    void ChangeValue(int32_t value);
    void ChangeByUser(int64_t value);
    bool StepToTarget(int64_t steps);

    CtlSliderRange m_range;
    int32_t m_value = 0;
    int32_t m_target = 0;     // where a press beside the thumb draws it
    bool m_isDragged = false;
    float m_grab = 0;       // from the thumb's middle to the mouse that drags it
    float m_waited = 0;     // in steps towards the target, while less than one

    // As it was drawn last.
    Rect m_first{};     // the thumb at the minimum
    float m_thumbLength = 0, m_travel = 0;
    Owned<HGrModel> m_thumb;
};

// --- Looks ---

FrFlow Slider::Paint(FrPaintMsg& in)
{
    constexpr uint32_t LIGHT = 0xFFC8C8C8, DARK = 0xFF808080;
    if (in.part != CTL_SLIDER_TRACK && in.part != CTL_SLIDER_THUMB)
        return FrFlow::GO_ON;
    CtlPaintColor(Frame(), in, in.part == CTL_SLIDER_THUMB && FrIsEnabled(Frame()) ? DARK : LIGHT);
    return FrFlow::STOP;
}

void Slider::Build(const FrBuildMsg& in)
{
    const CtlSliderLookMsg look = FrSendMessage(Frame(), CtlSliderLookMsg{});
    const auto [width, height] = look.thumb;
    const float x = in.rect.x1 / 2, y = in.rect.y1 / 2, half = look.track / 2;
    const bool isUpright = IsUpright();
    m_first =
        isUpright ? Rect{x - width / 2, 0, x + width / 2, height} : Rect{0, y - height / 2, width, y + height / 2};
    m_thumbLength = isUpright ? height : width;
    m_travel = (isUpright ? in.rect.y1 : in.rect.x1) - m_thumbLength;

    if (in.Has(THUMB_LAYER))
    {
        const HGrModel thumb = FrSendPaint(Frame(), CTL_SLIDER_THUMB, m_first, THUMB_LAYER);
        m_thumb.reset(thumb ? HandleDuplicate(thumb) : nullptr);
        PlaceThumb();
    }
    if (in.Has(TRACK_LAYER))
        FrSendPaint(Frame(), CTL_SLIDER_TRACK,
                    isUpright ? Rect{x - half, 0, x + half, in.rect.y1} : Rect{0, y - half, in.rect.x1, y + half},
                    TRACK_LAYER);
}

void Slider::Measure(FrMeasureMsg& in)
{
    const CtlSliderLookMsg look = FrSendMessage(Frame(), CtlSliderLookMsg{});
    const bool isUpright = IsUpright();
    const float across = std::max(look.track, isUpright ? look.thumb.width : look.thumb.height);
    const float length = across * static_cast<float>(Steps()) / 2;
    in.needed = isUpright ? FrArea{across, length} : FrArea{length, across};
}

Rect Slider::FindThumb() const
{
    const float way = FrSnapToPixel(static_cast<float>(Fraction()) * std::max(m_travel, 0.0f));
    return m_first + (IsUpright() ? Rect{0, way, 0, way} : Rect{way, 0, way, 0});
}

void Slider::PlaceThumb() const
{
    if (!m_thumb)
        return;
    const Rect now = FindThumb();
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, {now.x0 - m_first.x0, now.y0 - m_first.y0, 0});
    GrModelSetTransform(m_thumb.get(), 0);
}

// --- The value ---

void Slider::ChangeValue(int32_t value)
{
    m_value = value;
    PlaceThumb();
}

void Slider::ChangeByUser(int64_t value)
{
    const auto limited = static_cast<int32_t>(std::clamp<int64_t>(value, m_range.minimum, m_range.maximum));
    if (limited == m_value)
        return;
    ChangeValue(limited);
    FrNotifyParent(Frame(), CtlChanged{limited});
}

// The thumb stays where it is.
void Slider::SetRange(const CtlSliderRangeMsg& in)
{
    if (!ED_CHECK(in.minimum <= in.maximum))
        return;
    const double fraction = Fraction();
    m_range = in;
    m_value = m_target = FindValue(fraction);
    FrInvalidateMask(Frame(), 1 << THUMB_LAYER);
    FrUpdateRect(Frame());
}

// --- The user ---

void Slider::KeyDown(const FrKeyDownMsg& in)
{
    // The thumb of an upright one goes where the arrow points.
    const uint32_t on = IsUpright() ? KEY_UP : KEY_DOWN, back = IsUpright() ? KEY_DOWN : KEY_UP;
    if (in.key == KEY_RIGHT || in.key == on)
        ChangeByUser(int64_t{m_value} + 1);
    else if (in.key == KEY_LEFT || in.key == back)
        ChangeByUser(int64_t{m_value} - 1);
}

void Slider::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    FrNotifyParent(Frame(), CtlSliderPressed{});
    const Rect thumb = FindThumb();
    m_grab = Along(in) - (IsUpright() ? thumb.y0 + thumb.y1 : thumb.x0 + thumb.x1) / 2;
    m_isDragged = RectContainsPoint(thumb, {in.x, in.y});
    if (m_isDragged)
        return;
    m_target = ValueAt(Along(in));
    FrTimerSet(Frame(), DELAY, DELAY_SECONDS);
    if (!StepToTarget(1))
        FrTimerKill(Frame(), DELAY);
}

void Slider::Move(const FrMouseMoveMsg& in)
{
    if (!(in.held & FR_MOUSE_LEFT))
        return;
    if (m_isDragged)
        ChangeByUser(ValueAt(Along(in) - m_grab));
    else
        m_target = ValueAt(Along(in));
}

void Slider::Release(const FrReleaseMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    if (std::exchange(m_isDragged, false))
        ChangeValue(ValueAt(Along(in) - m_grab));
    FrTimerKill(Frame(), DELAY);
    FrTimerKill(Frame(), STEPS);
    FrNotifyParent(Frame(), CtlSliderReleased{m_value});
}

// --- Towards a press beside the thumb ---

// False when it is there already.
bool Slider::StepToTarget(int64_t steps)
{
    if (m_value == m_target)
        return false;
    ChangeByUser(m_value < m_target ? std::min<int64_t>(m_value + steps, m_target)
                                    : std::max<int64_t>(m_value - steps, m_target));
    return true;
}

// The whole way takes a second, however few pictures are drawn meanwhile.
void Slider::Expire(const FrTimerMsg& in)
{
    if (in.timer != DELAY && in.timer != STEPS)
        return;
    m_waited = in.timer == DELAY ? 1 : m_waited + in.seconds * static_cast<float>(Steps());
    const int64_t steps = std::max<int64_t>(static_cast<int64_t>(m_waited), 1);
    m_waited = std::max(m_waited - static_cast<float>(steps), 0.0f);
    FrTimerSet(Frame(), STEPS, 1 / static_cast<float>(std::max<int64_t>(Steps(), 1)));
    if (!StepToTarget(steps))
        FrTimerKill(Frame(), STEPS);
}

constexpr FrRow<Slider> ROWS[] = {
    FrOn<FrCreateMsg, &Slider::Create>,
    FrOn<FrPaintMsg, &Slider::Paint>,
    FrOn<FrBuildMsg, &Slider::Build>,
    FrOn<FrMeasureMsg, &Slider::Measure>,
    FrOn<FrEnableMsg, &Slider::Enable>,
    FrOn<FrFocusMsg, &Slider::Focus>,
    FrOn<FrFontMsg, &Slider::ChangeFont>,
    FrOn<FrKeyDownMsg, &Slider::KeyDown>,
    FrOn<FrPressMsg, &Slider::Press>,
    FrOn<FrMouseMoveMsg, &Slider::Move>,
    FrOn<FrReleaseMsg, &Slider::Release>,
    FrOn<FrTimerMsg, &Slider::Expire>,
    // from its owner
    FrOn<CtlSliderRangeMsg, &Slider::SetRange>,
    FrOn<CtlSliderValueMsg, &Slider::SetValue>,
    FrOn<CtlSliderGetValueMsg, &Slider::GetValue>,
    // from itself, when no skin answers
    FrOn<CtlSliderLookMsg, &Slider::GetLook>,
};
}

constinit const FrClass CtlSliderProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlSliderSetValue(FrameId slider, int32_t value)
{
    FrSendMessage(slider, CtlSliderValueMsg{value});
}

int32_t CtlSliderGetValue(FrameId slider)
{
    return FrSendMessage(slider, CtlSliderGetValueMsg{}).value;
}
