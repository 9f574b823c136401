// The skills of a character in groups that fold, as icons or rows, with a card that describes the chosen one.
//
// How they are sorted and drawn is a preference that all lists share. Before a skill is dragged, the owner is asked by
// GmSkDragNote and GmSkDragSizeNote.
#pragma once

#include "Ui/Game/Shared/Skill/GmCtlSkCard.h"

// GmAgentMsg tells whose skills they are.
extern const FrClass GmCtlSkListProc;

constexpr uint32_t GM_SK_LIST_COMPACT = 0x400;     // a style: without a card

struct GmSkListEntry
{
    SkillId skill{};
    uint32_t flags = 0;     // GmSkEntryFlags
};

// What the list is for: each kind remembers which groups are open.
enum class GmSkListKind : uint32_t
{
    CAPTURE,
    DECK_BUILDER,
    TOME,
    LEARN,
    UNLOCK,
    NONE
};

FR_MESSAGE(64, GmSkListClearMsg);
FR_MESSAGE_LIKE(65, GmSkListAddMsg, GmSkListEntry);
FR_MESSAGE_LIKE(66, GmSkListRemoveMsg, GmSkListEntry);     // one copy
FR_MESSAGE(67, GmSkListIsEmptyMsg, bool isEmpty;);
FR_MESSAGE_LIKE(68, GmSkListGetChosenMsg, GmSkListEntry);     // no skill when there is none
FR_MESSAGE(69, GmSkListCountMsg, SkillId skill; uint32_t copies;);
FR_MESSAGE_LIKE(70, GmSkListChooseMsg, GmSkListEntry);
FR_MESSAGE(73, GmSkListKindMsg, GmSkListKind kind;);
FR_MESSAGE(74, GmSkListCaptionMsg, CodedText text;);

FR_MESSAGE_LIKE(8, GmSkListChosen, GmSkListEntry);     // to the parent; no skill: nothing is chosen any more
