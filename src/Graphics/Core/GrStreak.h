// Streaks: ribbons that trail behind moving edges, such as the blade of a sword, and fade.
//
// A set holds any number of them. They age only while they are updated.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

// Null, and a line in the log, for a bone that no model can have.
HGrStreak GrStreakCreate(uint32_t bone);

enum GrStreakFlags : uint32_t
{
    GR_STREAK_SOLID = 0x1,             // doesn't fade, but ends
    GR_STREAK_FIXED_TEXTURE = 0x2,     // the texture lies still, instead of moving with the edge
    GR_STREAK_BY_DISTANCE = 0x4        // duration and interval are distances
};
struct GrStreakDesc
{
    uint32_t flags = 0;
    float duration = 1;         // seconds until a place has faded, above 0
    float interval = 0.05f;     // seconds from sample to sample, above 0
    float textureScale = 1;
};
// Answers its index, or -1 and a line in the log when it would need too many samples or none.
int32_t GrStreakAdd(HGrStreak set, const GrStreakDesc& desc);

// The two ends of the edge, and how fast what they leave behind drifts.
struct GrStreakEdge
{
    Vec3 a, velocityA;
    Vec3 b, velocityB;
};
void GrStreakUpdate(HGrStreak set, uint32_t streak, float seconds, const GrStreakEdge& edge);
void GrStreakSetColor(HGrStreak set, uint32_t streak, uint32_t argb);

// After the streaks of a frame.
void GrStreakUpdateBound(HGrStreak set);
