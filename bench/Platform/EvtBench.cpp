// The process core beside what the standard library offers for the same job.
#include "Base/rtl/Path.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsPath.h"
#include "Support/Figure.h"
#include "Support/OnProcessor.h"

#include <array>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <thread>

namespace
{
using Clock = std::chrono::steady_clock;

double NowMs()
{
    return std::chrono::duration<double, std::milli>(Clock::now().time_since_epoch()).count();
}

constexpr uint32_t THREADS = 8;
constexpr uint32_t POSTS = 20'000;     // of each thread
using Payload = std::array<uint32_t, 4>;

// What the posting threads read lies apart from what the handling thread writes.
alignas(64) constinit std::atomic<EvtContext*> s_context = nullptr;
alignas(64) constinit std::atomic<uint32_t> s_handled = 0;
constinit uint32_t s_sum = 0;

void PostFromAllThreads(void (*post)(uint32_t))
{
    s_handled = 0;
    std::array<std::thread, THREADS> threads;
    for (std::thread& thread : threads)
        thread = std::thread(
            [post]
            {
                for (uint32_t i = 0; i < POSTS; ++i)
                    post(i);
            });
    for (std::thread& thread : threads)
        thread.join();
    while (s_handled.load(std::memory_order_relaxed) < THREADS * POSTS)
        std::this_thread::yield();
}

// ------------------------------------------------------------------------------------------------ ours

void OnApplication(const EvtInfo&, const void* payload)
{
    s_sum += *reinterpret_cast<const uint32_t*>(static_cast<const EvtApp*>(payload) + 1);
    s_handled.fetch_add(1, std::memory_order_relaxed);
}

void OnStart(const EvtInfo&, const void*)
{
    EvtRegisterHandler(EvtType::APPLICATION, OnApplication, 0);
    s_context = EvtGetContext();
}

class RunningContext
{
public:
    explicit RunningContext(EvtHandler start) { EvtRun(start, 0, nullptr, nullptr); }
    ~RunningContext()
    {
        EvtRequestQuit();
        ExeRun();
        ExeShutdown();
        EvtShutdown();
    }
};

// ------------------------------------------------------------------------------------------------ the rival

struct Event
{
    uint32_t key, code;
    Payload payload;
};

alignas(64) std::mutex s_lock;
std::deque<Event> s_events;
alignas(64) constinit std::atomic<bool> s_stop = false;
constinit std::atomic<bool> s_rests = true;     // while ours is measured

void HandleDeque()
{
    std::deque<Event> taken;
    while (!s_stop)
    {
        if (s_rests)
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            continue;
        }
        {
            std::lock_guard guard(s_lock);
            taken.swap(s_events);
        }
        for (const Event& event : taken)
        {
            s_sum += event.payload[0];
            s_handled.fetch_add(1, std::memory_order_relaxed);
        }
        if (taken.empty())
            std::this_thread::yield();
        taken.clear();
    }
}
}

BENCH(EventsFromEightThreads)
{
    RunningContext context(OnStart);
    while (!s_context)
        std::this_thread::yield();
    s_stop = false;
    std::thread rival(HandleDeque);
    CompareSpeed(
        "events from 8 threads, against a mutex with a deque", 1.0,
        []
        {
            PostFromAllThreads(
                [](uint32_t i)
                {
                    const Payload payload{i};
                    EvtPost(s_context, 0, i, &payload, sizeof payload);
                });
        },
        []
        {
            EvtSetMaxFps(200);     // our thread rests meanwhile
            s_rests = false;
            PostFromAllThreads(
                [](uint32_t i)
                {
                    std::lock_guard guard(s_lock);
                    s_events.push_back({0, i, {i}});
                });
            s_rests = true;
            EvtSetMaxFps(0);
        },
        61);
    s_stop = true;
    rival.join();
}

// ------------------------------------------------------------------------------------------------ file operations

