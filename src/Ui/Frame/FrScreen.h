// Units of the interface: how large the screen is in them, and how they lead to pixels and other frames.
#pragma once

#include "Graphics/Image/ImgFmt.h"
#include "Ui/Frame/FrMsg.h"

FrArea FrGetScreenSize();
float FrGetPixelSize();     // of one pixel, in units

// From the window's size in pixels. It depends on font table and text size, too.
void FrSetScreenSize(ImgSize window);

// To the next pixel border above, and to the nearest one.
float FrSnapToPixel(float value);
Vec2 FrSnapPointToPixel(Vec2 point);

// From the client area of one frame to that of another.
Vec2 FrMapPoint(FrameId from, Vec2 point, FrameId to = FR_ROOT);

// -1 to 1 across the client area, as the mouse positions of viewports are.
Vec2 FrPointFromNormalized(FrameId frame, Vec2 point);

// A view into depth through the frame's visible area. The angle spans the diagonal; nothing beyond the distance is seen.
void FrSetViewProjection(FrameId frame, float radians, float distance);
