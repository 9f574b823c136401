#include "Platform/Exe/W9xWork.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/W9xFile.h"
#include "Platform/Exe/W9xThread.h"

#include <utility>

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

// Whether an operation has to wait for one that runs. Some that were queued behind it may run already.
bool MustWait(const W9xWorkItem& next)
{
    for (const W9xWorkItem& item : s_state->active)
        if (static_cast<int32_t>(item.key - next.key) < 0 && !MayPass(next, item))
            return true;
    return false;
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

void W9xWorkItemFinish(W9xWorkItem* item)
{
    {
        std::lock_guard guard(s_lock);
        item->link.Unlink();
        while (Waiter* waiter = item->waiters.PopFirst())
            SetEvent(waiter->event);
        W9xFileDropRef(item->file);
        if (std::exchange(s_state->hasLeftWork, false))
            SetEvent(s_state->work);     // this one may go on to other things
        if (s_state->pendingReads != 0)
            SetEvent(s_state->reads);     // one may have waited for this, and a flush may come next
    }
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

W9xWorkItem* FirstReadToRun()
{
    if (s_state->pendingReads != 0)
        for (W9xWorkItem& item : s_state->pending)
            if (W9xFileIsRead(*item.operation) && MayRunNow(item))
                return &item;
    return nullptr;
}

// Runs a pending operation. The caller holds the lock and loses it.
void Run(W9xWorkItem* item)
{
    item->link.Unlink();
    s_state->active.Append(*item);
    s_state->pendingReads -= W9xFileIsRead(*item->operation);
    if (FirstToRun())
        SetEvent(s_state->work);     // the other worker can go on meanwhile
    if (s_state->pendingReads != 0)
        SetEvent(s_state->reads);
    W9xFileExecute(item->file, item->operation, s_lock, item->key);
    W9xWorkItemFinish(item);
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
    Run(item);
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
    Run(item);
    return true;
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

uint32_t W9xFileQueue(W9xFileRec* file, W9xFileOp* operation)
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
        s_state->pending.Append(*item);
        s_state->pendingReads += isRead;
        isBusy = !s_state->active.IsEmpty();
    }
    if (isRead && isBusy)     // else a worker comes at once, and two would get into each other's way
        SetEvent(s_state->reads);
    SetEvent(s_state->work);
    return key;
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
        if (timeoutMs == INFINITE && MayRunNow(*item))
        {
            guard.release();
            Run(item);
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
