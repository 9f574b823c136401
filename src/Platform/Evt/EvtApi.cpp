// Event contexts: their life, their steps, and the scheduler that runs them on the workers.
#include "Platform/Evt/EvtApi.h"

#include "Base/Error/Check.h"
#include "Base/Error/EdError.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtFile.h"
#include "Platform/Evt/EvtInt.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Os/OsException.h"
#include "Win/Crash.h"
#include "Win/Kernel.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t MAX_POLL_DELAY_MS = 16;
constexpr uint32_t END_AFTER_EXCEPTION_MS = 10'000;

// The earliest first. Both numbers wrap, so both compare as differences.
struct EarlierContext
{
    bool operator()(const EvtContext& a, const EvtContext& b) const
    {
        const int32_t difference = TimeDiff(a.due, b.due);
        return difference != 0 ? difference < 0 : TimeDiff(a.sequence, b.sequence) < 0;
    }
};

struct State
{
    PriQ<EvtContext, &EvtContext::link, EarlierContext> queue;
    // Other threads may still post to these, which their closed queues refuse.
    std::vector<std::unique_ptr<EvtContext>> ended;
    std::atomic<uint32_t> sequence = 0;
    uint32_t contexts = 0;
    std::atomic<bool> quits = false;
    uint32_t frameInterval = 0;
    EvtEndProc endProc = nullptr;
};
constinit ExeLock s_lock{LockRank::SCHEDULER};
constinit Lasting<State> s_state;

using SchedulerGuard = std::unique_lock<ExeLock>;

EvtContext* CurrentContext()
{
    return PropGet<EvtContext>(PropSlot::EVENTS);
}

// Under the scheduler lock.
void SetDue(EvtContext& context, TimeMs due)
{
    const bool isQueued = context.link.IsLinked();
    if (isQueued)
        s_state->queue.Remove(context);
    context.due = due;
    context.sequence = ++s_state->sequence;
    if (isQueued)
        s_state->queue.Insert(context);
}

void QuitAll(TimeMs due)
{
    s_state->quits = true;
    std::vector<EvtContext*> queued;
    for (size_t i = 0; i < s_state->queue.Count(); ++i)
        queued.push_back(s_state->queue.GetAt(i));
    for (EvtContext* context : queued)
        SetDue(*context, due);
    if (!queued.empty())
        ExePollNow();     // the workers may rest until a context was due before
}

// ------------------------------------------------------------------------------------------------ the module slot

void* EvtSlotCreate()
{
    bool isFirst = false;
    {
        SchedulerGuard guard(s_lock);
        isFirst = s_state->contexts++ == 0;
    }
    if (isFirst)
    {
        TimeUseContextClocks(true);
        ExeTimerAddPollProc(EvtScheduleStep);
    }
    return new EvtContext;
}

void EvtSlotDestroy(void* state)
{
    std::unique_ptr<EvtContext> context(static_cast<EvtContext*>(state));
    if (context->isInteractive)
    {
        if (s_state->endProc)
            std::exchange(s_state->endProc, nullptr)(context.get());
        SchedulerGuard guard(s_lock);
        if (!s_state->quits)
            QuitAll(context->frame.lastStep);
    }
    context->source.reset();
    context->recording.reset();
    context->live.Close();
    context->playback.Close();
    EvtFreeHandlers(*context);

    bool isLast = false;
    {
        SchedulerGuard guard(s_lock);
        context->link.Unlink();
        s_state->ended.push_back(std::move(context));
        if (!ED_CHECK(s_state->contexts > 0))
            return;
        isLast = --s_state->contexts == 0;
    }
    if (isLast)
    {
        ExeTimerRemovePollProc(EvtScheduleStep);
        TimeUseContextClocks(false);
        ExeStop();
    }
}

const PropModule s_module(PropSlot::EVENTS, EvtSlotCreate, EvtSlotDestroy);

void SaveRecording(const EvtContext& context)
{
    if (!context.recording || !context.recordFile[0])
        return;
    if (context.recording->Save(context.recordFile))
        return;
    char16_t path[PATH_SIZE], text[PATH_SIZE + 100];
    PathForUser(path, context.recordFile, PATH_SIZE);
    StrPrintfW(text, std::size(text), u"Failed to save game record '%s'. Is there room on the disk?", path);
    EvtTellUser(text);
}

void EvtContextEnd(EvtContext& context)
{
    SaveRecording(context);
    PropContextDestroy(context.prop);
}
}

