// Cinematics: scenes that the server starts. They move the camera, play sounds and let characters act. Game thread only.
#pragma once

#include "Base/rtl/RtlMath.h"

bool CiCliIsRunning();
void CiCliRequestSkip();
void CiCliReset();
void CiCliHold(bool isHeld);     // at the present moment, while something hides the world

struct CiCliCamera
{
    Vec3 eye, target;
    float angle = 0;           // of view, or 0 while there is nothing to see yet
    bool isMoving = false;     // the target
    bool hasEnded = false;     // just now
};
CiCliCamera CiCliGetCamera(float seconds);     // moves the scene on; once a frame while one runs
