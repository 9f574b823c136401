// Shows the walls of the ground as upright bands, and what stands on it as discs.
#include "Engine/Path/PathInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"

namespace
{
constexpr float HEIGHT = 100;               // of a band, above the ground and below
constexpr float RADIUS = 10;                // heights are those of the highest ground around
constexpr uint32_t SEGMENTS = 16;           // of a disc
constexpr size_t MOST_INDICES = 60'000;     // of a geoset, which then gets one more band

class ModelMaker
{
public:
    ModelMaker(uint32_t argb, float (*getAltitude)(const PathPos&, float))
        : m_getAltitude(getAltitude), m_material(GrBuildColorMaterialEx(argb, GR_MATERIAL_TWO_SIDED, 0))
    {
    }

    // Heights grow downward.
    void Add(const PathBand& band)
    {
        const auto first = static_cast<uint16_t>(m_vertices.size());
        const float from = HeightAt(band.from), to = HeightAt(band.to);
        m_vertices.insert(m_vertices.end(), {{band.from.x, band.from.y, from + HEIGHT},
                                             {band.from.x, band.from.y, from - HEIGHT},
                                             {band.to.x, band.to.y, to - HEIGHT},
                                             {band.to.x, band.to.y, to + HEIGHT}});
        for (const uint16_t corner : {0, 1, 2, 0, 2, 3})
            m_indices.push_back(static_cast<uint16_t>(first + corner));
        if (m_indices.size() > MOST_INDICES)
            Finish();
    }
    void Add(const PathCircle& circle)
    {
        const float z = HeightAt(circle.centre);
        Keep(GrBuildDiscGeoset({circle.centre, z - HEIGHT, z, circle.radius, SEGMENTS}));
    }

    Owned<HGrModel> Make()
    {
        Finish();
        if (m_geosets.empty())
            return nullptr;
        std::vector<HGrGeoset> geosets;
        for (const Owned<HGrGeoset>& geoset : m_geosets)
            geosets.push_back(geoset.get());
        const std::vector<HGrMaterial> materials(geosets.size(), m_material.get());
        Owned<HGrModel> model(GrModelCreate(geosets, materials));
        if (model)
            GrModelResetTransform(model.get(), 0);
        return model;
    }

private:
    float HeightAt(const Vec2& point) const { return m_getAltitude({point.x, point.y}, RADIUS); }

    void Finish()
    {
        if (m_indices.empty())
            return;
        Keep(GrGeosetCreate(static_cast<uint32_t>(m_vertices.size()), GR_FVF_POSITION, m_vertices.data(),
                            static_cast<uint32_t>(m_indices.size()), m_indices.data()));
        m_vertices.clear();
        m_indices.clear();
    }
    void Keep(HGrGeoset geoset)
    {
        if (geoset)
            m_geosets.emplace_back(geoset);
    }

    float (*m_getAltitude)(const PathPos&, float);
    Owned<HGrMaterial> m_material;
    std::vector<Owned<HGrGeoset>> m_geosets;
    std::vector<Vec3> m_vertices;
    std::vector<uint16_t> m_indices;
};
}

void PathDebugOutline(const PathMapSet& set, const PathTrapezoid& trapezoid, std::vector<PathBand>& bands)
{
    const auto add = [&](const Vec2& from, const Vec2& to)
    {
        if (from != to)
            bands.push_back({from, to});
    };
    for (const uint32_t side : {PATH_LEFT, PATH_RIGHT})
        if (trapezoid.portals[side] == PATH_NO_PORTAL)
            add(trapezoid.Corner(PATH_TOP, side), trapezoid.Corner(PATH_BOTTOM, side));
    for (const uint32_t end : {PATH_TOP, PATH_BOTTOM})
        for (const PathEdgePart& part : PathEdgeParts(set, trapezoid, end))
            if (part.neighbour == PATH_NONE)
                add({part.left, trapezoid.y[end]}, {part.right, trapezoid.y[end]});
}

void PathDebugToggle(PathLayer& paths, uint32_t argb, float (*getAltitude)(const PathPos& point, float radius))
{
    if (paths.debugModel)
    {
        paths.debugModel.reset();
        return;
    }
    if (paths.set.maps.empty())
        return;
    std::vector<PathBand> bands;
    for (const PathTrapezoid& trapezoid : paths.set.maps[0].trapezoids)
        PathDebugOutline(paths.set, trapezoid, bands);
    ModelMaker maker(argb, getAltitude);
    for (const PathBand& band : bands)
        maker.Add(band);
    for (const PathCircle& circle : paths.set.obstacles.circles)
        maker.Add(circle);
    paths.debugModel = maker.Make();
}

void PathDebugCollect(PathLayer& paths, std::vector<HGrModel>& models)
{
    if (paths.debugModel)
        models.push_back(paths.debugModel.get());
}
