// Not built yet.
#include "Engine/MapSound/MapSound.h"

struct SoundSet
{
};

void SoundDestroy(SoundSet* sounds)
{
    delete sounds;
}

OwnedMapSounds SoundCreate()
{
    return OwnedMapSounds(new SoundSet);
}

OwnedMapSounds SoundImport(std::span<const uint8_t>, const MsNames&)
{
    return SoundCreate();
}

void SoundUpdate(SoundSet&, const Vec3&)
{
}

void SoundEnable(SoundSet&, bool, bool)
{
}
