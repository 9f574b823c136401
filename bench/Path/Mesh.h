// Ground and walls as a navigation mesh of Recast, for Detour.
#pragma once

#include "Engine/Path/PathBuild.h"
#include "Support/Figure.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <DetourNavMeshQuery.h>
#include <Recast.h>

#include <array>
#include <memory>

constexpr int MESH_HEIGHT = 1;     // which coordinate points up; the last is y

// Triangles of ground, and of walls that stand on it.
struct MeshSource
{
    std::vector<float> corners;
    std::vector<int> triangles;

    void AddQuad(const std::array<Vec3, 4>& points)     // clockwise, seen from above
    {
        const auto first = static_cast<int>(corners.size() / 3);
        for (const Vec3& point : points)
            corners.insert(corners.end(), {point.x, point.z, point.y});
        for (const int corner : {0, 1, 2, 0, 2, 3})
            triangles.push_back(first + corner);
    }
    void AddWall(const PathBuildSegment& wall)
    {
        constexpr float height = 200;
        const auto x0 = static_cast<float>(wall.upper.x), y0 = static_cast<float>(wall.upper.y),
                   x1 = static_cast<float>(wall.lower.x), y1 = static_cast<float>(wall.lower.y);
        AddQuad({{{x0, y0, -1}, {x1, y1, -1}, {x1, y1, height}, {x0, y0, height}}});
    }
};

class Mesh
{
public:
    Mesh(const MeshSource& source, float cellSize)
    {
        constexpr float maxSlope = 45, cellHeight = 10;
        constexpr int partOfWall = 5, mostVertices = 6, noBorder = 0, leastArea = 8, mergeArea = 20;
        rcContext context(false);
        const auto corners = static_cast<int>(source.corners.size() / 3),
                   triangles = static_cast<int>(source.triangles.size() / 3);
        float low[3], high[3];
        rcCalcBounds(source.corners.data(), corners, low, high);
        int width = 0, height = 0;
        rcCalcGridSize(low, high, cellSize, &width, &height);

        const std::unique_ptr<rcHeightfield, void (*)(rcHeightfield*)> solid(rcAllocHeightfield(), rcFreeHeightField);
        Require(rcCreateHeightfield(&context, *solid, width, height, low, high, cellSize, cellHeight), "Recast's grid");
        std::vector<unsigned char> areas(static_cast<size_t>(triangles));
        rcMarkWalkableTriangles(&context, maxSlope, source.corners.data(), corners, source.triangles.data(), triangles,
                                areas.data());
        Require(rcRasterizeTriangles(&context, source.corners.data(), corners, source.triangles.data(), areas.data(),
                                     triangles, *solid, 1),
                "Recast's triangles");
        const std::unique_ptr<rcCompactHeightfield, void (*)(rcCompactHeightfield*)> compact(
            rcAllocCompactHeightfield(), rcFreeCompactHeightfield);
        Require(rcBuildCompactHeightfield(&context, partOfWall, 2, *solid, *compact) &&
                    rcBuildDistanceField(&context, *compact) &&
                    rcBuildRegions(&context, *compact, noBorder, leastArea, mergeArea),
                "Recast's regions");
        const std::unique_ptr<rcContourSet, void (*)(rcContourSet*)> contours(rcAllocContourSet(), rcFreeContourSet);
        Require(rcBuildContours(&context, *compact, 1.3f, 12, *contours), "Recast's outlines");
        const std::unique_ptr<rcPolyMesh, void (*)(rcPolyMesh*)> polygons(rcAllocPolyMesh(), rcFreePolyMesh);
        Require(rcBuildPolyMesh(&context, *contours, mostVertices, *polygons), "Recast's polygons");
        std::fill_n(polygons->flags, polygons->npolys, static_cast<unsigned short>(1));
        m_polygons = static_cast<size_t>(polygons->npolys);

        dtNavMeshCreateParams params = {};
        params.verts = polygons->verts;
        params.vertCount = polygons->nverts;
        params.polys = polygons->polys;
        params.polyAreas = polygons->areas;
        params.polyFlags = polygons->flags;
        params.polyCount = polygons->npolys;
        params.nvp = polygons->nvp;
        params.walkableHeight = 50;
        params.walkableClimb = 20;
        std::copy_n(polygons->bmin, 3, params.bmin);
        std::copy_n(polygons->bmax, 3, params.bmax);
        params.cs = cellSize;
        params.ch = cellHeight;
        params.buildBvTree = true;
        unsigned char* data = nullptr;
        int size = 0;
        Require(dtCreateNavMeshData(&params, &data, &size), "Detour's data");
        Require(dtStatusSucceed(m_mesh->init(data, size, DT_TILE_FREE_DATA)), "Detour's mesh");
        constexpr int mostNodes = 65535;
        Require(dtStatusSucceed(m_query->init(m_mesh.get(), mostNodes)), "Detour's query");
    }

    struct Place
    {
        dtPolyRef polygon = 0;
        float point[3];
    };
    Place Find(const Vec2& point) const
    {
        constexpr float reach[] = {50, 50, 50};
        const float at[] = {point.x, 0, point.y};
        Place place;
        m_query->findNearestPoly(at, reach, &m_filter, &place.polygon, place.point);
        return place;
    }

    // Answers the number of its corners.
    int FindWay(const Vec2& from, const Vec2& to) const
    {
        constexpr int most = 2048, mostCorners = 20;
        const Place start = Find(from), goal = Find(to);
        static dtPolyRef way[most];
        int count = 0;
        if (!start.polygon || !goal.polygon)
            return 0;
        m_query->findPath(start.polygon, goal.polygon, start.point, goal.point, &m_filter, way, &count, most);
        float corners[mostCorners * 3];
        int cornerCount = 0;
        if (count)
            m_query->findStraightPath(start.point, goal.point, way, count, corners, nullptr, nullptr, &cornerCount,
                                      mostCorners);
        return cornerCount;
    }

    size_t Polygons() const { return m_polygons; }

private:
    std::unique_ptr<dtNavMesh, void (*)(dtNavMesh*)> m_mesh{dtAllocNavMesh(), dtFreeNavMesh};
    std::unique_ptr<dtNavMeshQuery, void (*)(dtNavMeshQuery*)> m_query{dtAllocNavMeshQuery(), dtFreeNavMeshQuery};
    dtQueryFilter m_filter;
    size_t m_polygons = 0;
};
