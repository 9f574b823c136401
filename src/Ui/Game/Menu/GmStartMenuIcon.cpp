#include "Ui/Game/Menu/GmStartMenuIcon.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
// Each sign has four cells: still, under the mouse, and the same when it is open.
constexpr uint32_t STATES = 4, OPEN = 2;

class Icon : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (ED_CHECK(in.Number() < GM_START_ENTRIES))
            m_entry = in.Number();
        m_isOpen = IsOpen();
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        if (!FrTestStyle(Frame(), GM_START_ICON_NO_TIP))
            UiTipSetText(Frame(), GmStartMenuGetLabel(m_entry));
    }
    void Place(const FrPlacedMsg& in) { GmSide(in).SetTipAtCorner(Frame()); }
    void Measure(FrMeasureMsg& in) { in.needed = GM_START_ICON_SIZE; }

    void Paint(FrPaintMsg& in)
    {
        const bool isLit = m_isLit || FrIsHovered(Frame());
        if (in.part == 0)
            in.model = UiArtAdd(Frame(), ART_START_SIGNS, in.rect, in.layer,
                                GmStartMenuGetSign(m_entry) * STATES + (m_isOpen ? OPEN : 0) + isLit);
    }
    void Tick()
    {
        if (const bool isOpen = IsOpen(); std::exchange(m_isOpen, isOpen) != isOpen)
            FrInvalidate(Frame());
    }
    void Hover(const FrHoverMsg& in)
    {
        if (FrTestStyle(Frame(), GM_START_ICON_HAND))
            FrCursorSetStandard(Frame(), in.isOver ? FrCursor::HAND : FrCursor::POINTER);
        FrInvalidate(Frame());
    }
    void Light(const GmStartIconLightMsg& in)
    {
        if (std::exchange(m_isLit, in.isLit) != in.isLit)
            FrInvalidate(Frame());
    }

    // --- The mouse clicks it, or takes it somewhere else ---

    void Press(const FrPressMsg& in) { m_drag.Press(in); }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_drag.Starts(in))
            m_drag.Begin(Frame(), GmDragMenuEntry{m_entry, true},
                         {&GmStartMenuIconProc, GM_START_ICON_SIZE, m_entry, GM_START_ICON_NO_TIP});
    }
    void Release(const FrReleaseMsg& in)
    {
        if (m_drag.Release(in))
            FrNotifyParent(Frame(), CtlClicked{});
    }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in)
    {
        m_drag.End(Frame());
        if (in.answer == GM_DRAG_TO_START_BAR)
            FrNotifyParent(Frame(), GmStartIconRemoved{});
        else if (in.answer)
            FrNotifyParent(Frame(), GmStartIconMoved{GmStartIconGetDropPlace(Frame(), in)});
    }

    // Over its own old place, too.
    void Take(FrDragOverMsg& in)
    {
        if (in.As<GmDragMenuEntry>())
            in.answer = GM_DRAG_TO_SCREEN;
    }

private:
    // What it opens can be seen.
    bool IsOpen() const
    {
        const GmWindow window = GmStartMenuGetWindow(m_entry);
        if (window != GmWindow::COUNT)
            return FrIsVisible(GmViewFind(GmChild(GmChildId(window))));
        return (m_entry == GM_START_WORLD_MAP && FrIsVisible(GmViewFind(GmChild::WORLD_MAP))) ||
               (m_entry == GM_START_PARTY && FrIsVisible(GmViewFind(GmChild::PARTY)));
    }

    uint32_t m_entry = 0;
    bool m_isLit = false, m_isOpen = false;
    GmDragSource m_drag;
};

constexpr FrRow<Icon> ROWS[] = {
    FrOn<FrCreateMsg, &Icon::Create>,
    FrOn<FrPlacedMsg, &Icon::Place>,
    FrOn<FrMeasureMsg, &Icon::Measure>,
    FrOn<FrPaintMsg, &Icon::Paint>,
    FrOn<FrHoverMsg, &Icon::Hover>,
    FrOn<GmStartIconLightMsg, &Icon::Light>,
    FrHear<FrTickMsg, &Icon::Tick>,
    // the mouse
    FrOn<FrPressMsg, &Icon::Press>,
    FrOn<FrMouseMoveMsg, &Icon::Move>,
    FrOn<FrReleaseMsg, &Icon::Release>,
    FrOn<FrDragMoveMsg, &Icon::Drag>,
    FrOn<FrDragEndMsg, &Icon::EndDrag>,
    FrOn<FrDragOverMsg, &Icon::Take>,
};
}

constinit const FrClass GmStartMenuIconProc = {.rows = ROWS};

Vec2 GmStartIconGetDropPlace(FrameId source, const FrDrag& drop)
{
    const Vec2 middle = {GM_START_ICON_SIZE.width / 2, GM_START_ICON_SIZE.height / 2};
    return FrMapPoint(source, {drop.x, drop.y}, FrGetParent(source)) - middle;
}
