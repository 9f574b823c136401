// Starts of the client where one file server is honest, and others do what they like: the player must get in.
#include "Starts/Scenario.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
// ------------------------------------------------------------------------------------------------ what must hold

struct Limits
{
    double first = 900;     // seconds; some servers send just enough not to be left for minutes
    double next = 70;       // among the same servers, once it is known which one is of use
};

std::string Judge(const Outcome& outcome, double mostSeconds, int leastState)
{
    return !outcome.hasEnded                   ? "never ends, or crashes"
           : !outcome.isGenuine                ? "leaves forged files"
           : !outcome.goesOn                   ? "doesn't lead to the log-in"
           : outcome.isOutdated                ? "has an old program again and again"
           : outcome.state < leastState        ? "leads to older files"
           : outcome.seconds > mostSeconds     ? "takes " + std::to_string(outcome.seconds) + " s"
           : outcome.secondsMore > mostSeconds ? "takes " + std::to_string(outcome.secondsMore) + " s after the log-in"
           : outcome.mostSent > 8              ? "fetches a file again and again"
                                               : "";
}

// Who is told that the game is old, or can't connect, starts it anew, and so does who has no patience.
Outcome StartUntilIn(const Scenario& scenario)
{
    Outcome outcome;
    for (uint32_t starts = 0; starts < 10 && (!outcome.goesOn || outcome.isOutdated); ++starts)
    {
        outcome = Start(scenario);
        outcome.goesOn &= outcome.secondsMore * 1000 < scenario.patience;
    }
    return outcome;
}

// Empty when all is well.
std::string Play(const Scenario& scenario, const Limits& limits)
{
    const FreshMachine machine;
    const Traits& honest = scenario.servers[0];
    const auto startAlone = [&](int state) {
        return Start({.state = static_cast<uint32_t>(state), .servers = {{honest.name, honest.latency}}});
    };
    if (scenario.before >= 0)
        startAlone(scenario.before);

    g_lasting.publishedAt = scenario.publishedAt;
    const int before = std::max(scenario.before, 0);
    if (const std::string fault = Judge(StartUntilIn(scenario), limits.first, before); !fault.empty())
        return "the start " + fault;
    g_lasting.publishedAt = 0;
    if (scenario.publishedAt)     // perhaps nobody had heard of it then
        Start(scenario);
    if (const std::string fault = Judge(StartUntilIn(scenario), limits.next, before); !fault.empty())
        return "the next start " + fault;
    if (const std::string fault =
            Judge(startAlone(static_cast<int>(scenario.state)), 20, static_cast<int>(scenario.state));
        !fault.empty())
        return "the start with the honest server alone " + fault;
    return "";
}

class AnyStarts : public testing::TestWithParam<uint32_t>
{
};
}

