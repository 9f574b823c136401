// Requests about characters, friends, and the way to a game server.

#include "Base/rtl/Path.h"
#include "Net/Client/GcCall.h"
#include "Net/Client/GcGameCmd.h"

#include <algorithm>

namespace
{
// What the characters' list keeps for one that was asked to be deleted.
constexpr uint32_t CHARACTER_DELETED = 3600;

// The transfer that lets the server choose.
constexpr uint32_t TRANSFER_DEFAULT = 11;

void ForgetCharacter()
{
    GcGetAccount().characterName[0] = 0;
    GcGetAccount().characterBlock = {};
}

void Rename(GcKind kind, GcEvent event, void (*send)(GcCall<GcRenameReply>& call), const char16_t* oldName,
            const char16_t* newName)
{
    using Call = GcCall<GcRenameReply>;
    const Call::Steps steps = {
        .send = send,
        .succeed =
            [](Call& call)
        {
            if (GcCharacterSummary* character = GcAccountFindCharacter(call.reply.oldName))
                GcCopyText(character->name, call.reply.newName);
            char16_t(&current)[GC_CHARACTER_NAME_SIZE] = GcGetAccount().characterName;
            if (!StrCompareW(current, call.reply.oldName))
                GcCopyText(current, call.reply.newName);
        },
    };
    auto call = std::make_unique<Call>(kind, event, steps);
    GcCopyText(call->reply.oldName, oldName);
    GcCopyText(call->reply.newName, newName);
    GcRequestAdd(std::move(call));
}

// --- Transfers ---

struct TransferData
{
    GcTransfer transfer;
};
using TransferCall = GcCall<GcTransferReply, TransferData>;

void SendTransfer(TransferCall& call)
{
    const GcTransfer& transfer = call.data.transfer;
    if (transfer.target != GcBlock{})
        GcAuthSend(AuthOut::TRANSFER_BLOCK, call.id, transfer.kind, transfer.map, transfer.value, transfer.region,
                   transfer.target.data());
    else
        GcAuthSend(AuthOut::TRANSFER, call.id, transfer.kind, transfer.map, transfer.value, transfer.region,
                   transfer.targetValue);
}

void OnTransferReply(TransferCall& call, const uint32_t* record)
{
    if (const auto* transfer = AuthAs<AuthTransfer>(record))
    {
        call.reply.token = transfer->token;
        call.reply.map = transfer->map;
        call.reply.address = transfer->address;
        call.reply.connectValue = transfer->connectValue;
    }
    else if (const auto* address = AuthAs<AuthAddress>(record))
        call.reply.address = address->address;
}

void AddTransfer(GcTransfer transfer)
{
    if (transfer.region == GC_REGION_CURRENT)
        transfer.region = GcGetDistrictRegion();
    const TransferCall::Steps steps = {
        .send = SendTransfer,
        .receive = OnTransferReply,
        .succeed = [](TransferCall& call) { GcSetDistrictRegion(call.reply.region); },
    };
    GcRequestCancel(GC_KIND_TRANSFER);
    auto call = std::make_unique<TransferCall>(GcKind::TRANSFER, GcEvent::TRANSFER, steps, GC_KIND_TRANSFER);
    call->data.transfer = transfer;
    call->reply.value = transfer.value;
    call->reply.region = transfer.region;
    GcRequestAdd(std::move(call));
}

// Waits for the game server's connection to be ready, which ends it.
class GameConnect final : public GcRequest
{
public:
    explicit GameConnect(const GcGameConnectReply& reply)
        : GcRequest(static_cast<uint32_t>(GcKind::GAME_CONNECT) | GC_KIND_TRANSFER | GC_KIND_GAME_CONNECT,
                    GcServer::GAME),
          m_reply(reply)
    {
    }

