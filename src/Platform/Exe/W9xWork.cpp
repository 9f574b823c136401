#include "Platform/Exe/W9xWork.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/W9xFile.h"
#include "Platform/Exe/W9xThread.h"

#include <utility>
#include <vector>

namespace
{
constexpr uint32_t CLOSE_STEP_MS = 10;

struct Waiter
{
    ListLink link;
    HANDLE event;
};

struct W9xWorkItem
{
    ListLink link;     // in the pending or the active list
    W9xFileRec* file;
    W9xFileOp* operation;
    uint32_t key;
    bool isAwaited;     // it counts as active, and the first to wait for it carries it out
    List<Waiter, &Waiter::link> waiters;
};
using WorkList = List<W9xWorkItem, &W9xWorkItem::link>;

struct State
{
    HANDLE work = nullptr;
    HANDLE reads = nullptr;
    WorkList pending;
    uint32_t pendingReads = 0;
    WorkList active;
    uint32_t lastKey = 0;
    bool isClosed = true;
    bool hasLeftWork = false;     // a worker left an operation to the one that was busy with its file
};
constinit ExeLock s_lock{LockRank::WORKER};
constinit Lasting<State> s_state;

W9xWorkItem* FindItem(uint32_t key)
{
    for (const WorkList* list : {&s_state->pending, &s_state->active})
        for (W9xWorkItem& item : *list)
            if (item.key == key)
                return &item;
    return nullptr;
}

bool MayPass(const W9xWorkItem& later, const W9xWorkItem& earlier)
{
    return later.file != earlier.file || W9xFileMayPass(*later.operation, *earlier.operation);
}

// Whether an operation has to wait for one that runs, besides one that takes it along. Some that were queued behind it may run
// already.
bool MustWait(const W9xWorkItem& next, const W9xWorkItem* besides = nullptr)
{
    for (const W9xWorkItem& item : s_state->active)
        if (&item != besides && static_cast<int32_t>(item.key - next.key) < 0 && !MayPass(next, item))
            return true;
    return false;
}

// The writes that come next in the queue, to the places behind an active one.
std::vector<W9xFileOp*> FindJoined(const W9xWorkItem& first)
{
    std::vector<W9xFileOp*> joined;
    const W9xFileOp* last = first.operation;
    for (W9xWorkItem& item : s_state->pending)
    {
        if (W9xFileIsMarker(*item.operation))
            continue;
        if (item.file != first.file || !W9xFileMayJoin(*item.operation, *last, *first.operation) ||
            MustWait(item, &first))
            break;
        joined.push_back(item.operation);
        last = item.operation;
    }
    return joined;
}

// The operation for the next worker; null while it would have to wait. Only markers are left behind: they tell when
// others are done, and nobody needs to wait for that.
W9xWorkItem* FirstToRun()
{
    for (W9xWorkItem& item : s_state->pending)
    {
        if (!MustWait(item))
            return &item;
        if (!W9xFileIsMarker(*item.operation))
            break;
    }
    return nullptr;
}

// Who is to be woken. That takes longer than all the rest, so it is done without the lock.
struct Calls
{
    bool worker = false, reader = false;

    void Make() const
    {
        if (worker)
            SetEvent(s_state->work);
        if (reader)
            SetEvent(s_state->reads);
    }
};
constinit thread_local bool t_holdsCalls = false;
constinit thread_local Calls t_heldCalls;

void W9xWorkItemFinish(W9xWorkItem* item)
{
    Calls calls;
    {
        std::lock_guard guard(s_lock);
        item->link.Unlink();
        while (Waiter* waiter = item->waiters.PopFirst())
            SetEvent(waiter->event);
        W9xFileDropRef(item->file);
        calls.worker = std::exchange(s_state->hasLeftWork, false);     // this one may go on to other things
        calls.reader = s_state->pendingReads != 0;     // one may have waited for this, and a flush may come next
    }
    calls.Make();
    W9xFileFreeBlock(item->operation);
    delete item;
}

// Whether an operation is pending and can run now, before all that it would have to wait for.
bool MayRunNow(const W9xWorkItem& wanted)
{
    if (MustWait(wanted))
        return false;
    for (const W9xWorkItem& item : s_state->pending)
    {
        if (&item == &wanted)
            return true;
        if (!MayPass(wanted, item))
            break;
    }
    return false;
}

// A slow disk has much to write while the game goes on, and wants what has just come.
void ReadFromPending(W9xWorkItem& read)
{
    const W9xWorkItem* earlier = s_state->pending.Last();
    while (earlier && MayPass(read, *earlier))
        earlier = s_state->pending.Prev(*earlier);
    if (earlier)
        W9xFileReadFrom(*read.operation, *earlier->operation);
}

W9xWorkItem* FirstReadToRun()
{
    if (s_state->pendingReads != 0)
        for (W9xWorkItem& item : s_state->pending)
            if (W9xFileIsRead(*item.operation) && MayRunNow(item))
                return &item;
    return nullptr;
}

void Activate(W9xWorkItem& item)
{
    item.link.Unlink();
    s_state->active.Append(item);
    s_state->pendingReads -= W9xFileIsRead(*item.operation);
}

// Runs an active operation. The caller holds the lock and loses it.
void Run(W9xWorkItem* item, const Calls& calls)
{
    W9xFileEnter(item->file, *item->operation);
    const std::vector<W9xFileOp*> joined = FindJoined(*item);
    s_lock.unlock();
    calls.Make();
    W9xFileExecute(item->file, item->operation, item->key, joined);
    W9xWorkItemFinish(item);
}

// Runs a pending one, while others go on with what is left.
void RunPending(W9xWorkItem* item)
{
    Activate(*item);
    Run(item, {.worker = FirstToRun() != nullptr, .reader = s_state->pendingReads != 0});
}
}

