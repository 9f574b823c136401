#include "Net/Client/GcAuthCmd.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Net/Client/GcReply.h"
#include "Net/Client/GcRequest.h"
#include "Net/Client/GcStored.h"
#include "Net/Msg/MsgConn.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Platform/Os/OsTime.h"
#include "Win/System.h"

#include <utility>

namespace
{
constexpr float KEEP_ALIVE_SECONDS = 120;
constexpr float MOST_SILENT_SECONDS = 30;     // until a server says hello
constexpr uint32_t LANGUAGES_END = 11;

// The server's data file: its size and CRC, then the compressed content.
constexpr FileId DATA_FILE{10};
constexpr uint32_t DATA_FILE_MOST = 32768;
constexpr size_t DATA_FILE_HEAD = 8;

// An id that is made as often as this stays, whatever the computer is called.
constexpr uint32_t MACHINE_ID_CHANGES = 2;

struct MachineId
{
    GcBlock id;
    uint32_t made;         // how often
    uint32_t nameHash;     // of the computer that it was made on
};
static_assert(sizeof(MachineId) == 24);

enum ConnectionFlags : uint32_t
{
    IS_PENDING = 1,     // its hello is still to come
    SENT_SYSTEM_INFO = 2,
    IS_LOGGED_IN = 4,
    SENT_SYSTEM_VERSION = 8,
    HAS_LET_NOBODY_IN = 16,
};

uint32_t s_closings = 0;     // how often all connections that there were had to close

struct Connection
{
    uint32_t key;
    MsgConn* messages = nullptr;
    uint32_t serverValue = 0;
    uint32_t flags = IS_PENDING | HAS_LET_NOBODY_IN;
    const uint32_t closings = s_closings;     // when it was made
    Array<uint8_t> download{ArrayStep{256}};
    bool isDownloadTooLarge = false;
};

struct State
{
    Connection* current = nullptr;     // the one that carries requests
    uint32_t pending = 0;              // connections whose hello is still to come

    bool usesPortal = false;
    bool isFormGiven = false;     // of the log-in, by the command line
    uint32_t region = ~0u;
    uint32_t helloStatus = GC_PENDING;
    uint32_t language = 0;
    uint32_t systemValue = 0;
    uint32_t dataPending = GC_PENDING;

