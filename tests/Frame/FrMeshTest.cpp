#include "Ui/Frame/FrMesh.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

namespace
{
void ExpectAxis(const std::array<float, 4>& found, const std::array<float, 4>& expected)
{
    for (size_t i = 0; i < 4; ++i)
        EXPECT_NEAR(found[i], expected[i], 1e-5f) << i;
}

// The columns, or the rows, of a nine-slice: places or texture coordinates.
std::array<float, 4> Columns(const std::array<FrMeshVertex, 16>& v, float (*get)(const FrMeshVertex&))
{
    return {get(v[0]), get(v[1]), get(v[2]), get(v[3])};
}
std::array<float, 4> Rows(const std::array<FrMeshVertex, 16>& v, float (*get)(const FrMeshVertex&))
{
    return {get(v[0]), get(v[4]), get(v[8]), get(v[12])};
}
float X(const FrMeshVertex& v)
{
    return v.position.x;
}
float Y(const FrMeshVertex& v)
{
    return v.position.y;
}
float U(const FrMeshVertex& v)
{
    return v.texture.x;
}
float V(const FrMeshVertex& v)
{
    return v.texture.y;
}
}

TEST(FrMesh, QuadsRunFromTexelToTexel)
{
    EXPECT_EQ(FrMeshTexels({64, 32}, {0, 0, 64, 32}), (Rect{1 / 128.0f, 1 / 64.0f, 127 / 128.0f, 63 / 64.0f}));
    EXPECT_EQ(FrMeshTexels({64, 32}, {8, 4, 16, 20}), (Rect{8.5f / 64, 4.5f / 32, 15.5f / 64, 19.5f / 32}));
    const std::array quad = FrMeshQuad({10, 20, 30, 40}, {0.1f, 0.2f, 0.3f, 0.4f});
    EXPECT_EQ(quad[0], (FrMeshVertex{{10, 20, 0}, {0.1f, 0.4f}}));
    EXPECT_EQ(quad[3], (FrMeshVertex{{30, 40, 0}, {0.3f, 0.2f}}));
}

TEST(FrMesh, NineSlicesKeepTheirBorders)
{
    // A texture of 32 x 32, cut 8 from the left, 4 from below, 10 from the right and 6 from above.
    constexpr float HALF = 0.5f / 32, LAST = 1 + HALF;     // beyond the last pixel
    const Rect borders = {8, 4, 10, 6};
    const std::array panel = FrMeshNineSlice({100, 200, 300, 260}, borders, {32, 32}, 1);
    ExpectAxis(Columns(panel, X), {100, 108, 290, 300});
    ExpectAxis(Rows(panel, Y), {200, 204, 254, 260});
    ExpectAxis(Columns(panel, U), {HALF, HALF + 8.0f / 32, LAST - 10.0f / 32, LAST});
    ExpectAxis(Rows(panel, V), {LAST, LAST - 4.0f / 32, HALF + 6.0f / 32, HALF});

    // Too narrow for both borders: they are cut where they meet.
    const std::array narrow = FrMeshNineSlice({0, 0, 9, 60}, borders, {32, 32}, 1);
    ExpectAxis(Columns(narrow, X), {0, 4, 4, 9});
    ExpectAxis(Columns(narrow, U), {HALF, HALF + 4.0f / 32, LAST - 5.0f / 32, LAST});

    const std::array turned = FrMeshNineSlice({300, 0, 100, 60}, borders, {32, 32}, 1);
    ExpectAxis(Columns(turned, X), {300, 292, 110, 100});
}

// Every dot along the edges belongs to one quad, and none inside or outside to any.
TEST(FrMesh, OutlinesAreOneDotWide)
{
    for (const Rect& rect : {Rect{2, 3, 10, 9}, Rect{2, 3, 3, 4}, Rect{2, 3, 10, 4}, Rect{2, 3, 4, 9}})
    {
        const std::array outline = FrMeshOutline(rect, 1);
        for (int y = 0; y < 12; ++y)
            for (int x = 0; x < 12; ++x)
            {
                const Vec2 dot = {float(x) + 0.5f, float(y) + 0.5f};
                const auto isIn = [&](const Rect& r)
                { return dot.x > r.x0 && dot.x < r.x1 && dot.y > r.y0 && dot.y < r.y1; };
                int quads = 0;
                for (size_t i = 0; i < outline.size(); i += 4)
                    quads += isIn({X(outline[i]), Y(outline[i]), X(outline[i + 3]), Y(outline[i + 3])});
                const bool isEdge = isIn(rect) && !isIn({rect.x0 + 1, rect.y0 + 1, rect.x1 - 1, rect.y1 - 1});
                EXPECT_EQ(quads, isEdge) << x << ' ' << y;
            }
    }
}
