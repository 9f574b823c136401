// The states that the game's music can be in.
#pragma once

#include "Base/rtl/Types.h"

struct MusicState
{
    uint32_t kind;
    uint32_t id;
};

constexpr size_t MUSIC_STATES = 23;

MusicState MusicStateGet(size_t index);