TEST(Starts, GetPastRareMixtures)
{
    const struct
    {
        const char* what;
        Scenario scenario;
        Limits limits;
    } cases[] = {
        {"one doesn't answer, and the sound one is of its group",
         {-1, 1, 0, {{9, 20}, {1, 1, {{CONNECT, SILENT}}}}},
         {.next = 2}},
        {"two don't answer, and the sound one is far away",
         {-1, 1, 0, {{0, 250}, {2, 1, {{CONNECT, SILENT}}}, {2, 1, {{CONNECT, SILENT}}}}},
         {.next = 2}},
        {"two speak of a program that nobody has, and the quickest skips files",
         {-1,
          1,
          0,
          {{7, 400},
           {3, 400, {{ANNOUNCE, HIGHER_PROGRAM}}},
           {0, 400, {{ANNOUNCE, HIGHER_PROGRAM}}},
           {6, 1, {{CONTENT, SKIPS}}}}},
         {}},
        {"one speaks of a program that nobody has, and the sound one is slow to connect",
         {-1, 1, 0, {{6, 400, {{CONNECT, SLOW}}}, {1, 5, {{ANNOUNCE, HIGHER_PROGRAM}, {TABLE, DAMAGED}}}}},
         {.first = 20}},
        {"there is a new program, one speaks of a newer table with the old one, and the sound one is slow to connect",
         {0, 2, 0, {{6, 100, {{CONNECT, SLOW}}}, {1, 5, {{ANNOUNCE, HIGHER_TABLE}, {TABLE, HANGS_UP}}}}},
         {.first = 20}},
        {"the line to the sound one breaks, and the other one has neither a table nor a program",
         {-1, 2, 0, {{0, 400, {{TABLE, HANGS_UP_AMID, 0, 1}}}, {3, 150, {{TABLE, OLD}, {PROGRAM, DAMAGED}}}}},
         {}},
        {"a file comes damaged, and then there is a newer version",
         {0, 2, 0, {{0, 20}, {1, 1, {{ANNOUNCE, OLD}, {CONTENT, OTHER, 1}}}}},
         {}},
        {"the sound one is slow to announce itself",
         {-1, 2, 0, {{9, 60, {{ANNOUNCE, SLOW}}}, {4, 250, {{CONTENT, OTHER}}}}},
         {}},
        {"the line to the sound one breaks once, and the other one is slow to announce itself",
         {-1, 1, 0, {{7, 20, {{CONTENT, HANGS_UP, 0, 1}}}, {3, 20, {{ANNOUNCE, SLOW}}}}},
         {.next = 2}},
        {"all names lead to one at first that sends next to nothing",
         {-1, 1, 0, {{0, 20, {{LOOKUP, ELSEWHERE, 0, 1}}}, {1, 1, {{LOOKUP, ELSEWHERE, 0, 1}, {CONTENT, TRICKLES}}}}},
         {.first = 130}},
        {"all names lead to the network's own log-in page at first",
         {-1, 1, 0, {{0, 20, {{LOOKUP, ELSEWHERE, 0, 1}}}, {1, 1, {{LOOKUP, ELSEWHERE, 0, 1}, {ANNOUNCE, HANGS_UP}}}}},
         {}},
        {"the line to the sound one breaks once, and the other one has another address each time",
         {-1, 1, 0, {{0, 250, {{CONTENT, HANGS_UP, 0, 1}}}, {3, 1, {{LOOKUP, MOVES}, {ANNOUNCE, SILENT}}}}},
         {.next = 2}},
        {"the sound one is slower, and the other one has another address each time",
         {-1, 2, 0, {{5, 60}, {8, 5, {{LOOKUP, MOVES}, {TABLE, SKIPS}}}}},
         {}},
        {"the network lets only port 80 through, and the player waits for 20 seconds at most",
         {-1,
          1,
          0,
          {{3, 250, {{CONNECT, ONLY_80}}}, {0, 60, {{CONNECT, ONLY_80}}}, {4, 5, {{CONNECT, ONLY_80}}}},
          20000},
         {}},
        {"nobody answers at the address of one, and the player waits for 15 seconds at most",
         {-1,
          1,
          0,
          {{4, 20, {{LOOKUP, SILENT, 0, 1}}}, {10, 5, {{CONTENT, TRICKLES}}}, {10, 5, {{CONNECT, SILENT}}}},
          15000},
         {}},
        {"the sound one has another address each time, and two are silent",
         {-1, 2, 0, {{6, 400, {{LOOKUP, MOVES}}}, {2, 250, {{TABLE, SILENT}}}, {10, 150, {{TABLE, SILENT}}}}},
         {.next = 200}},
        {"a new version comes out while one sends next to nothing, so that the start begins anew",
         {-1, 2, 700, {{5, 20}, {8, 5, {{CONTENT, TRICKLES}}}}},
         {.first = 130}},
        {"the sound one has another address each time, and the quicker one has the old version",
         {-1, 2, 0, {{7, 250, {{LOOKUP, MOVES}}}, {11, 20, {{ANNOUNCE, OLD}}}}},
         {}},
        {"seven have a damaged table",
         {-1,
          2,
          0,
          {{0, 400},
           {1, 1, {{TABLE, DAMAGED}}},
           {2, 1, {{TABLE, DAMAGED}}},
           {3, 1, {{TABLE, DAMAGED}}},
           {4, 1, {{TABLE, DAMAGED}}},
           {5, 1, {{TABLE, DAMAGED}}},
           {6, 1, {{TABLE, DAMAGED}}},
           {7, 1, {{TABLE, DAMAGED}}}}},
         {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Play(c.scenario, c.limits), "") << c.what;
}

// Who doesn't wait until the client takes another server would else never get in.
TEST(Starts, BeginWithAnotherServerWhereThePlayerHasGivenUp)
{
    const struct
    {
        Deed deed;
        uint32_t patience;
    } cases[] = {{TRICKLES, 5500}, {HANGS_UP, 8000}};
    for (const auto& c : cases)
    {
        const FreshMachine machine;
        const Scenario scenario = {.servers = {{0, 250}, {1, 60, {{CONTENT, c.deed, 3}}}}, .patience = c.patience};
        const double first = Start(scenario).secondsMore;
        EXPECT_EQ(first * 1000 >= c.patience, c.deed == TRICKLES) << "a broken line is noticed at once";
        EXPECT_LT(Start(scenario).secondsMore, 1.5) << c.deed;
    }
}

// Each map would else take as long.
TEST(Starts, GoOnWithAnotherServerOnceOneHasKeptThePlayerWaiting)
{
    for (const uint32_t from : {0, 3})     // before the log-in, or after it
    {
        const FreshMachine machine;
        Scenario scenario = {.servers = {{0, 250}, {1, 60, {{CONTENT, SLOW, from}}}}};
        const Outcome first = Start(scenario);
        EXPECT_GE(from ? first.secondsMore : first.seconds, 5);
        EXPECT_LT(from ? first.seconds : first.secondsMore, 3);
        scenario.state = 1;
        const Outcome next = Start(scenario);
        EXPECT_LT(next.seconds, 3);
        EXPECT_LT(next.secondsMore, 3);
    }
}

// They take turns, so either may come first.
TEST(Starts, BeginWithTheNearServerOfAGroupOnceTheFarOneIsKnown)
{
    const FreshMachine machine;
    const Scenario scenario = {.servers = {{2, 5}, {6, 200}}};
    std::vector<double> seconds;
    for (int start = 0; start < 10; ++start)
        seconds.push_back(Start(scenario).seconds);
    const auto isFar = [](double one) { return one > 0.5; };
    EXPECT_EQ(std::ranges::count_if(seconds, isFar), 1) << testing::PrintToString(seconds);
}

TEST(Starts, WaitForNoServerWhoseNameLeadsElsewhereNow)
{
    const FreshMachine machine;
    const Scenario scenario = {
        .servers = {{0, 60, {{LOOKUP, MOVES}}}, {1, 50, {{LOOKUP, MOVES}, {CONTENT, HANGS_UP, 0, 1}}}}};
    Start(scenario);
    EXPECT_LT(Start(scenario).seconds, 2);
}

// The sound server has hung up because of it.
TEST(Starts, BeginWithTheSoundServerAfterANewVersionCameOut)
{
    const FreshMachine machine;
    g_lasting.publishedAt = 2600;     // the splash is over, but the game still fetches files
    const Scenario scenario = {.state = 1, .servers = {{0, 250}, {1, 400, {{CONTENT, SLOW}}}}};
    EXPECT_TRUE(Start(scenario).isOutdated);
    const Outcome next = Start(scenario);
    EXPECT_LT(next.seconds + next.secondsMore, 4);
}

TEST(Starts, DontWaitLongForAServerThatHasDoneWellAndIsSilentNow)
{
    for (const Fault fault : {Fault{CONNECT, SILENT}, Fault{ANNOUNCE, SILENT}})
    {
        const FreshMachine machine;
        Start({.servers = {{0, 250}, {1, 5, {{CONTENT, TRICKLES}}}}});
        const Scenario scenario = {.servers = {{0, 250, {fault}}, {1, 5}}};
        for (const double most : {6, 6, 1})
            EXPECT_LT(Start(scenario).seconds, most);
    }
}

// The fewer there are in a group, the more often each is tried meanwhile: a sound one that is alone would come last.
TEST(Starts, DontBlameServersWhileTheNetworkIsAway)
{
    constexpr uint32_t CONNECTS = 200, SECONDS_BETWEEN = 10;
    const FreshMachine machine;
    Scenario scenario = {.servers = {{1, 250, {{CONNECT, REFUSES, 0, CONNECTS}}}}};
    for (const uint32_t name : {0, 3, 4, 5})
        scenario.servers.push_back({name, 60, {{CONNECT, REFUSES, 0, CONNECTS / 2}, {CONTENT, TRICKLES}}});
    const Outcome outcome = Start(scenario);
    EXPECT_LT(outcome.seconds + outcome.secondsMore, CONNECTS * SECONDS_BETWEEN + 100);
}

TEST_P(AnyStarts, GetPastOtherServers)
{
    TryScenarios(GetParam(), [](const Scenario& scenario) { return Play(scenario, {}); });
}
INSTANTIATE_TEST_SUITE_P(Seeds, AnyStarts, testing::Range(0u, 4u));
