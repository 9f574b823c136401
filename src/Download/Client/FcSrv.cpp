#include "Download/Client/FcSrv.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Random.h"
#include "Download/Client/FcInt.h"
#include "Net/Client/DnsName.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Exe/ExeTimer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <numeric>
#include <optional>
#include <utility>

namespace
{
constexpr uint32_t SERVER_NAMES = std::size(FcServers::GROUP_OF_NAME);
constexpr size_t HOST_NAME_SIZE = 128;
constexpr uint32_t LOOKUP_ROUND_MS = 30000;

constexpr uint16_t GAME_PORT = 6112;
constexpr uint16_t WEB_PORT = 80;     // gets through where others don't
constexpr char16_t SECTION[] = u"File";
constexpr char16_t PORT_KEY[] = u"ClientPort", SERVER_KEY[] = u"Server", NAME_KEY[] = u"Name", WAITED_KEY[] = u"Waited";

constexpr int32_t TICK_MS = 300;
constexpr uint32_t PLAYING = 8;     // ticks count so much less, since hardly anybody waits then
constexpr uint32_t TICKS_TO_SAVE = 17;
constexpr uint32_t SOCKET_BUFFER = 0xFFFF;
constexpr uint32_t KEEP_ALIVE_MS = 45000;          // some networks forget quiet lines after a minute
constexpr uint32_t MOST_CONNECTING_MS = 10000;     // some networks let only one of the ports through
constexpr uint32_t MOST_SILENT_MS = 30000;         // until a server announces itself
constexpr uint32_t MOST_IDLE_MS = 360000;
constexpr uint32_t WORTH_A_CHANGE_MS = 50;
constexpr uint32_t MOST_NOTICES = 10000;     // bytes on a line that brings no files

// What the player has waited at least.
constexpr uint32_t LOST_MS = 2500;         // because of a line
constexpr uint32_t FALSE_MS = 5000;        // because of what a server sends, or doesn't
constexpr uint32_t IN_VAIN_MS = 60000;     // because of a start that led nowhere

// Until another server has to be clearly quicker than the one in use.
constexpr uint32_t RACE_MS = 1500;

constexpr FcPreamble PREAMBLE = {1, 0, {FC_FIRST_SEQUENCE, FcType::HELLO, 16}, {1, 0, 0}};

// For the next run.
struct Kept
{
    uint16_t port = GAME_PORT;     // that worked
    std::vector<FcKeptServer> servers;

    bool operator==(const Kept&) const = default;
};

struct State
{
    FcServers servers;
    FcServer* selected = nullptr;
    FcServer* latest = nullptr;     // that was selected
    uint32_t received = 0;          // file data of this run
    FcWindow window = FcWindow::WIDE;
    bool isBusy = false;

    std::array<bool, SERVER_NAMES> isLookingUp = {};
    TimeMs lastRound = 0;
    bool usesFullNames = false;
    Kept kept, loaded;
    uint32_t ticksToSave = 0;     // 0: what is kept has been saved

