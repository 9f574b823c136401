#include "Graphics/Core/GrCull.h"

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/grint.h"

#include <cmath>

namespace
{
// A line on the ground: a x + b y + c is 0 on it.
struct Line
{
    float a, b, c;
    bool operator==(const Line&) const = default;
};

// An edge of the frustum: the planes that meet in it and its ends. When one of the planes stands upright, its two test
// corners tell whether the edge lies on the outline or inside it.
struct Edge
{
    uint8_t planes[2];
    uint8_t ends[2];
    uint8_t tests[2][2];
};
constexpr Edge EDGES[] = {
    {{0, 1}, {0, 1}, {{4, 4}, {2, 2}}}, {{1, 2}, {0, 2}, {{1, 1}, {3, 3}}}, {{2, 3}, {0, 3}, {{2, 2}, {4, 4}}},
    {{3, 0}, {0, 4}, {{3, 3}, {1, 1}}}, {{0, 4}, {1, 4}, {{0, 0}, {3, 2}}}, {{1, 4}, {2, 1}, {{0, 0}, {4, 4}}},
    {{2, 4}, {3, 2}, {{0, 0}, {1, 4}}}, {{3, 4}, {4, 3}, {{0, 0}, {2, 1}}},
};

// The outline of the frustum as seen from above: at most so many lines.
class Outline
{
public:
    explicit Outline(const GrFrustum& frustum)
    {
        for (const Edge& edge : EDGES)
            if (IsOnOutline(edge, frustum))
                Add(LineOf(edge, frustum));
    }

    std::span<const Line> Lines() const { return {m_lines, m_count}; }

private:
    static bool IsOnOutline(const Edge& edge, const GrFrustum& frustum)
    {
        const Vec3 &p = frustum.corners[edge.ends[0]], &q = frustum.corners[edge.ends[1]];
        const GrPlane &a = frustum.planes[edge.planes[0]], &b = frustum.planes[edge.planes[1]];
        if (p.x == q.x && p.y == q.y)
            return false;
        if ((a.c < 0 && b.c < 0) || (a.c > 0 && b.c > 0))
            return false;

        const float length = Vec3LengthSquared(q - p);
        for (size_t side = 0; side < 2; ++side)
            if (frustum.planes[edge.planes[side]].c == 0)
                for (const uint8_t test : edge.tests[side])
                {
                    const Vec3& corner = frustum.corners[test];
                    if (Vec3LengthSquared(corner - p) > length || Vec3LengthSquared(corner - q) > length)
                        return false;
                }
        return true;
    }

    // Its inner side is where the line's value is negative.
    static Line LineOf(const Edge& edge, const GrFrustum& frustum)
    {
        const Vec3 &p = frustum.corners[edge.ends[0]], &q = frustum.corners[edge.ends[1]];
        const GrPlane &planeA = frustum.planes[edge.planes[0]], &planeB = frustum.planes[edge.planes[1]];
        const Vec2 along = {q.x - p.x, q.y - p.y};
        const Vec2 outwards = {planeA.a + planeB.a, planeA.b + planeB.b};

        Vec2 n = Vec2{-along.y, along.x} * MathFastRsqrt(Vec2LengthSquared(along));
        if ((Vec2Cross(outwards, along) > 0) != (Vec2Cross(n, along) > 0))
            n = -n;
        return {n.x, n.y, -(n.x * p.x + n.y * p.y)};
    }

    void Add(const Line& line)
    {
        // Lines along x bound the rows, not the columns.
        if (line.a == 0 || std::find(m_lines, m_lines + m_count, line) != m_lines + m_count)
            return;
        if (m_count < std::size(m_lines))
            m_lines[m_count++] = line;
    }

    Line m_lines[5];
    size_t m_count = 0;
};

GrCellSpan VisibleColumns(std::span<const Line> outline, float y0, float y1, float lowest, float highest, float width)
{
    constexpr float SLACK = 0.1f;
    float low = lowest, high = highest;
    for (const Line& line : outline)
    {
        // The end of the row where the outline is wider.
        const float y = line.b > 0 ? y0 : y1;
        const float x = (-(line.b * y) - line.c) / line.a;
        if (line.a >= 0)
            high = std::min(high, x);
        else
            low = std::max(low, x);
    }
    if (!ED_CHECK(high + SLACK >= low))
        return {};
    return {MathFloorToInt(low / width), MathCeilToInt(high / width)};
}
}

GrCellRect GrCullGrid(const Vec2& cellSize, int32_t firstRow, std::span<GrCellSpan> rows)
{
    std::fill(rows.begin(), rows.end(), GrCellSpan());
    const GrView* view = GrTransGetCurrentView();
    if (!ED_CHECK(cellSize.x > 0 && cellSize.y > 0) || !view)
        return {};
    GrPerfCount(GR_PERF_CULLS, 1);

    const GrFrustum frustum = GrViewGetFrustum(view);
    Vec2 min = {frustum.corners[0].x, frustum.corners[0].y}, max = min;
    for (const Vec3& corner : frustum.corners)
    {
        min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
        max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
    }
    const GrCellRect cells = {MathFloorToInt(min.x / cellSize.x), MathFloorToInt(min.y / cellSize.y),
                              MathCeilToInt(max.x / cellSize.x), MathCeilToInt(max.y / cellSize.y)};
    if (rows.empty())
        return cells;

    const Outline outline(frustum);
    for (size_t i = 0; i < rows.size(); ++i)
    {
        const int32_t row = firstRow + static_cast<int32_t>(i);
        if (row < cells.y0 || row >= cells.y1)
            continue;
        const float y0 = static_cast<float>(row) * cellSize.y;
        rows[i] = VisibleColumns(outline.Lines(), y0, y0 + cellSize.y, min.x, max.x, cellSize.x);
    }
    return cells;
}
