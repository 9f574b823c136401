#include "Ui/Game/Shared/Item/GmGold.h"

#include "../../../tools/Support/Server.h"
#include "Client/Item/ItCli.h"
#include "GameControls/WindowFixture.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmGoldSplit.h"
#include "Ui/Game/Item/GmTradeCart.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Window/GmDrag.h"

#include <random>

namespace
{
constexpr AgentId INVENTORY{1};
constexpr ContainerId BACKPACK{2};
}

class GmGoldTest : public WindowTest
{
protected:
    GmGoldTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::InventoryCreate{.agent = INVENTORY});
        m_server.Say(
            In::ContainerAdd{.agent = INVENTORY, .kind = 1, .position = 0, .container = BACKPACK, .slots = 20});
    }
    void Earn(uint32_t gold) { m_server.Say(In::GoldAdd{.agent = INVENTORY, .amount = gold}); }
    void Store(uint32_t gold) { m_server.Say(In::StorageGoldAdd{.agent = INVENTORY, .amount = gold}); }
    void Spend(uint32_t gold) { m_server.Say(In::GoldRemove{.agent = INVENTORY, .amount = gold}); }
    uint32_t Edited() const { return FrSendMessage(m_opened, GmGoldEditGetMsg{}).gold; }

    ItemId Create(uint32_t id, uint32_t quantity = 1)
    {
        In::ItemCreateInFull in{.data = {.item = ItemId{id}, .file = FileId{430000}, .type = 21},
                                .details = {.quantity = quantity}};
        in.details.name = static_cast<const char16_t*>(CodedText(TEXT_GUILD));
        m_server.Say(in);
        m_server.Say(In::ItemPlace{.agent = INVENTORY, .item = ItemId{id}, .container = BACKPACK, .slot = id});
        return ItemId{id};
    }
    // Onto the last slot.
    uint32_t Drop(ItemId item)
    {
        GmDragItem dragged{item};
        FrDropMsg drop;
        static_cast<FrAnyMsg&>(drop) = {&FR_TYPE<GmDragItem>, &dragged};
        drop.answer = GM_DRAG_REFUSED;
        FrSendMessage(At(GM_TRADE_CART_SLOTS - 1), drop);
        Settle();
        return drop.answer;
    }
    std::string Cart()
    {
        m_user.Wait(0.1f);
        std::string all;
        for (uint32_t slot = 0; slot < GM_TRADE_CART_SLOTS; ++slot)
            all += std::to_string(FrSendMessage(At(slot), GmItemImageGetMsg{}).item) + " ";
        return all;
    }

    GameServer m_server;
};

TEST_F(GmGoldTest, AmountsAreShownInCoins)
{
    const struct
    {
        uint32_t gold, style;
        const char* shown;
    } cases[] = {
        {999, 0, "999"},
        {1000, 0, "0 | 1"},
        {999, GM_GOLD_PLATINUM_TOO, "999 | 0"},
        {123456, GM_GOLD_ONE_NUMBER, "Gold | 123,456"},
    };
    for (const auto& [gold, style, shown] : cases)
    {
        Open(GmGoldProc, style, {}, {200, 22});
        FrSendMessage(m_opened, GmGoldMsg{gold});
        Settle();
        EXPECT_EQ(Read(m_opened), shown) << gold;
    }
}

