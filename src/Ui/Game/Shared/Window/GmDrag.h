// What the windows of the game let the mouse carry from one to another, and how they take it up.
//
//     class Slot : public CtlInstance
//     {
//         void Press(const FrPressMsg& in) { m_drag.Press(in); }
//         void Move(const FrMouseMoveMsg& in)
//         {
//             if (m_drag.Starts(in))
//                 m_drag.Begin(Frame(), GmDragItem{m_item}, {&GmCtlItemImageProc, {52, 64}, parameter});
//         }
//         void Release(const FrReleaseMsg& in)
//         {
//             if (m_drag.Release(in))
//                 ...     // it was only a click
//         }
//         void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
//         void EndDrag() { m_drag.End(Frame()); }     // FrDragEndMsg
//
//         GmDragSource m_drag;
//     };
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/FrDrag.h"

// --- What is dragged ---

struct GmDragPage     // out of a book
{
    ItemId book;
    uint32_t page;
};
struct GmDragDye     // out of a slot for dyes
{
    ItemId dye;
};
struct GmDragMoney
{
    bool isStored;     // else the character carries it
};
struct GmDragItem
{
    ItemId item;
    bool isBag = false;
};
struct GmDragTradeItem     // out of a trader's cart
{
    ItemId item;
};
struct GmDragMenuEntry
{
    uint32_t entry;
    bool isShortcut;     // lies on the screen already
};

struct GmDragSkill
{
    static constexpr uint32_t NO_SLOT = 8;

    SkillId skill;
    AgentId agent;
    uint32_t slot = NO_SLOT;     // of the skill bar from which it comes
};

// An item that the next press uses on another one.
enum class GmDragUseKind : uint32_t
{
    UPGRADE,
    DYE,
    KIT,
    SALVAGE,
    OTHER
};
struct GmDragUse
{
    ItemId item;
    GmDragUseKind kind;
};

// What the target makes of it: FrDrag::answer.
enum GmDragAnswer : uint32_t
{
    GM_DRAG_REFUSED = 0,
    GM_DRAG_UPGRADE = 2,
    GM_DRAG_PUT = 3,
    GM_DRAG_TRASH = 4,
    GM_DRAG_TAKEN = 5,     // by a window or tab
    GM_DRAG_EQUIP = 6,
    GM_DRAG_DYE = 7,
    GM_DRAG_MOUNTED_BAG = 8,       // refused, but a drop may tell why: there is a worn bag, one that isn't empty comes,
                                   // something into a trade that lies in no bag, or onto a ground where it can't lie
    GM_DRAG_UNFIT = 9,             // refused, but a drop may tell why: it can't be used on that
    GM_DRAG_SALVAGE_PART = 11,     // a part may come out whole
    GM_DRAG_SALVAGE = 12,
    GM_DRAG_USE = 13
};

constexpr bool GmDragIsRefused(uint32_t answer)
{
    return answer == GM_DRAG_REFUSED || answer == GM_DRAG_MOUNTED_BAG || answer == GM_DRAG_UNFIT;
}

// --- How it is taken up ---

// The source's cursor: a hand, or the refusal mark.
void GmDragFeedback(FrameId source, uint32_t answer);

// At the pointer. A record in the parameter is copied.
struct GmDragPicture
{
    const FrClass* proc;
    FrArea size;
    FrParam parameter{};
    uint32_t style = 0;
};

class GmDragSource
{
public:
    void Press(const FrPressMsg& in);
    bool Starts(const FrMouseMoveMsg& in);     // once, when the mouse has gone a few pixels with the left button held
    bool Release(const FrReleaseMsg& in);      // true when it was a click on the frame

    // Answers the picture, which is held at its middle.
    template <typename Record>
    FrameId Begin(FrameId source, const Record& record, const GmDragPicture& picture,
                  OsMouseButton button = OsMouseButton::LEFT)
    {
        const FrameId image = ShowPicture(picture);
        FrDragBegin(source, button, FrDragMode::RELEASE, record);
        return image;
    }
    void End(FrameId source);     // in FrDragEndMsg

    bool IsDragging() const { return m_isDragging; }

private:
    FrameId ShowPicture(const GmDragPicture& picture);

    Vec2 m_press;
    bool m_isPressed = false, m_isDragging = false;
};
