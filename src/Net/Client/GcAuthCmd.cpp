#include "Net/Client/GcAuthCmd.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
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
constexpr uint32_t LANGUAGES_END = 11;

// The server's data file: its size and CRC, then the compressed content.
constexpr FileId DATA_FILE = 10;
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
};

uint32_t s_closings = 0;     // how often all connections that there were had to close

struct Connection
{
    uint32_t key;
    MsgConn* messages = nullptr;
    uint32_t serverValue = 0;
    uint32_t flags = IS_PENDING;
    const uint32_t closings = s_closings;     // when it was made
    Array<uint8_t> download{ArrayStep{256}};
    bool isDownloadTooLarge = false;
};

Connection* s_current = nullptr;     // the one that carries requests
uint32_t s_pending = 0;              // connections whose hello is still to come

bool s_usesPortal = false;
bool s_isFormGiven = false;     // of the log-in, by the command line
uint32_t s_region = ~0u;
uint32_t s_helloStatus = GC_PENDING;
uint32_t s_language = 0;
uint32_t s_systemValue = 0;
uint32_t s_dataPending = GC_PENDING;

HFile s_dataFile = nullptr;     // until its CRC is known
uint32_t s_dataCrc = 0;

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
        GcAuthSend(AuthOut::SYSTEM_INFO, sizeof(s_info), &s_info, GetMachineId().data());
    }
    if (!(connection.flags & SENT_SYSTEM_VERSION))
        GcAuthSend(AuthOut::SYSTEM_VERSION, GetVersion(), s_systemValue);
    connection.flags |= SENT_SYSTEM_INFO | SENT_SYSTEM_VERSION;
}

// --- The current connection ---

void KeepAlive(uintptr_t key, float)
{
    if (!s_current || s_current->key != key)
        return;
    GcAuthSend(AuthOut::KEEP_ALIVE, ExeTimeGetMs() | 1);
    EvtTimerAdd(KeepAlive, key, KEEP_ALIVE_SECONDS);
}

void LeaveCurrent()
{
    if (s_current)
        EvtTimerRemove(KeepAlive, s_current->key);
    s_current = nullptr;
}

// What the servers had sent before may still arrive, and must not make one of these connections current.
void LeaveAll()
{
    LeaveCurrent();
    ++s_closings;
}

uint32_t GetDataCrc()
{
    if (s_dataFile)
    {
        const std::span<const uint8_t> content = FileRead(s_dataFile);
        s_dataCrc = CrcCompute(0, content.data(), content.size());
        FileFreeData(s_dataFile, content.data());
        HandleClose(std::exchange(s_dataFile, nullptr));
    }
    return s_dataCrc;
}

void MakeCurrent(Connection& connection)
{
    s_current = &connection;
    KeepAlive(connection.key, 0);
    GcAuthSend(AuthOut::DATA_FILE_CRC, GetDataCrc());
}

void EndPending(Connection& connection)
{
    if (connection.flags & IS_PENDING)
        --s_pending;
    connection.flags &= ~IS_PENDING;
}

void Drop(Connection& connection, bool isLost)
{
    if (s_current == &connection)
        LeaveCurrent();
    GcConnForget(connection.key);
    EndPending(connection);
    const bool wasLoggedIn = connection.flags & IS_LOGGED_IN;
    connection.flags &= ~IS_LOGGED_IN;
    if (!wasLoggedIn || !isLost)
        return;
    LogPrint(LOG_DETAIL, "Login server connection lost");
    GcPost(GcEvent::LOGGED_IN, uint32_t(GcIsLoggedIn()));
}

// --- From the server. Every handler keeps the connection, unless it answers that. ---

template <typename Message>
void On(const Message& in, Connection&);

template <>
void On(const AuthKeepAlive&, Connection&)
{
}

template <>
void On(const AuthHello& in, Connection& connection)
{
    LogPrint(LOG_INFO, "Auth server portal use request = %u", in.wantsPortal);
    s_usesPortal = in.usesPortal;
    if (!s_isFormGiven)
        ParamSetSwitch(ParamSlot::NEWAUTH, in.wantsPortal);
    connection.serverValue = in.serverValue;
    if (!s_current)
        MakeCurrent(connection);
    EndPending(connection);
    s_region = in.region;
    s_helloStatus = GC_SUCCESS;
    GcPost(GcEvent::HELLO, in.region);
}

