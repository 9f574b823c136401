#include "Net/Client/GcConn.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Net/Client/DnsName.h"
#include "Net/Client/GcStored.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Main/Param.h"
#include "Text/Rules/RandomPool.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace
{
constexpr uint16_t DEFAULT_PORT = 6112;
constexpr uint32_t SAME_GENERATION = 1;
constexpr uint32_t LOOKUP_GENERATION = 0;     // the only one with look-ups
constexpr uint32_t SOCKET_BUFFER = 0xFFFF;
constexpr uint32_t AUTH_RETRIES = 1;
constexpr uint32_t GAME_RETRIES = 2;
constexpr size_t HOST_NAME_SIZE = 128;

// What may wait for the game thread, which may be busy for a minute: far more than a server sends in that time, far
// less than the memory that a peer could fill.
constexpr uint32_t MOST_UNREAD = 16 << 20;

constexpr uint32_t LAST_ADDRESS_SECONDS = 43199;     // half a day

struct LastAddress
{
    ExeAddress address;
    uint32_t time;
};
static_assert(sizeof(LastAddress) == 28);

// What the authentication server reads first.
struct AuthPreamble
{
    uint8_t zero;
    uint8_t kind;
    uint16_t size;
    uint32_t build;
    uint32_t one;
    uint32_t four;
};
static_assert(sizeof(AuthPreamble) == 16);

// One connection, from its first connect on. The socket thread and the game thread each say when they are done with it.
struct Record
{
    uint32_t key;
    HashLink byKey;
    GcServer server;
    uint32_t retries;
    ExeAddress address;
    size_t place = 0;     // of the address among those of the authentication server
    Array<uint8_t> preamble;
    uint32_t socketId = 0;              // while it connects
    TimeMs began = 0;                   // to connect there
    W9xSocketRec* socket = nullptr;     // once it is connected
    bool isGivenUp = false;
    uint32_t unread = 0;     // bytes posted that the game thread has not taken yet
    bool socketDone = false;
    bool gameDone = true;     // until it hears of the connection
};

struct State
{
    // Under the lock
    Hash<Record, &Record::byKey, &Record::key> records;
    uint32_t lastKey = 0;
    Array<ExeAddress> addresses = Array<ExeAddress>(ArrayStep{10});
    bool isFixed = false;
    uint32_t generation = SAME_GENERATION;
    uint32_t lookups = 0;         // under way
    bool isLookingUp = false;     // for the current generation
    ExeAddress lastGood;
    RandomMinStd random;
    EvtContext* context = nullptr;     // null: nobody listens any more

    // The key of the authentication server's connection, from the wish for one until the game thread has heard of its
    // end, and why there is none then. Nothing but calls and events of the game thread changes them, and so a replay
    // comes to the same.
    uint32_t attempt = 0;
    uint32_t failure = GC_NO_ADDRESS;

    // The file servers' port, and the one in use: that or the usual one.
    uint16_t filePort = DEFAULT_PORT;
    uint16_t port = DEFAULT_PORT;

    // The game thread's, and read from the archive once
    ExeAddress lastAddress;
    bool isLastAddressKnown = false;
};
constinit ExeLock s_lock(LockRank::NETWORK);
State s_state;

void RemoveIfDone(Record& record)
{
    if (!record.socketDone || !record.gameDone)
        return;
    if (record.socket)
        SocketDestroy(record.socket);
    delete &record;
}

bool Post(uint32_t key, GcEvent event, const void* data = nullptr, uint32_t size = 0)
{
    return s_state.context && EvtPost(s_state.context, key, static_cast<uint32_t>(event), data, size);
}

// --- Connecting. The lock is held. ---

bool GcSrvSocketNotify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* userWord);

void Connect(Record& record)
{
    if (record.server != GcServer::AUTH || !s_state.isFixed)
        ExeAddrSetPort(s_state.port, &record.address);
    record.began = TimeGetRealMs();
    SocketConnect(&record.socketId, record.address, GcSrvSocketNotify, record.key, record.preamble.Data(),
                  static_cast<uint32_t>(record.preamble.Count()), SOCKET_BUFFER, SOCKET_BUFFER);
}

