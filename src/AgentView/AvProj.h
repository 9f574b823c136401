// What flies from one to another, in an arc that clears the ground between them.
#pragma once

#include "AgentView/AvApi.h"

// Heights are z values: the fall is positive.
struct AvArc
{
    Vec3 start;
    Vec3 velocity;      // there
    float fall = 0;     // half the acceleration

    Vec3 At(float seconds) const { return start + velocity * seconds + Vec3{0, 0, fall * seconds * seconds}; }
    Vec3 VelocityAt(float seconds) const { return velocity + Vec3{0, 0, 2 * fall * seconds}; }
};

// Over points of the ground between both places, in their order. Nothing when it would have to be too steep or too fast.
std::optional<AvArc> AvProjPlan(const Vec3& from, const Vec3& to, float seconds, std::span<const Vec3> ground);

// Seconds. What would take longer isn't seen, and nobody waits longer for it.
constexpr float PROJ_LONGEST_FLIGHT = 60;

enum AvProjFlags : uint32_t
{
    PROJ_BACKWARDS = 0x1
};

// False, and nothing flies, when the model isn't there yet or no arc leads there in this time. Streaks are those of
// ConstStreak.
bool AvProjLaunch(FileId file, const Vec3& from, const Vec3& to, float seconds, uint32_t flags, uint32_t streak);

void AvProjCollect(std::vector<HGrModel>& models, float seconds);
void AvProjShutdown();
