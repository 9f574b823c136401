// The handles through which everybody holds graphics objects.
//
// Dynasets, cloth, clouds, lightning and streaks are geosets too, and cube textures are textures: their handles turn
// into the general ones by themselves, and any other mix-up is an error when compiling. A null HGrDevice means the
// default device. Closing the last handle ends the object, unless another graphics object still uses it.
#pragma once

#include "Base/rtl/Handle.h"

// What stands behind a geoset's handle: a static geoset or a dynamic one.
class GrGeometry;

template <>
struct HandleTo<GrGeometry>
{
};
template <>
struct HandleTo<class CIGrDynaset> : HandleTo<GrGeometry>
{
};
template <>
struct HandleTo<class CIGrCloth> : HandleTo<GrGeometry>
{
};
template <>
struct HandleTo<class CIGrCloud> : HandleTo<GrGeometry>
{
};
template <>
struct HandleTo<class CIGrLightning> : HandleTo<GrGeometry>
{
};
template <>
struct HandleTo<class CIGrStreakSet> : HandleTo<GrGeometry>
{
};

template <>
struct HandleTo<class CIGrTexture>
{
};
// The object is a CIGrTexture as well.
template <>
struct HandleTo<struct GrTextureCube> : HandleTo<CIGrTexture>
{
};

using HGrGeoset = HandleTo<GrGeometry>*;
using HGrDynaset = HandleTo<CIGrDynaset>*;
using HGrCloth = HandleTo<CIGrCloth>*;
using HGrCloud = HandleTo<CIGrCloud>*;
using HGrLightning = HandleTo<CIGrLightning>*;
using HGrStreak = HandleTo<CIGrStreakSet>*;

using HGrTexture = HandleTo<CIGrTexture>*;
using HGrTextureCube = HandleTo<GrTextureCube>*;

using HGrDevice = HandleTo<class GrDevice>*;
using HGrPerfGraph = HandleTo<class GrPerfGraph>*;
using HGrModel = HandleTo<class GrModel>*;
using HGrLight = HandleTo<class GrLight>*;
using HGrLightZone = HandleTo<class GrLightZone>*;
using HGrMaterial = HandleTo<class CIGrMaterial>*;
using HGrMaterialProgram = HandleTo<class CIGrMaterialProgram>*;
using HGrFont = HandleTo<class CIGrFont>*;
using HGrTextureSheet = HandleTo<class CIGrTextureSheet>*;

// The keys under which the handles are made.
constexpr uint32_t GR_KEY_DEVICE = HandleKey("grdv");
constexpr uint32_t GR_KEY_GEOSET = HandleKey("grgm");
constexpr uint32_t GR_KEY_MODEL = HandleKey("grmd");
constexpr uint32_t GR_KEY_PERF_GRAPH = HandleKey("grpg");
constexpr uint32_t GR_KEY_MATERIAL = HandleKey("grmt");
constexpr uint32_t GR_KEY_MATERIAL_PROGRAM = HandleKey("grmp");
constexpr uint32_t GR_KEY_TEXTURE = HandleKey("grtx");
constexpr uint32_t GR_KEY_LIGHT = HandleKey("grlt");
constexpr uint32_t GR_KEY_LIGHT_ZONE = HandleKey("grlz");
constexpr uint32_t GR_KEY_FONT = HandleKey("grfo");
constexpr uint32_t GR_KEY_TEXTURE_SHEET = HandleKey("grts");
