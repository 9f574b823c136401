// The ground is a grid of triangles, two for each square between four heights. From the seeds on, a flood fill reaches all that
// can be walked; the outline of what it has reached is traced, simplified, and becomes walls.
//
// A square's first triangle lies in its upper left corner, the second one in its lower right corner. Around the map there
// is a border, one square wide, that nobody can walk.
#include "Engine/Path/PathFlood.h"

#include "Base/rtl/Fifo.h"
#include "Base/rtl/GridWalk.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"

#include <cmath>
#include <numbers>
#include <optional>

namespace
{
constexpr float CELL = 96;
constexpr float PER_CELL = 0.010416667f;     // its reciprocal, whose rounding counts
constexpr float DEPTH = 40;                  // who would stand deeper in water can't go there
constexpr int32_t AROUND = 2;                // squares beside a protected one

enum CellFlags : uint32_t
{
    BLOCKED = 0x1,
    STEEP = 0x2,
    REACHED = 0x4,
    PROTECTED = 0x10,     // no simplified wall crosses it
    IS_NEAR = 0x20        // to such a square
};

struct Cell
{
    float angle = 0;     // radians; 0 is level
    uint32_t flags = 0;
};

struct SlopeLimits
{
    float steep, blocked;
    float step;     // between the angles of two neighbours, onto a steep one
};
constexpr SlopeLimits EARLY_LIMITS = {0.5235988f, 0.6108652f, 0.2617994f};     // 30, 35 and 15 degrees
constexpr SlopeLimits LIMITS = {0.6981317f, 0.7853982f, 0.1745329f};           // 40, 45 and 10 degrees
constexpr uint32_t FIRST_VERSION = 2;                                          // with the latter

// --- Outlines ---

// A directed side of a reached triangle, behind which nothing was reached. The triangle lies to its right.
enum Way : uint8_t
{
    EAST = 0,
    WEST = 1,
    NORTH = 2,
    SOUTH = 3,
    NORTH_EAST = 4,
    SOUTH_WEST = 5
};
constexpr uint32_t WAYS = 6;

struct Corner
{
    int32_t column = 0, row = 0;
    bool operator==(const Corner&) const = default;
};
constexpr Corner STEPS[WAYS] = {{1, 0}, {-1, 0}, {0, -1}, {0, 1}, {1, -1}, {-1, 1}};

struct Edge
{
    Corner start;
    Way way;
    int32_t cell;
};

// Around the end of an edge lie six triangles. From the own one on: where they are, in cells and in rows of cells, and the
// way that an edge goes on along each, if the next triangle wasn't reached.
struct Offset
{
    int32_t cells, rows;
};
struct Turn
{
    Offset offsets[6];
    Way ways[5];
};
constexpr Turn TURNS[WAYS] = {
    {{{0, 0}, {1, 0}, {2, 0}, {3, -1}, {2, -1}, {1, -1}}, {SOUTH_WEST, SOUTH, EAST, NORTH_EAST, NORTH}},
    {{{0, 0}, {-1, 0}, {-2, 0}, {-3, 1}, {-2, 1}, {-1, 1}}, {NORTH_EAST, NORTH, WEST, SOUTH_WEST, SOUTH}},
    {{{0, 0}, {1, -1}, {0, -1}, {-1, -1}, {-2, 0}, {-1, 0}}, {EAST, NORTH_EAST, NORTH, WEST, SOUTH_WEST}},
    {{{0, 0}, {-1, 1}, {0, 1}, {1, 1}, {2, 0}, {1, 0}}, {WEST, SOUTH_WEST, SOUTH, EAST, NORTH_EAST}},
    {{{0, 0}, {1, 0}, {2, -1}, {1, -1}, {0, -1}, {-1, 0}}, {SOUTH, EAST, NORTH_EAST, NORTH, WEST}},
    {{{0, 0}, {-1, 0}, {-2, 1}, {-1, 1}, {0, 1}, {1, 0}}, {NORTH, WEST, SOUTH_WEST, SOUTH, EAST}},
};

// A corner of an outline, with the flags of the triangle before it.
struct LoopVertex
{
    Vec2 point;
    uint32_t flags = 0;
};

class Flood
{
public:
    Flood(const PathBuildInput& input, PathBuildEffort& effort)
        : m_limits(input.version >= FIRST_VERSION ? LIMITS : EARLY_LIMITS), m_seaIsGround(input.flags & SEA_IS_GROUND),
          m_columns(static_cast<int32_t>(input.columns) + 2), m_rows(static_cast<int32_t>(input.rows) + 2),
          m_pitch(2 * m_columns), m_origin{input.rect.x0 - CELL, input.rect.y1 + CELL},
          m_cells(static_cast<size_t>(m_pitch) * static_cast<size_t>(m_rows)), m_pending(m_cells.size()),
          m_effort(effort)
    {
        Classify(input);
    }

