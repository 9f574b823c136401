// How the client gets from one game server to the next, and back to the last one when the connection was lost.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Time.h"
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Trade/TrdCli.h"
#include "Engine/Map/Map.h"
#include "Events/MissionEvents.h"
#include "Messages/ServerResult.h"
#include "Messages/TransferKind.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/GcRequest.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstSkill.h"

#include <bit>

namespace
{
constexpr uint32_t REDIRECT_KINDS = 17;
constexpr uint32_t REDIRECT_KIND_BITS = 31;

// --- The record by which a client that starts again finds its way back ---

constexpr FileId RECORD_FILE{11};
constexpr uint8_t RECORD_VERSION = 1;
constexpr uint32_t RECORD_MINUTES = 10;     // for which a server waits for the player
constexpr float RECORD_SECONDS = 60;

#pragma pack(push, 1)
struct TransferRecord
{
    uint8_t version;
    uint32_t build;
    uint32_t token;
    uint32_t map;
    uint32_t isEnteredToPlay;
    ExeAddress address;
    uint32_t connectValue;
    uint32_t flag;
    GcBlock characterKey;
    uint32_t minute;     // when it was written
    uint32_t crc;        // of all before it
};
#pragma pack(pop)
static_assert(sizeof(TransferRecord) == 73);

uint32_t RecordCrc(const TransferRecord& record)
{
    return CrcCompute(0, &record, offsetof(TransferRecord, crc));
}

// Since the client's epoch.
uint32_t GetRealMinute()
{
    constexpr uint64_t PER_MINUTE = 60 * TIME_FILE_TIME_PER_SECOND;
    return static_cast<uint32_t>((EvtGetCalendarTime() - TIME_EPOCH_FILE_TIME) / PER_MINUTE);
}

std::optional<TransferRecord> ReadRecord()
{
    const FileContent content(RECORD_FILE);
    const std::span<const uint8_t> bytes = content.Bytes();
    TransferRecord record;
    if (bytes.size() != sizeof record)
        return {};
    std::memcpy(&record, bytes.data(), sizeof record);
    const uint32_t age = GetRealMinute() - record.minute;     // huge when it comes from the future
    const bool isValid = record.version == RECORD_VERSION && record.build == AppGetBuild() &&
                         record.crc == RecordCrc(record) && age <= RECORD_MINUTES && record.map < MISSION_COUNT;
    return isValid ? std::optional(record) : std::nullopt;
}

void SaveRecord()
{
    const MsConnect& connect = s_mission->connect;
    if (!connect.isEnteredToPlay || s_mission->transfer & MS_NO_WAY_BACK)
        return MsCliDeleteTransferRecord();
    TransferRecord record = {
        RECORD_VERSION,       AppGetBuild(), connect.token,           IdNumber(connect.map), true, connect.address,
        connect.connectValue, connect.flag,  s_mission->characterKey, GetRealMinute(),       0};
    const uint32_t crc = record.crc = RecordCrc(record);
    if (s_mission->recordCrc == crc)
        return;     // a server may want the same one thousands of times
    const Owned<HFile> file{FileOpenId(RECORD_FILE, FILE_ACCESS_WRITE)};
    if (file && FileWrite(file.get(), &record, sizeof record))
        s_mission->recordCrc = crc;
}

void SaveOnAndOn(uintptr_t, float)
{
    SaveRecord();
    EvtTimerAdd(SaveOnAndOn, 0, RECORD_SECONDS);
}

void StopSaving()
{
    if (s_mission->transfer & MS_KEEPS_RECORD)
        EvtTimerRemove(SaveOnAndOn, 0);
    s_mission->transfer &= ~MS_KEEPS_RECORD;
}

// --- Connecting ---

// Towns are where one meets others; wilderness, missions and dungeons are entered to play.
bool IsEnteredToPlay(MapId map)
{
    return MISSION_KINDS_TO_PLAY >> ConstMissionGet(map).kind & 1;
}

void Connect(MsConnect connect, bool isNewTransfer)
{
    const bool isSameMap = MapIsLoaded() && connect.map == MsCliGetMapId() &&
                           MsCliGetInstanceKind() == InstanceKind::TOWN && connect.isEnteredToPlay;
    PrSaveChanges();     // the next server begins with what this one has stored
    GamePost(GameConnecting{connect.map, isSameMap, isNewTransfer});
    connect.guildValue = GuCliGetTravelValue();
    s_mission->connect = connect;
    s_mission->transfer &= ~MS_CONNECTED;     // that of one that failed, or the server would hear twice from the client
    s_mission->transfer |= MS_CONNECTING;
    GcRequestGameConnect(connect.token, connect.map, connect.address, connect.connectValue, connect.guildValue,
                         connect.flag);
}

void PostResult(uint32_t result, const ExeAddress& address, uint32_t value)
{
    GamePost(GameConnectResult{result, std::bit_cast<std::array<uint8_t, sizeof address>>(address), value});
}

// --- Asking for a server ---

void SendRequest(const MsRequest& request)
{
    s_mission->request = request;
    s_mission->transfer &= ~MS_REQUEST_CANCELLED;     // that was the one before it
    s_mission->transfer |= MS_REQUESTING;
    if (request.kind == MsRequest::Kind::RETURN)
        GcRequestTransfer();
    else
        GcRequestTransferTo({.kind = request.target,
                             .map = request.map,
                             .value = request.value,
                             .region = request.region,
                             .target = request.block,
                             .targetValue = request.value2},
                            s_mission->characterName, s_mission->characterKey);
}

void RedirectToDefault()
{
    RedirectMission(TRANSFER_ANYWHERE, MapId{}, GC_REGION_CURRENT, 0, ~0u);
}

void CancelConnect()
{
    uint32_t& transfer = s_mission->transfer;
    transfer &= ~MS_CONNECT_QUEUED;
    if (!(transfer & MS_CONNECTING) || transfer & MS_CONNECT_CANCELLED)
        return;
    transfer |= MS_CONNECT_CANCELLED;
    GcCancelRequests(GcKind::GAME_CONNECT);
}

// --- What came of it ---

void OnTransfer(const GcTransferReply& reply)
{
    if (reply.result == GC_CANCELLED && GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::TRANSFER)))
        return;     // another one has taken its place
    s_mission->transfer &= ~(MS_REQUEST_CANCELLED | MS_REQUESTING);
    const MsRequest& request = s_mission->request;
    const bool hadTarget = request.kind == MsRequest::Kind::TARGET ||
                           (request.kind == MsRequest::Kind::REDIRECT && request.map != MapId{});
    if (reply.result == GC_SUCCESS && IdNumber(reply.map) < MISSION_COUNT)
        Connect({.token = reply.token,
                 .map = reply.map,
                 .isEnteredToPlay = IsEnteredToPlay(reply.map),
                 .address = reply.address,
                 .connectValue = reply.connectValue,
                 .flag = request.flag},
                true);
    else if (reply.result == GC_SUCCESS)
        PostResult(RESULT_NO_SUCH_PLACE, reply.address, reply.value);
    else if (reply.result == RESULT_NO_SUCH_PLACE && hadTarget)
        RedirectToDefault();
    else if (reply.result != GC_CANCELLED)
        PostResult(reply.result, reply.address, reply.value);
}

