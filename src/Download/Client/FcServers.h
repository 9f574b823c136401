// The file servers that are known: which one to try next, and which one to use.
//
// It knows neither sockets nor clock. Servers stand in three groups by their names, which are tried side by side; within a group
// they take turns.
#pragma once

#include "Download/Client/FcPace.h"
#include "Download/Client/FcProtocol.h"
#include "Download/Client/FcWait.h"
#include "Platform/Exe/ExeAddr.h"

#include <memory>
#include <span>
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

// Beside the one in use, a server may show that it's quicker.
struct FcRace
{
    FcWanted file;                 // which both are to bring; none: there is no race
    TimeMs since = 0;              // the last one began; earlier where the next one is due
    uint32_t usedReceived = 0;     // by the one in use until then
    bool isThere = false;          // the file has come, and it will turn out whether it's genuine

    bool IsOn() const { return file.version != FILE_ID_NONE; }
    void End()
    {
        file = {};
        isThere = false;
    }
};

// One address, with its connection.
struct FcServer
{
    ExeAddress address = {};
    uint32_t name = 0;     // that led to it last
    uint32_t group = 0;
    FcServerState state = FcServerState::IDLE;
    bool changesPort = false;       // before it is tried again: it did not announce itself
    bool isOnOtherPort = false;     // than at first
    uint32_t connectId = 0;
    W9xSocketRec* socket = nullptr;
    uint32_t latency = 0;     // from the connect to the announcement, in ms
    FcWait wait;
    TimeMs lastTried = 0;
    TimeMs lastReceived = 0;
    TimeMs lastActive = 0;     // received, or kept alive
    uint32_t cancels = 0;      // that it hasn't replied to

    uint32_t program = 0;     // what it announced
    uint32_t table = 0;
    uint32_t value = 0;

    FcPace pace;
    FcSplitter splitter;

    FcRace race;
    FcReceived incoming;            // the file that arrives
    uint32_t incomingBytes = 0;     // as it travels; 0 when there is none
    uint32_t received = 0;          // file data on this line
    uint32_t notices = 0;           // bytes of these

    bool IsAwaited() const { return state == FcServerState::CONNECTING || state == FcServerState::CONNECTED; }
    bool IsOpen() const { return state == FcServerState::CONNECTED || state == FcServerState::ANNOUNCED; }
};

// What is kept of a server for the next run.
struct FcKeptServer
{
    uint32_t ip = 0;
    uint32_t name = 0;
    uint32_t waited = 0;     // ms more than because of the best one

    bool operator==(const FcKeptServer&) const = default;
};

class FcServers
{
public:
    static constexpr uint32_t GROUPS = 3;
    static constexpr uint32_t REST_MS = 10000;           // between connects to the same server
    static constexpr uint32_t MOST_PAUSE_MS = 60000;     // until it may race again
    static constexpr uint8_t GROUP_OF_NAME[] = {0, 1, 2, 0, 0, 0, 2, 2, 2, 1, 1, 1};

    // From an earlier run. They are tried once a name leads to them.
    void Restore(std::span<const FcKeptServer> kept);
    std::vector<FcKeptServer> Keep() const;

    // Where a name leads now, which may be elsewhere each time: a new address begins with the most that the player has waited
    // because of any other. One that is known, whatever the port, keeps its turn, but changes its group.
    void SetAddresses(uint32_t name, std::span<const ExeAddress> found, TimeMs now);

    // The server of a group whose turn it is, of those below a level whose last race is so long ago; null while the group must wait.
    // Those that have announced themselves in this run come first.
    FcServer* NextToTry(uint32_t group, uint32_t level, uint32_t pauseMs, TimeMs now);

    // The quickest of the lowest level; null while it's worth waiting for others.
    FcServer* Best(TimeMs now) const;

    // After the client had none. Since the chosen one was there, it has waited for better ones.
    void BlameMissing(const FcServer& chosen, TimeMs now);

    bool AreIdle() const;
    size_t Count() const;     // to which names have led in this run
    auto begin() const { return m_servers.begin(); }
    auto end() const { return m_servers.end(); }

private:
    bool MayBeTried(const FcServer& server, uint32_t pauseMs, TimeMs now) const;
    FcServer* BestAnnounced() const;

    std::vector<std::unique_ptr<FcServer>> m_servers;     // those of a group in the order of their turns
};
