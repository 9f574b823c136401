// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrCursorRegister(FrCursor, const char16_t*, ImgPoint)
{
}

void FrCursorSetStandard(FrameId, FrCursor)
{
}

void FrCursorSetImage(FrameId, const char16_t*, ImgPoint)
{
}

void FrCursorSetNamed(FrameId, const char16_t*)
{
}

void FrCursorSetTexture(FrameId, HGrTexture)
{
}

void FrCursorReset(FrameId)
{
}

void FrCursorShow(bool)
{
}

void FrCursorOnGone(FrFrame&)
{
}

void FrCursorInit()
{
}

void FrCursorRelease()
{
}

void FrCursorSelect(const FrFrame*)
{
}

void FrCursorSetDefault(FrCursor)
{
}

void FrCursorApplyHardware()
{
}

void FrCursorDrawSoftware()
{
}

void FrCursorOnScreenSize()
{
}

void FrCursorFollowMouse(Vec2)
{
}
