// Not built yet.
#include "Ui/Game/Camera/GmCam.h"

void GmCamSetRequest(GmCamRequest, bool)
{
}
bool GmCamGetRequest(GmCamRequest)
{
    return false;
}

void GmCamReset()
{
}
void GmCamFollowAgent(AgentId)
{
}
void GmCamFollowMarker(uint32_t)
{
}
void GmCamForgetAgent(AgentId)
{
}

static constexpr GmCamView AHEAD = {{0, 0, 0}, {1, 0, 0}, 1.3089969f};
const GmCamView& GmCamUpdate(float)
{
    return AHEAD;
}
const GmCamView& GmCamGetView()
{
    return AHEAD;
}
Vec3 GmCamGetViewDirection(bool)
{
    return {1, 0, 0};
}
GmCamView GmCamLoadView(const Vec2&, float)
{
    return AHEAD;
}

void GmCamDrag(uint32_t, Vec2)
{
}
void GmCamWheel(int32_t)
{
}
void GmCamSetFreeLook(bool)
{
}
bool GmCamIsFreeLook()
{
    return false;
}
void GmCamSetInvertY(bool)
{
}
void GmCamSetLookBehind(bool)
{
}
void GmCamNoteSteer()
{
}
void GmCamNoteActionMove()
{
}
void GmCamNoteMoveOrder()
{
}

void GmCamShake(float, float)
{
}
void GmCamShakeSmooth(float, float, float)
{
}
void GmCamShakeFrom(AgentId, float, float)
{
}
void GmCamEffectsChanged()
{
}

void GmCamBindFreeKeys(FrameId)
{
}
bool GmCamFreeKeyDown(uint32_t)
{
    return false;
}
bool GmCamFreeKeyUp(uint32_t)
{
    return false;
}