    HFile dataFile = nullptr;     // until its CRC is known
    uint32_t dataCrc = 0;
};
constinit State s_state;

// --- What the connection tells about the computer ---

const GcBlock& GetMachineId()
{
    static GcBlock s_id = {};
    static bool s_isKnown = false;
    if (std::exchange(s_isKnown, true))
        return s_id;

    char16_t name[256];
    OsGetComputerName(std::size(name), name);
    const uint32_t hash = StrHashIW(name);
    MachineId stored = {};
    const bool isStored = GcStoredRead(GcStored::MACHINE_ID, &stored);
    if (!isStored || (stored.nameHash != hash && stored.made <= MACHINE_ID_CHANGES))
    {
        uint8_t guid[16];
        if (!OsCreateGuid(guid))
            return s_id;
        stored = {std::to_array(guid), stored.made + 1, hash};
        GcStoredWrite(GcStored::MACHINE_ID, stored);
    }
    return s_id = stored.id;
}

void SendSystem(Connection& connection)
{
    static OsSystemInfoRecord s_info = {};
    if (!(connection.flags & SENT_SYSTEM_INFO))
    {
        if (!s_info.size)
            OsSystemInfoGet(&s_info);
        Out::AuthSystemInfo info{.machine = GetMachineId()};
        info.info.Assign({reinterpret_cast<const uint8_t*>(&s_info), sizeof(s_info)});
        GcAuthSend(std::move(info));
    }
    if (!(connection.flags & SENT_SYSTEM_VERSION))
        GcAuthSend(Out::AuthSystemVersion{.version = GetVersion(), .value = s_state.systemValue});
    connection.flags |= SENT_SYSTEM_INFO | SENT_SYSTEM_VERSION;
}

// --- The current connection ---

void KeepAlive(uintptr_t key, float)
{
    if (!s_state.current || s_state.current->key != key)
        return;
    GcAuthSend(Out::AuthKeepAlive{.time = ExeTimeGetMs() | 1});
    EvtTimerAdd(KeepAlive, key, KEEP_ALIVE_SECONDS);
}

void LeaveCurrent()
{
    if (s_state.current)
        EvtTimerRemove(KeepAlive, s_state.current->key);
    s_state.current = nullptr;
}

// What the servers had sent before may still arrive, and must not make one of these connections current.
void LeaveAll()
{
    LeaveCurrent();
    ++s_closings;
}

uint32_t GetDataCrc()
{
    if (s_state.dataFile)
    {
        const FileContent content(Owned<HFile>(std::exchange(s_state.dataFile, nullptr)));
        s_state.dataCrc = CrcCompute(0, content.Bytes().data(), content.Bytes().size());
    }
    return s_state.dataCrc;
}

void MakeCurrent(Connection& connection)
{
    s_state.current = &connection;
    KeepAlive(connection.key, 0);
    GcAuthSend(Out::AuthDataFileCrc{.crc = GetDataCrc()});
}

void DropSilent(uintptr_t key, float)
{
    GcConnDrop(static_cast<uint32_t>(key));
}

void EndPending(Connection& connection)
{
    if (!(connection.flags & IS_PENDING))
        return;
    connection.flags &= ~IS_PENDING;
    --s_state.pending;
    EvtTimerRemove(DropSilent, connection.key);
}

void Drop(Connection& connection, bool isLost)
{
    const bool wasCurrent = s_state.current == &connection;
    if (wasCurrent)
        LeaveCurrent();
    GcConnForget(connection.key);
    // Another address may do better, unless the player has ended the client before he wanted to get in.
    if (connection.flags & HAS_LET_NOBODY_IN && (isLost || connection.flags & IS_PENDING))
        GcConnSaveLastAddress({});
    if (connection.flags & IS_PENDING)     // it may be no server of ours
        GcConnChangePort();
    connection.flags &= ~HAS_LET_NOBODY_IN;
    EndPending(connection);
    const bool wasLoggedIn = connection.flags & IS_LOGGED_IN;
    connection.flags &= ~IS_LOGGED_IN;
    if (!wasLoggedIn || !isLost)
        return;
    LogPrint(LOG_DETAIL, "Login server connection lost");
    if (wasCurrent)
        GcRequestLoseLogin();
    GcPost(GcLoggedIn{GcIsLoggedIn()});
}

// --- From the server ---

// The messages that end their request.
template <typename Message>
constexpr bool ENDS_REQUEST = std::is_same_v<Message, In::AuthDone> || std::is_same_v<Message, In::AuthPersonalData> ||
                              std::is_same_v<Message, In::AuthAddress> || std::is_same_v<Message, In::AuthBan> ||
                              std::is_same_v<Message, In::AuthStoreListEnd>;

// Most messages are answers, and only the request itself knows what to do with them.
template <typename Message>
void On(const Message& in, Connection&)
{
    if (GcRequest* request = GcRequestFind(in.request))
        request->Receive(&in.messageId);
    if constexpr (!ENDS_REQUEST<Message>)
        return;
    else if constexpr (requires { in.result; })
        GcRequestFinish(in.request, in.result);
    else
        GcRequestFinish(in.request, GC_SUCCESS);
}

void On(const In::AuthKeepAlive&, Connection&)
{
}

void On(const In::AuthHello& in, Connection& connection)
{
    LogPrint(LOG_INFO, "Auth server portal use request = %u", in.wantsPortal);
    s_state.usesPortal = in.usesPortal;
    if (!s_state.isFormGiven)
        ParamSetSwitch(ParamSlot::NEWAUTH, in.wantsPortal);
    connection.serverValue = in.serverValue;
    if (!s_state.current)
        MakeCurrent(connection);
    EndPending(connection);
    s_state.region = in.region;
    s_state.helloStatus = GC_SUCCESS;
    GcPost(GcHello{in.region});
}

void On(const In::AuthCharacter& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    GcCharacterSummary character = {.size = in.data.count, .block = in.block, .status = in.status};
    StrCopyW(character.name, in.name, std::size(character.name));
    std::copy(std::begin(in.data.items), std::end(in.data.items), character.data);
    GcAccountListCharacter(character);
}

// The lists come after a log-in, and each change as it happens, whether a request waits or not.
void On(const In::AuthFriend& in, Connection&)
{
    GcFriendReply change = {.result = GC_SUCCESS, .listKind = in.listKind};
    StrCopyW(change.name, in.name, std::size(change.name));
    GcPost(change);
}

void On(const In::AuthNamesNotice& in, Connection&)
{
    GcNamesNotice notice = {.value = in.value};
    StrCopyW(notice.name, in.name, std::size(notice.name));
    StrCopyW(notice.secondName, in.secondName, std::size(notice.secondName));
    GcPost(notice);
}

void On(const In::AuthTextNotice& in, Connection&)
{
    GcPostText(in.value, in.name, in.text);
}

void On(const In::AuthTextsNotice& in, Connection&)
{
    GcPostTexts(in.value1, in.value2, in.text1, in.text2);
}

template <typename Message>
bool AddEntry(const Message& in)
{
    GcListEntry entry = {.id = in.id, .value = in.value, .fileTime = OsPackedDateToFileTime(in.date)};
    StrCopyW(entry.name, in.name, std::size(entry.name));
    StrCopyW(entry.secondName, in.secondName, std::size(entry.secondName));
    StrCopyW(entry.text, in.text, std::size(entry.text));
    return GcAccountAddEntry(entry);
}

void On(const In::AuthEntry& in, Connection&)
{
    AddEntry(in);
}

void On(const In::AuthNewEntry& in, Connection&)
{
    if (AddEntry(in))
        GcPost(GcEntryNotice{in.id});
}

void On(const In::AuthEntriesEnd& in, Connection&)
{
    if (in.value)
        GcPostTexts(in.value, 0, u"", u"");
    else if (const auto count = static_cast<uint32_t>(GcGetAccount().entries.Count()))
        GcPost(GcEntriesComplete{count});
}

void On(const In::AuthLogin& in, Connection& connection)
{
    On<In::AuthLogin>(in, connection);
    SendSystem(connection);
    connection.flags |= IS_LOGGED_IN;
    connection.flags &= ~HAS_LET_NOBODY_IN;
}

void On(const In::AuthNameKind& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    GcGetAccount().nameKind = in.nameKind;
    GcPost(GcNameKindNotice{in.nameKind});
}

void On(const In::AuthSettings& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    GcAccount& account = GcGetAccount();
    account.settings.Clear();
    account.settings.Append(in.data);
    account.settingsState = GC_SUCCESS;
}

// The file is taken only when it is whole; else the one that is there stays.
void StoreDataFile(std::span<const uint8_t> download)
{
    if (download.size() < DATA_FILE_HEAD)
        return;
    uint32_t size, crc;
    MemCopy(&size, download.data(), sizeof(size));
    MemCopy(&crc, download.data() + sizeof(size), sizeof(crc));
    if (size > DATA_FILE_MOST)
        return;
    Array<uint8_t> content;
    content.Resize(size);
    if (size && !CmpDecompress(content, download.subspan(DATA_FILE_HEAD)))
        return;
    if (CrcCompute(0, content.Data(), size) != crc)
        return;

    if (s_state.dataFile)
        HandleClose(std::exchange(s_state.dataFile, nullptr));
    if (!size)
        FileArchiveDelete(nullptr, DATA_FILE);
    else
    {
        const HFile file = FileOpenId(DATA_FILE, FILE_ACCESS_WRITE);
        const bool isWritten = file && FileWrite(file, content.Data(), size);
        if (file)
            HandleClose(file);
        if (!isWritten)
            return;     // the server sends it again
    }
    s_state.dataCrc = crc;
}

void On(const In::AuthDataFile& in, Connection& connection)
{
    if (in.data.count)
    {
        connection.isDownloadTooLarge |= connection.download.Count() + in.data.count > DATA_FILE_HEAD + DATA_FILE_MOST;
        if (!connection.isDownloadTooLarge)
            connection.download.Append(in.data);
        return;
    }
    if (!std::exchange(connection.isDownloadTooLarge, false))
        StoreDataFile(connection.download);
    connection.download.Free();
    s_state.dataPending = GC_SUCCESS;
    GcPost(GcDataFileNotice{});
}

void On(const In::AuthMasks& in, Connection&)
{
    GcAccountSetMasks(AuthMasksOf(in));
    GcAccountSetFeatures(in.features);
    GcPost(GcMasksNotice{});
}

template <typename Notice, typename Message>
void PostStatus(const Message& in)
{
    Notice notice{};
    StrCopyW(notice.name, in.name, std::size(notice.name));
    notice.location = in.location;
    notice.values = {in.a, in.b, in.c};
    GcPost(notice);
}

void On(const In::AuthStatusNotice& in, Connection&)
{
    PostStatus<GcStatusNotice>(in);
}

void On(const In::AuthStatusNotice2& in, Connection&)
{
    PostStatus<GcStatusNotice2>(in);
}

// --- The messages ---

template <uint32_t ID>
bool Receive(const uint32_t* record, void* parameter)
{
    const auto& in = *reinterpret_cast<const AuthIn<ID>*>(record);
    // Two lists that belong together: one that is longer shows that the server is out of step.
    if constexpr (std::is_same_v<AuthIn<ID>, In::AuthStoreItems>)
        if (in.items.count != in.counts.count)
            return false;
    On(in, *static_cast<Connection*>(parameter));
    return true;
}

#define MESSAGE(ID, TOKENS) {MsgFormatOf<AuthIn<ID>>(MSG_FORMAT<ID, TOKENS>), Receive<ID>},
constexpr MsgIn INCOMING[] = {
#include "Messages/AuthIn.inc"
};
#undef MESSAGE

#define MESSAGE(ID, TOKENS) {MsgFormatOf<AuthOut<ID>>(MSG_FORMAT<ID, TOKENS>)},
constexpr MsgOut OUTGOING[] = {
#include "Messages/AuthOut.inc"
};
#undef MESSAGE

// --- The connection's life ---

bool OnReady(void* parameter, uint32_t code)
{
    if (code)
        return false;
    MsgConn* messages = static_cast<Connection*>(parameter)->messages;

    const auto send = [messages](const auto& message) { MsgConnSend(messages, sizeof message, &message); };
    Out::AuthNames names{};
    OsGetUserName(std::size(names.user.units), names.user.units);
    OsGetComputerName(std::size(names.computer.units), names.computer.units);
    send(names);
    send(Out::AuthBuild{.build = AppGetBuild(), .machine = GetMachineId()});
    if (s_state.language)
        send(Out::AuthLanguage{.language = s_state.language});
    MsgConnFlushIfPending(messages);
    GcSrvAddReady(messages);
    return true;
}

bool OnConnected(GcLink* link, std::span<const uint8_t> data)
{
    if (s_state.current)
        return false;
    const auto* connected = GcDataAs<GcConnected>(data);
    if (!connected)
        return false;
    auto* connection = new Connection{.key = connected->key};
    ++s_state.pending;
    EvtTimerAdd(DropSilent, connection->key, MOST_SILENT_SECONDS);
    link->state = connection;
    connection->messages =
        MsgConnCreateSecure(link->socket, MSG_PROTOCOL_AUTH, OnReady, MsgKeyParams(), connected->random);
    if (!connection->messages)
        return false;
    GcConnSaveLastAddress(connected->address);
    return true;
}

void Destroy(Connection* connection)
{
    Drop(*connection, false);
    if (connection->messages)
        MsgConnDestroy(connection->messages, false, 0);
    delete connection;
}

bool OnData(Connection& connection, std::span<const uint8_t> data)
{
    if (connection.closings != s_closings)
        return false;
    if (connection.messages && MsgConnReceive(connection.messages, data, &connection))
        return true;
    Drop(connection, true);
    return false;
}
}

