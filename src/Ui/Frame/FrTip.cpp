#include "Ui/Frame/FrInt.h"

namespace
{
FrameId s_owner{};     // under the mouse, with a tip or without

FrTipContent& GetContent(FrFrame& frame)
{
    if (!frame.tip)
        frame.tip = std::make_unique<FrTipContent>();
    return *frame.tip;
}

// In one direction.
float FindPoint(uint32_t anchor, FrTipAnchor near, FrTipAnchor far, float from, float to)
{
    return anchor & near ? from : anchor & far ? to : (from + to) / 2;
}
Vec2 FindPoint(uint32_t anchor, const Rect& rect)
{
    return {FindPoint(anchor, FR_TIP_LEFT, FR_TIP_RIGHT, rect.x0, rect.x1),
            FindPoint(anchor, FR_TIP_BOTTOM, FR_TIP_TOP, rect.y0, rect.y1)};
}

void Place(FrameId window)
{
    const FrArea size = FrMeasure(window);
    const FrFrame* owner = FrFind(s_owner);
    if (!owner || !owner->tip)
        return;
    const FrTipContent& tip = *owner->tip;
    const Vec2 point = FindPoint(tip.frameAnchor, owner->outer);
    FrSetPosition(window, point - FindPoint(tip.tipAnchor, {0, 0, size.width, size.height}) + tip.offset);
}

FrameId GetWindow()
{
    return FrGetChild(FR_ROOT, FR_TIP_WINDOW);
}

// Anew, when there is one.
void Show()
{
    FrDestroy(GetWindow());
    const FrFrame* owner = FrFind(s_owner);
    if (!owner || !owner->tip || !owner->tip->proc)
        return;
    const FrTipContent& tip = *owner->tip;
    FrKeptParam parameter;     // the new window may change what the owner has
    parameter.Keep(tip.parameter.Get());
    const FrameId window = FrCreate(
        FR_ROOT,
        {.id = FR_TIP_WINDOW, .proc = tip.proc, .style = tip.style | FR_STYLE_WINDOW, .parameter = parameter.Get()});
    FrIgnoreMouse(window);
    Place(window);
}

void Refresh(FrameId frame)
{
    if (frame == s_owner)
        Show();
}
}

void FrTipSet(FrameId id, const FrClass* proc, const FrParam& parameter, uint32_t style)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame || !ED_CHECK(proc))
        return;
    FrTipContent& tip = GetContent(*frame);
    tip.proc = proc;
    tip.style = style;
    tip.parameter.Keep(parameter);
    Refresh(id);
}

void FrTipClear(FrameId id)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame || !frame->tip)
        return;
    frame->tip->proc = nullptr;
    frame->tip->parameter = {};
    Refresh(id);
}

bool FrTipHas(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame && frame->tip && frame->tip->proc;
}

void FrTipSetPlacement(FrameId id, uint32_t frameAnchor, uint32_t tipAnchor, Vec2 offset)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    FrTipContent& tip = GetContent(*frame);
    tip.frameAnchor = frameAnchor;
    tip.tipAnchor = tipAnchor;
    tip.offset = offset;
    Refresh(id);
}

void FrTipShowFor(FrFrame* frame)
{
    const FrHold hold;
    const FrameId owner = frame && !(frame->state & FR_STATE_DESTROYING) ? frame->id : FrameId{};
    if (owner == s_owner || FrIsAncestor(GetWindow(), owner))
        return;
    s_owner = owner;
    Show();
}

// Its text may have come later, and the frame under the mouse may go elsewhere, as with the size of the client's window.
void FrTipOnPlace(const FrFrame& frame, bool isResized)
{
    const FrameId window = GetWindow();
    if (FrIsValid(window) && (frame.id == s_owner || (frame.id == window && isResized)))
        Place(window);
}

void FrTipOnDestroy(FrFrame& frame)
{
    if (frame.id == s_owner)
        FrTipShowFor(nullptr);
}