    ExeTimerRec* timer = nullptr;
    bool isStopping = true;
};
State s_state;     // under g_fcLock

bool IsLookingUp()
{
    return std::ranges::find(s_state.isLookingUp, true) != s_state.isLookingUp.end();
}

bool MaySendFiles(const FcServer& server)
{
    return s_state.selected == &server || server.race.IsOn();
}

// --- Messages to a server ---

template <typename Message>
void Finish(const FcServer& server, FcType type, Message& message)
{
    message.header = {server.pace.Sequence(), type, sizeof(Message)};
}

// Only tests have servers without a socket.
void Send(const FcServer& server, const void* message, size_t size)
{
    if (server.socket)
        SocketSend(server.socket, message, static_cast<uint32_t>(size));
}

void SendEmpty(const FcServer& server, FcType type)
{
    const FcHeader header = {server.pace.Sequence(), type, sizeof(FcHeader)};
    Send(server, &header, sizeof(header));
}

FcAcknowledgeMsg Acknowledgement(FcServer& server)
{
    FcAcknowledgeMsg message = {{}, server.pace.TakeUnacknowledged()};
    Finish(server, FcType::ACKNOWLEDGE, message);
    return message;
}

void AcknowledgeIfFull(FcServer& server)
{
    if (!server.pace.IsFull(s_state.window))
        return;
    server.pace.OpenRound(ExeTimeGetMs());
    const FcAcknowledgeMsg message = Acknowledgement(server);
    Send(server, &message, sizeof(message));
}

void FcSrvSendWindow(FcServer& server)
{
    const uint32_t size = server.pace.TakeNewSize(s_state.window);
    if (!size)
        return;
    FcWindowMsg message = {{}, 4, size};
    Finish(server, FcType::WINDOW, message);
    Send(server, &message, sizeof(message));

    // By a smaller window, the server may have sent all that it may already.
    AcknowledgeIfFull(server);
}

void SendRequest(FcServer& server, std::span<const FcWanted> files)
{
    server.pace.OpenRound(ExeTimeGetMs());

    // What is pending is acknowledged in the same send.
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    if (server.pace.Unacknowledged())
        out.Write(Acknowledgement(server));
    out.Write(FcHeader{server.pace.Sequence(), FcType::REQUEST,
                       static_cast<uint16_t>(sizeof(FcHeader) + files.size_bytes())});
    out.WriteList(files);
    Send(server, bytes.data(), bytes.size());
}

// --- Which server ---

template <typename Value>
void Keep(Value& kept, const Value& value)
{
    if (std::exchange(kept, value) != value && !s_state.ticksToSave)
        s_state.ticksToSave = TICKS_TO_SAVE;
}

void ForgetFiles(FcServer& server)
{
    server.race.End();
    server.incoming = {};
    server.incomingBytes = 0;
}

void ShutDown(FcServer& server)
{
    if (!server.IsOpen())
        return;
    server.state = server.socket ? FcServerState::CLOSING : FcServerState::IDLE;
    ForgetFiles(server);
    if (server.socket)
        SocketShutdown(server.socket, true);
}

void FcSrvOnDisconnect(FcServer& server)
{
    if (s_state.selected != &server)
        return;
    s_state.selected = nullptr;
    server.wait.Forgive();
    FcOnServer({});
}

// It may be needed again at any time.
void Release(FcServer& server)
{
    ShutDown(server);
    server.lastTried = ExeTimeGetMs() - FcServers::REST_MS;
}

// Of the one in use: those below are better.
uint32_t UsedLevel()
{
    const FcServer* const used = s_state.selected;
    return !used ? ~0u : s_state.isBusy ? used->wait.LevelIfToBlame() : used->wait.Level();
}

// Than the one in use.
bool IsBetter(const FcServer& server)
{
    const uint32_t level = server.wait.Level(), usedLevel = UsedLevel();
    return level < usedLevel || (level == usedLevel && server.latency + WORTH_A_CHANGE_MS <= s_state.selected->latency);
}

void Use(FcServer& chosen)
{
    for (const auto& other : s_state.servers)
        if (other->state == FcServerState::ANNOUNCED && other.get() != &chosen)
            Release(*other);
    if (&chosen != s_state.selected)
        FcSrvSelect(chosen);
}

// It has shown that it's better than the one in use.
void Win(FcServer& server)
{
    if (s_state.selected)
        s_state.selected->wait.Add(FALSE_MS);
    Use(server);
}

// A change would lose the file that is on its way. So another server is asked for it, too, and is used if it brings it first.
void Race(FcServer& server, const FcServer& used)
{
    const FcWanted file = FcGetAwaited(FileId{server.table});
    if (server.race.IsOn())
    {
        if (!server.race.isThere && file != server.race.file)
            Release(server);
        return;
    }
    if (!IsBetter(server))
        return Release(server);
    if (file.version == FILE_ID_NONE)     // there is nothing to lose
        return server.table == used.table ? Use(server) : Win(server);
    server.race = {file, ExeTimeGetMs(), used.received};
    FcSrvSendWindow(server);
    SendRequest(server, {&file, 1});
}

// Once the one in use is lost: what has come of the file that both were to bring isn't.
bool GoOnWithRival()
{
    FcServer* most = nullptr;
    for (const auto& server : s_state.servers)
        if (server->race.IsOn() && server->incomingBytes &&
            (!most || server->incoming.body.size() > most->incoming.body.size()))
            most = server.get();
    if (!most || !FcGoOnWith(most->race.file))
        return false;
    Use(*most);
    return true;
}

void FcSrvSelectServer()
{
    if (s_state.isStopping)
        return;
    if (s_state.selected && s_state.isBusy)
    {
        for (const auto& server : s_state.servers)
            if (s_state.selected && s_state.selected != server.get() && server->state == FcServerState::ANNOUNCED)
                Race(*server, *s_state.selected);
        return;
    }
    // Those that race still send what they would be asked for again.
    if (!s_state.selected && GoOnWithRival())
        return;
    for (const auto& server : s_state.servers)
        if (server->race.IsOn() && !server->race.isThere)
            Release(*server);

    FcServer* const old = s_state.selected;
    const TimeMs now = ExeTimeGetMs();
    FcServer* const best = s_state.servers.Best(now);
    if (!best)     // those that have announced themselves wait, too
        return;
    FcServer* const chosen = !old || IsBetter(*best) ? best : old;
    if (!old)
        s_state.servers.BlameMissing(*chosen, now);
    Use(*chosen);     // those that haven't announced themselves yet may turn out to be better
}

// Gives a server up, and looks for another one.
void Drop(FcServer& server)
{
    server.changesPort |= server.state == FcServerState::CONNECTED;
    if (s_state.selected == &server)
        Keep(s_state.kept.port, GAME_PORT);     // others may not listen where it does
    server.wait.Add(FALSE_MS);
    ShutDown(server);
    FcSrvOnDisconnect(server);
    FcSrvSelectServer();
}

// --- Messages from a server ---

bool OnServerInfo(FcServer& server, const FcServerInfoMsg& info)
{
    const uint32_t program = info.otherProgram ? info.otherProgram : info.program;
    // It must not make the client take the player's own files for these.
    if (!FcIsServed({FileId{program}, FC_FILE_PROGRAM}) || !FcIsServed({FileId{info.table}, FC_FILE_DEPENDENCIES}))
        return false;
    server.program = program;     // from now on it is never forgotten
    server.table = info.table;
    server.value = info.unused;
    if (server.state == FcServerState::CONNECTED)
    {
        server.latency = ExeTimeGetMs() - server.lastTried;
        server.state = FcServerState::ANNOUNCED;
    }
    if (!FcIsOfUse({FileId{server.program}, FileId{server.table}}))
        return false;
    FcSrvSelectServer();
    return true;
}

constexpr bool IsFileSize(uint32_t size)
{
    return size >= 1 && size <= FC_MAX_FILE_SIZE;
}

bool OnFileHeader(FcServer& server, const FcFileHeaderMsg& file)
{
    if (server.incomingBytes || !IsFileSize(file.size) || !IsFileSize(file.transferSize) ||
        (s_state.selected != &server && (server.race.isThere || FileId{file.version} != server.race.file.version)))
        return false;
    server.incoming = {FileId{file.version}, file.check, file.size, {}};
    server.incomingBytes = file.transferSize;
    return true;
}

bool OnFile(FcServer& server)
{
    server.incomingBytes = 0;
    FcReceived file = std::exchange(server.incoming, {});
    if (s_state.selected != &server)
    {
        server.race.isThere = FcOnRivalFile(std::move(file), FileId{server.table});
        if (server.race.isThere)
            return true;
        // What another one has brought may be false: then this one gets its next chance at once.
        if (FcIsBeingJudged(server.race.file.version))
            server.race.since = ExeTimeGetMs() - FcServers::MOST_PAUSE_MS;
        Release(server);
        return true;
    }
    return FcOnFileReceived(std::move(file));
}

bool OnFileData(FcServer& server, std::span<const uint8_t> data)
{
    std::vector<uint8_t>& body = server.incoming.body;
    if (data.empty() || data.size() > server.incomingBytes - body.size())     // there may be no file at all
        return false;
    body.insert(body.end(), data.begin(), data.end());
    const auto size = static_cast<uint32_t>(data.size());
    s_state.received += size;
    server.received += size;
    server.pace.AddData(size);
    server.wait.AddData(size);
    const bool isWhole = body.size() == server.incomingBytes;
    if (isWhole && !OnFile(server))
        return false;
    if (isWhole && !s_state.isBusy && server.pace.Unacknowledged())
    {
        const FcAcknowledgeMsg message = Acknowledgement(server);
        Send(server, &message, sizeof(message));
    }
    else
        AcknowledgeIfFull(server);
    return true;
}

// With each reply, all that is still wanted is asked for again.
bool OnCancelReply(FcServer& server, const FcCancelReplyMsg& reply)
{
    if (server.cancels == 0)
        return false;
    --server.cancels;
    FcOnCancelReply(FileId{reply.lastVersion});
    return true;
}

bool TakeNothing(FcServer&, std::span<const uint8_t>)
{
    return true;
}

// Nobody needs them, and they take a part of the line.
bool TakeNotice(FcServer& server, std::span<const uint8_t> message)
{
    server.notices += static_cast<uint32_t>(message.size());
    return server.notices <= MOST_NOTICES + server.received;
}

bool TakeFileData(FcServer& server, std::span<const uint8_t> message)
{
    return OnFileData(server, message.subspan(sizeof(FcHeader)));
}

// The table below has seen to it that the message is long enough.
template <typename Message, bool (*TAKE)(FcServer&, const Message&)>
bool TakeAs(FcServer& server, std::span<const uint8_t> bytes)
{
    Message message;
    std::memcpy(&message, bytes.data(), sizeof(message));
    return TAKE(server, message);
}

// What a server may send.
struct Incoming
{
    FcType type;
    bool isForSelected;     // only it and those that race may send it
    uint16_t leastSize;
    bool (*take)(FcServer& server, std::span<const uint8_t> message);
};
constexpr Incoming INCOMING[] = {
    {FcType::NOTICE, false, 8, TakeNotice},
    {FcType::SERVER_INFO, false, sizeof(FcServerInfoMsg), TakeAs<FcServerInfoMsg, OnServerInfo>},
    {FcType::FILE_HEADER, true, sizeof(FcFileHeaderMsg), TakeAs<FcFileHeaderMsg, OnFileHeader>},
    {FcType::FILE_DATA, true, sizeof(FcHeader), TakeFileData},
    {FcType::KEEP_ALIVE_REPLY, true, sizeof(FcHeader), TakeNothing},
    {FcType::CANCEL, true, sizeof(FcCancelReplyMsg), TakeAs<FcCancelReplyMsg, OnCancelReply>},
};

bool FcSrvDispatch(FcServer& server, FcType type, std::span<const uint8_t> message)
{
    const auto row = std::ranges::find(INCOMING, type, &Incoming::type);
    return row != std::end(INCOMING) && message.size() >= row->leastSize &&
           (!row->isForSelected || MaySendFiles(server)) && row->take(server, message);
}

// --- Connections ---

void FcSrvConnectNext(uint32_t group);

bool OnConnectFailed(FcServer& server)
{
    server.connectId = 0;
    server.state = FcServerState::IDLE;
    // Without another server the network may be to blame, and on the other port it may still answer.
    if (s_state.selected && !s_state.isStopping && server.isOnOtherPort)
        server.wait.Add(LOST_MS);
    server.changesPort = true;
    FcSrvConnectNext(server.group);
    FcSrvSelectServer();
    return false;
}

bool OnConnected(FcServer& server, W9xSocketRec* socket)
{
    server.connectId = 0;
    server.socket = socket;
    server.state = FcServerState::CONNECTED;
    server.lastReceived = server.lastActive = ExeTimeGetMs();
    server.pace = {};
    server.splitter = {};
    server.cancels = 0;
    server.received = server.notices = 0;
    return !s_state.isStopping;
}

bool OnClosed(FcServer& server)
{
    SocketDestroy(std::exchange(server.socket, nullptr));
    server.changesPort |= server.state == FcServerState::CONNECTED;
    // A line that was lost while nothing was wanted has cost nothing, unless it was hardly there.
    const bool wasIdle =
        s_state.selected == &server && !s_state.isBusy && ExeTimeGetMs() - server.lastTried >= MOST_SILENT_MS;
    // Without another server the network may be to blame.
    if (server.state != FcServerState::CLOSING && s_state.selected && !wasIdle)     // else it was given up here
        server.wait.Add(LOST_MS);
    server.state = FcServerState::IDLE;
    server.splitter = {};     // with its buffer
    ForgetFiles(server);
    FcSrvOnDisconnect(server);
    FcSrvConnectNext(server.group);
    FcSrvSelectServer();
    return true;
}

bool OnData(FcServer& server, SocketInfo& info)
{
    info.consumed = info.size;
    if (server.state == FcServerState::CLOSING)
        return true;
    std::span<const uint8_t> bytes(info.data, info.size);
    if (!FcSrvOnData(server, bytes))
    {
        Drop(server);
        return false;
    }
    info.consumed -= static_cast<uint32_t>(bytes.size());
    return true;
}

bool FcSrvSocketNotify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* userWord)
{
    if (notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED)
        *userWord = info->connectParameter;
    const std::lock_guard guard(g_fcLock);
    FcServer& server = *reinterpret_cast<FcServer*>(*userWord);
    switch (notice)
    {
    case SocketNotice::CONNECT_FAILED:
        return OnConnectFailed(server);
    case SocketNotice::CONNECTED:
        return OnConnected(server, socket);
    case SocketNotice::CLOSED:
        return OnClosed(server);
    case SocketNotice::DATA:
        return OnData(server, *info);
    }
    return false;
}

