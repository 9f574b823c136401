// Lists whose items are frames of any kind, one below the other.
//
// Items have ids of their own. What an item tells reaches the list's parent as CtlFrameListNote.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

#include <optional>

extern const FrClass CtlFrameListProc;
extern const FrClass CtlFrameListSelectProc;     // keeps one item selected

enum CtlFrameListStyle : uint32_t
{
    CTL_FRAME_LIST_HIDDEN_TOO = 0x800,     // hidden items keep their room
    CTL_FRAME_LIST_NARROW = 0x1000,        // as wide as its items need, not as there is room
    CTL_FRAME_LIST_STAYS = 0x2000,         // when the selected item goes, its neighbour is selected
    CTL_FRAME_LIST_FIRST = 0x4000          // the first item is selected
};

FrameId CtlFrameListAddItem(FrameId list, const FrNew& item);
FrameId CtlFrameListGetItem(FrameId list, uint32_t id);
Rect CtlFrameListGetItemRect(FrameId list, uint32_t id);

struct CtlFrameListSelection
{
    bool isSelected = false;     // whether any item is
    uint32_t id = 0;
};
CtlFrameListSelection CtlFrameListGetSelection(FrameId list);

// Places or measures the items.
using CtlFrameListArrangeProc = void (*)(std::span<const FrameId> items, FrRoom& room);
// Whether the first one must stand behind the second one. Equal items keep their order.
using CtlFrameListSortProc = bool (*)(FrameId a, FrameId b);

FR_MESSAGE(64, CtlFrameListClearMsg);
FR_MESSAGE_LIKE(65, CtlFrameListAddMsg, FrNew, FrameId item{};);
FR_MESSAGE(66, CtlFrameListRemoveMsg, uint32_t id;);

// First, last, next or previous; none when there is no such item. The second one passes hidden items.
struct CtlFrameListPlace
{
    FrRelative where;
    uint32_t from;
    FrameId item{};
    uint32_t id = 0;
};
FR_MESSAGE_LIKE(67, CtlFrameListFindMsg, CtlFrameListPlace);
FR_MESSAGE_LIKE(68, CtlFrameListFindShownMsg, CtlFrameListPlace);

FR_MESSAGE(69, CtlFrameListGetItemMsg, uint32_t id; FrameId item;);
FR_MESSAGE(70, CtlFrameListGetRectMsg, uint32_t id; Rect rect;);
FR_MESSAGE(71, CtlFrameListIsEmptyMsg, bool isEmpty;);
FR_MESSAGE(72, CtlFrameListIsShownMsg, uint32_t id; bool isShown;);
FR_MESSAGE(73, CtlFrameListMoveMsg, uint32_t id; FrPlace place; std::optional<uint32_t> other;);
FR_MESSAGE(74, CtlFrameListSortMsg);
FR_MESSAGE(75, CtlFrameListSortItemMsg, uint32_t id;);
FR_MESSAGE(76, CtlFrameListLayoutMsg, CtlFrameListArrangeProc proc;);
FR_MESSAGE(77, CtlFrameListMeasureMsg, CtlFrameListArrangeProc proc;);
FR_MESSAGE(78, CtlFrameListOrderMsg, CtlFrameListSortProc proc;);     // keeps the items sorted
FR_MESSAGE(79, CtlFrameListShowMsg, uint32_t id; bool isShown;);
FR_MESSAGE(80, CtlFrameListDeselectMsg);
FR_MESSAGE_LIKE(81, CtlFrameListGetSelectionMsg, CtlFrameListSelection);
FR_MESSAGE(82, CtlFrameListSelectMsg, uint32_t id;);

// What an item told: in.item.child, and in.item.As<CtlItemClicked>().
FR_MESSAGE(6, CtlFrameListNote, FrNotifyMsg item;);
FR_MESSAGE(7, CtlFrameListDeselected, uint32_t id;);
FR_MESSAGE(8, CtlFrameListSelected, uint32_t id;);
