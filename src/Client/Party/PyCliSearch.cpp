#include "Client/Party/PyCliInt.h"

namespace
{
constexpr size_t ENTRIES_MOST = 1024;     // of a town: the window shows all of them

PySearch& State()
{
    return s_party->search;
}

PyCliSearchEntry* Find(uint32_t entry)
{
    return const_cast<PyCliSearchEntry*>(PyCliSearchFind(entry));
}

// What a change of an entry was about.
enum Changed : uint32_t
{
    CHANGED_ALL = 0,
    CHANGED_VALUES_4_5 = 1,
    CHANGED_VALUE_7 = 2,
    CHANGED_VALUE_6 = 4
};

struct Receiver
{
    static void On(const In::SearchEntry& in)
    {
        const bool isNew = !Find(in.entry);
        if (isNew && State().entries.size() >= ENTRIES_MOST)
            return ClientRefuse(in);
        PyCliSearchEntry& entry = State().entries[in.entry];
        entry = {.entry = in.entry,
                 .value2 = in.value2,
                 .value3 = in.value3,
                 .members = in.members,
                 .places = in.places,
                 .value6 = in.value6,
                 .value7 = in.value7,
                 .text = std::u16string(in.text),
                 .name = std::u16string(in.name),
                 .value10 = in.value10,
                 .value11 = in.value11,
                 .value12 = in.value12,
                 .value13 = in.value13};
        if (isNew)
            GamePost(SearchEntryAdded{&entry});
        else
            GamePost(SearchEntryChanged{&entry, CHANGED_ALL});
    }
    static void On(const In::SearchOwnEntry& in)
    {
        State().own = in.entry;
        State().outgoing.clear();
        State().incoming.clear();
        GamePost(SearchOwnEntrySet{in.entry});
    }
    static void On(const In::SearchEntryRemove& in)
    {
        if (State().outgoing.erase(in.entry) + State().incoming.erase(in.entry))
            GamePost(SearchAskingEnded{in.entry});
        if (!State().entries.erase(in.entry))
            return ClientRefuse(in);
        GamePost(SearchEntryRemoved{in.entry});
    }
    static void On(const In::SearchEntryMembers& in)
    {
        PyCliSearchEntry* entry = Find(in.entry);
        if (!entry)
            return;
        entry->members = in.members;
        entry->places = in.places;
        GamePost(SearchEntryChanged{entry, CHANGED_VALUES_4_5});
    }
    static void On(const In::SearchEntryValues67& in)
    {
        PyCliSearchEntry* entry = Find(in.entry);
        if (!entry)
            return;
        const uint32_t changed =
            (entry->value6 != in.value6 ? CHANGED_VALUE_6 : 0u) | (entry->value7 != in.value7 ? CHANGED_VALUE_7 : 0u);
        entry->value6 = in.value6;
        entry->value7 = in.value7;
        if (changed)
            GamePost(SearchEntryChanged{entry, changed});
    }

    // The first asks the second.
    static void On(const In::SearchAsked& in)
    {
        if (!Find(in.first) || !Find(in.second))
            return;
        if (in.first == State().own)
        {
            State().outgoing.insert(in.second);
            GamePost(SearchAskedOf{in.second});
        }
        else if (in.second == State().own)
        {
            State().incoming.insert(in.first);
            GamePost(SearchAskedBy{in.first});
        }
    }
    static void On(const In::SearchAskedBack& in)
    {
        if (!Find(in.first) || !Find(in.second))
            return;
        uint32_t other = 0;
        if (in.first == State().own)
            State().outgoing.erase(other = in.second);
        else if (in.second == State().own)
            State().incoming.erase(other = in.first);
        GamePost(SearchAskingEnded{other});
    }
};
const GameReceiver<Receiver> s_receiver;
}

const PyCliSearchEntry* PyCliSearchFind(uint32_t entry)
{
    const auto found = State().entries.find(entry);
    return found == State().entries.end() ? nullptr : &found->second;
}

const PyCliSearchEntry* PyCliSearchNext(uint32_t& cursor)
{
    const auto next = State().entries.lower_bound(cursor);
    if (next == State().entries.end())
        return nullptr;
    cursor = next->first + 1;
    return &next->second;
}

uint32_t PyCliSearchGetCurrent()
{
    return State().own;
}

bool PyCliSearchInOutgoing(uint32_t entry)
{
    return State().outgoing.contains(entry);
}

bool PyCliSearchInIncoming(uint32_t entry)
{
    return State().incoming.contains(entry);
}

void PyCliSearchPublish(uint32_t kind, const char16_t* text, uint32_t target)
{
    if (ED_CHECK(text) && PyHas(PY_LEADS))
        GameSend(Out::SearchPublish{.kind = kind, .text = text, .entry = Find(target) ? target : 0});
}

void PyCliSearchWithdraw()
{
    if (PyHas(PY_LEADS))
        GameSend(Out::SearchWithdraw{});
}

void PyCliSearchRequestA(uint32_t entry)
{
    if (Find(entry))
        GameSend(Out::SearchAsk{.entry = entry});
}

void PyCliSearchRequestB(uint32_t entry)
{
    if (Find(entry))
        GameSend(Out::SearchTakeBack{.entry = entry});
}

void PyCliSearchSetOption(uint32_t value)
{
    if (PyCliSearchGetCurrent())
        GameSend(Out::SearchSetOption{.value = value});
}
