// What blocks the view from one point to another: hulls of props and plants. Some block only while their prop is in one
// of its states.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsOwned.h"

struct PropSet;
struct ZoneSet;

struct SightSet;
void StDestroy(SightSet* sight);
using OwnedSight = MsOwned<SightSet, StDestroy>;

OwnedSight StCreate();     // nothing blocks

// Reads the full form; null when it is damaged.
OwnedSight StImport(std::span<const uint8_t> bytes);

// Builds the full form from what stands and grows on the map.
bool StBloat(const Rect& map, std::span<const uint8_t> bytes, const PropSet& props, ZoneSet& zones, ByteWriter& out);

enum StQueryFlags : uint32_t
{
    ST_BLOCKS_A = 0x4,     // kinds of hulls; 0 stands for the second
    ST_BLOCKS_B = 0x8
};

// The fraction of the way at which the view is blocked, or 1.
float StQuerySegment(SightSet& sight, const Vec3& from, const Vec3& to, uint32_t flags, float radius);

// 1 or 2, for whatever has that id.
void StSetBlockerState(SightSet& sight, uint32_t id, uint32_t state);
