#include "Outline.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace
{
// Farther from a path than this, nobody needs to know how far.
constexpr float FAR_AWAY = 12;

constexpr int CURVE_STEPS = 6;

float Length(float x, float y)
{
    return std::sqrt(x * x + y * y);
}

float SquareToLine(Point at, Point from, Point to)
{
    const float dx = to.x - from.x, dy = to.y - from.y, x = at.x - from.x, y = at.y - from.y;
    const float square = dx * dx + dy * dy;
    const float share = square > 0 ? std::clamp((x * dx + y * dy) / square, 0.0f, 1.0f) : 0;
    const float restX = x - share * dx, restY = y - share * dy;
    return restX * restX + restY * restY;
}

Point OnCircle(const Arc& arc, float degrees)
{
    const float angle = degrees * 3.14159265f / 180;
    return {arc.centre.x + arc.radius * std::sin(angle), arc.centre.y - arc.radius * std::cos(angle)};
}

bool IsWithin(Point at, const Arc& arc)
{
    const float angle = std::atan2(at.x - arc.centre.x, arc.centre.y - at.y) * 180 / 3.14159265f;
    const float turned = std::fmod(angle - arc.from + 720, 360.0f);
    return turned <= arc.to - arc.from;
}

struct GlyphReader
{
    std::vector<std::vector<Point>> rings;

    static Point From(const FT_Vector* vector)
    {
        return {static_cast<float>(vector->x), static_cast<float>(-vector->y)};
    }
    static int Move(const FT_Vector* to, void* self)
    {
        static_cast<GlyphReader*>(self)->rings.push_back({From(to)});
        return 0;
    }
    static int Line(const FT_Vector* to, void* self)
    {
        static_cast<GlyphReader*>(self)->rings.back().push_back(From(to));
        return 0;
    }
    static int Conic(const FT_Vector* control, const FT_Vector* to, void* self)
    {
        std::vector<Point>& ring = static_cast<GlyphReader*>(self)->rings.back();
        const Point a = ring.back(), b = From(control), c = From(to);
        for (int i = 1; i <= CURVE_STEPS; ++i)
        {
            const float t = static_cast<float>(i) / CURVE_STEPS, s = 1 - t;
            ring.push_back({s * s * a.x + 2 * s * t * b.x + t * t * c.x, s * s * a.y + 2 * s * t * b.y + t * t * c.y});
        }
        return 0;
    }
    static int Cubic(const FT_Vector*, const FT_Vector* control, const FT_Vector* to, void* self)
    {
        return Conic(control, to, self);
    }
};

// The first of the fonts, with commas between them, that has the character; null when none has it.
FT_Face FindFace(const std::string& fonts, uint32_t character)
{
    static FT_Library library;
    static std::map<std::string, FT_Face> faces;
    if (!library && FT_Init_FreeType(&library))
        return nullptr;
    std::istringstream paths(fonts);
    for (std::string path; std::getline(paths, path, ',');)
    {
        const auto [place, isNew] = faces.try_emplace(path);
        if (isNew && FT_New_Face(library, path.c_str(), 0, &place->second))
            place->second = nullptr;
        if (place->second && FT_Get_Char_Index(place->second, character))
            return place->second;
    }
    return nullptr;
}
}

float DistanceToBox(Point at, const Box& box, float radius)
{
    const float x = std::max(box.x0 - at.x, at.x - box.x1) + radius,
                y = std::max(box.y0 - at.y, at.y - box.y1) + radius;
    return Length(std::max(x, 0.0f), std::max(y, 0.0f)) + std::min(std::max(x, y), 0.0f) - radius;
}

float DistanceToArc(Point at, const Arc& arc)
{
    if (IsWithin(at, arc))
        return std::abs(Length(at.x - arc.centre.x, at.y - arc.centre.y) - arc.radius);
    const Point from = OnCircle(arc, arc.from), to = OnCircle(arc, arc.to);
    return std::min(Length(at.x - from.x, at.y - from.y), Length(at.x - to.x, at.y - to.y));
}

