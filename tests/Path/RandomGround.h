// Ground between random walls, and places on it.
#pragma once

#include "Ground.h"
#include "RandomWalls.h"

#include <sstream>

// Random walls, all of whose ground is kept.
inline Ground RandomGround(WallKind kind, size_t count, uint32_t seed)
{
    PathPlane plane;
    plane.walls = RandomWalls(kind, count, seed);
    std::mt19937 random(seed);
    for (int i = 0; i < 300; ++i)
        plane.AddPoint(static_cast<double>(random() % 1990) - 995, static_cast<double>(random() % 1990) - 995);
    return Ground(plane);
}

class Places
{
public:
    explicit Places(uint32_t seed) : m_random(seed) {}
    Vec2 Next() { return {Coordinate(), Coordinate()}; }
    float Below(float most) { return std::uniform_real_distribution<float>(0, most)(m_random); }

private:
    float Coordinate() { return std::uniform_real_distribution<float>(-999, 999)(m_random); }
    std::mt19937 m_random;
};

inline std::string Describe(WallKind kind, uint32_t seed, const Vec2& from, const Vec2& to,
                            std::span<const PathPos> points)
{
    std::ostringstream out;
    out << "kind " << static_cast<int>(kind) << ", seed " << seed << ": " << from.x << ' ' << from.y << " to " << to.x
        << ' ' << to.y << ":";
    for (const PathPos& point : points)
        out << " (" << point.x << ' ' << point.y << ')';
    return out.str();
}
