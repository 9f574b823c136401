#include "Ui/BareControls/CtlView.h"

#include "Base/rtl/Math.h"

namespace
{
enum : uint32_t
{
    CLIP,     // which holds the content as its only child
    HEADER,
    BAR_X,
    BAR_Y
};

constexpr float BAR_GAP = 4;
constexpr float TOLERANCE = 0.1f;     // content that is larger by so little still fits

// One direction, since both follow the same rules.
struct Axis
{
    uint32_t bar, barStyle;
    uint32_t nearStyle, farStyle;     // CtlViewStyle: it scrolls, with the bar at that side
    uint32_t nearSide, farSide;       // MarginsFlags
    uint32_t place;
    float FrArea::*length;
};
constexpr Axis X = {
    BAR_X,       CTL_SCROLL_LYING | FR_STYLE_LAYS_OUT,    CTL_VIEW_BAR_BELOW, CTL_VIEW_BAR_ABOVE, MARGINS_BOTTOM,
    MARGINS_TOP, MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT, &FrArea::width};
constexpr Axis Y = {BAR_Y,
                    FR_STYLE_LAYS_OUT,
                    CTL_VIEW_BAR_LEFT,
                    CTL_VIEW_BAR_RIGHT,
                    MARGINS_LEFT,
                    MARGINS_RIGHT,
                    MARGINS_FILL_HEIGHT | MARGINS_CUT_WIDTH,
                    &FrArea::height};
constexpr const Axis* AXES[] = {&Y, &X};     // the upright bar has the whole height

// What the content tells goes to the view, as if there were no clip between them.
class Clip : public CtlInstance
{
public:
    void Hear(const FrNotifyMsg& in)
    {
        if (in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }
};
constexpr FrRow<Clip> CLIP_ROWS[] = {FrOn<FrNotifyMsg, &Clip::Hear>};
constinit const FrClass CLIP_PROC = {.rows = CLIP_ROWS};

class View : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void LayOut(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in)
    {
        const FrArea needed = FrMeasure(GetContent(), in);
        in.needed = {std::min(needed.width, in.width), std::min(needed.height, in.height)};
    }

    void Hear(const FrNotifyMsg& in);
    void Wheel(const FrWheelMsg& in)
    {
        const FrameId bar = Child(BAR_Y) != FrameId{} ? Child(BAR_Y) : Child(BAR_X);
        FrSendMessage(bar, CtlScrollSlideMsg{in.delta > 0 ? -m_step : m_step});
    }
    void Focus(const FrFocusMsg& in) { FrSendMessage(GetContent(), in); }
    void HandOn(const FrAnyMsg& in) { FrSendMessage(GetContent(), in); }

    // --- The owner ---

    void SetContent(const CtlViewContentMsg& in)
    {
        FrDestroyChildren(Child(CLIP));
        CreateChild(Child(CLIP), 0, in);
    }
    void SetHeader(const CtlViewHeaderMsg& in)
    {
        FrDestroy(Child(HEADER));
        CreateChild(Frame(), HEADER, in);
    }
    void GetContentFrame(CtlViewGetContentMsg& in) { in.frame = GetContent(); }
    void GetHeaderFrame(CtlViewGetHeaderMsg& in) { in.frame = Child(HEADER); }
    void ShowHeader(const CtlViewShowHeaderMsg& in)
    {
        if (!ED_CHECK(Child(HEADER) != FrameId{}))
            return;
        FrShow(Child(HEADER), in.isShown);
        FrInvalidateRect(Frame());
    }

    void SetStep(const CtlViewStepMsg& in) { m_step = in.step; }
    void ScrollX(const CtlViewScrollXMsg& in) { ScrollTo(X, in.position); }
    void ScrollY(const CtlViewScrollYMsg& in) { ScrollTo(Y, in.position); }
    void GetX(CtlViewGetXMsg& in) { static_cast<CtlScrollInfo&>(in) = GetInfo(X); }
    void GetY(CtlViewGetYMsg& in) { static_cast<CtlScrollInfo&>(in) = GetInfo(Y); }
    void Show(const CtlViewShowMsg& in);
    void ShowBars(const CtlViewShowBarsMsg& in)
    {
        m_showsBars = in.areShown;
        FrInvalidateRect(Frame());
    }

private:
    struct Fit
    {
        FrArea room, content;
    };

    static void CreateChild(FrameId parent, uint32_t id, const CtlViewContent& in)
    {
        FrCreate(parent, {id, in.proc, in.style | FR_STYLE_ARRANGED, in.parameter});
    }

    FrameId GetContent() const { return FrGetChild(Child(CLIP), 0); }
    CtlScrollInfo GetInfo(const Axis& axis) const { return CtlScrollGetRange(Child(axis.bar)); }
    bool Scrolls(const Axis& axis) const { return FrTestStyle(Frame(), axis.nearStyle | axis.farStyle); }
    bool HasBar(const Axis& axis) const { return Child(axis.bar) != FrameId{}; }