    void Protect(const Vec2& from, const Vec2& to)
    {
        GridWalk walk(Area(), static_cast<uint32_t>(m_columns), static_cast<uint32_t>(m_rows));
        for (bool isOn = walk.Begin(from, to); isOn && m_protected < MOST_PROTECTED; isOn = walk.Step(), ++m_protected)
            ProtectSquare(walk.Column(), walk.Row());
    }
    void Protect(const Vec2& seed)
    {
        const Rect area = Area();
        const Vec2 inside = {std::clamp(seed.x, area.x0, area.x1), std::clamp(seed.y, area.y0, area.y1)};
        const Vec2 place = ToGrid(inside);
        ProtectSquare(static_cast<int32_t>(place.x), static_cast<int32_t>(place.y));
    }
    void CloseBorder()
    {
        const Cell border = {std::numbers::pi_v<float> / 2, BLOCKED};
        for (int32_t row = 0; row < m_rows; ++row)
            for (int32_t column = 0; column < m_columns; ++column)
                if (row == 0 || row == m_rows - 1 || column == 0 || column == m_columns - 1)
                    m_cells[Index(column, row)] = m_cells[Index(column, row) + 1] = border;
    }

    // Reaches what can be walked from there. False when that was reached before, or nothing can.
    bool Start(const Vec2& seed)
    {
        const Vec2 place = ToGrid(seed);
        if (!(place.x >= 0 && place.y >= 0 && place.x < static_cast<float>(m_columns) &&
              place.y < static_cast<float>(m_rows)))
            return false;
        const auto column = static_cast<int32_t>(place.x), row = static_cast<int32_t>(place.y);
        const bool isSecond = place.x - std::floor(place.x) + (place.y - std::floor(place.y)) > 1;
        const auto start = static_cast<int32_t>(Index(column, row)) + isSecond;
        if (At(start).flags & (BLOCKED | REACHED))
            return false;

        m_open.Push(start);
        while (!m_open.IsEmpty())
        {
            const int32_t index = m_open.Pop();
            Cell& cell = At(index);
            if (cell.flags & REACHED)
                continue;
            cell.flags |= REACHED;
            const int32_t across = index % 2 ? index + m_pitch - 1 : index - m_pitch + 1;
            for (const int32_t next : {index - 1, index + 1, across})
            {
                const Cell& other = At(next);
                const bool isTooSteep = other.flags & STEEP && std::abs(cell.angle - other.angle) >= m_limits.step;
                if (!(other.flags & (BLOCKED | REACHED)) && !isTooSteep)
                    m_open.Push(next);
            }
        }
        return true;
    }

    // The outlines of all that was reached.
    void Trace(std::vector<PathBuildSegment>& walls)
    {
        std::vector<Edge> edges;
        for (const int32_t kind : {0, 1})
            for (int32_t row = 1; row < m_rows - 1; ++row)
                for (int32_t column = 1; column < m_columns - 1; ++column)
                    AddEdges(column, row, kind, edges);
        for (const Edge& first : edges)
            if (Take(first))
                AddWalls(TraceLoop(first), walls);
    }

private:
    static constexpr uint32_t SEA_IS_GROUND = 0x1;     // of the map's flags

    // Doors are a few squares wide; but a map may have a million that are as wide as itself.
    static constexpr uint32_t MOST_PROTECTED = 2'000'000;

    size_t Index(int32_t column, int32_t row) const { return static_cast<size_t>(row * m_pitch + 2 * column); }
    Cell& At(int32_t index) { return m_cells[static_cast<size_t>(index)]; }
    const Cell& At(int32_t index) const { return m_cells[static_cast<size_t>(index)]; }
    Rect Area() const
    {
        return {m_origin.x, m_origin.y - CELL * static_cast<float>(m_rows),
                m_origin.x + CELL * static_cast<float>(m_columns), m_origin.y};
    }
    Vec2 ToGrid(const Vec2& point) const
    {
        return {(point.x - m_origin.x) * PER_CELL, (m_origin.y - point.y) * PER_CELL};
    }

    // --- Slopes ---

