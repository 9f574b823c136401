// Geosets: vertices in one format and 16-bit indices of triangles.
//
// Every kind of geometry goes by HGrGeoset; the functions here are for those that GrGeosetCreate and its relatives make.
// Their data may come from a file: what doesn't fit together is refused with null and a line in the log.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrHandle.h"

#include <memory>
#include <span>

// Blocks from MemAlloc that the geoset takes over in place of copying them, also when it refuses them.
enum GrOwnership : uint32_t
{
    GR_OWN_INDICES = 1,
    GR_OWN_VERTICES = 2
};

// What has the vertices and indices as long as it lives: a geoset that gets one uses them where they are.
using GrKeeper = std::shared_ptr<const void>;

HGrGeoset GrGeosetCreate(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                         const uint16_t* indices, uint32_t ownership = 0);

// With several ranges each vertex tells its range in its matrix index. Range r follows counts[r] of the bones, one to
// four; without counts each follows one, and without bones all follow bone 0.
HGrGeoset GrGeosetCreateEx(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                           const uint16_t* indices, uint32_t rangeCount, const uint32_t* counts,
                           std::span<const uint32_t> bones, uint32_t ownership = 0, const GrKeeper& keeper = {});

// The source's vertices with indices of their own.
HGrGeoset GrGeosetCreateShared(HGrGeoset source, uint32_t indexCount, const uint16_t* indices, uint32_t ownership = 0,
                               const GrKeeper& keeper = {});

// The indices use only the first `vertexCount` vertices.
void GrGeosetSetIndices(HGrGeoset geoset, uint32_t indexCount, const uint16_t* indices, uint32_t vertexCount,
                        uint32_t ownership = 0);

// These look at the geoset through the current matrix of the model stack. A slope or radius of 0 casts a ray. They lower
// the distance to the nearest hit and answer true, or false without one.
bool GrGeosetCastCone(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float slope, float& distance);
bool GrGeosetCastCylinder(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float radius, float& distance);

// Appends the three corners, as they are stored, of each triangle that a swept disc touches.
void GrGeosetCollectTriangles(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float radius,
                              Array<Vec3>& corners);
