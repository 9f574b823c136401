#include "Client/Party/PyCliInt.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Text/Const/ConstHero.h"

#include <algorithm>

namespace
{
// Of a party. Windows look at all of them whenever something happens to one.
constexpr size_t PLAYERS_MOST = 64;
constexpr size_t MEMBERS_MOST = 256;     // of each other kind

template <typename T, typename Key>
T* Find(std::vector<T>& records, Key T::*key, Key value)
{
    const auto found = std::ranges::find(records, value, key);
    return found == records.end() ? nullptr : &*found;
}

// --- What the server tells ---

// Whom a new member joins: the party that is being described, of which nobody hears yet, or a stored one.
struct Target
{
    PyParty* party = nullptr;
    bool isSilent = false;
};
Target FindTarget(PartyId party)
{
    if (s_party->next && s_party->next->id == party)
        return {&*s_party->next, true};
    return {PyFind(party), false};
}

// Who is told of twice is there once, and goes when one leaves.
template <typename Joined, typename Message, typename Member, typename Key>
void Join(const Message& in, std::vector<Member> PyParty::*members, Key Member::*key, const Member& member)
{
    const auto [party, isSilent] = FindTarget(in.party);
    if (party && Find(party->*members, key, member.*key))
        return;
    constexpr size_t MOST = std::is_same_v<Member, PyCliPlayer> ? PLAYERS_MOST : MEMBERS_MOST;
    if (!party || (party->*members).size() >= MOST)
        return ClientRefuse(in);
    (party->*members).push_back(member);
    party->isRosterOld = true;
    if (isSilent)
        return;
    GamePost(Joined{PyShown(party->id), &(party->*members).back()});
    if constexpr (requires { member.agent; })
        AvCharUpdatePartyMember(member.agent);
}

// The member who left, if there was one.
template <typename Member, typename Key>
std::optional<Member> Leave(PyParty& party, std::vector<Member> PyParty::*members, Key Member::*key, Key value)
{
    const auto found = std::ranges::find(party.*members, value, key);
    if (found == (party.*members).end())
        return {};
    const Member member = *found;
    (party.*members).erase(found);
    party.isRosterOld = true;
    return member;
}

template <typename Changed, typename Message>
void SetPlayerBit(const Message& in, bool PyCliPlayer::*bit, bool on)
{
    PyParty* party = PyFind(in.party);
    PyCliPlayer* player = party ? Find(party->players, &PyCliPlayer::player, in.player) : nullptr;
    if (!player)
        return ClientRefuse(in);
    player->*bit = on;
    GamePost(Changed{PyShown(party->id), player});
}

// Of the own party, whoever is in it and has something marked.
void ForgetMarks()
{
    std::erase_if(s_party->marked,
                  [party = PyOwn()](PlayerId id)
                  {
                      const PyCliPlayer* player = party ? Find(party->players, &PyCliPlayer::player, id) : nullptr;
                      return !player || !player->mark;
                  });
}

// The members as they were described. Minions, invitations and what players have marked are told otherwise, and stay.
void Replace(PyParty& party, PyParty& next)
{
    for (PyCliPlayer& player : next.players)
        if (const PyCliPlayer* old = Find(party.players, &PyCliPlayer::player, player.player))
            player.mark = old->mark;
    party.players = std::move(next.players);
    party.henchmen = std::move(next.henchmen);
    party.heroes = std::move(next.heroes);
    party.isRosterOld = true;
    ForgetMarks();
}

struct Receiver
{
    static void On(const In::PartyOwn& in)
    {
        if (in.party != PartyId{} && !PyFind(in.party))
            return ClientRefuse(in);
        if (in.party != PartyId{})
            s_party->own = in.party;
        ForgetMarks();
        PySet(PY_BUSY, false);
        PySet(PY_LEADS, in.isLeader);
        GamePost(OwnPartySet{in.party, in.isLeader != 0});
        if (in.isLeader)
            GamePost(PartyLeaderChanged{});
        AvCharUpdateAllPartyMembers();
    }

    static void On(const In::PartyBegin& in)
    {
        s_party->next = PyParty{.id = in.party};     // one before it that never ended is dropped
    }
    static void On(const In::PartyEnd& in)
    {
        if (!s_party->next || s_party->next->id != in.party)
            return ClientRefuse(in);
        PyParty next = std::move(*s_party->next);
        s_party->next.reset();
        if (PyParty* party = PyFind(in.party))
            Replace(*party, next);
        else if (in.party != PartyId{})
            s_party->parties[in.party] = std::move(next);
        AvCharUpdateAllPartyMembers();
    }