void Connect(FcServer& server)
{
    server.lastTried = ExeTimeGetMs();
    if (std::exchange(server.changesPort, false))
    {
        ExeAddrSetPort(ExeAddrGetPort(server.address) == WEB_PORT ? GAME_PORT : WEB_PORT, &server.address);
        server.isOnOtherPort = !server.isOnOtherPort;
    }
    server.state = FcServerState::CONNECTING;
    SocketConnect(&server.connectId, server.address, FcSrvSocketNotify, reinterpret_cast<uintptr_t>(&server), &PREAMBLE,
                  sizeof(PREAMBLE), SOCKET_BUFFER, SOCKET_BUFFER);
}

void FcSrvConnectNext(uint32_t group)
{
    if (s_state.isStopping)
        return;
    const uint32_t open = s_state.selected && s_state.isBusy ? s_state.selected->wait.Open() : 0;
    const uint32_t pause = std::min(open, FcServers::MOST_PAUSE_MS);
    if (FcServer* server = s_state.servers.NextToTry(group, UsedLevel(), pause, ExeTimeGetMs()))
        Connect(*server);
}

// --- Names ---

void LookUp(uint32_t name)
{
    char16_t host[HOST_NAME_SIZE];
    DnsNameBuild(0, u"File", name + 1, 1, std::size(host), host, s_state.usesFullNames);
    if (!host[0])
        return;
    s_state.isLookingUp[name] = true;
    ExeAddrLookup(FcSrvOnLookup, host, s_state.kept.port, name);
}

