#include "Ui/Frame/FrInt.h"

namespace
{
// One direction, since both follow the same rules.
struct Axis
{
    uint32_t behind, before;     // the reference
    uint32_t near, far;          // at that edge
    uint32_t shares;             // this side with the reference, as it stands beside it in the other direction
    uint32_t fill, needsNothing;
    float FrArea::*length;
    float Rect::*from;
    float Rect::*to;
};
constexpr Axis HORIZONTAL = {
    FR_LAYOUT_RIGHT_OF,   FR_LAYOUT_LEFT_OF,        FR_LAYOUT_LEFT, FR_LAYOUT_RIGHT, FR_LAYOUT_ABOVE | FR_LAYOUT_BELOW,
    FR_LAYOUT_FILL_WIDTH, FR_LAYOUT_NEEDS_NO_WIDTH, &FrArea::width, &Rect::x0,       &Rect::x1};
constexpr Axis VERTICAL = {FR_LAYOUT_ABOVE,
                           FR_LAYOUT_BELOW,
                           FR_LAYOUT_BOTTOM,
                           FR_LAYOUT_TOP,
                           FR_LAYOUT_LEFT_OF | FR_LAYOUT_RIGHT_OF,
                           FR_LAYOUT_FILL_HEIGHT,
                           FR_LAYOUT_NEEDS_NO_HEIGHT,
                           &FrArea::height,
                           &Rect::y0,
                           &Rect::y1};

float LengthOf(const Axis& axis, const Rect& rect)
{
    return rect.*axis.to - rect.*axis.from;
}

bool IsUsed(const Rect& region)
{
    return region.x0 < region.x1 && region.y0 < region.y1;
}

// The parent's area has nine regions, by the edge at which children are aligned in each direction.
enum Edge : uint32_t
{
    NEAR,
    NONE,     // in the middle
    FAR,
    EDGES
};
struct Region
{
    Edge column = NONE, row = NONE;
};

Edge EdgeOf(const Axis& axis, uint32_t flags)
{
    return flags & axis.near ? NEAR : flags & axis.far ? FAR : NONE;
}
Edge EdgeOf(const Axis& axis, const Region& region)
{
    return &axis == &HORIZONTAL ? region.column : region.row;
}

struct Placed
{
    uint32_t child, flags;
    Rect rect;
    Region region, beside;     // its own, and that of its reference
};

// What a child is placed by.
struct Reference
{
    Rect rect;
    Rect beside;     // that rectangle, or the one around all children of its region
    Region region;
};

// One run through the rules of a frame, to place its children or to find what they need.
class Layout
{
public:
    Layout(FrFrame& frame, FrArea area, bool isMeasured);

    float FindNeeded(const Axis& axis) const;

private:
    void Run(FrLayoutPart::Rule rule);
    Reference FindReference(const FrLayoutPart::Rule& rule) const;
    float FindRoom(const Axis& axis, uint32_t flags, const Reference& reference) const;
    float FindLength(const Axis& axis, uint32_t flags, const Reference& reference, float room, float measured) const;
    float FindPlace(const Axis& axis, uint32_t flags, const Reference& reference, float length) const;

    float GetSpacing(uint32_t flags) const { return flags & FR_LAYOUT_SPACED ? m_line : 0; }

    // Along the direction, at the given height or column.
    const Rect& GetRegion(const Axis& axis, uint32_t edge, uint32_t line) const
    {
        return &axis == &HORIZONTAL ? m_regions[line][edge] : m_regions[edge][line];
    }

