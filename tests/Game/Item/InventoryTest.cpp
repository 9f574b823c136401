#include "../../../tools/Support/Pockets.h"
#include "Events/CharEvents.h"
#include "GameControls/WindowFixture.h"
#include "Messages/CharacterMsg.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Item/InvAccount.h"
#include "Ui/Game/Item/InvBags.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Item/InvSalvage.h"
#include "Ui/Game/Item/InvUpgrade.h"
#include "Ui/Game/Item/MarpConfirmRemoval.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/InvDrop.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/View/GmItems.h"

#include <deque>
#include <map>
#include <random>

namespace
{
constexpr uint32_t FIRST_SLOT = 2;

class InventoryTest : public WindowTest
{
protected:
    InventoryTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_pockets.AddStorage();
    }

    static ItemId Shown(FrameId slot) { return ItemId{FrSendMessage(slot, GmItemImageGetMsg{}).item}; }
    void DragTo(FrameId from, FrameId to)
    {
        m_user.Move(from);
        m_user.Press();
        m_user.Move(from, {2, 2});
        m_user.Move(to);
        m_user.Release();
    }

    GameServer m_server;
    Pockets m_pockets{m_server};
};
}

// Each kind of drag over each kind of item. A cursor that refuses never does anything, and the other way round.
TEST_F(InventoryTest, WhatIsDroppedOnWhat)
{
    constexpr uint32_t PANE =
        INV_SLOT_TAKES_EMPTY_BAGS | INV_SLOT_TAKES_ITEMS | INV_SLOT_NO_EXCHANGE | INV_SLOT_TAKES_PAGES;
    constexpr uint32_t BAR = INV_SLOT_TAKES_EMPTY_BAGS | INV_SLOT_TAKES_FULL_BAGS | INV_SLOT_TAKES_ITEMS;
    constexpr uint32_t GIVES = 5, PREFIX = ITEM_UPGRADE_PREFIX, INSCRIPTION = ITEM_UPGRADE_INSCRIPTION;
    const ItemId nothing{};
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE, .kind = GIVES}),
                 shield = m_pockets.Add({.type = ITEM_TYPE_SHIELD});
    const ItemId fine = m_pockets.Add({.type = ITEM_TYPE_BLADE, .flags = PREFIX});
    const ItemId given = m_pockets.Add({.type = ITEM_TYPE_BLADE, .flags = PREFIX | ITEM_CUSTOMIZED});
    const ItemId match = m_pockets.Add({.type = ITEM_TYPE_BLADE, .flags = ITEM_FOR_MATCHES, .kind = GIVES});
    const ItemId pelt = m_pockets.Add({}), pouch = m_pockets.Add({.type = ITEM_TYPE_BAG});
    const auto upgrade = [&](uint32_t flags, uint32_t type)
    {
        return m_pockets.Add(
            {.type = ITEM_TYPE_UPGRADE, .flags = flags, .modifier = ItemModifier::Word(MODIFIER_UPGRADES, type << 8)});
    };
    const ItemId edge = upgrade(PREFIX, ITEM_TYPE_BLADE), rim = upgrade(PREFIX, ITEM_TYPE_SHIELD),
                 saying = upgrade(INSCRIPTION, ITEM_TYPE_BLADE);
    const auto kit = [&](uint32_t kind)
    { return m_pockets.Add({.type = ITEM_TYPE_KIT, .modifier = ItemModifier::Word(MODIFIER_KIT, kind << 8)}); };
    const ItemId salvage = kit(2), simple = kit(3), parts = kit(6);
    const ItemId worn = m_pockets.Make({.type = ITEM_TYPE_BLADE}), backpack = m_pockets.GetBag(0);
    m_pockets.Put(worn, Pockets::EQUIPMENT, 0);

    struct Case
    {
        const char* what;
        ItemId dragged, onto;
        uint32_t flags, positions;
        GmDragAnswer answer;
    };
    const Case moved[] = {
        {"onto a free slot", blade, nothing, PANE, 0, GM_DRAG_PUT},
        {"onto another item", blade, pelt, PANE, 0, GM_DRAG_PUT},
        {"onto itself", blade, blade, PANE, 0, GM_DRAG_REFUSED},
        {"what is worn, onto a free slot", worn, nothing, PANE, 0, GM_DRAG_PUT},
        {"what is worn, onto an item", worn, pelt, PANE, 0, GM_DRAG_REFUSED},
        {"into a hand", blade, nothing, 0, 1, GM_DRAG_EQUIP},
        {"into the wrong hand", blade, nothing, 0, 2, GM_DRAG_REFUSED},
        {"into the other hand", shield, nothing, 0, 2, GM_DRAG_EQUIP},
        {"on a hero's armour", blade, nothing, INV_SLOT_HELD, 1, GM_DRAG_REFUSED},
        {"what nobody wears", pelt, nothing, 0, 0x1FF, GM_DRAG_REFUSED},
        {"into a bag", pelt, backpack, BAR, 0, GM_DRAG_PUT},
        {"an empty bag into another one", pouch, backpack, BAR, 0, GM_DRAG_PUT},
        {"a full bag among items: it says why not", backpack, pelt, PANE, 0, GM_DRAG_MOUNTED_BAG},
        {"a full bag among bags", backpack, nothing, BAR, 0, GM_DRAG_PUT},
        {"what has gone", ItemId{99}, nothing, PANE, 0, GM_DRAG_REFUSED},
    };
    for (const Case& c : moved)
    {
        const GmDragItem item{c.dragged, ItCliItemGetData(c.dragged).type == ITEM_TYPE_BAG};
        const InvDrop drop = InvDropFind({&FR_TYPE<GmDragItem>, const_cast<GmDragItem*>(&item)},
                                         {.item = c.onto, .flags = c.flags, .positions = c.positions});
        EXPECT_EQ(drop.answer, c.answer) << c.what;
        EXPECT_EQ(drop.act != nullptr, c.answer != GM_DRAG_REFUSED) << c.what;
    }

    struct Use
    {
        const char* what;
        GmDragUseKind kind;
        ItemId used, onto;
        GmDragAnswer answer;
    };
    using enum GmDragUseKind;
    const Use uses[] = {
        {"an edge for blades on one", UPGRADE, edge, blade, GM_DRAG_UPGRADE},
        {"a rim for shields on a blade", UPGRADE, rim, blade, GM_DRAG_UNFIT},
        {"an inscription where there is no room for it", UPGRADE, saying, blade, GM_DRAG_UNFIT},
        {"a kit on anything", KIT, salvage, pelt, GM_DRAG_USE},
        {"a kit on itself", KIT, salvage, salvage, GM_DRAG_REFUSED},
        {"what gives materials", SALVAGE, salvage, blade, GM_DRAG_SALVAGE},
        {"what has parts", SALVAGE, salvage, fine, GM_DRAG_SALVAGE_PART},
        {"what has parts, for materials only", SALVAGE, simple, fine, GM_DRAG_SALVAGE},
        {"what gives materials, for parts only", SALVAGE, parts, blade, GM_DRAG_UNFIT},
        {"what belongs to somebody", SALVAGE, salvage, given, GM_DRAG_UNFIT},
        {"what was made for matches", SALVAGE, salvage, match, GM_DRAG_UNFIT},
        {"an upgrade", SALVAGE, salvage, edge, GM_DRAG_UNFIT},
        {"a kit", SALVAGE, salvage, simple, GM_DRAG_UNFIT},
        {"a worn bag", SALVAGE, salvage, backpack, GM_DRAG_UNFIT},
        {"a gift on an item", OTHER, pelt, blade, GM_DRAG_REFUSED},
    };
    for (const Use& c : uses)
    {
        GmDragUse use{c.used, c.kind};
        const InvDrop drop = InvDropFind({&FR_TYPE<GmDragUse>, &use}, {.item = c.onto});
        EXPECT_EQ(drop.answer, c.answer) << c.what;
        EXPECT_EQ(drop.act != nullptr, c.answer != GM_DRAG_REFUSED) << c.what;
    }

    GmDragPage page{blade, 3};
    const FrAnyMsg dragged{&FR_TYPE<GmDragPage>, &page};
    EXPECT_EQ(InvDropFind(dragged, {.flags = PANE}).answer, GM_DRAG_PUT);
    EXPECT_EQ(InvDropFind(dragged, {.flags = BAR}).answer, GM_DRAG_REFUSED) << "a page is no bag";
    GmDragTradeItem offered{blade};
    EXPECT_EQ(InvDropFind({&FR_TYPE<GmDragTradeItem>, &offered}, {}).answer, GM_DRAG_TAKEN) << "out of the offer";
}

