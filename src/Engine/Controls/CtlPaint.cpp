// Not built yet.
#include "Engine/Controls/CtlPaint.h"

void CtlPaintColor(FrameId, FrPaintMsg&, uint32_t)
{
}

void CtlPaintText(FrameId, CtlDrawTextMsg&)
{
}
