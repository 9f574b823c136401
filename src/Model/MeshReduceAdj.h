// Triangle meshes as the reducer takes them, and which triangles border on each other.
#pragma once

#include "Base/rtl/Array.h"
#include "Graphics/Core/GrFvf.h"

#include <cstring>

// A look at somebody's mesh: vertices that begin with their position, and three indices for each triangle.
struct MeshView
{
    GrFvf format = GR_FVF_POSITION;
    std::span<const uint8_t> vertices;
    std::span<const uint16_t> indices;

    size_t VertexCount() const { return vertices.size() / GrFvfGetSize(format); }
    Vec3 Position(size_t vertex) const { return At<Vec3>(vertex, 0); }

    // The format must have texture coordinates.
    Vec2 TexCoord(size_t vertex) const { return At<Vec2>(vertex, GrFvfGetSize(format & 0xFF)); }

private:
    template <typename T>
    T At(size_t vertex, size_t offset) const
    {
        T value;
        std::memcpy(&value, vertices.data() + vertex * GrFvfGetSize(format) + offset, sizeof(T));
        return value;
    }
};

// Whether everything here can work with a mesh. Those from files must be tried first.
bool MeshIsSound(const MeshView& mesh);

// Vertices are split where texture or normals break, so triangles can touch without sharing any.
struct MeshAdjacency
{
    // The triangle on the other side of edge k of triangle t, at 3t + k, or -1: by shared vertices, and by places.
    // An edge where the two differ is a seam; one without a neighbour by places is a border.
    Array<int32_t> byIndex;
    Array<int32_t> byPlace;

    Array<uint16_t> place;        // of each vertex: the first vertex at the same place
    Array<uint16_t> nextTwin;     // leads in a ring through all vertices at a place

    bool hasDoubles = false;     // two triangles run along the same edge in the same direction
};

// Vertices within the tolerance of each other are at one place.
MeshAdjacency MeshReduceAdjBuild(const MeshView& mesh, float tolerance);