// What can be used is carried to an item; the next press uses it there.
TEST_F(InventoryTest, ADoubleClickTakesAKitInHand)
{
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE, .kind = 5});
    const ItemId kit = m_pockets.Add(
        {.type = ITEM_TYPE_KIT, .flags = ITEM_USABLE, .modifier = ItemModifier::Word(MODIFIER_KIT, 2 << 8)});
    Open(InvBagProc, 0, 0u);
    m_user.DoubleClick(At(FIRST_SLOT + 1));
    m_user.Move(At(FIRST_SLOT));
    EXPECT_EQ(m_server.CountSent<Out::SalvageStart>(), 0u);
    m_user.Click();
    EXPECT_EQ(m_server.Sent<Out::SalvageStart>().item, kit);
    EXPECT_EQ(m_server.Sent<Out::SalvageStart>().otherItem, blade);
}

TEST_F(InventoryTest, TheTrashAsksFirst)
{
    const ItemId pelt = m_pockets.Add({.name = u"Pelt"});
    Open(InvProc);
    const FrameId slot = At(0u, FIRST_SLOT), trash = At(6, u"Trash");
    DragTo(slot, trash);
    Settle();
    EXPECT_EQ(m_server.CountSent<Out::ItemDestroy>(), 0u);
    m_user.Key(KEY_ESCAPE);
    EXPECT_EQ(m_server.CountSent<Out::ItemDestroy>(), 0u);

    DragTo(slot, trash);
    Settle();
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(m_server.Sent<Out::ItemDestroy>().item, pelt);
}

