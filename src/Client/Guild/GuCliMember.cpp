// Not built yet.
#include "Client/Guild/GuCli.h"

const GuCliMember* GuCliMemberGet(uint32_t)
{
    return {};
}

const GuCliMember* GuCliMemberNext(uint32_t&)
{
    return {};
}

uint32_t GuCliMemberCountRanks3To5()
{
    return {};
}

const GuCliInvitation* GuCliInviteGet(uint32_t)
{
    return {};
}

const GuCliInvitation* GuCliInviteNext(uint32_t&)
{
    return {};
}

uint32_t GuCliInviteGetCount(GuCliInvitationKind)
{
    return {};
}

const GuCliNews* GuCliEventGet(uint32_t)
{
    return {};
}

void GuCliSetLeader(const char16_t*, uint32_t)
{
}

void GuCliDemote(const char16_t*, uint32_t)
{
}

void GuCliPromote(const char16_t*, uint32_t)
{
}

void GuCliExpel(const char16_t*, uint32_t)
{
}

void GuCliInvite(const char16_t*, GuCliInvitationKind, uint32_t)
{
}

void GuCliInviteTakeBack(const char16_t*, GuCliInvitationKind, uint32_t)
{
}

void GuCliInviteAccept(uint32_t, uint32_t)
{
}

void GuCliInviteDecline(uint32_t, uint32_t)
{
}

void GuCliLeave(uint32_t)
{
}

void GuCliSetMotd(const char16_t*, uint32_t)
{
}

void GuCliLeaderRequestByValue(uint32_t, uint32_t)
{
}

void GuCliOfficerRequestByName3(const char16_t*, uint32_t)
{
}
