#include "Ui/Frame/FrInt.h"

#include <cmath>

namespace
{
constexpr float LEAST_TRAVEL = 4;     // until a press becomes a drag
constexpr float LEAST_LENGTH = 10;

// The cursor over each zone, and the edges that it moves.
enum Edge : int8_t
{
    NEAR = -1,     // left, bottom
    NONE = 0,
    FAR = 1
};
struct Zone
{
    FrCursor cursor = FrCursor::POINTER;
    Edge x = NONE, y = NONE;
};
constexpr Zone ZONES[] = {
    {},     // none
    {},     // client area
    {},     // close box
    {},     // others
    {FrCursor::FALLING, NEAR, FAR},
    {FrCursor::RISING, FAR, FAR},
    {FrCursor::FALLING, FAR, NEAR},
    {FrCursor::RISING, NEAR, NEAR},
    {FrCursor::UP_DOWN, NONE, FAR},
    {FrCursor::LEFT_RIGHT, FAR, NONE},
    {FrCursor::UP_DOWN, NONE, NEAR},
    {FrCursor::LEFT_RIGHT, NEAR, NONE},
    {},     // caption
};

struct
{
    FrameId frame{};     // that has the mouse
    FrZones zones{};     // active: where it was pressed
    FrCursor cursor = FrCursor::POINTER;

    // As it was at the press.
    Vec2 mouse;
    Vec2 position;     // from the top
    FrArea size;       // 0 in a direction in which the frame finds its own
    bool isDragging = false;
} s_nc;

const Zone& GetZone(FrZone zone)
{
    const auto index = static_cast<size_t>(zone);
    return ZONES[ED_CHECK(index < std::size(ZONES)) ? index : 0];
}

void SetCursor(FrZone zone)
{
    const FrCursor cursor = GetZone(zone).cursor;
    if (std::exchange(s_nc.cursor, cursor) != cursor)
        FrCursorSetDefault(cursor);
}

void SetZones(FrZones zones, uint32_t modifiers)
{
    const FrZones before = std::exchange(s_nc.zones, zones);
    uint32_t changed = 0;
    const auto compare = [&](FrZone a, FrZone b)
    {
        if (a != b)
            changed |= 1u << static_cast<uint32_t>(a) | 1u << static_cast<uint32_t>(b);
    };
    compare(before.active, zones.active);
    compare(before.hovered, zones.hovered);
    if (changed)
        FrSendMessage(s_nc.frame, FrZoneMsg{zones.active, zones.hovered, changed, modifiers});
}

// --- Moving and resizing ---

template <typename Message>
void SetDragging(FrFrame& frame, bool isDragging, FrStateFlags state)
{
    s_nc.isDragging = isDragging;
    FrStateChange(frame, isDragging ? uint32_t{state} : 0, state);
    FrSendMessage(frame.id, Message{});
}

void BeginDrag(FrFrame& frame)
{
    if (s_nc.zones.active == FrZone::CAPTION)
        SetDragging<FrMoveMsg>(frame, true, FR_STATE_MOVING);
    else
        SetDragging<FrResizeMsg>(frame, true, FR_STATE_RESIZING);
}

void EndDrag()
{
    FrFrame* frame = FrFind(s_nc.frame);
    if (!std::exchange(s_nc.isDragging, false) || !frame)
        return;
    if (frame->state & FR_STATE_MOVING)
        SetDragging<FrMoveEndMsg>(*frame, false, FR_STATE_MOVING);
    else
        SetDragging<FrResizeEndMsg>(*frame, false, FR_STATE_RESIZING);
}

// In a direction in which an edge moves.
float FindLength(Edge edge, float before, float travel, float least, float most)
{
    if (edge == NONE)
        return before;
    const float length = std::max({before + static_cast<float>(edge) * travel, LEAST_LENGTH, least});
    return most > 0 ? std::min(length, most) : length;
}

void Resize(const FrFrame& frame, Vec2 travel)
{
    const Zone& zone = GetZone(s_nc.zones.active);
    const FrArea least = FrGetMinSize(frame.id), most = frame.maxSize, before = s_nc.size;
    const FrArea size = {FindLength(zone.x, before.width, travel.x, least.width, most.width),
                         FindLength(zone.y, before.height, travel.y, least.height, most.height)};
    // The opposite edges stay.
    Vec2 position = s_nc.position;
    if (zone.x == NEAR)
        position.x += before.width - size.width;
    if (zone.y == FAR)
        position.y += before.height - size.height;
    FrSetPositionFromTop(frame.id, position);
    FrSetSize(frame.id, size);
}

void Drag(FrFrame& frame, const EvtMouse& event)
{
    if (!std::isfinite(event.x))
        return;
    const FrArea screen = FrGetScreenSize();
    const Vec2 mouse = {std::clamp(event.x, 0.0f, 1.0f), std::clamp(event.y, 0.0f, 1.0f)};
    const Vec2 travel = (mouse - s_nc.mouse) * Vec2{screen.width, screen.height};
    if (!s_nc.isDragging && Vec2LengthSquared(travel) > LEAST_TRAVEL * LEAST_TRAVEL)
        BeginDrag(frame);
    if (!s_nc.isDragging)
        return;
    if (s_nc.zones.active == FrZone::CAPTION)
        FrSetPositionFromTop(frame.id, s_nc.position + Vec2{travel.x, -travel.y});
    else
        Resize(frame, travel);
}
}

