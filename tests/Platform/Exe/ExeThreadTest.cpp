#include "Platform/Exe/ExeThread.h"
#include "Base/rtl/Prop.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Exe/ExeTimer.h"
#include "Support/CheckRecorder.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <vector>

namespace
{
// Ends every thread of the layer after the test.
class Exe : public testing::Test
{
protected:
    void TearDown() override
    {
        ExeShutdown();
        EXPECT_EQ(ExeGetStat(ExeStat::THREADS_RUNNING), 0u);
    }
};
using ExeTimers = Exe;
using ExeThreads = Exe;

bool WaitUntil(const std::function<bool()>& done)
{
    for (int i = 0; i < 30000 && !done(); ++i)
        ExeSleep(1);
    return done();
}

constinit std::atomic<int> s_polls = 0;
constinit std::atomic<int> s_polling = 0;
constinit std::atomic<int> s_mostPolling = 0;

uint32_t CountPolls(TimeMs, uint32_t workerId)
{
    EXPECT_TRUE(workerId == 1 || workerId == 2);
    s_mostPolling = std::max(s_mostPolling.load(), ++s_polling);
    EXPECT_TRUE(ExeCanWait());
    ExeSleep(0);
    --s_polling;
    return ++s_polls % 3 ? 0 : 1;
}
}

TEST_F(ExeThreads, OneWorkerAtATimePolls)
{
    s_polls = s_mostPolling = 0;
    ExeTimerAddPollProc(CountPolls);
    EXPECT_TRUE(WaitUntil([] { return s_polls > 500; }));
    ExeTimerRemovePollProc(CountPolls);
    EXPECT_EQ(s_mostPolling, 1);
}

TEST_F(ExeThreads, AStopBeforeTheRunIsNotLost)
{
    ExeStop();
    ExeEnsureStarted();
    ExeRun();
}

TEST_F(ExeThreads, HaveNamesParametersAndResults)
{
    int value = 0;
    const HANDLE thread = ExeThreadCreate(
        [](ExeThreadRecord* record)
        {
            *static_cast<int*>(record->parameter) = record->name[14] == u'g' && record->name[15] == 0;
            return 17u;
        },
        &value, u"A name too long for it");
    WaitForSingleObject(thread, INFINITE);
    DWORD code = 0;
    GetExitCodeThread(thread, &code);
    CloseHandle(thread);
    EXPECT_EQ(code, 17u);
    EXPECT_EQ(value, 1);
}

// ------------------------------------------------------------------------------------------------ clocks

TEST(ExeTimeTest, FollowsTheMillisecondsAndNeverRunsBack)
{
    ExeTime clock;
    ExeTimeStart(&clock);
    TimeMs last = ExeTimeNow(&clock);
    for (int i = 0; i < 200; ++i)
    {
        if (i % 50 == 49)
            clock.baseCount += i * 100'000'000ull;     // the counter jumps
        const TimeMs now = ExeTimeNow(&clock);
        EXPECT_GE(TimeDiff(now, last), 0);
        EXPECT_LE(std::abs(TimeDiff(now, ExeTimeGetMs())), 101);
        last = now;
    }
}

// ------------------------------------------------------------------------------------------------ timers

namespace
{
struct Call
{
    std::vector<uintptr_t>* calls;
    uintptr_t name;
    int32_t next;
    std::atomic<int> count = 0;
};

int32_t NoteCall(uintptr_t parameter)
{
    auto* call = reinterpret_cast<Call*>(parameter);
    call->calls->push_back(call->name);
    ++call->count;
    return call->next;
}
}

// The clock passes both of its wraps; a comparison of plain numbers would call these timers in another order.
TEST_F(ExeTimers, FireInOrderAcrossTheWrapsOfTheClock)
{
    for (const TimeMs start : {0x7FFFFFF0u, 0xFFFFFFF0u})
    {
        ExeTimeSetMs(start);
        std::vector<uintptr_t> calls;
        Call late{&calls, 3, EXE_TIMER_STOP}, early{&calls, 1, EXE_TIMER_STOP}, middle{&calls, 2, EXE_TIMER_STOP};
        std::array<ExeTimerRec*, 3> timers;
        ExeTimerCreate(&timers[0], NoteCall, 90, reinterpret_cast<uintptr_t>(&late), nullptr);
        ExeTimerCreate(&timers[1], NoteCall, 2, reinterpret_cast<uintptr_t>(&early), nullptr);
        ExeTimerCreate(&timers[2], NoteCall, 45, reinterpret_cast<uintptr_t>(&middle), nullptr);
        EXPECT_TRUE(WaitUntil([&] { return late.count > 0; }));
        for (ExeTimerRec* timer : timers)
            ExeTimerDestroy(timer, EXE_TIMER_WAIT);
        EXPECT_EQ(calls, (std::vector<uintptr_t>{1, 2, 3}));
    }
}

