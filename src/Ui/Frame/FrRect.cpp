#include "Ui/Frame/FrInt.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Polygon.h"

#include <cmath>
#include <vector>

// --- One direction of a placement, since both follow the same rules ---

namespace
{
struct Axis
{
    uint32_t nearAnchor, farAnchor;
    float FrPlacementRecord::*near;
    float FrPlacementRecord::*far;
};
constexpr Axis HORIZONTAL = {FR_ANCHOR_LEFT, FR_ANCHOR_RIGHT, &FrPlacementRecord::left, &FrPlacementRecord::right};
constexpr Axis VERTICAL = {FR_ANCHOR_BOTTOM, FR_ANCHOR_TOP, &FrPlacementRecord::bottom, &FrPlacementRecord::top};

struct Span
{
    float near, far;
};

Span SpanFromPlacement(const Axis& axis, const FrPlacementRecord& placement, float parent)
{
    const float near = placement.*axis.near, far = placement.*axis.far;
    const bool isNear = placement.anchors & axis.nearAnchor, isFar = placement.anchors & axis.farAnchor;
    Span span = {near, far};
    if (isNear && isFar)
        span.far = std::max(near, parent - far);
    else if (isFar)
        span = {parent - near, parent - far};
    else if (!isNear)
        span = {parent / 2 - near, parent / 2 + far};
    return {std::min(span.near, span.far), span.far};
}

void PlaceSpan(const Axis& axis, FrPlacementRecord& placement, Span span, float parent)
{
    const bool isNear = placement.anchors & axis.nearAnchor, isFar = placement.anchors & axis.farAnchor;
    if (isFar)
        span = {isNear ? span.near : parent - span.near, parent - span.far};
    else if (!isNear)
        span = {parent / 2 - span.near, span.far - parent / 2};
    placement.*axis.near = span.near;
    placement.*axis.far = span.far;
}

// Anchors stay, and decide when there is one at either side.
void SetLength(const Axis& axis, FrPlacementRecord& placement, float length)
{
    if (length < 0)
        length = 1;
    float &near = placement.*axis.near, &far = placement.*axis.far;
    const bool isNear = placement.anchors & axis.nearAnchor, isFar = placement.anchors & axis.farAnchor;
    if (isNear && isFar)
        return;
    if (isFar)
        near = length + far;
    else if (isNear)
        far = length + near;
    else
    {
        const float offset = (far - near) / 2;
        near = length / 2 - offset;
        far = length / 2 + offset;
    }
}
}

Rect FrRectFromPlacement(const FrPlacementRecord& placement, FrArea parent)
{
    const Span x = SpanFromPlacement(HORIZONTAL, placement, parent.width);
    const Span y = SpanFromPlacement(VERTICAL, placement, parent.height);
    return {x.near, y.near, x.far, y.far};
}

FrPlacementRecord FrPlacementFromRect(const Rect& rect, uint32_t anchors, FrArea parent)
{
    FrPlacementRecord placement = {anchors, 0, 0, 0, 0};
    PlaceSpan(HORIZONTAL, placement, {rect.x0, rect.x1}, parent.width);
    PlaceSpan(VERTICAL, placement, {rect.y0, rect.y1}, parent.height);
    return placement;
}

// --- What is wanted ---

namespace
{
constexpr uint32_t LOWER_LEFT = FR_ANCHOR_LEFT | FR_ANCHOR_BOTTOM;

// In the parent's client area.
Rect GetWantedRect(const FrFrame& frame)
{
    return frame.parent ? FrRectFromPlacement(frame.placement, FrAreaOf(frame.parent->client)) : Rect{};
}

template <typename Value>
void Change(FrameId id, Value FrRectPart::*part, const Value& value)
{
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    frame->*part = value;
    FrRectQueue(*frame);
}
}

void FrSetPlacement(FrameId frame, const Rect& rect)
{
    FrSetPlacementEx(frame, rect, LOWER_LEFT);
}

void FrSetPlacementEx(FrameId id, const Rect& rect, uint32_t anchors)
{
    if (const FrFrame* frame = FrFind(id); frame && frame->parent)
        FrSetPlacementRecord(id, FrPlacementFromRect(rect, anchors, FrAreaOf(frame->parent->client)));
}

void FrSetPosition(FrameId id, Vec2 position)
{
    if (const FrFrame* frame = FrFind(id))
    {
        const FrArea size = FrAreaOf(GetWantedRect(*frame));
        FrSetPlacement(id, RectFromPosSize(position, {size.width, size.height}));
    }
}

