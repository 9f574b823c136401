#include "Client/Trade/TrdCli.h"

#include "Client/ClientModule.h"
#include "Events/TradeEvents.h"
#include "Messages/TradeMsg.h"
#include "Messages/TradeResult.h"

namespace
{
constexpr size_t ITEMS_MOST = 256;     // that a partner can offer

struct Offer
{
    uint32_t gold = 0;
    Array<TrdCliItem> items;
};

// What the server was asked for, and hasn't answered.
struct Request
{
    uint32_t message = 0;     // its number; 0: nothing
    TrdCliItem item;
    uint32_t gold = 0;
    bool isOutdated = false;     // the partner's offer has changed since
};

struct TradeState
{
    uint32_t flags = 0;     // TrdCliFlags
    Request pending;
    bool isCancelWanted = false;     // as soon as it is answered
    Offer own, partner;
};
const ClientModule<TradeState, PropSlot::TRADE> s_trade;

TrdCliItem* FindItem(Array<TrdCliItem>& items, ItemId id)
{
    TrdCliItem* found =
        std::find_if(items.begin(), items.end(), [&](const TrdCliItem& item) { return item.item == id; });
    return found == items.end() ? nullptr : found;
}

// False while another request waits.
template <typename Message>
bool Ask(const Message& message, const Request& request = {})
{
    if (TrdCliIsBusy())
        return false;
    s_trade->pending = request;
    s_trade->pending.message = Message::ID;
    GameSend(message);
    return true;
}

void Open(PlayerId partner, bool isAsked)
{
    s_trade->flags |= TRADE_OPEN;
    GamePost(TradeStarted{isAsked, partner});
}

// Windows read both offers while they hear of the end.
template <typename End>
void Finish()
{
    for (const TrdCliItem& item : s_trade->own.items)
        GamePost(TradeItemWithdrawn{item.item});
    GamePost(End{});
    TrdCliReset();
}

void OnDone(const Request& request)
{
    TradeState& trade = *s_trade;
    switch (request.message)
    {
    case Out::TradeOfferItem::ID:
        trade.own.items.Add(request.item);
        GamePost(TradeItemOffered{request.item.item});
        break;
    case Out::TradeWithdrawItem::ID:
        if (const TrdCliItem* item = FindItem(trade.own.items, request.item.item))
        {
            trade.own.items.Remove(static_cast<size_t>(item - trade.own.items.begin()));
            GamePost(TradeItemWithdrawn{request.item.item});
        }
        break;
    case Out::TradeAccept::ID:
        if (request.isOutdated)     // the player has accepted what isn't there any more
            Ask(Out::TradeRetractAcceptance{});
        break;
    case Out::TradeRetractAcceptance::ID:
        trade.flags &= ~(TRADE_SUBMITTED | TRADE_ACCEPTED);
        break;
    case Out::TradeRetractOffer::ID:
        trade.flags &= ~TRADE_SUBMITTED;
        break;
    case Out::TradeSubmit::ID:
        trade.own.gold = request.gold;
        break;
    }
}

// What was done ahead of the server is taken back.
void OnRefused(const Request& request)
{
    if (request.message == Out::TradeAccept::ID)
        s_trade->flags &= ~TRADE_ACCEPTED;
    if (request.message == Out::TradeSubmit::ID)
        s_trade->flags &= ~TRADE_SUBMITTED;
}

struct Receiver
{
    static void On(const In::TradeAsked& in)
    {
        GameSend(Out::TradeConfirm{.partner = in.partner});
        Open(in.partner, true);
    }
    static void On(const In::TradeStarted& in) { Open(in.partner, false); }

