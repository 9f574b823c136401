// Not built yet.
#include "Engine/Agent/Agent.h"

void AgTrackSetConnection(MsgConn*)
{
}

void AgTrackRelease(AgentId)
{
}

void AgTrackResync()
{
}