void GcAuthRegister()
{
    s_state.isFormGiven = ParamGetSwitch(ParamSlot::OLDAUTH) || ParamGetSwitch(ParamSlot::NEWAUTH);
    MsgChannelRegister(MSG_PROTOCOL_AUTH, MsgSide::OWN, OUTGOING, INCOMING);
    s_state.dataFile = FileOpenId(DATA_FILE, FILE_ACCESS_READ);
}

void GcAuthUnregister()
{
    MsgChannelUnregister(MSG_PROTOCOL_AUTH, MsgSide::OWN);
    if (s_state.dataFile)
        HandleClose(std::exchange(s_state.dataFile, nullptr));
}

bool GcAuthOnServerEvent(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data)
{
    if (event == GcLinkEvent::CONNECT_FAILED)
    {
        GcConnSaveLastAddress({});
        return true;
    }
    if (event == GcLinkEvent::CONNECTED)
        return OnConnected(link, data);
    auto* connection = static_cast<Connection*>(link->state);
    if (!connection)
        return false;     // it was refused
    switch (event)
    {
    case GcLinkEvent::CLOSED:
        Drop(*connection, true);
        return true;
    case GcLinkEvent::DESTROYED:
        Destroy(connection);
        return true;
    default:
        return OnData(*connection, data);
    }
}

