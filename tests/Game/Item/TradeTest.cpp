#include "../../../tools/Support/Pockets.h"
#include "Client/Trade/TrdCli.h"
#include "Events/TradeEvents.h"
#include "GameControls/WindowFixture.h"
#include "Messages/TradeMsg.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Item/GmTrade.h"
#include "Ui/Game/Item/GmTradeCart.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/GameControls/UiCtlBtn.h"

#include <random>

namespace
{
class TradeTest : public WindowTest
{
protected:
    static constexpr PlayerId PARTNER{7};
    enum : uint32_t
    {
        DONE,
        REFUSED,
        ENDED,
        LOCKED
    };

    TradeTest() { m_server.Enter(InstanceKind::TOWN); }

    void Begin(bool isAsked)
    {
        if (isAsked)
            m_server.Say(In::TradeAsked{.partner = PARTNER});
        else
            m_server.Say(In::TradeStarted{.partner = PARTNER});
        Open(GmTradeProc, 0, TradeStarted{isAsked, PARTNER});
    }
    void Answer(uint32_t result) { m_server.Say(In::TradeResult{.result = result}); }
    void PartnerSubmits(uint32_t gold) { m_server.Say(In::TradePartnerGold{.gold = gold}); }

    bool CanPress(const char16_t* button) const { return FrIsEnabled(At(button)); }
    std::string Buttons() const
    {
        std::string all;
        for (const char16_t* button : {u"BtnModify", u"BtnAccept", u"BtnCancel"})
            all += CanPress(button) ? static_cast<char>(button[3]) : '-';
        return all;
    }

    GameServer m_server;
    Pockets m_pockets{m_server};
};
}

TEST_F(TradeTest, OneStepAfterTheOther)
{
    Begin(false);
    EXPECT_EQ(Buttons(), "M-C");
    Click(At(u"BtnModify"));
    EXPECT_EQ(m_server.CountSent<Out::TradeSubmit>(), 1u);
    EXPECT_EQ(Buttons(), "---") << "until the server answers";
    Answer(DONE);
    EXPECT_EQ(Buttons(), "M-C");
    PartnerSubmits(50);
    EXPECT_EQ(Buttons(), "MAC");
    Click(At(u"BtnAccept"));
    Answer(DONE);
    EXPECT_EQ(Buttons(), "M-C");

    m_server.Say(In::TradePartnerCleared{});
    EXPECT_EQ(Buttons(), "M-C") << "what was accepted is no longer there";
    FrTimerAdvance(2);
    PartnerSubmits(1);
    EXPECT_EQ(Buttons(), "M-C") << "a click may still be meant for the last offer";
    FrTimerAdvance(2);
    EXPECT_EQ(Buttons(), "MAC");
    Answer(LOCKED);
    EXPECT_EQ(Buttons(), "--C");
    m_server.Say(In::TradeEnded{});
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(TradeTest, TellsHowFarThePartnerHasGot)
{
    Begin(false);
    const auto says = [&](const char* words)
    {
        Settle();
        return Read(m_opened).find(words) != std::string::npos;
    };
    EXPECT_TRUE(says("is preparing an offer."));
    EXPECT_FALSE(says("(3)"));
    m_server.Say(In::TradeCount{.count = 3});
    EXPECT_TRUE(says("is preparing an offer. (3)"));
}

// A click on "Yes" means what was seen when it was asked.
TEST_F(TradeTest, AChangedOfferTakesTheQuestionBack)
{
    constexpr uint32_t SURE = 11, OF_LITTLE_WORTH = 0x40000000;
    const ItemId cheap = m_pockets.Make({.name = u"Glass", .flags = OF_LITTLE_WORTH});
    Begin(false);
    Click(At(u"BtnModify"));
    Answer(DONE);
    m_server.Say(In::TradePartnerItem{.item = cheap, .quantity = 1});
    PartnerSubmits(0);
    Click(At(u"BtnAccept"));
    EXPECT_TRUE(FrIsValid(FrGetChild(m_opened, SURE)));
    EXPECT_EQ(m_server.CountSent<Out::TradeAccept>(), 0u);
    m_server.Say(In::TradePartnerCleared{});
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, SURE)));
}

TEST_F(TradeTest, AnInvitationCanBeDeclined)
{
    Begin(true);
    Click(At(u"BtnDecline"));
    EXPECT_EQ(m_server.CountSent<Out::TradeCancel>(), 1u);
    Answer(DONE);
    EXPECT_FALSE(FrIsValid(m_opened));
    EXPECT_EQ(TakeHeard(), "") << "it had never begun";
}

TEST_F(TradeTest, TheRestOfAStackIsStillInItsBag)
{
    constexpr uint32_t FIRST_SLOT = 2;
    const ItemId pelts = m_pockets.Add({.quantity = UINT8_MAX});
    Begin(false);
    const FrameId bag = FrCreate(m_window, {.id = 51, .proc = &InvBagProc, .parameter = 0u});
    const auto left = [&]
    {
        m_user.Wait(0.1f);
        return FrSendMessage(FrGetChild(bag, FIRST_SLOT), GmItemImageGetCountMsg{}).count;
    };
    FrNotifyParent(At(u"CartPlayer"), GmTradeCartAdded{{pelts, 2}});
    Answer(DONE);
    EXPECT_EQ(left(), 253u);
    FrNotifyParent(At(u"CartPlayer"), GmTradeCartRemoved{{pelts, 2}});
    Answer(DONE);
    EXPECT_EQ(left(), 255u);
}

