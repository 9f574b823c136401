#include "../../../tools/Support/Pockets.h"
#include "Client/Character/ChCliInt.h"
#include "Events/AgentEvents.h"
#include "GameControls/WindowFixture.h"
#include "Messages/CharacterMsg.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Vendor/VnFrame.h"

namespace
{
constexpr uint32_t MERCHANT = 1, COLLECTOR = 2, CRAFTER = 3, REGISTRAR = 6, TRADER = 12, TRADER_BUYS = 13;

class VendorTest : public WindowTest
{
protected:
    VendorTest()
    {
        s_client->own = &m_own;
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 100});
    }
    ~VendorTest() override { s_client->own = nullptr; }

    // Windows show what has changed with the next picture.
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }
    // As the server brings them; a window hears it from the view.
    void Meet(uint32_t kind, const std::vector<uint32_t>& values, uint32_t b = 0)
    {
        Hear(kind, values, b);
        Turn();
    }
    void Hear(uint32_t kind, const std::vector<uint32_t>& values = {}, uint32_t b = 0)
    {
        m_kind = kind;
        if (!FrIsValid(m_opened))
            Open(VnFrameProc, 0, {}, {300, 420});
        const VendorShown vendor{.kind = kind, .agent = {}, .value = 0, .isNew = true, .b = b, .values = values};
        FrSendMessage(m_opened, VnShowMsg{&vendor});
    }
    FrameId Page(int32_t page) const { return CtlPageGet(At(m_kind), page); }
    FrameId Button(int32_t page) const { return FrGetChild(Page(page), 0); }
    bool CanDeal(int32_t page) const { return FrIsEnabled(Button(page)); }
    FrameId Row(int32_t page, ItemId item) const
    {
        return CtlFrameListGetItem(CtlViewGetContent(FrGetChild(Page(page), 4)), IdNumber(item));
    }
    void ShowPage(int32_t page)
    {
        CtlPageShow(At(m_kind), page);
        Settle();
    }
    ItemId MakeMaterial(uint32_t material, uint32_t quantity)
    {
        return m_pockets.Add({.quantity = quantity,
                              .modifier = ItemModifier::Word(MODIFIER_MATERIAL, material << 8),
                              .key = 0x6001 + material});
    }

    uint32_t m_kind = 0;       // of the merchant
    CharAgentRecord m_own;     // who lives
    GameServer m_server;
    Pockets m_pockets{m_server};
};
}

TEST_F(VendorTest, ADoubleClickBuysOnce)
{
    const ItemId blade = m_pockets.Make({.name = u"Blade", .amount = 40}), crown = m_pockets.Make({.amount = 101});
    Meet(MERCHANT, {IdNumber(blade), IdNumber(crown), 999});
    EXPECT_FALSE(CanDeal(0)) << "nothing is chosen";
    Click(Row(0, crown));
    EXPECT_FALSE(CanDeal(0)) << "it costs more than there is";
    EXPECT_NE(Read(Page(0)).find("You don't have enough gold"), std::string::npos) << Read(Page(0));
    constexpr uint32_t NAME = 1;
    Click(FrGetChild(Row(0, blade), NAME));
    Click(Button(0));
    Click(Button(0));
    EXPECT_EQ(m_server.CountSent<Out::MerchantDeal>(), 1u);
    m_server.Say(In::VendorRefused{});
    EXPECT_TRUE(CanDeal(0)) << "one may ask again";
    m_server.Say(In::GoldRemove{.agent = Pockets::OWNER, .amount = 61});
    Turn();
    EXPECT_FALSE(CanDeal(0)) << "39 gold are not enough";
}

TEST_F(VendorTest, WhoFoundsAGuildWritesItsNameAtOnce)
{
    Meet(REGISTRAR, {});
    m_user.Type(u"The Long Table");
    Settle();
    EXPECT_EQ(std::u16string(CtlEditGetText(FrGetKeyFocus())), u"The Long Table");
}