TEST_F(ExeTimers, RepeatStopAndMoveOnlyEarlier)
{
    std::vector<uintptr_t> calls;
    Call repeated{&calls, 1, 1}, resting{&calls, 2, EXE_TIMER_STOP};
    ExeTimerRec* timer;
    ExeTimerRec* rest;
    ExeTimerCreate(&timer, NoteCall, 0, reinterpret_cast<uintptr_t>(&repeated), nullptr);
    ExeTimerCreate(&rest, NoteCall, EXE_TIMER_STOP, reinterpret_cast<uintptr_t>(&resting), nullptr);
    EXPECT_TRUE(WaitUntil([&] { return repeated.count > 5; }));
    EXPECT_EQ(resting.count, 0);

    ExeTimerSet(rest, 60'000, 0);
    ExeTimerSet(rest, 5, EXE_TIMER_ONLY_EARLIER);
    ExeTimerSet(rest, 60'000, EXE_TIMER_ONLY_EARLIER);
    EXPECT_TRUE(WaitUntil([&] { return resting.count > 0; }));
    ExeTimerDestroy(timer, EXE_TIMER_WAIT);
    const int count = repeated.count;
    ExeTimerDestroy(rest, EXE_TIMER_WAIT);
    ExeSleep(5);
    EXPECT_EQ(repeated.count, count);
}

// Many threads make and destroy timers that use their memory: none may run after its destruction.
TEST_F(ExeTimers, DontRunOnceDestroyed)
{
    struct Owner
    {
        std::atomic<bool> isAlive = true;
    };
    const auto body = [](ExeThreadRecord*)
    {
        for (int i = 0; i < 200; ++i)
        {
            auto owner = std::make_unique<Owner>();
            ExeTimerRec* timer;
            ExeTimerCreate(
                &timer,
                [](uintptr_t parameter)
                {
                    EXPECT_TRUE(reinterpret_cast<Owner*>(parameter)->isAlive);
                    return 0;
                },
                i % 3, reinterpret_cast<uintptr_t>(owner.get()), nullptr);
            if (i % 20 == 0)
                ExeSleep(2);
            ExeTimerDestroy(timer, EXE_TIMER_WAIT);
            owner->isAlive = false;
        }
        return 0u;
    };
    HANDLE threads[4];
    for (HANDLE& thread : threads)
        thread = ExeThreadCreate(body, nullptr, u"Owner");
    for (const HANDLE thread : threads)
    {
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
}

TEST_F(ExeTimers, TellWhenTheyAreGone)
{
    std::atomic<int> calls = 0;
    ExeTimerRec* timer;
    const auto proc = [](uintptr_t parameter)
    {
        ++*reinterpret_cast<std::atomic<int>*>(parameter);
        return 0;
    };
    ExeTimerCreate(&timer, proc, 0, reinterpret_cast<uintptr_t>(&calls), nullptr);
    ExeTimerDestroyAsync(timer, [](uintptr_t parameter) { *reinterpret_cast<std::atomic<int>*>(parameter) = -1; });
    EXPECT_TRUE(WaitUntil([&] { return calls == -1; }));
    ExeSleep(3);
    EXPECT_EQ(calls, -1);
}

// ------------------------------------------------------------------------------------------------ the rest

#ifndef NDEBUG
TEST(ExeLockTest, TellsWhoBreaksTheOrder)
{
    ExeLock outer(LockRank::WORKER), inner(LockRank::FILE), first(LockRank::START);
    CheckRecorder checks;
    outer.lock();
    inner.lock();
    outer.unlock();     // a hand-over
    inner.lock();       // again by the same thread
    inner.unlock();
    EXPECT_EQ(checks.Take(), 0u);
    first.lock();
    EXPECT_EQ(checks.Take(), 1u);
    first.unlock();
    inner.unlock();
    first.lock();
    EXPECT_EQ(checks.Take(), 0u);
    first.unlock();
}
#endif

// In a process of its own: the folder is set for good.
TEST(ExeApiTest, KeepsTheFirstUserFolder)
{
    TestRoot root;
    ChildProcess process(
        []
        {
            ExeSetUserDir(u"");     // its name was too long
            ExeSetUserDir(u"C:\\Users\\me\\Game");
            ExeSetUserDir(u"C:\\Other");
            char16_t path[260];
            ExeGetUserDir(260, path);
            return std::u16string(path) == u"C:\\Users\\me\\Game" ? 0 : 1;
        });
    EXPECT_EQ(process.Wait(), 0);
    EXPECT_TRUE(std::filesystem::is_directory(root / "Users/me/Game"));
    EXPECT_FALSE(std::filesystem::exists(root / "Other"));
}
