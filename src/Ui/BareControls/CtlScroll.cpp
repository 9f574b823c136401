#include "Ui/BareControls/CtlScroll.h"

#include "Base/rtl/Math.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlPaint.h"

#include <cmath>

namespace
{
constexpr uint32_t TRACK_LAYER = 4, THUMB_LAYER = 5;
constexpr float LEAST_THUMB = 32, DEFAULT_THICKNESS = 12, DEFAULT_ARROWS = 24;

constexpr uint32_t REPEAT_TIMER = 0;
constexpr float FIRST_REPEAT = 0.5f, NEXT_REPEAT = 0.1f, SLIDE = 0.25f;     // in seconds

// --- Positions ---

// They may lie beyond what 32 bits hold until they are limited.
int64_t CountOf(const CtlScrollInfo& info)
{
    return int64_t{info.maximum} - info.minimum + 1;
}
int64_t LastOf(const CtlScrollInfo& info)
{
    return std::max<int64_t>(int64_t{info.maximum} + 1 - info.page, info.minimum);
}
int32_t Limited(const CtlScrollInfo& info, int64_t position)
{
    return static_cast<int32_t>(std::clamp<int64_t>(position, info.minimum, LastOf(info)));
}

// --- Where the parts are ---

// What the mouse can press. The track has two halves, beside the thumb.
enum class Zone : uint8_t
{
    NONE,
    ON,
    BACK,
    TRACK_ON,
    TRACK_BACK,
    THUMB
};

struct ZoneData
{
    CtlScrollPart part;
    CtlScrollBy step;     // of those that scroll while they are held down
};
constexpr ZoneData ZONES[] = {
    {CTL_SCROLL_NONE, {}},      {CTL_SCROLL_ON, {1, 0}},     {CTL_SCROLL_BACK, {-1, 0}},
    {CTL_SCROLL_TRACK, {0, 1}}, {CTL_SCROLL_TRACK, {0, -1}}, {CTL_SCROLL_THUMB, {}},
};
constexpr const ZoneData& DataOf(Zone zone)
{
    return ZONES[static_cast<uint32_t>(zone)];
}

struct KeyStep
{
    uint32_t key;
    CtlScrollBy step;
};
constexpr KeyStep KEYS[] = {
    {KEY_DOWN, {1, 0}},  {KEY_RIGHT, {1, 0}},     {KEY_UP, {-1, 0}},
    {KEY_LEFT, {-1, 0}}, {KEY_PAGE_DOWN, {0, 1}}, {KEY_PAGE_UP, {0, -1}},
};

// Distances from the upper or left end: first the arrow back, then the track, then the arrow on.
struct Places
{
    float track, trackEnd, end;
    float thumb, thumbEnd;
    float step;     // of the thumb for each position; 0 when everything is on one page
};

class Scroll : public CtlInstance
{
public:
    // --- Looks ---

    FrFlow Paint(FrPaintMsg& in);
    void Build(const FrBuildMsg& in);
    void Measure(FrMeasureMsg& in);

    // --- The user ---

    void KeyDown(const FrKeyDownMsg& in)
    {
        const auto found = std::ranges::find(KEYS, in.key, &KeyStep::key);
        if (found != std::end(KEYS))
            TellStep(found->step);
    }
    void Press(const FrPressMsg& in);
    void Move(const FrMouseMoveMsg& in);
    void Release(const FrReleaseMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        m_pressed = Zone::NONE;
        FrTimerKill(Frame(), REPEAT_TIMER);
        FrInvalidate(Frame());
    }
    void Timer(const FrTimerMsg& in)
    {
        if (in.timer != REPEAT_TIMER)
            return;
        FrTimerSet(Frame(), REPEAT_TIMER, NEXT_REPEAT);
        Repeat();
    }
    void Tick(const FrTickMsg& in);

    // --- The owner ---

