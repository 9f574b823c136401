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
    if (const auto* in = AuthAs<AuthStoreValue>(record))
        call.reply.value = in->value;
}

// Two lists of equal length, as the server takes them.
struct Items
{
    uint32_t count = 0;
    uint32_t items[MOST_ITEMS];
    uint32_t counts[MOST_ITEMS];

    bool Assign(std::span<const uint32_t> newItems, std::span<const uint32_t> newCounts)
    {
        if (!ED_CHECK(newItems.size() <= MOST_ITEMS && newItems.size() == newCounts.size()))
            return false;
        count = static_cast<uint32_t>(newItems.size());
        std::copy(newItems.begin(), newItems.end(), items);
        std::copy(newCounts.begin(), newCounts.end(), counts);
        return true;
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
            if (const auto* end = AuthAs<AuthStoreListEnd>(record))
            {
                reply.values[0] = end->value1;
                reply.values[1] = end->value2;
            }
            else if (const auto* in = AuthAs<AuthStoreEntry>(record))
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
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_LIST, GcEvent::STORE_LIST, steps));
}
}

void GcStoreRequestValue(uint32_t value)
{
    struct Data
    {
        uint32_t value;
    };
    using Call = GcCall<GcPlainReply, Data>;
    auto call = std::make_unique<Call>(GcKind::STORE_VALUE, GcEvent::STORE_VALUE, Call::Steps{.send = [](Call& call) {
                                           GcAuthSend(AuthOut::STORE_VALUE, call.id, call.data.value);
                                       }});
    call->data.value = value;
    GcRequestAdd(std::move(call));
}

void GcStoreRequestList()
{
    RequestList([](auto& call) { GcAuthSend(AuthOut::STORE_LIST, call.id); });
}

void GcStoreRequestList2()
{
    RequestList([](auto& call) { GcAuthSend(AuthOut::STORE_LIST_2, call.id); });
}

void GcStoreRequestTexts(const char16_t* text1, const char16_t* text2)
{
    struct Data
    {
        char16_t text1[64];
        char16_t text2[16];
    };
    using Call = GcCall<GcValueReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(AuthOut::STORE_TEXTS, call.id, call.data.text1, call.data.text2); },
        .receive = TakeValue<Call>,
    };
    auto call = std::make_unique<Call>(GcKind::STORE_TEXTS, GcEvent::STORE_VALUE, steps);
    GcCopyText(call->data.text1, text1);
    GcCopyText(call->data.text2, text2);
    GcRequestAdd(std::move(call));
}

void GcStoreSetPaymentAccount(const GcPaymentAccount& account)
{
    using Call = GcCall<GcValueReply, GcPaymentAccount>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const GcPaymentAccount& a = call.data;
            GcAuthSend(AuthOut::STORE_PAYMENT, call.id, a.values[0], a.values[1], a.values[2], a.values[3], a.values[4],
                       a.text1, a.text2, a.text3, a.text4, a.text5, a.text6, a.text7, a.text8, a.text9, a.text10,
                       a.text11, a.text12, a.text13, a.text14, a.text15, a.text16);
        },
        .receive = TakeValue<Call>,
        .end = [](Call& call) { MemWipe(&call.data, sizeof(call.data)); },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PAYMENT, GcEvent::STORE_VALUE, steps);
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
    using Call = GcCall<GcStoreValuesReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const GcPurchase& p = call.data.purchase;
            const Items& items = call.data.items;
            GcAuthSend(AuthOut::STORE_PURCHASE, call.id, p.values[0], p.values[1], p.values[2], p.values[3],
                       p.values[4], call.data.secrets.data(), p.text1, p.text2, p.text3, p.text4, p.text5, p.text6,
                       p.text7, p.text8, p.text9, p.text10, p.text11, p.text12, p.text13, items.count, items.items,
                       items.count, items.counts);
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* value = AuthAs<AuthStoreValue>(record))
                call.reply.values[0] = value->value;
            else if (const auto* in = AuthAs<AuthStoreValues>(record))
                std::copy(std::begin(in->values), std::end(in->values), call.reply.values);
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PURCHASE, GcEvent::STORE_PURCHASE, steps);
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
        uint32_t values[3];
        char16_t code[18];
    };
    using Call = GcCall<GcStoreValuesReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Data& data = call.data;
            GcAuthSend(AuthOut::STORE_CODE, call.id, data.values[0], data.values[1], data.values[2], data.code);
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* in = AuthAs<AuthStoreValues>(record))
                std::copy(std::begin(in->values), std::end(in->values), call.reply.values);
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_CODE, GcEvent::STORE_CODE, steps);
    call->data = {{value1, value2, value3}, {}};
    GcCopyText(call->data.code, code);
    GcRequestAdd(std::move(call));
}

void GcStoreRequestItems(std::span<const uint32_t> items, std::span<const uint32_t> counts)
{
    using Call = GcCall<GcStoreItemsReply, Items>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Items& items = call.data;
            GcAuthSend(AuthOut::STORE_ITEMS, call.id, items.count, items.items, items.count, items.counts);
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            GcStoreItemsReply& reply = call.reply;
            if (const auto* values = AuthAs<AuthStoreValues>(record))
                std::copy(std::begin(values->values), std::end(values->values), reply.values);
            else if (const auto* in = AuthAs<AuthStoreItems>(record))
            {
                reply.count = in->count1;
                std::copy_n(in->items1, in->count1, reply.items[0]);
                std::copy_n(in->items2, in->count2, reply.items[1]);
            }
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_ITEMS, GcEvent::STORE_ITEMS, steps);
    if (call->data.Assign(items, counts))
        GcRequestAdd(std::move(call));
}

void GcStoreRequestPair(uint32_t value1, uint32_t value2)
{
    struct Data
    {
        uint32_t values[2];
    };
    using Call = GcCall<GcStorePairReply, Data>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(AuthOut::STORE_PAIR, call.id, call.data.values[0], call.data.values[1]); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* in = AuthAs<AuthStorePair>(record);
            if (!in)
                return;
            call.reply.values[0] = in->value1;
            call.reply.values[1] = in->value2;
            GcCopyText(call.reply.text1, in->text1);
            GcCopyText(call.reply.text2, in->text2);
            GcCopyText(call.reply.text3, in->text3);
        },
    };
    auto call = std::make_unique<Call>(GcKind::STORE_PAIR, GcEvent::STORE_PAIR, steps);
    call->data = {{value1, value2}};
    GcRequestAdd(std::move(call));
}

void GcStoreRequestPlain()
{
    using Call = GcCall<GcPlainReply>;
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_PLAIN, GcEvent::STORE_PLAIN, Call::Steps{.send = [](Call& call) {
                                            GcAuthSend(AuthOut::STORE_PLAIN, call.id);
                                        }}));
}
