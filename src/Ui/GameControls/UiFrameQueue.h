// Popups that are shown one at a time in the whole interface: those of the queue with the highest priority first.
//
// What they are told and tell stands in CtlProtocol.h.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/GameControls/UiPlacementContainer.h"

// The parameter is its priority.
extern const FrClass UiFrameQueueProc;
constexpr uint32_t UI_FRAME_QUEUE_ENDS_EMPTY = 0x400;     // a style: with its last popup

FrameId UiFrameQueueAdd(FrameId queue, const FrNew& popup);

FR_MESSAGE(67, UiFrameQueueClearMsg);
FR_MESSAGE(68, UiFrameQueueCloseMsg, uint32_t id;);
FR_MESSAGE_LIKE(69, UiFrameQueueAddMsg, FrNew, FrameId frame{};);
FR_MESSAGE(71, UiFrameQueueGetMsg, uint32_t id; FrameId frame;);     // none when there is no such popup
