// The camera of the game: one, which follows somebody, circles, flies freely or watches a match.
//
// Which of its nine ways rules follows from what was requested. GmCamUpdate finds the view of each frame; everybody else
// only reads it.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Base/rtl/RtlMath.h"
#include "Ui/Frame/FrClass.h"

struct GmCamView
{
    Vec3 eye, target;
    float angle = 0;     // across the diagonal, in radians
};

enum class GmCamRequest : uint32_t
{
    CINEMATIC,
    ORBIT,           // of the dead
    FREE_FLIGHT,     // W, A, S and D
    WALKING,         // by keys
    TURNING,         // a mouse button that turns the camera is held
    AUTO_WALK,       // towards the mouse
    OBSERVER,
    DIRECTOR,     // of an observer: looks where most happens
    IN_TOWN,
    PAIR,     // sees the own character and its partner
    COUNT
};
void GmCamSetRequest(GmCamRequest request, bool on);
bool GmCamGetRequest(GmCamRequest request);

// --- Its view ---

void GmCamReset();
void GmCamFollowAgent(AgentId agent);
void GmCamFollowMarker(uint32_t marker);
void GmCamForgetAgent(AgentId agent);

const GmCamView& GmCamUpdate(float seconds);
const GmCamView& GmCamGetView();
Vec3 GmCamGetViewDirection(bool looksBack = false);     // of the view as it is, or always ahead
void GmCamAim();     // puts the view into the transform stacks: before anything is projected or picked

// How a map is seen before anybody stands on it.
const GmCamView& GmCamLoadView(const Vec2& place, float heading);

// --- What the player does ---

enum GmCamButtons : uint32_t
{
    GM_CAM_ZOOMS = 0x2,
    GM_CAM_TURNS = 0x4
};
void GmCamDrag(uint32_t buttons, Vec2 move);     // as parts of the window
void GmCamWheel(int32_t steps);                  // above 0 towards the character

void GmCamSetFreeLook(bool on);     // the character doesn't turn with the camera
bool GmCamIsFreeLook();
void GmCamSetInvertY(bool on);
void GmCamSetLookBehind(bool on);

// Since when the camera waits before it follows by itself.
void GmCamNoteSteer();
void GmCamNoteActionMove();
void GmCamNoteMoveOrder();

// --- What happens around it ---

void GmCamShake(float amplitude, float seconds);
void GmCamShakeSmooth(float amplitude, float period, float seconds);
void GmCamShakeFrom(AgentId agent, float amplitude, float seconds);     // weaker from afar
void GmCamShakeFrom(const PathPos& place, float amplitude, float seconds);
void GmCamEffectsChanged();     // on the own character: some lead the camera

// --- Free flight ---

void GmCamBindFreeKeys(FrameId frame);
bool GmCamFreeKeyDown(uint32_t key);     // whether the key was the camera's
bool GmCamFreeKeyUp(uint32_t key);