EvtContext* EvtContextCreate(const EvtContextSetup& setup)
{
    PropContext* const prop = PropContextCreate(setup.isInteractive ? uint32_t{PROP_INTERACTIVE} : 0);
    PropContext* const former = PropGetContext();
    PropSetContext(prop);
    EvtContext* const context = CurrentContext();
    context->prop = prop;
    context->isInteractive = setup.isInteractive;
    context->isPlayback = setup.playbackFile != nullptr;
    context->quitsAfterPlayback = context->isPlayback;
    context->isFastPlayback = context->isPlayback;
    context->live.SetLive(!context->isPlayback);

    const TimeMs now = TimeGetRealMs();
    context->frame.interval = EVT_LONGEST_INTERVAL_MS;
    context->frame.lastStep = context->playbackStart = context->due = now;
    context->sequence = ++s_state->sequence;
    if (setup.recordFile && setup.recordFile[0])
    {
        StrCopyW(context->recordFile, setup.recordFile, PATH_SIZE);
        context->recording = std::make_unique<EvtRec>(setup.secret);
    }
    if (setup.isInteractive)
        EvtOsReset();
    EvtRegisterHandler(EvtType::START, setup.start, 0);
    if (context->isPlayback)
        context->source = EvtFile::Open(setup.playbackFile);
    else
    {
        const EvtStart start{ExeTimeGetFileTime(), now, setup.payloadSize};
        context->live.Post(EvtType::START, &start, sizeof start, setup.payload, setup.payloadSize);
    }
    PropSetContext(former);
    return context;
}

bool EvtContextSchedule(EvtContext& context)
{
    {
        SchedulerGuard guard(s_lock);
        if (s_state->quits)
            return false;
        s_state->queue.Insert(context);
    }
    ExePollNow();
    return true;
}

void EvtMakeDue(EvtContext& context, TimeMs due)
{
    {
        SchedulerGuard guard(s_lock);
        if (TimeDiff(context.due, due) <= 0)
            return;
        SetDue(context, due);
    }
    ExePollNow();
}

// ------------------------------------------------------------------------------------------------ steps

namespace
{
template <typename Payload>
void Dispatch(EvtContext& context, EvtType type, const Payload& payload, bool live)
{
    EvtDispatchNow(context, type, &payload, sizeof payload, false, live);
}

void DispatchQuit(EvtContext& context, bool live)
{
    EvtDispatchNow(context, EvtType::QUIT, nullptr, 0, false, live);
}

void ReplayStep(EvtContext& context)
{
    const bool isValid = EvtReplay(context);
    if (!isValid)
        context.playback.Close();
    if (!isValid || (context.source && !context.source->Feed(context)))
        context.source.reset();
}

// A playback that goes on as a live run takes over where the recording ended.
void GoLive(EvtContext& context)
{
    if (!context.hasStarted)
        Dispatch(context, EvtType::START, EvtStart{ExeTimeGetFileTime(), context.frame.lastStep, 0}, false);
    if (!context.hasEndedPlayback)
        EvtDispatchNow(context, EvtType::PLAYBACK_END, nullptr, 0, false, false);
}

void LiveStep(EvtContext& context, uint32_t elapsed, bool live)
{
    const bool hadStarted = context.hasStarted;
    if (hadStarted)
        Dispatch(context, EvtType::TICK, EvtNumber{elapsed}, live);
    EvtDispatchQueued(context);
    if (!hadStarted || context.hasQuit)
        return;
    Dispatch(context, EvtType::FRAME, EvtNumber{elapsed}, live);
    Dispatch(context, EvtType::CHECK, context.frame.check, live);
}

// While somebody moves or sizes the window, the system keeps the thread until he lets go. The game goes on all the same, within
// the step that asked for his input; what that one still has to do comes late.
void StepWhileHeld()
{
    EvtContext& context = *CurrentContext();
    const TimeMs now = TimeGetRealMs();
    const int32_t elapsed = TimeDiff(now, context.frame.lastStep);
    if (context.isPlayback || !context.hasStarted || context.hasQuit || s_state->quits || elapsed <= 0)
        return;
    context.frame.lastStep = now;
    EvtTakeInput();
    LiveStep(context, static_cast<uint32_t>(elapsed), true);
}

void Advance(EvtContext& context, uint32_t elapsed)
{
    const bool live = !context.isPlayback;
    if (s_state->quits)
        DispatchQuit(context, live);
    else if (context.source || !context.playback.IsEmpty())
        ReplayStep(context);
    else if (context.isPlayback && context.quitsAfterPlayback)
        DispatchQuit(context, live);
    else
    {
        if (context.isPlayback)
            GoLive(context);
        LiveStep(context, elapsed, live);
    }
}

// False when the context ended.
bool EvtContextStep(EvtContext& context, TimeMs now)
{
    const int32_t sinceLast = TimeDiff(now, context.frame.lastStep);
    const auto elapsed =
        std::clamp<uint32_t>(static_cast<uint32_t>(std::max(sinceLast, 0)), 0, EVT_LONGEST_INTERVAL_MS);
    context.frame.lastStep = now;
    PropSetContext(context.prop);
    if (context.isInteractive)
        EvtPumpInput(&context.live, StepWhileHeld);
    if (!context.hasQuit)     // else while its window was held
        Advance(context, elapsed);
    if (!context.hasQuit)
        return true;
    EvtContextEnd(context);
    return false;
}

bool WaitsForSignal(EvtContext& context)
{
    std::lock_guard guard(context.signalLock);
    return context.waitsForSignal && !context.signals.contains(context.awaitedSignal);
}

TimeMs EvtContextNextDue(EvtContext& context)
{
    const TimeMs last = context.frame.lastStep;
    if (context.isInteractive)     // a replay that waits has nothing to show meanwhile
        return last + std::max(s_state->frameInterval, context.isPlayback && WaitsForSignal(context) ? 10u : 0u);
    if (s_state->quits)
        return last;
    if (!context.waitsForTime)
    {
        if (WaitsForSignal(context))
            return last + EVT_LONGEST_INTERVAL_MS;
        if (!context.playback.IsEmpty())
            return last;
        if (context.source)
            return last + EVT_LONGEST_INTERVAL_MS;
        if (!context.live.IsEmpty())
            return last;
        if (const EvtTimer* timer = context.timers.First())
            if (const int32_t left = TimeDiff(timer->due, context.time);
                left < static_cast<int32_t>(context.frame.interval))
                return last + static_cast<uint32_t>(std::max(left, 0));
    }
    return last + context.frame.interval;
}

LONG FilterStepException(EXCEPTION_POINTERS* exception)
{
    if (OsFilterBreakpoint(exception) == EXCEPTION_CONTINUE_EXECUTION)
        return EXCEPTION_CONTINUE_EXECUTION;
    return EdExceptionReport(exception);
}

// The step was left where it stood, so nothing of the game can go on. What was recorded up to here shows how it came
// to that.
[[noreturn]] void EndAfterException(const EvtContext& context)
{
    // The step may have held any lock that this needs.
    WinCallLater(END_AFTER_EXCEPTION_MS, [] { TerminateProcess(GetCurrentProcess(), 1); });
    if (context.recording && context.recordFile[0] && context.recording->Save(context.recordFile))
        LogPrint(LOG_INFO, "Saved game record '%S'", context.recordFile);
    TerminateProcess(GetCurrentProcess(), 1);
    __builtin_unreachable();
}

struct StepCall
{
    EvtContext& context;
    TimeMs now;
    bool goesOn;
};

bool RunStep(EvtContext& context, TimeMs now)
{
    StepCall call{context, now, false};
    const auto step = [](void* parameter)
    {
        auto* given = static_cast<StepCall*>(parameter);
        given->goesOn = EvtContextStep(given->context, given->now);
    };
    if (CallGuarded(step, &call, FilterStepException) != 0)
        EndAfterException(context);
    return call.goesOn;
}
}

