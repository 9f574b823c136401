// What stands between the eye and what it looks at fades after a while, and what the eye is in soon. It comes back when it stands
// there no longer.
#pragma once

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrHandle.h"

#include <array>
#include <span>

enum class MapCover
{
    NONE,
    BEFORE_TARGET,
    AROUND_EYE
};

// From the eye to its target.
struct MapSightLine
{
    MapSightLine() = default;
    MapSightLine(const Vec3& from, const Vec3& to);

    // Whether one of the models hides some of who stands at the end of the line, or the eye is in one or so near that one sees
    // into it. They stand in a circle, which is quickly compared.
    MapCover FindCover(const MathCircle& around, float height, std::span<const HGrModel> models) const;

    // A body, and not a line: an awning may leave only the head, and a crown has gaps, through which any one line may pass.
    std::array<Vec3, 4> LinesToBody() const;

    // To the corners of the near plane. It cuts open what stands there, and one would see into it.
    std::array<Vec3, 4> LinesToNearPlane() const;

    Vec3 Aside() const { return {-direction.y, direction.x, 0}; }

    bool IsEyeIn(const MathCircle& around, std::span<const HGrModel> models) const;

    // A roof right below the eye, or a branch above it, hides nobody, but a third of the picture.
    bool IsCoveredBy(const MathCircle& around, std::span<const HGrModel> models) const;

    Vec3 eye;
    Vec3 way;
    Vec3 direction;     // of the way, with a length of 1
    float length = 0;
};

struct MapFade
{
    static constexpr float MAY_HIDE = 1.5f;

    float opacity = 1;
    float hold = MAY_HIDE;     // seconds until it begins to fade, or to come back

    void Update(bool hides, float seconds, float mayHide);     // for so long without fading
    void Update(MapCover cover, float seconds);
};
