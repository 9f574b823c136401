// A shadow over a picture that goes away like the hand of a clock moves, from twelve o'clock on.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

class GmClock
{
public:
    // Over the rectangle, all of it at first. The model follows this clock.
    Owned<HGrModel> CreateModel(const Rect& rect);

    void Set(float elapsed, float total);
    bool Advance(float seconds);     // false when the time is over

private:
    void Rebuild();

    Owned<HGrDynaset> m_shadow;
    Rect m_rect{};
    float m_elapsed = 0, m_total = 0;
};
