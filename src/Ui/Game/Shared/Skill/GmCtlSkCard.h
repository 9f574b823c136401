// Tells all about one skill: picture, name, description, and what it costs. The picture can be dragged away.
#pragma once

#include "Ui/Game/Shared/Skill/GmCtlSkStat.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

// GmAgentMsg tells whose ranks the description takes.
extern const FrClass GmCtlSkCardProc;

// Of a skill in lists and on cards.
enum GmSkEntryFlags : uint32_t
{
    GM_SK_ENTRY_DIMMED = 0x1,     // can't be had
    GM_SK_ENTRY_TAG_KNOWN = 0x2,
    GM_SK_ENTRY_TAG_NOT_LEARNED = 0x4,
    GM_SK_ENTRY_KNOWN = GM_SK_ENTRY_DIMMED | GM_SK_ENTRY_TAG_KNOWN     // where skills are learnt
};

FR_MESSAGE(65, GmSkCardFlagsMsg, uint32_t flags;);
FR_MESSAGE(66, GmSkCardSkillMsg, SkillId skill;);

// Cards, lists and their entries ask their parents before a skill is dragged.
FR_MESSAGE(6, GmSkDragSizeNote, FrArea size{56, 56};);
FR_MESSAGE(7, GmSkDragNote, bool isAllowed;);

// What cards and entries have in common: they ask, and then let the mouse carry the skill away.
class GmSkDragged : public GmFollower
{
protected:
    // Answers the picture that the mouse carries, or none.
    FrameId Drag(OsMouseButton button, SkillId skill);

public:
    void ShowDrag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag() { m_drag.End(Frame()); }

private:
    GmDragSource m_drag;
};

// The numbers that are shown of a skill: its cost, activation, recharge, and whatever else it takes.
struct GmSkStats
{
    GmSkStat cost = GmSkStat::NONE, activation = GmSkStat::NONE, recharge = GmSkStat::NONE, other = GmSkStat::NONE;
};
GmSkStats GmSkFindStats(SkillId skill);
