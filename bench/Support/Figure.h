// Figures of the benchmarks: a routine of ours beside a fair rival, on the same data in the same run.
//
// The machines are shared and noisy, so both run in turn, several rounds, and the ratio is the median of the
// rounds' ratios.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <utility>
#include <vector>

// Keeps the compiler from leaving out work whose result nobody reads.
template <typename T>
inline void Keep(const T& value)
{
    asm volatile("" : : "r,m"(value) : "memory");
}

// A wrong answer has no speed, and a figure that is left out would not be missed: either ends the run.
inline void Require(bool ok, const char* what)
{
    if (ok)
        return;
    std::fprintf(stderr, "The benchmark failed: %s\n", what);
    std::_Exit(1);
}

inline double Median(std::vector<double> values)
{
    std::nth_element(values.begin(), values.begin() + static_cast<long>(values.size() / 2), values.end());
    return values[values.size() / 2];
}

enum class Better
{
    HIGHER,
    LOWER
};

// Prints one figure. The ratio is ours against the rival's; the goal says what it must reach.
inline void PrintFigure(const char* name, double ours, double rival, const char* unit, double ratio, double goal,
                        Better better)
{
    const bool reached = better == Better::HIGHER ? ratio >= goal : ratio <= goal;
    std::printf("%s: ours %.3g %s, rival %.3g %s, ratio %.2f (goal %s %.2f)%s\n", name, ours, unit, rival, unit, ratio,
                better == Better::HIGHER ? "at least" : "at most", goal, reached ? "" : " SHORT");
    std::fflush(stdout);
}

// A figure of what must not happen at all. Its ratio is our count itself.
inline void PrintNone(const char* name, size_t ours, size_t rival, const char* unit)
{
    const auto count = static_cast<double>(ours);
    PrintFigure(name, count, static_cast<double>(rival), unit, count, 0, Better::LOWER);
}

template <clockid_t CLOCK>
struct RunClock
{
    static std::chrono::nanoseconds now()
    {
        timespec time;
        clock_gettime(CLOCK, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    }
};
// Counts the time that all threads of the process run, for work that leaves some of it to other threads.
using ProcessorClock = RunClock<CLOCK_PROCESS_CPUTIME_ID>;
// Counts the time of the calling thread, for a frame that others may help with while it waits for them.
using ThreadClock = RunClock<CLOCK_THREAD_CPUTIME_ID>;

// Seconds that a single call takes.
template <typename Clock = std::chrono::steady_clock, typename Work>
double SecondsOf(Work&& work)
{
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// Seconds that one call of the procedure takes, over enough calls to be measured.
template <typename Clock = std::chrono::steady_clock, typename Work>
double SecondsPerCall(Work&& work, double leastSeconds = 0.02)
{
    for (size_t calls = 1;; calls *= 2)
    {
        const auto start = Clock::now();
        for (size_t i = 0; i < calls; ++i)
            work();
        const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
        if (seconds >= leastSeconds)
            return seconds / static_cast<double>(calls);
    }
}

// Measures both in turn and prints how much faster ours is: the goal is the least speed-up,
// so 1.5 asks that ours takes two thirds of the rival's time and 0.5 lets it take twice as long.
template <typename Clock = std::chrono::steady_clock, typename Ours, typename Rival>
void CompareSpeed(const char* name, double goal, Ours&& ours, Rival&& rival, int rounds = 7)
{
    std::vector<double> ourTimes, rivalTimes, ratios;
    for (int round = 0; round < rounds; ++round)
    {
        ourTimes.push_back(SecondsPerCall<Clock>(ours));
        rivalTimes.push_back(SecondsPerCall<Clock>(rival));
        ratios.push_back(rivalTimes.back() / ourTimes.back());
    }
    PrintFigure(name, Median(ourTimes) * 1e6, Median(rivalTimes) * 1e6, "us", Median(ratios), goal, Better::HIGHER);
}

// A benchmark registers itself:  BENCH(HashTable) { CompareSpeed("hash table, find", 1.5, ...); }
struct BenchCase
{
    BenchCase(const char* name, void (*run)());
    const char* name;
    void (*run)();
    BenchCase* next;
};

#define BENCH(name)                                                                                                    \
    static void Bench##name();                                                                                         \
    static BenchCase s_bench##name(#name, Bench##name);                                                                \
    static void Bench##name()
