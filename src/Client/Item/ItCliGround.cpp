// Items on the ground, whose they are for a while, and the lists of the market.
#include "Client/Item/ItCliInt.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Time.h"
#include "Events/ItemEvents.h"

#include <cmath>

namespace
{
// --- Agents that are items ---

struct ItemAgent : AgRecord
{
    ItemId item{};
};

void Show(AgentId agent, ItemId id)
{
    ItCliItem* item = ItCliFind(id);
    if (!item)
        return LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "An item lies on the ground that wasn't described");
    item->ground = agent;
    AvItemCreate(agent, id);
    if (item->isAssigned)
        AvItemSetAssignee(agent, item->assignee);
}

void OnNotice(const AgNotice& notice)
{
    auto* record = static_cast<ItemAgent*>(notice.record);
    if (notice.kind == AgNoticeKind::CREATED)
        Show(notice.agent, record->item);
    if (notice.kind != AgNoticeKind::REMOVED)
        return;
    if (ItCliItem* item = ItCliFind(record->item); item && item->ground == notice.agent)
        item->ground = {};
    AvItemRemove(notice.agent);
    delete record;
}

void EndAssignment(ItCliItem& item)
{
    item.isAssigned = false;
    if (item.ground != AgentId{})
        AvItemSetAssignee(item.ground, {});
}

// --- The market ---

void PostCount(uint32_t slot)
{
    GamePost(MarketChanged{slot, static_cast<uint32_t>(s_items->market[slot].entries.Count())});
}

struct Receiver
{
    static void On(const In::ItemAssign& in)
    {
        constexpr float SECONDS_MOST = 24 * 60 * 60;
        ItCliItem* item = ItCliFind(in.item);
        if (!item || !(in.seconds >= 0 && in.seconds <= SECONDS_MOST))
            return ClientRefuse(in);
        ItCliAssignCancel(*item);
        item->isAssigned = true;
        item->assignee = in.agent;
        if (item->ground != AgentId{})
            AvItemSetAssignee(item->ground, in.agent);
        ItemTimerAdd(*s_items->assignments, IdNumber(in.item), static_cast<uint32_t>(std::lround(in.seconds * 1000)),
                     IdNumber(in.agent));
    }
    static void On(const In::ItemAssignEnd& in)
    {
        ItCliItem* item = ItCliFind(in.item);
        if (!item)
            return ClientRefuse(in);
        ItCliAssignCancel(*item);
        item->data.flags &= ~ITEM_ASSIGNED;
        if (item->ground != AgentId{})
            AvItemPickup(item->ground, in.agent);
    }
    static void On(const In::ItemDropFrom& in) { AvItemDropFrom(in.itemAgent, in.source); }

    static void On(const In::MarketEntry& in)
    {
        Array<ItCliMarketEntry>& pending = s_items->marketPending;
        if (pending.Count() >= MARKET_ENTRIES_MOST)
            return ClientRefuse(in);
        pending.Add(ItCliMarketEntry{in.item, in.x, in.y, TimeGetSeconds() - in.age});
    }
    static void On(const In::MarketCommit& in)
    {
        if (in.slot >= s_items->market.size())
            return;
        s_items->market[in.slot] = {true, std::exchange(s_items->marketPending, {}), in.value};
        PostCount(in.slot);
    }
};
const GameReceiver<Receiver> s_receiver;
}

AgMade ItCliAgentCreate(AgentId, uint32_t spawnValue)
{
    auto* record = new ItemAgent;
    record->item = ItemId{spawnValue};
    return {OnNotice, record};
}

void ItCliAssignTimer::OnExpire(uint32_t id, uint32_t)
{
    if (ItCliItem* item = ItCliFind(ItemId{id}))
        EndAssignment(*item);
}

void ItCliAssignCancel(ItCliItem& item)
{
    if (!item.isAssigned)
        return;
    ItemTimerCancel(*s_items->assignments, IdNumber(item.id));
    EndAssignment(item);
}

void ItCliMarketRemoveItem(ItemId item)
{
    for (uint32_t slot = 0; slot < s_items->market.size(); ++slot)
    {
        Array<ItCliMarketEntry>& entries = s_items->market[slot].entries;
        const auto* found = std::find_if(entries.begin(), entries.end(),
                                         [&](const ItCliMarketEntry& entry) { return entry.item == item; });
        if (found == entries.end())
            continue;
        entries.RemoveUnordered(static_cast<size_t>(found - entries.begin()));
        PostCount(slot);
    }
}

void ItCliMarketClear()
{
    s_items->marketPending.Clear();
    for (uint32_t slot = 0; slot < s_items->market.size(); ++slot)
        if (std::exchange(s_items->market[slot], {}).isThere)
            PostCount(slot);
}