void FrSetPositionFromTop(FrameId id, Vec2 position)
{
    if (const FrFrame* frame = FrFind(id))
    {
        const FrArea size = FrAreaOf(GetWantedRect(*frame));
        FrSetPlacementRecord(id, {FR_ANCHOR_LEFT | FR_ANCHOR_TOP, position.x, position.y + size.height,
                                  position.x + size.width, position.y});
    }
}

Vec2 FrGetPositionFromTop(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    if (!frame || !frame->parent)
        return {};
    const Rect &outer = frame->outer, &parent = frame->parent->client;
    return {outer.x0 - parent.x0, parent.y1 - outer.y1};
}

void FrSetSize(FrameId frame, FrArea size)
{
    FrSetWidth(frame, size.width);
    FrSetHeight(frame, size.height);
}

void FrSetWidth(FrameId frame, float width)
{
    FrPlacementRecord placement = FrGetPlacementRecord(frame);
    SetLength(HORIZONTAL, placement, width);
    FrSetPlacementRecord(frame, placement);
}

void FrSetHeight(FrameId frame, float height)
{
    FrPlacementRecord placement = FrGetPlacementRecord(frame);
    SetLength(VERTICAL, placement, height);
    FrSetPlacementRecord(frame, placement);
}

void FrSetPlacementRecord(FrameId frame, const FrPlacementRecord& record)
{
    Change(frame, &FrRectPart::placement, record);
}

FrPlacementRecord FrGetPlacementRecord(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? frame->placement : FrPlacementRecord{};
}

void FrSetChildOffset(FrameId id, Vec2 offset)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    const int32_t x = MathRoundToInt(offset.x), y = MathRoundToInt(offset.y);
    if (!(frame->state & FR_STATE_SCROLLED))
    {
        FrStateChange(*frame, FR_STATE_SCROLLED);
        FrRectQueue(*frame);
    }
    else if (x == frame->offsetX && y == frame->offsetY)
        return;
    frame->offsetX = x;
    frame->offsetY = y;
    for (FrFrame& child : frame->children)
        FrRectQueue(child);
}

void FrSetMinSize(FrameId frame, FrArea size)
{
    Change(frame, &FrRectPart::minSize, size);
}

void FrSetMaxSize(FrameId frame, FrArea size)
{
    Change(frame, &FrRectPart::maxSize, size);
}

FrArea FrGetMinSize(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    if (!frame)
        return {};
    const FrArea own = frame->minSize, form = FrFormGetMinSize(*frame);
    return {own.width != 0 ? own.width : form.width, own.height != 0 ? own.height : form.height};
}

FrArea FrGetMaxSize(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? frame->maxSize : FrArea{};
}

// --- What was found ---

FrMetrics FrGetMetrics(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    if (!frame)
        return {};
    const FrFrame* parent = frame->parent;
    return {FrCornerOf(frame->outer) - (parent ? FrCornerOf(parent->client) : Vec2{}), FrAreaOf(frame->outer),
            parent ? FrAreaOf(parent->client) : FrGetScreenSize(), frame->placement.anchors};
}

FrArea FrGetSize(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? FrAreaOf(frame->outer) : FrArea{};
}

Rect FrGetVisibleRect(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? frame->seen : Rect{};
}

// --- Measuring ---

namespace
{
constexpr float ANY_ROOM = 100000;
constexpr float MOST_ROOM = 1000000;     // where places are still told apart: what needs more is cut off

FrArea Filled(FrArea area, FrArea with)
{
    return {area.width != 0 ? area.width : with.width, area.height != 0 ? area.height : with.height};
}
FrArea Smaller(FrArea a, FrArea b)
{
    return {std::min(a.width, b.width), std::min(a.height, b.height)};
}
FrArea Larger(FrArea a, FrArea b)
{
    return {std::max(a.width, b.width), std::max(a.height, b.height)};
}
bool IsComplete(FrArea area)
{
    return area.width != 0 && area.height != 0;
}
}

Rect FrGetMargins(FrameId frame)
{
    return FrSendMessage(frame, FrMarginsMsg{});
}

