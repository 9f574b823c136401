#include "Ui/Frame/FrInt.h"

#include "Base/rtl/Crc.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Evt/EvtRecall.h"

#include <cmath>
#include <limits>

namespace
{
constexpr float NOWHERE = std::numeric_limits<float>::infinity();     // as events tell it
constexpr uint32_t BUTTONS = 3;                                       // the others count as keys
constexpr uint32_t FIRST_BUTTON_KEY = 107;

struct
{
    EvtMouse last = {0, 0, NOWHERE, NOWHERE, 0, 0};     // where the mouse is and what it holds, as a move
    Vec2 place;                                         // where it was last seen
    bool isDirty = false;                               // something else may be under it now

    FrameId hovered{};
    FrameId popup{};                   // the innermost one that is open
    FrameId pressed[BUTTONS] = {};     // who got the press of each button
    FrameId window{};                  // that the last press met, if any

    // Of the last press while no question was open.
    Vec2 pressPlace;
    FrPace pace;
} s_mouse;

void Remember(const EvtMouse& event)
{
    s_mouse.last = event;
    s_mouse.last.button = s_mouse.last.second = 0;
    if (std::isfinite(event.x))
        s_mouse.place = {event.x, event.y};
}

// --- Messages ---

uint32_t GetHeld(FrameId frame)
{
    uint32_t held = 0;
    for (uint32_t button = 0; button < BUTTONS; ++button)
        if (s_mouse.pressed[button] == frame)
            held |= 1u << button;
    return held;
}

FrMouse Describe(const FrFrame& frame, const EvtMouse& event, bool isOver)
{
    const Vec2 place = FrMouseLocate(frame, event);
    return {.button = OsMouseButton{event.button},
            .x = place.x,
            .y = place.y,
            .modifiers = event.modifiers,
            .held = GetHeld(frame.id),
            .isDouble = (event.second & EVT_MOUSE_DOUBLE) != 0,
            .isOver = isOver,
            .isTakenAway = (event.second & EVT_MOUSE_TAKEN_AWAY) != 0};
}

void Press(const FrFrame& frame, const EvtMouse& event)
{
    s_mouse.pressed[event.button] = frame.id;
    const FrMouse press = Describe(frame, event, true);
    FrSendMessage(frame.id, FrPressMsg{press});
    FrNotifyParent(frame.id, FrPressedNote{press});
}

void Release(EvtMouse event, uint32_t button, const FrFrame* over)
{
    event.button = button;
    if (const FrFrame* frame = FrFind(std::exchange(s_mouse.pressed[button], {})))
        FrSendMessage(frame->id, FrReleaseMsg{Describe(*frame, event, frame == over)});
}

// Once to each frame that holds a button.
template <typename Describe>
void SendToPressed(const EvtMouse& event, Describe&& describe)
{
    const std::array frames = std::to_array(s_mouse.pressed);
    for (uint32_t button = 0; button < BUTTONS; ++button)
    {
        const FrFrame* frame = FrFind(frames[button]);
        const bool isFirst = std::find(frames.begin(), frames.end(), frames[button]) == frames.begin() + button;
        if (frame && isFirst && GetHeld(frame->id) & event.held)
            FrSendMessage(frame->id, describe(*frame));
    }
}

void SendKey(EvtType type, const EvtMouse& event)
{
    if (event.button > static_cast<uint32_t>(OsMouseButton::EXTRA_2))
        return;
    bool isConsumed = false;
    const EvtKey key = {FIRST_BUTTON_KEY + event.button, 0, event.modifiers};
    FrKeyEvent({.type = type, .size = sizeof(key), .consumed = &isConsumed}, &key);
}

// --- Popups ---

const FrFrame* FindPopup(const FrFrame* from)
{
    while (from && (!(from->style & FR_STYLE_POPUP) || from->state & FR_STATE_DESTROYING))
        from = from->parent;
    return from;
}

// Those that the frame, which may be null, is neither in nor the parent of.
void ClosePopups(const FrFrame* frame)
{
    const FrFrame* popup = FrFind(s_mouse.popup);
    while (popup && !(frame && (frame == popup->parent || FrIsAncestor(popup->id, frame->id))))
    {
        const FrFrame* outer = FindPopup(popup->parent);
        FrDestroy(popup->id);
        popup = outer;
    }
}

// --- Events ---

FrFrame* IfUsable(FrFrame* frame)
{
    return frame && FrCanBeUsed(*frame) ? frame : nullptr;
}

FrZone ZoneOfBorders(const FrMouseHit& hit)
{
    return hit.frame && hit.frame->id == FrNcGetFrame() ? hit.zone : FrZone::NONE;
}

// Where the mouse is may have changed, or what is there.
void Update()
{
    s_mouse.isDirty = false;
    const EvtMouse event = s_mouse.last;
    if (FrDragIsOn())
        return FrDragMove(event);

    FrMouseHit hit = FrMouseFind(event, FR_MOUSE_HOVER);
    FrTipShowFor(hit.frame);
    hit.frame = IfUsable(hit.frame);
    if (event.held)
        SendToPressed(event, [&](const FrFrame& frame)
                      { return FrMouseMoveMsg{Describe(frame, event, &frame == hit.frame)}; });
    else
    {
        FrNcSetFrame(hit.frame);
        FrMouseSetHover(hit.zone == FrZone::CLIENT ? hit.frame : nullptr);
        if (const FrFrame* hovered = FrFind(s_mouse.hovered))
            FrSendMessage(hovered->id, FrMouseMoveMsg{Describe(*hovered, event, true)});
    }
    FrNcMove(event, ZoneOfBorders(hit));
}

FrameId FindWindow(FrFrame* frame)
{
    const FrFrame* window = FrFindAbove(frame, FR_STYLE_WINDOW | FR_STYLE_POPUP | FR_STYLE_MODAL);
    return window ? window->id : FrameId{};
}

// Whoever clicks twice on what closes a window by the first click means nothing that lay behind it.
void SpareWhatLayBehind(FrMouseHit& hit, EvtMouse& event)
{
    const FrameId window = FindWindow(hit.frame), before = std::exchange(s_mouse.window, window);
    const FrFrame* former = FrFind(before);
    if (before == FrameId{} || (former && FrIsSeen(*former)) || !(event.second & EVT_MOUSE_DOUBLE))
        return;
    event.second = 0;     // on another window it is a click like any other
    if (window == FrameId{})
        hit = {};
}

// A question may come by itself, such as a server's late answer, and right under the mouse of somebody who clicks on and on there.
bool MeansWhatLayBefore()
{
    constexpr float DISTANCE = 20;
    const FrArea screen = FrGetScreenSize();
    const Vec2 place = s_mouse.place * Vec2{screen.width, screen.height}, way = place - s_mouse.pressPlace;
    if (std::ranges::any_of(FrCacheGetHitList(), [](const FrFrame* frame) { return frame->style & FR_STYLE_MODAL; }))
        return std::hypot(way.x, way.y) < DISTANCE && s_mouse.pace.GoesOn();
    s_mouse.pressPlace = place;
    s_mouse.pace = {0};
    return false;
}

// While another button is down, presses go where that one went.
void Down(EvtMouse event)
{
    FrKeyEndWriting();
    FrMouseHit hit = FrMouseMeet(event, 1u << event.button);
    SpareWhatLayBehind(hit, event);
    if (MeansWhatLayBefore())
        hit = {};
    if (hit.frame)
        FrActivate(hit.frame->id);
    ClosePopups(hit.frame);
    if (event.held == 1u << event.button)
    {
        hit.frame = IfUsable(hit.frame);
        FrNcSetFrame(hit.frame);
        FrMouseSetHover(hit.zone == FrZone::CLIENT ? hit.frame : nullptr);
    }
    if (const FrFrame* hovered = FrFind(s_mouse.hovered))
        Press(*hovered, event);
    FrNcPress(event, ZoneOfBorders(hit));
}

void Up(const EvtMouse& event)
{
    const bool isTakenAway = event.second & EVT_MOUSE_TAKEN_AWAY;     // which clicks nothing
    const FrMouseHit hit = isTakenAway ? FrMouseHit{} : FrMouseMeet(event, 1u << event.button);
    FrNcRelease(event, ZoneOfBorders(hit));
    Release(event, event.button, hit.frame);
    s_mouse.isDirty = true;     // the hover has waited for this
}

// The frame gets no more of the mouse.
void Forget(const FrFrame& frame)
{
    EvtMouse event = s_mouse.last;
    event.second = EVT_MOUSE_TAKEN_AWAY;
    for (uint32_t button = 0; button < BUTTONS; ++button)
        if (s_mouse.pressed[button] == frame.id)
            Release(event, button, nullptr);
    FrDragForget(frame);
    if (s_mouse.hovered == frame.id)
        FrMouseSetHover(nullptr);
    if (FrNcGetFrame() == frame.id)
        FrNcSetFrame(nullptr);
}
}

