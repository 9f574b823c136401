// Not built yet.
#include "Client/Party/PyCli.h"

PartyId PyCliGetOwnPartyId()
{
    return {};
}

std::span<const PyCliPlayer> PyCliPartyGetPlayers(PartyId)
{
    return {};
}

std::span<const PyCliHenchman> PyCliPartyGetHenchmen(PartyId)
{
    return {};
}

std::span<const PyCliHero> PyCliPartyGetHeroes(PartyId)
{
    return {};
}

std::span<const AgentId> PyCliPartyGetMinions(PartyId)
{
    return {};
}

std::span<const PyCliRosterEntry> PyCliRosterGet(PartyId)
{
    return {};
}

std::optional<uint32_t> PyCliPartyFindPlayer(PartyId, PlayerId)
{
    return {};
}

std::optional<uint32_t> PyCliPartyFindHenchman(PartyId, AgentId)
{
    return {};
}

std::optional<PlayerId> PyCliPartyFindHero(PartyId, AgentId)
{
    return {};
}

const PyCliRosterEntry* PyCliRosterFindAgent(PartyId, AgentId)
{
    return {};
}

const PyCliRosterEntry* PyCliRosterFindPlayer(PartyId, PlayerId)
{
    return {};
}

uint32_t PyCliPartyGetStatus(PartyId)
{
    return {};
}

bool PyCliPartyGetPlayerBit1(PartyId, PlayerId)
{
    return {};
}

const PyCliPlayer* PyCliGetMarkedPlayer(uint32_t)
{
    return {};
}

void PyCliReset()
{
}

void PyCliMinionAdd(PartyId, AgentId)
{
}

void PyCliMinionRemove(PartyId, AgentId)
{
}

void PyCliPlayerSetValue(PlayerId, uint32_t)
{
}
