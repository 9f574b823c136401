// Not built yet.
#include "AgentView/AvSound.h"

void AvSoundStart()
{
}

void AvSoundStop()
{
}

void AvSoundPlay(FileId, const Vec3&, bool)
{
}

void AvSoundPlayModelSlot(HModel, AvSoundSlot, const Vec3&, bool)
{
}

void AvSoundPlayMaterial(HModel, uint32_t, uint32_t, uint32_t, const Vec3&, bool)
{
}

void AvSoundPlayStep(uint32_t, uint32_t, const Vec3&, bool)
{
}

void AvSoundPlayHit(HModel, const AvHitSound&)
{
}

void AvSoundPlayMiss(uint32_t, uint32_t, uint32_t, const Vec3&, bool)
{
}

void AvSoundPlayFlight(const Vec3&, const Vec3&, float, bool)
{
}

void AvSoundPlayCancel(const Vec3&, bool)
{
}

uint32_t AvSoundClassOfType(uint32_t)
{
    return {};
}