void FrMouseEvent(EvtType type, const EvtMouse& told)
{
    const FrHold hold;
    EvtMouse event = told;
    event.held &= (1u << BUTTONS) - 1;
    const bool isKey = event.button >= BUTTONS;
    switch (type)
    {
    case EvtType::MOUSE_DOWN:
    case EvtType::MOUSE_UP:
        Remember(event);
        if (isKey)
            SendKey(type == EvtType::MOUSE_DOWN ? EvtType::KEY_DOWN : EvtType::KEY_UP, event);
        else if (type == EvtType::MOUSE_UP)
        {
            if (event.second & EVT_MOUSE_TAKEN_AWAY)
                FrDragCancel();
            FrDragDrop(type, event);
            Up(event);
        }
        else if (!FrDragDrop(type, event))
            Down(event);
        break;
    case EvtType::MOUSE_MOVE:
        Remember(event);
        FrCursorFollowMouse(s_mouse.place);
        FrDragMoveImage();
        Update();
        break;
    case EvtType::MOUSE_LEFT_WINDOW:
        s_mouse.last.x = NOWHERE;
        s_mouse.isDirty = true;
        FrMouseSetHover(nullptr);
        break;
    case EvtType::MOUSE_LOOK_MOVE:
        SendToPressed(event,
                      [&](const FrFrame& frame)
                      {
                          FrMouse look = Describe(frame, event, false);
                          look.x = event.x;
                          look.y = event.y;
                          return FrMouseLookMsg{look};
                      });
        break;
    case EvtType::MOUSE_WHEEL:
        if (const FrFrame* frame = IfUsable(FrMouseMeet(event, FR_MOUSE_WHEEL).frame))
            FrSendMessage(frame->id, FrWheelMsg{Describe(*frame, event, true), static_cast<int32_t>(event.button)});
        break;
    default:
        break;
    }
}

