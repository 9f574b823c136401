#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrEffectInt.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Support/Allocations.h"
#include "Support/Figure.h"

namespace
{
constexpr double FRAME_MICROSECONDS = 1e6 / 60;
constexpr float FRAME_SECONDS = 1.0f / 60;

// A tenth of a frame is what such a thing may take.
template <typename Work>
void PrintShareOfFrame(const char* name, Work&& work)
{
    const double microseconds = SecondsPerCall(work, 0.2) * 1e6;
    PrintFigure(name, microseconds, FRAME_MICROSECONDS, "us", microseconds / FRAME_MICROSECONDS, 0.1, Better::LOWER);
}

// Draws a dynamic geoset into memory.
class Output
{
public:
    void Draw(HGrGeoset handle, uint32_t drawFlags)
    {
        auto& geoset = *static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, handle));
        m_vertices.resize(size_t(geoset.GetVertexCount()) * GrFvfGetSize(geoset.GetVertexFormat()));
        m_indices.resize(geoset.GetIndexCount());
        DdiDynamicOutput output = {geoset.GetVertexCount(),
                                   m_vertices.data(),
                                   geoset.GetVertexFormat(),
                                   geoset.GetIndexCount(),
                                   m_indices.data(),
                                   &GR_MATRIX_IDENTITY,
                                   drawFlags};
        geoset.OutputVertices(output, GR_MATRIX_IDENTITY);
        Keep(m_vertices[0]);
    }
    size_t VertexCount(size_t size) const { return m_vertices.size() / size; }

private:
    std::vector<uint8_t> m_vertices;
    std::vector<uint16_t> m_indices;
};
}

BENCH(CloudParticles)
{
    const HGrCloud cloud = GrCloudCreate({.acceleration = {0, 0, 5}, .drag = 0.1f, .lifetime = {10, 10}});
    GrEmitterDesc emitter;
    emitter.interval = 0.001f;     // 10,000 in ten seconds
    emitter.radius = {0, 5};
    emitter.randomSpeed = {1, 2};
    GrCloudAddEmitter(cloud, emitter);
    const GrColorKey colors[] = {{0, 0xFFFFFFFF}, {10, 0x00FF0000}};
    GrCloudSetColors(cloud, colors);
    const uint32_t on[] = {1};
    for (int i = 0; i < 700; ++i)
        GrCloudUpdate(cloud, FRAME_SECONDS, on);

    Output output;
    const auto frame = [&](uint32_t drawFlags)
    {
        GrCloudUpdate(cloud, FRAME_SECONDS, on);
        output.Draw(cloud, drawFlags);
    };
    const auto plain = [&] { frame(0); };
    const auto sorted = [&] { frame(GR_MATERIAL_SORTED); };
    PrintShareOfFrame("10,000 particles moved and written, beside a frame", plain);
    PrintShareOfFrame("10,000 particles, sorted by their depth, beside a frame", sorted);
    Require(output.VertexCount(4 * sizeof(GrEffectVertex)) > 9900, "having that many particles");
    PrintNone("10,000 particles: allocations in steady frames", CountAllocations(sorted, 100), 0, "in 100 frames");
    HandleClose(cloud);
}

BENCH(Cloth)
{
    constexpr uint32_t COLUMNS = 40, ROWS = 25, ROUNDS = 4;
    std::vector<float> vertices;
    std::vector<uint16_t> indices;
    std::vector<GrClothConstraint> constraints;
    for (uint32_t row = 0; row < ROWS; ++row)
        for (uint32_t column = 0; column < COLUMNS; ++column)
        {
            const auto x = static_cast<float>(column), z = static_cast<float>(row);
            vertices.insert(vertices.end(), {x, 0, z, x, z});
            const uint32_t i = row * COLUMNS + column;
            const bool hasRight = column + 1 < COLUMNS, hasBelow = row + 1 < ROWS;
            if (hasRight)
                constraints.push_back({i, i + 1, 1});
            if (hasBelow)
                constraints.push_back({i, i + COLUMNS, 1});
            if (!hasRight || !hasBelow)
                continue;
            constraints.push_back({i, i + COLUMNS + 1, 1.4142136f});
            for (const uint32_t corner : {i, i + 1, i + COLUMNS, i + COLUMNS, i + 1, i + COLUMNS + 1})
                indices.push_back(static_cast<uint16_t>(corner));
        }
    GrClothDesc desc;
    desc.vertices = vertices;
    desc.indices = indices;
    desc.pinnedCount = COLUMNS;
    desc.flags = GR_CLOTH_UNIT_NORMALS;
    const HGrCloth cloth = GrClothCreate(desc);
    GrClothSetConstraints(cloth, 0, constraints);
    GrClothAddShape(cloth, {GrClothShapeKind::SPHERE, 0, {20, 1, 12}, {}, 5});
    const HGrMaterial material = GrBuildColorMaterial(0xFFFFFFFF);
    const HGrGeoset geoset = cloth;
    const HGrModel wearer = GrModelCreate({&geoset, 1}, {&material, 1});

    // Each call takes a step, which a game does in every second frame.
    Output output;
    const auto frame = [&]
    {
        GrClothUpdate(cloth, wearer, 0, {ROUNDS, 1.0f / 30, {0, 0, 10}, 1000});
        output.Draw(cloth, 0);
    };
    PrintShareOfFrame("a cloth of 1,000 vertices with 4 rounds, beside a frame", frame);
    PrintNone("a cloth: allocations in steady frames", CountAllocations(frame, 100), 0, "in 100 frames");
    HandleClose(wearer);
    HandleClose(material);
    HandleClose(cloth);
}

BENCH(TextModels)
{
    const HGrFont font = GrFontCreateDefault();
    const std::u16string_view lines[] = {u"The quick brown fox jumps over the lazy dog.", u"Health 480 / 480",
                                         u"[Trade] 250 planks, 3 gems; 12:45", u"Quest accepted", u"Party search"};
    const auto build = [&]
    {
        for (int i = 0; i < 10; ++i)
            for (const std::u16string_view line : lines)
                HandleClose(GrFontBuildModel(font, line, 21, {0, 0}, {0, 0, 2000, 100}, 0xFFFFFFFF));
    };
    PrintShareOfFrame("50 models of text built, beside a frame", build);
    HandleClose(font);
}