// The messages that only the request itself knows what to do with.
template <typename Message>
void OnReply(const Message& in, Connection&)
{
    if (GcRequest* request = GcRequestFind(in.request))
        request->Receive(&in.messageId);
}

// Those that also end the request.
template <typename Message>
void OnLastReply(const Message& in, Connection& connection)
{
    OnReply(in, connection);
    if constexpr (requires { in.result; })
        GcRequestFinish(in.request, in.result);
    else
        GcRequestFinish(in.request, GC_SUCCESS);
}

template <>
void On(const AuthCharacter& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    if (GcCharacterSummary* character = GcAccountAddCharacter(in.name))
    {
        character->flag = 0;
        character->size = in.size;
        character->block = in.block;
        character->status = in.value;
        std::copy(std::begin(in.data), std::end(in.data), character->data);
    }
}

template <>
void On(const AuthNamesNotice& in, Connection&)
{
    GcNamesNotice notice = {.value = in.value};
    StrCopyW(notice.name, in.name, std::size(notice.name));
    StrCopyW(notice.secondName, in.secondName, std::size(notice.secondName));
    GcPost(GcEvent::NAMES_NOTICE, notice);
}

template <>
void On(const AuthTextNotice& in, Connection&)
{
    GcTextNotice notice = {.value = in.value};
    StrCopyW(notice.name, in.name, std::size(notice.name));
    StrCopyW(notice.text, in.text, std::size(notice.text));
    const size_t size = offsetof(GcTextNotice, text) + (StrLenW(notice.text) + 1) * sizeof(char16_t);
    GcPost(GcEvent::TEXT_NOTICE, std::span(reinterpret_cast<const uint8_t*>(&notice), size));
}