    static void On(const In::PartyPlayerAdd& in)
    {
        Join<PartyPlayerAdded>(in, &PyParty::players, &PyCliPlayer::player,
                               PyCliPlayer{.player = in.player,
                                           .isReachable = (in.bits & PARTY_PLAYER_IS_REACHABLE) != 0,
                                           .isReady = (in.bits & PARTY_PLAYER_IS_READY) != 0});
    }
    static void On(const In::PartyPlayerRemove& in)
    {
        PyParty* party = PyFind(in.party);
        if (!party)
            return;
        if (party->id == s_party->own && std::ranges::count(s_party->marked, in.player))
            PyCliPlayerSetMark(in.player, 0);
        if (!Leave(*party, &PyParty::players, &PyCliPlayer::player, in.player))
            return ClientRefuse(in);
        GamePost(PartyPlayerRemoved{PyShown(party->id), in.player});
        if (const AgentId agent = CharCliPlayerGetAgentId(in.player); agent != AgentId{})
            AvCharUpdatePartyMember(agent);
    }
    static void On(const In::PartyPlayerReachable& in)
    {
        SetPlayerBit<PartyPlayerReachable>(in, &PyCliPlayer::isReachable, true);
    }
    static void On(const In::PartyPlayerUnreachable& in)
    {
        SetPlayerBit<PartyPlayerUnreachable>(in, &PyCliPlayer::isReachable, false);
    }
    static void On(const In::PartyPlayerReady& in)
    {
        SetPlayerBit<PartyPlayerReadyChanged>(in, &PyCliPlayer::isReady, in.isReady);
    }
    static void On(const In::PartyPlayerSetBit2& in) { SetPlayerBit<PartyPlayerBit2Set>(in, &PyCliPlayer::bit2, true); }
    static void On(const In::PartyPlayerClearBit2& in)
    {
        SetPlayerBit<PartyPlayerBit2Cleared>(in, &PyCliPlayer::bit2, false);
    }

    static void On(const In::HenchmanJoin& in)
    {
        Join<PartyHenchmanAdded>(in, &PyParty::henchmen, &PyCliHenchman::agent,
                                 PyCliHenchman{in.agent, std::u16string(in.name), in.a, in.b});
    }
    static void On(const In::HenchmanLeave& in)
    {
        PyParty* party = PyFind(in.party);
        if (!party || !Leave(*party, &PyParty::henchmen, &PyCliHenchman::agent, in.agent))
            return;
        GamePost(PartyHenchmanRemoved{PyShown(party->id), in.agent});
        AvCharUpdatePartyMember(in.agent);
    }
    static void On(const In::HenchmenLeave& in)
    {
        PyParty* party = PyFind(in.party);
        if (!party)
            return;
        party->henchmen.clear();
        party->isRosterOld = true;
        GamePost(PartyHenchmenRemoved{PyShown(party->id)});
        AvCharUpdateAllPartyMembers();
    }

    static void On(const In::HeroJoin& in)
    {
        if (IdNumber(in.hero) >= HERO_COUNT)
            return ClientRefuse(in);
        Join<PartyHeroAdded>(in, &PyParty::heroes, &PyCliHero::agent, PyCliHero{in.agent, in.player, in.hero, in.a});
    }
    static void On(const In::HeroLeave& in)
    {
        PyParty* party = PyFind(in.party);
        if (!party)
            return;
        if (const auto hero = Leave(*party, &PyParty::heroes, &PyCliHero::agent, in.agent))
            GamePost(PartyHeroRemoved{PyShown(party->id), in.agent, in.player, hero->hero});
        AvCharUpdatePartyMember(in.agent);
    }

    static void On(const In::PartyStatus& in)
    {
        PyParty* party = PyFind(in.party);
        if (!party)
            return;
        party->status = in.status;
        GamePost(PartyStatusChanged{PyShown(party->id), in.status});
    }
};
const GameReceiver<Receiver> s_receiver;

// --- The combined roster ---

// Heroes whose player isn't in the party are not shown.
std::vector<PyCliRosterEntry> MakeRoster(const PyParty& party)
{
    std::vector<PyCliRosterEntry> roster;
    const auto add = [&](PlayerId player, AgentId agent) {
        roster.push_back({static_cast<uint32_t>(roster.size()), player, agent});
    };
    for (const PyCliPlayer& player : party.players)
    {
        add(player.player, {});
        for (const PyCliHero& hero : party.heroes)
            if (hero.owner == player.player)
                add({}, hero.agent);
    }
    for (const PyCliHenchman& henchman : party.henchmen)
        add({}, henchman.agent);
    for (const AgentId minion : party.minions)
        add({}, minion);
    return roster;
}

template <typename Key>
const PyCliRosterEntry* FindInRoster(PartyId party, Key PyCliRosterEntry::*key, Key value)
{
    const auto roster = PyCliRosterGet(party);
    const auto found = std::ranges::find(roster, value, key);
    return value == Key{} || found == roster.end() ? nullptr : &*found;
}

template <typename Member>
std::span<const Member> GetMembers(PartyId party, std::vector<Member> PyParty::*members)
{
    const PyParty* found = PyFind(party);
    return found ? std::span<const Member>(found->*members) : std::span<const Member>();
}

template <typename Member, typename Key>
std::optional<uint32_t> FindPlace(std::span<const Member> members, Key Member::*key, Key value)
{
    const auto found = std::ranges::find(members, value, key);
    return found == members.end() ? std::nullopt : std::optional(static_cast<uint32_t>(found - members.begin()));
}
}

