// The path maps of a map in memory: a plane for the ground and one for each floor of a prop.
//
// Trapezoids are known by one number over all planes, and so are portals. All numbers were checked when the path maps
// were read, so nobody who follows them checks again.
#pragma once

#include "Engine/Path/PathApi.h"
#include "Engine/Path/PathFormat.h"
#include "Engine/Path/PathObstacle.h"
#include "Engine/Services/MsGrid.h"

// A door to another plane, or to the other side of a wall.
struct PathPortal
{
    uint32_t otherPlane = 0;
    uint32_t pair = PATH_NONE;                // the same door from its other side; without one it is a wall
    std::span<const uint32_t> trapezoids;     // that lie along it on this side, from its top to its bottom
    uint8_t sides = 0;                        // PathPortalSides
};

struct PathMap
{
    std::optional<PathPart> part;     // nothing for the ground
    uint32_t root = PATH_NONE;        // as nodes name others

    // Its parts of what the set holds.
    std::span<const PathTrapezoid> trapezoids;
    std::span<const MsStored<Vec2>> vertices;
    std::span<const PathStoredLine> lines;
    std::span<const PathStoredSplit> splits;
    std::span<const MsStored<uint32_t>> leaves;     // trapezoids, counted from the plane's first
    uint32_t firstTrapezoid = 0;                    // their numbers
    uint32_t firstPortal = 0;
};

struct PathMapSet
{
    PathGuid guid{};
    std::vector<PathMap> maps;     // by plane
    std::vector<PathTrapezoid, MsPlainAllocator<PathTrapezoid>> trapezoids;
    std::vector<uint8_t> nodes;           // as they are stored, with their vertices
    std::vector<uint32_t> references;     // of portals to trapezoids
    std::vector<PathPortal> portals;
    PathObstacleGrid obstacles;
    bool isOutOfSync = false;     // with what the servers have
};

// Reads the full form; false when it is damaged.
bool PathImportRun(std::span<const uint8_t> bytes, MsProgress& progress, PathMapSet& set);
