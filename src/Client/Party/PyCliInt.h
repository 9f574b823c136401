// What the sources of the party client share.
#pragma once

#include "Client/ClientModule.h"
#include "Client/Party/PyCli.h"
#include "Events/PartyEvents.h"
#include "Messages/PartyMsg.h"
#include "Messages/PartyPlayerFlags.h"

#include <map>
#include <set>

struct PyParty
{
    PartyId id{};
    std::vector<PyCliPlayer> players;
    std::vector<PyCliHenchman> henchmen;
    std::vector<PyCliHero> heroes;
    std::vector<AgentId> minions;
    uint32_t status = 0;

    std::vector<PyCliRosterEntry> roster;     // of all the above
    bool isRosterOld = false;
};

enum PyFlag : uint32_t
{
    PY_BATTLES_ASKED = 1 << 0,     // the server hasn't answered yet
    PY_CANCEL_ASKED = 1 << 1,
    PY_ENTER_ASKED = 1 << 2,
    PY_BUSY = PY_BATTLES_ASKED | PY_CANCEL_ASKED | PY_ENTER_ASKED,
    PY_CAN_CANCEL = 1 << 3,
    PY_COMPETES = 1 << 4,
    PY_MAY_OBSERVE = 1 << 5,
    PY_BATTLES_OPEN = 1 << 6,
    PY_LEADS = 1 << 7,     // the own party
    PY_OBSERVES = 1 << 8
};

struct PySearch
{
    uint32_t own = 0;                          // the own entry
    std::set<uint32_t> outgoing, incoming;     // whom it has asked, and who has asked it
    std::map<uint32_t, PyCliSearchEntry> entries;
};

struct PyCliContext
{
    std::map<PartyId, PyParty> parties;
    std::optional<PyParty> next;     // is being described; nobody sees it until it is whole
    PartyId own{};
    std::vector<PlayerId> marked;     // who of the own party has something marked, the latest last

    uint32_t flags = 0;     // PyFlag
    uint32_t mode = 0;
    uint32_t optionWord = 0;
    uint32_t holds = 0;     // on the windows of the party
    std::map<uint32_t, PyCliBattle> battles;
    std::vector<PartyId> received, sent;        // invitations. A party is in one of them at most
    std::optional<std::vector<MapId>> maps;     // none until they have come
    std::vector<PyCliMapOption> mapOptions;

    PySearch search;
};
inline const ClientModule<PyCliContext, PropSlot::PARTY> s_party;

// A stored party, or null. PartyId{} is the own one.
PyParty* PyFind(PartyId party);
inline PyParty* PyOwn()
{
    return PyFind({});
}

// As events name it: the own one is PartyId{}.
inline PartyId PyShown(PartyId party)
{
    return party == s_party->own ? PartyId{} : party;
}

inline bool PyHas(uint32_t flags)
{
    return s_party->flags & flags;
}
inline void PySet(uint32_t flags, bool on)
{
    s_party->flags = on ? s_party->flags | flags : s_party->flags & ~flags;
}
