// What a part looks like: meshes, and the picture that is painted for them.
#pragma once

#include "Solid.h"

#include <cstdint>

// What vertices of several parts have in common where these are sewn together.
struct SeamPlace
{
    uint32_t seam = 0;     // 0: none
    uint32_t place = 0;
};
struct Vertex
{
    Vec3 position;     // z upward still
    Vec3 normal;
    Vec2 uv;     // in pixels of the picture
    SeamPlace seam = {};
};

// Vertices that follow the same bones.
struct VertexRange
{
    BoneNumbers bones;
    uint16_t count;
};
struct Mesh
{
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<VertexRange> ranges;     // in the order of the vertices
};

// Cloth: rows of vertices, of which the first is held.
struct Sheet
{
    Mesh mesh;
    uint32_t columns;
};

struct Picture
{
    uint32_t width = 0, height = 0;
    std::vector<uint32_t> pixels;     // ARGB
    std::vector<uint8_t> mask;        // what takes a colour of its own
};

// Bare skin of people is a strip of one picture, from the darkest shade to the lightest: uv.x tells which, from 0 to 1.
struct Shape
{
    Mesh mesh;
    Mesh skin;
    std::vector<Mesh> groups;     // pieces that are seen only at times
    std::vector<Sheet> sheets;
    Picture picture;
};

struct ShapeOptions
{
    uint32_t width = 256;
    uint32_t height = 256;
    bool skinApart = false;
    Dye dye = Dye::CLOTH;     // what the mask shows
    Color shade;              // of what lies in the shadow
    float modelHeight = 72;
    float detail = 0;     // between the rings of smooth pieces; 0: by the height
};
Shape MakeShape(const Part& part, const ShapeOptions& options);

// Of so many columns; each row follows the same bones.
Sheet MakeSheet(std::span<const Vec3> places, std::span<const Vec2> uvs, std::span<const BoneNumbers> rowBones,
                uint32_t columns);

// From the shade of the skin to its light.
Color SkinColorAt(const Color& skin, float part);
