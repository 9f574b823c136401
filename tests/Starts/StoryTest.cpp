// What file servers cost a player over several evenings, beside what the best of them would cost him alone. The script "stories"
// plays hundreds of them, and compares two clients.
#include "Base/rtl/Log.h"
#include "Starts/Scenario.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <random>
#include <sstream>

namespace
{
struct Cost
{
    double seconds = 0;     // in front of the splash and of loading screens
    uint32_t vain = 0;      // sessions in which he doesn't get to where he wants
};

// Between sessions, the deeds have a space, or a plus where a new version comes out.
Cost Play(Scenario story)
{
    constexpr uint32_t MOST_STARTS = 3;
    constexpr double HOUR = 3600;
    const FreshMachine machine(true);
    Cost cost;
    for (std::string left = story.deeds; !left.empty();)
    {
        const size_t end = std::min(left.find_first_of(" +"), left.size());
        story.deeds = left.substr(0, end);
        bool hasPlayed = false;
        for (uint32_t starts = 0; starts < MOST_STARTS && !hasPlayed; ++starts)
        {
            const Outcome outcome = Start(story, PlayAll);
            cost.seconds += outcome.hasEnded ? outcome.seconds + outcome.waited : HOUR;
            hasPlayed = outcome.hasEnded && outcome.hasPlayed;
        }
        cost.vain += !hasPlayed;
        story.state += end < left.size() && left[end] == '+';
        left.erase(0, end + 1);
    }
    return cost;
}

Cost PlayAlone(Scenario story)
{
    story.servers.resize(1);
    story.servers[0].faults.clear();
    return Play(story);
}

// The first servers are sound, and the best of them stands in front.
Scenario MakeStory(uint32_t seed, uint32_t badServers, uint32_t speed)
{
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    const auto oneOf = [&](const auto& list) { return list[below(std::size(list))]; };
    constexpr uint32_t LATENCIES[] = {5, 20, 60, 120, 200};
    constexpr uint32_t FORGED_SIZES[] = {1000, 20000, 300000, 2900000, 8000000}, SIZES[] = {0, 20000, 300000, ~0u};
    constexpr uint32_t SPEEDS[] = {100, 2000, 18000, 50000, 200000};
    constexpr std::string_view DEEDS = "01234567wpn";

    Scenario story = {.speed = speed};
    for (uint32_t state = 0; state < STATES; ++state)
        for (uint32_t sessions = 1 + below(3); sessions > 0; --sessions)
        {
            for (uint32_t deeds = 1 + below(4); deeds > 0; --deeds)
                story.deeds += oneOf(DEEDS);
            story.deeds += sessions > 1 ? " " : state + 1 < STATES ? "+" : "";
        }

    for (uint32_t sound = badServers ? 1 + below(3) : 2 + below(2); sound > 0; --sound)
        story.servers.push_back({below(12), oneOf(LATENCIES)});
    std::ranges::sort(story.servers, {}, &Traits::latency);
    if (!below(3))     // the line breaks
        story.servers[0].faults = {{static_cast<Step>(TABLE + below(6)), HANGS_UP_AMID, below(20), 1}};

    for (uint32_t bad = 0; bad < badServers; ++bad)
    {
        Traits one = {below(12), oneOf(LATENCIES)};
        if (bad && !below(3))     // they may belong together
            one.faults = story.servers.back().faults;
        else
            for (uint32_t faults = 1 + below(2); faults > 0; --faults)
            {
                const auto step = static_cast<Step>(below(CANCEL));
                Fault fault = {step, oneOf(DeedsAt(step)), below(3) ? 0 : below(20)};
                if (step >= TABLE && below(2))
                {
                    fault.deed = below(2) ? FORGES : TIRES;
                    fault.size = fault.deed == FORGES ? oneOf(FORGED_SIZES) : oneOf(SIZES);
                    fault.speed = oneOf(SPEEDS);
                }
                one.faults.push_back(fault);
            }
        story.servers.push_back(one);
    }
    return story;
}

// What happens where that costs nearly as much, with as little as possible.
void Tell(const Scenario& story)
{
    constexpr double NEARLY = 0.8;
    const auto more = [](const Scenario& one) { return Play(one).seconds - PlayAlone(one).seconds; };
    const double least = NEARLY * more(story);
    const Scenario smallest =
        Reduce(story, "costs", [&](const Scenario& one) { return more(one) >= least ? "costs" : ""; });
    LogAddSink(TraceLog);
    const double seconds = Play(smallest).seconds;
    LogRemoveSink(TraceLog);
    std::cout << seconds << " s, and " << PlayAlone(smallest).seconds << " s with the best server alone: " << smallest
              << std::endl;
}
}

TEST(Stories, DISABLED_Cost)
{
    const char* const given = std::getenv("KY_STORIES");
    ASSERT_TRUE(given) << "the first seed, how many, the number of bad servers, and the speed of the player's line";
    uint32_t first = 0, count = 0, badServers = 0, speed = 0;
    std::istringstream(given) >> first >> count >> badServers >> speed;
    if (count == 0)
        return Tell(MakeStory(first, badServers, speed));
    for (uint32_t seed = first; seed < first + count; ++seed)
    {
        const Scenario story = MakeStory(seed, badServers, speed);
        const Cost alone = PlayAlone(story), cost = Play(story);
        std::cout << "story " << seed << ' ' << cost.seconds << ' ' << alone.seconds << ' ' << cost.vain << std::endl;
    }
}
