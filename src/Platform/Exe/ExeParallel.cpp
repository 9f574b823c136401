#include "Platform/Exe/ExeParallel.h"

#include "Platform/Exe/ExeThread.h"
#include "Win/Kernel.h"
#include "Win/Sleepers.h"
#include "Win/System.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>
#include <utility>
#include <vector>

namespace
{
using Clock = std::chrono::steady_clock;

constexpr uint32_t MOST_HELPERS = 7;     // what is shared out is seldom worth more

// To wake a thread takes longer than many a call. So helpers stay awake for a moment: much of this work comes in rows.
constexpr std::chrono::microseconds AWAKE{500};

struct Job
{
    const std::function<void(uint32_t)>& work;
    const uint32_t count;
    std::atomic<uint32_t> next = 0;

    void Help()
    {
        for (uint32_t i = next++; i < count; i = next++)
            work(i);
    }
};

struct State
{
    std::atomic<bool> isTaken = false;     // by somebody whose work it is
    std::atomic<Job*> job = nullptr;
    std::atomic<uint32_t> inside = 0;     // helpers that may hold the job: they count themselves before they take it

    WinSleepers idle;
    std::atomic<uint32_t> awake = 0;     // helpers that look for work by themselves
    std::atomic<bool> ends = false;
    std::vector<HANDLE> helpers;

    std::atomic<uint32_t> crew = 0;     // how many of them may help now
    Clock::time_point rested;           // when the others may, too
};

State& GetState()
{
    static State& state = *new State;     // threads may still use it when the program ends
    return state;
}

// Who may not doesn't even count himself: the caller waits for all who are counted.
bool MayHelp(const State& state)
{
    return state.job && state.inside < state.crew;
}

bool HelpOnce(State& state)
{
    if (!MayHelp(state))
        return false;
    Job* const job = ++state.inside <= state.crew ? state.job.load() : nullptr;
    if (job)
    {
        job->Help();
        state.job = nullptr;     // all of it is taken, and nobody else needs to look
    }
    --state.inside;
    return job;
}

uint32_t HelperMain(ExeThreadRecord*)
{
    State& state = GetState();
    while (!state.ends)
    {
        ++state.awake;
        for (Clock::time_point last = Clock::now(); Clock::now() - last < AWAKE;)
            if (HelpOnce(state))
                last = Clock::now();
        --state.awake;
        state.idle.SleepUntil([&] { return state.ends || MayHelp(state); });
    }
    return 0;
}

void StartHelpers(State& state)
{
    SYSTEM_INFO machine;
    GetSystemInfo(&machine);
    const uint32_t count = std::min<uint32_t>(machine.dwNumberOfProcessors - 1, MOST_HELPERS);
    while (state.helpers.size() < count)
        state.helpers.push_back(ExeThreadCreate(HelperMain, nullptr, u"ExeHelper"));
    state.crew = count;
}

void ResizeCrew(State& state, size_t size, Clock::time_point now)
{
    constexpr std::chrono::milliseconds REST{50};
    state.crew = static_cast<uint32_t>(std::min(size, state.helpers.size()));
    state.rested = now + REST;
}

// Where other programs want the processors, too, a helper can lose its own in the middle of a call, and all wait until it has
// one again: for much longer than the work takes alone. Then half of the helpers rest for a while.
void JudgeCrew(State& state, Clock::duration worked, Clock::duration waited, Clock::time_point now)
{
    constexpr std::chrono::milliseconds USUAL{2};     // less than systems give to anybody at once
    if (waited > std::max<Clock::duration>(worked, USUAL))
        ResizeCrew(state, state.crew / 2, now);
    else if (state.crew < state.helpers.size() && now > state.rested)
        ResizeCrew(state, 2 * state.crew + 1, now);
}
}

void ExeParallelFor(uint32_t count, const std::function<void(uint32_t)>& work)
{
    State& state = GetState();
    Job job{work, count};
    if (count < 2 || state.isTaken.exchange(true))     // whoever has the helpers needs them all
        return job.Help();
    if (state.helpers.empty())
        StartHelpers(state);
    const Clock::time_point begin = Clock::now();
    if (const uint32_t wanted = std::min<uint32_t>(count - 1, state.crew))
    {
        state.job = &job;
        if (const uint32_t awake = state.awake; awake < wanted)
            state.idle.Wake(wanted - awake);
    }
    const Clock::time_point start = Clock::now();
    job.Help();
    const Clock::duration worked = Clock::now() - start;
    state.job = nullptr;
    // Other programs would keep the processor for longer than a call takes, so they get it only after a moment.
    while (state.inside)
        if (Clock::now() - start - worked > AWAKE)
            std::this_thread::yield();
    const Clock::time_point end = Clock::now();
    JudgeCrew(state, worked, end - begin - worked, end);
    state.isTaken = false;
}

void ExeParallelStop()
{
    State& state = GetState();
    state.ends = true;
    state.idle.Wake(MOST_HELPERS);
    for (const HANDLE helper : std::exchange(state.helpers, {}))
    {
        WaitForSingleObject(helper, INFINITE);
        CloseHandle(helper);
    }
    state.ends = false;
}
