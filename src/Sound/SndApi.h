// Sounds: one-shot, looping and scripted ones, with a place in the world or without.
//
// A sound plays on its own; its handle steers it as long as it lasts. Whoever gets a handle closes it, which stops the
// sounds that would never end. Game thread only.
#pragma once

#include "Base/rtl/Handle.h"
#include "Base/rtl/RtlMath.h"

using HSound = HandleTo<class CSoundHandle>*;
constexpr uint32_t SOUND_KEY = HandleKey("asnd");

enum SndFlags : uint32_t
{
    SND_CATEGORY_EFFECT = 0x1,
    SND_LOOP = 0x10,           // until it is stopped
    SND_MOVABLE = 0x800,       // SndSetPosition may follow
    SND_OF_PLAYER = 0x2000     // from the player's own character
};

// A range of 0 is the default one. Null when the sound doesn't start.
HSound SndPlay3d(const char16_t* name, uint32_t flags, const Vec3& position, float range = 0);

bool SndSetPosition(HSound sound, const Vec3& position);     // false when it has ended
void SndScriptSignal(HSound sound, uint32_t signal, uint32_t value);
