// The sides of a zone divide the plane, again and again, until each part lies wholly inside or outside.
#include "Base/rtl/Math.h"
#include "Engine/Zones/ZnInt.h"

#include <cmath>

namespace
{
constexpr int32_t NONE = -1;
constexpr float LEAST_PART = 0.0001f;     // of a side, that is worth a cut

struct Side
{
    Vec2 start, way;
};

// Above 0 in front.
float SideOf(const ZoneBspNode& node, const Vec2& point)
{
    return (point.x - node.start.x) * node.way.y - (point.y - node.start.y) * node.way.x;
}

void Insert(ZoneBsp& bsp, int32_t number, const Side& side)
{
    const auto add = [&](bool isFront, const Side& part)
    {
        // A new node moves the others.
        const ZoneBspNode& node = bsp[static_cast<size_t>(number)];
        if (const int32_t child = isFront ? node.front : node.back; child != NONE)
            return Insert(bsp, child, part);
        const auto added = static_cast<int32_t>(bsp.size());
        bsp.push_back({part.start, part.way});
        ZoneBspNode& parent = bsp[static_cast<size_t>(number)];
        (isFront ? parent.front : parent.back) = added;
    };

    const ZoneBspNode node = bsp[static_cast<size_t>(number)];
    float cut, onLine;
    if (MathIntersectLines2d(side.start, side.way, node.start, node.way, cut, onLine) && cut > LEAST_PART &&
        cut < 1 - LEAST_PART)
    {
        const bool startsInFront = SideOf(node, side.start) >= 0;
        add(startsInFront, {side.start, side.way * cut});
        add(!startsInFront, {side.start + side.way * cut, side.way * (1 - cut)});
        return;
    }
    add(SideOf(node, side.start + side.way / 2) > 0, side);
}

bool ContainsCircle(const ZoneBsp& bsp, int32_t number, const Vec2& centre, float radius)
{
    while (true)
    {
        const ZoneBspNode& node = bsp[static_cast<size_t>(number)];
        const float side = SideOf(node, centre);
        if (side * side < radius * radius * Vec2LengthSquared(node.way))
            return node.front != NONE && node.back != NONE && ContainsCircle(bsp, node.front, centre, radius) &&
                   ContainsCircle(bsp, node.back, centre, radius);
        number = side > 0 ? node.front : node.back;
        if (number == NONE)
            return side > 0;
    }
}

void Clip(const ZoneBsp& bsp, int32_t number, const Vec2& from, const Vec2& to, ZoneBspPart& part)
{
    const ZoneBspNode& node = bsp[static_cast<size_t>(number)];
    const auto goOn = [&](bool isFront, const Vec2& start, const Vec2& end)
    {
        if (const int32_t child = isFront ? node.front : node.back; child != NONE)
            Clip(bsp, child, start, end, part);
        else
            (isFront ? part.some : part.all) = isFront;
    };
    const float start = SideOf(node, from), end = SideOf(node, to);
    if ((start < 0 && end > 0) || (start > 0 && end < 0))
    {
        const Vec2 middle = from + (to - from) * (start / (start - end));
        goOn(start > 0, from, middle);
        goOn(end > 0, middle, to);
    }
    else
        goOn(start > 0 && end >= 0, from, to);
}

// Of the square of a column.
ZoneCover ZnZoneClassifyCell(const ZoneBsp& bsp, int32_t x, int32_t y)
{
    const float left = static_cast<float>(x) * MAP_COLUMN, right = left + MAP_COLUMN;
    const float bottom = static_cast<float>(y) * MAP_COLUMN, top = bottom + MAP_COLUMN;
    const Side edges[] = {{{left, bottom}, {right, bottom}},
                          {{left, top}, {right, top}},
                          {{left, top}, {left, bottom}},
                          {{right, top}, {right, bottom}}};
    bool isAll = true;
    for (const auto& [from, to] : edges)
    {
        const ZoneBspPart part = ZnBspClipSegment(bsp, from, to);
        if (part.some && !part.all)
            return ZONE_COVERS_PART;
        isAll &= part.all;
    }
    if (isAll)
        return ZONE_COVERS_ALL;
    return ZnBspContainsPoint(bsp, {left, bottom}) ? ZONE_COVERS_PART : ZONE_COVERS_NONE;
}
}

