// Requests of the store.

#include "Net/Client/GcCall.h"
#include "Net/Msg/FgtEncrypt.h"

#include <algorithm>

namespace
{
constexpr size_t MOST_ITEMS = 128;

template <typename Call>
void TakeValue(Call& call, const uint32_t* record)
{
    if (const auto* in = AuthAs<In::AuthStoreValue>(record))
        call.reply.value = in->value;
}

// Two lists of equal length, as the server takes them.
struct Items
{
    MsgArray<uint32_t, MOST_ITEMS> items, counts;

    bool Assign(std::span<const uint32_t> newItems, std::span<const uint32_t> newCounts)
    {
        return ED_CHECK(newItems.size() == newCounts.size()) && items.Assign(newItems) && counts.Assign(newCounts);
    }
};

void RequestList(void (*send)(GcCall<GcStoreListReply>& call))
{
    using Call = GcCall<GcStoreListReply>;
    const Call::Steps steps = {
        .send = send,
        .receive =
            [](Call& call, const uint32_t* record)
        {
            GcStoreListReply& reply = call.reply;
            if (const auto* end = AuthAs<In::AuthStoreListEnd>(record))
            {
                reply.values = end->values;
            }
            else if (const auto* in = AuthAs<In::AuthStoreEntry>(record))
            {
                if (reply.count == std::size(reply.entries))
                {
                    GcRequestFinish(call.id, GC_STORE_FAILED);
                    return;
                }
                GcStoreEntry& entry = reply.entries[reply.count++];
                entry.value = in->value;
                std::copy(std::begin(in->blocks), std::end(in->blocks), entry.blocks);
                GcCopyText(entry.text, in->text);
            }
        },
    };
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_LIST, steps));
}
}

void GcStoreRequestValue(uint32_t value)
{
    struct Data
    {
        uint32_t value;
    };
    using Call = GcCall<GcStoreValueReply, Data>;
    auto call =
        std::make_unique<Call>(GcKind::STORE_VALUE, Call::Steps{.send = [](Call& call) {
                                   GcAuthSend(Out::AuthStoreValue{.request = call.id, .value = call.data.value});
                               }});
    call->data.value = value;
    GcRequestAdd(std::move(call));
}

void GcStoreRequestList()
{
    RequestList([](auto& call) { GcAuthSend(Out::AuthStoreList{.request = call.id}); });
}

void GcStoreRequestList2()
{
    RequestList([](auto& call) { GcAuthSend(Out::AuthStoreList2{.request = call.id}); });
}

void GcStoreRequestTexts(const char16_t* text1, const char16_t* text2)
{
    struct Data
    {
        char16_t text1[64];
        char16_t text2[16];
    };
    using Call = GcCall<GcStoreTextsReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call)
        { GcAuthSend(Out::AuthStoreTexts{.request = call.id, .text1 = call.data.text1, .text2 = call.data.text2}); },
        .receive = TakeValue<Call>,
    };
    auto call = std::make_unique<Call>(GcKind::STORE_TEXTS, steps);
    GcCopyText(call->data.text1, text1);
    GcCopyText(call->data.text2, text2);
    GcRequestAdd(std::move(call));
}

void GcStoreSetPaymentAccount(const MsgPaymentAccount& account)
{
    using Call = GcCall<GcStoreTextsReply, MsgPaymentAccount>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(Out::AuthStorePayment{.request = call.id, .account = call.data}); },
        .receive = TakeValue<Call>,
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PAYMENT, steps);
    call->data = account;
    GcRequestAdd(std::move(call));
}

void GcStorePurchase(const GcPurchase& purchase, const char16_t* secret1, const char16_t* secret2,
                     std::span<const uint32_t> items, std::span<const uint32_t> counts)
{
    struct Data
    {
        GcPurchase purchase;
        std::array<uint8_t, FGT_KEY_SIZE> secrets;
        Items items;
    };
    using Call = GcCall<GcPurchaseReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Data& data = call.data;
            GcAuthSend(Out::AuthStorePurchase{.request = call.id,
                                              .values = data.purchase.values,
                                              .secrets = data.secrets,
                                              .texts = data.purchase.texts,
                                              .items = data.items.items,
                                              .counts = data.items.counts});
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* value = AuthAs<In::AuthStoreValue>(record))
                call.reply.values[0] = value->value;
            else if (const auto* in = AuthAs<In::AuthStoreValues>(record))
                call.reply.values = in->values;
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PURCHASE, steps);
    if (!call->data.items.Assign(items, counts))
        return;
    call->data.purchase = purchase;
    // Texts that are too long for the key, or settings without one, end the purchase before anything is sent.
    if (!FgtEncryptTexts(call->data.secrets, secret1, secret2))
        call->result = GC_STORE_FAILED;
    GcRequestAdd(std::move(call));
}

void GcStoreRequestCode(uint32_t value1, uint32_t value2, uint32_t value3, const char16_t* code)
{
    struct Data
    {
        std::array<uint32_t, 3> values;
        MsgText<18> code;
    };
    using Call = GcCall<GcStoreCodeReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call)
        { GcAuthSend(Out::AuthStoreCode{.request = call.id, .values = call.data.values, .code = call.data.code}); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* in = AuthAs<In::AuthStoreValues>(record))
                call.reply.values = in->values;
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_CODE, steps);
    call->data = {{value1, value2, value3}, code};
    GcRequestAdd(std::move(call));
}

void GcStoreRequestItems(std::span<const uint32_t> items, std::span<const uint32_t> counts)
{
    using Call = GcCall<GcStoreItemsReply, Items>;
    const Call::Steps steps = {
        .send = [](Call& call)
        { GcAuthSend(Out::AuthStoreItems{.request = call.id, .items = call.data.items, .counts = call.data.counts}); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            GcStoreItemsReply& reply = call.reply;
            if (const auto* values = AuthAs<In::AuthStoreValues>(record))
                reply.values = values->values;
            else if (const auto* in = AuthAs<In::AuthStoreItems>(record))
            {
                reply.count = in->items.count;
                std::ranges::copy(in->items, reply.items[0]);
                std::ranges::copy(in->counts, reply.items[1]);
            }
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_ITEMS, steps);
    if (call->data.Assign(items, counts))
        GcRequestAdd(std::move(call));
}

void GcStoreRequestPair(uint32_t value1, uint32_t value2)
{
    struct Data
    {
        std::array<uint32_t, 2> values;
    };
    using Call = GcCall<GcStorePairReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(Out::AuthStorePair{.request = call.id, .values = call.data.values}); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* in = AuthAs<In::AuthStorePair>(record);
            if (!in)
                return;
            call.reply.values = in->values;
            GcCopyText(call.reply.text1, in->text1);
            GcCopyText(call.reply.text2, in->text2);
            GcCopyText(call.reply.text3, in->text3);
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PAIR, steps);
    call->data = {{value1, value2}};
    GcRequestAdd(std::move(call));
}

void GcStoreRequestPlain()
{
    using Call = GcCall<GcStorePlainReply>;
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_PLAIN, Call::Steps{.send = [](Call& call) {
                                            GcAuthSend(Out::AuthStorePlain{.request = call.id});
                                        }}));
}
