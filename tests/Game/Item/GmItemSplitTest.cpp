#include "Ui/Game/Item/GmItemSplit.h"

#include "Client/Item/ItCliInt.h"
#include "GameControls/GameFixture.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"

namespace
{
constexpr AgentId OWN{7}, INVENTORY{1};
constexpr ItemId STACK{11}, SWORD{12};
constexpr ContainerId EQUIPMENT{1}, BACKPACK{2};

class GmItemTest : public GameWindowTest
{
protected:
    GmItemTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN});
        m_server.Say(In::InventoryCreate{.agent = INVENTORY});
        Add(EQUIPMENT, ItCliContainerKind::EQUIPMENT, EQUIPMENT_SLOTS);
        Add(BACKPACK, ItCliContainerKind::BAG, 6);
        Create(STACK, 21, 20, BACKPACK, 3);
        Create(SWORD, 2, 1, EQUIPMENT, 0);
        GameServer::ForgetSent();
    }
    void Add(ContainerId id, ItCliContainerKind kind, uint32_t slots)
    {
        m_server.Say(
            In::ContainerAdd{.agent = INVENTORY, .kind = static_cast<uint32_t>(kind), .container = id, .slots = slots});
    }
    void Create(ItemId item, uint32_t type, uint32_t quantity, ContainerId container, uint32_t slot)
    {
        m_server.Say(In::ItemCreateInFull{.data = {.item = item, .file = FileId{430000}, .type = type},
                                          .details = {.quantity = quantity}});
        m_server.Say(In::ItemPlace{.agent = INVENTORY, .item = item, .container = container, .slot = slot});
    }
    void Ask()
    {
        Open(GmItemSplitProc, 0, GmItemSplitParam{STACK, TEXT_DROP_ITEMS, TEXT_HOW_MANY_TO_DROP}, {264, 116});
    }
};
}

TEST_F(GmItemTest, AsksForAPartOfTheStack)
{
    Ask();
    const auto value = [&] { return Read(At(u"EditValue")); };
    EXPECT_EQ(value(), "1");
    Type(At(u"EditValue"), u"2");
    EXPECT_EQ(value(), "12");
    Type(At(u"EditValue"), u"5");
    EXPECT_EQ(value(), "12") << "there aren't so many";
    m_server.Say(In::ItemQuantity{.item = STACK, .quantity = 3});
    Settle();
    EXPECT_EQ(value(), "3");
    Click(At(u"BtnOk"));
    EXPECT_EQ(TakeHeard(), "0GmItemSplitDone");
    EXPECT_FALSE(FrIsValid(m_opened));

    Ask();
    m_server.Say(In::ItemMove{.agent = INVENTORY, .item = STACK, .container = BACKPACK, .slot = 1});
    EXPECT_FALSE(FrIsValid(m_opened)) << "it has left its place";
    m_server.Say(In::ItemQuantity{.item = STACK, .quantity = 1});
    Ask();
    EXPECT_FALSE(FrIsValid(m_opened)) << "there is nothing to ask";
}

TEST_F(GmItemTest, ThingsAreMovedSplitAndTakenOff)
{
    GmItemHelpersMoveItem(STACK, 20, 0, 1);
    EXPECT_EQ(GameServer::Sent<Out::ItemMove>().slot, 1u);
    GmItemHelpersMoveItem(STACK, 3, 0, 2);
    EXPECT_EQ(GameServer::Sent<Out::ItemSplit>().count, 3u);
    GmItemHelpersMoveItem(SWORD, 1, 0, 4);
    EXPECT_EQ(GameServer::Sent<Out::ItemUnequip>().slot, 4u);
    GmItemHelpersEquipItem(SWORD, AgentId{99});
    EXPECT_EQ(GameServer::CountSent<Out::ItemEquip>(), 0u) << "nobody's hero";
    GmItemHelpersEquipItem(SWORD, OWN);
    EXPECT_EQ(GameServer::CountSent<Out::ItemEquip>(), 1u);
}
