#include "Ui/Game/Shared/Item/GmItemHelpers.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>

namespace
{
constexpr FileId PUT_ON{91608}, TAKEN_OFF{91625};
constexpr uint32_t HANDS = 0x3, ALL_POSITIONS = 0x1FF;

bool HasBits(uint32_t mask, uint32_t positions)
{
    return ED_CHECK(!(mask & ~ALL_POSITIONS)) && mask & positions;
}
}

bool GmItemHelpersIsHandSlotMask(uint32_t mask)
{
    return HasBits(mask, HANDS);
}

bool GmItemHelpersIsArmorSlotMask(uint32_t mask)
{
    return HasBits(mask, ALL_POSITIONS & ~HANDS);
}

AgentId GmItemHelpersOwnerToAgent(AgentId owner)
{
    if (owner == AgentId{})
        return {};
    if (owner == ItCliGetOwnInventoryAgent())
        return CharCliPlayerGetAgent();
    const std::span<const HeroActive> heroes = CharCliHeroEnumActive();
    const auto hero = std::ranges::find(heroes, owner, &HeroActive::inventory);
    return hero != heroes.end() ? hero->agent : AgentId{};
}

AgentId GmItemHelpersAgentToOwner(AgentId agent)
{
    if (agent == AgentId{})
        return {};
    if (agent == CharCliPlayerGetAgent())
        return ItCliGetOwnInventoryAgent();
    const HeroActive* hero = CharCliHeroFindByAgent(agent);
    return hero ? hero->inventory : AgentId{};
}

ItemId GmItemHelpersGetWeapon(AgentId agent)
{
    const ItemId weapon = ItCliAgentGetEquippedItem(GmItemHelpersAgentToOwner(agent), 0).item;
    return ItCliItemExists(weapon) ? weapon : ItemId{};
}

void GmItemHelpersEquipItem(ItemId item, AgentId agent)
{
    if (item == ItemId{} || GmItemHelpersAgentToOwner(agent) == AgentId{})
        return;
    UiPlaySound(PUT_ON);
    if (agent == CharCliPlayerGetAgent())
        CharCliPlayerEquipItem(item);
    else
        CharCliHeroEquipItem(agent, item);
}

void GmItemHelpersUnequipToBag(AgentId agent, uint32_t equipmentSlot, uint32_t bag, uint32_t slot)
{
    if (GmItemHelpersAgentToOwner(agent) == AgentId{})
        return;
    UiPlaySound(TAKEN_OFF);
    const ContainerId container = bag == BAG_ANY ? ContainerId{} : ItCliOwnBagGetId(bag);
    if (agent == CharCliPlayerGetAgent())
        CharCliPlayerUnequipItem(equipmentSlot, container, slot);
    else
        CharCliHeroUnequipItem(agent, equipmentSlot, container, slot);
}

bool GmItemHelpersMoveItem(ItemId item, uint32_t quantity, uint32_t bag, uint32_t slot)
{
    if (!ItCliItemExists(item) || !quantity)
        return true;
    const ItCliBagSize size = ItCliItemGetBagSize(item);
    const bool isMounted = size.position != BAG_NONE;
    if (isMounted && size.count)
    {
        CommCliShowText(CHAT_ERROR, TEXT_BAG_IS_NOT_EMPTY);
        return false;
    }
    const uint32_t worn = ItCliItemGetEquipSlot(item);
    if (worn != ITEM_SLOT_NONE)
        GmItemHelpersUnequipToBag(GmItemHelpersOwnerToAgent(ItCliItemGetOwner(item)), worn, bag, slot);
    else if (isMounted)
        ItCliRequestBagMove(item, bag, slot);
    else if (quantity == ItCliItemGetQuantity(item))
        ItCliRequestMove(item, bag, slot);
    else
        ItCliRequestMoveCount(item, quantity, bag, slot);
    return true;
}
