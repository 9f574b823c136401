// The event system's inside: contexts, their handlers and timers, and the dispatch of one event.
#pragma once

#include "Base/rtl/PriQ.h"
#include "Base/rtl/Prop.h"
#include "Platform/Evt/EvtQueue.h"
#include "Platform/Evt/EvtRec.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Os/OsInput.h"
#include "Platform/Os/OsPath.h"

#include <array>
#include <atomic>
#include <bitset>
#include <memory>
#include <set>

constexpr uint32_t EVT_LONGEST_INTERVAL_MS = 600'000;
constexpr size_t EVT_HANDLED_TYPES = static_cast<size_t>(EvtType::HANDLED);

class EvtFile;

// A handler, or the place that a dispatch has reached in the list.
struct EvtHandlerNode
{
    ListLink link;
    EvtHandler handler;     // null for a place
    uint32_t priority;
};
using EvtHandlerList = List<EvtHandlerNode, &EvtHandlerNode::link>;

struct EvtTimer
{
    PriQLink queue;      // until it is due
    ListLink firing;     // from then until its call
    EvtTimerProc proc;
    uintptr_t parameter;
    TimeMs added;
    TimeMs due;
};

class EvtTimers
{
public:
    ~EvtTimers();
    void Add(EvtTimerProc proc, uintptr_t parameter, TimeMs now, TimeMs due);
    void Remove(EvtTimerProc proc, uintptr_t parameter);
    const EvtTimer* First() const { return m_queue.First(); }

    // Calls those that are due; what they add waits for the next time.
    void Run(TimeMs now);

private:
    PriQ<EvtTimer, &EvtTimer::queue, DueFirst<&EvtTimer::due>> m_queue;
    List<EvtTimer, &EvtTimer::firing> m_firing;
};

struct EvtContext
{
    // Never changed after the context was scheduled.
    PropContext* prop = nullptr;
    bool isInteractive = false;     // pumps the window's input, always on the same worker
    bool isPlayback = false;
    bool quitsAfterPlayback = false;
    bool isFastPlayback = false;     // doesn't wait for the times that were recorded

    // Of the thread that runs the step. It changes them all the time, while others read what stands above.
    alignas(64) bool hasStarted = false;     // START was dispatched
    bool hasQuit = false;                    // QUIT was dispatched: the context ends after this step
    bool hasEndedPlayback = false;           // PLAYBACK_END was dispatched
    bool waitsForTime = false;               // the replay is ahead of the clock
    std::array<EvtHandlerList, EVT_HANDLED_TYPES> handlers;
    EvtTimers timers;
    EvtFrame frame{};
    TimeMs playbackStart = 0;
    TimeMs time = 0;          // the context's own clock, after the last tick
    TimeMs startTime = 0;     // that clock at START
    std::unique_ptr<EvtFile> source;
    const EvtReader* replay = nullptr;     // while an event from there is handled
    size_t recalled = 0;                   // answers that stand behind it
    std::unique_ptr<EvtRec> recording;
    char16_t recordFile[PATH_SIZE] = u"";
    bool hidesTyped = false;
    std::bitset<KEY_CODES> hiddenKeys;     // that are still down

    // Under the scheduler lock.
    PriQLink link;
    TimeMs due = 0;
    uint32_t sequence = 0;
    uint32_t workerId = 0;     // the worker that an interactive context belongs to; 0 until its first step

    // Sync points that were signalled during a playback, and the one that it waits for.
    std::mutex signalLock;
    std::set<uint32_t> signals;
    bool waitsForSignal = false;
    uint32_t awaitedSignal = 0;
    uint32_t patienceMs = 120'000;     // without any signal; then the playback ends
    TimeMs lastSignal = 0;             // or when the wait began

    // From any thread.
    EvtQueue live;
    EvtQueue playback;
};

// Handles one event, at once. Recorded when the context records.
void EvtDispatchNow(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool replayed, bool live);

// Writes it into the recording, if there is one. A recording that can't go on is dropped.
void EvtRecordNow(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool live);
bool EvtIsAnswer(EvtType type, const void* payload);     // of EvtRecall

void EvtTellOutOfStep(EvtContext& context, const EvtOutOfStep& event, bool live);

// Handles what was posted before this call.
void EvtDispatchQueued(EvtContext& context);

void EvtFreeHandlers(EvtContext& context);

// One step of a replay. False when the recording is spoilt.
bool EvtReplay(EvtContext& context);

void EvtMakeDue(EvtContext& context, TimeMs due);

// How contexts are made and scheduled; EvtRun and EvtRunPlayback make the main one.
struct EvtContextSetup
{
    EvtHandler start;
    uint32_t payloadSize;
    const void* payload;
    const char16_t* recordFile;
    const char16_t* playbackFile;
    bool isInteractive;
    EvtSecretText secret;
};
EvtContext* EvtContextCreate(const EvtContextSetup& setup);
bool EvtContextSchedule(EvtContext& context);
uint32_t EvtScheduleStep(TimeMs now, uint32_t workerId);
