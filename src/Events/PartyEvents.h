// Parties, their members, and the search for them. Party 0 is the own one. The records are those of the party client.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <span>

// --- Members ---

GAME_EVENT(0x111, OwnPartySet, PartyId party; bool isLeader;);
GAME_EVENT(0x11F, PartyLeaderChanged);
GAME_EVENT(0x120, PartyPlayerAdded, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x125, PartyPlayerRemoved, PartyId party; PlayerId player;);
GAME_EVENT(0x121, PartyPlayerReachable, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x123, PartyPlayerUnreachable, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x126, PartyPlayerReadyChanged, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x124, PartyPlayerBit2Set, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x122, PartyPlayerBit2Cleared, PartyId party; const struct PyCliPlayer* player;);
GAME_EVENT(0x118, PartyHenchmanAdded, PartyId party; const struct PyCliHenchman* henchman;);
GAME_EVENT(0x119, PartyHenchmanRemoved, PartyId party; AgentId agent;);
GAME_EVENT(0x11A, PartyHenchmenRemoved, PartyId party;);
GAME_EVENT(0x11B, PartyHeroAdded, PartyId party; const struct PyCliHero* hero;);
GAME_EVENT(0x11C, PartyHeroRemoved, PartyId party; AgentId agent; PlayerId player; HeroId hero;);
GAME_EVENT(0x138, PartyMinionAdded, PartyId party; AgentId agent;);
GAME_EVENT(0x139, PartyMinionRemoved, PartyId party; AgentId agent;);

// Who has something marked: the latest of them, or nobody, and then who ended it.
GAME_EVENT(0x112, PartyMarkChanged, PlayerId player; uint32_t value; PlayerId ended;);

// --- Invitations ---

GAME_EVENT(0x11D, PartyInvited, PartyId party;);            // they invite the own party
GAME_EVENT(0x11E, PartyInvitationSent, PartyId party;);     // the own party invites them
enum class PartyInvitationEnd : uint32_t
{
    RECEIVED = 0,
    SENT = 1,
    RECEIVED_ACCEPTED = 2,
    SENT_ACCEPTED = 3
};
GAME_EVENT(0x12E, PartyInvitationEnded, PartyId party; PartyInvitationEnd end;);

// --- What the party does ---

GAME_EVENT(0x12F, PartyStatusChanged, PartyId party; uint32_t status;);
GAME_EVENT(0x127, PartyHeld, bool isHeld;);
GAME_EVENT(0x128, PartyObserves);
GAME_EVENT(0x12C, ObservedPartiesOffered);
GAME_EVENT(0x117, PartyFlag10Changed, bool isOn;);
GAME_EVENT(0x12D, PartyModeChanged, bool isActive;);
GAME_EVENT(0x12A, PartyStatusLine, const char16_t* text; bool canCancel; uint32_t seconds;);
GAME_EVENT(0x129, PartyCancelAnswered, uint32_t code; const char16_t* text;);
GAME_EVENT(0x0A7, PartyText, const char16_t* text;);
GAME_EVENT(0x13B, PartyNotice, uint32_t value; const char16_t* text;);

// Battles to choose from, and maps to enter.
GAME_EVENT(0x115, BattlesOpened, bool isOpen;);
GAME_EVENT(0x114, BattlesAnswered, uint32_t code; const char16_t* text;);
GAME_EVENT(0x116, PartyAnswered, uint32_t code; const char16_t* text;);
GAME_EVENT(0x12B, PartyMapsListed, std::span<const MapId> maps;);
GAME_EVENT(0x137, PartyEnterAnswered, uint32_t code, value; const char16_t* text;);

// --- Search ---

GAME_EVENT(0x130, SearchEntryAdded, const struct PyCliSearchEntry* entry;);
GAME_EVENT(0x133, SearchEntryChanged, const struct PyCliSearchEntry* entry; uint32_t changed;);
GAME_EVENT(0x132, SearchEntryRemoved, uint32_t entry;);
GAME_EVENT(0x131, SearchOwnEntrySet, uint32_t entry;);
GAME_EVENT(0x134, SearchAskedBy, uint32_t entry;);
GAME_EVENT(0x136, SearchAskedOf, uint32_t entry;);
GAME_EVENT(0x135, SearchAskingEnded, uint32_t entry;);
