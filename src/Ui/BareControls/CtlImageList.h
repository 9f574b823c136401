// One cell of an image list.
//
// It takes no mouse input until its owner gives it a mouse mask; then it tells CtlPressed, CtlHovered and CtlDragEnded.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a CtlImageCell.
extern const FrClass CtlImageListProc;

struct CtlImageCell
{
    HFrameImageList list = nullptr;     // the control keeps it alive
    int32_t cell = -1;                  // none
};
CtlImageCell CtlImageListGetImage(FrameId frame);     // the list stays the control's

FR_MESSAGE_LIKE(64, CtlImageListGetMsg, CtlImageCell);     // 65, too
FR_MESSAGE(66, CtlImageListCellMsg, int32_t cell;);
FR_MESSAGE_LIKE(67, CtlImageListMsg, CtlImageCell);
