// Flags that send heroes to a place: one for all, and one for each of the first three.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"

constexpr uint32_t MP_FLAGS = 4;
constexpr uint32_t MP_FLAG_ALL = 0;

// What the mouse carries.
struct MpDragFlag
{
    uint32_t flag;
};

bool MpFlagIsOffered(uint32_t flag);                       // whether there is somebody to be sent
PathPos MpFlagGetPlace(uint32_t flag);                     // infinite while it isn't placed
void MpFlagPlace(uint32_t flag, const PathPos& place);     // asks the server
void MpFlagTakeBack(uint32_t flag);

// As they stand in the world.
void MpFlagShowInWorld();