FrameId FrNcGetFrame()
{
    return s_nc.frame;
}

void FrNcSetFrame(FrFrame* frame)
{
    if (s_nc.frame == (frame ? frame->id : FrameId{}))
        return;
    EndDrag();
    SetCursor(FrZone::NONE);
    SetZones({}, FrMouseGetLast().modifiers);
    s_nc.frame = frame && !(frame->state & FR_STATE_DESTROYING) ? frame->id : FrameId{};
}

// Only the left button, and only alone.
void FrNcPress(const EvtMouse& event, FrZone zone)
{
    const FrFrame* frame = FrFind(s_nc.frame);
    if (!frame || !frame->parent || event.held != 1 || zone < FrZone::CLOSE || zone == FrZone::OTHER)
        return;
    s_nc.mouse = {event.x, event.y};
    s_nc.position = FrGetPositionFromTop(frame->id);
    s_nc.size = FrAreaOf(frame->outer);
    const FrArea wanted = FrAreaOf(FrRectFromPlacement(frame->placement, FrAreaOf(frame->parent->client)));
    if (GetZone(zone).x == NONE && wanted.width == 0)
        s_nc.size.width = 0;
    if (GetZone(zone).y == NONE && wanted.height == 0)
        s_nc.size.height = 0;
    SetCursor(zone);
    SetZones({zone, zone}, event.modifiers);
}

void FrNcMove(const EvtMouse& event, FrZone zone)
{
    FrFrame* frame = FrFind(s_nc.frame);
    if (!frame)
        return;
    const FrZone active = s_nc.zones.active;
    if (active > FrZone::OTHER)
        return Drag(*frame, event);
    if (active == FrZone::NONE)
        SetCursor(zone);
    SetZones({active, zone}, event.modifiers);
}

void FrNcRelease(const EvtMouse& event, FrZone zone)
{
    const FrameId frame = s_nc.frame;
    if (!FrIsValid(frame))
        return;
    EndDrag();
    if (s_nc.zones.active == FrZone::CLOSE && zone == FrZone::CLOSE && FrClose(frame))
        return;
    SetCursor(zone);
    SetZones({FrZone::NONE, zone}, event.modifiers);
}

FrZones FrNcZonesOfFrame(const FrFrame& frame)
{
    return frame.id == s_nc.frame ? s_nc.zones : FrZones{};
}
