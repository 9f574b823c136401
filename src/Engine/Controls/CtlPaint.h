// Plain looks, for controls without a skin.
#pragma once

#include "Engine/Controls/CtlProtocol.h"

// Answers the request with a quad in one colour.
void CtlPaintColor(FrameId frame, FrPaintMsg& in, uint32_t argb);

// Answers it with the text: grey when it is disabled, and in the request's own colour otherwise.
void CtlPaintText(FrameId frame, CtlDrawTextMsg& in);
