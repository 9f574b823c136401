// A player's inventory, as the game server tells of it: for boards and tests of windows that show items.
//
//     GameServer server;
//     Pockets pockets(server);
//     const ItemId dye = pockets.Add({.type = ITEM_TYPE_DYE, .dye = 9, .quantity = 3});
#pragma once

#include "Client/Item/ItCliInt.h"
#include "Server.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Rules/ItemModifier.h"
#include "Text/TextNames.h"

struct PocketItem
{
    uint32_t type = ITEM_TYPE_MATERIAL;
    uint32_t file = 420410;     // of its model; a composite id with ITEM_COMPOSITE
    const char16_t* name = u"Thing";
    uint32_t flags = ITEM_DYED;
    uint32_t dye = 0;
    uint32_t quantity = 1;
    uint32_t kind = ITEM_KIND_NONE;                // of its materials
    uint32_t modifier = 0, secondModifier = 0;     // ItemModifier::Word(...)
    uint32_t key = 0;
    uint32_t amount = 0;     // of gold that it is worth
};

class Pockets
{
public:
    static constexpr AgentId OWNER{1};
    static constexpr ContainerId EQUIPMENT{1}, BACKPACK{2}, POUCH{3}, MATERIALS{4}, AUXILIARY{5}, STORED{6};
    static constexpr uint32_t BACKPACK_SLOTS = 20, POUCH_SLOTS = 8, STORED_SLOTS = 25, STORAGES = 4;

    explicit Pockets(GameServer& server) : m_server(server)
    {
        server.Say(In::InventoryCreate{.agent = OWNER});
        AddContainer(EQUIPMENT, ItCliContainerKind::EQUIPMENT, 0, EQUIPMENT_SLOTS);
        m_bags = {Make({.type = ITEM_TYPE_BAG, .name = u"Backpack"}), Make({.type = ITEM_TYPE_BAG, .name = u"Pouch"})};
        AddContainer(BACKPACK, ItCliContainerKind::BAG, 0, BACKPACK_SLOTS, m_bags[0]);
        AddContainer(POUCH, ItCliContainerKind::BAG, 1, POUCH_SLOTS, m_bags[1]);
    }
    void AddStorage()
    {
        AddContainer(MATERIALS, ItCliContainerKind::MATERIALS, 0, ITEM_KINDS);
        for (uint32_t i = 0; i < STORAGES; ++i)
            AddContainer(ContainerId{IdNumber(STORED) + i}, ItCliContainerKind::STORAGE, 7 + i, STORED_SLOTS);
    }
    void AddContainer(ContainerId container, ItCliContainerKind kind, uint32_t position, uint32_t slots,
                      ItemId bagItem = {})
    {
        m_server.Say(In::ContainerAdd{.agent = OWNER,
                                      .kind = static_cast<uint32_t>(kind),
                                      .position = position,
                                      .container = container,
                                      .slots = slots,
                                      .bagItem = bagItem});
    }

    // Lies nowhere yet.
    ItemId Make(const PocketItem& item)
    {
        const ItemId id{++m_last};
        const CodedText name = TextEncodeString(TEXT_STRING, {Lit1(item.name)});
        In::ItemCreateInFull in{.data = {.item = id,
                                         .file = FileId{item.file},
                                         .type = item.type,
                                         .dye = 1,
                                         .color = item.dye,
                                         .kindPlusOne = item.kind == ITEM_KIND_NONE ? 0 : item.kind + 1,
                                         .flags = item.flags,
                                         .amount = item.amount},

                                .details = {.key = item.key, .quantity = item.quantity}};
        in.details.name = static_cast<const char16_t*>(name);
        const uint32_t modifiers[] = {item.modifier, item.secondModifier};
        in.details.modifiers.Assign(std::span(modifiers, item.secondModifier ? 2 : item.modifier ? 1 : 0));
        m_server.Say(in);
        return id;
    }

    // In the next free slot of the backpack.
    ItemId Add(const PocketItem& item)
    {
        const std::vector<ItemId> there = ItCliOwnBagListItems(0);
        const ItemId id = Make(item);
        Put(id, BACKPACK, static_cast<uint32_t>(std::ranges::find(there, ItemId{}) - there.begin()));
        return id;
    }
    void Put(ItemId item, ContainerId container, uint32_t slot)
    {
        m_server.Say(In::ItemMove{.agent = OWNER, .item = item, .container = container, .slot = slot});
    }
    void Take(ItemId item) { m_server.Say(In::ItemTake{.agent = OWNER, .item = item}); }

    ItemId GetBag(uint32_t position) const { return m_bags[position]; }

private:
    GameServer& m_server;
    std::array<ItemId, 2> m_bags{};
    uint32_t m_last = 0;
};
