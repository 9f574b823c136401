#include "Ui/BareControls/CtlDef.h"

#include "Ui/Frame/Frame.h"

namespace
{
// --- From one tab stop to the next ---

struct Direction
{
    FrRelative first, next;
};
constexpr Direction FORWARD = {FrRelative::FIRST, FrRelative::NEXT};
constexpr Direction BACKWARD = {FrRelative::LAST, FrRelative::PREVIOUS};

bool FocusIfTabStop(FrameId frame)
{
    return FrHandlerHas(frame, &CtlDefControlProc) && FrTestStyle(frame, FR_STYLE_TAB_STOP) &&
           FrIsEnabledInWindow(frame) && FrIsVisible(frame) && FrSetKeyFocus(frame);
}

// True when a tab stop has the focus now, or when the search is back where it began. Children come before their parent.
bool Search(FrameId frame, const Direction& direction, FrameId end)
{
    if (frame == end)
        return true;
    for (FrameId child = FrGetRelative(frame, direction.first); child != FrameId{};
         child = FrGetRelative(frame, direction.next, child))
        if (Search(child, direction, end))
            return true;
    return FocusIfTabStop(frame);
}

// Around within the container, but not out of it.
void MoveFocus(FrameId start, const Direction& direction)
{
    for (FrameId current = start;;)
    {
        const FrameId parent = FrGetParent(current);
        if (parent == FrameId{})
            return;
        FrameId next = FrGetRelative(parent, direction.next, current);
        if (next == FrameId{} && FrHandlerHas(parent, &CtlDefProc))
            next = FrGetRelative(parent, direction.first);
        if (next != FrameId{} && Search(next, direction, start))
            return;
        current = next == FrameId{} ? parent : next;
    }
}

bool IsInContainer(FrameId frame)
{
    for (frame = FrGetParent(frame); frame != FrameId{}; frame = FrGetParent(frame))
        if (FrHandlerHas(frame, &CtlDefProc))
            return true;
    return false;
}

// --- Controls ---

class DefControl : public CtlInstance
{
public:
    // The control paints its background itself.
    FrFlow Paint(const FrPaintMsg& in) { return in.part == 0 ? FrFlow::STOP : FrFlow::GO_ON; }
    void KeyDown(const FrKeyDownMsg& in)
    {
        constexpr uint32_t SHIFT = 1 << KEY_SHIFT;
        if (in.key == KEY_TAB && (in.modifiers & ~SHIFT) == 0 && IsInContainer(Frame()))
            MoveFocus(Frame(), in.modifiers ? BACKWARD : FORWARD);
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT && FrTestStyle(Frame(), FR_STYLE_TAB_STOP))
            FrSetKeyFocus(Frame());
    }
};

constexpr FrRow<DefControl> CONTROL_ROWS[] = {
    FrOn<FrPaintMsg, &DefControl::Paint>,
    FrOn<FrKeyDownMsg, &DefControl::KeyDown>,
    FrOn<FrPressMsg, &DefControl::Press>,
};

// --- Containers ---

// Windows in it keep their own state.
void DisableChildren(FrameId frame, Array<FrameId>& disabled)
{
    for (const FrameId child : FrGetChildren(frame))
        if (!FrTestStyle(child, FR_STYLE_WINDOW))
        {
            if (FrIsEnabled(child))
                disabled.Append(child);
            FrEnable(child, 0);
            DisableChildren(child, disabled);
        }
}

class Def : public CtlInstance
{
public:
    void Activate(const FrActivateMsg& in)
    {
        if (in.isActive)
            FocusFirst();
    }
    void Enable(const FrEnableMsg& in)
    {
        const Array<FrameId> disabled = std::exchange(m_disabled, {});
        if (!in.isEnabled)
            return DisableChildren(Frame(), m_disabled);
        for (const FrameId child : disabled)
            FrEnable(child, 1);
    }
    void Focus(const FrFocusMsg& in)
    {
        if (!in.hasFocus)
            return;
        SearchAll();
        if (FrHasKeyFocus(Frame()))
            FrSetKeyFocus({});     // it never keeps the focus
    }
    void FocusFirst()
    {
        if (!FrIsAncestor(Frame(), FrGetKeyFocus()))
            SearchAll();
    }

private:
    void SearchAll()
    {
        for (const FrameId child : FrGetChildren(Frame()))
            if (Search(child, FORWARD, {}))
                return;
    }

    Array<FrameId> m_disabled;     // together with the container
};

constexpr FrRow<Def> ROWS[] = {
    FrOn<FrActivateMsg, &Def::Activate>,
    FrOn<FrEnableMsg, &Def::Enable>,
    FrOn<FrFocusMsg, &Def::Focus>,
    FrOn<FrPressMsg, &Def::FocusFirst>,
};
}

constinit const FrClass CtlDefControlProc = {.rows = CONTROL_ROWS, .base = &FrColorFillProc};
constinit const FrClass CtlDefProc = {.rows = ROWS};
