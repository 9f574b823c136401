// Outlines as signed distances: below 0 inside, above 0 outside, in the units of the points. So edges, rims and shadows
// of any width are smooth at any size.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct Point
{
    float x = 0, y = 0;     // y grows downward
};

struct Box
{
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

float DistanceToBox(Point at, const Box& box, float radius);

// Part of a circle, clockwise from 12 o'clock, in degrees: the line alone, or what it encloses with the centre.
struct Arc
{
    Point centre;
    float radius;
    float from = 0, to = 360;
};
float DistanceToArc(Point at, const Arc& arc);
float DistanceToPie(Point at, const Arc& arc);

// Straight lines, of which closed rings may enclose others that run the other way round: these are holes.
class Path
{
public:
    void Add(const std::vector<Point>& points, bool isClosed);
    // Through the points without corners.
    void AddSmooth(const std::vector<Point>& points, bool isClosed);
    // A character, centred at the point; its capitals are that high. False when the fonts have none.
    bool AddGlyph(const std::string& fonts, uint32_t character, Point centre, float height);

    float DistanceToLine(Point at) const;
    float DistanceToArea(Point at) const;

private:
    struct Line
    {
        Point from, to;
    };
    std::vector<Line> m_lines;
    Box m_bounds = {1e9f, 1e9f, -1e9f, -1e9f};
};