float DistanceToPie(Point at, const Arc& arc)
{
    const float toCircle = Length(at.x - arc.centre.x, at.y - arc.centre.y) - arc.radius;
    if (arc.to - arc.from >= 360)
        return toCircle;
    const float toSides = std::sqrt(std::min(SquareToLine(at, arc.centre, OnCircle(arc, arc.from)),
                                             SquareToLine(at, arc.centre, OnCircle(arc, arc.to))));
    if (!IsWithin(at, arc))
        return toSides;
    return toCircle > 0 ? toCircle : std::max(toCircle, -toSides);
}

void Path::Add(const std::vector<Point>& points, bool isClosed)
{
    for (size_t i = isClosed ? 0 : 1; i < points.size(); ++i)
        m_lines.push_back({points[i ? i - 1 : points.size() - 1], points[i]});
    for (const Point& point : points)
        m_bounds = {std::min(m_bounds.x0, point.x), std::min(m_bounds.y0, point.y), std::max(m_bounds.x1, point.x),
                    std::max(m_bounds.y1, point.y)};
}

void Path::AddSmooth(const std::vector<Point>& points, bool isClosed)
{
    const int count = static_cast<int>(points.size()), spans = isClosed ? count : count - 1;
    const auto point = [&](int i) { return points[isClosed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
    std::vector<Point> smooth;
    for (int i = 0; i < spans; ++i)
        for (int step = 0; step < CURVE_STEPS; ++step)
        {
            const Point a = point(i - 1), b = point(i), c = point(i + 1), d = point(i + 2);
            const float t = static_cast<float>(step) / CURVE_STEPS;
            const auto at = [t](float a, float b, float c, float d)
            { return b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))); };
            smooth.push_back({at(a.x, b.x, c.x, d.x), at(a.y, b.y, c.y, d.y)});
        }
    if (!isClosed)
        smooth.push_back(points.back());
    Add(smooth, isClosed);
}

bool Path::AddGlyph(const std::string& fonts, uint32_t character, Point centre, float height)
{
    const FT_Face face = FindFace(fonts, character);
    if (!face || FT_Load_Char(face, 'H', FT_LOAD_NO_SCALE))
        return false;
    const auto capital = static_cast<float>(face->glyph->metrics.height);
    if (FT_Load_Char(face, character, FT_LOAD_NO_SCALE))
        return false;
    GlyphReader reader;
    const FT_Outline_Funcs functions = {
        GlyphReader::Move, GlyphReader::Line, GlyphReader::Conic, GlyphReader::Cubic, 0, 0};
    FT_Outline_Decompose(&face->glyph->outline, &functions, &reader);
    const FT_Glyph_Metrics& metrics = face->glyph->metrics;
    const float middle = static_cast<float>(metrics.horiBearingX) + static_cast<float>(metrics.width) / 2;
    const float scale = height / capital;
    for (std::vector<Point>& ring : reader.rings)
    {
        for (Point& point : ring)
            point = {centre.x + (point.x - middle) * scale, centre.y + (point.y + capital / 2) * scale};
        Add(ring, true);
    }
    return true;
}

float Path::DistanceToLine(Point at) const
{
    const float toBounds = DistanceToBox(at, m_bounds, 0);
    if (toBounds > FAR_AWAY)
        return toBounds;
    float square = 1e9f;
    for (const Line& line : m_lines)
        square = std::min(square, SquareToLine(at, line.from, line.to));
    return std::sqrt(square);
}

float Path::DistanceToArea(Point at) const
{
    int turns = 0;
    for (const Line& line : m_lines)
        if ((line.from.y <= at.y) != (line.to.y <= at.y))
        {
            const float side =
                (line.to.x - line.from.x) * (at.y - line.from.y) - (at.x - line.from.x) * (line.to.y - line.from.y);
            if ((side > 0) == (line.to.y > line.from.y))
                turns += line.to.y > line.from.y ? 1 : -1;
        }
    return turns ? -DistanceToLine(at) : DistanceToLine(at);
}