    void Classify(const PathBuildInput& input)
    {
        const auto heightAt = [&](int32_t column, int32_t row)
        { return input.heights[static_cast<size_t>(row) * input.columns + static_cast<size_t>(column)]; };
        const int32_t lastColumn = m_columns - 2, lastRow = m_rows - 2;     // which repeat those before them
        for (int32_t row = 1; row < lastRow; ++row)
        {
            for (int32_t column = 1; column < lastColumn; ++column)
            {
                const Vec3 a = {0, 0, heightAt(column - 1, row - 1)}, b = {CELL, 0, heightAt(column, row - 1)},
                           c = {0, -CELL, heightAt(column - 1, row)}, d = {CELL, -CELL, heightAt(column, row)};
                m_cells[Index(column, row)] = Classify(a, b, c);
                m_cells[Index(column, row) + 1] = Classify(b, d, c);
            }
            if (lastColumn > 1)
                std::copy_n(&m_cells[Index(lastColumn - 1, row)], 2, &m_cells[Index(lastColumn, row)]);
        }
        if (lastRow > 1)
            std::copy_n(&m_cells[Index(0, lastRow - 1)], m_pitch, &m_cells[Index(0, lastRow)]);
    }

    // Heights grow downward.
    Cell Classify(const Vec3& p, const Vec3& q, const Vec3& r) const
    {
        const Vec3 normal = Vec3Normalize(Vec3Cross(r - q, p - q));
        // The same on every machine, which the functions for floats aren't.
        const double upward = std::clamp(-double{normal.z}, -1.0, 1.0);
        Cell cell = {static_cast<float>(std::acos(upward))};
        const bool isDeep = p.z > DEPTH && q.z > DEPTH && r.z > DEPTH;
        if (m_seaIsGround && p.z >= 0)
            return cell;
        if (isDeep || !(cell.angle <= m_limits.blocked))
            cell.flags = BLOCKED;
        else if (cell.angle > m_limits.steep)
            cell.flags = STEEP;
        return cell;
    }

    void ProtectSquare(int32_t column, int32_t row)
    {
        for (int32_t y = std::max(row - AROUND, 0); y <= std::min(row + AROUND, m_rows - 1); ++y)
            for (int32_t x = std::max(column - AROUND, 0); x <= std::min(column + AROUND, m_columns - 1); ++x)
                for (const size_t kind : {0, 1})
                    m_cells[Index(x, y) + kind].flags |= IS_NEAR;
        if (column < m_columns && row < m_rows)
            for (const size_t kind : {0, 1})
                m_cells[Index(column, row) + kind].flags = PROTECTED | IS_NEAR;
    }

    // --- Tracing ---

    void AddEdges(int32_t column, int32_t row, int32_t kind, std::vector<Edge>& edges)
    {
        const int32_t cell = static_cast<int32_t>(Index(column, row)) + kind;
        if (!(At(cell).flags & REACHED))
            return;
        const auto add = [&](Way way, int32_t behind, const Corner& start)
        {
            if (At(behind).flags & REACHED)
                return;
            edges.push_back({start, way, cell});
            m_pending[static_cast<size_t>(cell)] |= static_cast<uint8_t>(1u << way);
        };
        if (kind == 0)
        {
            add(SOUTH_WEST, cell + 1, {column + 1, row});
            add(NORTH, cell - 1, {column, row + 1});
            add(EAST, cell - m_pitch + 1, {column, row});
        }
        else
        {
            add(SOUTH, cell + 1, {column + 1, row});
            add(NORTH_EAST, cell - 1, {column, row + 1});
            add(WEST, cell + m_pitch - 1, {column + 1, row + 1});
        }
    }

    // False when the edge belongs to a loop already.
    bool Take(const Edge& edge)
    {
        uint8_t& pending = m_pending[static_cast<size_t>(edge.cell)];
        const auto bit = static_cast<uint8_t>(1u << edge.way);
        const bool isThere = pending & bit;
        pending &= static_cast<uint8_t>(~bit);
        return isThere;
    }

    static Corner EndOf(const Edge& edge)
    {
        return {edge.start.column + STEPS[edge.way].column, edge.start.row + STEPS[edge.way].row};
    }

    // With its reached triangles to the right; the last vertex is the first one again.
    std::vector<LoopVertex> TraceLoop(const Edge& first)
    {
        std::vector<LoopVertex> loop = {{ToWorld(first.start)}};
        Edge edge = first;
        do
        {
            const Corner end = EndOf(edge);
            loop.push_back({ToWorld(end), At(edge.cell).flags});
            edge = Next(edge, end);
        } while (Take(edge));
        return loop;
    }

