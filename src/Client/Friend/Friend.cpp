// Not built yet.
#include "Client/Friend/Friend.h"

void FriendStartup()
{
}

void FriendShutdown()
{
}

void FriendListReset()
{
}

void FriendListAdd(const char16_t*, const char16_t*, FriendKind)
{
}

void FriendListRemove(uint32_t)
{
}

void FriendListMove(uint32_t, FriendKind)
{
}

const FriendEntry* FriendListEnum(uint32_t&)
{
    return {};
}

const FriendEntry* FriendListGet(uint32_t)
{
    return {};
}

const FriendEntry* FriendListFind(const char16_t*)
{
    return {};
}

uint32_t FriendListCount(FriendKind)
{
    return {};
}

bool FriendIsIgnored(const char16_t*)
{
    return {};
}

void FriendSetPlayerStatus(FriendStatus)
{
}

FriendStatus FriendGetPlayerStatus()
{
    return {};
}
