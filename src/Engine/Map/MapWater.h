// The water of a map: one plane that moves a little, and mirrors the scene where the device can do it.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrHandle.h"

#include <array>
#include <span>

struct MapWater;
void MapWaterDestroy(MapWater* water);
using OwnedWater = MsOwned<MapWater, MapWaterDestroy>;

OwnedWater MapWaterCreate();
OwnedWater MapWaterImport(std::span<const uint8_t> bytes, const MsNames& frames);     // whatever the bytes are

// What the environment says of the water. W0 to W8 are: amplitude of the waves, scale of the pattern, of the bumps, speed
// of the pattern, scale of the base texture, its speed, fresnel, specular, size of the glint.
struct MapWaterLook
{
    float level = 0;     // upward
    float radius = 0;
    std::array<float, 9> values{};
    Vec2 wind = {1, 0};
    std::array<uint32_t, 2> colors{};     // ARGB
};

// True when the scene is to be drawn mirrored, too.
bool MapWaterUpdate(MapWater& water, const Vec3& focus, float seconds, const Vec3& sunDirection, uint32_t sunColor,
                    const MapWaterLook& look);

// Null: its own.
void MapWaterSetBaseTextureName(MapWater& water, const char16_t* name);
void MapWaterSetBumpTextureName(MapWater& water, const char16_t* name);

float MapWaterGetLevel(const MapWater& water);     // the z of the surface

// For a camera that stands over the middle of the world; the eye is where it really is.
void MapWaterAddToRenderList(MapWater& water, const Vec3& eye, std::vector<HGrModel>& models);
void MapWaterRenderReflection(MapWater& water, std::span<const HGrModel> models);     // not inside a batch
