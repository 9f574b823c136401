#include "Platform/Exe/ExeSelfTest.h"

#include "Base/rtl/Mem.h"
#include "Platform/Exe/ExeTime.h"
#include "Win/Kernel.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

namespace
{
constexpr int ROUNDS = 1024;     // of one step

// What a sound machine has in a slot's hash after each pass. The slots start alike, so one table serves all.
constexpr uint32_t EXPECTED[ExeSelfTest::PASSES] = {
#include "Platform/Exe/ExeSelfTestWords.inc"
};

uint32_t High(double value)
{
    return static_cast<uint32_t>(std::bit_cast<uint64_t>(value) >> 32);
}

// One step's work. Entries may be the same one under two names, so the order of reads and writes is part of the result.
uint32_t Work(double* entries, uint32_t c)
{
    const auto at = [entries](uint32_t index) -> double& { return entries[index & 0xFFFF]; };
    for (int round = 0; round < ROUNDS; ++round)
    {
        c += 0x10293841;
        double& a = at(c);
        c *= High(a);
        double& b = at(c);
        c ^= High(b);
        double& third = at(c);
        const uint32_t high = High(third);
        a = a + b;
        b = b + third;
        third = third + third;
        c -= high;

        double& d = at(c);
        d = d + a;
        d = (b * a) / (third + b + d + a);
        while (d > 4294967295.0)
            d = d * 0x1p-16;
    }
    return c;
}

// What the process keeps between its calls.
struct Run
{
    ExeSelfTest test;
    double* entries;
    uint32_t steps = 0;
    uint32_t ms = 0;
};
constinit std::optional<Run> s_run;
}

void ExeSelfTest::Step()
{
    double* const entries = m_entries + m_slot * SLOT_ENTRIES;
    const bool fills = m_pass >= PASSES;
    if (fills)
        for (size_t i = SLOT_ENTRIES; i-- > 0;)
            entries[i] = static_cast<double>(i) + 1.0;
    else
    {
        m_hashes[m_slot] = Work(entries, m_hashes[m_slot]);
        m_hasFault = m_hasFault || m_hashes[m_slot] != EXPECTED[m_pass];
        if (m_hasFault)
            return;
    }
    if (++m_slot < SLOTS)
        return;
    m_slot = 0;
    m_pass = fills ? 0 : m_pass + 1;
    if (fills)
        m_hashes = {};
}

bool ExeSelfTestRunFor(uint32_t ms)
{
    if (!s_run)
    {
        auto* entries = static_cast<double*>(
            VirtualAlloc(nullptr, ExeSelfTest::ENTRIES * sizeof(double), MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE));
        if (!entries)
        {
            MemFailOutOfMemory(__FILE__, __LINE__);
            return true;
        }
        s_run.emplace(Run{ExeSelfTest(entries), entries});
    }
    Run& run = *s_run;
    if (run.test.HasFault())
        return false;

    // As many steps as its own speed so far lets it do in the time.
    ExeTime clock;
    ExeTimeStart(&clock);
    const TimeMs start = ExeTimeNow(&clock);
    const uint64_t wanted = run.ms ? uint64_t{ms} * run.steps / run.ms : 1;
    uint32_t steps = 0;
    do
    {
        run.test.Step();
        ++steps;
    } while (steps < wanted && !run.test.HasFault());

    const uint32_t elapsed = ExeTimeNow(&clock) - start;
    if (run.steps + steps < steps || run.ms + elapsed < elapsed)
        run.steps = run.ms = 0;
    run.steps += steps;
    run.ms += elapsed;
    return !run.test.HasFault();
}

void ExeSelfTestRelease()
{
    if (s_run)
        VirtualFree(s_run->entries, 0, MEM_RELEASE);
    s_run.reset();
}