uint32_t EvtScheduleStep(TimeMs now, uint32_t workerId)
{
    if (!ED_CHECK(workerId != 0))
        return EXE_POLL_NEVER;
    const uint32_t pass = ++s_state->sequence;
    uint32_t wait = EXE_POLL_NEVER;
    uint32_t frameWait = 0;
    bool hasRun = false;
    TimeMs clock = now;
    TimeMs next = now;

    SchedulerGuard guard(s_lock);
    while (EvtContext* top = s_state->queue.First())
    {
        if (top->isInteractive && top->workerId != 0 && top->workerId != workerId)
        {
            wait = 1;
            break;
        }
        if (top->isInteractive)
            top->workerId = workerId;
        clock = top->isInteractive ? now : TimeGetRealMs();

        // What was queued again in this pass waits for the next one.
        const int32_t left = TimeDiff(top->due, clock);
        if (TimeDiff(pass, top->sequence) <= 0 || left > 0)
        {
            wait = top->isInteractive ? 0 : static_cast<uint32_t>(std::max(left, 0));
            frameWait = top->isInteractive ? static_cast<uint32_t>(std::max(left, 0)) : 0;
            break;
        }
        s_state->queue.Remove(*top);
        guard.unlock();
        const bool goesOn = RunStep(*top, clock);
        guard.lock();
        if (goesOn)
        {
            top->due = EvtContextNextDue(*top);
            top->sequence = ++s_state->sequence;
            s_state->queue.Insert(*top);
        }
        hasRun = true;
        next = s_state->queue.First() ? s_state->queue.First()->due : clock + MAX_POLL_DELAY_MS;
    }
    guard.unlock();
    PropSetContext(nullptr);

    // The game's worker polls until the next frame is due; while there is time, it does so without haste.
    if (!hasRun && frameWait > 1)
        ExeSleep(1);
    if (!hasRun)
        return wait;
    const int32_t untilNext = TimeDiff(next, clock);
    return untilNext <= 0 ? 0 : std::min({wait, static_cast<uint32_t>(untilNext), MAX_POLL_DELAY_MS});
}

