// What grows on a map: zones say what, and the same plants stand in the same places for everybody.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Model/ModelApi.h"

#include <memory>
#include <span>
#include <vector>

struct Terrain;

struct ZoneSet
{
    explicit ZoneSet(const Rect& world);
    ~ZoneSet();
    ZoneSet(const ZoneSet&) = delete;
    ZoneSet& operator=(const ZoneSet&) = delete;

    Rect rect;

    // Set when it is there: zones come first. Nothing is planted before.
    Terrain* terrain = nullptr;

    std::unique_ptr<struct ZoneContent> content;
};

void ZnDestroy(ZoneSet* zones);
using OwnedZones = MsOwned<ZoneSet, ZnDestroy>;
OwnedZones ZnCreate(const Rect& rect);
OwnedZones ZnImport(const Rect& rect, std::span<const uint8_t> bytes, const MsNames& names);     // null: damaged
bool ZnBloat(const Rect& rect, std::span<const uint8_t> bytes, ByteWriter& out);

void ZnUpdate(ZoneSet& zones, const Vec3& eye, const Vec3& target);
void ZnRender(ZoneSet& zones, uint32_t view, float seconds, float wind, uint32_t frame, std::vector<HGrModel>& models);

// Whether plants between the eye and its target fade.
void ZnEnableUpdates(ZoneSet& zones, bool enable);

// One of all that grow on a map, for those who build paths and lines of sight.
struct ZnPlacementRecord
{
    const char16_t* model = nullptr;     // of MsNameIntern
    Vec3 position;
    Vec3 forward, up;     // rows of the rotation
    float radius = 0;     // of its collision, as large as it stands there
    float scale = 1;
};

// Adds all plants of a level, from 1 on, and those above it; the filter leaves out those that nobody bumps into. Of more
// than half a million, some are left out, too.
void ZnEnumPlacements(ZoneSet& zones, uint32_t level, bool onlySolid, std::vector<ZnPlacementRecord>& plants);
