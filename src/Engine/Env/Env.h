// The air of a map: sky, clouds, sun, fog, wind, and how the water looks. A default environment holds everywhere; others
// are blended in around their places.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrHandle.h"

#include <array>
#include <span>

struct MapWater;
struct Terrain;

struct EnvSet;
void EnvDestroy(EnvSet* environment);
using OwnedEnv = MsOwned<EnvSet, EnvDestroy>;

OwnedEnv EnvCreate(const Rect& map);

// Null: damaged. Clouds end where the terrain reaches into them.
OwnedEnv EnvImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names, const Terrain* terrain,
                   MapWater* water);

// One environment is shown at a time. These give it to the graphics core and to models, and take it away; updates need
// the first one before them.
void EnvApply(EnvSet& environment);
void EnvApplyNone();

// --- Each frame ---

void EnvUpdate(EnvSet& environment, MapWater& water, float seconds, const Vec3& focus, const Vec3& direction);
void EnvRender(EnvSet& environment, const Vec3& eye, std::vector<HGrModel>& models);

// --- What changes it ---

// The environment with that tag becomes like another one; without the first tag, the default environment does.
void EnvFade(EnvSet& environment, uint32_t fromTag, uint32_t toTag, float seconds);

struct EnvFireworksLook
{
    std::array<const char16_t*, 4> textures{};
    const char16_t* skyTexture = nullptr;
    const char16_t* sound = nullptr;     // may be null
    bool hasGreenColors = false;
};
void EnvFireworksStart(EnvSet& environment, const EnvFireworksLook& look,
                       bool hasHalfLight);     // as MAP_NEW_LOOK says
void EnvFireworksStop(EnvSet& environment);

// --- What it is now ---

struct EnvLightValues
{
    uint32_t ambient = 0, sun = 0;     // ARGB
    float ambientIntensity = 0, sunIntensity = 0;
    float sunAngle = 0;     // above the horizon, in radians
};
EnvLightValues EnvGetLightValues(const EnvSet& environment);
Vec3 EnvGetSunDirection(const EnvSet& environment);     // of its light

enum EnvWaterFlags : uint32_t     // what the water mirrors
{
    ENV_WATER_AGENTS = 1,
    ENV_WATER_PROPS = 2,
    ENV_WATER_TERRAIN = 4
};
uint32_t EnvGetWaterFlags(const EnvSet& environment);
uint32_t EnvGetWaterKind(const EnvSet& environment);
float EnvGetWaterLevel(const EnvSet& environment);     // upward
bool EnvGetWaterState(const EnvSet& environment);      // whether the water wants a mirrored scene

uint32_t EnvGetFogColor(const EnvSet& environment);     // ARGB, opaque
float EnvGetFogEnd(const EnvSet& environment);
float EnvGetWindStrength(const EnvSet& environment);

// --- Light zones: what else lights a model, besides the sun ---

enum class EnvLightZone : uint32_t
{
    DEFAULT = 0,
    AGENTS = 1,     // a light that comes with the camera, too
    SKY = 2         // no lights of the map
};
HGrLightZone EnvGetLightZone(const EnvSet& environment, EnvLightZone zone);     // lent; null for the default one