void ListSkillFiles()
{
    IdCache& files = s_mission->skillFiles;
    if (files.Count())
        return;
    Array<uint32_t> ids;
    ids.Reserve(2 * SKILL_COUNT);
    for (SkillId skill{}; skill < SKILL_NONE; skill = SkillId{IdNumber(skill) + 1})
        for (const FileId file : {ConstSkillGet(skill).icon, ConstSkillGet(skill).icon2})
            if (file != FILE_ID_NONE)
                ids.Add(IdNumber(file));
    files.Init(ids.Count());
    files.InsertMany(ids);
}

void OnGameConnected()
{
    if (!ED_CHECK(!s_mission->isConnected))
        return;
    s_mission->isConnected = true;
    AcctCliOnGameConnected();
    GuCliClearOwnGuildId();
    ListSkillFiles();
}

void OnGameConnect(const GcGameConnectReply& reply)
{
    uint32_t& transfer = s_mission->transfer;
    transfer &= ~(MS_CONNECT_CANCELLED | MS_CONNECTING);
    if (reply.result == GC_SUCCESS)
        OnGameConnected();
    PostResult(reply.result, reply.address, 0);
    if (transfer & MS_CONNECT_QUEUED)
    {
        transfer &= ~MS_CONNECT_QUEUED;
        return Connect(s_mission->queued, true);
    }
    transfer |= MS_CONNECTED;
    MsCliSendReady();
}