// In any order, so that not every client comes to the same server first.
void FcSrvLookupRound()
{
    const TimeMs now = ExeTimeGetMs();
    s_state.lastRound = now;
    std::array<uint32_t, SERVER_NAMES> names;
    std::iota(names.begin(), names.end(), 0);
    RandomMinStd random;
    RandomMinStdSeed(random, now);
    for (size_t step = 0; step < 2 * names.size(); ++step)
    {
        const size_t x = RandomMinStdNext(random) % names.size();
        const size_t y = RandomMinStdNext(random) % names.size();
        std::swap(names[x], names[y]);
    }
    for (const uint32_t name : names)
        if (!s_state.isLookingUp[name])
            LookUp(name);
}

// --- What is kept for the next run ---

struct KeptProfile
{
    KeptProfile() { FileIdToNameNoStream(FC_FILE_PORT, name); }

    Owned<HProfile> profile{ProfileCreate()};
    char16_t name[FILE_ID_NAME_SIZE];
};

Kept Load()
{
    const KeptProfile stored;
    ProfileLoad(stored.profile.get(), stored.name);
    const auto value = [&](const char16_t* key, size_t index)
    { return ProfileGetUnsigned(stored.profile.get(), SECTION, key, 0, static_cast<uint32_t>(index)); };
    Kept kept;
    if (const uint32_t port = value(PORT_KEY, 0); port && port <= 0xFFFF)
        kept.port = static_cast<uint16_t>(port);
    while (const uint32_t ip = value(SERVER_KEY, kept.servers.size()))
        kept.servers.push_back({ip, value(NAME_KEY, kept.servers.size()), value(WAITED_KEY, kept.servers.size())});
    return kept;
}