ZoneBsp ZnBspBuild(std::span<const Vec2> points)
{
    if (!ED_CHECK(points.size() >= 3))
        return {{}};
    std::vector<Side> sides;
    for (size_t i = 0; i + 1 < points.size(); ++i)
        sides.push_back({points[i], points[i + 1] - points[i]});
    RandomMinStd random;
    RandomMinStdSeed(random, 0);
    for (Side& side : sides)
        std::swap(side, sides[RandomMinStdNext(random) % sides.size()]);
    sides.push_back({points.back(), points[0] - points.back()});

    ZoneBsp bsp = {{sides[0].start, sides[0].way}};
    for (const Side& side : std::span(sides).subspan(1))
        Insert(bsp, 0, side);
    return bsp;
}

bool ZnBspContainsPoint(const ZoneBsp& bsp, const Vec2& point)
{
    int32_t number = 0;
    bool isInFront = false;
    while (number != NONE)
    {
        const ZoneBspNode& node = bsp[static_cast<size_t>(number)];
        isInFront = SideOf(node, point) > 0;
        number = isInFront ? node.front : node.back;
    }
    return isInFront;
}

bool ZnBspContainsCircle(const ZoneBsp& bsp, const Vec2& centre, float radius)
{
    return ContainsCircle(bsp, 0, centre, radius);
}

ZoneBspPart ZnBspClipSegment(const ZoneBsp& bsp, const Vec2& from, const Vec2& to)
{
    ZoneBspPart part;
    Clip(bsp, 0, from, to, part);
    return part;
}

// --- Masks ---

size_t ZoneMask::SizeOf(const PartitionRange& range)
{
    return static_cast<size_t>(range.x1 - range.x0) / 4 * static_cast<size_t>(range.y1 - range.y0);
}

ZoneCover ZoneMask::At(int32_t x, int32_t y) const
{
    const auto column = static_cast<size_t>(x - range.x0), row = static_cast<size_t>(y - range.y0);
    const uint8_t four = bits[row * static_cast<size_t>(range.x1 - range.x0) / 4 + column / 4];
    return static_cast<ZoneCover>(four >> (6 - 2 * (column % 4)) & 3);
}

ZoneMask ZnZoneRasterize(const Rect& map, std::span<const Vec2> points, const ZoneBsp& bsp)
{
    Rect bounds = {map.x1, map.y1, map.x0, map.y0};
    for (const Vec2& point : points)
        bounds = {std::min(bounds.x0, point.x), std::min(bounds.y0, point.y), std::max(bounds.x1, point.x),
                  std::max(bounds.y1, point.y)};
    bounds = RectClip(bounds, map);
    ZoneMask mask;
    PartitionRange& range = mask.range;
    range = {MathFloorToInt(bounds.x0 / MAP_COLUMN), MathFloorToInt(bounds.y0 / MAP_COLUMN),
             MathCeilToInt(bounds.x1 / MAP_COLUMN), MathCeilToInt(bounds.y1 / MAP_COLUMN)};
    if (range.IsEmpty())
        return {};
    range.x1 = range.x0 + (range.x1 - range.x0 + 3) / 4 * 4;
    mask.bits.reserve(ZoneMask::SizeOf(range));
    for (int32_t y = range.y0; y < range.y1; ++y)
        for (int32_t x = range.x0; x < range.x1; x += 4)
        {
            uint8_t four = 0;
            for (int32_t i = 0; i < 4; ++i)
                four = static_cast<uint8_t>(four << 2 | ZnZoneClassifyCell(bsp, x + i, y));
            mask.bits.push_back(four);
        }
    return mask;
}

ZoneCover ZnZoneCoverage(const ZoneMask& mask, uint32_t level, int32_t x, int32_t y)
{
    // Below 0 the cells of level 0 ask for the column beside theirs. All who plant do the same.
    const int32_t columns = level ? 1 << (level - 1) : 1;
    const PartitionRange asked = level ? PartitionRange{x * columns, y * columns, (x + 1) * columns, (y + 1) * columns}
                                       : PartitionRange{x / 2, y / 2, x / 2 + 1, y / 2 + 1};
    const PartitionRange known = {std::max(asked.x0, mask.range.x0), std::max(asked.y0, mask.range.y0),
                                  std::min(asked.x1, mask.range.x1), std::min(asked.y1, mask.range.y1)};
    bool isCovered = false;
    for (int32_t row = known.y0; row < known.y1; ++row)
        for (int32_t column = known.x0; column < known.x1; ++column)
        {
            const ZoneCover cover = mask.At(column, row);
            if (cover == ZONE_COVERS_PART)
                return ZONE_COVERS_PART;
            isCovered |= cover == ZONE_COVERS_ALL;
        }
    if (!isCovered)
        return ZONE_COVERS_NONE;
    return known == asked ? ZONE_COVERS_ALL : ZONE_COVERS_PART;
}
