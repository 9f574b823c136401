// The sounds of places on a map: those near the listener are mixed, by how near they are.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"

#include <span>

struct SoundSet;
void SoundDestroy(SoundSet* sounds);
using OwnedMapSounds = MsOwned<SoundSet, SoundDestroy>;

OwnedMapSounds SoundCreate();
OwnedMapSounds SoundImport(std::span<const uint8_t> bytes, const MsNames& names);     // null: damaged

void SoundUpdate(SoundSet& sounds, const Vec3& listener);

// The mixers of first and second sounds.
void SoundEnable(SoundSet& sounds, bool second, bool first);