    FrameId MakeBar(const Axis& axis) const;
    Fit Arrange(const FrLayoutMsg& in, uint32_t bars) const;
    Fit FindFit(const FrLayoutMsg& in) const;
    void UpdateBar(const Axis& axis, const Fit& fit) const;

    void Slide(const Axis& axis, const CtlScrollBy& in) const;
    void ScrollTo(const Axis& axis, int32_t position) const;
    void MoveContent() const
    {
        const auto x = static_cast<float>(GetInfo(X).position), y = static_cast<float>(GetInfo(Y).position);
        FrSetChildOffset(Child(CLIP), {-x, y});
    }

    int32_t m_step = 32;
    bool m_showsBars = true;
    FrArea m_content;     // as it was placed last
};

void View::Create(const FrCreateMsg& in)
{
    for (const Axis* axis : AXES)
        ED_CHECK(!FrTestStyle(Frame(), axis->nearStyle) || !FrTestStyle(Frame(), axis->farStyle));
    const FrameId clip = FrCreate(Frame(), {.id = CLIP, .proc = &CLIP_PROC, .style = FR_STYLE_ARRANGED});
    FrSetChildOffset(clip, {});     // which makes it clip
    FrIgnoreMouse(clip);
    if (const auto& content = in.Get<CtlViewContent>(); content.proc)
        SetContent({content});
}

// --- Layout ---

FrameId View::MakeBar(const Axis& axis) const
{
    if (HasBar(axis))
        return Child(axis.bar);
    const FrameId bar = FrCreate(Frame(), {.id = axis.bar, .proc = &CtlScrollProc, .style = axis.barStyle});
    if (const FrClass* skin = FrSendMessage(Frame(), CtlViewBarMsg{}).skin)
        FrHandlerPush(bar, skin);
    return bar;
}

// The bars have a bit each, by their ids.
View::Fit View::Arrange(const FrLayoutMsg& in, uint32_t bars) const
{
    FrRoom area = in;
    Margins margins(area);
    for (const Axis* axis : AXES)
        if (bars >> axis->bar & 1)
        {
            const uint32_t side = FrTestStyle(Frame(), axis->nearStyle) ? axis->nearSide : axis->farSide;
            margins.Place(MakeBar(*axis), side | axis->place);
            margins.Inset(side, BAR_GAP);
        }
    if (FrIsShown(Child(HEADER)))
        margins.Place(Child(HEADER), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    margins.Place(Child(CLIP), MARGINS_FILL);

    const Rect& free = margins.Free();
    const FrArea room = {free.x1 - free.x0, free.y1 - free.y0};
    return {room, FrMeasure(GetContent(), {Scrolls(X) ? 0 : room.width, Scrolls(Y) ? 0 : room.height})};
}

// A bar takes room, for which the other one may become necessary. So the content is measured until there are enough bars.
View::Fit View::FindFit(const FrLayoutMsg& in) const
{
    uint32_t bars = 0, needed = 0;
    for (const Axis* axis : AXES)
        if (Scrolls(*axis) && FrTestStyle(Frame(), CTL_VIEW_KEEPS_BARS))
            needed |= 1 << axis->bar;
    Fit fit;
    do
    {
        bars = needed;
        fit = Arrange(in, bars);
        for (const Axis* axis : AXES)
            if (Scrolls(*axis) && fit.content.*axis->length > fit.room.*axis->length + TOLERANCE)
                needed |= 1 << axis->bar;
    } while (needed != bars);

    for (const Axis* axis : AXES)
        if (!(bars >> axis->bar & 1))
            FrDestroy(Child(axis->bar));
    return fit;
}

// Its position is limited only when both the page and the range are known.
void View::UpdateBar(const Axis& axis, const Fit& fit) const
{
    const FrameId bar = Child(axis.bar);
    const int32_t position = GetInfo(axis).position;
    FrShow(bar, m_showsBars);
    FrSendMessage(bar, CtlScrollPageMsg{MathRoundToUint(fit.room.*axis.length)});
    FrSendMessage(bar, CtlScrollRangeMsg{0, std::max(MathCeilToInt(fit.content.*axis.length), 1) - 1});
    FrSendMessage(bar, CtlScrollPositionMsg{position});
}

void View::LayOut(const FrLayoutMsg& in)
{
    const FrameId content = GetContent();
    if (content == FrameId{})
        return;
    const CtlViewPlace before = {m_content, GetInfo(X), GetInfo(Y)};
    const Fit fit = FindFit(in);
    for (const Axis* axis : AXES)
        if (HasBar(*axis))
            UpdateBar(*axis, fit);

    m_content = fit.content;
    const FrArea free = {fit.room.width - m_content.width, fit.room.height - m_content.height};
    const float x = free.width > 0 && FrTestStyle(Frame(), CTL_VIEW_RIGHT) ? free.width : 0;
    const float y = free.height > 0 && FrTestStyle(Frame(), CTL_VIEW_LOW) ? 0 : free.height;
    FrSetPlacement(content, {x, y, x + m_content.width, y + m_content.height});
    MoveContent();

    const bool scrolls = m_showsBars && (HasBar(X) || HasBar(Y));
    FrSetMouseMask(Frame(), scrolls ? uint32_t{FR_MOUSE_WHEEL} : 0, FR_MOUSE_WHEEL);
    const CtlViewPlace now = {m_content, GetInfo(X), GetInfo(Y)};
    if (now.content != before.content || now.x.page != before.x.page || now.y.page != before.y.page)
        FrNotifyParent(Frame(), CtlViewResized{before, now});
}

// --- Scrolling ---

void View::Hear(const FrNotifyMsg& in)
{
    if (in.child == CLIP && in.type->code >= CTL_FIRST_NOTE)
        FrNotifyParent(Frame(), in);
    for (const Axis* axis : AXES)
    {
        if (in.child != axis->bar)
            continue;
        if (const auto* by = in.As<CtlScrollBy>())
            Slide(*axis, *by);
        else if (const auto* to = in.As<CtlScrollTo>())
            ScrollTo(*axis, to->position);
    }
}

// Of a page one step stays in sight.
void View::Slide(const Axis& axis, const CtlScrollBy& in) const
{
    const auto page = static_cast<int32_t>(GetInfo(axis).page);
    const int32_t pageStep = page > m_step ? page - m_step : page;
    FrSendMessage(Child(axis.bar), CtlScrollSlideMsg{in.lines * m_step + in.pages * pageStep});
}

void View::ScrollTo(const Axis& axis, int32_t position) const
{
    FrSendMessage(Child(axis.bar), CtlScrollPositionMsg{position});
    MoveContent();
}

void View::Show(const CtlViewShowMsg& in)
{
    if (!ED_CHECK(in.x0 <= in.x1 && in.y0 <= in.y1))
        return;
    const auto show = [&](const Axis& axis, int32_t first, int32_t end) {
        FrSendMessage(Child(axis.bar), CtlScrollShowMsg{first, end});
    };
    const int32_t top = GetInfo(Y).maximum + 1;     // positions count from there down
    show(X, MathFloorToInt(in.x0), MathCeilToInt(in.x1));
    show(Y, top - MathCeilToInt(in.y1), top - MathFloorToInt(in.y0));
}

constexpr FrRow<View> ROWS[] = {
    FrOn<FrCreateMsg, &View::Create>,
    FrOn<FrFocusMsg, &View::Focus>,
    FrOn<FrWheelMsg, &View::Wheel>,
    FrOn<FrNotifyMsg, &View::Hear>,
    FrOn<FrLayoutMsg, &View::LayOut>,
    FrOn<FrMeasureMsg, &View::Measure>,
    // from its owner
    FrOn<CtlViewShowHeaderMsg, &View::ShowHeader>,
    FrOn<CtlViewScrollYMsg, &View::ScrollY>,
    FrOn<CtlViewContentMsg, &View::SetContent>,
    FrOn<CtlViewStepMsg, &View::SetStep>,
    FrOn<CtlViewScrollXMsg, &View::ScrollX>,
    FrOn<CtlViewHeaderMsg, &View::SetHeader>,
    FrOn<CtlViewShowMsg, &View::Show>,
    FrOn<CtlViewShowBarsMsg, &View::ShowBars>,
    FrOn<CtlViewGetYMsg, &View::GetY>,
    FrOn<CtlViewGetContentMsg, &View::GetContentFrame>,
    FrOn<CtlViewGetXMsg, &View::GetX>,
    FrOn<CtlViewGetHeaderMsg, &View::GetHeaderFrame>,
    // for its content
    FrRest<&View::HandOn>,
};
}

constinit const FrClass CtlViewProc = {.rows = ROWS};

FrameId CtlViewSetContent(FrameId view, const CtlViewContent& content)
{
    FrSendMessage(view, CtlViewContentMsg{content});
    return CtlViewGetContent(view);
}

FrameId CtlViewSetHeader(FrameId view, const CtlViewContent& header)
{
    FrSendMessage(view, CtlViewHeaderMsg{header});
    return CtlViewGetHeader(view);
}

FrameId CtlViewGetContent(FrameId view)
{
    return FrSendMessage(view, CtlViewGetContentMsg{}).frame;
}

FrameId CtlViewGetHeader(FrameId view)
{
    return FrSendMessage(view, CtlViewGetHeaderMsg{}).frame;
}
