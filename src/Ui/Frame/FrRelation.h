// Who belongs to whom: parents, children, their orders, and which window is in front.
//
// Siblings stand in two orders. One is that of their creation, unless somebody moves them; the other one, in which they
// are drawn, goes by priority first.
#pragma once

#include "Base/rtl/Array.h"
#include "Ui/Frame/FrClass.h"

// Where several children share an id, the oldest is found.
FrameId FrGetChild(FrameId frame, uint32_t id);
uint32_t FrGetChildId(FrameId frame);
FrameId FrGetParent(FrameId frame);                       // none for the root
bool FrIsAncestor(FrameId frame, FrameId descendant);     // also of itself

enum class FrRelative : uint32_t
{
    FIRST_DRAWN = 0,
    FIRST = 1,
    NEXT_DRAWN = 2,     // the four next and previous ones need a child to start from
    LAST = 3,
    PREVIOUS_DRAWN = 4,
    NEXT = 5,
    PREVIOUS = 6,
    LAST_DRAWN = 7
};
FrameId FrGetRelative(FrameId frame, FrRelative relative, FrameId child = {});

// Those that there are now, from the first one on. They may end or move while somebody goes through them.
Array<FrameId> FrGetChildren(FrameId frame);

// Right behind a sibling, or at the front without one; right before it, or at the end.
enum class FrPlace : uint32_t
{
    AFTER,
    BEFORE
};
void FrMoveInSiblings(FrameId frame, FrPlace place, FrameId sibling = {});

// Higher ones are drawn over lower ones. Equal ones are drawn together, in any order: children that overlap need others.
void FrSetDrawOrder(FrameId frame, int32_t priority);

// Brings the window that the frame belongs to to the front.
void FrActivate(FrameId frame);
