// The loading screen: a picture of where the player goes, until the world there can be seen.
#pragma once

#include "Text/Const/ConstMission.h"
#include "Ui/Frame/FrMsg.h"

struct LdParam
{
    MapId map = MISSION_NONE;
    bool isSameMap = false;         // it stays loaded
    bool isNewTransfer = false;     // what has arrived so far doesn't count
};
extern const FrClass LdFrameProc;

FR_MESSAGE(64, LdCloseMsg);     // the world may be seen: fades away once it stands
FR_MESSAGE(6, LdFades);         // now

// Nothing has come for a while, neither content nor a world; or something comes again.
FR_MESSAGE(7, LdStuck, bool isStuck;);

// The player doesn't want to wait any longer, though all goes on: it may take as long as servers like.
FR_MESSAGE(8, LdLeaveWanted);
