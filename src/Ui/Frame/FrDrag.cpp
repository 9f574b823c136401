// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrDragBeginRecord(FrameId, OsMouseButton, FrDragMode, const FrType&, const void*, size_t)
{
}

FrameId FrDragImageCreate(const FrClass*, const FrParam&, FrArea, Vec2, uint32_t)
{
    return {};
}

void FrDragImageDestroy()
{
}

FrameId FrDragGetImage()
{
    return {};
}
