// The space that pieces take, told by the distance of any point to their surface, which is below 0 inside (a signed distance
// field): how they flow into one another, and what lies in the shade of what.
#pragma once

#include "Describe.h"

#include <bitset>
#include <span>

float Length(const Vec3& v);
Vec3 Unit(const Vec3& v);     // upward for what has no length

// Across the piece at one place of its length.
struct Section
{
    Vec3 centre;
    Vec3 side;
    Vec3 front;
    std::array<float, 3> radius;     // as those of rings
    float place;                     // of the rings: 1.5 lies between the second and the third

    float RadiusTo(float forward) const { return radius[forward < 0 ? 2 : 1]; }
};

// A piece that flows into others is a smooth curve through its rings; others go straight from one to the next.
std::vector<Section> MakeSections(const Piece& piece, float detail);

class Solid
{
public:
    Solid(const Piece& piece, float detail);

    // Below 0 inside. Far away it may answer less than there is.
    float DistanceTo(const Vec3& at) const;

    // What moves the piece there, and how much: the shares of its bones.
    void AddBones(const Vec3& at, float share, std::span<float> shares) const;

    const Piece& Of() const { return m_piece; }
    const std::bitset<256>& Bones() const { return m_bones; }

private:
    float DistanceAlong(const Vec3& at, float* place) const;

    const Piece& m_piece;
    std::vector<Section> m_sections;
    Vec3 m_centre;
    float m_reach;     // around it
    std::bitset<256> m_bones;
};

class Body
{
public:
    Body(std::span<const Piece> pieces, float detail);

    // To what can shade the piece: whatever shares a bone with it. Others move away, such as an arm from the hips.
    float DistanceToShade(const Vec3& at, const Piece& piece) const;

    // To the pieces that flow into this one, as one surface.
    float DistanceTo(const Vec3& at, const Piece& piece) const;
    Vec3 NormalAt(const Vec3& at, const Piece& piece) const;

    // The nearest place of that surface.
    Vec3 MoveToSurface(Vec3 at, const Piece& piece) const;

    // Whether another piece hides this place of the piece for good.
    bool IsInside(const Vec3& at, const Piece& piece) const;

    // Up to four, which a vertex there follows alike.
    BoneNumbers BonesAt(const Vec3& at, const Piece& piece) const;

private:
    float GroupDistance(const Vec3& at, uint32_t melt, float width) const;

    std::vector<Solid> m_solids;
    float m_detail;
};