FrArea FrMeasure(FrameId id, FrArea limit)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame)
        return {};
    const FrArea least = FrGetMinSize(id);
    const Rect margins = FrGetMargins(id);
    const FrArea border = {margins.x0 + margins.x1, margins.y0 + margins.y1};
    limit = {limit.width > 0 ? std::max(limit.width, least.width) : ANY_ROOM,
             limit.height > 0 ? std::max(limit.height, least.height) : ANY_ROOM};
    limit = Larger({limit.width - border.width, limit.height - border.height}, {});

    FrArea needed = FrSendMessage(id, FrMeasureMsg(limit)).needed;
    if (!frame->hasEnded && !IsComplete(needed))
        needed = Filled(needed, Smaller(FrFormGetDefSize(*frame), limit));
    if (!frame->hasEnded && !IsComplete(needed))
        needed = Filled(needed, FrLayoutMeasure(*frame, limit));
    if (frame->hasEnded)
        return {};
    return Smaller({needed.width + border.width, needed.height + border.height}, {MOST_ROOM, MOST_ROOM});
}

namespace
{
void TellParent(const FrFrame& frame)
{
    if (!frame.parent || frame.parent->state & FR_STATE_DESTROYING)
        return;
    const FrameId parent = frame.parent->id;
    if (frame.style & FR_STYLE_MEASURES)
        FrUpdateRect(parent);
    if (frame.style & FR_STYLE_LAYS_OUT)
        FrInvalidateRect(parent);
}
}

void FrUpdateRect(FrameId id)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    TellParent(*frame);
    FrNotifyParent(id, FrResizedNote{});
    if (frame->hasEnded || !frame->parent)
        return;
    const FrArea parent = FrAreaOf(frame->parent->client);
    if (!IsComplete(Filled(FrAreaOf(GetWantedRect(*frame)), FrFormGetSize(*frame, parent))))
        FrRectQueue(*frame);
}

void FrInvalidateRect(FrameId id)
{
    if (FrFrame* frame = FrFind(id))
    {
        frame->state |= FR_STATE_LAYOUT_DIRTY;
        FrRectQueue(*frame);
    }
}

// --- The layout pass ---