// A file server may listen on a port where no other server does. So these are tried on the usual one, too, once all
// addresses have failed.
size_t CountPorts()
{
    return s_state.filePort == DEFAULT_PORT || s_state.isFixed ? 1 : 2;
}
void ChangePort()
{
    s_state.port = s_state.port == DEFAULT_PORT ? s_state.filePort : DEFAULT_PORT;
}

// A replay counts its connections too, though it makes none.
uint32_t NextKey()
{
    do
        ++s_state.lastKey;
    while (!s_state.lastKey || s_state.records.Find(s_state.lastKey));
    return s_state.lastKey;
}

Record& AddRecord(uint32_t key, GcServer server, const ExeAddress& address, std::span<const uint8_t> preamble,
                  uint32_t retries)
{
    auto* record = new Record{.key = key, .server = server, .retries = retries, .address = address};
    record->preamble.Append(preamble);
    s_state.records.Insert(*record);
    return *record;
}

// The last good address comes first, on the usual port if it was good there, and a retry is for the next one: only some of them
// may be dead.
void ConnectAuth()
{
    const size_t count = s_state.addresses.Count();
    size_t place = RandomMinStdNext(s_state.random) % count;
    for (size_t i = 0; i < count; ++i)
        if (ExeAddrEqualIp(s_state.addresses[i], s_state.lastGood))
        {
            place = i;
            if (ExeAddrGetPort(s_state.lastGood) == DEFAULT_PORT)
                s_state.port = DEFAULT_PORT;
        }
    const AuthPreamble preamble = {0, 4, 12, AppGetBuild(), 1, 4};
    Record& record = AddRecord(s_state.attempt, GcServer::AUTH, s_state.addresses[place],
                               {reinterpret_cast<const uint8_t*>(&preamble), sizeof(preamble)},
                               std::max(AUTH_RETRIES, static_cast<uint32_t>(count * CountPorts()) - 1));
    record.place = place;
    Connect(record);
}

void OnLookup(uintptr_t generation, const char16_t*, std::span<const ExeAddress> addresses)
{
    const std::lock_guard guard(s_lock);
    --s_state.lookups;
    if (generation != s_state.generation)
        return;
    s_state.isLookingUp = false;
    if (!s_state.context)
        return;
    if (!s_state.isFixed)
    {
        s_state.addresses.Clear();
        s_state.addresses.Append(addresses);
    }
    if (s_state.addresses.IsEmpty())
    {
        Post(s_state.attempt, GcEvent::ADDRESSES);
        return;
    }
    if (s_state.attempt && !s_state.records.Find(s_state.attempt))
        ConnectAuth();
    Post(0, GcEvent::ADDRESSES);
}

void LookUpAuth()
{
    if (s_state.isLookingUp || !ED_CHECK(s_state.generation == LOOKUP_GENERATION))
        return;
    char16_t host[HOST_NAME_SIZE];
    DnsNameBuild(0, u"Auth", 1, 1, std::size(host), host, ParamGetSwitch(ParamSlot::FQDN));
    s_state.isLookingUp = true;
    ++s_state.lookups;
    ExeAddrLookup(OnLookup, host, s_state.port, s_state.generation);
}

// --- Notices of the socket thread ---

// An authentication server that was given up has not failed, and nobody waits for it.
void TellFailure(const Record& record)
{
    if (record.server == GcServer::AUTH)
    {
        if (record.isGivenUp)
            return;
        s_state.lastGood = {};
    }
    const GcConnectFailed failed{record.server};
    Post(record.key, GcEvent::CONNECT_FAILED, &failed, sizeof(failed));
}

bool OnConnectFailed(Record& record)
{
    record.socketId = 0;
    if (s_state.context && record.retries && !record.isGivenUp)
    {
        --record.retries;
        if ((record.retries + 1) % (record.server == GcServer::AUTH ? s_state.addresses.Count() : 1) == 0)
            ChangePort();
        LogPrint(LOG_FAILURE, "Retrying %s server connection", record.server == GcServer::AUTH ? "auth" : "game");
        if (record.server == GcServer::AUTH)
        {
            record.place = (record.place + 1) % s_state.addresses.Count();
            record.address = s_state.addresses[record.place];
        }
        Connect(record);
        return false;
    }
    TellFailure(record);
    record.socketDone = true;
    RemoveIfDone(record);
    return false;
}

