// The list of jobs, and who works on them: the timer thread, and for maps the game thread.

#include "Base/rtl/Lasting.h"
#include "Base/rtl/Time.h"
#include "Download/Client/FcJob.h"
#include "Download/Client/FcVersion.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Exe/ExeTimer.h"

#include <algorithm>
#include <array>
#include <atomic>

namespace
{
constexpr uint32_t PRIORITIES = 3;
constexpr TimeMs ROUND_MS = 10;
constexpr TimeMs LOOK_AGAIN_MS = 5000;     // for room on the disk, and for what lies in memory
constexpr uint64_t MOST_BYTES_IN_MEMORY = 64 << 20;

using Queue = List<FcJob, &FcJob::queue>;

struct State
{
    HArchive archive = nullptr;
    ExeTimerRec* timer = nullptr;     // null while it is stopped
    Hash<FcJob, &FcJob::byVersion, &FcJob::Version> jobs{64, FC_HASH_BUCKETS};
    std::array<std::array<Queue, PRIORITIES>, 2> queues;     // those of the game thread are the second ones
    List<FcJob, &FcJob::inMemory> inMemory;                  // in the order in which they came
    uint64_t bytesInMemory = 0;
    uint32_t lastNumber = 0;
    uint32_t threshold = 1;
    bool isThrottled = false;
    FcRoom lacking;
};
constinit Lasting<State> s_state;

// So that a frame with nothing to do takes no lock.
std::atomic<bool> s_hasGameWork = false;

void Wake(int32_t delay = 0)
{
    if (s_state->timer)
        ExeTimerSet(s_state->timer, delay, EXE_TIMER_ONLY_EARLIER);
}

bool IsLacking()
{
    return s_state->lacking.neededBytes != 0;
}

void UpdateGameWork()
{
    const auto& queues = s_state->queues[true];
    const bool hasWork = std::ranges::any_of(queues, [](const Queue& queue) { return !queue.IsEmpty(); });
    s_hasGameWork = hasWork && !s_state->isThrottled && !IsLacking();
}

void Enqueue(FcJob& job)
{
    s_state->queues[job.isForGame][job.priority].Append(job);
}

void ForgetContent(FcJob& job)
{
    if (!job.inMemory.IsLinked())
        return;
    s_state->inMemory.Remove(job);
    s_state->bytesInMemory -= std::exchange(job.bodySize, 0);
}

// What can be worked on is queued, and what lies in memory is listed as well.
void Validate(const FcJob& job)
{
    if (!ED_VALIDATES || job.isWorking)
        return;
    const bool isInMemory = job.IsInMemory() || job.phase == FcPhase::EXPANDING;
    if (job.queue.IsLinked() != (job.phase != FcPhase::WAITING) || job.inMemory.IsLinked() != isInMemory)
        ED_FAIL("A file that arrives is out of order");
}

void SetPriority(FcJob& job, uint32_t priority)
{
    job.priority = priority;
    if (job.queue.IsLinked() && !job.isWorking)
        Enqueue(job);
}

// With all that the file needs, before it.
void RaisePriority(const FcJob& job, uint32_t priority)
{
    if (job.priority >= priority)
        return;
    std::vector<FcFile> files;
    if (FcDepTable* table = FcGetTable())
        files = table->Resolve({&job.file.base, 1}, FcDepth::WITH_NEEDS);
    if (files.empty())
        files.push_back(job.file);
    for (const FcFile& file : files)
        if (FcJob* one = s_state->jobs.Find(file.version); one && one->priority < priority)
            SetPriority(*one, priority);
    Wake();
}

// An expander reads what the file needs, so that must be there first. Files that need each other don't wait in a circle,
// and none waits for what is wanted less.
bool WaitsForOthers(const FcJob& job)
{
    const FcDepTable* table = FcGetTable();
    return table && table->NeedsAny(job.file.base,
                                    [&](const FcFile& needed)
                                    {
                                        const FcJob* other = s_state->jobs.Find(needed.version);
                                        return other && other->number < job.number && other->priority >= job.priority;
                                    });
}

bool CanWorkOn(const FcJob& job)
{
    if (job.isWorking)
        return false;
    // Whoever has sent a newer table may be gone by now, and nobody waits for it any more.
    return job.IsUnchecked() || job.file.base == FC_FILE_DEPENDENCIES ||
           (job.priority >= s_state->threshold && !(job.isMap && s_state->isThrottled) && !WaitsForOthers(job));
}

// ------------------------------------------------------------------------------------------------ rounds

class Round
{
public:
    explicit Round(bool isForGame) : m_isForGame(isForGame), m_guard(g_fcLock) {}

    // Steps until nothing is left to do, or the time is over.
    void Work()
    {
        for (uint32_t priority = PRIORITIES; priority-- > 0 && !m_mustEnd;)
        {
            const Queue& queue = s_state->queues[m_isForGame][priority];
            for (FcJob* job = queue.First(); job && !m_mustEnd;)
                job = CanWorkOn(*job) ? WorkOn(*job, priority) : queue.Next(*job);
        }
        UpdateGameWork();
    }