namespace
{
constexpr float LEAST_CHANGE = 0.1f;
constexpr uint32_t MOST_LAYOUTS = 16;     // of a frame in one pass

using Queue = List<FrFrame, &FrRectPart::byLayout>;
Queue s_queue;
Queue s_postponed;     // to the next pass
uint32_t s_pass = 0;

bool IsOther(float a, float b)
{
    return std::abs(a - b) > LEAST_CHANGE;
}
bool IsOther(FrArea a, FrArea b)
{
    return IsOther(a.width, b.width) || IsOther(a.height, b.height);
}

// What a new rectangle changes.
struct Difference
{
    bool isMoved = false;     // or resized
    bool isResized = false;
};
Difference Store(Rect& rect, const Rect& now)
{
    const Difference difference = {IsOther(rect.x0, now.x0) || IsOther(rect.y0, now.y0) || IsOther(rect.x1, now.x1) ||
                                       IsOther(rect.y1, now.y1),
                                   IsOther(FrAreaOf(rect), FrAreaOf(now))};
    if (difference.isMoved)
        rect = now;
    return difference;
}

Rect Ordered(const Rect& rect)
{
    return {std::min(rect.x0, rect.x1), std::min(rect.y0, rect.y1), rect.x1, rect.y1};
}

FrArea Rounded(FrArea area)
{
    return {std::nearbyint(area.width), std::nearbyint(area.height)};
}

FrArea FindSize(FrFrame& frame, const Rect& wanted)
{
    const FrArea screen = FrGetScreenSize();
    FrArea size = FrAreaOf(wanted);
    if (!IsComplete(size))
        size = Filled(size, FrFormGetSize(frame, Rounded(FrAreaOf(frame.parent->client))));
    if (!IsComplete(size))
        size = Filled(size, FrMeasure(frame.id, Filled(size, screen)));
    return Larger(size, FrGetMinSize(frame.id));
}

// In the parent's client area.
Vec2 FindPosition(const FrFrame& frame, const Rect& wanted, FrArea size)
{
    const Rect& parent = frame.parent->client;
    if (frame.placement.anchors & FR_ANCHOR_DEFAULT)
    {
        if (frame.formControl < 0)
            return {};
        const Vec2 corner = {std::nearbyint(parent.x0), std::nearbyint(FrGetScreenSize().height - parent.y1)};
        const Vec2 fromTop = FrFormGetPosition(frame, corner, Rounded(FrAreaOf(parent)), Rounded(size));
        return {fromTop.x, FrAreaOf(parent).height - fromTop.y - size.height};
    }
    // What finds its own height hangs down from its upper edge.
    const bool hangs = frame.placement.anchors & FR_ANCHOR_TOP && wanted.y0 == wanted.y1;
    return {wanted.x0, hangs ? wanted.y0 - size.height : wanted.y0};
}

Rect FindRect(FrFrame& frame)
{
    constexpr uint32_t MODAL_WINDOW = FR_STYLE_MODAL | FR_STYLE_WINDOW;
    const FrArea screen = FrGetScreenSize();
    if (!frame.parent)
        return {0, 0, screen.width, screen.height};
    if (frame.style & FR_STYLE_FILL)
        return frame.parent->client;

    const Rect wanted = GetWantedRect(frame);
    const FrArea size = FindSize(frame, wanted);
    Vec2 corner = {(screen.width - size.width) / 2, (screen.height - size.height) / 2};
    if ((frame.style & MODAL_WINDOW) != MODAL_WINDOW)
    {
        const FrFrame& parent = *frame.parent;
        const Vec2 offset = {static_cast<float>(parent.offsetX), static_cast<float>(parent.offsetY)};
        corner = FrPointToScreen(parent, FindPosition(frame, wanted, size) + offset);
    }
    return Ordered(RectFromPosSize(corner, {size.width, size.height}));
}

// Shifted as far as it must, and cut when it is too large.
Rect KeptOnScreen(const Rect& rect)
{
    const FrArea screen = FrGetScreenSize();
    const auto shift = [](float near, float far, float end) { return std::max(std::min(end - far, 0.0f), -near); };
    const float x = shift(rect.x0, rect.x1, screen.width), y = shift(rect.y0, rect.y1, screen.height);
    return RectClip(rect + Rect{x, y, x, y}, {0, 0, screen.width, screen.height});
}

// A frame without size shows nothing itself, so it hides no children either, wherever it is: each of them is inside or not.
// But nothing is inside of an empty one.
bool IsInside(const Rect& rect, const Rect& clip)
{
    const bool hasSize = rect.x0 < rect.x1 && rect.y0 < rect.y1;
    return clip.x0 < clip.x1 && clip.y0 < clip.y1 && (!hasSize || RectIsValid(RectClip(rect, clip)));
}

// A window's children are seen wherever the window is, even beyond its parent.
Rect FindSeen(const FrFrame& frame)
{
    const FrArea screen = FrGetScreenSize();
    const bool isFree = !frame.parent || frame.style & FR_STYLE_WINDOW;
    const Rect around = isFree ? Rect{0, 0, screen.width, screen.height} : frame.parent->seen;
    if (!frame.parent || !(frame.style & FR_STYLE_VIEWPORT || frame.state & FR_STATE_SCROLLED))
        return around;
    return Ordered(RectClip(around, frame.client));
}

struct Changes
{
    bool isFirst;
    Difference outer, client, seen, clip;
};

// With the rectangles that follow from it. The frame may end meanwhile.
Changes Store(FrFrame& frame, const Rect& found)
{
    Changes changes = {!(frame.state & FR_STATE_PLACED)};
    changes.outer = Store(frame.outer, frame.style & FR_STYLE_WINDOW ? KeptOnScreen(found) : found);
    changes.clip = Store(frame.clip, FrGetClipRect(frame));
    const uint32_t outside = IsInside(frame.outer, frame.clip) ? 0 : uint32_t{FR_STATE_OUTSIDE};
    FrStateChange(frame, outside, FR_STATE_OUTSIDE);

    const Rect margins = FrGetMargins(frame.id);
    const Rect& outer = frame.outer;
    changes.client =
        Store(frame.client,
              Ordered({outer.x0 + margins.x0, outer.y0 + margins.y0, outer.x1 - margins.x1, outer.y1 - margins.y1}));
    changes.seen = Store(frame.seen, FindSeen(frame));
    frame.state |= FR_STATE_PLACED;
    return changes;
}

void TellModules(FrFrame& frame, const Changes& changes)
{
    const auto& [isFirst, outer, client, seen, clip] = changes;
    if (outer.isResized || client.isResized)
        FrInvalidate(frame.id);
    else if (outer.isMoved || client.isMoved || seen.isMoved || clip.isMoved)
        FrContentPlaceLayers(frame, 0xFFFFFFFF);
    if (outer.isMoved || client.isMoved)
        FrMouseInvalidate();
    if (outer.isMoved)
        FrTipOnPlace(frame, outer.isResized);
    if (isFirst || client.isMoved || seen.isMoved)
        for (FrFrame& child : frame.children)
            FrRectQueue(child);
}

void TellClasses(FrFrame& frame, const Changes& changes)
{
    if (changes.isFirst || changes.client.isResized || frame.state & FR_STATE_LAYOUT_DIRTY)
    {
        frame.state &= ~FR_STATE_LAYOUT_DIRTY;
        const Rect outer = FrRectFrom(FrCornerOf(frame.client), frame.outer);
        FrSendMessage(frame.id, FrLayoutMsg{{FrAreaOf(frame.client)}, outer});
    }
    if (frame.parent && (changes.isFirst || changes.outer.isMoved))
    {
        const Rect& parent = frame.parent->client;
        FrSendMessage(frame.id, FrPlacedMsg{FrRectFrom(FrCornerOf(parent), frame.outer), FrAreaOf(parent)});
    }
}

bool IsTooOften(FrFrame& frame)
{
    if (std::exchange(frame.layoutPass, s_pass) != s_pass)
        frame.layoutsInPass = 0;
    return ++frame.layoutsInPass > MOST_LAYOUTS;
}

void LayOut(FrFrame& frame)
{
    if (frame.parent && !(frame.parent->state & FR_STATE_PLACED))
        return;     // comes back with its parent
    if (IsTooOften(frame))
    {
        LogPrintOnce(LOG_INFO, __FILE__, __LINE__,
                     "Frame: a layout that asks for itself again waits for the next frame");
        s_postponed.Append(frame);
        return;
    }
    const Rect found = FindRect(frame);
    if (frame.hasEnded || !ED_CHECK(RectIsValid(found)))
        return;
    const Changes changes = Store(frame, found);
    if (!frame.hasEnded)
        TellModules(frame, changes);
    if (!frame.hasEnded)
        TellClasses(frame, changes);
    if (!frame.hasEnded)
        FrLayoutPlaceChildren(frame, FrAreaOf(frame.client));
}

void Reset(FrFrame& frame)
{
    frame.state &= ~FR_STATE_PLACED;
    frame.outer = frame.client = frame.clip = frame.seen = {};
    FrRectQueue(frame);
    for (FrFrame& child : frame.children)
        Reset(child);
}

void ListAll(const FrFrame& frame, std::vector<FrameId>& all)
{
    all.push_back(frame.id);
    for (const FrFrame& child : frame.children)
        ListAll(child, all);
}
}

