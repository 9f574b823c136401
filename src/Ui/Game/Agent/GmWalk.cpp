// Not built yet.
#include "Ui/Game/Agent/GmWalk.h"

void GmWalkStart(PlayerId)
{
}
void GmWalkShutdown()
{
}
void GmWalkReset()
{
}
void GmWalkSetDoubleTap(bool)
{
}
void GmWalkUpdate(float)
{
}
void GmWalkSuspend()
{
}
void GmWalkResume()
{
}
void GmWalkStopAutorun()
{
}
void GmWalkBindKeys(FrameId)
{
}
bool GmWalkOnKeyDown(uint32_t)
{
    return false;
}
bool GmWalkOnKeyUp(uint32_t)
{
    return false;
}
void GmWalkClickToMove(Vec2)
{
}
void GmWalkMouseWalkBegin()
{
}
void GmWalkOnMouseMove(Vec2)
{
}
void GmWalkSetMouseButtons(uint32_t, bool)
{
}
void GmWalkOnPrimaryRelease()
{
}
void GmWalkMoveTo(const PathPos&)
{
}
void GmWalkMoveToScreenPoint(Vec2)
{
}
void GmWalkMoveToLocation(uint32_t)
{
}
