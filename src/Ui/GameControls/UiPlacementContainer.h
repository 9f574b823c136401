// A frame that places its children as it stands itself: near an edge of its parent, at that edge, and else in the middle.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass UiPlacementContainerProc;

FrameId UiPlacementCreateChild(FrameId container, const FrNew& child);
FrameId UiPlacementGetChild(FrameId container, uint32_t id);

FR_MESSAGE_LIKE(64, UiPlacementCreateMsg, FrNew, FrameId frame{};);
FR_MESSAGE(65, UiPlacementDestroyMsg, uint32_t id;);
FR_MESSAGE(66, UiPlacementGetMsg, uint32_t id; FrameId frame;);
