// Not built yet.
#include "Client/Character/ChCli.h"

Vec2 CharCliGetOwnFacing()
{
    return {};
}

void CharCliOwnSetFacing(const Vec2&)
{
}

void CharCliOwnEnableTurn(bool)
{
}

bool CharCliOwnIsMovementLocked()
{
    return {};
}

bool CharCliOwnHasRecentTarget()
{
    return {};
}

void CharCliPlayerWalk(const Vec2&, float, float, float, bool)
{
}

void CharCliPlayerMoveToward(const PathPos&)
{
}

void CharCliPlayerMoveTo(const PathPos&)
{
}

void CharCliPlayerTurn(float)
{
}

void CharCliPlayerSyncPosition()
{
}

void CharCliFollowAgent(AgentId)
{
}

void CharCliFollowPlayer(PlayerId)
{
}
