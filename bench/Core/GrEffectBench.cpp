#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrEffectInt.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/Figure.h"

namespace
{
constexpr double FRAME_MICROSECONDS = 1e6 / 60;
constexpr float FRAME_SECONDS = 1.0f / 60;

// A tenth of a frame is what such a thing may take.
void PrintShareOfFrame(const char* name, double seconds)
{
    const double microseconds = seconds * 1e6;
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
        return SecondsPerCall(
            [&]
            {
                GrCloudUpdate(cloud, FRAME_SECONDS, on);
                output.Draw(cloud, drawFlags);
            },
            0.2);
    };
    PrintShareOfFrame("10,000 particles moved and written, beside a frame", frame(0));
    PrintShareOfFrame("the same, sorted by their depth", frame(GR_MATERIAL_SORTED));
    std::printf("  (%zu particles)\n", output.VertexCount(4 * sizeof(GrEffectVertex)));
    HandleClose(cloud);
}
