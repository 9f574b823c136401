#include "Engine/Agent/agint.h"

namespace
{
constexpr int32_t MOST_COLUMNS = 256;     // also rows: larger maps than any there is
constexpr float LONGEST_MS = 60000;       // until one looks again
constexpr float MOST_CELL = 1 << 20;      // so that whatever comes fits an integer

int32_t CellOf(float rounded)
{
    return static_cast<int32_t>(std::clamp(rounded, -MOST_CELL, MOST_CELL));
}
}

AgCells AgMapCellRect(const Vec2& point, float radius)
{
    const auto first = [radius](float at) { return CellOf(std::ceil((at - radius) / AG_CELL_SIZE) - 1); };
    const auto end = [radius](float at) { return CellOf(std::floor((at + radius) / AG_CELL_SIZE) + 1); };
    return {first(point.x), first(point.y), end(point.x), end(point.y)};
}

Rect AgCellsToWorld(const AgCells& cells)
{
    return Rect{static_cast<float>(cells.x0), static_cast<float>(cells.y0), static_cast<float>(cells.x1),
                static_cast<float>(cells.y1)} *
           Rect{AG_CELL_SIZE, AG_CELL_SIZE, AG_CELL_SIZE, AG_CELL_SIZE};
}

void AgMap::Resize(const Rect& world)
{
    const auto cell = [](float at) { return CellOf(std::floor(at / AG_CELL_SIZE)); };
    m_cells = {cell(world.x0), cell(world.y0), cell(world.x1) + 1, cell(world.y1) + 1};
    m_cells.x1 = std::clamp(m_cells.x1, m_cells.x0, m_cells.x0 + MOST_COLUMNS);
    m_cells.y1 = std::clamp(m_cells.y1, m_cells.y0, m_cells.y0 + MOST_COLUMNS);
    const auto count = static_cast<size_t>((m_cells.x1 - m_cells.x0) * (m_cells.y1 - m_cells.y0));
    for (std::vector<BitSet>& layer : m_layers)
        layer.assign(count, BitSet());
}

AgCells AgMap::Clip(const AgCells& cells) const
{
    const auto x = [this](int32_t at) { return std::clamp(at, m_cells.x0, m_cells.x1); };
    const auto y = [this](int32_t at) { return std::clamp(at, m_cells.y0, m_cells.y1); };
    return {x(cells.x0), y(cells.y0), x(cells.x1), y(cells.y1)};
}

template <typename Proc>
void AgMap::ForEach(const AgCells& cells, Proc proc) const
{
    for (int32_t y = cells.y0; y < cells.y1; ++y)
        for (int32_t x = cells.x0; x < cells.x1; ++x)
            proc(static_cast<size_t>((y - m_cells.y0) * (m_cells.x1 - m_cells.x0) + x - m_cells.x0));
}

bool AgMap::Move(size_t layer, AgentId agent, AgCells& covered, const AgCells& cells)
{
    const AgCells clipped = Clip(cells);
    if (clipped == covered || (clipped.IsEmpty() && covered.IsEmpty()))
        return false;
    std::vector<BitSet>& sets = m_layers[layer];
    ForEach(covered, [&](size_t cell) { sets[cell].SetBits(IdNumber(agent), 1, 0); });
    ForEach(clipped, [&](size_t cell) { sets[cell].SetBits(IdNumber(agent), 1, 1); });
    covered = clipped;
    return true;
}

void AgMap::Query(size_t layer, const AgCells& cells, BitSet& agents) const
{
    agents.FromBytes(nullptr, 0);
    ForEach(Clip(cells), [&](size_t cell) { agents.Or(m_layers[layer][cell]); });
}

float AgAgent::CoveredRadius() const
{
    return AG_TYPE_SPACING / 2 + radius;
}

bool AgAgent::UpdateFootprint()
{
    crossingTime = 0;
    const Vec2 p = Position().Point();
    const float r = CoveredRadius();
    const AgCells cells = IsRemoved() ? AgCells() : AgMapCellRect(p, r);
    const bool isObstacle = !(flags & AG_PASSABLE);
    const bool moved = set.map.Move(0, id, covered[0], isObstacle ? cells : AgCells());
    const bool noticesOthers = set.map.Move(1, id, covered[1], cells);
    if (IsRemoved() || motion.velocity == Vec2())
        return moved || noticesOthers;

    // When its square touches the edge that it goes to.
    const Rect edges = AgCellsToWorld(cells);
    const auto milliseconds = [r](float at, float velocity, float low, float high)
    {
        if (velocity == 0)
            return LONGEST_MS;
        const float way = velocity > 0 ? high - at - r : at - r - low;
        return std::min(std::max(way, 0.0f) / std::abs(velocity) * 1000, LONGEST_MS);
    };
    const float soonest = std::min(milliseconds(p.x, motion.velocity.x, edges.x0, edges.x1),
                                   milliseconds(p.y, motion.velocity.y, edges.y0, edges.y1));
    crossingTime = AgEventTime(Now() + std::max(static_cast<TimeMs>(std::ceil(soonest)), 1u));
    return moved || noticesOthers;
}