// ------------------------------------------------------------------------------------------------ public calls

namespace
{
// False when it has nothing to start with.
bool RunMain(const EvtContextSetup& setup)
{
    if (!ED_CHECK(!PropGetContext()) || !ED_CHECK(setup.start))
        return false;
    EvtContext* const context = EvtContextCreate(setup);
    const bool canStart = !context->isPlayback || context->source;
    if (!EvtContextSchedule(*context))
        EvtContextEnd(*context);
    return canStart;
}
}

void EvtRun(EvtHandler start, uint32_t payloadSize, const void* payload, const char16_t* recordFile,
            EvtSecretText secret)
{
    RunMain({.start = start,
             .payloadSize = payloadSize,
             .payload = payload,
             .recordFile = recordFile,
             .playbackFile = nullptr,
             .isInteractive = true,
             .secret = secret});
}

bool EvtRunPlayback(EvtHandler start, const char16_t* playbackFile)
{
    if (!ED_CHECK(playbackFile))
        return false;
    return RunMain({.start = start,
                    .payloadSize = 0,
                    .payload = nullptr,
                    .recordFile = nullptr,
                    .playbackFile = playbackFile,
                    .isInteractive = true,
                    .secret = {}});
}

void EvtRequestQuit()
{
    const EvtContext* current = CurrentContext();
    if (current && current->isPlayback)
        return;
    SchedulerGuard guard(s_lock);
    QuitAll(TimeGetRealMs());
    if (s_state->contexts == 0)
        ExeStop();
}

void EvtPostQuit()
{
    EvtContext* context = EvtGetContext();
    if (!ED_CHECK(context))
        return;
    context->live.Post(EvtType::QUIT, nullptr, 0);
    EvtMakeDue(*context, context->frame.lastStep);
}

void EvtShutdown()
{
    SchedulerGuard guard(s_lock);
    s_state->ended.clear();
    s_state->quits = false;
    EvtRecTakeInvalid();     // the next run starts anew
}

void EvtSetMaxFps(uint32_t fps)
{
    SchedulerGuard guard(s_lock);
    s_state->frameInterval = fps ? (1000 + fps - 1) / fps : 0;
}

EvtContext* EvtGetContext()
{
    return ED_CHECK(PropGetContext()) ? CurrentContext() : nullptr;
}

bool EvtIsPlayback()
{
    const EvtContext* context = EvtGetContext();
    return ED_CHECK(context) && context->isPlayback;
}

uint64_t EvtGetCalendarTime()
{
    return EvtIsPlayback() ? TimeGetFileTime() : ExeTimeGetFileTime();
}

bool EvtPost(EvtContext* context, uint32_t key, uint32_t code, const void* data, uint32_t size)
{
    if (!ED_CHECK(context) || !ED_CHECK(data || size == 0))
        return false;
    // A playback has them from the recording.
    if (context->isPlayback && key == 0)
        return true;
    const EvtApp header{key, code, size};
    if (!context->live.Post(EvtType::APPLICATION, &header, sizeof header, data, size))
        return false;
    if (!context->isInteractive)
        EvtMakeDue(*context, TimeGetRealMs());
    return true;
}

void EvtTimerAdd(EvtTimerProc proc, uintptr_t parameter, float seconds)
{
    EvtContext* context = EvtGetContext();
    if (!ED_CHECK(context) || !ED_CHECK(proc))
        return;
    // Times that lie further apart can't be compared.
    constexpr float MOST_MS = 2e9f;
    const float ms = seconds * 1000.0f;
    const uint32_t delay = ms > 0 ? static_cast<uint32_t>(std::min(ms, MOST_MS)) : 0;
    context->timers.Add(proc, parameter, context->time, context->time + delay);
    if (!context->isInteractive && !context->isPlayback)
        EvtMakeDue(*context, context->timers.First()->due);
}

void EvtTimerRemove(EvtTimerProc proc, uintptr_t parameter)
{
    if (EvtContext* context = EvtGetContext(); ED_CHECK(context))
        context->timers.Remove(proc, parameter);
}

void EvtSignal(EvtContext* context, uint32_t id)
{
    if (!ED_CHECK(context))
        return;
    if (!context->isPlayback)
    {
        context->live.Post(EvtType::SYNC_POINT, &id, sizeof id);
        return;
    }
    bool isAwaited = false;
    {
        std::lock_guard guard(context->signalLock);
        context->signals.insert(id);
        context->lastSignal = TimeGetRealMs();
        isAwaited = context->waitsForSignal && context->awaitedSignal == id;
    }
    if (isAwaited)
        EvtMakeDue(*context, TimeGetRealMs());
}

void EvtSetEndCallback(EvtEndProc proc)
{
    SchedulerGuard guard(s_lock);
    s_state->endProc = proc;
}