// The answer to a purchase or for a price may be lost.
TEST_F(VendorTest, WhatNobodyAnswersCanBeAskedAgain)
{
    constexpr float PATIENCE = 12;
    const ItemId blade = m_pockets.Make({.amount = 40});
    Meet(MERCHANT, {IdNumber(blade)});
    Click(Row(0, blade));
    Click(Button(0));
    m_user.Wait(PATIENCE / 4);
    EXPECT_FALSE(CanDeal(0));
    m_user.Wait(PATIENCE);
    Turn();
    Click(Button(0));
    EXPECT_EQ(m_server.CountSent<Out::MerchantDeal>(), 2u);

    Meet(TRADER, {IdNumber(blade)});
    Click(Row(4, blade));
    m_user.Wait(PATIENCE);
    Turn();
    EXPECT_EQ(m_server.CountSent<Out::MerchantAskPrice>(), 2u);
    m_server.Say(In::VendorPrice{.kind = TRADER, .price = 30});
    m_user.Wait(PATIENCE);
    Turn();
    EXPECT_EQ(m_server.CountSent<Out::MerchantAskPrice>(), 2u) << "the price is known";
}

// It does all that it was asked for as soon as it hears of it.
TEST_F(VendorTest, WhileTheServerIsSilentNobodyBuysTwice)
{
    constexpr float PATIENCE = 12;
    const ItemId blade = m_pockets.Make({.amount = 40});
    Meet(MERCHANT, {IdNumber(blade)});
    Click(Row(0, blade));
    Click(Button(0));
    GamePost(ServerSilence{true});
    m_user.Wait(2 * PATIENCE);
    Turn();
    EXPECT_FALSE(CanDeal(0));
    GamePost(ServerSilence{false});
    m_user.Wait(PATIENCE);
    Turn();
    EXPECT_TRUE(CanDeal(0));
}

// A server may send merchants of all kinds in turn, by the thousand.
TEST_F(VendorTest, EachKindOfMerchantIsMadeOnce)
{
    Meet(MERCHANT, {});
    const FrameId page = Page(0);
    Meet(COLLECTOR, {});
    EXPECT_TRUE(FrIsVisible(Page(2)));
    EXPECT_FALSE(FrIsVisible(page));
    constexpr uint32_t UNKNOWN = 77;
    Hear(UNKNOWN);
    Meet(MERCHANT, {});
    EXPECT_EQ(Page(0), page);
    EXPECT_TRUE(FrIsVisible(page));
}

TEST_F(VendorTest, TipsLeaveTheWindowFree)
{
    const ItemId blade = m_pockets.Make({.name = u"Blade", .amount = 40});
    Meet(MERCHANT, {IdNumber(blade)});
    m_user.Move(Row(0, blade));
    Turn();
    const FrameId tip = FrGetChild(FR_ROOT, FR_TIP_WINDOW);
    ASSERT_TRUE(FrIsValid(tip));
    EXPECT_GE(FrMapPoint(tip, {}).x, FrMapPoint(m_opened, {FrGetSize(m_opened).width, 0}).x);
}

