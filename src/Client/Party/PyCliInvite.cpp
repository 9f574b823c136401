// Not built yet.
#include "Client/Party/PyCli.h"

bool PyCliInvitePlayer(AgentId)
{
    return {};
}

bool PyCliInviteByName(const char16_t*)
{
    return {};
}

bool PyCliAddHenchman(AgentId)
{
    return {};
}

bool PyCliRemoveHenchman(AgentId)
{
    return {};
}

bool PyCliRemovePlayer(PlayerId)
{
    return {};
}

void PyCliInviteAccept(PartyId)
{
}

void PyCliInviteDecline(PartyId)
{
}

void PyCliInviteCancel(PartyId)
{
}

void PyCliLeaveParty()
{
}

std::vector<PartyId> PyCliGetListAParties()
{
    return {};
}

std::vector<PartyId> PyCliGetListBParties()
{
    return {};
}

bool PyCliPartyInListB(PlayerId)
{
    return {};
}

bool PyCliGetFlag80()
{
    return {};
}

bool PyCliGetFlag10()
{
    return {};
}

bool PyCliGetFlag40()
{
    return {};
}

bool PyCliGetFlag100()
{
    return {};
}

bool PyCliIsPartyHeld()
{
    return {};
}

bool PyCliIsModeActive()
{
    return {};
}

bool PyCliOptionOrMode3()
{
    return {};
}

void PyCliSetFlag10(bool)
{
}

void PyCliPlayerRequest(bool)
{
}

void PyCliStatusRequest()
{
}

const PyCliBattle* PyCliBattleGet(uint32_t)
{
    return {};
}

const PyCliBattle* PyCliBattleNext(uint32_t&)
{
    return {};
}

void PyCliSelectionOpen()
{
}

void PyCliSelectionClose()
{
}

void PyCliSelectEntry(uint32_t, const char16_t*)
{
}

void PyCliSelectEntryByKey(uint32_t)
{
}

void PyCliGetOptions()
{
}

std::span<const PyCliMapOption> PyCliGetMapOptions()
{
    return {};
}

void PyCliEnter(uint32_t)
{
}

void PyCliEnterMap(MapId, uint32_t, uint32_t)
{
}

void PyCliObservedPartiesRequest()
{
}

void PyCliTravelByGuid(const std::array<uint8_t, 16>&, bool)
{
}

void PyCliTravelToMap(MapId, uint32_t, uint32_t, uint32_t, bool)
{
}

void PyCliTravelOther(bool)
{
}

CodedText PyCliGetResultText(uint32_t)
{
    return {};
}