// The question before an item loses its value, by each way out of it.
TEST_F(InventoryTest, AQuestionSaysHowManyThingsItMeans)
{
    const ItemId arrows = m_pockets.Add({.name = u"Arrow", .quantity = 7});
    Open(MarpConfirmRemovalProc, 0, MarpConfirmRemovalParam{arrows, MarpDeed::DROP});
    EXPECT_NE(Read(m_opened).find("7 "), std::string::npos) << Read(m_opened);
}

TEST_F(InventoryTest, AQuestionEndsWithItsItem)
{
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE});
    Open(MarpConfirmRemovalProc, 0, MarpConfirmRemovalParam{blade, MarpDeed::MOVE});
    Click(At(0u));
    EXPECT_EQ(TakeHeard(), "0MarpConfirmed");
    EXPECT_FALSE(FrIsValid(m_opened));

    Open(MarpConfirmRemovalProc, 0, MarpConfirmRemovalParam{blade, MarpDeed::MOVE});
    m_pockets.Take(blade);
    EXPECT_EQ(TakeHeard(), "0MarpDeclined");
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(InventoryTest, WhatIsWrittenOnAnUpgradeIsSeenBeforeItIsUsed)
{
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE}), edge = m_pockets.Add({.type = ITEM_TYPE_UPGRADE});
    m_server.Say(In::ItemInscription{.item = edge, .text = u"Strike first"});
    Open(InvUpgradeProc, 0, InvUpgradeParam{.target = blade, .component = edge});
    EXPECT_NE(Read(m_opened).find("Strike first"), std::string::npos) << Read(m_opened);
}

// There is always a way out, also while a stack waits for the server.
TEST_F(InventoryTest, SalvageAsksBeforePartsAreLost)
{
    constexpr uint32_t SURE = 0, CANCEL = 1, SALVAGE = 2, CHOICES = 5, MATERIALS = 3;
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE, .quantity = 2, .kind = 5}), edge = m_pockets.Make({});
    const ItemId kit = m_pockets.Add({.type = ITEM_TYPE_KIT, .modifier = ItemModifier::Word(MODIFIER_KIT, 2 << 8)});
    Open(InvSalvageProc, 0, InvSalvageParam{blade, {edge}, blade, kit});
    Click(At(CHOICES, MATERIALS));
    Click(At(SALVAGE));
    EXPECT_EQ(m_server.CountSent<Out::SalvageMaterials>(), 0u);
    EXPECT_TRUE(FrIsValid(At(SURE)));
    m_user.Key(KEY_ENTER);
    Settle();
    EXPECT_EQ(m_server.CountSent<Out::SalvageMaterials>(), 1u);
    EXPECT_FALSE(FrIsEnabled(At(SALVAGE)));
    Click(At(CANCEL));
    EXPECT_EQ(m_server.CountSent<Out::SalvageCancel>(), 1u);
    EXPECT_FALSE(FrIsValid(m_opened));
}