void Save(const Kept& kept)
{
    if (kept == Load())
        return;
    const KeptProfile stored;
    ProfileSetUnsigned(stored.profile.get(), SECTION, PORT_KEY, kept.port);
    for (uint32_t i = 0; i < kept.servers.size(); ++i)
    {
        const FcKeptServer& server = kept.servers[i];
        ProfileSetUnsigned(stored.profile.get(), SECTION, SERVER_KEY, server.ip, i);
        ProfileSetUnsigned(stored.profile.get(), SECTION, NAME_KEY, server.name, i);
        ProfileSetUnsigned(stored.profile.get(), SECTION, WAITED_KEY, server.waited, i);
    }
    ProfileSave(stored.profile.get(), stored.name);
}

// --- The timer ---

void WatchSelected(FcServer& server, TimeMs now)
{
    if (s_state.isBusy)
        server.wait.Pass(s_state.window == FcWindow::WIDE ? TICK_MS : TICK_MS / PLAYING);
    if (now - server.lastReceived >= (s_state.isBusy ? MOST_SILENT_MS : MOST_IDLE_MS))
    {
        LogPrint(LOG_FAILURE, "The file server is silent");
        Drop(server);
    }
    else if (now - server.lastActive >= KEEP_ALIVE_MS)
    {
        SendEmpty(server, FcType::KEEP_ALIVE);
        server.lastActive = now;
    }
}