bool OnConnected(Record& record, W9xSocketRec* socket)
{
    record.socket = socket;
    const uint32_t socketId = std::exchange(record.socketId, 0);
    if (record.isGivenUp)     // a moment too late
    {
        TellFailure(record);
        return false;
    }
    GcConnected connected = {.socketId = socketId,
                             .record = record.key,
                             .address = record.address,
                             .server = record.server,
                             .key = record.key};
    RandomPoolFill(connected.random);
    record.gameDone = !Post(0, GcEvent::CONNECTED, &connected, sizeof(connected));
    return !record.gameDone;
}

bool OnData(Record& record, SocketInfo& info)
{
    info.consumed = info.size;
    record.unread += info.size;
    if (record.unread > MOST_UNREAD)
    {
        LogPrint(LOG_FAILURE, "The server sends more than can be handled");
        return false;
    }
    // In pieces, since a frame takes no more of them than it has time for.
    constexpr uint32_t PIECE = 256;
    for (uint32_t at = 0; at < info.size; at += PIECE)
        if (!Post(record.key, GcEvent::DATA, info.data + at, std::min(PIECE, info.size - at)))
            return false;
    return true;
}

bool OnClosed(Record& record)
{
    if (!record.gameDone)
        Post(record.key, GcEvent::CLOSED);
    record.socketDone = true;
    RemoveIfDone(record);
    return true;
}

bool GcSrvSocketNotify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* userWord)
{
    const bool isNew = notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED;
    if (isNew)
        *userWord = info->connectParameter;
    const std::lock_guard guard(s_lock);
    Record* record = s_state.records.Find(static_cast<uint32_t>(*userWord));
    if (!ED_CHECK(record))
        return false;
    switch (notice)
    {
    case SocketNotice::CONNECT_FAILED:
        return OnConnectFailed(*record);
    case SocketNotice::CONNECTED:
        return OnConnected(*record, socket);
    case SocketNotice::CLOSED:
        return OnClosed(*record);
    case SocketNotice::DATA:
        return OnData(*record, *info);
    }
    return false;
}

void Close(Record& record)
{
    record.isGivenUp = true;
    if (record.socketId)
        SocketCancelConnect(GcSrvSocketNotify, record.socketId);
    else if (record.socket && !record.socketDone)
        SocketShutdown(record.socket, true);
}

void EndAttempt(uint32_t reason)
{
    s_state.attempt = 0;
    s_state.failure = reason;
}

void CloseKind(GcServer server)
{
    if (server == GcServer::AUTH)
        EndAttempt(GC_UNREACHABLE);     // the next request need not wait until the socket thread has closed it
    for (Record& record : s_state.records)
        if (record.server == server)
            Close(record);
}

// Of several addresses, or ports, none may keep the player waiting for long: all together take as much time as a single one.
void PassOverSilent(uintptr_t key, float)
{
    constexpr uint32_t PATIENCE_MS = 15'000, LEAST_MS = 2000;
    const std::lock_guard guard(s_lock);
    const Record* record = s_state.records.Find(static_cast<uint32_t>(key));
    if (s_state.attempt != key || (record && record->socket))
        return;
    const auto count = static_cast<uint32_t>(s_state.addresses.Count() * CountPorts());
    if (record && count > 1 && TimeGetRealMs() - record->began >= std::max(PATIENCE_MS / count, LEAST_MS))
        SocketCancelConnect(GcSrvSocketNotify, record->socketId);
    EvtTimerAdd(PassOverSilent, key, 1);
}
}

void GcConnUseAuthServer(const char16_t* text)
{
    ExeAddress address;
    if (!ExeAddrParse(&address, text, DEFAULT_PORT))
        return;
    LogPrint(LOG_INFO, "AuthSrv (%S)", text);
    const std::lock_guard guard(s_lock);
    s_state.addresses = {address};
    s_state.isFixed = true;
}

void GcConnInit(uint16_t port)
{
    const std::lock_guard guard(s_lock);
    s_state.filePort = s_state.port = port;
    s_state.context = EvtGetContext();
    s_state.generation = SAME_GENERATION;
    EndAttempt(GC_NO_ADDRESS);
    RandomMinStdSeed(s_state.random, RandomPoolGet32());
}

