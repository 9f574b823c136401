// What comes of something that is dropped on an item, or on the empty place for one.
//
// Whoever hovers and whoever drops ask the same function, so the cursor never promises anything else than what happens.
#pragma once

#include "Ui/Game/Shared/Window/GmDrag.h"

struct InvTarget
{
    FrameId slot{};     // tells its parent what the parent has to do
    ItemId item{};
    uint32_t flags = 0;         // InvSlotFlags
    uint32_t positions = 0;     // a bit for each place of equipment that the slot is
};

struct InvDrop
{
    GmDragAnswer answer = GM_DRAG_REFUSED;
    void (*act)(const FrDrag& what, const InvTarget& onto) = nullptr;     // null: nothing happens
};
InvDrop InvDropFind(const FrAnyMsg& what, const InvTarget& onto);

// The source's cursor while it is carried.
void InvDropShowCursor(FrameId source, const FrDrag& what, HGrTexture used = nullptr);

// Whether the modifier for a part of a stack is held, and there is more than one.
bool InvDropSplits(ItemId item, bool isAsked);
