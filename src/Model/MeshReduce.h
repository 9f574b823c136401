// Coarser triangle meshes, for things far away and for cloth.
//
// Vertices stay where they are: edges collapse onto one of their ends, the cheapest first, so the result is a new list
// of indices into the same vertices. Borders, and seams in the texture, hold longer than the rest, and both sides of a
// seam stay together. The cost of a collapse is about half the error that it makes, in the mesh's own units.
#pragma once

#include "Model/MeshReduceAdj.h"

// Vertices and triangles that may still be looked at, for all meshes of a file together. As many vertices as indices can
// name need 8 million in an orderly mesh, but thousands at one place would need years. When nothing is left, that mesh and
// those after it keep the triangles that they have.
struct MeshWork
{
    uint64_t looksLeft = 20'000'000;
};

// The mesh must be sound, and the adjacency its own. Vertices to keep are never removed, nor others at their places.
Array<uint16_t> MeshReduceByCost(const MeshView& mesh, const MeshAdjacency& adjacency,
                                 std::span<const uint16_t> keptVertices, float mostCost, MeshWork& work);

// Leaves about so many triangles, or more when what is kept demands it.
Array<uint16_t> MeshReduceByCount(const MeshView& mesh, const MeshAdjacency& adjacency,
                                  std::span<const uint16_t> keptVertices, uint32_t triangleCount, MeshWork& work);
