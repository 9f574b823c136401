// The frame system's start, its end, and one picture after the other.
#pragma once

#include "Graphics/Core/GrHandle.h"
#include "Platform/Evt/EvtApi.h"
#include "Ui/Frame/FrClass.h"

// Makes the root, and handles the events of the present context from then on. Without a context, as in tests, nothing
// comes but what FrHandleEvent is given.
void FrInit(HGrDevice device);
void FrShutdown();

void FrHandleEvent(const EvtInfo& info, const void* payload);

// While something hides a frame from the player, neither it nor any window in it gets the mouse or keys. Disabling it
// leaves its windows usable.
void FrSetCovered(FrameId frame, bool isCovered);

// At most so many pictures a second; 0 for one with each step. Steps go on between them, so that events don't wait.
void FrLimitPictures(uint32_t perSecond);

// Lays out, builds and draws whatever has changed, and shows the picture. The event FRAME does it, too.
void FrRender(float seconds);