// An account with one pane: the others are locked, and its materials take nothing else.
TEST_F(InventoryTest, TabsOfTheStorageTakeItems)
{
    constexpr uint32_t MATERIALS = 9;
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE});
    const ItemId iron = m_pockets.Add({.modifier = ItemModifier::Word(MODIFIER_MATERIAL, 1 << 8)});
    const FrameId judge = FrCreate(m_window, {.id = 50});
    FrHandlerPush(judge, &GmItemsProc);
    const FrameId bag = FrCreate(m_window, {.id = 51, .proc = &InvBagProc, .parameter = 0u});
    FrSetPlacement(bag, {0, 0, 211, 240});
    FrSetPosition(Open(InvAccountProc, 0, StorageOpened{AgentId{}, true, false}), {230, 0});
    Settle();
    const FrameId pages = At(0u), firstTab = FrGetChild(pages, ~0u), materialTab = FrGetChild(pages, ~MATERIALS);
    const FrameId lockedTab = FrGetChild(pages, ~8u);
    EXPECT_FALSE(FrIsEnabled(lockedTab));

    for (const FrameId tab : {materialTab, lockedTab})
        DragTo(FrGetChild(bag, FIRST_SLOT), tab);
    EXPECT_EQ(m_server.CountSent<Out::ItemMove>(), 0u);
    DragTo(FrGetChild(bag, FIRST_SLOT), firstTab);
    EXPECT_EQ(m_server.Sent<Out::ItemMove>().item, blade);
    EXPECT_EQ(m_server.Sent<Out::ItemMove>().container, Pockets::STORED);
    DragTo(FrGetChild(bag, FIRST_SLOT + 1), materialTab);
    EXPECT_EQ(m_server.Sent<Out::ItemMove>().item, iron);
    EXPECT_EQ(m_server.Sent<Out::ItemMove>().slot, 1u);
}

// --- Nothing is lost ---

namespace
{
// Moves items as the client asks for it, but later.
class LateServer
{
public:
    LateServer(GameServer& server, Pockets& pockets) : m_server(server), m_pockets(pockets)
    {
        s_asked.clear();
        GameSetSendProc([](uint32_t size, const uint32_t* record)
                        { s_asked.emplace_back(reinterpret_cast<const char*>(record), size); });
    }

    void Answer(size_t count)
    {
        for (; count > 0 && !s_asked.empty(); --count)
        {
            const std::string record = std::move(s_asked.front());
            s_asked.pop_front();
            if (const auto* move = As<Out::ItemMove>(record))
                Move(move->item, move->container, move->slot);
            else if (const auto* equip = As<Out::ItemEquip>(record))
                Move(equip->item, Pockets::EQUIPMENT, ItemTypeGetSlot(ItCliItemGetData(equip->item).type));
            else if (const auto* take = As<Out::ItemUnequip>(record))
            {
                if (const ItemId worn = ItemAt(Pockets::EQUIPMENT, take->equipmentSlot); worn != ItemId{})
                    Move(worn, take->container, take->slot);
            }
            else if (As<Out::ItemDestroy>(record))
                ++destroyed;
        }
    }

    int moved = 0, destroyed = 0;

private:
    template <typename Message>
    static const Message* As(const std::string& record)
    {
        const auto* message = reinterpret_cast<const Message*>(record.data());
        return message->messageId == Message::ID ? message : nullptr;
    }
    static ItemId ItemAt(ContainerId container, uint32_t slot)
    {
        const ItCliBag* bag = ItCliFindBag(container);
        return bag && slot < bag->slots.Count() ? bag->slots[slot] : ItemId{};
    }
    void Move(ItemId item, ContainerId container, uint32_t slot)
    {
        const ItCliBag* bag = ItCliFindBag(container);
        if (!bag || slot >= bag->slots.Count())
            return;
        ++moved;
        if (const ItemId other = ItemAt(container, slot); other == ItemId{})
            m_pockets.Put(item, container, slot);
        else if (other != item && container != Pockets::EQUIPMENT && ItCliItemGetEquipSlot(item) == ITEM_SLOT_NONE)
            m_server.Say(In::ItemSwap{.agent = Pockets::OWNER, .item = item, .otherItem = other});
    }

    static inline std::deque<std::string> s_asked;
    GameServer& m_server;
    Pockets& m_pockets;
};
}

