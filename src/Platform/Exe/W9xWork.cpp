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

constinit HANDLE s_work = nullptr;
constinit ExeLock s_lock{LockRank::WORKER};
constinit Lasting<WorkList> s_pending;
constinit Lasting<WorkList> s_active;
constinit uint32_t s_lastKey = 0;
constinit bool s_isClosed = true;
constinit bool s_hasLeftWork = false;     // a worker left the next operation to the one that was busy with its file

W9xWorkItem* FindItem(uint32_t key)
{
    for (const WorkList* list : {&*s_pending, &*s_active})
        for (W9xWorkItem& item : *list)
            if (item.key == key)
                return &item;
    return nullptr;
}

bool IsBusy(const W9xFileRec* file)
{
    for (const W9xWorkItem& item : *s_active)
        if (item.file == file)
            return true;
    return false;
}

void W9xWorkItemFinish(W9xWorkItem* item)
{
    W9xFileFreeBlock(item->file, item->operation);
    {
        std::lock_guard guard(s_lock);
        item->link.Unlink();
        while (Waiter* waiter = item->waiters.PopFirst())
            SetEvent(waiter->event);
        W9xFileDropRef(item->file);
        if (std::exchange(s_hasLeftWork, false))
            SetEvent(s_work);     // this one may go on to other things
    }
    delete item;
}

// Runs the first pending operation. The caller holds the lock and loses it.
void RunFirst()
{
    W9xWorkItem* item = s_pending->PopFirst();
    s_active->Append(*item);
    W9xFileExecute(item->file, item->operation, s_lock, item->key);
    W9xWorkItemFinish(item);
}
}

void W9xWorkOpen()
{
    s_work = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    ED_CHECK(s_work);
    std::lock_guard guard(s_lock);
    s_isClosed = false;
}

HANDLE W9xWorkGetEvent()
{
    return s_work;
}

bool W9xWorkRunNext()
{
    s_lock.lock();
    // While the file is busy this worker would only wait, with the lock that everybody needs to queue more.
    const W9xWorkItem* item = s_pending->First();
    s_hasLeftWork = item && IsBusy(item->file);
    if (!item || s_hasLeftWork)
    {
        s_lock.unlock();
        return false;
    }
    RunFirst();
    return true;
}

void W9xWorkClose()
{
    for (;; ExeSleep(CLOSE_STEP_MS))
    {
        std::lock_guard guard(s_lock);
        if (!s_pending->IsEmpty() || !s_active->IsEmpty())
            continue;
        s_isClosed = true;
        return;
    }
}

void W9xWorkFree()
{
    CloseHandle(std::exchange(s_work, nullptr));
}

uint32_t W9xFileQueue(W9xFileRec* file, W9xFileOp* operation)
{
    auto* item = new W9xWorkItem{};
    item->file = file;
    item->operation = operation;
    uint32_t key = 0;
    {
        std::lock_guard guard(s_lock);
        if (!ED_CHECK(!s_isClosed))
        {
            W9xFileFreeBlock(file, operation);
            delete item;
            return 0;
        }
        W9xFileAddRef(file);
        if (++s_lastKey == 0)
            ++s_lastKey;
        key = item->key = s_lastKey;
        s_pending->Append(*item);
    }
    SetEvent(s_work);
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
        if (timeoutMs == INFINITE && item == s_pending->First() && !IsBusy(item->file))
        {
            guard.release();
            RunFirst();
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
