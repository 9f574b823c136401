#include "Ui/Frame/FrInt.h"

#include "Platform/Evt/EvtOs.h"
#include "Platform/Evt/EvtRecall.h"

namespace
{
struct Drag
{
    FrameId source;
    OsMouseButton button;
    FrDragMode mode;
    const FrType* type;
    Array<std::byte> record;
    uint32_t answer = 0;     // of the target
};
// Any message may end it and begin another one. Who sends holds it, so that its record lasts as long as the message.
std::shared_ptr<Drag> s_drag;
FrameId s_target{};

FrameId s_image{};
Vec2 s_hotSpot;

// Answers what the frame makes of it; 0 when it has ended.
template <typename Message>
uint32_t Tell(FrameId to, Drag& drag, const EvtMouse& event)
{
    const FrFrame* frame = FrFind(to);
    if (!frame)
        return 0;
    const Vec2 place = FrMouseLocate(*frame, event);
    const bool isDouble = event.second & EVT_MOUSE_DOUBLE;
    return FrSendMessage(
               to, Message{{{drag.type, drag.record.Data()}, place.x, place.y, drag.answer, event.modifiers, isDouble}})
        .answer;
}

void SetTarget(FrFrame* frame)
{
    if (frame && !FrCanBeUsed(*frame))
        frame = nullptr;
    if (s_target != (frame ? frame->id : FrameId{}))
        FrPassRole<FrDropTargetMsg>(s_target, FR_STATE_DROP_TARGET, frame);
}

void Ask(Drag& drag, const EvtMouse& event)
{
    drag.answer = 0;
    drag.answer = Tell<FrDragOverMsg>(s_target, drag, event);
}

// It is over before anybody hears of it.
void End(uint32_t answer)
{
    const FrHold hold;
    const std::shared_ptr<Drag> drag = std::exchange(s_drag, nullptr);
    if (!drag)
        return;
    drag->answer = answer;
    SetTarget(nullptr);
    FrDragImageDestroy();
    Tell<FrDragEndMsg>(drag->source, *drag, FrMouseGetLast());
    FrMouseInvalidate();
}
}

void FrDragBeginRecord(FrameId source, OsMouseButton button, FrDragMode mode, const FrType& type, const void* record,
                       size_t size)
{
    const FrHold hold;
    const auto drag = std::make_shared<Drag>(Drag{source, button, mode, &type, {}});
    drag->record.Append(std::span(static_cast<const std::byte*>(record), size));
    FrDragCancel();
    FrFrame* frame = FrFind(source);
    if (!frame || frame->state & FR_STATE_DESTROYING || s_drag)     // the end of the one before may begin the next
        return;
    s_drag = drag;
    FrMouseSetHover(frame);
    if (s_drag == drag)
        FrDragMove(FrMouseGetLast());
}

void FrDragCancel()
{
    End(0);
}

// --- The image ---

FrameId FrDragImageCreate(const FrClass* proc, const FrParam& parameter, FrArea size, Vec2 hotSpot, uint32_t style)
{
    if (!ED_CHECK(proc && !FrIsValid(s_image)))
        return {};
    const FrameId image = FrCreate(
        FR_ROOT, {.id = FR_DRAG_IMAGE, .proc = proc, .style = style | FR_STYLE_WINDOW, .parameter = parameter});
    FrIgnoreMouse(image);
    FrSetPlacement(image, RectFromPosSize(FrCursorGetPosition() - hotSpot, {size.width, size.height}));
    s_image = image;
    s_hotSpot = hotSpot;
    return image;
}

void FrDragImageDestroy()
{
    FrClose(std::exchange(s_image, {}));
}

void FrDragMoveImage()
{
    FrSetPosition(s_image, FrCursorGetPosition() - s_hotSpot);
}

// --- What the mouse tells ---

bool FrDragIsOn()
{
    return s_drag != nullptr;
}

void FrDragMove(const EvtMouse& event)
{
    const std::shared_ptr<Drag> drag = s_drag;
    FrFrame* target = FrMouseFind(event, FR_MOUSE_DROP).frame;
    FrTipShowFor(target);
    if (s_drag == drag)
        SetTarget(target);
    if (s_drag == drag)
        Ask(*drag, event);
    if (s_drag == drag)
        Tell<FrDragMoveMsg>(drag->source, *drag, event);
}

bool FrDragDrop(EvtType type, const EvtMouse& event)
{
    const std::shared_ptr<Drag> drag = s_drag;
    if (!drag)
        return false;
    const auto button = static_cast<uint32_t>(drag->button);
    const bool isPressed = type == EvtType::MOUSE_DOWN && event.button == button;
    if (drag->mode == FrDragMode::RELEASE ? event.held >> button & 1 : !isPressed)
        return false;

    SetTarget(FrMouseMeet(event, FR_MOUSE_DROP).frame);
    if (s_drag == drag)
        Ask(*drag, event);
    drag->answer = EvtRecall(FourCc("drop"), drag->answer);
    if (s_drag == drag && drag->answer)
        drag->answer = Tell<FrDropMsg>(s_target, *drag, event);
    if (s_drag == drag)
        End(drag->answer);
    return true;
}

void FrDragForget(const FrFrame& frame)
{
    if (s_drag && s_drag->source == frame.id)
        FrDragCancel();
    if (s_target == frame.id)
        SetTarget(nullptr);
}