    FrFrame& m_frame;
    const FrArea m_area;
    const bool m_isMeasured;
    const float m_line = FrFontGetHeight(0);
    Rect m_regions[EDGES][EDGES];     // rows of columns: where their children are
    Array<Placed> m_placed;
};

Layout::Layout(FrFrame& frame, FrArea area, bool isMeasured) : m_frame(frame), m_area(area), m_isMeasured(isMeasured)
{
    for (uint32_t row = NEAR; row < EDGES; ++row)
        for (uint32_t column = NEAR; column < EDGES; ++column)
        {
            const float x = area.width * static_cast<float>(column) / 2, y = area.height * static_cast<float>(row) / 2;
            m_regions[row][column] = {x, y, x, y};
        }
    for (size_t i = 0; i < frame.rules.Count() && !frame.hasEnded; ++i)
        Run(frame.rules[i]);
}

void Layout::Run(FrLayoutPart::Rule rule)
{
    constexpr uint32_t FILL = FR_LAYOUT_FILL_WIDTH | FR_LAYOUT_FILL_HEIGHT;
    const uint32_t flags = rule.flags;
    FrFrame* child = FrFindChild(m_frame, rule.child);
    if (!child || (flags & FR_LAYOUT_SKIP_HIDDEN && child->state & FR_STATE_HIDDEN))
        return;
    const bool isWindow = child->style & FR_STYLE_WINDOW;
    if (isWindow && m_isMeasured)
        return;

    const Reference reference = FindReference(rule);
    FrArea room = {1, 1};     // a window takes none from the others
    if (!isWindow)
        room = {FindRoom(HORIZONTAL, flags, reference), FindRoom(VERTICAL, flags, reference)};
    const bool isFixed = !m_isMeasured && (flags & FILL) == FILL;
    const FrArea measured = isFixed ? room : FrMeasure(child->id, room);
    if (child->hasEnded)
        return;
    FrLayoutHearOf(*child, m_isMeasured);

    Placed placed = {rule.child, flags, {}, reference.region, reference.region};
    for (const Axis* axis : {&HORIZONTAL, &VERTICAL})
    {
        const float length = FindLength(*axis, flags, reference, room.*axis->length, measured.*axis->length);
        float place = FindPlace(*axis, flags, reference, length);
        if (!isWindow)
            place = std::max(std::min(place, m_area.*axis->length - length), 0.0f);
        placed.rect.*axis->from = place;
        placed.rect.*axis->to = place + length;
    }
    if (flags & FR_LAYOUT_IN_PARENT)
        placed.region = {EdgeOf(HORIZONTAL, flags), EdgeOf(VERTICAL, flags)};
    Rect& region = m_regions[placed.region.row][placed.region.column];
    region = {std::min(region.x0, placed.rect.x0), std::min(region.y0, placed.rect.y0),
              std::max(region.x1, placed.rect.x1), std::max(region.y1, placed.rect.y1)};
    m_placed.Append(placed);
    if (!m_isMeasured)
        FrSetPlacement(child->id, placed.rect);
}

Reference Layout::FindReference(const FrLayoutPart::Rule& rule) const
{
    for (size_t i = m_placed.Count(); i-- > 0;)
    {
        const Placed& placed = m_placed[i];
        if (rule.reference != FR_LAYOUT_LAST_CHILD && rule.reference != placed.child)
            continue;
        const bool isRegion = rule.flags & FR_LAYOUT_REGION;
        return {placed.rect, isRegion ? m_regions[placed.region.row][placed.region.column] : placed.rect,
                placed.region};
    }
    return {};
}

float Layout::FindRoom(const Axis& axis, uint32_t flags, const Reference& reference) const
{
    const Rect& rect = reference.rect;
    const float all = m_area.*axis.length, middle = (rect.*axis.from + rect.*axis.to) / 2;
    float room = all;
    if (flags & FR_LAYOUT_IN_PARENT)
        ;
    else if (flags & axis.behind)
        room = all - reference.beside.*axis.to - GetSpacing(flags);
    else if (flags & axis.before)
        room = reference.beside.*axis.from - GetSpacing(flags);
    else if (flags & axis.near)
        room = all - rect.*axis.from;
    else if (flags & FR_LAYOUT_CENTRED)
        room = 2 * std::min(middle, all - middle);
    else if (flags & axis.far)
        room = rect.*axis.to;

    room = std::min(room, all);
    if (flags & axis.shares && flags & FR_LAYOUT_AT_MOST)
        room = std::min(room, LengthOf(axis, rect));
    if (flags & axis.shares && flags & FR_LAYOUT_AT_LEAST)
        room = std::max(room, LengthOf(axis, rect));
    return room;
}

float Layout::FindLength(const Axis& axis, uint32_t flags, const Reference& reference, float room, float measured) const
{
    float length = !m_isMeasured && flags & axis.fill ? room : measured;
    if (flags & axis.shares && flags & FR_LAYOUT_AT_LEAST)
        length = std::max(length, LengthOf(axis, reference.rect));
    if (flags & axis.shares && flags & FR_LAYOUT_SAME_SIZE)
        length = LengthOf(axis, reference.rect);
    return m_isMeasured && flags & axis.needsNothing ? 0 : std::max(length, 0.0f);
}

float Layout::FindPlace(const Axis& axis, uint32_t flags, const Reference& reference, float length) const
{
    const Rect& rect = reference.rect;
    Edge edge = EdgeOf(axis, flags);
    if (!(flags & FR_LAYOUT_IN_PARENT))
    {
        if (flags & axis.behind)
            return reference.beside.*axis.to + GetSpacing(flags);
        if (flags & axis.before)
            return reference.beside.*axis.from - length - GetSpacing(flags);
        if (flags & axis.near)
            return rect.*axis.from;
        if (flags & FR_LAYOUT_CENTRED)
            return (rect.*axis.from + rect.*axis.to - length) / 2;
        if (flags & axis.far)
            return rect.*axis.to - length;
        edge = EdgeOf(axis, reference.region);
    }
    return (m_area.*axis.length - length) * static_cast<float>(edge) / 2;
}

float Layout::FindNeeded(const Axis& axis) const
{
    float needed = 0;
    for (uint32_t line = NEAR; line < EDGES; ++line)
    {
        int32_t used = 0;
        for (uint32_t edge = NEAR; edge < EDGES; ++edge)
            used += IsUsed(GetRegion(axis, edge, line));
        if (used == 0)
            continue;
        const Rect& middle = GetRegion(axis, NONE, line);
        const float near = LengthOf(axis, GetRegion(axis, NEAR, line)),
                    far = LengthOf(axis, GetRegion(axis, FAR, line));
        const float centre = m_area.*axis.length / 2;
        float length = near + far;
        if (IsUsed(middle))     // it stays in the middle, whatever stands at its sides
            length = 2 * std::max(centre - middle.*axis.from, middle.*axis.to - centre) + 2 * std::max(near, far);
        needed = std::max(needed, length + m_line * static_cast<float>(used - 1));
    }

    // Children that are placed in the parent, and yet stand beside another one, keep clear of it.
    for (const Placed& placed : m_placed)
    {
        const Edge own = EdgeOf(axis, placed.region), other = EdgeOf(axis, placed.beside);
        if (!(placed.flags & FR_LAYOUT_IN_PARENT && placed.flags & (axis.behind | axis.before)) || own == other)
            continue;
        const float a = LengthOf(axis, m_regions[placed.region.row][placed.region.column]);
        const float b = LengthOf(axis, m_regions[placed.beside.row][placed.beside.column]);
        const float length = own == NONE ? a + 2 * (b + m_line) : other == NONE ? b + 2 * (a + m_line) : a + b + m_line;
        needed = std::max(needed, length);
    }
    return needed;
}
}

void FrLayoutAddRule(FrameId id, uint32_t child, uint32_t flags, uint32_t reference)
{
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    frame->rules.Append({child, frame->rules.IsEmpty() ? flags | FR_LAYOUT_IN_PARENT : flags, reference});
    FrInvalidateRect(id);
    FrUpdateRect(id);
}

void FrLayoutHearOf(FrFrame& child, bool isMeasured)
{
    child.style |= isMeasured ? FR_STYLE_MEASURES : FR_STYLE_LAYS_OUT;
}

void FrLayoutPlaceChildren(FrFrame& frame, FrArea area)
{
    if (!frame.rules.IsEmpty())
        Layout(frame, area, false);
}

FrArea FrLayoutMeasure(FrFrame& frame, FrArea limit)
{
    if (frame.rules.IsEmpty())
        return {};
    const Layout layout(frame, limit, true);
    return {layout.FindNeeded(HORIZONTAL), layout.FindNeeded(VERTICAL)};
}