TEST_F(VendorTest, SellsWhatIsInTheBags)
{
    const ItemId pelts = m_pockets.Add({.name = u"Pelt", .quantity = 3, .amount = 4}), junk = m_pockets.Add({});
    Hear(MERCHANT);
    EXPECT_FALSE(FrIsValid(Row(1, pelts))) << "rows are made for windows that are seen";
    Turn();
    ShowPage(1);
    Click(Row(1, junk));
    EXPECT_FALSE(CanDeal(1)) << "nobody pays for it";
    Click(Row(1, pelts));
    EXPECT_NE(Read(Page(1)).find("You get 12 gold"), std::string::npos) << Read(Page(1));
    m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 99'890});
    Turn();
    EXPECT_NE(Read(Page(1)).find("You can't carry more gold"), std::string::npos) << Read(Page(1));
    EXPECT_FALSE(CanDeal(1));
    m_server.Say(In::GoldRemove{.agent = Pockets::OWNER, .amount = 99'890});
    Turn();
    Click(Button(1));
    EXPECT_EQ(m_server.CountSent<Out::MerchantDeal>(), 1u);
    m_pockets.Take(pelts);
    Turn();
    EXPECT_FALSE(FrIsValid(Row(1, pelts)));
    EXPECT_FALSE(CanDeal(1)) << "the next thing isn't sold by the same click";
    m_pockets.Take(junk);
    Turn();
    EXPECT_NE(Read(Page(1)).find("You have none"), std::string::npos) << "an empty list says why: " << Read(Page(1));
}

// Nothing more is given than what is asked for, and only when there is enough.
TEST_F(VendorTest, GivesMaterials)
{
    constexpr uint32_t TIMBER = 0, IRON = 1, ROW = 1, KEY = 0x6001;     // 10 timber, 5 iron and a coin
    const ItemId blade = m_pockets.Make({.kind = ROW}), timber = MakeMaterial(TIMBER, 7), iron = MakeMaterial(IRON, 9);
    Meet(CRAFTER, {IdNumber(blade)});
    Click(Row(3, blade));
    EXPECT_FALSE(CanDeal(3));
    const ItemId more = MakeMaterial(TIMBER, 20);
    Turn();
    Click(Button(3));
    const auto made = m_server.Sent<Out::MerchantDealInParts>();
    const auto list = [](const auto& values)
    {
        std::string all;
        for (uint32_t i = 0; i < values.count; ++i)
            all += std::to_string(uint32_t(values.items[i])) + " ";
        return all;
    };
    const auto number = [](ItemId item) { return std::to_string(IdNumber(item)) + " "; };
    EXPECT_EQ(list(made.given), number(timber) + number(more) + number(iron));
    EXPECT_EQ(list(made.givenQuantities), "7 3 5 ");
    EXPECT_EQ(made.value, 1u);

    Meet(COLLECTOR, {IdNumber(blade)}, (KEY + IRON) | 4 << 24);
    Click(Row(2, blade));
    Click(Button(2));
    const auto exchanged = m_server.Sent<Out::MerchantDealInParts>();
    EXPECT_EQ(list(exchanged.given) + list(exchanged.givenQuantities), number(iron) + "4 ");
    EXPECT_EQ(exchanged.value, 0u);
}

// A price that comes late belongs to what was chosen when it was asked.
TEST_F(VendorTest, ATradersPriceIsThatOfTheChosenOne)
{
    const ItemId dye = m_pockets.Make({}), iron = m_pockets.Make({});
    Meet(TRADER, {IdNumber(dye), IdNumber(iron)});
    Click(Row(4, dye));
    Click(Row(4, iron));
    EXPECT_EQ(m_server.CountSent<Out::MerchantAskPrice>(), 1u);
    m_server.Say(In::VendorPrice{.kind = TRADER, .price = 1});
    Turn();
    EXPECT_FALSE(CanDeal(4)) << "that was the dye's";
    EXPECT_EQ(m_server.CountSent<Out::MerchantAskPrice>(), 2u);
    m_server.Say(In::VendorPrice{.kind = TRADER_BUYS, .price = 2});
    EXPECT_FALSE(CanDeal(4));
    m_server.Say(In::VendorPrice{.kind = TRADER, .price = 30});
    Click(Button(4));
    EXPECT_EQ(m_server.Sent<Out::MerchantDeal>().value, 30u);
}

TEST_F(VendorTest, APriceThatNobodyNamesDoesNotKeepOthersBack)
{
    const ItemId dye = m_pockets.Make({}), iron = m_pockets.Make({});
    Meet(TRADER, {IdNumber(dye), IdNumber(iron)});
    Click(Row(4, dye));
    Click(Row(4, iron));
    for (int i = 0; i < 2; ++i)
    {
        m_server.Say(In::VendorRefused{});
        Turn();
    }
    EXPECT_EQ(m_server.CountSent<Out::MerchantAskPrice>(), 2u) << "one for each";
    m_server.Say(In::VendorPrice{.kind = TRADER, .price = 30});
    EXPECT_FALSE(CanDeal(4)) << "nobody has asked";
}

TEST_F(VendorTest, AnUnknownKindClosesTheWindow)
{
    Meet(MERCHANT, {});
    Meet(77, {1, 2, 3});
    EXPECT_FALSE(FrIsValid(m_opened));
}

// A server may name as many goods as there are items; each row has frames, which hear of every change.
TEST_F(VendorTest, AWindowShowsSoManyGoodsAndNoMore)
{
    std::vector<uint32_t> goods;
    for (int i = 0; i < 1200; ++i)
        goods.push_back(IdNumber(m_pockets.Make({})));
    Meet(MERCHANT, goods);
    EXPECT_TRUE(FrIsValid(Row(0, ItemId{goods[999]})));
    EXPECT_FALSE(FrIsValid(Row(0, ItemId{goods.back()})));
}
