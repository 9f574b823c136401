#include "Download/Client/FcServers.h"

#include <algorithm>
#include <tuple>

namespace
{
constexpr ptrdiff_t MOST_CONNECTING = 5;
constexpr uint32_t GROUP_REST_MS = 5000;
constexpr size_t MOST_ADDRESSES = 3;     // of a name: whoever has many could else hold up the others, one after another
constexpr uint32_t NO_GROUP = FcServers::GROUPS;     // no name has led to it yet

constexpr uint32_t QUICK_MS = 200;         // nobody waits for a server that is quicker still
constexpr uint32_t PATIENCE_MS = 3000;     // for better ones, once another is there
constexpr uint32_t KEPT_STEP_MS = 250;

// No more than three levels after the best one, so that whoever is of use again has a chance. With less, evenings on a slow line
// would make those as good as new that have kept the player out.
constexpr uint32_t MOST_KEPT_MS = 15 * FcWait::FIRST_LEVEL_MS - KEPT_STEP_MS;

// Spans may be longer than half of what the clock counts, when one server has done for weeks.
uint32_t Since(TimeMs then, TimeMs now)
{
    return now - then;
}
}

void FcServers::Restore(std::span<const FcKeptServer> kept)
{
    for (const FcKeptServer& one : kept)
    {
        m_servers.push_back(std::make_unique<FcServer>());
        FcServer& server = *m_servers.back();
        server.address.ip = one.ip;
        server.name = one.name;
        server.group = NO_GROUP;
        server.wait = FcWait(std::min(one.waited, MOST_KEPT_MS));
    }
}

std::vector<FcKeptServer> FcServers::Keep() const
{
    uint32_t least = ~0u;
    for (const auto& server : m_servers)
        least = std::min(least, server->wait.Ms());
    least -= least % FcWait::FIRST_LEVEL_MS;     // else what the best one costs in each run would never add up
    std::vector<FcKeptServer> kept;
    for (const auto& server : m_servers)
    {
        const uint32_t more = std::min(server->wait.Ms() - least, MOST_KEPT_MS);
        if (server->program || more || server->group == NO_GROUP)
            kept.push_back({server->address.ip, server->name, more / KEPT_STEP_MS * KEPT_STEP_MS});
    }
    return kept;
}

void FcServers::SetAddresses(uint32_t name, std::span<const ExeAddress> found, TimeMs now)
{
    const std::span<const ExeAddress> addresses = found.first(std::min(found.size(), MOST_ADDRESSES));
    uint32_t waited = 0;
    for (const auto& server : m_servers)
        if (server->name == name)
            waited = std::max(waited, server->wait.Ms());
    bool hasNew = false;
    for (const ExeAddress& address : addresses)
    {
        auto known =
            std::ranges::find_if(m_servers, [&](const auto& s) { return ExeAddrEqualIp(s->address, address); });
        if (known == m_servers.end())
        {
            m_servers.push_back(std::make_unique<FcServer>());
            known = m_servers.end() - 1;
            (*known)->wait = FcWait(waited);
            (*known)->group = NO_GROUP;
            hasNew = true;
        }
        if ((*known)->group == NO_GROUP)
        {
            (*known)->address = address;
            (*known)->lastTried = now - REST_MS - 1;
            (*known)->race.since = now - MOST_PAUSE_MS;
        }
        (*known)->name = name;
        (*known)->group = GROUP_OF_NAME[name];
    }
    const auto isGone = [&](const auto& server)
    {
        return server->name == name && server->state == FcServerState::IDLE && !server->program &&
               std::ranges::none_of(addresses, [&](const ExeAddress& a) { return ExeAddrEqualIp(a, server->address); });
    };
    if (hasNew)     // which remembers what they have cost
        std::erase_if(m_servers, isGone);
}

// Those that have cost more take neither its place nor its time.
bool FcServers::MayBeTried(const FcServer& server, uint32_t pauseMs, TimeMs now) const
{
    if (server.state != FcServerState::IDLE || Since(server.lastTried, now) < REST_MS ||
        Since(server.race.since, now) < pauseMs)
        return false;
    return std::ranges::none_of(m_servers,
                                [&](const auto& other)
                                {
                                    return other->group == server.group && other->wait.Ms() <= server.wait.Ms() &&
                                           Since(other->lastTried, now) < GROUP_REST_MS;
                                });
}

FcServer* FcServers::NextToTry(uint32_t group, uint32_t level, uint32_t pauseMs, TimeMs now)
{
    const auto isConnecting = [](const auto& server) { return server->state == FcServerState::CONNECTING; };
    if (std::ranges::count_if(m_servers, isConnecting) >= MOST_CONNECTING)
        return nullptr;
    const auto isNext = [&](const auto& server)
    { return server->group == group && server->wait.Level() < level && MayBeTried(*server, pauseMs, now); };
    auto next = std::ranges::find_if(m_servers, [&](const auto& server) { return server->program && isNext(server); });
    if (next == m_servers.end())
        next = std::ranges::find_if(m_servers, isNext);
    if (next == m_servers.end())
        return nullptr;
    std::rotate(next, next + 1, m_servers.end());
    return m_servers.back().get();
}

FcServer* FcServers::BestAnnounced() const
{
    const auto rank = [](const FcServer& server)
    { return std::tuple(server.wait.Level(), server.latency, server.group); };
    FcServer* best = nullptr;
    for (const auto& server : m_servers)
        if (server->state == FcServerState::ANNOUNCED && (!best || rank(*server) < rank(*best)))
            best = server.get();
    return best;
}

FcServer* FcServers::Best(TimeMs now) const
{
    FcServer* const best = BestAnnounced();
    if (!best || Since(best->lastTried, now) >= best->latency + PATIENCE_MS)
        return best;
    const auto isWorthIt = [&](const auto& server)
    {
        const bool mayBeQuicker = server->IsAwaited() && Since(server->lastTried, now) < best->latency;
        return server->wait.Level() < best->wait.Level() + (mayBeQuicker && best->latency >= QUICK_MS);
    };
    return std::ranges::any_of(m_servers, isWorthIt) ? nullptr : best;
}

void FcServers::BlameMissing(const FcServer& chosen, TimeMs now)
{
    const uint32_t waited = std::min(Since(chosen.lastTried + chosen.latency, now), PATIENCE_MS);
    for (const auto& server : m_servers)
        if (server->wait.Level() < chosen.wait.Level())
            server->wait = FcWait(server->wait.Ms() + waited);
}

size_t FcServers::Count() const
{
    return static_cast<size_t>(
        std::ranges::count_if(m_servers, [](const auto& server) { return server->group != NO_GROUP; }));
}

bool FcServers::AreIdle() const
{
    return std::ranges::all_of(m_servers, [](const auto& server) { return server->state == FcServerState::IDLE; });
}
