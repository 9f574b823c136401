// Ghosts: models that show themselves for a while and belong to no agent, such as effects and beams.
//
// A ghost ends by itself; its number then means nothing, and calls with it do nothing.
#pragma once

#include "AgentView/AvApi.h"

enum class AvGhostId : uint32_t     // 0: none
{
};

enum AvGhostFlags : uint32_t
{
    GHOST_AT_MIDDLE = 0x1,            // of whom it is made at or follows
    GHOST_IS_THERE = 0x2,             // its file isn't asked for first
    GHOST_INTERFACE_SOUNDS = 0x4,     // of the player's own character
    GHOST_ON_WATER = 0x8              // one for each agent, which finds it again
};

constexpr float GHOST_SEQUENCE = 0;     // as long as its sequence; INFINITY: until AvGhostEnd

AvGhostId AvGhostCreate(HModel model, const Vec3& position, ModelSequenceId sequence, float seconds, uint32_t flags);
AvGhostId AvGhostCreateAtAgent(HModel model, AgentId agent, ModelSequenceId sequence, float seconds, uint32_t flags);

// None while the file isn't there; then it is fetched.
AvGhostId AvGhostCreateFromFile(const FileRef& file, const Vec3& position, ModelSequenceId sequence, float seconds,
                                uint32_t flags);

void AvGhostAttach(AvGhostId ghost, AgentId owner);         // follows it
void AvGhostSetTarget(AvGhostId ghost, AgentId target);     // a beam from the owner
void AvGhostFaceTarget(AvGhostId ghost, AgentId target);
void AvGhostSetDirection(AvGhostId ghost, const Vec2& direction);
void AvGhostSetColor(AvGhostId ghost, uint32_t colour);     // of the constant colours
void AvGhostSetScale(AvGhostId ghost, float scale);          // 0: its own
void AvGhostPlay(AvGhostId ghost, ModelSequenceId sequence);
void AvGhostEnd(AvGhostId ghost, float seconds = 0);     // lets its particles live
void AvGhostDestroy(AvGhostId ghost);
AvGhostId AvGhostFindForAgent(AgentId agent);     // the one on the water

void AvGhostCollect(std::vector<HGrModel>& models, float seconds);
void AvGhostShutdown();