// Whatever is typed and clicked while the server changes both amounts, no more is asked for than there is room for.
TEST_F(GmGoldTest, NeverMoreThanFits)
{
    Earn(5000);
    Store(999'999);
    Open(GmGoldEditProc, GM_GOLD_EDIT_DEPOSIT);
    EXPECT_EQ(FrSendMessage(m_opened, GmGoldEditGetMostMsg{}).gold, 1u);

    Open(GmGoldEditProc, GM_GOLD_EDIT_WITHDRAW);
    std::mt19937 random{3};
    for (int step = 0; step < 300; ++step)
    {
        const uint32_t gold = random() % 50'000;
        switch (random() % 6)
        {
        case 0:
            Earn(std::min(gold, 100'000 - ItCliGetGold()));
            break;
        case 1:
            Spend(std::min(gold, ItCliGetGold()));
            break;
        case 2:
            Type(At(random() % 2 ? u"EditGold" : u"EditPlat"), u"97");
            break;
        default:
            FrSendMessage(m_opened, GmGoldEditSetMsg{gold * 10});
        }
        ASSERT_LE(Edited(), GmGoldMaxWithdraw()) << step;
    }
}

TEST_F(GmGoldTest, BoxesChangeTheirOwnPart)
{
    Earn(100'000);
    Open(GmGoldEditProc, GM_GOLD_EDIT_CARRIED);
    FrSendMessage(m_opened, GmGoldEditSetMsg{1500});
    m_user.Click(At(u"EditPlat"));
    m_user.Key(KEY_DELETE);
    m_user.Key(KEY_BACKSPACE);
    Type(At(u"EditPlat"), u"7");
    EXPECT_EQ(Edited(), 7500u);
    Spend(95'000);
    EXPECT_EQ(Edited(), 5000u);
    EXPECT_NE(TakeHeard().find("0GmGoldEdited 0GmGoldEditMostChanged"), std::string::npos);
}

TEST_F(GmGoldTest, WhoIsAskedHowMuchTypesItAtOnce)
{
    Earn(190);
    Open(GmGoldSplitProc, GM_GOLD_EDIT_DEPOSIT, GmGoldSplitParam{TEXT_HOW_MUCH_TO_DEPOSIT, TEXT_GUILD});
    m_user.Type(u"40");
    Press(KEY_ENTER);
    EXPECT_EQ(TakeHeard(), "0GmGoldChosen");
}

TEST_F(GmGoldTest, ACartHoldsWhatIsOffered)
{
    const ItemId first = Create(11), second = Create(12), third = Create(13), stack = Create(14, 5);
    Open(GmTradeCartProc);
    for (const ItemId item : {first, second, third})
        EXPECT_EQ(Drop(item), GM_DRAG_PUT);
    EXPECT_EQ(Drop(second), GM_DRAG_REFUSED) << "it is there already";
    EXPECT_EQ(Cart(), "11 12 13 0 0 0 0 ");
    TakeHeard();

    Drop(stack);
    EXPECT_EQ(TakeHeard(), "") << "first the player says how many";

    FrSendMessage(m_opened, GmTradeCartRefusedMsg{first});
    EXPECT_EQ(Cart(), "12 13 0 0 0 0 0 ");
    EXPECT_EQ(TakeHeard(), "") << "the owner knows";
    m_server.Say(In::ItemReplace{.oldItem = second});
    m_user.Wait(0.1f);
    EXPECT_EQ(Cart(), "13 0 0 0 0 0 0 ");
    EXPECT_EQ(TakeHeard(), "0GmTradeCartRemoved");

    FrSendMessage(m_opened, GmTradeCartLockMsg{true});
    FrSendMessage(m_opened, GmTradeCartClearMsg{});
    EXPECT_EQ(Cart(), "13 0 0 0 0 0 0 ");
    FrSendMessage(m_opened, GmTradeCartLockMsg{false});
    FrSendMessage(m_opened, GmTradeCartClearMsg{});
    EXPECT_EQ(Cart(), "0 0 0 0 0 0 0 ");

    FrSendMessage(m_opened, GmTradeCartVeilMsg{true});
    EXPECT_EQ(Drop(third), GM_DRAG_REFUSED);
}

TEST_F(GmGoldTest, WhoeverTakesSomethingOutOfACartMeansWhatIsShownThere)
{
    const ItemId first = Create(11), second = Create(12), third = Create(13);
    Open(GmTradeCartProc);
    for (const ItemId item : {first, second, third})
        Drop(item);
    EXPECT_EQ(Cart(), "11 12 13 0 0 0 0 ");
    FrSendMessage(m_opened, GmTradeCartRefusedMsg{first});
    m_user.DoubleClick(At(1));
    EXPECT_EQ(Cart(), "13 0 0 0 0 0 0 ");
}
