// The item client with an inventory, as a server builds it.
#pragma once

#include "Client/ClientRun.h"
#include "Client/Item/ItCliInt.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"

class ItemRun : public ClientRun
{
protected:
    static constexpr AgentId OWN{1}, OTHER{2};
    static constexpr ContainerId EQUIPMENT{1}, BACKPACK{2}, STORAGE{3};
    static constexpr uint32_t BACKPACK_SLOTS = 6;
    static constexpr uint32_t SWORD = 2, SHIELD = 24;     // types of items

    ItemRun()
    {
        Receive(In::InventoryCreate{.agent = OWN});
        AddContainer(EQUIPMENT, ItCliContainerKind::EQUIPMENT, 0, EQUIPMENT_SLOTS);
        AddContainer(BACKPACK, ItCliContainerKind::BAG, 0, BACKPACK_SLOTS);
        AddContainer(STORAGE, ItCliContainerKind::STORAGE, 7, 4);
        Events();
    }

    void AddContainer(ContainerId id, ItCliContainerKind kind, uint32_t position, uint32_t slots, ItemId bagItem = {},
                      AgentId agent = OWN)
    {
        Receive(In::ContainerAdd{.agent = agent,
                                 .kind = static_cast<uint32_t>(kind),
                                 .position = position,
                                 .container = id,
                                 .slots = slots,
                                 .bagItem = bagItem});
    }

    static MsgItem Data(ItemId item, uint32_t type, uint32_t flags = 0)
    {
        return {.item = item, .file = FileId{430000}, .type = type, .flags = flags};
    }
    void Create(ItemId item, uint32_t type = 21, uint32_t flags = 0, uint32_t quantity = 1, uint32_t key = 0,
                std::initializer_list<uint32_t> modifiers = {})
    {
        In::ItemCreateInFull in{.data = Data(item, type, flags), .details = {.key = key, .quantity = quantity}};
        in.details.name = Coded(TEXT_GUILD).c_str();
        in.details.modifiers.Assign(modifiers);
        Receive(in);
    }
    void Place(ItemId item, ContainerId container, uint32_t slot, AgentId agent = OWN)
    {
        Receive(In::ItemPlace{.agent = agent, .item = item, .container = container, .slot = slot});
    }
    void CreateIn(ItemId item, ContainerId container, uint32_t slot, uint32_t type = 21, uint32_t flags = 0)
    {
        Create(item, type, flags);
        Place(item, container, slot);
        Events();
    }

    static std::vector<uint32_t> Backpack()
    {
        std::vector<uint32_t> items;
        for (const ItemId item : ItCliOwnBagListItems(0))
            items.push_back(IdNumber(item));
        return items;
    }
};