void FrMouseInvalidate()
{
    s_mouse.isDirty = true;
}

void FrMouseDeferredMove()
{
    const FrHold hold;
    if (s_mouse.isDirty)
        Update();
}

void FrMouseAdvance(float seconds)
{
    s_mouse.pace.seconds += seconds;
}

bool FrMouseCancelKey()
{
    const FrFrame* popup = FrFind(s_mouse.popup);
    if (FrDragIsOn())
        FrDragCancel();
    else if (popup)
    {
        const bool isShown = FrIsShown(popup->id);     // one that has nothing to offer is hidden
        FrDestroy(popup->id);
        return isShown;
    }
    else
        return false;
    return true;
}

// --- What the heart tells ---

void FrMouseOnReady(FrFrame& frame)
{
    s_mouse.isDirty = true;
    if (!(frame.style & FR_STYLE_POPUP))
        return;
    ClosePopups(&frame);
    if (!frame.hasEnded)
        s_mouse.popup = frame.id;
}

void FrMouseOnState(FrFrame& frame, uint32_t changed)
{
    if (changed & FR_STATE_UNSEEN)
        s_mouse.isDirty = true;
    if (changed & frame.state & FR_STATE_DISABLED)
        Forget(frame);
}

void FrMouseOnDestroy(FrFrame& frame)
{
    s_mouse.isDirty = true;
    if (s_mouse.popup == frame.id)
    {
        const FrFrame* outer = FindPopup(frame.parent);
        s_mouse.popup = outer ? outer->id : FrameId{};
    }
    Forget(frame);
    if (!frame.parent)
        s_mouse = {};
}