uint32_t GcAuthGetStatus(uint32_t* key)
{
    *key = s_state.current ? s_state.current->key : 0;
    if (s_state.current)
        return GC_SUCCESS;
    return s_state.pending ? GC_PENDING : GcConnAuthStatus();
}

bool GcAuthIsLoggedIn()
{
    return s_state.current && s_state.current->flags & IS_LOGGED_IN;
}

void GcAuthEnsure()
{
    if (GcConnEnsureAuth(0, GcConnLoadLastAddress()))
        LeaveAll();
}

void GcAuthClose()
{
    GcConnCloseKind(GcServer::AUTH);
    LeaveAll();              // requests must not use them until the socket thread has closed them
    GcProcessRequests();     // nobody tells of the end of one that was still being connected
}

void GcAuthSend(std::span<const uintptr_t> args)
{
    MsgConnSendArgs(s_state.current ? s_state.current->messages : nullptr, args);
}

void GcAuthLogout()
{
    if (!s_state.current)
        return;
    GcAuthSend(Out::AuthLogout{});
    s_state.current->flags &= ~IS_LOGGED_IN;
}

uint32_t GcAuthGetLanguage()
{
    return s_state.language;
}

void GcAuthSetLanguage(uint32_t language)
{
    if (language >= LANGUAGES_END || std::exchange(s_state.language, language) == language || !s_state.current)
        return;
    GcAuthSend(Out::AuthLanguage{.language = language});
}

void GcAuthSetSystemValue(uint32_t value)
{
    s_state.systemValue = value;
}

uint32_t GcAuthGetServerValue()
{
    return s_state.current ? s_state.current->serverValue : 0;
}

bool GcAuthUsesPortal()
{
    return s_state.usesPortal;
}

uint32_t GcAuthGetHelloValue(uint32_t* value)
{
    uint32_t key;
    const uint32_t status = GcAuthGetStatus(&key);
    *value = status ? ~0u : s_state.region;
    return status ? status : s_state.helloStatus;
}

uint32_t GcAuthGetDataPending()
{
    return s_state.dataPending;
}