    // What isn't finished soon waits in the archive: at once when its priority is too low, else after a while.
    void PersistWaiting()
    {
        for (FcJob* job = s_state->inMemory.First(); job && !IsLacking();)
        {
            const bool isLow = job->priority < s_state->threshold;
            const bool isOld = TimeDiff(ExeTimeGetMs(), job->arrived) >= static_cast<int32_t>(LOOK_AGAIN_MS);
            FcJob* next = nullptr;
            if ((isLow || isOld) && !job->isWorking && job->IsInMemory() && !job->IsUnchecked())
            {
                const bool isStored = Unlocked(*job, [&] { return job->Persist(); });
                next = s_state->inMemory.Next(*job);
                if (isStored)
                    ForgetContent(*job);
                else
                    s_state->lacking = job->room;
                Requeue(*job);
                Validate(*job);
            }
            else
                next = s_state->inMemory.Next(*job);
            job = next;
        }
    }

    bool HasFinished() const { return m_hasFinished; }

    int32_t NextDelay() const
    {
        if ((m_mustEnd || m_hasFinished) && !IsLacking())     // others may have waited for what is finished
            return s_state->isThrottled ? 1 : 0;
        if (m_isReading)
            return 1;
        if (IsLacking())
            return LOOK_AGAIN_MS;
        const FcJob* oldest = s_state->inMemory.First();
        if (!oldest)
            return EXE_TIMER_STOP;
        const int32_t left = TimeDiff(oldest->arrived + LOOK_AGAIN_MS, ExeTimeGetMs());
        return left > 0 ? left : LOOK_AGAIN_MS;     // who is late is being worked on
    }

private:
    template <typename Action>
    std::invoke_result_t<Action> Unlocked(FcJob& job, Action&& action)
    {
        job.isWorking = true;
        m_guard.unlock();
        const auto result = action();
        m_guard.lock();
        job.isWorking = false;
        return result;
    }

    // Its priority may have changed meanwhile.
    static void Requeue(FcJob& job)
    {
        if (job.queue.IsLinked())
            SetPriority(job, job.priority);
    }

    // Answers the job of its queue to look at next.
    FcJob* WorkOn(FcJob& job, uint32_t queuedPriority)
    {
        const FcHow how = {s_state->isThrottled, m_isForGame};
        const uint32_t sizeBefore = job.bodySize;
        const FcStep step = Unlocked(job, [&] { return job.Step(how); });
        if (job.inMemory.IsLinked())
            s_state->bytesInMemory += job.bodySize - uint64_t{sizeBefore};
        m_mustEnd = ExeTimeGetMs() - m_start >= ROUND_MS;

        const Queue& queue = s_state->queues[m_isForGame][queuedPriority];
        FcJob* const next = queue.Next(job);
        switch (step)
        {
        case FcStep::GENUINE:
            FcOnFileGenuine(job.Version());
            [[fallthrough]];
        case FcStep::AGAIN:
            if (!job.inMemory.IsLinked())     // it was stored
                Remember(job);
            Validate(job);
            if (job.priority == queuedPriority)
                return &job;
            Enqueue(job);
            return queue.First();     // others may have left the queue
        case FcStep::READING:
            m_isReading = true;
            break;
        case FcStep::THROTTLED:
            break;
        case FcStep::GAME_THREAD:
            job.isForGame = true;
            Enqueue(job);
            return next;
        case FcStep::NO_ROOM:
            s_state->lacking = job.room;
            m_mustEnd = true;
            break;
        case FcStep::DAMAGED:
        case FcStep::CORRUPT:
            Refetch(job, step);
            return queue.First();
        case FcStep::DONE:
            Finish(job);
            return next;
        }
        if (job.priority != queuedPriority)
            Enqueue(job);
        return next;
    }

    static void Remember(FcJob& job)
    {
        job.arrived = ExeTimeGetMs();
        s_state->inMemory.Append(job);
        s_state->bytesInMemory += job.bodySize;
    }

    static void Refetch(FcJob& job, FcStep why)
    {
        ForgetContent(job);
        Queue::Remove(job);
        Validate(job);
        const FcFile file = job.file;     // the job may end now
        const FcDepError error = job.error;
        job.isForGame = false;     // what comes next is unpacked and checked by the timer thread
        if (why == FcStep::CORRUPT)
            FcReportCorruptFile(file, error);
        else
            FcRefetchFile(file);
    }

    void Finish(FcJob& job)
    {
        ForgetContent(job);
        const FileId version = job.file.version;
        delete &job;
        FcOnFileStored(version);
        m_hasFinished = true;
    }