// --- For other modules ---

namespace
{
// The same in a playback, where ids may differ. 0 for none.
uint32_t PathOf(const FrFrame* frame)
{
    uint32_t path = frame ? 1 : 0;
    for (; frame; frame = frame->parent)
        path = CrcCompute(path, &frame->childId, sizeof frame->childId);
    return path;
}
}

FrMouseHit FrMouseFind(const EvtMouse& event, uint32_t wanted)
{
    if (!std::isfinite(event.x))
        return {};
    const FrArea screen = FrGetScreenSize();
    const Vec2 point = {event.x * screen.width, event.y * screen.height};
    for (FrFrame& frame : FrWalk(FrCacheGetHitList(), FrWalk::BACKWARD))
    {
        if ((frame.mouseMask & wanted) == wanted)
            if (const FrZone zone = FrRectHitTest(frame, point); zone != FrZone::NONE)
                return {&frame, zone};
        if (frame.style & FR_STYLE_MODAL)
            break;
    }
    return {};
}

// Names over heads stand where the camera shows them, and windows are as large as their texts, which may come later.
FrMouseHit FrMouseMeet(const EvtMouse& event, uint32_t wanted)
{
    struct Met
    {
        uint32_t path;
        FrZone zone;
        bool operator==(const Met&) const = default;
    };
    const FrMouseHit hit = FrMouseFind(event, wanted);
    const Met own = {PathOf(hit.frame), hit.zone}, met = EvtRecall(FourCc("meet"), own);
    if (met == own)
        return hit;
    if (!met.path)
        return {};
    for (FrFrame& frame : FrWalk(FrCacheGetHitList(), FrWalk::BACKWARD))
        if (PathOf(&frame) == met.path)
            return {&frame, met.zone};
    return hit;
}

Vec2 FrMouseLocate(const FrFrame& frame, const EvtMouse& event)
{
    const FrArea screen = FrGetScreenSize();
    const Vec2 place = std::isfinite(event.x) ? Vec2{event.x, event.y} : s_mouse.place;
    const Vec2 point = FrPointFromScreen(frame, place * Vec2{screen.width, screen.height});
    return frame.style & FR_STYLE_VIEWPORT ? FrPointToNormalized(frame, point) : point;
}

EvtMouse FrMouseGetLast()
{
    return s_mouse.last;
}

void FrMouseSetHover(FrFrame* frame)
{
    const FrameId before = s_mouse.hovered;
    if (before == (frame ? frame->id : FrameId{}))
        return;
    FrPassRole<FrHoverMsg>(s_mouse.hovered, FR_STATE_HOVERED, frame);
    FrBroadcast(FrHoverChangeMsg{s_mouse.hovered, FrIsValid(before) ? before : FrameId{}});
    FrCursorSelect(FrFind(s_mouse.hovered));
}

// --- For everybody ---

void FrSetMouseMask(FrameId id, uint32_t set, uint32_t clear)
{
    if (FrFrame* frame = FrFind(id))
        frame->mouseMask = set | (frame->mouseMask & ~clear);
}

FrameId FrGetHoverFrame()
{
    return s_mouse.hovered;
}

void FrMouseBeginRelative(OsMouseButton button)
{
    if (EvtOsIsButtonDown(button))
        EvtBeginMouseLook(button);
}

bool FrIsMouseButtonDown(OsMouseButton button)
{
    return EvtOsIsButtonDown(button);
}