    Edge Next(const Edge& edge, const Corner& end) const
    {
        const Turn& turn = TURNS[edge.way];
        const auto cellAt = [&](const Offset& offset) { return edge.cell + offset.cells + offset.rows * m_pitch; };
        uint32_t i = 0;
        while (i + 1 < std::size(turn.ways) && At(cellAt(turn.offsets[i + 1])).flags & REACHED)
            ++i;
        return {end, turn.ways[i], cellAt(turn.offsets[i])};
    }

    Vec2 ToWorld(const Corner& corner) const
    {
        return {m_origin.x + CELL * static_cast<float>(corner.column),
                m_origin.y - CELL * static_cast<float>(corner.row)};
    }

    void AddWalls(const std::vector<LoopVertex>& loop, std::vector<PathBuildSegment>& walls) const;

    // --- Simplifying ---

    std::vector<LoopVertex> CutCorners(const std::vector<LoopVertex>& loop) const;
    bool IsChord(std::span<const LoopVertex> part) const;
    bool CrossesProtected(const Vec2& from, const Vec2& to) const;

    SlopeLimits m_limits;
    bool m_seaIsGround;
    int32_t m_columns, m_rows;     // of squares, with the border
    int32_t m_pitch;               // of a row of cells
    Vec2 m_origin;
    std::vector<Cell> m_cells;
    uint32_t m_protected = 0;
    std::vector<uint8_t> m_pending;     // a bit for each Way: edges of a cell that no loop has yet
    Fifo<int32_t> m_open;
    PathBuildEffort& m_effort;
};

constexpr float FARTHEST_SQUARED = 136 * 136;     // of a vertex that a wall passes by
constexpr float MOST_TOGETHER = 300;              // of the distances of all of them
constexpr uint32_t MOST_REJECTED = 7;             // chords in a row
constexpr size_t LEAST_VERTICES = 4;

// Whether a wall can go from the first vertex to the last. It may only cut off what wasn't reached.
bool Flood::IsChord(std::span<const LoopVertex> part) const
{
    const Vec2 start = part.front().point, chord = part.back().point - start;
    const float reciprocal = MathFastReciprocal(Vec2LengthSquared(chord));
    std::optional<bool> crossesProtected;
    float together = 0;
    for (const LoopVertex& vertex : part.subspan(1, part.size() - 2))
    {
        const Vec2 offset = vertex.point - start;
        if (Vec2Cross(chord, offset) < 0)
            return false;
        const float place = std::clamp(Vec2Dot(chord, offset) * reciprocal, 0.0f, 1.0f);
        const float squared = Vec2LengthSquared(offset - place * chord);
        together += std::sqrt(squared);
        if (squared > FARTHEST_SQUARED || together > MOST_TOGETHER)
            return false;
        if (vertex.flags & IS_NEAR)
        {
            if (!crossesProtected)
                crossesProtected = CrossesProtected(start, part.back().point);
            if (*crossesProtected)
                return false;
        }
    }
    return true;
}

bool Flood::CrossesProtected(const Vec2& from, const Vec2& to) const
{
    GridWalk walk(Area(), static_cast<uint32_t>(m_columns), static_cast<uint32_t>(m_rows));
    for (bool isOn = walk.Begin(from, to); isOn; isOn = walk.Step())
    {
        const size_t cell = Index(walk.Column(), walk.Row());
        if ((m_cells[cell].flags | m_cells[cell + 1].flags) & PROTECTED)
            return true;
    }
    return false;
}

// Replaces steps by long straight walls.
std::vector<LoopVertex> Flood::CutCorners(const std::vector<LoopVertex>& loop) const
{
    constexpr size_t verticesOfStep = 8;     // that are looked at in the time of a step
    std::vector<LoopVertex> result = {loop.front()};
    for (size_t anchor = 0; anchor + 1 < loop.size();)
    {
        size_t chosen = anchor + 1;
        uint32_t rejected = 0;
        for (size_t end = anchor + 2; end < loop.size() && rejected < MOST_REJECTED; ++end)
        {
            m_effort.steps += 1 + (end - anchor) / verticesOfStep;
            if (IsChord(std::span(loop).subspan(anchor, end + 1 - anchor)))
            {
                chosen = end;
                rejected = 0;
            }
            else
                ++rejected;
        }
        anchor = chosen;

        const LoopVertex& next = loop[chosen];
        const Vec2 last = result.back().point;
        if (next.point == last)
            continue;
        const bool goesOn =
            result.size() > 1 && Vec2Cross(result[result.size() - 2].point - last, last - next.point) == 0;
        if (goesOn)
            result.pop_back();
        result.push_back(next);
    }
    return result;
}

// Moves the tips of narrow corners back to where the shorter of their sides would be upright on the longer one.
void BluntCorners(std::vector<LoopVertex>& loop)
{
    constexpr float narrow = 0.75f, sharp = 0.49999997f;     // squares of cosines
    for (size_t i = 1; i + 1 < loop.size(); ++i)
    {
        Vec2& tip = loop[i].point;
        const Vec2 back = loop[i - 1].point - tip, on = loop[i + 2 < loop.size() ? i + 1 : 0].point - tip;
        const float dot = Vec2Dot(back, on), backSquared = Vec2LengthSquared(back), onSquared = Vec2LengthSquared(on);
        if (!(dot > 0))
            continue;
        const float squaredCosine = dot * dot / (onSquared * backSquared);
        const bool isShort = backSquared <= FARTHEST_SQUARED || onSquared <= FARTHEST_SQUARED;
        if (!(squaredCosine > narrow || (squaredCosine > sharp && isShort)))
            continue;
        const Vec2 moved = tip + (onSquared < backSquared ? back * (dot / backSquared) : on * (dot / onSquared));
        tip = {MathRoundF(moved.x), MathRoundF(moved.y)};
    }
}

void Flood::AddWalls(const std::vector<LoopVertex>& loop, std::vector<PathBuildSegment>& walls) const
{
    if (loop.size() <= 2)
        return;
    std::vector<LoopVertex> simple = CutCorners(loop);
    if (simple.size() < LEAST_VERTICES)
        return;
    BluntCorners(simple);
    const auto [first, last] = std::ranges::unique(simple, {}, &LoopVertex::point);
    simple.erase(first, last);
    if (simple.size() < LEAST_VERTICES)
        return;
    const auto at = [&](size_t i) { return PathVertex{simple[i].point.x, simple[i].point.y}; };
    for (size_t i = 1; i < simple.size(); ++i)
        walls.push_back(PathBuildSegment::Between(at(i - 1), at(i)));
}
}

