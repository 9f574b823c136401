// What a device would get of a dynamic geoset.
#pragma once

#include "Graphics/Core/GrEffectInt.h"

#include <cmath>
#include <gtest/gtest.h>

#include <vector>

struct DrawnEffect
{
    std::vector<GrEffectVertex> vertices;
    std::vector<uint16_t> indices;

    bool IsSound() const
    {
        for (const GrEffectVertex& vertex : vertices)
            if (!std::isfinite(Vec3LengthSquared(vertex.position)) || !std::isfinite(vertex.uv.x + vertex.uv.y))
                return false;
        return std::all_of(indices.begin(), indices.end(), [&](uint16_t index) { return index < vertices.size(); });
    }
};

inline CIGrDynamicGeoset& DynamicOf(HGrGeoset handle)
{
    return *static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, handle));
}

inline DrawnEffect DrawEffect(HGrGeoset handle, uint32_t drawFlags = 0, const GrMatrix& view = GR_MATRIX_IDENTITY)
{
    constexpr uint16_t UNWRITTEN = 0xFFFF;
    CIGrDynamicGeoset& geoset = DynamicOf(handle);
    DrawnEffect drawn;
    drawn.vertices.resize(geoset.GetVertexCount(), {{NAN, NAN, NAN}, 0, {}});
    drawn.indices.resize(geoset.GetIndexCount(), UNWRITTEN);
    DdiDynamicOutput output = {geoset.GetVertexCount(),
                               drawn.vertices.data(),
                               geoset.GetVertexFormat(),
                               geoset.GetIndexCount(),
                               drawn.indices.data(),
                               &GR_MATRIX_IDENTITY,
                               drawFlags};
    geoset.OutputVertices(output, view);
    return drawn;
}