    void GetPressed(CtlScrollPressedMsg& in) { in.part = DataOf(m_pressed).part; }
    void GetInfo(CtlScrollGetMsg& in) { static_cast<CtlScrollInfo&>(in) = m_info; }
    void Slide(const CtlScrollSlideMsg& in)
    {
        // What is left of the last slide comes on top, or a wheel that turns quickly would get nowhere.
        const int64_t left = m_slideSteps - FindSlideWay();
        m_slideSteps = in.steps + ((left > 0) == (in.steps > 0) ? left : 0);
        m_slideSeconds = 0;
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Show(const CtlScrollShowMsg& in);
    void SetPage(const CtlScrollPageMsg& in)
    {
        CtlScrollInfo info = m_info;
        info.page = std::max(in.page, 1u);
        SetInfo(info);
    }
    void SetPosition(const CtlScrollPositionMsg& in)
    {
        CtlScrollInfo info = m_info;
        info.position = in.position;
        SetInfo(info);
    }
    void SetRange(const CtlScrollRangeMsg& in)
    {
        if (!ED_CHECK(in.minimum <= in.maximum))
            return;
        CtlScrollInfo info = m_info;
        info.minimum = in.minimum;
        info.maximum = in.maximum;
        SetInfo(info);
    }

private:
    bool IsLying() const { return FrTestStyle(Frame(), CTL_SCROLL_LYING); }
    bool IsMirrored() const { return FrTestStyle(Frame(), CTL_SCROLL_MIRRORED); }
    bool HasTrack() const { return !FrTestStyle(Frame(), CTL_SCROLL_ARROWS_ONLY); }

    float DistanceOf(const FrMouse& mouse) const { return IsLying() ? mouse.x : m_size.height - mouse.y; }
    Rect RectOf(float from, float to) const
    {
        return IsLying() ? Rect{from, 0, to, m_size.height}
                         : Rect{0, m_size.height - to, m_size.width, m_size.height - from};
    }
    void Offer(CtlScrollPart part, float from, float to, uint32_t layer) const
    {
        if (const Rect rect = RectOf(from, to); rect.x0 < rect.x1 && rect.y0 < rect.y1)
            FrSendPaint(Frame(), part, rect, layer);
    }

    Places FindPlaces() const;
    Zone FindZone(float distance, const Places& places) const;
    int32_t FindPosition(float distance, const Places& places) const;

    void SetInfo(CtlScrollInfo info)
    {
        info.position = Limited(info, info.position);
        if (info == m_info)
            return;
        m_info = info;
        FrInvalidateMask(Frame(), 1 << THUMB_LAYER);
    }
    void TellStep(CtlScrollBy step) const
    {
        const int32_t direction = IsMirrored() ? -1 : 1;
        FrNotifyParent(Frame(), CtlScrollBy{step.lines * direction, step.pages * direction});
    }
    void Repeat() const
    {
        if (FindZone(m_mouse, FindPlaces()) == m_pressed)
            TellStep(DataOf(m_pressed).step);
    }
    void StopSliding()
    {
        m_slideSeconds = SLIDE;
        FrMsgUnsubscribe<FrTickMsg>(*this);
    }
    // Fast at first. The way so far is rounded, not each step, so that all steps together are the whole way.
    int64_t FindSlideWay() const
    {
        const double left = 1 - m_slideSeconds / SLIDE;
        return std::llround((1 - left * left) * static_cast<double>(m_slideSteps));
    }

    CtlScrollInfo m_info{.page = 1};
    FrArea m_size;     // as it was drawn
    Zone m_pressed = Zone::NONE;
    float m_mouse = 0;     // the distance of the mouse
    float m_grab = 0;      // how far behind the thumb's beginning the mouse has pressed
    int64_t m_slideSteps = 0;
    float m_slideSeconds = 0;
};

Places Scroll::FindPlaces() const
{
    const float length = IsLying() ? m_size.width : m_size.height, across = IsLying() ? m_size.height : m_size.width;
    const CtlScrollLookMsg look = FrSendMessage(Frame(), CtlScrollLookMsg{});
    const float arrow = std::min(length / 2, look.arrow > 0 ? look.arrow : across);
    const float track = length - 2 * arrow;

    float thumb = track, step = 0;
    if (const int64_t count = CountOf(m_info); m_info.page < count)
    {
        thumb = static_cast<float>(m_info.page) / static_cast<float>(count) * track;
        if (thumb < LEAST_THUMB)
            thumb = std::min(track / 2, LEAST_THUMB);
        step = (track - thumb) / static_cast<float>(count - m_info.page);
    }

    // The thumb follows the mouse, whatever the owner makes of that.
    const int64_t steps = IsMirrored() ? LastOf(m_info) - m_info.position : int64_t{m_info.position} - m_info.minimum;
    float start = arrow + step * static_cast<float>(steps);
    if (m_pressed == Zone::THUMB)
        start = std::clamp(m_mouse - m_grab, arrow, std::max(arrow, arrow + track - thumb));
    return {arrow, length - arrow, length, start, start + thumb, step};
}

Zone Scroll::FindZone(float distance, const Places& places) const
{
    if (distance < 0 || distance > places.end)
        return Zone::NONE;
    if (distance < places.track)
        return Zone::BACK;
    if (distance > places.trackEnd)
        return Zone::ON;
    if (distance < places.thumb)
        return Zone::TRACK_BACK;
    return distance > places.thumbEnd ? Zone::TRACK_ON : Zone::THUMB;
}

// That the thumb stands for when the mouse has dragged it there.
int32_t Scroll::FindPosition(float distance, const Places& places) const
{
    const float way = distance - m_grab - places.track;
    const int64_t steps = places.step > 0 ? std::llround(way / places.step) : 0;
    return Limited(m_info, IsMirrored() ? LastOf(m_info) - steps : m_info.minimum + steps);
}

// --- Looks ---

FrFlow Scroll::Paint(FrPaintMsg& in)
{
    constexpr uint32_t ARROW = 0xFF606060, TRACK = 0xFFC8C8C8, THUMB = 0xFF808080;
    constexpr uint32_t COLORS[] = {0, ARROW, ARROW, TRACK, THUMB};
    if (in.part == CTL_SCROLL_NONE || in.part >= std::size(COLORS))
        return FrFlow::GO_ON;
    CtlPaintColor(Frame(), in, COLORS[in.part]);
    return FrFlow::STOP;
}

void Scroll::Build(const FrBuildMsg& in)
{
    m_size = {in.rect.x1, in.rect.y1};
    const Places places = FindPlaces();
    if (in.Has(THUMB_LAYER) && HasTrack())
        Offer(CTL_SCROLL_THUMB, places.thumb, places.thumbEnd, THUMB_LAYER);
    if (!in.Has(TRACK_LAYER))
        return;
    if (HasTrack())
        Offer(CTL_SCROLL_TRACK, places.track, places.trackEnd, TRACK_LAYER);
    Offer(CTL_SCROLL_BACK, 0, places.track, TRACK_LAYER);
    Offer(CTL_SCROLL_ON, places.trackEnd, places.end, TRACK_LAYER);
}

void Scroll::Measure(FrMeasureMsg& in)
{
    const CtlScrollLookMsg look = FrSendMessage(Frame(), CtlScrollLookMsg{});
    const float across = look.thickness > 0 ? look.thickness : DEFAULT_THICKNESS;
    float length = look.arrow > 0 ? 2 * look.arrow : DEFAULT_ARROWS;
    if (HasTrack())
        length = std::max(length, IsLying() ? in.width : in.height);
    in.needed = IsLying() ? FrArea{length, across} : FrArea{across, length};
}

// --- The user ---

void Scroll::Press(const FrPressMsg& in)
{
    if (in.held != FR_MOUSE_LEFT)
        return;
    StopSliding();
    m_mouse = DistanceOf(in);
    const Places places = FindPlaces();
    m_pressed = FindZone(m_mouse, places);
    m_grab = m_mouse - places.thumb;
    FrInvalidate(Frame());
    if (m_pressed == Zone::NONE || m_pressed == Zone::THUMB)
        return;
    FrTimerSet(Frame(), REPEAT_TIMER, FIRST_REPEAT);
    Repeat();
}

void Scroll::Move(const FrMouseMoveMsg& in)
{
    if (!(in.held & FR_MOUSE_LEFT))
        return;
    const float before = std::exchange(m_mouse, DistanceOf(in));
    if (m_pressed != Zone::THUMB)
        return;
    const Places places = FindPlaces();
    const int32_t position = FindPosition(m_mouse, places);
    FrInvalidateMask(Frame(), 1 << THUMB_LAYER);
    if (position != FindPosition(before, places))
        FrNotifyParent(Frame(), CtlScrollTo{position});
}

void Scroll::Tick(const FrTickMsg& in)
{
    const int64_t before = FindSlideWay();
    m_slideSeconds = std::min(m_slideSeconds + in.seconds, SLIDE);
    if (m_slideSeconds >= SLIDE)
        StopSliding();
    FrNotifyParent(Frame(), CtlScrollTo{Limited(m_info, m_info.position + FindSlideWay() - before)});
}

// --- The owner ---

void Scroll::Show(const CtlScrollShowMsg& in)
{
    if (!ED_CHECK(in.first <= in.end))
        return;
    const int64_t length = int64_t{in.end} - in.first, page = m_info.page;
    const bool isBefore = in.first < m_info.position;
    const bool isBehind = in.end > m_info.position + page;
    if (isBefore == isBehind)
        return;     // all of it is seen, or as much as there is room for
    const bool isFirst = isBefore == (length <= page);
    FrNotifyParent(Frame(), CtlScrollTo{Limited(m_info, isFirst ? in.first : in.end - page)});
}

constexpr FrRow<Scroll> ROWS[] = {
    FrOn<FrPaintMsg, &Scroll::Paint>,
    FrOn<FrBuildMsg, &Scroll::Build>,
    FrOn<FrMeasureMsg, &Scroll::Measure>,
    FrOn<FrKeyDownMsg, &Scroll::KeyDown>,
    FrOn<FrPressMsg, &Scroll::Press>,
    FrOn<FrMouseMoveMsg, &Scroll::Move>,
    FrOn<FrReleaseMsg, &Scroll::Release>,
    FrOn<FrTimerMsg, &Scroll::Timer>,
    FrHearWhile<FrTickMsg, &Scroll::Tick>,
    // from its owner
    FrOn<CtlScrollPressedMsg, &Scroll::GetPressed>,
    FrOn<CtlScrollGetMsg, &Scroll::GetInfo>,
    FrOn<CtlScrollSlideMsg, &Scroll::Slide>,
    FrOn<CtlScrollShowMsg, &Scroll::Show>,
    FrOn<CtlScrollPageMsg, &Scroll::SetPage>,
    FrOn<CtlScrollPositionMsg, &Scroll::SetPosition>,
    FrOn<CtlScrollRangeMsg, &Scroll::SetRange>,
};
}

constinit const FrClass CtlScrollProc = {.rows = ROWS, .base = &CtlDefControlProc};

CtlScrollInfo CtlScrollGetRange(FrameId bar)
{
    return FrSendMessage(bar, CtlScrollGetMsg{});
}

bool CtlScrollIsNeeded(FrameId bar)
{
    const CtlScrollInfo info = CtlScrollGetRange(bar);
    return info.page < CountOf(info);
}
