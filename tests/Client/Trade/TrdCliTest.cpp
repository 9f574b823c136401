#include "Client/Trade/TrdCli.h"
#include "Client/ClientRun.h"
#include "Events/TradeEvents.h"
#include "Messages/TradeMsg.h"

namespace
{
constexpr ItemId THING{13}, OTHER_THING{14};
constexpr PlayerId MIRA{2};
enum Result : uint32_t
{
    DONE,
    REFUSED,
    ENDED,
    LOCKED
};

class TrdCli : public ClientRun
{
protected:
    TrdCli()
    {
        Receive(In::TradeStarted{.partner = MIRA});
        Events();
    }
    void Answer(Result result) { Receive(In::TradeResult{.result = result}); }
    void Offer(ItemId item)
    {
        EXPECT_TRUE(TrdCliOfferItem(item, 2));
        Answer(DONE);
        Sent<Out::TradeOfferItem>();
    }
};
}

TEST_F(TrdCli, OneRequestWaitsAtATime)
{
    EXPECT_TRUE(TrdCliOfferItem(THING, 2));
    EXPECT_TRUE(TrdCliIsBusy());
    EXPECT_FALSE(TrdCliOfferItem(OTHER_THING, 1));
    EXPECT_TRUE(TrdCliGetOwnOffer().items.empty());
    Answer(DONE);
    EXPECT_EQ(Events(), "TradeItemOffered TradeDone");
    EXPECT_EQ(TrdCliGetOwnOffer().items.size(), 1u);
    ForgetSent();

    EXPECT_FALSE(TrdCliWithdrawItem(OTHER_THING));
    EXPECT_TRUE(TrdCliWithdrawItem(THING));
    EXPECT_EQ(Sent<Out::TradeWithdrawItem>().quantity, 2u);
    Answer(DONE);
    EXPECT_EQ(Events<TradeDone>().back().request, Out::TradeWithdrawItem::ID);
    EXPECT_TRUE(TrdCliGetOwnOffer().items.empty());
}

TEST_F(TrdCli, WhatIsRefusedIsTakenBack)
{
    EXPECT_TRUE(TrdCliSubmitOffer(50));
    EXPECT_EQ(TrdCliGetFlags(), TRADE_OPEN | TRADE_SUBMITTED);
    EXPECT_FALSE(TrdCliSubmitOffer(50));
    Answer(REFUSED);
    EXPECT_EQ(TrdCliGetFlags(), TRADE_OPEN);
    EXPECT_EQ(TrdCliGetOwnOffer().gold, 0u);

    EXPECT_TRUE(TrdCliSubmitOffer(60));
    Answer(DONE);
    EXPECT_TRUE(TrdCliAccept());
    Answer(DONE);
    EXPECT_EQ(TrdCliGetOwnOffer().gold, 60u);

    // The partner changes their mind.
    Receive(In::TradePartnerItem{.item = OTHER_THING, .quantity = 1});
    Receive(In::TradePartnerRetracted{});
    EXPECT_EQ(TrdCliGetFlags(), TRADE_OPEN | TRADE_SUBMITTED);
    EXPECT_TRUE(TrdCliGetPartnerOffer().items.empty());
}

TEST_F(TrdCli, BothOffersCanBeReadAtTheEnd)
{
    Offer(THING);
    Receive(In::TradePartnerItem{.item = OTHER_THING, .quantity = 1});
    Receive(In::TradePartnerGold{.gold = 7});
    Events();
    static size_t s_seen;
    s_seen = 0;
    Heard::Answer<TradeCompleted>(
        [](TradeCompleted&) { s_seen = TrdCliGetOwnOffer().items.size() + TrdCliGetPartnerOffer().items.size(); });
    Receive(In::TradeEnded{});
    EXPECT_EQ(s_seen, 2u);
    EXPECT_EQ(Events(), "TradeItemWithdrawn TradeCompleted");
    EXPECT_EQ(TrdCliGetFlags(), 0u);
    EXPECT_TRUE(TrdCliGetPartnerOffer().items.empty());

    Answer(DONE);     // of nothing
    EXPECT_TRUE(TrdCliCancel());
    EXPECT_EQ(Events(), "");
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(TrdCli, NothingIsLeftOfASessionThatWasCancelled)
{
    for (const Result result : {DONE, ENDED})
    {
        Receive(In::TradeStarted{.partner = MIRA});
        Offer(THING);
        Events();
        EXPECT_TRUE(TrdCliCancel());
        ForgetSent();
        Answer(result);
        EXPECT_EQ(Events(), "TradeItemWithdrawn TradeEnded") << result;
        EXPECT_TRUE(TrdCliGetOwnOffer().items.empty());
        EXPECT_EQ(TrdCliGetFlags(), 0u);
    }
}

TEST_F(TrdCli, EndsAfterTheAnswerThatItWaitsFor)
{
    EXPECT_TRUE(TrdCliOfferItem(THING, 2));
    EXPECT_FALSE(TrdCliCancel());
    ForgetSent();
    Answer(DONE);
    Sent<Out::TradeCancel>();
    Events();
    Answer(DONE);
    EXPECT_EQ(Events(), "TradeItemWithdrawn TradeEnded");
    EXPECT_EQ(TrdCliGetFlags(), 0u);
}

// The server may have counted it for the offer that came meanwhile.
TEST_F(TrdCli, AnAcceptanceThatCrossedAChangeIsTakenBack)
{
    TrdCliSubmitOffer(0);
    Answer(DONE);
    for (const bool isCrossed : {false, true})
    {
        Receive(In::TradePartnerGold{.gold = 50});
        EXPECT_TRUE(TrdCliAccept());
        ForgetSent();
        if (isCrossed)
        {
            Receive(In::TradePartnerCleared{});
            Receive(In::TradePartnerGold{.gold = 1});
        }
        Answer(DONE);
        EXPECT_EQ(IsAnythingSent(), isCrossed);
    }
    Sent<Out::TradeRetractAcceptance>();
    Answer(DONE);
    EXPECT_EQ(TrdCliGetFlags(), TRADE_OPEN);
}
