// Matches that can be watched.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/Time.h"
#include "Events/MissionEvents.h"

namespace
{
constexpr size_t MATCHES_MOST = 1024;
constexpr uint32_t LIST_LASTS_MS = 15000;

struct Receiver
{
    static void On(const In::MatchEntry& in)
    {
        Array<MsCliObserveEntry>& pending = s_mission->observe.pending;
        if (pending.Count() >= MATCHES_MOST)
            return ClientRefuse(in);
        MsCliObserveEntry match{in.match, {in.a, in.b, in.c, in.d, in.e}, {}};
        for (const auto& from : in.teams)
        {
            MsCliObserveTeam& team = match.teams.emplace_back();
            std::copy(from.a.begin(), from.a.end(), team.values);
            team.values[7] = from.b;
            team.values[8] = from.c;
            team.name = from.name;
        }
        pending.Add(std::move(match));
    }
    static void On(const In::MatchesEnd&)
    {
        s_mission->observe.listed = std::exchange(s_mission->observe.pending, {});
        GamePost(MatchesListed{});
    }
};
const GameReceiver<Receiver> s_receiver;
}

void MsCliObserveRequestList()
{
    std::optional<TimeMs>& asked = s_mission->observe.asked;
    if (asked && TimeGetMs() - *asked < LIST_LASTS_MS)
    {
        GamePost(MatchesListed{});
        return;
    }
    asked = TimeGetMs();
    GameSend(Out::MatchesAsk{});
}

uint32_t MsCliObserveGetCount()
{
    return static_cast<uint32_t>(s_mission->observe.listed.Count());
}

const MsCliObserveEntry* MsCliObserveGetByIndex(uint32_t index)
{
    const Array<MsCliObserveEntry>& listed = s_mission->observe.listed;
    return index < listed.Count() ? &listed[index] : nullptr;
}

const MsCliObserveEntry* MsCliObserveFind(uint32_t match)
{
    for (const MsCliObserveEntry& entry : s_mission->observe.listed)
        if (entry.match == match)
            return &entry;
    return nullptr;
}

// The list may have changed since a window showed it.
void MsCliObserveMatch(uint32_t match)
{
    if (MsCliObserveFind(match))
        GameSend(Out::MatchObserve{.match = match});
}