    static void On(const In::TradeResult& in)
    {
        const TradeResult result{in.result};
        if (!(s_trade->flags & TRADE_OPEN) || result > TradeResult::LOCKED)
            return;
        const bool isCancelled = result == TradeResult::DONE && s_trade->pending.message == Out::TradeCancel::ID;
        if (result == TradeResult::ENDED || isCancelled)
            return Finish<TradeEnded>();
        if (result == TradeResult::LOCKED)
        {
            GamePost(TradeLocked{});
            return;
        }
        const Request request = std::exchange(s_trade->pending, {});
        if (result == TradeResult::DONE)
        {
            OnDone(request);
            GamePost(TradeDone{request.message});
        }
        else
        {
            OnRefused(request);
            GamePost(TradeRefused{request.message});
        }
        if (s_trade->isCancelWanted)
            TrdCliCancel();
    }

    static void On(const In::TradePartnerItem& in)
    {
        Array<TrdCliItem>& items = s_trade->partner.items;
        if (items.Count() >= ITEMS_MOST)
            return ClientRefuse(in);
        items.Add(TrdCliItem{in.item, in.quantity});
    }
    static void On(const In::TradePartnerGold& in)
    {
        s_trade->partner.gold = in.gold;
        GamePost(TradePartnerSubmitted{in.gold});
    }
    static void On(const In::TradePartnerLacksRoom&) { GamePost(TradePartnerNotice{}); }
    static void On(const In::TradePartnerRetracted&)
    {
        s_trade->flags &= ~TRADE_ACCEPTED;
        ClearPartner();
    }
    static void On(const In::TradePartnerCleared&) { ClearPartner(); }
    static void On(const In::TradeCount& in)
    {
        if (in.zero)
            return ClientRefuse(in);
        GamePost(TradePartnerCount{in.count});
    }
    static void On(const In::TradeEnded&) { Finish<TradeCompleted>(); }

    static void ClearPartner()
    {
        s_trade->partner = {};
        s_trade->pending.isOutdated = true;
        GamePost(TradePartnerCleared{});
    }
};
const GameReceiver<Receiver> s_receiver;

TrdCliOffer Show(const Offer& offer)
{
    return {offer.gold, {offer.items.Data(), offer.items.Count()}};
}
}

uint32_t TrdCliGetFlags()
{
    return s_trade->flags;
}

bool TrdCliIsBusy()
{
    return s_trade->pending.message;
}

TrdCliOffer TrdCliGetOwnOffer()
{
    return Show(s_trade->own);
}

TrdCliOffer TrdCliGetPartnerOffer()
{
    return Show(s_trade->partner);
}

bool TrdCliOfferItem(ItemId item, uint32_t quantity)
{
    return Ask(Out::TradeOfferItem{.item = item, .quantity = quantity}, {.item = {item, quantity}});
}

bool TrdCliWithdrawItem(ItemId id)
{
    const TrdCliItem* item = FindItem(s_trade->own.items, id);
    return item && Ask(Out::TradeWithdrawItem{.item = id, .quantity = item->quantity}, {.item = *item});
}

bool TrdCliSubmitOffer(uint32_t gold)
{
    if (s_trade->flags & TRADE_SUBMITTED || !Ask(Out::TradeSubmit{.gold = gold}, {.gold = gold}))
        return false;
    s_trade->flags |= TRADE_SUBMITTED;
    return true;
}

bool TrdCliRetractOffer()
{
    return s_trade->flags & TRADE_SUBMITTED && Ask(Out::TradeRetractOffer{});
}

bool TrdCliAccept()
{
    if (!Ask(Out::TradeAccept{}))
        return false;
    s_trade->flags |= TRADE_ACCEPTED;
    return true;
}

bool TrdCliRetractAcceptance()
{
    return s_trade->flags & TRADE_ACCEPTED && Ask(Out::TradeRetractAcceptance{});
}

bool TrdCliCancel()
{
    if (!(s_trade->flags & TRADE_OPEN))
        return true;
    s_trade->isCancelWanted = !Ask(Out::TradeCancel{});
    return !s_trade->isCancelWanted;
}

void TrdCliReset()
{
    *s_trade = {};
}