// All that the game server has told is forgotten.
void ForgetGame()
{
    if (!s_mission->isConnected)
        return;
    MsFilesEndPhase();
    MsCliReset();
    AcctCliReset();
    CiCliReset();
    CommCliReset();
    PyCliReset();
    CharCliContextReset();
    ItCliReset();
    GuCliMapLeave();
    TrdCliReset();
}

// A server may say that the account has none. The list of characters, which GameConnectionClosed opens, would let nobody play.
void ForgetChapters()
{
    if (std::exchange(s_mission->chapters, {}))
        GamePost(ChapterMasksChanged{});
}

void OnGameClosed(uint32_t reason)
{
    s_mission->transfer |= MS_CONNECTED;
    if (reason != GC_GAME_CLOSED)
        MsCliDeleteTransferRecord();
    else if (s_mission->transfer & MS_KEEPS_RECORD)
        SaveRecord();     // else the one by which the player was just coming back still holds
    StopSaving();
    ForgetChapters();
    GamePost(GameConnectionClosed{reason});
    ForgetGame();
}

struct Receiver
{
    static void On(const In::TransferKeep&)
    {
        if (MsCliGetInstanceKind() == InstanceKind::TOWN && !s_mission->isObserving)
            MsFilesSendReport();
        StopSaving();
        s_mission->transfer |= MS_KEEPS_RECORD;
        SaveOnAndOn(0, 0);
    }
    static void On(const In::TransferOrder& in)
    {
        if (IdNumber(in.map) >= MISSION_COUNT)
            return ClientRefuse(in);
        GcSetDistrictRegion(static_cast<uint32_t>(static_cast<int8_t>(in.region)));
        const MsConnect connect = {.token = in.token,
                                   .map = in.map,
                                   .isEnteredToPlay = in.isOutpost != 0,
                                   .address = std::bit_cast<ExeAddress>(in.address),
                                   .connectValue = in.connectValue};
        if (s_mission->transfer & MS_CONNECTING)
        {
            s_mission->queued = connect;
            s_mission->transfer |= MS_CONNECT_QUEUED;
        }
        else
            Connect(connect, true);
    }
    static void On(const In::ErrorRedirect& in)
    {
        // The player leaves already while one request is under way; the log-in server would end what sends it thousands.
        const bool isAsked = (s_mission->transfer & (MS_REQUESTING | MS_REQUEST_CANCELLED)) == MS_REQUESTING;
        if (IdNumber(in.map) >= MISSION_COUNT || isAsked)
            return ClientRefuse(in);
        const bool isEnteredToPlay = IsEnteredToPlay(in.map);
        const uint32_t kind = MsCliGetRedirectKind(in.map, isEnteredToPlay);
        if (kind != REDIRECT_NONE)
            return RedirectMission(kind, in.map, GC_REGION_CURRENT, 0, ~0u);
        LogPrint(LOG_FAILURE, "OnErrorRedirect: ms%u mp%u", IdNumber(in.map), uint32_t(isEnteredToPlay));
        RedirectToDefault();
    }
};
const GameReceiver<Receiver> s_receiver;
}