TEST_F(InventoryTest, RandomDragsLoseNothing)
{
    constexpr int ROUNDS = 6, DRAGS = 40;
    constexpr uint32_t STORED = INV_BAG_FIRST_STORED;
    std::vector<ItemId> items;
    for (const uint32_t type :
         {ITEM_TYPE_BLADE, ITEM_TYPE_SHIELD, ITEM_TYPE_CAP, ITEM_TYPE_BAG, ITEM_TYPE_KIT, ITEM_TYPE_LONGBOW})
        for (int i = 0; i < 2; ++i)
            items.push_back(m_pockets.Add({.type = type}));
    const FrameId judge = FrCreate(m_window, {.id = 50});
    FrHandlerPush(judge, &GmItemsProc);
    const FrameId stored = FrCreate(m_window, {.id = 51, .proc = &InvBagProc, .parameter = STORED});
    FrSetPlacement(stored, {0, 0, 211, 256});
    const FrameId inventory = Open(InvProc);
    FrSetPosition(inventory, {230, 0});
    Settle();

    LateServer server(m_server, m_pockets);
    std::mt19937 random{5};
    const auto pick = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
    const auto slotOf = [&](FrameId pane, uint32_t slots) { return FrGetChild(pane, FIRST_SLOT + pick(slots)); };
    const auto placeOf = [&](ItemId item)
    {
        const uint32_t slot = ItCliItemGetSlotIndex(item), bag = ItCliItemGetBagIndex(item);
        return bag == BAG_NONE ? FrGetChild(At(7), 3 + slot)
                               : FrGetChild(bag == 0 ? At(0u) : stored, FIRST_SLOT + slot);
    };
    for (int round = 0; round < ROUNDS; ++round)
    {
        for (int i = 0; i < DRAGS; ++i)
        {
            const FrameId places[] = {slotOf(At(0u), Pockets::BACKPACK_SLOTS), slotOf(stored, Pockets::STORED_SLOTS),
                                      FrGetChild(At(7), 3 + pick(9)), FrGetChild(At(6), pick(6))};
            DragTo(placeOf(items[pick(items.size())]), places[pick(4)]);
            server.Answer(pick(3));
            if (const FrameId question = FrGetChild(At(6, u"Trash"), 0); FrIsValid(question))
                FrDestroy(question);
        }
        server.Answer(~0u);
        m_user.Wait(0.1f);
        Settle();
        const auto check = [&](FrameId pane, uint32_t bag)
        {
            const std::vector<ItemId> items = ItCliOwnBagListItems(bag);
            for (uint32_t slot = 0; slot < items.size(); ++slot)
                EXPECT_EQ(Shown(FrGetChild(pane, FIRST_SLOT + slot)), items[slot]) << bag << "." << slot;
            return items.size() - static_cast<size_t>(std::ranges::count(items, ItemId{}));
        };
        check(At(0u), 0);
        const size_t away = check(stored, STORED);
        EXPECT_EQ(ItCliAgentListItems(Pockets::OWNER).size() + away, items.size()) << "round " << round;
    }
    EXPECT_GT(server.moved, ROUNDS * DRAGS / 4) << "the drags did nothing";
    EXPECT_EQ(server.destroyed, 0);
}

// Whoever reads about an item isn't disturbed by what happens to others.
TEST_F(InventoryTest, OnlyTheTipOfWhatHasChangedIsNew)
{
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE}), arrows = m_pockets.Add({.quantity = 7});
    Open(InvBagProc, 0, 0u);
    m_user.Move(At(FIRST_SLOT));
    const auto tip = [&](ItemId changed)
    {
        m_server.Say(In::ItemQuantity{.item = changed, .quantity = 3});
        m_user.Wait(0.1f);
        return FrGetChild(FR_ROOT, FR_TIP_WINDOW);
    };
    const FrameId first = FrGetChild(FR_ROOT, FR_TIP_WINDOW);
    ASSERT_TRUE(FrIsValid(first));
    EXPECT_EQ(tip(arrows), first);
    EXPECT_EQ(FrSendMessage(At(FIRST_SLOT + 1), GmItemImageGetCountMsg{}).count, 3u);
    EXPECT_NE(tip(blade), first);
}

TEST_F(InventoryTest, OnLowScreensTheOpenBagLiesBeside)
{
    constexpr float LOW = 460, HIGH = 1000;
    Open(InvProc);
    FrSendMessage(m_opened, InvShowBagMsg{0});
    Settle();
    const FrArea low = FrMeasure(m_opened, {HIGH, LOW}), high = FrMeasure(m_opened, {HIGH, HIGH});
    EXPECT_LE(low.height, LOW);
    EXPECT_GT(high.height, LOW);
    EXPECT_GT(low.width, high.width);

    // Whoever measures it meanwhile changes nothing.
    constexpr uint32_t BAG = 0, EQUIPMENT = 7;
    const auto isBeside = [&](FrArea size)
    {
        FrSetSize(m_opened, size);
        Settle();
        return FrMapPoint(At(BAG), {0, 0}).x + FrMeasure(At(BAG)).width <= FrMapPoint(At(EQUIPMENT), {0, 0}).x;
    };
    EXPECT_TRUE(isBeside(low));
    EXPECT_FALSE(isBeside(high));
}
