// What a description looks like: a mesh, and the texture that is painted for it.
#pragma once

#include "Describe.h"

struct Vertex
{
    Vec3 position;     // z upward still
    Vec3 normal;
    Vec2 uv;
};

// Vertices that follow the same bones.
struct VertexRange
{
    std::vector<uint8_t> bones;
    uint16_t count;
};

constexpr uint32_t TEXTURE_SIDE = 256;
struct Shape
{
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<VertexRange> ranges;     // in the order of the vertices
    std::vector<uint32_t> texture;       // ARGB
};

Shape MakeShape(const Description& model, const Color& shade, uint32_t textureSide = TEXTURE_SIDE);
