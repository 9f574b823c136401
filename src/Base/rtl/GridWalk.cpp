#include "Base/rtl/GridWalk.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Polygon.h"

#include <cmath>
#include <limits>

namespace
{
int32_t CellAt(float distance, float size, int32_t count)
{
    return std::clamp(static_cast<int32_t>(std::floor(distance / size)), 0, count - 1);
}
}

GridWalk::GridWalk(const Rect& rect, uint32_t columns, uint32_t rows)
    : m_rect(rect), m_columns(static_cast<int32_t>(columns)), m_rows(static_cast<int32_t>(rows)),
      m_cellWidth((rect.x1 - rect.x0) / static_cast<float>(columns)),
      m_cellHeight((rect.y1 - rect.y0) / static_cast<float>(rows)), m_endColumn(m_columns), m_endRow(m_rows)
{
    if (!ED_CHECK(columns > 0 && rows > 0 && m_cellWidth > 0 && m_cellHeight > 0))
        m_columns = m_rows = 0;     // where no walk can start
}

bool GridWalk::Begin(const Vec2& from, const Vec2& to)
{
    m_direction = to - from;
    m_remaining = std::sqrt(Vec2LengthSquared(m_direction));
    if (m_remaining > 0)
        m_direction /= m_remaining;
    return Start(from);
}

bool GridWalk::BeginRay(const Vec2& from, const Vec2& direction, const Rect& clip)
{
    m_direction = direction;
    m_remaining = std::numeric_limits<float>::infinity();
    const Rect shared = RectClip(clip, m_rect);
    if (m_columns == 0 || !RectIsValid(shared))
        return false;
    m_firstColumn = static_cast<int32_t>(std::floor((shared.x0 - m_rect.x0) / m_cellWidth));
    m_firstRow = static_cast<int32_t>(std::floor((m_rect.y1 - shared.y1) / m_cellHeight));
    m_endColumn = std::min(static_cast<int32_t>(std::ceil((shared.x1 - m_rect.x0) / m_cellWidth)), m_columns);
    m_endRow = std::min(static_cast<int32_t>(std::ceil((m_rect.y1 - shared.y0) / m_cellHeight)), m_rows);
    return Start(from);
}

bool GridWalk::Start(const Vec2& from)
{
    m_point = from;
    if (m_columns == 0 || (!RectContainsPoint(m_rect, from) && !Enter()))
        return false;

    m_point.x = std::clamp(m_point.x, m_rect.x0, m_rect.x1);
    m_point.y = std::clamp(m_point.y, m_rect.y0, m_rect.y1);
    m_column = CellAt(m_point.x - m_rect.x0, m_cellWidth, m_columns);
    m_row = CellAt(m_rect.y1 - m_point.y, m_cellHeight, m_rows);
    m_cell = {m_rect.x0 + static_cast<float>(m_column) * m_cellWidth,
              m_rect.y1 - static_cast<float>(m_row + 1) * m_cellHeight,
              m_rect.x0 + static_cast<float>(m_column + 1) * m_cellWidth,
              m_rect.y1 - static_cast<float>(m_row) * m_cellHeight};
    return IsAllowed();
}

// Moves the point to where its way first meets the grid's outline.
bool GridWalk::Enter()
{
    const float width = m_rect.x1 - m_rect.x0;
    const float height = m_rect.y1 - m_rect.y0;
    const Edge outline[] = {
        {{m_rect.x0, m_rect.y1}, {width, 0}},
        {{m_rect.x1, m_rect.y0}, {-width, 0}},
        {{m_rect.x1, m_rect.y1}, {0, -height}},
        {{m_rect.x0, m_rect.y0}, {0, height}},
    };
    float nearest = m_remaining;
    bool hasHit = false;
    for (const Edge& edge : outline)
    {
        float distance, place;
        if (MathIntersectLines2d(m_point, m_direction, edge.start, edge.along, distance, place) && place >= 0 &&
            place <= 1 && distance >= 0 && distance <= nearest)
        {
            nearest = distance;
            hasHit = true;
        }
    }
    if (!hasHit)
        return false;
    m_point += m_direction * nearest;
    m_remaining -= nearest;
    return true;
}

bool GridWalk::IsAllowed() const
{
    return m_column >= m_firstColumn && m_column < m_endColumn && m_row >= m_firstRow && m_row < m_endRow;
}

// Moves the point to the edge, if it is met within what remains of the way.
bool GridWalk::Cross(const Edge& edge)
{
    float distance, place;
    if (!MathIntersectLines2d(m_point, m_direction, edge.start, edge.along, distance, place) || place < 0 ||
        place > 1 || distance < 0 || distance > m_remaining)
        return false;
    m_point += m_direction * distance;
    m_remaining -= distance;
    return true;
}

bool GridWalk::Move(int32_t columns, int32_t rows)
{
    m_column += columns;
    m_row += rows;
    const float x = static_cast<float>(columns) * m_cellWidth;
    const float y = static_cast<float>(-rows) * m_cellHeight;
    m_cell += {x, y, x, y};
    return IsAllowed();
}

bool GridWalk::Step()
{
    if (m_direction.y > 0 && Cross({{m_cell.x0, m_cell.y1}, {m_cellWidth, 0}}))
        return Move(0, -1);
    if (m_direction.y < 0 && Cross({{m_cell.x1, m_cell.y0}, {-m_cellWidth, 0}}))
        return Move(0, 1);
    if (m_direction.x > 0 && Cross({{m_cell.x1, m_cell.y1}, {0, -m_cellHeight}}))
        return Move(1, 0);
    if (m_direction.x < 0 && Cross({{m_cell.x0, m_cell.y0}, {0, m_cellHeight}}))
        return Move(-1, 0);
    return false;
}
