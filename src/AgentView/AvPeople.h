// People as maps show them, who are asked for in each picture.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"

#include <span>

struct AvMapPerson
{
    AgentId agent;
    PlayerId player;     // or none
    Vec2 place;
    uint32_t color;     // of the name
    bool isDead;
};

// Those who stand in the area, by the filters of AvQueryRect. They hold until the next question.
std::span<const AvMapPerson> AvQueryPeople(const Rect& area, uint32_t filter);