bool PathFloodTerrain(const PathBuildInput& input, std::span<const Vec2> seeds, std::span<const Vec2> connections,
                      PathBuildEffort& effort, std::vector<PathBuildSegment>& walls)
{
    if (!input.columns || !input.rows || input.heights.size() < size_t{input.columns} * input.rows)
        return false;
    Flood flood(input, effort);
    for (size_t i = 1; i < connections.size(); i += 2)
        flood.Protect(connections[i - 1], connections[i]);
    for (const Vec2& seed : seeds)
        flood.Protect(seed);
    flood.CloseBorder();
    // Each seed gives the outlines of all ground that was reached before it, too. Repeated walls add nothing, but their number
    // decides the order.
    std::vector<PathBuildSegment> outlines;
    for (const Vec2& seed : seeds)
    {
        if (walls.size() > PATH_MOST_WALLS || effort.IsTooMuch())     // the map is refused
            break;
        if (flood.Start(seed))
        {
            outlines.clear();
            flood.Trace(outlines);
        }
        walls.insert(walls.end(), outlines.begin(), outlines.end());
    }
    PathShuffle(walls, 0);
    return !walls.empty();
}

void PathRasterizeMap(std::span<const PathTrapezoid> trapezoids, const Rect& map, PathWalkGrid& grid)
{
    for (const PathTrapezoid& trapezoid : trapezoids)
    {
        const float top = map.y1 - trapezoid.y[PATH_TOP], bottom = map.y1 - trapezoid.y[PATH_BOTTOM];
        if (!(top < bottom))
            continue;
        const auto xAt = [&](uint32_t side, float y)
        {
            const float share = (y - top) / (bottom - top);
            return std::lerp(trapezoid.x[PATH_TOP][side], trapezoid.x[PATH_BOTTOM][side], share) - map.x0;
        };
        for (float y = top; y < bottom; y += CELL)
        {
            const float left = xAt(PATH_LEFT, y), right = xAt(PATH_RIGHT, y), row = std::floor(y / CELL);
            if (row < 0 || row >= static_cast<float>(grid.rows) || right < left)
                continue;
            // As many cells as the width has, from the first on.
            const float first = std::floor(left / CELL), end = first + std::floor((right - left) / CELL) + 1;
            const auto column = [&](float x)
            { return static_cast<size_t>(std::clamp(x, 0.0f, static_cast<float>(grid.columns))); };
            const auto cells = grid.cells.begin() + static_cast<ptrdiff_t>(static_cast<size_t>(row) * grid.columns);
            std::fill(cells + static_cast<ptrdiff_t>(column(first)), cells + static_cast<ptrdiff_t>(column(end)),
                      uint8_t{0});
        }
    }
}