// One that takes connects but doesn't announce itself would keep its group from trying others.
void WatchAwaited(TimeMs now)
{
    for (const auto& server : s_state.servers)
    {
        if (!server->IsAwaited())
            continue;
        const uint32_t waited = now - server->lastTried;
        if (server->state == FcServerState::CONNECTED && waited >= MOST_SILENT_MS)
            Drop(*server);
        else if (server->state == FcServerState::CONNECTING && waited >= MOST_CONNECTING_MS)
            SocketCancelConnect(FcSrvSocketNotify, server->connectId);
    }
}

// Whether a server brings its file less than twice as quickly as the one in use. That counts by bytes, too, since the sizes that they
// tell of may be false.
bool IsSlow(const FcServer& server, const FcServer& used)
{
    const double most = 2.0 * (used.received - server.race.usedReceived);
    const auto part = [](const FcServer& one, double received)
    { return one.incomingBytes ? received / one.incomingBytes : 0; };
    return server.received <= most && part(server, server.received) <= part(used, most);
}

// Races take a part of the line, and memory: where it's too much, who has sent most is the least likely to be sound.
void WatchRaces(TimeMs now)
{
    const auto size = [](const auto& server) { return server->incoming.body.size(); };
    size_t bytes = 0;
    for (const auto& server : s_state.servers)
    {
        if (!server->race.IsOn() || server->race.isThere || !s_state.selected)
            continue;
        if (now - server->race.since >= RACE_MS && IsSlow(*server, *s_state.selected))
            Release(*server);
        bytes += size(server);
    }
    if (bytes > FC_MAX_FILE_SIZE)
        Release(**std::ranges::max_element(s_state.servers, {},
                                           [&](const auto& server) { return server->race.IsOn() ? size(server) : 0; }));
}

void LookForServers()
{
    for (uint32_t group = 0; group < FcServers::GROUPS; ++group)
        FcSrvConnectNext(group);
    FcSrvSelectServer();
}

