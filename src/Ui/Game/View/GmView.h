// What the player looks at while playing: the world, and over it the windows of the game.
//
// There is one view at a time, made anew for each map. Without one, calls do nothing and answer none.
#pragma once

#include "Ui/Game/Shared/Window/GmChild.h"

struct GmViewParam
{
    bool opensWithScene = false;     // the map begins with a cinematic
    bool isHidden = false;           // behind the loading screen, until it is enabled
};
extern const FrClass GmViewProc;

// --- The player's windows ---

// With a parameter, one that is open is made anew; else it only comes to the front.
FrameId GmWindowOpen(GmWindow window);
FrameId GmWindowOpen(GmWindow window, const FrParam& parameter);
void GmWindowToggle(GmWindow window);
void GmWindowClose(GmWindow window);
void GmWindowClosePersons();               // what people of the game have opened
void GmWindowCloseAll();                   // all windows but a trade's; those that object stay
FrameId GmWindowFind(GmWindow window);     // none while it is closed