bool GcConnEnsureAuth(uint32_t generation, const ExeAddress& lastGood)
{
    const std::lock_guard guard(s_lock);
    const bool isNew = generation != s_state.generation && generation != SAME_GENERATION;
    if (isNew)
    {
        s_state.generation = generation;
        s_state.isLookingUp = false;
        CloseKind(GcServer::AUTH);
        if (!s_state.isFixed)
            s_state.addresses.Clear();
    }
    if (!s_state.isFixed)
        s_state.lastGood = lastGood;
    if (s_state.attempt)
        return isNew;
    s_state.attempt = NextKey();
    if (EvtIsPlayback())
        return isNew;
    if (s_state.addresses.IsEmpty())
        LookUpAuth();
    else
        ConnectAuth();
    if (s_state.context)
        EvtTimerAdd(PassOverSilent, s_state.attempt, 1);
    return isNew;
}

uint32_t GcConnAuthStatus()
{
    const std::lock_guard guard(s_lock);
    return s_state.attempt ? GC_PENDING : s_state.failure;
}

void GcConnConnect(GcServer server, const ExeAddress& address, std::span<const uint8_t> preamble)
{
    const std::lock_guard guard(s_lock);
    const uint32_t key = NextKey();
    if (EvtIsPlayback())
        return;
    Connect(AddRecord(key, server, address, preamble, GAME_RETRIES));
}

void GcConnCloseKind(GcServer server)
{
    const std::lock_guard guard(s_lock);
    CloseKind(server);
}

void GcConnForget(uint32_t key, uint32_t reason)
{
    const std::lock_guard guard(s_lock);
    if (key && s_state.attempt == key)
        EndAttempt(reason);
}

void GcConnChangePort()
{
    const std::lock_guard guard(s_lock);
    ChangePort();
}

// --- The last good address ---

const ExeAddress& GcConnLoadLastAddress()
{
    if (std::exchange(s_state.isLastAddressKnown, true))
        return s_state.lastAddress;
    s_state.lastAddress = {};
    LastAddress stored;
    if (GcStoredRead(GcStored::LAST_ADDRESS, &stored) && TimeGetSeconds() - stored.time <= LAST_ADDRESS_SECONDS)
        s_state.lastAddress = stored.address;
    return s_state.lastAddress;
}

void GcConnSaveLastAddress(const ExeAddress& address)
{
    if (!ExeAddrCompare(address, GcConnLoadLastAddress()))
        return;
    s_state.lastAddress = address;
    GcStoredWrite(GcStored::LAST_ADDRESS, LastAddress{address, TimeGetSeconds()});
}

// --- The end ---

void GcConnShutdown()
{
    SocketCancelConnect(GcSrvSocketNotify, 0);
    ExeAddrCancelLookup(OnLookup, 0);
    const std::lock_guard guard(s_lock);
    s_state.context = nullptr;
    for (Record& record : s_state.records)
        Close(record);
}

void GcConnWaitIdle()
{
    {
        const std::lock_guard guard(s_lock);
        if (!ED_CHECK(!s_state.context))
            return;
        // Nobody handles the events any more that would have made links of these.
        for (Record& record : s_state.records)
        {
            record.gameDone = true;
            RemoveIfDone(record);
        }
    }
    const auto isIdle = []
    {
        const std::lock_guard guard(s_lock);
        return s_state.records.IsEmpty() && !s_state.lookups;
    };
    while (!isIdle())
        ExeSleep(10);
    s_state.addresses.Free();
    s_state.isFixed = false;
    s_state.lastKey = 0;
}

// --- Links ---

W9xSocketRec* GcConnGetSocket(uint32_t key)
{
    const std::lock_guard guard(s_lock);
    const Record* record = s_state.records.Find(key);
    return record ? record->socket : nullptr;
}

void GcConnCountRead(uint32_t key, size_t size)
{
    const std::lock_guard guard(s_lock);
    if (Record* record = s_state.records.Find(key))
        record->unread -= static_cast<uint32_t>(size);
}

void GcConnDrop(uint32_t key)
{
    const std::lock_guard guard(s_lock);
    if (Record* record = s_state.records.Find(key))
        Close(*record);
}

void GcConnRelease(uint32_t key)
{
    const std::lock_guard guard(s_lock);
    if (Record* record = s_state.records.Find(key))
    {
        record->gameDone = true;
        RemoveIfDone(*record);
    }
}