TEST_F(TradeTest, WhoUsesWhatWasOfferedTakesItBack)
{
    const ItemId dyes = m_pockets.Add({.quantity = 4});
    Begin(false);
    FrSendMessage(At(u"CartPlayer"), GmTradeCartAddMsg{{dyes, 3}});
    FrNotifyParent(At(u"CartPlayer"), GmTradeCartAdded{{dyes, 3}});
    Answer(DONE);
    m_server.Say(In::ItemQuantity{.item = dyes, .quantity = 3});
    EXPECT_EQ(m_server.CountSent<Out::TradeWithdrawItem>(), 0u) << "there are enough";
    m_server.Say(In::ItemQuantity{.item = dyes, .quantity = 2});
    EXPECT_EQ(m_server.CountSent<Out::TradeWithdrawItem>(), 1u);
}

TEST_F(TradeTest, AnOfferedItemMayBeMovedInTheBags)
{
    const ItemId pelts = m_pockets.Add({.quantity = 4});
    Begin(false);
    FrSendMessage(At(u"CartPlayer"), GmTradeCartAddMsg{{pelts, 3}});
    FrNotifyParent(At(u"CartPlayer"), GmTradeCartAdded{{pelts, 3}});
    Answer(DONE);
    m_pockets.Put(pelts, Pockets::POUCH, 2);
    m_user.Wait(0.1f);
    EXPECT_EQ(m_server.CountSent<Out::TradeWithdrawItem>(), 0u);
    m_pockets.Take(pelts);
    m_user.Wait(0.1f);
    EXPECT_EQ(m_server.CountSent<Out::TradeWithdrawItem>(), 1u);
}

TEST_F(TradeTest, WhatIsOfferedCanBeTakenUpUntilItIsSubmitted)
{
    const ItemId pelts = m_pockets.Add({.quantity = UINT8_MAX});
    Begin(false);
    FrSendMessage(At(u"CartPlayer"), GmTradeCartAddMsg{{pelts, 254}});
    EXPECT_EQ(FrSendMessage(At(u"CartPlayer", 0u), GmItemImageGetCountMsg{}).count, 0u) << "once for a picture";
    m_user.Wait(0.1f);
    const auto countTakenUp = [&]
    {
        const FrameId slot = At(u"CartPlayer", 0u);
        m_user.Move(slot);
        m_user.Press();
        m_user.Move(slot, {5, 5});
        const FrameId carried = FrGetChild(FR_ROOT, FR_DRAG_IMAGE);
        const uint32_t count = FrIsValid(carried) ? FrSendMessage(carried, GmItemImageGetCountMsg{}).count : 0;
        m_user.Release();
        return count;
    };
    EXPECT_EQ(countTakenUp(), 254u);
    Click(At(u"BtnModify"));
    Answer(DONE);
    EXPECT_EQ(countTakenUp(), 0u);
}

TEST_F(TradeTest, GoldCanBeTypedWhileAnItemWaitsForItsAnswer)
{
    const ItemId pelt = m_pockets.Add({});
    m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 600});
    Begin(false);
    FrNotifyParent(At(u"CartPlayer"), GmTradeCartAdded{{pelt, 1}});
    Type(At(u"GoldEditPlayer", u"EditGold"), u"50");
    Answer(DONE);
    m_user.Type(u"0");
    Click(At(u"BtnModify"));
    EXPECT_EQ(m_server.Sent<Out::TradeSubmit>().gold, 500u);
}

TEST_F(TradeTest, TheWindowClosesAlsoWhileTheServerIsSilent)
{
    Begin(false);
    Click(At(u"BtnModify"));
    FrTimerAdvance(2);
    Answer(DONE);
    FrTimerAdvance(2);
    Click(At(u"BtnModify"));
    EXPECT_FALSE(CanPress(u"BtnCancel")) << "the last answer came in time";
    FrTimerAdvance(4);
    ASSERT_TRUE(CanPress(u"BtnCancel"));
    Click(At(u"BtnCancel"));
    EXPECT_FALSE(FrIsValid(m_opened));
    EXPECT_EQ(m_server.CountSent<Out::TradeCancel>(), 0u);
    Answer(DONE);
    EXPECT_EQ(m_server.CountSent<Out::TradeCancel>(), 1u) << "the partner waits";
}

// Whatever both sides do: the cart shows what is offered, and there is always a way on.
TEST_F(TradeTest, RandomClicksAndAnswers)
{
    constexpr int STEPS = 600;
    std::vector<ItemId> items;
    for (int i = 0; i < 6; ++i)
        items.push_back(m_pockets.Add({}));
    std::mt19937 random{9};
    const auto pick = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
    Begin(false);
    for (int i = 0; i < STEPS; ++i)
    {
        if (!FrIsValid(m_opened))
        {
            TrdCliReset();
            Begin(false);
        }
        const FrameId cart = At(u"CartPlayer");
        switch (pick(9))
        {
        case 0:
            FrNotifyParent(cart, GmTradeCartAdded{{items[pick(items.size())], 1}});
            break;
        case 1:
            FrNotifyParent(cart, GmTradeCartRemoved{{items[pick(items.size())], 1}});
            break;
        case 2:
            FrSendMessage(At(u"BtnModify"), CtlBtnClickMsg{});
            break;
        case 3:
            FrSendMessage(At(u"BtnAccept"), CtlBtnClickMsg{});
            break;
        case 4:
            PartnerSubmits(pick(100));
            break;
        case 5:
            m_server.Say(In::TradePartnerCleared{});
            break;
        case 6:
            if (pick(10) == 0)
                Answer(ENDED);
            break;
        default:
            if (TrdCliIsBusy())
                Answer(pick(4) ? DONE : REFUSED);
        }
        EXPECT_TRUE(!FrIsValid(m_opened) || TrdCliIsBusy() || CanPress(u"BtnCancel")) << "after step " << i;
    }
}
