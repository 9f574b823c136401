// What flies from one to another, in an arc that clears the ground between them.
#pragma once

#include "AgentView/AvApi.h"

enum AvProjFlags : uint32_t
{
    PROJ_BACKWARDS = 0x1
};

// False, and nothing flies, when the model isn't there yet or no arc leads there in this time.
bool AvProjLaunch(FileId file, const Vec3& from, const Vec3& to, float seconds, uint32_t flags, uint32_t streak);

void AvProjCollect(std::vector<HGrModel>& models, float seconds);
void AvProjShutdown();
