#include "Ui/Frame/FrMesh.h"

#include <cmath>

namespace
{
struct Cut
{
    float place;
    float texture;     // in the direction of the place
};

// Both axes are cut alike. The rectangle may be turned around. A border shows a texel for each unit, from the middle of the
// outermost one; beyond the far edge lies a pixel that isn't drawn.
std::array<Cut, 4> CutAxis(float from, float to, float nearBorder, float farBorder, float texels, float nearPixel,
                           float farPixel)
{
    const float length = std::abs(to - from), direction = to < from ? -1.0f : 1.0f;
    if (nearBorder + farBorder > length)
    {
        nearBorder *= length / (nearBorder + farBorder);
        farBorder = length - nearBorder;
    }
    const float first = 0.5f - nearPixel, last = texels - 0.5f + farPixel;
    return {{
        {from, first / texels},
        {from + direction * nearBorder, (first + nearBorder) / texels},
        {to - direction * farBorder, (last - farBorder) / texels},
        {to, last / texels},
    }};
}

// In one direction, with the pixels that the quad has there.
float FarEnd(float from, float to, float pixels)
{
    return pixels > 1.5f ? from + (to - from) * pixels / (pixels - 1) : to;
}
}

std::array<FrMeshVertex, 4> FrMeshQuad(const Rect& rect, const Rect& texture)
{
    return {{
        {{rect.x0, rect.y0, 0}, {texture.x0, texture.y1}},
        {{rect.x1, rect.y0, 0}, {texture.x1, texture.y1}},
        {{rect.x0, rect.y1, 0}, {texture.x0, texture.y0}},
        {{rect.x1, rect.y1, 0}, {texture.x1, texture.y0}},
    }};
}

Rect FrMeshTexels(ImgSize texture, const ImgRect& texels)
{
    const auto first = [](uint32_t texel, uint32_t side) { return (float(texel) + 0.5f) / float(side); };
    const auto last = [](uint32_t end, uint32_t side) { return (float(end) - 0.5f) / float(side); };
    return {first(texels.x0, texture.width), first(texels.y0, texture.height), last(texels.x1, texture.width),
            last(texels.y1, texture.height)};
}

Rect FrMeshToLastPixel(const Rect& texels, const Rect& rect, float pixel)
{
    return {texels.x0, texels.y0, FarEnd(texels.x0, texels.x1, std::abs(rect.x1 - rect.x0) / pixel),
            FarEnd(texels.y0, texels.y1, std::abs(rect.y1 - rect.y0) / pixel)};
}

Rect FrMeshToPixelMiddles(const Rect& texture, const Rect& rect, float pixel)
{
    const float width = std::abs(rect.x1 - rect.x0), height = std::abs(rect.y1 - rect.y0);
    const float x = width > 0 ? (texture.x1 - texture.x0) * pixel / width / 2 : 0;
    const float y = height > 0 ? (texture.y1 - texture.y0) * pixel / height / 2 : 0;
    return {texture.x0 + x, texture.y0 + y, texture.x1 + x, texture.y1 + y};
}

std::array<FrMeshVertex, 16> FrMeshNineSlice(const Rect& rect, const Rect& borders, ImgSize texture, float pixel)
{
    const std::array columns = CutAxis(rect.x0, rect.x1, borders.x0, borders.x1, float(texture.width), 0, pixel);
    const std::array rows = CutAxis(rect.y0, rect.y1, borders.y0, borders.y1, float(texture.height), pixel, 0);
    std::array<FrMeshVertex, 16> vertices;
    for (size_t i = 0; i < vertices.size(); ++i)
    {
        const Cut &column = columns[i % 4], &row = rows[i / 4];
        vertices[i] = {{column.place, row.place, 0}, {column.texture, 1 - row.texture}};
    }
    return vertices;
}

std::array<FrMeshVertex, 16> FrMeshOutline(const Rect& rect, float lineWidth)
{
    Rect inner = {rect.x0, std::min(rect.y0 + lineWidth, rect.y1), rect.x1, rect.y1 - lineWidth};
    inner.y1 = std::max(inner.y0, inner.y1);
    const Rect edges[] = {
        {rect.x0, rect.y0, rect.x1, inner.y0},
        {rect.x0, inner.y1, rect.x1, rect.y1},
        {rect.x0, inner.y0, rect.x0 + lineWidth, inner.y1},
        {rect.x1 - lineWidth, inner.y0, rect.x1, inner.y1},
    };
    std::array<FrMeshVertex, 16> vertices;
    for (size_t edge = 0; edge < 4; ++edge)
    {
        const std::array quad = FrMeshQuad(edges[edge], {});
        const bool isUpright = edge >= 2;
        for (size_t i = 0; i < 4; ++i)
        {
            const Vec3& at = quad[i].position;
            const float distance = isUpright ? at.y - rect.y0 : at.x - rect.x0;
            // From the middle of the pattern's first dot.
            vertices[edge * 4 + i] = {at, {(distance + 0.5f) / FR_OUTLINE_REPEAT, 0}};
        }
    }
    return vertices;
}
