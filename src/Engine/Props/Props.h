// The things that stand on a map: houses, bridges, rocks. Each has a place in the map's list, and some have ids by which
// servers name them.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Color.h"
#include "Engine/Path/PathBuildInput.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Engine/Services/MsProgress.h"
#include "Model/ModelApi.h"

#include <optional>

struct PropSet;
void PropsDestroy(PropSet* props);
using OwnedProps = MsOwned<PropSet, PropsDestroy>;

OwnedProps PropsCreate(const Rect& map);

// Reads the full form; null when it is damaged. Only those who build path maps and sight need the obstacles.
OwnedProps PropsImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names, bool keepsObstacles);
bool PropsBloat(std::span<const uint8_t> bytes, const MsNames& names, MsProgress& progress, ByteWriter& out);

// --- Each frame ---

void PropsUpdate(PropSet& props, const Vec3& eye, const Vec3& target, float viewDistance);

// Those that mirror the screen go into the second list too.
void PropsRender(PropSet& props, uint32_t view, float seconds, uint32_t frame, std::vector<HGrModel>& models,
                 std::vector<HGrModel>* mirrors);
void PropsSetFadeEnabled(PropSet& props, bool enable);     // of what hides the player
void PropsCycleDisplayMode(PropSet& props);

// --- Single ones, by their place in the list ---

std::optional<uint32_t> PropsFindById(const PropSet& props, uint32_t id);
uint32_t PropsGetCount(const PropSet& props);
const char16_t* PropsGetModelName(const PropSet& props, uint32_t prop);     // null before it was seen, as the model
Owned<HModel> PropsGetModel(const PropSet& props, uint32_t prop);

void PropsPlaySequence(PropSet& props, uint32_t prop, uint32_t sequence, uint32_t flags);
void PropsSetColorAdjust(PropSet& props, uint32_t prop, const ColorAdjust& adjust);
void PropsRestoreTexture(PropSet& props, uint32_t prop, uint32_t slot);
using PropTextureProc = void (*)(HGrTexture texture, uint32_t context, bool isSecondSlot);
void PropsSetTextureCallback(PropSet& props, uint32_t prop, uint32_t context, PropTextureProc paint);

// --- What is met. Distances count in lengths of the direction, and are lowered by a hit. ---

bool PropsTestCylinder(const PropSet& props, uint32_t prop, const Vec3& from, const Vec3& direction, float& length);
bool PropsTestModelRay(const PropSet& props, uint32_t prop, const Vec3& from, const Vec3& direction, float& distance);

struct PropHit
{
    uint32_t prop = 0;
    uint32_t part = 0;     // counted from 1
};
std::optional<PropHit> PropsIntersectSegment(const PropSet& props, const Vec3& from, const Vec3& direction,
                                             float& distance);
std::optional<float> PropsQueryAltitude(const PropSet& props, uint32_t prop, uint32_t part, const Vec3& point,
                                        float radius);

// --- For what is built while a map is expanded ---

struct PropForSight
{
    const char16_t* model = nullptr;     // of MsNameIntern
    Vec3 position, forward, up;
    float scale = 1;
    uint32_t id = 0xFFFFFFFF;
    uint32_t flags = 0;     // MapPropFlags
};
void PropsExportForSight(const PropSet& props, std::vector<PropForSight>& out);
std::span<const uint16_t> PropsGetPartTable(const PropSet& props);
void PropsGetObstacles(const PropSet& props, std::vector<PathSourceVertex>& vertices, std::vector<Vec2>& segments);
