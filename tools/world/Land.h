// The shape of the land: how high it lies, and what covers it.
#pragma once

#include "Describe.h"
#include "Engine/Terrain/Terrain.h"

// A line over the land, made smooth, with what the ground is like beneath it.
class Trail
{
public:
    explicit Trail(const Course& course);

    struct Near
    {
        float distance = 0;
        float height = 0;     // of the trail there
    };
    Near FindNear(const Vec2& place) const;

    // Marks the corners of cells that it covers, paved or not: as many across it everywhere, so its width never jumps.
    enum Mark : uint8_t
    {
        NONE,
        TRODDEN,
        PAVED
    };
    void MarkCorners(const Rect& rect, MsGrid<Mark>& corners) const;

    float Width() const { return m_width; }
    float Depth() const { return m_depth; }
    float Bank() const { return m_bank; }

    // Lets the trail follow the ground, without its smaller ups and downs.
    template <typename HeightAt>
    void Follow(HeightAt&& heightAt)
    {
        for (Vec3& point : m_points)
            point.z = heightAt(Vec2{point.x, point.y});
        Smoothen();
    }

private:
    void Smoothen();

    std::vector<Vec3> m_points;     // close to each other; the third number is the height, upward
    float m_width, m_depth, m_bank;
    bool m_isPaved;
};

class Land
{
public:
    Land(const WorldDescription& world, const Rect& rect);

    // Upward, over the water.
    float HeightAt(const Vec2& place) const;

    bool IsNearBrook(const Vec2& place) const;
    bool IsFree(const Vec2& place) const;     // neither wet, nor a path, nor somebody's yard

    // Heights, textures and how they fit together.
    void Fill(Terrain& terrain) const;

private:
    float RawHeight(const Vec2& place) const;
    float RimAt(const Vec2& place) const;
    bool IsYard(const Vec2& corner) const;
    static float Patches(const Vec2& place, float width, uint32_t seed);     // from -1 to 1

    struct Lie
    {
        float height, slope;
        bool isPath, isPaved;
    };
    bool Fits(const GroundRule& rule, const Vec2& place, const Lie& lie, uint32_t number) const;

    const WorldDescription& m_world;
    Rect m_rect;
    std::vector<Trail> m_paths, m_brooks;
};
