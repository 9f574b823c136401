// The file servers that are known: which one to try next, and which one to use.
//
// It knows neither sockets nor clock. Servers stand in three groups by their names, which are tried side by side; within a group
// they take turns.
#pragma once

#include "Download/Client/FcPace.h"
#include "Download/Client/FcProtocol.h"
#include "Platform/Exe/ExeAddr.h"

#include <memory>
#include <vector>

struct W9xSocketRec;

// | state      | what holds                                       | left in FcSrv by                       |
// |------------|--------------------------------------------------|----------------------------------------|
// | IDLE       | neither connect nor socket                       | Connect                                |
// | CONNECTING | connectId names the connect                      | OnConnectFailed, OnConnected           |
// | CONNECTED  | there is a socket                                | OnServerInfo, ShutDown, OnClosed       |
// | ANNOUNCED  | there is a socket, and the latency is known      | ShutDown, OnClosed                     |
// | CLOSING    | there is a socket, but nothing counts that comes | OnClosed                               |
enum class FcServerState
{
    IDLE,
    CONNECTING,
    CONNECTED,
    ANNOUNCED,
    CLOSING
};

// One address, with its connection.
struct FcServer
{
    ExeAddress address = {};
    uint32_t name = 0;     // that led to it last
    uint32_t group = 0;
    FcServerState state = FcServerState::IDLE;
    bool changesPort = false;     // before it is tried again: it did not announce itself
    bool isOnOtherPort = false;     // than at first
    uint32_t connectId = 0;
    W9xSocketRec* socket = nullptr;
    uint32_t latency = 0;             // from the connect to the announcement, in ms; or as long as it was awaited
    uint32_t failures = 0;            // of connects, and of what came
    uint32_t lastingFailures = 0;     // of these, for which nothing makes up: the player has waited
    TimeMs lastTried = 0;             // or lost
    TimeMs lastReceived = 0;
    TimeMs lastActive = 0;     // received, or kept alive
    uint32_t cancels = 0;      // that it hasn't replied to

    uint32_t program = 0;     // what it announced
    uint32_t table = 0;
    uint32_t value = 0;

    FcPace pace;
    FcSplitter splitter;

    bool IsOpen() const { return state == FcServerState::CONNECTED || state == FcServerState::ANNOUNCED; }
};

// Those that have done better than others.
struct FcTrusted
{
    std::vector<uint32_t> addresses;
    uint32_t names = 0;     // a bit for each whose servers all have: it may lead to another address next time

    bool operator==(const FcTrusted&) const = default;
};

class FcServers
{
public:
    static constexpr uint32_t GROUPS = 3;
    static constexpr uint8_t GROUP_OF_NAME[] = {0, 1, 2, 0, 0, 0, 2, 2, 2, 1, 1, 1};

    // A new one may be tried at once. One that is known by its address, whatever the port, keeps its turn, but changes its group.
    void Add(const ExeAddress& address, uint32_t name, TimeMs now);

    // Where a name leads now, which may be elsewhere each time. Those to which it led before are forgotten, but for any that
    // has announced itself once, and new ones take over their failures: else one of them would always be the soundest.
    void SetAddresses(uint32_t name, std::span<const ExeAddress> addresses, TimeMs now);

    // In an earlier run. All others count as failed.
    void Prefer(const FcTrusted& trusted);

    // All names have been looked up: preferred ones to which none has led aren't waited for.
    void StopAwaiting() { m_awaitsMissing = false; }

    // Those that have failed least often, for the next run: to be slow to announce itself counts as a failure there. None until
    // somebody has failed.
    FcTrusted Soundest() const;

    // The server of a group whose turn it is; null while the group must wait.
    FcServer* NextToTry(uint32_t group, TimeMs now);

    // Of those that have announced themselves and failed least often, the quickest; null while it's worth waiting for others.
    FcServer* Best(TimeMs now) const;

    // Takes a server that was late for no sounder than the others are now, whatever it sends later. True when one of these
    // hasn't failed.
    bool PutLevel(FcServer& server) const;

    // Lets the server come after all others from now on. False when there are none.
    bool PutLast(FcServer& server) const;

    bool AreIdle() const;
    bool IsEmpty() const { return m_servers.empty(); }
    size_t Count() const { return m_servers.size(); }
    auto begin() const { return m_servers.begin(); }
    auto end() const { return m_servers.end(); }

private:
    bool MayBeTried(const FcServer& server, TimeMs now) const;
    bool IsSettled(uint32_t group, const FcServer& best, TimeMs now) const;
    bool WaitsForSounder(const FcServer& best, TimeMs now) const;

    std::vector<std::unique_ptr<FcServer>> m_servers;     // those of a group in the order of their turns
    std::vector<uint32_t> m_missing;                      // addresses of preferred ones to which no name has led yet
    uint32_t m_failures[std::size(GROUP_OF_NAME)] = {};     // of names: new servers to which they lead begin with these
    bool m_hasPreferred = false, m_awaitsMissing = false;
};
