// Requests about characters, friends, and the way to a game server.

#include "Base/rtl/Path.h"
#include "Messages/TransferKind.h"
#include "Net/Client/GcCall.h"
#include "Net/Client/GcGameCmd.h"

#include <algorithm>

namespace
{
// What the characters' list keeps for one that was asked to be deleted.
constexpr uint32_t CHARACTER_DELETED = 3600;

void ForgetCharacter()
{
    GcGetAccount().characterName[0] = 0;
    GcGetAccount().characterBlock = {};
}

template <typename Reply>
void Rename(void (*send)(GcCall<Reply>& call), const char16_t* oldName, const char16_t* newName)
{
    using Call = GcCall<Reply>;
    const typename Call::Steps steps = {
        .send = send,
        .succeed =
            [](Call& call)
        {
            GcAccountForgetDeleted(call.reply.newName);
            if (GcCharacterSummary* character = GcAccountFindCharacter(call.reply.oldName))
            {
                GcCopyText(character->name, call.reply.newName);
                character->status = GC_SUCCESS;     // which may have asked for another name
            }
            char16_t(&current)[GC_CHARACTER_NAME_SIZE] = GcGetAccount().characterName;
            if (!StrCompareW(current, call.reply.oldName))
                GcCopyText(current, call.reply.newName);
            if constexpr (std::is_same_v<Reply, GcRenameReply2>)
                GcIncAccountCounter();     // it was paid for
        },
    };
    auto call = std::make_unique<Call>(GcKind::RENAME_CHARACTER, steps, GC_KIND_CHANGES);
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
        GcAuthSend(Out::AuthTransferToBlock{.request = call.id,
                                            .kind = transfer.kind,
                                            .map = transfer.map,
                                            .value = transfer.value,
                                            .region = transfer.region,
                                            .target = transfer.target});
    else
        GcAuthSend(Out::AuthTransfer{.request = call.id,
                                     .kind = transfer.kind,
                                     .map = transfer.map,
                                     .value = transfer.value,
                                     .region = transfer.region,
                                     .targetValue = transfer.targetValue});
}

void OnTransferReply(TransferCall& call, const uint32_t* record)
{
    if (const auto* transfer = AuthAs<In::AuthTransfer>(record))
    {
        call.reply.token = transfer->token;
        call.reply.map = transfer->map;
        call.reply.address = AuthAddressOf(transfer->address);
        call.reply.connectValue = transfer->connectValue;
    }
    else if (const auto* address = AuthAs<In::AuthAddress>(record))
        call.reply.address = AuthAddressOf(address->address);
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
    auto call = std::make_unique<TransferCall>(GcKind::TRANSFER, steps, GC_KIND_TRANSFER);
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
                                     .values = {m_reply.token, IdNumber(m_reply.map), m_reply.connectValue},
                                     .accountBlock = account.accountBlock,
                                     .characterBlock = account.characterBlock,
                                     .lastValues = {m_reply.guildValue, m_reply.flag}});
        return true;
    }

    void Send() override {}

    void Complete() override
    {
        m_reply.result = result;
        GcPost(m_reply);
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
            GcAuthSend(Out::AuthSelectCharacter{.request = call.id, .character = call.reply.name});
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* login = AuthAs<In::AuthLogin>(record))
                call.reply.block = login->characterBlock;
            else if (const auto* address = AuthAs<In::AuthAddress>(record))
            {
                call.reply.address = AuthAddressOf(address->address);
                call.reply.value = address->value;
            }
        },
        .succeed =
            [](Call& call)
        {
            GcCopyText(GcGetAccount().characterName, call.reply.name);
            GcGetAccount().characterBlock = call.reply.block;
        },
    };
    auto call = std::make_unique<Call>(GcKind::SELECT_CHARACTER, steps);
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
            GcAuthSend(Out::AuthCharacterFlag{.request = call.id, .character = call.reply.name});
        },
        .succeed =
            [](Call& call)
        {
            if (GcCharacterSummary* character = GcAccountAddCharacter(call.reply.name))
                character->flag = CHARACTER_DELETED;
        },
    };
    auto call = std::make_unique<Call>(GcKind::CHARACTER_FLAG, steps, GC_KIND_CHANGES);
    GcCopyText(call->reply.name, name);
    GcRequestAdd(std::move(call));
}