void W9xWorkOpen()
{
    s_state->work = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    s_state->reads = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    ED_CHECK(s_state->work && s_state->reads);
    std::lock_guard guard(s_lock);
    s_state->isClosed = false;
}

HANDLE W9xWorkGetEvent()
{
    return s_state->work;
}

HANDLE W9xWorkGetReadEvent()
{
    return s_state->reads;
}

bool W9xWorkRunNext()
{
    s_lock.lock();
    // While the file is busy this worker would only wait, with the lock that everybody needs to queue more.
    W9xWorkItem* item = FirstToRun();
    s_state->hasLeftWork = item != s_state->pending.First();
    if (!item)
    {
        s_lock.unlock();
        return false;
    }
    RunPending(item);
    return true;
}

bool W9xWorkRunNextRead()
{
    s_lock.lock();
    W9xWorkItem* const item = FirstReadToRun();
    if (!item)
    {
        s_lock.unlock();
        return false;
    }
    RunPending(item);
    return true;
}

void W9xWorkHoldCalls(bool holds)
{
    t_holdsCalls = holds;
    if (!holds)
        std::exchange(t_heldCalls, {}).Make();
}

void W9xWorkClose()
{
    for (;; ExeSleep(CLOSE_STEP_MS))
    {
        std::lock_guard guard(s_lock);
        if (!s_state->pending.IsEmpty() || !s_state->active.IsEmpty())
            continue;
        s_state->isClosed = true;
        return;
    }
}

void W9xWorkFree()
{
    CloseHandle(std::exchange(s_state->work, nullptr));
    CloseHandle(std::exchange(s_state->reads, nullptr));
}

uint32_t W9xFileQueue(W9xFileRec* file, W9xFileOp* operation, bool isAwaited)
{
    auto* item = new W9xWorkItem{};
    item->file = file;
    item->operation = operation;
    const bool isRead = W9xFileIsRead(*operation);     // once it is queued, it may be done and gone at any moment
    bool isBusy = false;
    uint32_t key = 0;
    {
        std::lock_guard guard(s_lock);
        if (!ED_CHECK(!s_state->isClosed))
        {
            W9xFileFreeBlock(operation);
            delete item;
            return 0;
        }
        W9xFileAddRef(file);
        if (++s_state->lastKey == 0)
            ++s_state->lastKey;
        key = item->key = s_state->lastKey;
        if (isRead)
            ReadFromPending(*item);
        s_state->pending.Append(*item);
        s_state->pendingReads += isRead;
        item->isAwaited = isAwaited && MayRunNow(*item);
        if (item->isAwaited)
        {
            Activate(*item);
            return key;
        }
        isBusy = !s_state->active.IsEmpty();
    }
    t_heldCalls.worker = true;
    t_heldCalls.reader |= isRead && isBusy;     // else a worker comes at once, and two would get into each other's way
    W9xWorkHoldCalls(t_holdsCalls);
    return key;
}

bool W9xFileUnqueueRead(uint32_t key)
{
    W9xWorkItem* item;
    {
        std::lock_guard guard(s_lock);
        // What was queued last is given up most often.
        for (item = s_state->pending.Last(); item && item->key != key;)
            item = s_state->pending.Prev(*item);
        if (!item || !ED_CHECK(W9xFileIsRead(*item->operation)) || !ED_CHECK(item->waiters.IsEmpty()))
            return false;
        item->link.Unlink();
        --s_state->pendingReads;
        W9xFileDropRef(item->file);
    }
    W9xFileFreeBlock(item->operation);
    delete item;
    return true;
}

bool W9xFileWait(W9xFileRec*, uint32_t key, uint32_t timeoutMs)
{
    Waiter waiter{{}, nullptr};
    {
        std::unique_lock guard(s_lock);
        W9xWorkItem* item = FindItem(key);
        if (!item)
            return true;
        if (timeoutMs == 0)
            return false;
        // When no worker has come to it yet, doing it takes less time than waiting for one.
        if (timeoutMs == INFINITE && (item->isAwaited || MayRunNow(*item)))
        {
            guard.release();
            if (std::exchange(item->isAwaited, false))
                Run(item, {});
            else
                RunPending(item);
            return true;
        }
        waiter.event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        item->waiters.Append(waiter);
    }
    const bool isDone = WaitForSingleObject(waiter.event, timeoutMs) == WAIT_OBJECT_0;
    if (!isDone)
    {
        std::lock_guard guard(s_lock);
        waiter.link.Unlink();
    }
    CloseHandle(waiter.event);
    return isDone;
}
