// A picture.
//
// It takes no mouse input until its owner gives it a mouse mask; then it tells CtlPressed, CtlHovered and CtlDragEnded.
#pragma once

#include "Graphics/Core/GrMath.h"
#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a CtlImage.
extern const FrClass CtlImgProc;

// How it fits its frame. With none of these it is stretched.
enum CtlImgStyle : uint32_t
{
    CTL_IMG_COVER = 0x800,             // no room stays free; the middle is seen
    CTL_IMG_COVER_CORNER = 0x1000,     // the upper left corner is
    CTL_IMG_CONTAIN = 0x2000           // all of it is seen
};

struct CtlImage
{
    HGrMaterial material = nullptr;     // the control keeps it alive
    FrArea size{};                      // which it would like to have
    Rect texture = FR_WHOLE_TEXTURE;
};
void CtlImgSetImage(FrameId frame, const CtlImage& image);

// From 0 to 1 across the picture and down, and in the frame. The frame may show a part of it only.
FR_MESSAGE(64, CtlImgToFrameMsg, Vec2 place; Vec2 point;);
FR_MESSAGE(65, CtlImgFromFrameMsg, Vec2 point; Vec2 place;);

FR_MESSAGE_LIKE(66, CtlImgMsg, CtlImage);

// Models that lie on the picture.
struct CtlImgOverlay
{
    HGrModel model;
    GrMatrix transform;     // into the frame
};
FR_MESSAGE(67, CtlImgOverlaysMsg, std::span<const CtlImgOverlay> overlays;);
