// Parties: who is in them, invitations, the search for others, and where a party enters.
//
// PartyId{} is the own party. Records last until the next message. Names are plain, other texts coded. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

struct PyCliPlayer
{
    PlayerId player{};
    uint32_t mark = 0;            // what the player has marked
    bool isReachable = false;     // the chat offers the name to whoever writes to somebody
    bool isReady = false;
    bool bit2 = false;     // told, and of no use here
};
struct PyCliHenchman
{
    AgentId agent{};
    std::u16string name;
    uint32_t a = 0, b = 0;
};
struct PyCliHero
{
    AgentId agent{};
    PlayerId owner{};
    HeroId hero{};
    uint32_t value = 0;
};
// In the order in which party windows show them: each player, then the player's heroes; henchmen; minions.
struct PyCliRosterEntry
{
    uint32_t position = 0;
    PlayerId player{};     // or nobody for the others
    AgentId agent{};
};

// --- Members ---

PartyId PyCliGetOwnPartyId();
std::span<const PyCliPlayer> PyCliPartyGetPlayers(PartyId party);
std::span<const PyCliHenchman> PyCliPartyGetHenchmen(PartyId party);
std::span<const PyCliHero> PyCliPartyGetHeroes(PartyId party);
std::span<const AgentId> PyCliPartyGetMinions(PartyId party);
std::span<const PyCliRosterEntry> PyCliRosterGet(PartyId party);
std::optional<uint32_t> PyCliPartyFindPlayer(PartyId party, PlayerId player);     // the place in the list
std::optional<uint32_t> PyCliPartyFindHenchman(PartyId party, AgentId agent);
std::optional<PlayerId> PyCliPartyFindHero(PartyId party, AgentId agent);     // who owns it
const PyCliRosterEntry* PyCliRosterFindAgent(PartyId party, AgentId agent);
const PyCliRosterEntry* PyCliRosterFindPlayer(PartyId party, PlayerId player);
uint32_t PyCliPartyGetStatus(PartyId party);
bool PyCliPartyGetPlayerBit1(PartyId party, PlayerId player);
inline constexpr auto& PyCliPartyIsPlayerReady = PyCliPartyGetPlayerBit1;
const PyCliPlayer* PyCliGetMarkedPlayer(uint32_t index);     // 0 is the latest
void PyCliReset();

// What the character client hears of parties.
void PyCliMinionAdd(PartyId party, AgentId agent);
void PyCliMinionRemove(PartyId party, AgentId agent);
void PyCliPlayerSetValue(PlayerId player, uint32_t value);
inline constexpr auto& PyCliPlayerSetMark = PyCliPlayerSetValue;

// --- Invitations. Requests of who doesn't lead the party send nothing and answer false. ---

bool PyCliInvitePlayer(AgentId agent);
bool PyCliInviteByName(const char16_t* name);
bool PyCliAddHenchman(AgentId agent);
bool PyCliRemoveHenchman(AgentId agent);
bool PyCliRemovePlayer(PlayerId player);
void PyCliInviteAccept(PartyId party);
void PyCliInviteDecline(PartyId party);
void PyCliInviteCancel(PartyId party);
void PyCliLeaveParty();
std::vector<PartyId> PyCliGetListAParties();
inline constexpr auto& PyCliGetInvitingParties = PyCliGetListAParties;
std::vector<PartyId> PyCliGetListBParties();
inline constexpr auto& PyCliGetInvitedParties = PyCliGetListBParties;
bool PyCliPartyInListB(PlayerId player);

// --- What the party does ---

bool PyCliGetFlag80();
inline constexpr auto& PyCliIsLeader = PyCliGetFlag80;
bool PyCliGetFlag10();
inline constexpr auto& PyCliIsCompeting = PyCliGetFlag10;
bool PyCliGetFlag40();
inline constexpr auto& PyCliMayChooseBattle = PyCliGetFlag40;
bool PyCliGetFlag100();
inline constexpr auto& PyCliOnlyObserves = PyCliGetFlag100;
bool PyCliIsPartyHeld();
bool PyCliCanCancelStart();     // members may, too
bool PyCliIsModeActive();
inline constexpr auto& PyCliIsEntering = PyCliIsModeActive;
bool PyCliOptionOrMode3();
inline constexpr auto& PyCliIsInTournament = PyCliOptionOrMode3;
void PyCliSetFlag10(bool on);
void PyCliPlayerRequest(bool isReady);
void PyCliStatusRequest();     // no longer enters

struct PyCliBattle
{
    uint32_t index = 0;
    uint32_t kind = 0;
    std::u16string name;
    uint32_t a = 0, b = 0;
    uint32_t tournament = 0;     // or 0
};
const PyCliBattle* PyCliBattleGet(uint32_t index);
const PyCliBattle* PyCliBattleNext(uint32_t& cursor);     // that can be chosen; null at the end
void PyCliSelectionOpen();
void PyCliSelectionClose();
void PyCliSelectEntry(uint32_t index, const char16_t* text);
void PyCliSelectEntryByKey(uint32_t tournament);

struct PyCliMapOption
{
    uint32_t value = 0;
    TextId name{}, description{};
};
void PyCliGetOptions();     // PartyMapsListed follows
std::span<const PyCliMapOption> PyCliGetMapOptions();
void PyCliEnter(uint32_t value);
void PyCliEnterMap(MapId map, uint32_t option, uint32_t value);
void PyCliObservedPartiesRequest();

bool PyCliTravelLeavesParty();     // whoever leads the others takes them along
void PyCliTravelByGuid(const std::array<uint8_t, 16>& guild, bool isFromEvent);
void PyCliTravelToMap(MapId map, uint32_t region, uint32_t district, uint32_t language, bool isFromEvent);
void PyCliTravelOther(bool isFromEvent);
CodedText PyCliGetResultText(uint32_t code);     // or none

// --- Search ---

struct PyCliSearchEntry
{
    uint32_t entry = 0;
    uint32_t value2 = 0, value3 = 0, members = 0, places = 0, value6 = 0, value7 = 0;
    std::u16string text;     // plain
    std::u16string name;
    uint32_t value10 = 0, value11 = 0, value12 = 0, value13 = 0;
};
const PyCliSearchEntry* PyCliSearchFind(uint32_t entry);
const PyCliSearchEntry* PyCliSearchNext(uint32_t& cursor);     // null at the end
uint32_t PyCliSearchGetCurrent();                              // the own one, or 0
bool PyCliSearchInOutgoing(uint32_t entry);
bool PyCliSearchInIncoming(uint32_t entry);
void PyCliSearchPublish(uint32_t kind, const char16_t* text, uint32_t target);
void PyCliSearchWithdraw();
void PyCliSearchRequestA(uint32_t entry);
inline constexpr auto& PyCliSearchAsk = PyCliSearchRequestA;
void PyCliSearchRequestB(uint32_t entry);
inline constexpr auto& PyCliSearchTakeBack = PyCliSearchRequestB;
void PyCliSearchSetOption(uint32_t value);
