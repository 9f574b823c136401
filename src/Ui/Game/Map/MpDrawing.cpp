#include "Ui/Game/Map/MpDrawing.h"

#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float SECONDS = 5;     // that a line stays
constexpr size_t MOST = 2000;
constexpr float STEP = 16;     // between the points that the server passes on

Vec2 PointOf(const CompassPoint& point)
{
    return {static_cast<float>(point.x) * STEP, static_cast<float>(point.y) * STEP};
}
}

// --- What the party draws ---

void MpDrawing::Take(const CompassDrawn& in)
{
    for (size_t i = 1; i < in.points.size(); ++i)
        Draw(PointOf(in.points[i - 1]), PointOf(in.points[i]));
}

void MpDrawing::Take(const CompassPinged& in)
{
    Draw(PointOf(in.point), PointOf(in.point));
}

void MpDrawing::Draw(Vec2 from, Vec2 to)
{
    if (m_lines.size() < MOST)
        m_lines.push_back({from, to, SECONDS});
}

void MpDrawing::Fade(float seconds)
{
    for (Line& line : m_lines)
        line.seconds -= seconds;
    std::erase_if(m_lines, [](const Line& line) { return line.seconds <= 0; });
}

void MpDrawing::Add(MpSigns& signs, const MpScale& scale) const
{
    constexpr float WIDTH = 3, SIGNAL = 26;
    constexpr uint32_t COLOR = 0xFFF0B040;
    for (const Line& line : m_lines)
        if (!scale.Shows(line.from) || !scale.Shows(line.to))
            continue;
        else if (line.from == line.to)
            signs.Add(MpSign::SIGNAL, scale.ToScreen(line.from), SIGNAL * (1 + 0.25f * std::sin(line.seconds * 8)));
        else
            signs.AddLine(scale.ToScreen(line.from), scale.ToScreen(line.to), WIDTH, COLOR);
}

// --- The own pen ---

void MpDrawing::Begin(const MpScale& scale, Vec2 screen)
{
    ++m_stroke;
    m_isDrawing = true;
    m_isLong = false;
    m_drawn.clear();
    Move(scale, screen);
}

void MpDrawing::Move(const MpScale& scale, Vec2 screen)
{
    constexpr float SHORTEST = 4;
    constexpr size_t PIECE = 16;
    if (!m_isDrawing || (!m_drawn.empty() && Vec2LengthSquared(screen - m_pen) < SHORTEST * SHORTEST))
        return;
    m_pen = screen;
    const Vec2 point = scale.ToWorld(screen) / STEP;
    const auto cell = [](float value) { return static_cast<int32_t>(std::clamp(value, -32768.0f, 32767.0f)); };
    const CompassPoint drawn = {cell(point.x), cell(point.y)};
    if (!m_drawn.empty())
    {
        const Vec2 from = PointOf(m_drawn.back()), to = PointOf(drawn);
        if (from == to)     // it would be a signal
            return;
        Draw(from, to);     // at once: the server passes it on only in pieces
    }
    m_drawn.push_back(drawn);
    if (m_drawn.size() < PIECE)
        return;
    Send(1);
    m_isLong = true;
}

void MpDrawing::End()
{
    if (std::exchange(m_isDrawing, false) && (m_drawn.size() > 1 || !m_isLong))     // else it would be a signal
        Send(0);
}

// Each piece begins where the one before has ended.
void MpDrawing::Send(size_t kept)
{
    CharCliCompassSendDrawing(m_stroke, m_drawn);
    m_drawn.erase(m_drawn.begin(), m_drawn.end() - static_cast<ptrdiff_t>(kept));
}
