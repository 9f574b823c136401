#include "Ui/Frame/Margins.h"

#include "Ui/Frame/FrInt.h"

namespace
{
// One direction, since both follow the same rules.
struct Axis
{
    uint32_t near, far, fill, cut;     // of MarginsFlags
    uint32_t fixed, most, least;       // of MarginsLimitFlags
    float MarginsConstraints::*limit;
    float FrArea::*length;
    float Rect::*from;
    float Rect::*to;
};
constexpr Axis AXES[] = {
    {MARGINS_LEFT, MARGINS_RIGHT, MARGINS_FILL_WIDTH, MARGINS_CUT_WIDTH, MARGINS_WIDTH, MARGINS_MOST_WIDTH,
     MARGINS_LEAST_WIDTH, &MarginsConstraints::width, &FrArea::width, &Rect::x0, &Rect::x1},
    {MARGINS_BOTTOM, MARGINS_TOP, MARGINS_FILL_HEIGHT, MARGINS_CUT_HEIGHT, MARGINS_HEIGHT, MARGINS_MOST_HEIGHT,
     MARGINS_LEAST_HEIGHT, &MarginsConstraints::height, &FrArea::height, &Rect::y0, &Rect::y1},
};

constexpr uint32_t ALL_LIMITS = 0x3F;

float Limited(const Axis& axis, const MarginsConstraints& constraints, float measured)
{
    const float limit = constraints.*axis.limit;
    if (constraints.flags & axis.fixed)
        return limit;
    if (constraints.flags & axis.most)
        return std::min(limit, measured);
    return constraints.flags & axis.least ? std::max(limit, measured) : measured;
}

void CutOff(const Axis& axis, Rect& room, uint32_t sides, float amount)
{
    float &from = room.*axis.from, &to = room.*axis.to;
    if (sides & axis.near)
        from = std::min(from + amount, to);
    if (sides & axis.far)
        to = std::max(to - amount, from);
}
}

Margins::Margins(FrRoom& room) : m_room(room), m_free{0, 0, room.width, room.height}
{
}

Rect Margins::Place(FrameId child, uint32_t flags, const MarginsConstraints& constraints)
{
    FrFrame* frame = FrFind(child);
    if (!frame || !ED_CHECK(constraints.flags <= ALL_LIMITS))
        return {};
    FrLayoutHearOf(*frame, m_room.isMeasured);

    // What fills the room needs no size of its own, unless the room is yet to be found.
    const uint32_t filled = m_room.isMeasured ? 0 : flags;
    FrArea size = {m_free.x1 - m_free.x0, m_free.y1 - m_free.y0};
    FrArea limit = size;
    bool isOpen = false;
    for (const Axis& axis : AXES)
    {
        if (!ED_CHECK(flags & (axis.near | axis.far | axis.fill | MARGINS_CENTRE)))
            return {};
        if (constraints.flags & axis.fixed)
            limit.*axis.length = constraints.*axis.limit;
        else if (!(filled & axis.fill))
            isOpen = true;
    }
    const FrArea measured = isOpen ? FrMeasure(child, limit) : FrArea{};

    Rect rect;
    for (const Axis& axis : AXES)
    {
        const float from = m_free.*axis.from, to = m_free.*axis.to;
        float& length = size.*axis.length;
        if (!(filled & axis.fill))
            length = Limited(axis, constraints, measured.*axis.length);

        float& place = rect.*axis.from;
        if (flags & (axis.near | axis.fill))
            place = from;
        else
            place = flags & axis.far ? to - length : from + (to - from - length) / 2;
        rect.*axis.to = place + length;

        float &taken = m_taken.*axis.length, &needed = m_room.needed.*axis.length;
        needed = std::max(needed, taken + length);
        if (!(flags & axis.cut))
            continue;
        if (flags & axis.fill)
            m_free.*axis.from = m_free.*axis.to = (from + to) / 2;     // nothing is left
        else
            CutOff(axis, m_free, flags, length);
        if (flags & (axis.near | axis.far | axis.fill))
            taken += length;
    }
    if (!m_room.isMeasured)
        FrSetPlacement(child, rect);
    return rect;
}

void Margins::Inset(uint32_t sides, float amount)
{
    ED_CHECK(sides & (MARGINS_LEFT | MARGINS_RIGHT | MARGINS_BOTTOM | MARGINS_TOP));
    for (const Axis& axis : AXES)
    {
        const float before = m_free.*axis.to - m_free.*axis.from;
        CutOff(axis, m_free, sides, amount);
        float &taken = m_taken.*axis.length, &needed = m_room.needed.*axis.length;
        taken += before - (m_free.*axis.to - m_free.*axis.from);
        needed = std::max(needed, taken);
    }
}