void MsCliOnAppEvent(const EvtInfo&, const void* payload)
{
    if (const auto* transfer = GcEventAs<GcTransferReply>(payload))
        OnTransfer(*transfer);
    else if (const auto* connect = GcEventAs<GcGameConnectReply>(payload))
        OnGameConnect(*connect);
    else if (const auto* closed = GcEventAs<GcGameClosed>(payload))
        OnGameClosed(closed->status);
}

void MsCliRegisterEvents()
{
    EvtRegisterHandler(EvtType::APPLICATION, MsCliOnAppEvent, 0);
}

void MsCliUnregisterEvents()
{
    EvtUnregisterHandler(EvtType::APPLICATION, MsCliOnAppEvent);
    StopSaving();
    ForgetGame();
    s_mission->transfer = 0;     // nobody hears any more what becomes of requests
    MsCliDeleteTransferRecord();
}

void MsCliRequestReturn(bool flag)
{
    SendRequest({.kind = MsRequest::Kind::RETURN, .flag = flag});
}

void MsCliRequestTransfer(uint32_t target, const GcBlock& block)
{
    SendRequest({.kind = MsRequest::Kind::TARGET,
                 .target = target,
                 .block = block,
                 .region = GC_REGION_CURRENT,
                 .value2 = ~0u});
}

void RedirectMission(uint32_t redirectKind, MapId map, uint32_t region, uint32_t value, uint32_t value2)
{
    if (!ED_CHECK((redirectKind & REDIRECT_KIND_BITS) < REDIRECT_KINDS))
        return LogPrint(LOG_FAILURE, "RedirectMission: %u %08x", IdNumber(map), redirectKind);
    SendRequest({.kind = MsRequest::Kind::REDIRECT,
                 .target = redirectKind,
                 .map = map,
                 .region = region,
                 .value = value,
                 .value2 = value2});
}

void MsCliRetryTransfer()
{
    if (s_mission->request.kind != MsRequest::Kind::NONE)
        SendRequest(MsRequest(s_mission->request));
}

void MsCliCancelTransfer()
{
    uint32_t& transfer = s_mission->transfer;
    if (transfer & MS_REQUESTING && !(transfer & MS_REQUEST_CANCELLED))
    {
        transfer |= MS_REQUEST_CANCELLED;
        GcCancelRequests(GcKind::TRANSFER);
    }
    CancelConnect();
}

void MsCliCancelConnect()
{
    PrSaveChanges();     // while somebody hears it
    CancelConnect();
    GcGameLeave();
}

bool MsCliIsTransferPending()
{
    return s_mission->transfer & (MS_CONNECTING | MS_REQUESTING);
}

bool MsCliIsConnecting()
{
    return s_mission->transfer & MS_CONNECTING;
}

bool MsCliResumeSaved()
{
    const std::optional<TransferRecord> record = ReadRecord();
    if (!record)
        return false;
    GuCliReset();
    Connect({.token = record->token,
             .map = MapId{record->map},
             .isEnteredToPlay = record->isEnteredToPlay != 0,
             .address = record->address,
             .connectValue = record->connectValue,
             .flag = record->flag},
            false);
    return true;
}

bool MsCliSavedRecordMatches(const GcBlock& characterKey)
{
    const std::optional<TransferRecord> record = ReadRecord();
    return record && record->characterKey == characterKey;
}

void MsCliDeleteTransferRecord()
{
    if (s_mission)
        s_mission->recordCrc.reset();
    if (FileArchiveFindStream(nullptr, RECORD_FILE, 0))
        FileArchiveDelete(nullptr, RECORD_FILE);
}

ExeAddress MsCliGetServerAddress()
{
    return s_mission->connect.address;
}

ExeAddress MsCliGetSavedAddress()
{
    const std::optional<TransferRecord> record = ReadRecord();
    return record ? record->address : ExeAddress{};
}
