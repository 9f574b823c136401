// Makes path maps of a few walls, in the full form that the client reads.
#pragma once

#include "Engine/Path/PathBuild.h"
#include "Engine/Path/PathObstacle.h"

struct PathPlane
{
    std::vector<PathBuildSegment> walls;
    std::vector<PathPortalSource> portals;
    std::vector<PathBuildPoint> points;     // the ground is what one reaches from here

    void AddWall(const PathVertex& from, const PathVertex& to) { walls.push_back(PathBuildSegment::Between(from, to)); }

    // A wall with a way through, to the place that has the same id in the other plane.
    void AddDoor(const PathVertex& from, const PathVertex& to, uint16_t id, uint16_t otherPlane,
                 uint8_t sides = PATH_PORTAL_SIDE_A | PATH_PORTAL_SIDE_B)
    {
        AddWall(from, to);
        walls.back().portal = static_cast<uint16_t>(portals.size());
        portals.push_back({.otherPlane = otherPlane, .id = id, .sides = sides});
    }
    void AddRectangle(double left, double bottom, double right, double top)
    {
        const PathVertex corners[] = {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
        for (size_t i = 0; i < 4; ++i)
            AddWall(corners[i], corners[(i + 1) % 4]);
    }
    void AddPoint(double x, double y) { points.push_back({{x, y}}); }
};

// What maps are shipped with: from where their ground can be reached.
inline std::vector<uint8_t> WriteCompactPaths(std::span<const Vec2> seeds, uint32_t checksum = 0)
{
    std::vector<uint8_t> bytes;
    bytes.reserve(64);
    ByteWriter out(bytes);
    out.Write(PathCompactHeader());
    out.U8(PATH_CHUNK_SEEDS);
    out.U16(static_cast<uint16_t>(seeds.size()));
    out.WriteList(seeds);
    out.U8(PATH_CHUNK_CHECKSUM);
    out.Write(PathStoredChecksum{checksum});
    out.U8(MS_CHUNK_END);
    return bytes;
}

// Nothing when a plane can't be built. The props name that of each plane, the first of which is the ground.
inline std::vector<uint8_t> WritePaths(std::span<PathPlane> planes, std::span<const uint16_t> props = {},
                                       const PathObstacleGrid& obstacles = {})
{
    constexpr MsMode mode = MsMode::BLOATED;
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    const auto chunk = [&](uint8_t id, auto&& write)
    {
        const size_t start = MsChunkBegin(mode, id, 0, out);
        const bool isGood = write();
        MsChunkEnd(mode, start, out);
        return isGood;
    };
    const auto buildPlanes = [&]
    {
        out.U32(static_cast<uint32_t>(planes.size()));
        PathPortalLinks links;
        PathBuildEffort effort;
        MsProgress progress;
        for (size_t i = 0; i < planes.size(); ++i)
        {
            const auto number = static_cast<uint16_t>(i);
            PathPlane& plane = planes[i];
            for (PathBuildSegment& wall : plane.walls)
                wall.plane = number;
            for (PathPortalSource& portal : plane.portals)
                portal.plane = number;
            for (PathBuildPoint& point : plane.points)
                point.plane = number;
            if (!PathBuildMap({number, plane.walls, plane.portals, plane.points}, links, effort, progress, out))
                return false;
        }
        return true;
    };

    out.Write(PathFullHeader());
    chunk(PATH_CHUNK_SEEDS, [&] { return out.U16(0), true; });
    if (!chunk(PATH_CHUNK_MAPS, buildPlanes))
        return {};
    chunk(PATH_CHUNK_PROPS,
          [&]
          {
              out.U16(static_cast<uint16_t>(props.size()));
              out.WriteList(props);
              return true;
          });
    chunk(PATH_CHUNK_OBSTACLES, [&] { return PathObstacleWrite(obstacles, out), true; });
    chunk(PATH_CHUNK_CHECKSUM, [&] { return out.Write(PathStoredChecksum()), true; });
    MsChunkBegin(mode, MS_CHUNK_END, 0, out);
    return bytes;
}
