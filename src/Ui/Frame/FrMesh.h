// The corners and texture coordinates of flat shapes: quads, stretched panels and outlines.
//
// Places grow upward, texture coordinates downward.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Image/ImgBlt.h"

#include <array>

constexpr GrFvf FR_MESH_FORMAT = GR_FVF_POSITION | GR_FVF_TEXCOORD0;
struct FrMeshVertex
{
    Vec3 position;
    Vec2 texture;
    bool operator==(const FrMeshVertex&) const = default;
};

// The upper edge of the texture's part is its y0.
std::array<FrMeshVertex, 4> FrMeshQuad(const Rect& rect, const Rect& texture);

// A part of a texture, from the middle of its first texels to that of its last: neighbours never shine in.
Rect FrMeshTexels(ImgSize texture, const ImgRect& texels);

// Rows of four vertices from the bottom up. The borders keep their width; where they have no room they share it in
// their ratio.
std::array<FrMeshVertex, 16> FrMeshNineSlice(const Rect& rect, const Rect& borders, ImgSize texture);

// A quad for each edge, inside the rectangle and without sharing corners: bottom, top, left, right. The texture runs
// along them and repeats.
constexpr float FR_OUTLINE_REPEAT = 32;
std::array<FrMeshVertex, 16> FrMeshOutline(const Rect& rect, float lineWidth);
