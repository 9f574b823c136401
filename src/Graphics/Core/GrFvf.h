// Vertex formats: their sizes, and the conversion of vertices from one format to another.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrMath.h"

#include <bit>

// The size of a vertex in bytes.
constexpr uint32_t GrFvfGetSize(GrFvf format)
{
    // Attributes are 4, 8 or 12 bytes long.
    constexpr GrFvf WORDS = GR_FVF_MATRIX_INDEX | GR_FVF_COLOR;
    constexpr GrFvf VECTORS = GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL | GR_FVF_PACKED_FRAME;
    return static_cast<uint32_t>(4 * std::popcount(format & WORDS) + 12 * std::popcount(format & VECTORS) +
                                 8 * std::popcount(format >> GR_FVF_TEXCOORD_SHIFT & 0xFF));
}

// How many texture-coordinate sets a format has, when they start with set 0 and leave none out.
constexpr uint32_t GrFvfGetTexCoordSets(GrFvf format)
{
    return static_cast<uint32_t>(std::bit_width(format >> GR_FVF_TEXCOORD_SHIFT & 0xFF));
}

struct GrFvfLayout
{
    GrFvf format;
    uint32_t size;
};

// The format with a position and what is asked for; a matrix index only when there is more than one matrix.
GrFvfLayout GrFvfMake(bool withNormal, uint32_t texCoordSets, uint32_t matrixCount);

// Writes `count` vertices from the destination's vertex `first` on. Attributes that the source lacks become zero, and
// a packed frame is made from normal, tangent and binormal. The two arrays must not overlap.
//
// With `transform`, or when the source has a matrix index and the destination doesn't, positions and directions go
// through the vertex's matrix: the one that its index names, else the first. Such a destination has no matrix index.
void ConvertFvf(void* destination, uint32_t first, GrFvf destinationFormat, const void* source, GrFvf sourceFormat,
                uint32_t count, const GrMatrix* matrices, bool transform);

// The same from vertex 0 on, without `transform`.
void DdiConvertFvf(void* destination, GrFvf destinationFormat, const void* source, GrFvf sourceFormat, uint32_t count,
                   const GrMatrix* matrices);

// The distance of each vertex to a plane: to the one that its matrix index names, else to the first.
void DdiFvfPlaneDistances(float* distances, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes);

// Moves one texture-coordinate set of some vertices by the flat part of a matrix.
void GrFvfTransformTexCoords(void* vertices, uint32_t first, GrFvf format, uint32_t set, uint32_t count,
                             const GrMatrix& transform);

// A unit vector as an ARGB colour: x, y, z as red, green, blue, from 0 for -1 to 255 for 1.
uint32_t GrFvfPackVector(const Vec3& v);