namespace
{
// What one thread says and another waits for.
class Call
{
public:
    void Give()
    {
        {
            std::lock_guard guard(m_lock);
            m_isGiven = true;
        }
        m_given.notify_one();
    }
    void Await()
    {
        std::unique_lock guard(m_lock);
        m_given.wait(guard, [this] { return m_isGiven; });
        m_isGiven = false;
    }

private:
    std::mutex m_lock;
    std::condition_variable m_given;
    bool m_isGiven = false;
};

Call s_done;
}

// The way to a worker and back. All threads share one processor.
BENCH(QueuedFileOperation)
{
    constexpr int ROUNDS = 4000;
    const OnProcessor processor(0);
    char16_t path[PATH_SIZE];
    PathGetTemp(path, PATH_SIZE);
    PathJoin(path, path, u"ky-bench", PATH_SIZE);
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        path, [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t) { s_done.Give(); }, &error, EXE_IO_OPEN_WRITE,
        0);

    Call asked;
    std::atomic<bool> ends = false;
    std::thread worker(
        [&]
        {
            for (asked.Await(); !ends; asked.Await())
                s_done.Give();
        });
    std::vector<double> ours, rival;
    for (int i = 0; i < ROUNDS; ++i)
    {
        const double start = NowMs();
        ExeIoQueueMarker(file, true, 0);
        s_done.Await();
        const double between = NowMs();
        asked.Give();
        s_done.Await();
        ours.push_back(between - start);
        rival.push_back(NowMs() - between);
    }
    ends = true;
    asked.Give();
    worker.join();

    const double ourTime = Median(ours) * 1000, rivalTime = Median(rival) * 1000;
    PrintFigure("queued file operation and its completion, against bare condition variables", ourTime, rivalTime, "us",
                ourTime / rivalTime, 1.5, Better::LOWER);
    ExeIoRelease(file);
    ExeShutdown();
    ExeIoDelete(path);
}

// ------------------------------------------------------------------------------------------------ frames

namespace
{
constexpr uint32_t FPS = 60;
constexpr double FRAME_MS = 17;
constexpr size_t FRAMES = 240;

constinit std::array<double, FRAMES> s_times{};     // in milliseconds
constinit std::atomic<size_t> s_frames = 0;

void OnFrame(const EvtInfo&, const void*)
{
    if (s_frames < FRAMES)
        s_times[s_frames++] = NowMs();
}

// How far the steps lie from their even distance: of ten the one before the worst.
double Unevenness(const std::array<double, FRAMES>& times)
{
    std::vector<double> off;
    for (size_t i = 1; i < times.size(); ++i)
        off.push_back(std::abs(times[i] - times[i - 1] - FRAME_MS));
    std::sort(off.begin(), off.end());
    return off[off.size() * 9 / 10];
}

double ProcessorMs()
{
    return std::chrono::duration<double, std::milli>(ProcessorClock::now()).count();
}
}

BENCH(FramesInTime)
{
    EvtSetMaxFps(FPS);
    s_frames = 0;
    double load = 0;
    {
        RunningContext context([](const EvtInfo&, const void*) { EvtRegisterHandler(EvtType::FRAME, OnFrame, 0); });
        const double start = NowMs(), used = ProcessorMs();
        while (s_frames < FRAMES)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        load = (ProcessorMs() - used) / (NowMs() - start) * 100;
    }
    EvtSetMaxFps(0);
    const double ours = Unevenness(s_times);

    std::array<double, FRAMES> times;
    auto next = Clock::now();
    for (double& time : times)
    {
        std::this_thread::sleep_until(next += std::chrono::milliseconds(17));
        time = NowMs();
    }
    const double rival = Unevenness(times);
    PrintFigure("unevenness of frames at 60 a second, against a bare timed sleep", ours, rival, "ms", ours / rival, 1.5,
                Better::LOWER);
    // It polls for the last of the 17 ms, which is 6 %; the rest goes to waking up each millisecond.
    PrintFigure("processor use of a game that waits for its frames, against spinning", load, 100, "%", load / 100, 0.15,
                Better::LOWER);
}
