// What a frame is at the moment: shown, enabled, focused, hovered.
#pragma once

#include "Ui/Frame/FrClass.h"

// The messages that follow a change carry the value as it is given here.
void FrShow(FrameId frame, uint32_t isShown);
void FrEnable(FrameId frame, uint32_t isEnabled);

bool FrIsShown(FrameId frame);       // by itself
bool FrIsVisible(FrameId frame);     // with all its ancestors
bool FrIsEnabled(FrameId frame);
bool FrIsEnabledInWindow(FrameId frame);     // with its ancestors up to its window
bool FrHasKeyFocus(FrameId frame);
bool FrIsHovered(FrameId frame);

// Whether a viewport gets FrDrawMsg.
void FrEnableCacheMessage(FrameId frame, bool isEnabled);

// --- Pictures without the interface ---

// Counted: what is hidden twice is shown after the second call.
void FrShowInterface(bool isShown);
bool FrIsInterfaceShown();

// A frame that doesn't belong to the interface stays while that is hidden. At first, all do.
void FrSetInterfaceFrame(FrameId frame, bool isInterface);
