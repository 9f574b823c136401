#include "Base/rtl/PriQ.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <deque>
#include <memory>
#include <random>
#include <set>

namespace
{
struct Timer
{
    Timer(TimeMs due, uint32_t sequence) : due(due), sequence(sequence) {}
    TimeMs due;
    uint32_t sequence;
    PriQLink link;
};
using Timers = PriQ<Timer, &Timer::link, DueFirst<&Timer::due, &Timer::sequence>>;
}

TEST(PriQ, TimersComeInOrderAlsoWhenTheClockWraps)
{
    Timers queue;
    std::deque<Timer> timers;
    for (const auto& [due, sequence] : {std::pair(0x10u, 1u), {0xFFFFFFF0u, 9u}, {0x10u, 0u}, {0x20u, 2u}})
        queue.Insert(timers.emplace_back(due, sequence));
    for (uint32_t sequence : {9u, 0u, 1u, 2u})
        EXPECT_EQ(queue.Pop()->sequence, sequence);
    EXPECT_EQ(queue.Pop(), nullptr);
}

TEST(PriQ, HoldsWhatASortedSetHolds)
{
    std::mt19937 random(4);
    Timers queue;
    std::set<std::pair<TimeMs, uint32_t>> model;
    std::vector<std::unique_ptr<Timer>> timers;
    for (uint32_t step = 0; step < 20000; ++step)
    {
        if (random() % 5 < 3)
        {
            timers.push_back(std::make_unique<Timer>(random() % 1000, step));
            queue.Insert(*timers.back());
            model.emplace(timers.back()->due, step);
        }
        else if (!timers.empty())
        {
            // From anywhere in the queue, and by the timer's end alone.
            auto& timer = timers[random() % timers.size()];
            model.erase({timer->due, timer->sequence});
            std::swap(timer, timers.back());
            timers.pop_back();
        }
        ASSERT_EQ(queue.Count(), model.size());
        if (!model.empty())
        {
            ASSERT_EQ(queue.First()->sequence, model.begin()->second);
        }
    }
}

TEST(PriQ, RefusesWhatIsQueued)
{
    CheckRecorder checks;
    Timer timer(1, 1);
    Timers queue, other;
    queue.Insert(timer);
    other.Insert(timer);
    other.Remove(timer);
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_EQ(queue.Pop(), &timer);
}
