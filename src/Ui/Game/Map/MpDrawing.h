// Lines and signals on the map that a party shares: what the others draw, and what the own mouse does.
#pragma once

#include "Events/CharEvents.h"
#include "Ui/Game/Map/MpScale.h"
#include "Ui/Game/Map/MpSigns.h"

#include <vector>

class MpDrawing
{
public:
    void Take(const CompassDrawn& in);
    void Take(const CompassPinged& in);

    // The own pen. A click without a way is a signal.
    void Begin(const MpScale& scale, Vec2 screen);
    void Move(const MpScale& scale, Vec2 screen);
    void End();

    void Fade(float seconds);
    void Add(MpSigns& signs, const MpScale& scale) const;

private:
    struct Line     // a signal has no length
    {
        Vec2 from, to;
        float seconds;
    };
    void Draw(Vec2 from, Vec2 to);
    void Send(size_t kept);

    std::vector<Line> m_lines;
    std::vector<CompassPoint> m_drawn;     // by the mouse, and not yet sent
    bool m_isDrawing = false;
    bool m_isLong = false;     // a piece of the line is sent already
    uint32_t m_stroke = 0;
    Vec2 m_pen;     // on the screen
};