int32_t FcSrvTimerProc(uintptr_t)
{
    std::optional<Kept> toSave;
    {
        const std::lock_guard guard(g_fcLock);
        const TimeMs now = ExeTimeGetMs();
        if (s_state.ticksToSave && !--s_state.ticksToSave)
            toSave = s_state.kept;
        WatchAwaited(now);
        WatchRaces(now);
        const bool wantsOther = !s_state.selected || (s_state.isBusy && UsedLevel());
        if (wantsOther && now - s_state.lastRound >= LOOKUP_ROUND_MS)
            FcSrvLookupRound();
        if (s_state.selected)
            WatchSelected(*s_state.selected, now);
        LookForServers();
        Keep(s_state.kept.servers, s_state.servers.Keep());
    }
    if (toSave)
        Save(*toSave);
    return TICK_MS;
}
}

void FcSrvSelect(FcServer& server)
{
    if (s_state.selected)
        FcSrvOnDisconnect(*s_state.selected);
    s_state.selected = s_state.latest = &server;
    server.race.End();
    server.wait.AtLeast(server.latency);
    server.lastReceived = server.lastActive = ExeTimeGetMs();
    Keep(s_state.kept.port, ExeAddrGetPort(server.address));

    char16_t address[32];
    ExeAddrToString(server.address, address, std::size(address), ExeAddrStyle::IP_AND_PORT);
    LogPrint(LOG_INFO, "FileSrv (%S), %u ms", address, server.latency);
    FcSrvSendWindow(server);
    FcOnServer({FileId{server.program}, FileId{server.table}, server.value});
}

void FcSrvOnLookup(uintptr_t number, const char16_t*, std::span<const ExeAddress> addresses)
{
    const std::lock_guard guard(g_fcLock);
    if (!ED_CHECK(number < SERVER_NAMES))
        return;
    s_state.isLookingUp[number] = false;
    if (!addresses.empty())
    {
        s_state.servers.SetAddresses(static_cast<uint32_t>(number), addresses, ExeTimeGetMs());
        FcSrvConnectNext(FcServers::GROUP_OF_NAME[number]);
    }
}

bool FcSrvOnData(FcServer& server, std::span<const uint8_t>& bytes)
{
    const TimeMs now = ExeTimeGetMs();
    server.lastReceived = server.lastActive = now;
    // A message may end its own connection, as when a file comes damaged for the second time.
    while (server.IsOpen())
        switch (server.splitter.Next(bytes))
        {
        case FcSplitter::Result::MORE:
            return true;
        case FcSplitter::Result::BROKEN:
            return false;
        case FcSplitter::Result::HEADER:
            if (!server.pace.TakeSequence(server.splitter.Header().sequence, s_state.window, now))
                return false;
            if (MaySendFiles(server))
                FcSrvSendWindow(server);
            break;
        case FcSplitter::Result::MESSAGE:
            if (!FcSrvDispatch(server, server.splitter.Header().type, server.splitter.Message()))
                return false;
            break;
        }
    bytes = {};
    return true;
}

void FcSrvStart(bool useFullNames)
{
    const Kept loaded = Load();
    const std::lock_guard guard(g_fcLock);
    if (!ED_CHECK(!s_state.timer))
        return;
    s_state.usesFullNames = useFullNames;
    s_state.kept = s_state.loaded = loaded;
    s_state.servers.Restore(loaded.servers);
    s_state.isStopping = false;
    FcSrvLookupRound();
    ExeTimerCreate(&s_state.timer, FcSrvTimerProc, TICK_MS, 0, PropGetContext());
}

void FcSrvStop()
{
    ExeTimerRec* timer;
    {
        const std::lock_guard guard(g_fcLock);
        s_state.isStopping = true;
        timer = std::exchange(s_state.timer, nullptr);
    }
    if (timer)
        ExeTimerDestroy(timer, EXE_TIMER_WAIT);
    Kept toSave;
    {
        const std::lock_guard guard(g_fcLock);
        FcStopWaiting();
        Keep(s_state.kept.servers, s_state.servers.Keep());
        // Sound servers hang up as soon as there is a new version, and when they are asked for files of the old one.
        toSave = s_state.kept;
        if (FcIsOutdated())
            toSave.servers = s_state.loaded.servers;
        for (const auto& server : s_state.servers)
            ShutDown(*server);
    }
    Save(toSave);
    SocketCancelConnect(FcSrvSocketNotify, 0);
    ExeAddrCancelLookup(FcSrvOnLookup, 0);

    for (;; ExeSleep(10))
    {
        const std::lock_guard guard(g_fcLock);
        if (!s_state.servers.AreIdle() || IsLookingUp())
            continue;
        s_state = {};
        return;
    }
}

