#include "Download/Client/FcServers.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace
{
constexpr ptrdiff_t MOST_CONNECTING = 5;
constexpr uint32_t MOST_IN_GROUP = 2;     // connections that are open or opening
constexpr uint32_t GROUP_REST_MS = 5000;
constexpr uint32_t SERVER_REST_MS = 10000;

constexpr uint32_t QUICK_MS = 200;     // nobody waits for a server that is quicker still
constexpr uint32_t PATIENCE_MS = 3000;
// Until one whose line was lost was tried again.
constexpr uint32_t SOUNDER_PATIENCE_MS = SERVER_REST_MS + PATIENCE_MS;

// Spans may be longer than half of what the clock counts, when one server has done for weeks.
uint32_t Since(TimeMs then, TimeMs now)
{
    return now - then;
}
}

void FcServers::Add(const ExeAddress& address, uint32_t name, TimeMs now)
{
    auto known = std::ranges::find_if(m_servers, [&](const auto& s) { return ExeAddrEqualIp(s->address, address); });
    if (known == m_servers.end())
    {
        m_servers.push_back(std::make_unique<FcServer>());
        known = m_servers.end() - 1;
        (*known)->address = address;
        (*known)->lastTried = now - SERVER_REST_MS - 1;
        (*known)->failures = std::erase(m_missing, address.ip) ? 0 : m_failures[name];
    }
    (*known)->name = name;
    (*known)->group = GROUP_OF_NAME[name];
}

void FcServers::SetAddresses(uint32_t name, std::span<const ExeAddress> addresses, TimeMs now)
{
    const auto hasFailed = [&](const auto& server)
    { return server->name == name && server->failures > m_failures[name]; };
    m_failures[name] += std::ranges::any_of(m_servers, hasFailed);
    for (const ExeAddress& address : addresses)
        Add(address, name, now);
    const auto isGone = [&](const auto& server)
    {
        return server->name == name && server->state == FcServerState::IDLE && !server->program &&
               std::ranges::none_of(addresses, [&](const ExeAddress& a) { return ExeAddrEqualIp(a, server->address); });
    };
    std::erase_if(m_servers, isGone);
}

void FcServers::Prefer(const FcTrusted& trusted)
{
    m_missing = trusted.addresses;
    m_hasPreferred = m_awaitsMissing = !m_missing.empty();
    for (uint32_t name = 0; name < std::size(m_failures); ++name)
        m_failures[name] = m_hasPreferred && !(trusted.names >> name & 1);
}

FcTrusted FcServers::Soundest() const
{
    const auto failures = [](const FcServer& server) { return server.failures + (server.latency > PATIENCE_MS); };
    FcTrusted soundest;
    if (m_awaitsMissing)     // else they may be gone for good
        soundest.addresses = m_missing;
    uint32_t least = soundest.addresses.empty() ? ~0u : 0;
    for (const auto& server : m_servers)
        least = std::min(least, failures(*server));
    uint32_t failed = 0;     // names
    for (const auto& server : m_servers)
    {
        const bool isSound = failures(*server) == least;
        (isSound ? soundest.names : failed) |= 1u << server->name;
        if (isSound)
            soundest.addresses.push_back(server->address.ip);
    }
    soundest.names &= ~failed;
    std::ranges::sort(soundest.addresses);
    return m_hasPreferred || failed ? soundest : FcTrusted{};
}

// Those that have failed more often take neither its place nor its time.
bool FcServers::MayBeTried(const FcServer& server, TimeMs now) const
{
    if (server.state != FcServerState::IDLE || Since(server.lastTried, now) < SERVER_REST_MS)
        return false;
    uint32_t open = 0;
    for (const auto& other : m_servers)
    {
        if (other->group != server.group || other->failures > server.failures)
            continue;
        if (Since(other->lastTried, now) < GROUP_REST_MS)
            return false;
        open += other->state != FcServerState::IDLE;
    }
    return open < MOST_IN_GROUP;
}

FcServer* FcServers::NextToTry(uint32_t group, TimeMs now)
{
    const auto isConnecting = [](const auto& server) { return server->state == FcServerState::CONNECTING; };
    if (std::ranges::count_if(m_servers, isConnecting) >= MOST_CONNECTING)
        return nullptr;
    const auto next = std::ranges::find_if(m_servers, [&](const auto& server)
                                           { return server->group == group && MayBeTried(*server, now); });
    if (next == m_servers.end())
        return nullptr;
    std::rotate(next, next + 1, m_servers.end());
    return m_servers.back().get();
}

bool FcServers::IsSettled(uint32_t group, const FcServer& best, TimeMs now) const
{
    uint32_t all = 0, announced = 0, late = 0;
    for (const auto& server : m_servers)
    {
        if (server->group != group)
            continue;
        all += server->failures <= best.failures;
        const uint32_t tried = Since(server->lastTried, now);
        if (server->state == FcServerState::ANNOUNCED)
            ++announced;
        else if (tried > PATIENCE_MS && (tried < SERVER_REST_MS || server->state != FcServerState::IDLE))
            ++late;
    }
    return announced >= std::min(all, 1u) || announced + late >= std::min(all, 2u);
}

// One that sends nothing of use would else be taken again and again, as long as it is the quickest.
bool FcServers::WaitsForSounder(const FcServer& best, TimeMs now) const
{
    const bool isEarly = Since(best.lastTried, now) < SOUNDER_PATIENCE_MS;
    const auto isWorthIt = [&](const auto& server)
    { return server->failures < best.failures && (isEarly || server->state == FcServerState::CONNECTED); };
    return std::ranges::any_of(m_servers, isWorthIt) ||
           (isEarly && best.failures && m_awaitsMissing && !m_missing.empty());
}

FcServer* FcServers::Best(TimeMs now) const
{
    const auto rank = [](const FcServer& server) { return std::tuple(server.failures, server.latency, server.group); };
    FcServer* best = nullptr;
    for (const auto& server : m_servers)
        if (server->state == FcServerState::ANNOUNCED && (!best || rank(*server) < rank(*best)))
            best = server.get();
    if (best && WaitsForSounder(*best, now))
        return nullptr;
    if (!best || best->latency < QUICK_MS)
        return best;
    for (uint32_t group = 0; group < GROUPS; ++group)
        if (!IsSettled(group, *best, now))
            return nullptr;
    return best;
}

bool FcServers::PutLevel(FcServer& server) const
{
    constexpr uint32_t NONE = ~0u;
    uint32_t least = NONE;
    for (const auto& other : m_servers)
        if (other.get() != &server)
            least = std::min(least, other->failures);
    if (least == NONE)
        return false;
    server.failures = std::max(server.failures, least);
    server.lastingFailures = std::max(least, 1u);
    return least == 0;
}

bool FcServers::PutLast(FcServer& server) const
{
    bool hasOther = false;
    for (const auto& other : m_servers)
        if (other.get() != &server)
        {
            server.failures = std::max(server.failures, other->failures + 1);
            hasOther = true;
        }
    return hasOther;
}

bool FcServers::AreIdle() const
{
    return std::ranges::all_of(m_servers, [](const auto& server) { return server->state == FcServerState::IDLE; });
}
