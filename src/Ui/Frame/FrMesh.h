// The corners and texture coordinates of flat shapes: quads, stretched panels and outlines.
//
// Places grow upward, texture coordinates downward. The device takes the colour of a pixel from its upper left corner, so
// the last pixel of a quad lies a whole one before its edge. What is given here allows for that: where pixels are as large
// as texels, each shows one.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Image/ImgRect.h"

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

// For a quad in the rectangle whose first pixels show the one end of such a part, and the last pixels the other one.
Rect FrMeshToLastPixel(const Rect& texels, const Rect& rect, float pixel);
// For one that shows a part from edge to edge.
Rect FrMeshToPixelMiddles(const Rect& texture, const Rect& rect, float pixel);

// Rows of four vertices from the bottom up. The borders keep their width; where they have no room they share it in
// their ratio.
std::array<FrMeshVertex, 16> FrMeshNineSlice(const Rect& rect, const Rect& borders, ImgSize texture, float pixel);

// A quad for each edge, inside the rectangle and without sharing corners: bottom, top, left, right. The texture runs
// along them and repeats.
constexpr float FR_OUTLINE_REPEAT = 32;
std::array<FrMeshVertex, 16> FrMeshOutline(const Rect& rect, float lineWidth);