template <>
void On(const AuthTextsNotice& in, Connection&)
{
    GcTextsNotice notice = {in.value1, in.value2, {}, {}};
    StrCopyW(notice.text1, in.text1, std::size(notice.text1));
    StrCopyW(notice.text2, in.text2, std::size(notice.text2));
    GcPost(GcEvent::TEXTS_NOTICE, notice);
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

template <>
void On(const AuthEntry& in, Connection&)
{
    AddEntry(in);
}

template <>
void On(const AuthNewEntry& in, Connection&)
{
    if (AddEntry(in))
        GcPost(GcEvent::ENTRY_NOTICE, in.id);
}

template <>
void On(const AuthEntriesEnd& in, Connection&)
{
    if (in.value)
        GcPost(GcEvent::TEXTS_NOTICE, GcTextsNotice{.value1 = in.value});
    else if (const auto count = static_cast<uint32_t>(GcGetAccount().entries.Count()))
        GcPost(GcEvent::ENTRIES_COMPLETE, count);
}

template <>
void On(const AuthLogin& in, Connection& connection)
{
    OnReply(in, connection);
    SendSystem(connection);
    connection.flags |= IS_LOGGED_IN;
}

template <>
void On(const AuthNameKind& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    GcGetAccount().nameKind = in.nameKind;
    GcPost(GcEvent::NAME_KIND, in.nameKind);
}

template <>
void On(const AuthSettings& in, Connection&)
{
    if (!GcRequestFind(in.request))
        return;
    GcAccount& account = GcGetAccount();
    account.settings.Clear();
    account.settings.Append(std::span(in.data, in.size));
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

    if (s_dataFile)
        HandleClose(std::exchange(s_dataFile, nullptr));
    if (!size)
        FileArchiveDelete(nullptr, DATA_FILE);
    else if (const HFile file = FileOpenId(DATA_FILE, FILE_ACCESS_WRITE))
    {
        FileWrite(file, content.Data(), size);
        HandleClose(file);
    }
    s_dataCrc = crc;
}

template <>
void On(const AuthDataFile& in, Connection& connection)
{
    if (in.size)
    {
        connection.isDownloadTooLarge |= connection.download.Count() + in.size > DATA_FILE_HEAD + DATA_FILE_MOST;
        if (!connection.isDownloadTooLarge)
            connection.download.Append(std::span(in.data, in.size));
        return;
    }
    if (!std::exchange(connection.isDownloadTooLarge, false))
        StoreDataFile(connection.download);
    connection.download.Free();
    s_dataPending = GC_SUCCESS;
    GcPost(GcEvent::DATA_FILE);
}

template <>
void On(const AuthMasks& in, Connection&)
{
    GcAccountSetMasks(AuthMasksOf(in));
    GcAccountSetFeatures({in.features, in.featureBytes});
    GcPost(GcEvent::MASKS);
}

template <typename Message>
void PostStatus(GcEvent event, const Message& in)
{
    GcStatusNotice notice = {};
    StrCopyW(notice.name, in.name, std::size(notice.name));
    std::copy(std::begin(in.values), std::end(in.values), notice.values);
    GcPost(event, notice);
}

template <>
void On(const AuthStatusNotice& in, Connection&)
{
    PostStatus(GcEvent::STATUS_NOTICE, in);
}

template <>
void On(const AuthStatusNotice2& in, Connection&)
{
    PostStatus(GcEvent::STATUS_NOTICE_2, in);
}

// --- The messages ---

template <typename Message, void (*PROC)(const Message&, Connection&) = On<Message>>
constexpr MsgIn In()
{
    return {Message::FORMAT, [](const uint32_t* record, void* parameter)
            {
                PROC(*AuthAs<Message>(record), *static_cast<Connection*>(parameter));
                return true;
            }};
}

template <typename Message>
constexpr MsgIn Reply()
{
    return In<Message, OnReply<Message>>();
}

template <typename Message>
constexpr MsgIn LastReply()
{
    return In<Message, OnLastReply<Message>>();
}

// Two lists that belong together: one that is longer shows that the server is out of step.
constexpr MsgIn STORE_ITEMS = {AuthStoreItems::FORMAT, [](const uint32_t* record, void* parameter)
                               {
                                   const auto& in = *AuthAs<AuthStoreItems>(record);
                                   if (in.count1 != in.count2)
                                       return false;
                                   OnReply(in, *static_cast<Connection*>(parameter));
                                   return true;
                               }};

constexpr MsgIn INCOMING[] = {
    In<AuthKeepAlive>(),
    In<AuthHello>(),
    Reply<AuthValue>(),
    LastReply<AuthDone>(),
    Reply<AuthText>(),
    LastReply<AuthPersonalData>(),
    In<AuthCharacter>(),
    LastReply<AuthAddress>(),
    Reply<AuthTransfer>(),
    Reply<AuthFriend>(),
    In<AuthNamesNotice>(),
    In<AuthTextNotice>(),
    In<AuthTextsNotice>(),
    In<AuthEntry>(),
    In<AuthLogin>(),
    In<AuthNewEntry>(),
    In<AuthEntriesEnd>(),
    In<AuthNameKind>(),
    In<AuthSettings>(),
    In<AuthDataFile>(),
    In<AuthMasks>(),
    Reply<AuthDistrictCounts>(),
    LastReply<AuthLoginAddress>(),
    Reply<AuthStoreValue>(),
    LastReply<AuthStoreListEnd>(),
    Reply<AuthStoreValues>(),
    STORE_ITEMS,
    In<AuthStatusNotice>(),
    In<AuthStatusNotice2>(),
    Reply<AuthMatrix>(),
    Reply<AuthStoreEntry>(),
    Reply<AuthStorePair>(),
    Reply<AuthQuery>(),
};

template <AuthOut ID, MsgTokens TOKENS>
constexpr MsgOut Out()
{
    return {MSG_FORMAT<static_cast<uint32_t>(ID), TOKENS>};
}

constexpr MsgOut OUTGOING[] = {
    Out<AuthOut::KEEP_ALIVE, "i4">(),
    Out<AuthOut::NAMES, "s32, s32">(),
    Out<AuthOut::BUILD, "i4, b16">(),
    Out<AuthOut::CREATE_ACCOUNT, "i4, s64, h20, s26">(),
    Out<AuthOut::LOGIN, "i4, i4, h20, s64, s20, s20">(),
    Out<AuthOut::CHANGE_ACCOUNT, "i4, i4, h20, h20, s64">(),
    Out<AuthOut::UNUSED_06, "i4, i4">(),
    Out<AuthOut::CHARACTER_FLAG, "i4, s20">(),
    Out<AuthOut::UNUSED_08, "i4, s20">(),
    Out<AuthOut::CHARACTER_DATA, "i4, s20, a64x1">(),
    Out<AuthOut::SELECT_CHARACTER, "i4, s20">(),
    Out<AuthOut::DISTRICT_COUNTS, "i4, i4, i4, i4">(),
    Out<AuthOut::FRIEND, "i4, i4, s20">(),
    Out<AuthOut::LOGOUT, "i4">(),
    Out<AuthOut::PLAYER_STATUS, "i4">(),
    Out<AuthOut::SYSTEM_INFO, "a92x1, b16">(),
    Out<AuthOut::UNUSED_10, "i4">(),
    Out<AuthOut::CHAT_TEXT, "s256">(),
    Out<AuthOut::LOGIN_TYPED, "i4, i4, h20, s64, s104, s20, s20">(),
    Out<AuthOut::SYSTEM_VERSION, "i4, i4">(),
    Out<AuthOut::LANGUAGE, "i4">(),
    Out<AuthOut::SECONDARY_AUTH, "i4">(),
    Out<AuthOut::EDIT_TEXT, "i4, s64">(),
    Out<AuthOut::CHANGE_PASSWORD, "i4, i4, h20, h20">(),
    Out<AuthOut::FRIEND_NAMES, "i4, i4, s20, s20">(),
    Out<AuthOut::STORE_VALUE, "i4, i4">(),
    Out<AuthOut::STORE_PAYMENT,
        "i4, i4, i4, i4, i4, i4, s64, s16, s256, s32, s28, s28, s32, s32, s28, s4, s32, s4, s28, s12, s20, s64">(),
    Out<AuthOut::SETTINGS_PART, "i4, a512x1">(),
    Out<AuthOut::SETTINGS, "i4, i4">(),
    Out<AuthOut::PERSONAL_DATA, "i4">(),
    Out<AuthOut::DATA_FILE_CRC, "i4">(),
    Out<AuthOut::STORE_TEXTS, "i4, s64, s16">(),
    Out<AuthOut::TRANSFER_BLOCK, "i4, i4, i4, i4, i4, b16">(),
    Out<AuthOut::LOGIN_SETTING, "i1">(),
    Out<AuthOut::STORE_LIST, "i4">(),
    Out<AuthOut::SET_PERSONAL_DATA, "i4, s28, s28, s32, s32, s12, s28, s28">(),
    Out<AuthOut::TRANSFER, "i4, i4, i4, i4, i4, i4">(),
    Out<AuthOut::RENAME_CHARACTER, "i4, s20, s20">(),
    Out<AuthOut::STORE_ITEMS, "i4, a128x4, a128x4">(),
    Out<AuthOut::UNUSED_2C,
        "i4, i4, i4, i4, i4, i4, s32, s64, s64, s28, s4, s4, s12, s8, s32, s28, s64, s64, s10, s6, a128x4, a128x4">(),
    Out<AuthOut::STORE_PLAIN, "i4">(),
    Out<AuthOut::UNUSED_2E, "-">(),
    Out<AuthOut::STORE_LIST_2, "i4">(),
    Out<AuthOut::UNUSED_31, "i4">(),
    Out<AuthOut::LOGIN_TEXT, "i4, s10">(),
    Out<AuthOut::STORE_CODE, "i4, i4, i4, i4, s18">(),
    Out<AuthOut::STORE_PAIR, "i4, i4, i4">(),
    Out<AuthOut::CHARACTER_SELECT, "i4">(),
    Out<AuthOut::STORE_PURCHASE,
        "i4, i4, i4, i4, i4, i4, b256, s32, s64, s64, s28, s4, s4, s12, s8, s32, s28, s64, s64, s10, a128x4, a128x4">(),
    Out<AuthOut::RENAME_CHARACTER_2, "i4, s20, s20">(),
    Out<AuthOut::LOGIN_TOKEN, "i4, b16, b16, s20, s20">(),
};

// --- The connection's life ---

bool OnReady(void* parameter, uint32_t code)
{
    if (code)
        return false;
    MsgConn* messages = static_cast<Connection*>(parameter)->messages;

    struct
    {
        uint32_t id = static_cast<uint32_t>(AuthOut::NAMES);
        char16_t user[32];
        char16_t computer[32];
    } names;
    OsGetUserName(std::size(names.user), names.user);
    OsGetComputerName(std::size(names.computer), names.computer);
    std::fill(names.user + StrLenW(names.user), std::end(names.user), u'\0');
    std::fill(names.computer + StrLenW(names.computer), std::end(names.computer), u'\0');
    MsgConnSend(messages, sizeof(names), &names);

    const uintptr_t build[] = {static_cast<uintptr_t>(AuthOut::BUILD), AppGetBuild(),
                               reinterpret_cast<uintptr_t>(GetMachineId().data())};
    MsgConnSendArgs(messages, build);
    if (s_language)
        MsgConnSendArgs(messages, std::array<uintptr_t, 2>{static_cast<uintptr_t>(AuthOut::LANGUAGE), s_language});
    MsgConnFlushIfPending(messages);
    GcSrvAddReady(messages);
    return true;
}

bool OnConnected(GcLink* link, std::span<const uint8_t> data)
{
    if (s_current)
        return false;
    GcConnected connected;
    MemCopy(&connected, data.data(), sizeof(connected));
    auto* connection = new Connection{.key = connected.key};
    ++s_pending;
    link->state = connection;
    connection->messages =
        MsgConnCreateSecure(link->socket, MSG_PROTOCOL_AUTH, OnReady, MsgKeyParams(), connected.random);
    if (!connection->messages)
        return false;
    GcConnSaveLastAddress(connected.address);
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
    s_isFormGiven = ParamGetSwitch(ParamSlot::OLDAUTH) || ParamGetSwitch(ParamSlot::NEWAUTH);
    MsgChannelRegister(MSG_PROTOCOL_AUTH, MsgSide::OWN, OUTGOING, INCOMING);
    s_dataFile = FileOpenId(DATA_FILE, FILE_ACCESS_READ);
}

void GcAuthUnregister()
{
    MsgChannelUnregister(MSG_PROTOCOL_AUTH, MsgSide::OWN);
    if (s_dataFile)
        HandleClose(std::exchange(s_dataFile, nullptr));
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
    *key = s_current ? s_current->key : 0;
    if (s_current)
        return GC_SUCCESS;
    return s_pending ? GC_PENDING : GcConnAuthStatus();
}

bool GcAuthIsLoggedIn()
{
    return s_current && s_current->flags & IS_LOGGED_IN;
}

void GcAuthEnsure()
{
    if (GcConnEnsureAuth(0, GcConnLoadLastAddress()))
        LeaveAll();
}

void GcAuthClose()
{
    GcConnCloseKind(GcServer::AUTH);
    LeaveAll();     // requests must not use them until the socket thread has closed them
}

void GcAuthSendArgs(std::span<const uintptr_t> args)
{
    MsgConnSendArgs(s_current ? s_current->messages : nullptr, args);
}

void GcAuthLogout()
{
    if (!s_current)
        return;
    GcAuthSend(AuthOut::LOGOUT, 0);
    s_current->flags &= ~IS_LOGGED_IN;
}

void GcAuthSetLanguage(uint32_t language)
{
    if (language >= LANGUAGES_END || std::exchange(s_language, language) == language || !s_current)
        return;
    GcAuthSend(AuthOut::LANGUAGE, language);
}

void GcAuthSetSystemValue(uint32_t value)
{
    s_systemValue = value;
}

uint32_t GcAuthGetServerValue()
{
    return s_current ? s_current->serverValue : 0;
}

bool GcAuthUsesPortal()
{
    return s_usesPortal;
}

uint32_t GcAuthGetHelloValue(uint32_t* value)
{
    uint32_t key;
    const uint32_t status = GcAuthGetStatus(&key);
    *value = status ? ~0u : s_region;
    return status ? status : s_helloStatus;
}

uint32_t GcAuthGetDataPending()
{
    return s_dataPending;
}
