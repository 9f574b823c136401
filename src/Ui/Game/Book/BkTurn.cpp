#include "Ui/Game/Book/BkTurn.h"

#include "Base/rtl/Types.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float SLOW = 0.15f, FAST = 0.1f;     // smoothing, in seconds
constexpr int32_t RIFFLED = 3;                 // pages at the end of a jump
}

float BkFoldAlpha(float edge)
{
    constexpr float AROUND = 20, FADE = 64;
    return std::clamp(std::min(edge - AROUND, BK_WIDTH - AROUND - edge) / FADE, 0.0f, 1.0f);
}

BkTurn::Zone BkTurn::FindZone(Vec2 point)
{
    struct Area
    {
        float x0, y0, x1, y1;
    };
    constexpr float CORNER = 64, MIDDLE = BK_WIDTH / 2;
    constexpr Area AREAS[] = {{0, 0, CORNER, CORNER},
                              {BK_WIDTH - CORNER, 0, BK_WIDTH, CORNER},
                              {0, BK_HEIGHT - CORNER, CORNER, BK_HEIGHT},
                              {BK_WIDTH - CORNER, BK_HEIGHT - CORNER, BK_WIDTH, BK_HEIGHT},
                              {0, 0, MIDDLE, BK_HEIGHT},
                              {MIDDLE, 0, BK_WIDTH, BK_HEIGHT}};
    const auto area = std::ranges::find_if(
        AREAS, [=](const Area& a) { return point.x >= a.x0 && point.x < a.x1 && point.y >= a.y0 && point.y < a.y1; });
    return Zone(area - std::begin(AREAS));
}

bool BkTurn::IsStill() const
{
    return m_current == m_target && m_grabbed == Zone::NONE && m_edge.current == m_edge.target;
}

void BkTurn::SetCount(uint32_t pages)
{
    m_count = static_cast<int32_t>(pages);
    const int32_t last = std::max(m_count - 1, 0);
    if (std::max(m_current, m_target) > last || m_turningTo > last)
        GoTo(static_cast<uint32_t>(std::min(m_current, last)), true);
}

// Every page is turned from its own edge, unless one turns already.
void BkTurn::Begin(BkDirection direction, bool keepsEdge)
{
    const bool isForward = direction == BkDirection::FORWARD;
    m_direction = direction;
    m_turningTo = m_current + (isForward ? 1 : -1);
    if (!keepsEdge)
        m_edge = {m_edge.smoothTime, isForward ? BK_WIDTH : 0, 0, 0};
    m_edge.target = isForward ? 0 : BK_WIDTH;
}

void BkTurn::GoTo(uint32_t page, bool isAtOnce)
{
    const auto wanted = static_cast<int32_t>(page);
    if (wanted >= std::max(m_count, 1))
        return;
    const bool isTurning = m_edge.current != m_edge.target;
    m_target = wanted;
    m_grabbed = Zone::NONE;
    m_soundsEachPage = false;
    if (isAtOnce || m_target == m_current)
    {
        m_current = m_target;
        m_turningTo = -1;
        m_direction = BkDirection::NONE;
        m_edge = {m_edge.smoothTime};
        return;
    }
    const BkDirection direction = m_target > m_current ? BkDirection::FORWARD : BkDirection::BACK;
    m_soundsEachPage = std::abs(m_target - m_current) < RIFFLED;
    Play(m_soundsEachPage ? TURNS : RIFFLES);
    m_edge.smoothTime = FAST;
    Begin(direction, isTurning && direction == m_direction);
}

void BkTurn::JumpTo(uint32_t page)
{
    const auto wanted = static_cast<int32_t>(page);
    if (wanted >= m_count)
        return;
    if (std::abs(wanted - m_current) > RIFFLED)
        GoTo(static_cast<uint32_t>(wanted > m_current ? wanted - RIFFLED : wanted + RIFFLED), true);
    GoTo(page, false);
}

// --- The mouse ---

void BkTurn::Grab(Vec2 point, uint32_t now)
{
    const Zone zone = FindZone(point);
    if (m_current != m_target || zone == Zone::NONE || (IsForward(zone) ? m_current + 1 >= m_count : m_current == 0))
        return;
    m_edge.smoothTime = SLOW;
    Begin(IsForward(zone) ? BkDirection::FORWARD : BkDirection::BACK);
    m_grabbed = zone;
    m_grabTime = now;
    Drag(point);
}

void BkTurn::Drag(Vec2 point)
{
    if (m_grabbed != Zone::NONE)
        m_edge.target = std::clamp(point.x, 0.0f, BK_WIDTH);
}

// A click on a corner turns the page; else it must have come far enough.
void BkTurn::Release(Vec2 point, uint32_t now)
{
    constexpr float BACK_FROM = 179.2f, FORWARD_FROM = 332.8f;
    constexpr int32_t QUICK = 1000;     // ms
    if (m_grabbed == Zone::NONE)
        return;
    const bool isForward = m_direction == BkDirection::FORWARD;
    const bool isCorner = m_grabbed < Zone::LEFT && FindZone(point) == m_grabbed;
    const bool isDone = isCorner || (isForward ? point.x < FORWARD_FROM : point.x > BACK_FROM);
    m_grabbed = Zone::NONE;
    m_target = isDone ? m_turningTo : m_current;
    m_edge.target = isForward == isDone ? 0 : BK_WIDTH;
    Play(isDone && TimeDiff(now, m_grabTime) < QUICK ? TURNS : FALLS);
}

void BkTurn::Update(float seconds)
{
    if (m_edge.current != m_edge.target)
    {
        SmoothValueUpdate(m_edge, seconds);
        if (std::abs(m_edge.current - m_edge.target) < 1)
            m_edge.current = m_edge.target;
    }
    if (m_edge.current != m_edge.target || m_grabbed != Zone::NONE)
        return;
    if (m_current == m_target)
    {
        m_turningTo = -1;     // it fell back
        return;
    }
    m_current += m_target > m_current ? 1 : -1;
    if (m_current == m_target)
    {
        m_turningTo = -1;
        return;
    }
    if (m_soundsEachPage)
        Play(TURNS);
    Begin(m_target > m_current ? BkDirection::FORWARD : BkDirection::BACK);
}