    bool Prepare() override
    {
        if (GcGameConnecting())
            return false;
        GcAccount& account = GcGetAccount();
        account.latencies = {};
        GcGameConnect(id, m_reply.address,
                      GcGamePreamble{.build = AppGetBuild(),
                                     .values = {m_reply.token, m_reply.map, m_reply.connectValue},
                                     .accountBlock = account.accountBlock,
                                     .characterBlock = account.characterBlock,
                                     .lastValues = {m_reply.guildValue, m_reply.flag}});
        return true;
    }

    void Send() override {}

    void Complete() override
    {
        m_reply.result = result;
        GcPost(GcEvent::GAME_CONNECT, m_reply);
    }

private:
    GcGameConnectReply m_reply;
};
}

// --- Characters ---

void GcRequestSelectCharacter(const char16_t* name)
{
    using Call = GcCall<GcSelectCharacterReply>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            ForgetCharacter();
            GcAuthSend(AuthOut::SELECT_CHARACTER, call.id, call.reply.name);
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* login = AuthAs<AuthLogin>(record))
                call.reply.block = login->characterBlock;
            else if (const auto* address = AuthAs<AuthAddress>(record))
            {
                call.reply.address = address->address;
                call.reply.value = address->value;
            }
        },
        .succeed = [](Call& call) { GcGetAccount().characterBlock = call.reply.block; },
    };
    auto call = std::make_unique<Call>(GcKind::SELECT_CHARACTER, GcEvent::SELECT_CHARACTER, steps);
    GcCopyText(call->reply.name, name);
    GcRequestAdd(std::move(call));
}

void GcRequestCharacterFlag(const char16_t* name)
{
    using Call = GcCall<GcCharacterReply>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            if (!StrCompareW(GcGetAccount().characterName, call.reply.name))
                ForgetCharacter();
            GcAuthSend(AuthOut::CHARACTER_FLAG, call.id, call.reply.name);
        },
        .succeed =
            [](Call& call)
        {
            if (GcCharacterSummary* character = GcAccountAddCharacter(call.reply.name))
                character->flag = CHARACTER_DELETED;
        },
    };
    auto call = std::make_unique<Call>(GcKind::CHARACTER_FLAG, GcEvent::CHARACTER_FLAG, steps);
    GcCopyText(call->reply.name, name);
    GcRequestAdd(std::move(call));
}

void GcRequestCharacterSelectQuery()
{
    using Call = GcCall<GcValueReply>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(AuthOut::CHARACTER_SELECT, call.id); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* query = AuthAs<AuthQuery>(record))
                call.reply.value = query->value;
        },
    };
    GcRequestAdd(std::make_unique<Call>(GcKind::CHARACTER_SELECT_QUERY, GcEvent::CHARACTER_SELECT_QUERY, steps));
}

void GcRequestStoreCharacterData(const char16_t* name, const GcBlock& block, std::span<const uint8_t> data)
{
    struct Data
    {
        GcBlock block;
    };
    using Call = GcCall<GcCharacterDataReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call)
        { GcAuthSend(AuthOut::CHARACTER_DATA, call.id, call.reply.name, call.reply.size, call.reply.data); },
        .succeed =
            [](Call& call)
        {
            GcCharacterSummary* character = GcAccountAddCharacter(call.reply.name);
            if (!character)
                return;
            character->flag = 0;
            character->size = call.reply.size;
            character->block = call.data.block;
            std::copy(std::begin(call.reply.data), std::end(call.reply.data), character->data);
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_CHARACTER_DATA, GcEvent::STORE_CHARACTER_DATA, steps);
    if (!ED_CHECK(data.size() <= std::size(call->reply.data)))
        return;
    GcCopyText(call->reply.name, name);
    call->data.block = block;
    call->reply.size = static_cast<uint32_t>(data.size());
    std::copy(data.begin(), data.end(), call->reply.data);
    GcRequestAdd(std::move(call));
}

void GcRequestRenameCharacter(const char16_t* oldName, const char16_t* newName)
{
    Rename(
        GcKind::RENAME_CHARACTER, GcEvent::RENAME_CHARACTER,
        [](auto& call) { GcAuthSend(AuthOut::RENAME_CHARACTER, call.id, call.reply.oldName, call.reply.newName); },
        oldName, newName);
}