    const bool m_isForGame;
    const TimeMs m_start = ExeTimeGetMs();
    FcGuard m_guard;
    bool m_mustEnd = false;
    bool m_isReading = false;
    bool m_hasFinished = false;
};

// Whether what was missing on the disk is still missing.
bool LooksForRoom()
{
    FcGuard guard(g_fcLock);
    if (!IsLacking())
        return true;
    const HArchive archive = s_state->archive;
    guard.unlock();
    const uint64_t free = ExeFileGetFreeBytes(FileGetBackend(archive));
    guard.lock();
    if (free < s_state->lacking.neededBytes)
    {
        s_state->lacking.freeBytes = free;
        return false;
    }
    s_state->lacking = {};
    return true;
}

int32_t OnTimer(uintptr_t)
{
    if (!LooksForRoom())
        return LOOK_AGAIN_MS;
    Round round(false);
    round.Work();
    round.PersistWaiting();
    FcPump();
    return round.NextDelay();
}

// At the end nothing is stopped halfway.
void Finish(FcJob& job)
{
    FcStep step = FcStep::AGAIN;
    while (job.phase == FcPhase::EXPANDING && step == FcStep::AGAIN)
        step = job.Step({});
    if (job.IsInMemory() && !job.IsUnchecked())
        job.Persist();
}
}

void FcArchiveStart(HArchive archive, PropContext* context)
{
    FcDropUnfinished(FileGetBackend(archive));
    const FcGuard guard(g_fcLock);
    s_state->archive = archive;
    ExeTimerCreate(&s_state->timer, OnTimer, EXE_TIMER_STOP, 0, context);
}

void FcArchiveStop()
{
    ExeTimerDestroy(s_state->timer, EXE_TIMER_WAIT);
    const FcGuard guard(g_fcLock);
    while (FcJob* job = s_state->jobs.First())
    {
        Finish(*job);
        delete job;
    }
    s_hasGameWork = false;
    std::destroy_at(&*s_state);
    std::construct_at(&*s_state);
}

FcPresence FcArchiveCheck(const FcFile& file, uint32_t priority)
{
    const FcGuard guard(g_fcLock);
    if (FcJob* job = s_state->jobs.Find(file.version))
    {
        RaisePriority(*job, priority);
        const bool isPending = job->isWorking || job->phase != FcPhase::WAITING;
        return {.isPending = isPending, .reference = job->reference};
    }
    ExeArchiveFile* const archive = FileGetBackend(s_state->archive);
    if (FcIsCurrent(archive, file))
        return {.isPresent = true};
    const FileId reference = FcFindReference(archive, file);
    if (FcIsCurrent(archive, file))     // only an id was in the way
        return {.isPresent = true};

    const FcDepTable* const table = FcGetTable();
    auto* job = new FcJob(s_state->archive, file, reference, table ? table->FindDigest(file) : std::nullopt);
    job->priority = priority;
    job->number = ++s_state->lastNumber;
    s_state->jobs.Insert(*job);
    const bool isStored = job->phase == FcPhase::STORED;
    if (isStored)
    {
        Enqueue(*job);
        Wake();
    }
    return {.isPending = isStored, .reference = reference};
}

void FcArchiveReceive(FcReceived&& file, FileId reference)
{
    const FcGuard guard(g_fcLock);
    FcJob* job = s_state->jobs.Find(file.version);
    if (!job || job->isWorking || job->phase != FcPhase::WAITING)
        return;
    job->Receive(std::move(file), reference);
    job->arrived = ExeTimeGetMs();
    s_state->inMemory.Append(*job);
    s_state->bytesInMemory += job->bodySize;
    Enqueue(*job);
    Validate(*job);
    Wake();
}

void FcArchiveForget(FileId version)
{
    const FcGuard guard(g_fcLock);
    FcJob* job = s_state->jobs.Find(version);
    if (job && !job->isWorking && job->phase == FcPhase::WAITING)
        delete job;
}

bool FcArchiveHasRoom()
{
    const FcGuard guard(g_fcLock);
    return !IsLacking() && s_state->bytesInMemory < MOST_BYTES_IN_MEMORY;
}

FcRoom FcGetLackingRoom()
{
    const FcGuard guard(g_fcLock);
    return s_state->lacking;
}

void FcArchiveSetMode(uint32_t threshold, bool isThrottled)
{
    const FcGuard guard(g_fcLock);
    s_state->threshold = threshold;
    s_state->isThrottled = isThrottled;
    UpdateGameWork();
    Wake();
}

void FcArchiveLowerPriority(FileId version, uint32_t priority)
{
    const FcGuard guard(g_fcLock);
    if (FcJob* job = s_state->jobs.Find(version); job && job->priority > priority)
        SetPriority(*job, priority);
}

bool FcArchiveProcess()
{
    if (!s_hasGameWork.load(std::memory_order_relaxed))
        return false;
    Round round(true);
    round.Work();
    if (round.HasFinished())
    {
        FcPump();
        Wake();     // others may have waited for it
    }
    return round.HasFinished();
}