void FrRectQueue(FrFrame& frame)
{
    if (!frame.hasEnded)
        s_queue.Append(frame);
}

void FrRectResetAll()
{
    FrFrame* root = FrGetRoot();
    if (!root)
        return;
    Reset(*root);
    // Letters may be of another size in units now, and controls keep how their texts were laid out.
    std::vector<FrameId> all;
    ListAll(*root, all);
    for (const FrameId frame : all)
        if (FrIsValid(frame))
            FrSendMessage(frame, FrFontMsg{});
}

void FrLayoutPending()
{
    const FrHold hold;
    ++s_pass;
    while (FrFrame* frame = s_queue.PopFirst())
        LayOut(*frame);
    s_queue.Splice(nullptr, s_postponed);
}

void FrRectOnCreate(FrFrame& frame)
{
    FrRectQueue(frame);
}

void FrRectOnReady(FrFrame& frame)
{
    TellParent(frame);
}

void FrRectOnGone(FrFrame& frame)
{
    frame.byLayout.Unlink();
    TellParent(frame);
}

// --- Where the mouse is ---

namespace
{
template <typename Message>
FrZone AskZone(const FrFrame& frame, const Rect& area, Vec2 point, FrZone zone)
{
    const Vec2 inside = point - FrCornerOf(area);
    const Message answer = FrSendMessage(frame.id, Message{{FrAreaOf(area), inside.x, inside.y, zone}});
    return frame.hasEnded ? FrZone::NONE : answer.zone;
}
}

FrZone FrRectHitTest(FrFrame& frame, Vec2 point)
{
    const FrHold hold;
    if (!RectContainsPoint(FrGetClipRect(frame), point))
        return FrZone::NONE;
    const FrZone zone = RectContainsPoint(frame.outer, point) ? FrZone::CLIENT : FrZone::NONE;
    const FrZone found = AskZone<FrEdgeHitMsg>(frame, frame.outer, point, zone);
    return found == FrZone::CLIENT ? AskZone<FrHitMsg>(frame, frame.client, point, found) : found;
}
