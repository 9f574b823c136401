#include "Client/ClientRun.h"
#include "Client/Mission/MsCliInt.h"
#include "Events/MissionEvents.h"
#include "Text/TextNames.h"

#include <limits>

namespace
{
using MsCliClocks = ClientRun;
constexpr uint32_t SLOT = 31;
}

TEST_F(MsCliClocks, TheClockCountsDownToItsLimit)
{
    EXPECT_FALSE(MsCliClockGetRemaining());
    Receive(In::CountdownCreate{.caption = Coded(TEXT_GUILD).c_str(), .flags = 1, .elapsedMs = 1000, .limitMs = 60000});
    EXPECT_TRUE(Events<ClockChanged>().back().isBoxed);
    TimeAdvance(4000);
    EXPECT_EQ(MsCliClockGetRemaining(), 55000u);
    EXPECT_EQ(std::u16string(MsCliClockGet()->caption), Coded(TEXT_GUILD));
    Events();

    // Less has passed than the clock shows, never more.
    Receive(In::CountdownCorrect{.elapsedMs = 3000});
    Receive(In::CountdownCorrect{.elapsedMs = 4000});
    EXPECT_EQ(MsCliClockGetRemaining(), 57000u);
    EXPECT_EQ(Events(), "ClockChanged");

    Receive(In::CountdownStop{.elapsedMs = 10000});
    TimeAdvance(4000);
    EXPECT_EQ(MsCliClockGetRemaining(), 50000u);
    Receive(In::CountdownCreate{.limitMs = 100});
    EXPECT_EQ(Events(), "ClockRemoved ClockChanged");
    TimeAdvance(4000);
    EXPECT_EQ(MsCliClockGetRemaining(), 0u);
    Receive(In::CountdownCreate{});
    TimeAdvance(4000);
    EXPECT_EQ(MsCliClockGetRemaining(), 4000u);
}

TEST_F(MsCliClocks, BarsFillByThemselves)
{
    Receive(In::ProgressCreate{.slot = SLOT, .kind = 255, .rate = 0.25f, .fraction = 0.5f, .a = 3});
    MsCliProgressUpdate(1);
    EXPECT_EQ(MsCliProgressGet(SLOT)->fraction, 0.75f);
    EXPECT_EQ(MsCliProgressGet(SLOT)->kind, -1);
    MsCliProgressUpdate(100);
    EXPECT_EQ(MsCliProgressGet(SLOT)->fraction, 1.0f);
    Receive(In::ProgressSet{.slot = SLOT, .rate = -1, .fraction = 0.5f});
    MsCliProgressUpdate(100);
    EXPECT_EQ(MsCliProgressGet(SLOT)->fraction, 0.0f);

    static bool s_isThere;
    Heard::Answer<ProgressRemoved>([](ProgressRemoved& in) { s_isThere = MsCliProgressGet(in.slot).has_value(); });
    Receive(In::ProgressRemove{.slot = SLOT});
    EXPECT_TRUE(s_isThere);
    EXPECT_FALSE(MsCliProgressGet(SLOT));
}

TEST_F(MsCliClocks, BarsWithoutSenseAreRefused)
{
    constexpr float NAN_VALUE = std::numeric_limits<float>::quiet_NaN();
    Receive(In::ProgressCreate{.slot = SLOT, .rate = NAN_VALUE});
    Receive(In::ProgressCreate{.slot = 32});
    Receive(In::ProgressSet{.slot = SLOT});
    EXPECT_EQ(Events(), "");
    Receive(In::ProgressCreate{.slot = SLOT, .fraction = 0.5f});
    Receive(In::ProgressCreate{.slot = SLOT, .fraction = 0.1f});
    Receive(In::ProgressSet{.slot = SLOT, .rate = 1, .fraction = NAN_VALUE});
    EXPECT_EQ(Events(), "ProgressAdded");
    EXPECT_EQ(MsCliProgressGet(SLOT)->fraction, 0.5f);
}

// --- Lists that are asked for ---

TEST_F(MsCliClocks, MatchesAreListedForAWhile)
{
    In::MatchEntry match{.match = 8, .a = 1};
    match.teams.Assign(std::array{In::MatchEntry::Entry{{1, 2, 3, 4, 5, 6, 7}, 8, 9, u"Mira"}});
    MsCliObserveRequestList();
    Sent<Out::MatchesAsk>();
    Receive(match);
    EXPECT_EQ(MsCliObserveGetCount(), 0u);
    Receive(In::MatchesEnd{});
    ASSERT_TRUE(MsCliObserveFind(8));
    EXPECT_EQ(MsCliObserveFind(8)->teams.at(0).values[8], 9u);
    Events();

    TimeAdvance(14000);
    MsCliObserveRequestList();
    EXPECT_EQ(Events(), "MatchesListed");
    TimeAdvance(1000);
    MsCliObserveRequestList();
    Sent<Out::MatchesAsk>();
    MsCliObserveMatch(8);
    Sent<Out::MatchObserve>();
    Receive(In::MatchesEnd{});
    MsCliObserveMatch(8);
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(MsCliClocks, FeatsAreKeptForAMinute)
{
    constexpr uint32_t SET = 300, CATEGORY = 2;
    const auto list = [&](uint32_t score)
    {
        Receive(In::Feat{.set = SET, .category = CATEGORY, .position = 5, .score = score, .name = u"Mira"});
        Receive(In::FeatsEnd{.set = SET, .category = CATEGORY});
    };
    list(10);
    EXPECT_EQ(MsCliFeatGet(SET, CATEGORY, 5)->score, 10u);
    EXPECT_FALSE(MsCliFeatGet(SET, CATEGORY, 4));
    TimeAdvance(59000);
    MsCliFeatRequest(SET, CATEGORY);
    EXPECT_FALSE(IsAnythingSent());
    TimeAdvance(1000);
    MsCliFeatRequest(SET, CATEGORY);
    Sent<Out::FeatsAsk>();
    list(11);
    EXPECT_EQ(MsCliFeatGet(SET, CATEGORY, 5)->score, 11u);
    Receive(In::FeatsEnd{.set = SET, .category = CATEGORY});
    EXPECT_FALSE(MsCliFeatGet(SET, CATEGORY, 5));
}
