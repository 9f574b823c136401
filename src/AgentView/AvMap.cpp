#include "AgentView/AvInt.h"

#include "Text/Const/ConstMission.h"

namespace
{
bool s_isRunning;

const ConstMission* CurrentMission()
{
    const MapId map = s_isRunning && g_avServices.getMap ? g_avServices.getMap() : MISSION_NONE;
    return IdNumber(map) < MISSION_COUNT ? &ConstMissionGet(map) : nullptr;
}
}

void AvMapStartup()
{
    s_isRunning = true;
}

void AvMapShutdown()
{
    s_isRunning = false;
}

AvInstanceKind AvMapGetInstanceKind()
{
    if (!s_isRunning)
        return AvInstanceKind::NONE;
    return !g_avServices.isInTown || g_avServices.isInTown() ? AvInstanceKind::TOWN : AvInstanceKind::MISSION;
}

uint32_t AvMapGetType()
{
    const ConstMission* mission = CurrentMission();
    return mission ? mission->kind : 0;
}

uint32_t AvMapGetFlags()
{
    const ConstMission* mission = CurrentMission();
    return mission ? mission->flags : 0;
}
