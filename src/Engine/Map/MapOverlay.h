// Markings that lie on the ground of the loaded map: rings under agents, targets, areas.
//
// A marking ends with its handle. It shows nothing without a map.
#pragma once

#include "Base/rtl/PathPos.h"
#include "Graphics/Core/GrHandle.h"

#include <span>
#include <vector>

using HMapOverlay = HandleTo<class MapOverlay>*;

enum MapOverlayLayerFlags : uint32_t
{
    MAP_OVERLAY_PULSES = 0x1,      // fades and comes back
    MAP_OVERLAY_TINTED = 0x2,      // takes the colour of the overlay
    MAP_OVERLAY_GROWS = 0x4,       // grows and shrinks
    MAP_OVERLAY_DARKENS = 0x8,     // what lies below, as shadows do
    MAP_OVERLAY_TURNS = 0x10
};

struct MapOverlayLayer
{
    HGrTexture texture = nullptr;
    uint32_t flags = 0;     // MapOverlayLayerFlags
};

// How a layer moves. All that pulse do so alike, as they share one colour.
enum class MapOverlayParam : uint32_t
{
    PULSE_AMOUNT = 0,     // above 0, up to 1
    PULSE_PHASE = 1,
    PULSE_FREQUENCY = 2,
    GROW_AMOUNT = 3,
    GROW_PHASE = 4,
    GROW_FREQUENCY = 5,
    TURN_SPEED = 6     // radians a second
};
constexpr uint32_t MAP_OVERLAY_PARAMS = 7;
struct MapOverlayChange
{
    uint32_t layer;
    MapOverlayParam param;
    float value;
};

HMapOverlay MapOverlayCreate(float radius, std::span<const MapOverlayLayer> layers);
HMapOverlay MapOverlayCreateRect(const Rect& rect, std::span<const MapOverlayLayer> layers);     // around its place

// The direction is that of its upper edge: with (0, 1) a rectangle stands on the map as it is given.
void MapOverlayUpdate(HMapOverlay overlay, const PathPos& position, const Vec2& direction);
void MapOverlaySetColor(HMapOverlay overlay, uint32_t argb);
void MapOverlaySetAlpha(HMapOverlay overlay, uint8_t alpha);
void MapOverlaySetSize(HMapOverlay overlay, float radius);
void MapOverlaySetRect(HMapOverlay overlay, const Rect& rect);
void MapOverlaySetScale(HMapOverlay overlay, float scale);     // of the textures, up to 1
void MapOverlaySetTexture(HMapOverlay overlay, uint32_t layer, HGrTexture texture);
Owned<HGrTexture> MapOverlayGetTexture(HMapOverlay overlay, uint32_t layer);
void MapOverlaySetLayerParams(HMapOverlay overlay, std::span<const MapOverlayChange> changes);
void MapOverlayHide(HMapOverlay overlay);
void MapOverlayShow(HMapOverlay overlay);

// --- For the map ---

void MapOverlaysViewChanged();     // the ground that they lie on may be drawn otherwise
void MapOverlaysMapChanged();
void MapOverlaysDraw(float seconds, std::vector<HGrModel>& models);