FcState FcSrvGetState()
{
    const std::lock_guard guard(g_fcLock);
    if (s_state.selected)
        return FcState::CONNECTED;
    if (s_state.servers.Count())
        return FcState::CONNECTING;
    return IsLookingUp() ? FcState::LOOKING_UP : FcState::NO_SERVER;
}

size_t FcSrvCountServers()
{
    const std::lock_guard guard(g_fcLock);
    return s_state.servers.Count();
}

bool FcSrvSendRequest(std::span<const FcWanted> files)
{
    const std::lock_guard guard(g_fcLock);
    if (!s_state.selected || !ED_CHECK(!files.empty() && files.size() <= FC_MAX_WANTED))
        return false;
    SendRequest(*s_state.selected, files);
    return true;
}

bool FcSrvSendCancel()
{
    const std::lock_guard guard(g_fcLock);
    if (!s_state.selected)
        return false;
    ++s_state.selected->cancels;
    SendEmpty(*s_state.selected, FcType::CANCEL);
    return true;
}

void FcSrvSetBusy(bool isBusy)
{
    const std::lock_guard guard(g_fcLock);
    s_state.isBusy = isBusy;
    if (!isBusy || !s_state.selected)
        return;
    s_state.selected->lastReceived = s_state.selected->lastActive = ExeTimeGetMs();
}

void FcSrvOnFileJudged(bool isGenuine)
{
    const std::lock_guard guard(g_fcLock);
    FcServer* const server = s_state.selected;
    if (server && isGenuine)
        server->wait.OnGenuineFile();
    else if (server)
    {
        server->wait.AddUseless();
        if (server->wait.Level())     // what it owes may be of no use, too
            Drop(*server);
    }
}

void FcSrvOnRivalJudged(FileId version, bool isGenuine)
{
    const std::lock_guard guard(g_fcLock);
    const auto rival = std::ranges::find_if(s_state.servers, [=](const auto& server)
                                            { return server->race.isThere && server->race.file.version == version; });
    if (rival == s_state.servers.end())     // it has hung up
        return;
    if (!isGenuine)
    {
        (*rival)->wait.Add(ExeTimeGetMs() - (*rival)->race.since);     // it has taken a part of the line
        return Drop(**rival);
    }
    Win(**rival);
}

void FcSrvDropServer()
{
    const std::lock_guard guard(g_fcLock);
    if (s_state.selected)
        Drop(*s_state.selected);
}

bool FcLeaveServer()
{
    const std::lock_guard guard(g_fcLock);
    if (!s_state.latest)
        return false;
    s_state.latest->wait.Add(IN_VAIN_MS);
    if (s_state.selected == s_state.latest)
        FcSrvDropServer();
    return s_state.servers.Count() > 1;
}

void FcStopWaiting()
{
    const std::lock_guard guard(g_fcLock);
    if (s_state.isBusy && s_state.selected)
        s_state.selected->wait.AddUseless();
}

void FcSrvSetWindow(uint32_t set)
{
    const std::lock_guard guard(g_fcLock);
    if (!ED_CHECK(set < FC_WINDOWS))
        return;
    s_state.window = static_cast<FcWindow>(set);
    if (!s_state.selected)
        return;
    FcSrvSendWindow(*s_state.selected);
}

uint16_t FcSrvGetPort()
{
    const std::lock_guard guard(g_fcLock);
    return s_state.kept.port;
}

FcTransfer FcSrvGetTransfer()
{
    const std::lock_guard guard(g_fcLock);
    if (!s_state.selected)
        return {.bytes = s_state.received};
    const FcServer& server = *s_state.selected;
    return {static_cast<uint32_t>(server.incoming.body.size()), server.incomingBytes, s_state.received};
}