PyParty* PyFind(PartyId party)
{
    const auto found = s_party->parties.find(party == PartyId{} ? s_party->own : party);
    return found == s_party->parties.end() ? nullptr : &found->second;
}

PartyId PyCliGetOwnPartyId()
{
    return s_party->own;
}

std::span<const PyCliPlayer> PyCliPartyGetPlayers(PartyId party)
{
    return GetMembers(party, &PyParty::players);
}

std::span<const PyCliHenchman> PyCliPartyGetHenchmen(PartyId party)
{
    return GetMembers(party, &PyParty::henchmen);
}

std::span<const PyCliHero> PyCliPartyGetHeroes(PartyId party)
{
    return GetMembers(party, &PyParty::heroes);
}

std::span<const AgentId> PyCliPartyGetMinions(PartyId party)
{
    return GetMembers(party, &PyParty::minions);
}

std::span<const PyCliRosterEntry> PyCliRosterGet(PartyId party)
{
    PyParty* found = PyFind(party);
    if (!found)
        return {};
    if (std::exchange(found->isRosterOld, false))
        found->roster = MakeRoster(*found);
    return found->roster;
}

std::optional<uint32_t> PyCliPartyFindPlayer(PartyId party, PlayerId player)
{
    return FindPlace(PyCliPartyGetPlayers(party), &PyCliPlayer::player, player);
}

std::optional<uint32_t> PyCliPartyFindHenchman(PartyId party, AgentId agent)
{
    return FindPlace(PyCliPartyGetHenchmen(party), &PyCliHenchman::agent, agent);
}

std::optional<PlayerId> PyCliPartyFindHero(PartyId party, AgentId agent)
{
    const auto heroes = PyCliPartyGetHeroes(party);
    const auto place = FindPlace(heroes, &PyCliHero::agent, agent);
    return place ? std::optional(heroes[*place].owner) : std::nullopt;
}

const PyCliRosterEntry* PyCliRosterFindAgent(PartyId party, AgentId agent)
{
    return FindInRoster(party, &PyCliRosterEntry::agent, agent);
}

const PyCliRosterEntry* PyCliRosterFindPlayer(PartyId party, PlayerId player)
{
    return FindInRoster(party, &PyCliRosterEntry::player, player);
}

uint32_t PyCliPartyGetStatus(PartyId party)
{
    const PyParty* found = PyFind(party);
    return found ? found->status : 0;
}

bool PyCliPartyGetPlayerBit1(PartyId party, PlayerId player)
{
    PyParty* found = PyFind(party);
    if (!found)
        return true;
    const PyCliPlayer* member = Find(found->players, &PyCliPlayer::player, player);
    return ED_CHECK(member) && member->isReady;
}

const PyCliPlayer* PyCliGetMarkedPlayer(uint32_t index)
{
    PyParty* party = PyOwn();
    const std::vector<PlayerId>& marked = s_party->marked;
    return party && index < marked.size()
               ? Find(party->players, &PyCliPlayer::player, marked[marked.size() - 1 - index])
               : nullptr;
}

// The option word, the own search entry and whom it has asked outlive the connection.
void PyCliReset()
{
    PyCliContext fresh;
    fresh.optionWord = s_party->optionWord;
    fresh.search = std::move(s_party->search);
    fresh.search.entries.clear();
    *s_party = std::move(fresh);
}

void PyCliMinionAdd(PartyId party, AgentId agent)
{
    PyParty* found = PyFind(party);
    if (!found)
    {
        if (party == PartyId{})
            return;
        found = &s_party->parties[party];
        found->id = party;
    }
    if (found->minions.size() >= MEMBERS_MOST || std::ranges::count(found->minions, agent))
        return;
    found->minions.push_back(agent);
    found->isRosterOld = true;
    GamePost(PartyMinionAdded{PyShown(found->id), agent});
    AvCharUpdatePartyMember(agent);
}

void PyCliMinionRemove(PartyId party, AgentId agent)
{
    PyParty* found = PyFind(party);
    if (!found)
        return;
    if (std::erase(found->minions, agent))
    {
        found->isRosterOld = true;
        GamePost(PartyMinionRemoved{PyShown(found->id), agent});
    }
    AvCharUpdatePartyMember(agent);
}

void PyCliPlayerSetValue(PlayerId player, uint32_t value)
{
    PyParty* party = PyOwn();
    PyCliPlayer* member = party ? Find(party->players, &PyCliPlayer::player, player) : nullptr;
    if (!member)
        return;
    member->mark = value;

    std::vector<PlayerId>& marked = s_party->marked;
    const bool wasLatest = !marked.empty() && marked.back() == player;
    std::erase(marked, player);
    if (value)
    {
        marked.push_back(player);
        GamePost(PartyMarkChanged{player, value, {}});
        return;
    }
    PartyMarkChanged event{{}, 0, player};
    if (const PyCliPlayer* latest = wasLatest ? PyCliGetMarkedPlayer(0) : nullptr)
    {
        event.player = latest->player;
        event.value = latest->mark;
    }
    GamePost(event);
}
