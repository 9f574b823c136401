#include "Client/Item/ItCliInt.h"
#include "ServerSide.h"
#include "Support/Figure.h"
#include "Text/TextNames.h"

#include <memory>
#include <string>
#include <unordered_map>

namespace
{
constexpr uint32_t ITEMS = 2000;
constexpr uint32_t SLOTS = 200;
constexpr uint32_t CONTAINERS = ITEMS / SLOTS;
constexpr AgentId OWN{1};

// The item client as a server talks to it.
class Client : public ServerSide
{
public:
    Client()
    {
        Receive(In::InventoryCreate{.agent = OWN});
        for (uint32_t i = 0; i < CONTAINERS; ++i)
            Receive(In::ContainerAdd{.agent = OWN,
                                     .kind = 1,
                                     .position = i,
                                     .container = ContainerId{i + 1},
                                     .slots = SLOTS,
                                     .bagItem = {}});
        m_item = std::make_unique<In::ItemCreateInFull>();
        m_item->data = {.item = {}, .file = FileId{430000}, .type = 2};
        m_item->details.key = m_item->details.quantity = 1;
        m_item->details.name = static_cast<const char16_t*>(CodedText(TEXT_GUILD));
        m_item->details.modifiers.Assign(std::array{0x25A00100u, 0x26000200u});
    }
    const In::ItemCreateInFull& Describe(uint32_t id)
    {
        m_item->data.item = ItemId{id};
        return *m_item;
    }

private:
    std::unique_ptr<In::ItemCreateInFull> m_item;
};

// The same bookkeeping with what the language brings.
struct PlainItem
{
    MsgItem data;
    uint32_t key, quantity;
    std::u16string name;
    std::vector<uint32_t> modifiers;
    uint32_t container, slot;
};
struct PlainClient
{
    std::unordered_map<uint32_t, PlainItem> items;
    std::vector<std::vector<uint32_t>> containers{CONTAINERS, std::vector<uint32_t>(SLOTS)};

    void Create(const In::ItemCreateInFull& in)
    {
        PlainItem& item = items[IdNumber(in.data.item)];
        item.data = in.data;
        item.key = in.details.key;
        item.quantity = in.details.quantity;
        item.name = in.details.name;
        item.modifiers.assign(in.details.modifiers.begin(), in.details.modifiers.end());
    }
    void Place(uint32_t id, uint32_t container, uint32_t slot)
    {
        PlainItem& item = items.at(id);
        item.container = container;
        item.slot = slot;
        containers[container][slot] = id;
    }
    void Take(uint32_t id)
    {
        const PlainItem& item = items.at(id);
        containers[item.container][item.slot] = 0;
    }
};

uint32_t ContainerOf(uint32_t item)
{
    return (item - 1) / SLOTS;
}
uint32_t SlotOf(uint32_t item)
{
    return (item - 1) % SLOTS;
}
}

// Two thousand items come, are placed, moved and taken out, and go.
BENCH(ItemsComeAndGo)
{
    Client client;
    const auto ours = [&]
    {
        for (uint32_t id = 1; id <= ITEMS; ++id)
        {
            client.Receive(client.Describe(id));
            client.Receive(In::ItemPlace{
                .agent = OWN, .item = ItemId{id}, .container = ContainerId{ContainerOf(id) + 1}, .slot = SlotOf(id)});
        }
        for (uint32_t id = 2; id <= ITEMS; id += 2)     // each second one, with its neighbour's slot free
        {
            client.Receive(In::ItemTake{.agent = OWN, .item = ItemId{id - 1}});
            client.Receive(In::ItemMove{.agent = OWN,
                                        .item = ItemId{id},
                                        .container = ContainerId{ContainerOf(id - 1) + 1},
                                        .slot = SlotOf(id - 1)});
        }
        for (uint32_t id = 1; id <= ITEMS; ++id)
            client.Receive(In::ItemReplace{.newItem = {}, .oldItem = ItemId{id}});
    };
    PlainClient plain;
    const auto rival = [&]
    {
        for (uint32_t id = 1; id <= ITEMS; ++id)
        {
            plain.Create(client.Describe(id));
            plain.Place(id, ContainerOf(id), SlotOf(id));
        }
        for (uint32_t id = 2; id <= ITEMS; id += 2)
        {
            plain.Take(id - 1);
            plain.Take(id);
            plain.Place(id, ContainerOf(id - 1), SlotOf(id - 1));
        }
        for (uint32_t id = 1; id <= ITEMS; ++id)
        {
            plain.Take(id);
            plain.items.erase(id);
        }
    };
    client.Receive(client.Describe(1));
    Require(ItCliItemExists(ItemId{1}), "items that are described");
    CompareSpeed("2000 items come and go", 1, ours, rival);
}

// On entering a map only the names of one open bag are read.
BENCH(ItemNamesWhenRead)
{
    Client client;
    const auto enter = [&](uint32_t named)
    {
        for (uint32_t id = 1; id <= ITEMS; ++id)
            client.Receive(client.Describe(id));
        for (uint32_t id = 1; id <= named; ++id)
            Keep(*static_cast<const char16_t*>(ItCliItemGetName(ItemId{id})));
        TextReleaseScratch();
    };
    constexpr uint32_t OPEN_BAG = 20;
    CompareSpeed(
        "2000 items arrive, with the names of one bag", 2, [&] { enter(OPEN_BAG); }, [&] { enter(ITEMS); });
}
