// Where frames want to be, and where they are.
//
// Everything is in units of the interface (FrScreen.h), from the lower left corner of the parent's client area, and up is
// up. A call only notes what is wanted; before the next picture the layout pass finds the rectangles and tells the
// frames.
#pragma once

#include "Platform/Pref/PrApi.h"
#include "Ui/Frame/FrMsg.h"

// Keeps its distance to the parent's left and lower edges.
void FrSetPlacement(FrameId frame, const Rect& rect);

// Keeps its distance to the edges that FrAnchorFlags name; without one in a direction, to the parent's middle.
void FrSetPlacementEx(FrameId frame, const Rect& rect, uint32_t anchors);

void FrSetPosition(FrameId frame, Vec2 position);
void FrSetSize(FrameId frame, FrArea size);
void FrSetWidth(FrameId frame, float width);
void FrSetHeight(FrameId frame, float height);

// The wish itself, as preferences store it.
void FrSetPlacementRecord(FrameId frame, const FrPlacementRecord& record);
FrPlacementRecord FrGetPlacementRecord(FrameId frame);

// The upper left corner, from that of the parent's client area down.
void FrSetPositionFromTop(FrameId frame, Vec2 position);
Vec2 FrGetPositionFromTop(FrameId frame);

// Moves all children: how content is scrolled.
void FrSetChildOffset(FrameId frame, Vec2 offset);

// 0: no limit, or that of the form.
void FrSetMinSize(FrameId frame, FrArea size);
FrArea FrGetMinSize(FrameId frame);
void FrSetMaxSize(FrameId frame, FrArea size);     // for windows that the user resizes
FrArea FrGetMaxSize(FrameId frame);

// What the layout pass found.
struct FrMetrics
{
    Vec2 position;
    FrArea size;
    FrArea parent;     // the parent's client area, or the screen
    uint32_t anchors;
};
FrMetrics FrGetMetrics(FrameId frame);
FrArea FrGetSize(FrameId frame);
Rect FrGetVisibleRect(FrameId frame);     // on the screen: where its children can be seen

// What the frame needs; in a direction where the limit is 0 it may take any room.
FrArea FrMeasure(FrameId frame, FrArea limit = {});
Rect FrGetMargins(FrameId frame);     // between the frame and its client area: left, bottom, right, top

// What the frame needs may have changed: tells the parents that care, and finds the size anew.
void FrUpdateRect(FrameId frame);

// The frame lays its children out anew.
void FrInvalidateRect(FrameId frame);
