#include "../Support/Pockets.h"
#include "Board.h"
#include "Events/CharEvents.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Item/InvAccount.h"
#include "Ui/Game/Item/InvAggregate.h"
#include "Ui/Game/Item/InvAux.h"
#include "Ui/Game/Item/InvEquipment.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Item/InvSalvage.h"
#include "Ui/Game/Item/InvUpgrade.h"
#include "Ui/Game/Item/MarpConfirmRemoval.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr PocketItem THINGS[] = {
    {.type = ITEM_TYPE_BLADE, .file = 420500, .name = u"Blade", .flags = ITEM_DYED | ITEM_UNCOMMON},
    {.type = ITEM_TYPE_LONGBOW, .file = 420530, .name = u"Longbow", .flags = ITEM_DYED | ITEM_TWO_HANDED | ITEM_RARE},
    {.type = ITEM_TYPE_SHIELD, .file = 420590, .name = u"Shield"},
    {.name = u"Pelt", .quantity = 250},
    {.type = ITEM_TYPE_DYE, .name = u"Red Dye", .flags = ITEM_USABLE, .quantity = 12},
    {.type = ITEM_TYPE_BAG, .name = u"Pouch"},
    {.type = ITEM_TYPE_BLADE, .file = 420500, .name = u"Old Blade", .kind = 5},
    {.type = ITEM_TYPE_UPGRADE,
     .name = u"Sharp Edge",
     .flags = ITEM_UPGRADE_PREFIX,
     .modifier = ItemModifier::Word(MODIFIER_UPGRADES, 27 << 8)},
    {.type = ITEM_TYPE_UPGRADE,
     .name = u"Iron Pommel",
     .flags = ITEM_UPGRADE_SUFFIX,
     .modifier = ItemModifier::Word(MODIFIER_UPGRADES, 27 << 8)},
    {.type = ITEM_TYPE_KIT,
     .name = u"Salvage Kit",
     .flags = ITEM_USABLE,
     .modifier = ItemModifier::Word(MODIFIER_KIT, 2 << 8)},
};

// What a board or one of its windows lives in: the server that it hears.
class World : public CtlInstance
{
public:
    void Create()
    {
        m_server.Enter(InstanceKind::TOWN);
        for (const PocketItem& thing : THINGS)
            m_pockets.Add(thing);
        m_pockets.Put(m_pockets.Make(THINGS[0]), Pockets::EQUIPMENT, 0);
        m_pockets.Put(m_pockets.Make({.type = ITEM_TYPE_COAT, .file = 1, .name = u"Coat", .flags = ITEM_COMPOSITE}),
                      Pockets::EQUIPMENT, 2);
        m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 12'345});
        m_pockets.AddStorage();
        m_pockets.AddContainer(Pockets::AUXILIARY, ItCliContainerKind::AUXILIARY, 0, 6);
        for (uint32_t slot = 0; slot < 4; ++slot)
            m_pockets.Put(m_pockets.Make(THINGS[slot]), Pockets::AUXILIARY, slot);
        m_pockets.Put(m_pockets.Make({.name = u"Iron Ore", .quantity = 70}), Pockets::MATERIALS, 1);
    }

private:
    GameServer m_server;
    Pockets m_pockets{m_server};
};
constexpr FrRow<World> WORLD_ROWS[] = {FrOn<FrCreateMsg, &World::Create>};
constinit const FrClass WORLD = {.rows = WORLD_ROWS};

void BuildInventory(Board& board)
{
    board.Row(u"");
    board.Add(WORLD, {1, 1});
    const FrameId inventory = board.Add(InvProc);
    UiCtlDlgDress(inventory, TEXT_INVENTORY, UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION);
    board.Add(InvBagProc, {}, 0, 1u);
    board.Add(InvElementBagProc, {}, 0, INV_BAG_MATERIALS);
    UiCtlDlgDress(board.Add(InvEquipSetProc, {260, 180}), TEXT_WEAPON_SETS, UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION);
}
const BoardEntry s_inventory("inventory", BuildInventory);

void BuildSlots(Board& board)
{
    constexpr FrArea SIZE = {39, 48};
    board.Row(u"");
    board.Add(WORLD, {1, 1});
    board.Row(u"Places: equipment, bags, chosen, costumes, capes");
    for (uint32_t back = 0; back <= uint32_t(InvBack::CAPE); ++back)
        FrSendMessage(board.Add(InvSlotProc, SIZE), InvSlotBackMsg{InvBack(back)});
    board.Row(
        u"An item: plain, marked, worth a lot, lit, counted, inactive, offered; in a worn place, in a chosen one");
    const auto add = [&](uint32_t flags)
    {
        const FrameId slot = board.Add(InvSlotProc, SIZE);
        FrSendMessage(slot, InvSlotItemMsg{ItemId{6}});
        FrSendMessage(slot, InvSlotFlagsMsg{flags});
        return slot;
    };
    for (const uint32_t flags :
         {0u, +INV_SLOT_MARKED, +INV_SLOT_VALUABLE, +INV_SLOT_LIT, +INV_SLOT_COUNTED, +INV_SLOT_INACTIVE})
        add(flags);
    FrSendMessage(add(0), InvSlotBusyMsg{true});
    for (const InvBack back : {InvBack::WORN, InvBack::CHOSEN})
        FrSendMessage(add(0), InvSlotBackMsg{back});

    board.Row(u"A question before something is lost");
    for (const MarpDeed deed : {MarpDeed::DROP, MarpDeed::SPLIT})
    {
        const FrameId question = board.Add(MarpConfirmRemovalProc, {}, 0, MarpConfirmRemovalParam{ItemId{3}, deed});
        FrShow(question, true);
    }
}
const BoardEntry s_slots("item-slots", BuildSlots);

void BuildStorage(Board& board)
{
    constexpr uint32_t FRAME = UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION;
    board.Row(u"");
    board.Add(WORLD, {1, 1});
    UiCtlDlgDress(board.Add(InvAccountProc, {}, 0, StorageOpened{AgentId{}, true, true}), TEXT_STORAGE, FRAME);
    UiCtlDlgDress(board.Add(InvAggregateProc), TEXT_ALL_ITEMS, FRAME);
    UiCtlDlgDress(board.Add(InvAuxProc), TEXT_WAITING_FOR_YOU, FRAME);
}
const BoardEntry s_storage("storage", BuildStorage);

void BuildSalvage(Board& board)
{
    constexpr uint32_t FRAME = UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION;
    board.Row(u"");
    board.Add(WORLD, {1, 1});
    const ItemId blade{9}, edge{10}, pommel{11}, kit{12};
    const InvSalvageParam salvage = {blade, {edge, pommel}, blade, kit};
    UiCtlDlgDress(board.Add(InvSalvageProc, {}, 0, salvage), TEXT_SALVAGE, FRAME);
    UiCtlDlgDress(board.Add(InvUpgradeProc, {}, 0, InvUpgradeParam{blade, 0, {}, edge}), TEXT_USE_ITEM, FRAME);
}
const BoardEntry s_salvage("salvage", BuildSalvage);
}