void GcRequestCharacterSelectQuery()
{
    using Call = GcCall<GcSelectQueryReply>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(Out::AuthCharacterSelect{.request = call.id}); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* query = AuthAs<In::AuthQuery>(record))
                call.reply.value = query->value;
        },
    };
    GcRequestAdd(std::make_unique<Call>(GcKind::CHARACTER_SELECT_QUERY, steps));
}

void GcRequestStoreCharacterData(const char16_t* name, const GcBlock& block, std::span<const uint8_t> data)
{
    struct Data
    {
        GcBlock block;
    };
    using Call = GcCall<GcCharacterDataReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            Out::AuthCharacterData out{.request = call.id, .character = call.reply.name};
            out.data.Assign({call.reply.data, call.reply.size});
            GcAuthSend(std::move(out));
        },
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
    auto call = std::make_unique<Call>(GcKind::STORE_CHARACTER_DATA, steps, GC_KIND_STORES);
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
    Rename<GcRenameReply>(
        [](auto& call)
        {
            GcAuthSend(Out::AuthRenameCharacter{
                .request = call.id, .oldName = call.reply.oldName, .newName = call.reply.newName});
        },
        oldName, newName);
}

void GcRequestRenameCharacterAlt(const char16_t* oldName, const char16_t* newName)
{
    Rename<GcRenameReply2>(
        [](auto& call)
        {
            GcAuthSend(Out::AuthRenameCharacter2{
                .request = call.id, .oldName = call.reply.oldName, .newName = call.reply.newName});
        },
        oldName, newName);
}

// --- To the game ---

void GcRequestDistrictCounts(uint32_t instanceType, MapId map, uint32_t region)
{
    using Call = GcCall<GcDistrictCountsReply>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            GcAuthSend(Out::AuthDistrictCounts{.request = call.id,
                                               .instanceType = call.reply.instanceType,
                                               .map = call.reply.map,
                                               .region = call.reply.region});
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* in = AuthAs<In::AuthDistrictCounts>(record);
            if (!in)
                return;
            for (const auto& entry : in->districts)
            {
                if (entry.district < GC_DISTRICTS)
                    call.reply.counts[entry.district] = entry.count;
                call.reply.sum += entry.count;
            }
        },
    };
    auto call = std::make_unique<Call>(GcKind::DISTRICT_COUNTS, steps, GC_KIND_TRANSFER);
    call->reply.instanceType = instanceType;
    call->reply.map = map;
    call->reply.region = region;
    GcRequestAdd(std::move(call));
}

void GcRequestTransferTo(const GcTransfer& transfer, const char16_t* character, const GcBlock& characterBlock)
{
    GcAccount& account = GcGetAccount();
    // Whoever was cut off from the game and asks for the same character may no longer know the name.
    if (character[0] || account.characterBlock != characterBlock)
        GcCopyText(account.characterName, character);
    account.characterBlock = characterBlock;
    AddTransfer(transfer);
}

void GcRequestTransfer()
{
    AddTransfer({.kind = TRANSFER_CREATION});
}

void GcRequestGameConnect(uint32_t token, MapId map, const ExeAddress& address, uint32_t connectValue,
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
    auto call = std::make_unique<FriendCall>(GcKind::FRIEND, FriendCall::Steps{.send = send}, GC_KIND_STORES);
    call->reply.listKind = value;
    GcCopyText(call->reply.character, character);
    GcCopyText(call->reply.name, name);
    GcRequestAdd(std::move(call));
}
}

void GcRequestFriendByName(const char16_t* name, uint32_t value)
{
    AddFriendRequest(
        [](FriendCall& call)
        { GcAuthSend(Out::AuthFriend{.request = call.id, .listKind = call.reply.listKind, .name = call.reply.name}); },
        nullptr, name, value);
}

void GcRequestFriendByNames(const char16_t* character, const char16_t* name, uint32_t value)
{
    AddFriendRequest(
        [](FriendCall& call)
        {
            GcAuthSend(Out::AuthFriendNames{.request = call.id,
                                            .listKind = call.reply.listKind,
                                            .character = call.reply.character,
                                            .name = call.reply.name});
        },
        character, name, value);
}
