// What the sources of the props share.
#pragma once

#include "Base/rtl/Partition.h"
#include "Engine/Map/MapFade.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Map/MapVis.h"
#include "Engine/Props/Props.h"

// What props of one model have in common. Known from when the first of them was seen.
struct PropModelInfo
{
    const char16_t* name = nullptr;
    ModelCylinder cylinder;
    uint32_t work = 0;     // of the last one
    bool isKnown = false;
    bool staysOpaque = false;
};

struct Prop
{
    PartitionEntry place;     // its markers tell in which collection each view had the prop last
    Vec3 position;
    Vec3 up, forward;     // rows of the rotation
    float scale = 1;
    uint32_t flags = 0;     // MapPropFlags
    uint32_t id = 0xFFFFFFFF;
    PropModelInfo* info = nullptr;
    const char16_t* texture = nullptr;     // for a slot of the model

    Owned<HModel> model;     // from when it is first seen
    uint32_t work = 0;       // ModelGetWork
    ModelSequenceId sequence{};
    uint32_t sequenceFlags = 0;
    std::optional<ColorAdjust> tint;
    std::optional<uint32_t> paint;     // of PropSet::paints

    uint32_t frame = 0;                        // of the map, in which it moved last
    uint32_t pass = 0;                         // of PropSet, in which the eye saw it last
    size_t firstDrawn = 0, drawnCount = 0;     // in PropSet::drawn, for that pass
    uint32_t triangles = 0;                    // as it was drawn last, with the work of its model

    MapFade fade;
};

struct PropPaint
{
    uint32_t context;
    PropTextureProc paint;
};

// What path maps are built from.
struct PropObstacles
{
    std::vector<PropObstacle> outlines;
    std::vector<uint16_t> parts;     // the prop of each
    std::vector<Vec2> segments;
};

struct PropSet
{
    Rect map;
    std::vector<PropModelInfo> infos;     // by the names of the file
    std::vector<Prop> props;
    Partition<Prop, &Prop::place> partition;     // ends before what it links
    std::vector<Prop*> alwaysNear;               // not in the partition
    std::vector<PropStoredId> ids;               // sorted
    PropObstacles obstacles;
    std::vector<PropPaint> paints;

    MapSightLine view;

    int32_t collection = 0;
    std::array<std::vector<Prop*>, MAP_VIEWS> seen;
    size_t work = 0;     // of all models that there are now
    uint32_t pass = 1;
    std::vector<HGrModel> drawn;     // for the eye

    bool fades = true;
    uint32_t displayMode = 6;        // normal
    HGrTexture screen = nullptr;     // lent: what mirrors it shows now

    // Near the ground that it covers. A radius of 0 isn't known yet.
    void Place(Prop& prop, float radius);
    std::span<const HGrModel> DrawnOf(const Prop& prop) const;
};

// A prop while its map is expanded.
struct PropExpanded
{
    PropFull stored;
    const char16_t* model;
    std::vector<Vec2> footprint;
};

// Finds what of the props can't be walked through, and sets their radii. False when their models tell more of it than those
// of any map.
bool PropObstaclesDerive(std::span<PropExpanded> props, MsProgress& progress, PropObstacles& out);