void GcRequestRenameCharacterAlt(const char16_t* oldName, const char16_t* newName)
{
    Rename(
        GcKind::RENAME_CHARACTER, GcEvent::RENAME_CHARACTER_2,
        [](auto& call) { GcAuthSend(AuthOut::RENAME_CHARACTER_2, call.id, call.reply.oldName, call.reply.newName); },
        oldName, newName);
}

// --- To the game ---

void GcRequestDistrictCounts(uint32_t instanceType, uint32_t map, uint32_t region)
{
    using Call = GcCall<GcDistrictCountsReply>;
    const Call::Steps steps = {
        .send = [](Call& call)
        { GcAuthSend(AuthOut::DISTRICT_COUNTS, call.id, call.reply.instanceType, call.reply.map, call.reply.region); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* in = AuthAs<AuthDistrictCounts>(record);
            if (!in)
                return;
            for (const AuthDistrictCount& count : std::span(in->counts, in->count))
            {
                if (count.district < GC_DISTRICTS)
                    call.reply.counts[count.district] = count.count;
                call.reply.sum += count.count;
            }
        },
    };
    auto call = std::make_unique<Call>(GcKind::DISTRICT_COUNTS, GcEvent::DISTRICT_COUNTS, steps, GC_KIND_TRANSFER);
    call->reply.instanceType = instanceType;
    call->reply.map = map;
    call->reply.region = region;
    GcRequestAdd(std::move(call));
}

void GcRequestTransferTo(const GcTransfer& transfer, const char16_t* character, const GcBlock& characterBlock)
{
    GcCopyText(GcGetAccount().characterName, character);
    GcGetAccount().characterBlock = characterBlock;
    AddTransfer(transfer);
}

void GcRequestTransfer()
{
    AddTransfer({.kind = TRANSFER_DEFAULT});
}

void GcRequestGameConnect(uint32_t token, uint32_t map, const ExeAddress& address, uint32_t connectValue,
                          uint32_t guildValue, uint32_t flag)
{
    GcRequestCancel(GC_KIND_TRANSFER | GC_KIND_GAME_CONNECT);
    GcRequestAdd(std::make_unique<GameConnect>(
        GcGameConnectReply{GC_SUCCESS, token, map, address, connectValue, guildValue, flag}));
}

// --- Friends ---

namespace
{
using FriendCall = GcCall<GcFriendReply>;

void AddFriendRequest(void (*send)(FriendCall& call), const char16_t* character, const char16_t* name, uint32_t value)
{
    const FriendCall::Steps steps = {
        .send = send,
        .receive =
            [](FriendCall&, const uint32_t* record)
        {
            const auto* in = AuthAs<AuthFriend>(record);
            if (!in)
                return;
            GcFriendReply change = {.listKind = in->value};
            GcCopyText(change.name, in->name);
            GcPost(GcEvent::FRIEND, change);
        },
    };
    auto call = std::make_unique<FriendCall>(GcKind::FRIEND, GcEvent::FRIEND, steps);
    call->reply.listKind = value;
    GcCopyText(call->reply.character, character);
    GcCopyText(call->reply.name, name);
    GcRequestAdd(std::move(call));
}
}

void GcRequestFriendByName(const char16_t* name, uint32_t value)
{
    AddFriendRequest([](FriendCall& call)
                     { GcAuthSend(AuthOut::FRIEND, call.id, call.reply.listKind, call.reply.name); },
                     nullptr, name, value);
}

void GcRequestFriendByNames(const char16_t* character, const char16_t* name, uint32_t value)
{
    AddFriendRequest(
        [](FriendCall& call)
        { GcAuthSend(AuthOut::FRIEND_NAMES, call.id, call.reply.listKind, call.reply.character, call.reply.name); },
        character, name, value);
}
