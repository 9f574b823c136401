#include "Platform/Exe/W9xThread.h"

#include "Base/Error/Check.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Exe/W9xSocket.h"
#include "Platform/Exe/W9xWork.h"
#include "Win/Kernel.h"

#include <atomic>
#include <iterator>
#include <utility>

namespace
{
constexpr uintptr_t WORKERS = 2;

constinit HANDLE s_stop = nullptr;
constinit HANDLE s_workers[WORKERS] = {};
constinit volatile LONG s_pollers = -1;               // 0 while a worker has the role
constinit std::atomic<bool> s_pollsAgain = false;     // something new is due since the poll began

// One worker at a time runs the poll procedures. It keeps the role while they report work that is due now: so the
// worker that steps the interactive context goes on to do so, and the other one has the queued operations.
uint32_t W9xWorkerMain(ExeThreadRecord* record)
{
    const auto workerId = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(record->parameter)) + 1;
    const HANDLE events[] = {s_stop, W9xWorkGetEvent()};
    ExeTime clock;
    ExeTimeStart(&clock);
    bool isPoller = false;
    bool wasWoken = false;
    for (;;)
    {
        uint32_t wait = INFINITE;
        if (!isPoller)
        {
            isPoller = InterlockedIncrement(&s_pollers) == 0;
            if (!isPoller)
                InterlockedDecrement(&s_pollers);
        }
        if (isPoller)
        {
            s_pollsAgain = false;
            wait = ExeTimerRunPollProcs(ExeTimeNow(&clock), workerId);
            isPoller = wait == 0;
            if (!isPoller)
            {
                InterlockedDecrement(&s_pollers);
                // Another worker may have been woken for it, and found the role taken.
                if (s_pollsAgain)
                    wait = 0;
            }
            else if (std::exchange(wasWoken, false))
                SetEvent(events[1]);     // it may have been for an operation: that is for the other worker now
        }
        if (!isPoller && W9xWorkRunNext())
            wait = 0;

        const DWORD result =
            wait == 0 ? WaitForSingleObject(s_stop, 0) : WaitForMultipleObjects(std::size(events), events, FALSE, wait);
        if (result == WAIT_OBJECT_0)
            break;
        wasWoken = wasWoken || result == WAIT_OBJECT_0 + 1;
    }
    if (isPoller)
        InterlockedDecrement(&s_pollers);
    return 0;
}
}

void W9xWorkersStart()
{
    s_stop = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    ED_CHECK(s_stop);
    W9xWorkOpen();
    for (uintptr_t i = 0; i < WORKERS; ++i)
        s_workers[i] = ExeThreadCreate(W9xWorkerMain, reinterpret_cast<void*>(i), u"W9xWorker");
}

void W9xWorkersWake()
{
    s_pollsAgain = true;
    SetEvent(W9xWorkGetEvent());
}

void W9xWorkersStop(uint32_t timeoutMs)
{
    W9xWorkClose();
    SetEvent(s_stop);
    for (uintptr_t i = WORKERS; i-- > 0;)
    {
        WaitForSingleObject(s_workers[i], timeoutMs);
        CloseHandle(std::exchange(s_workers[i], nullptr));
    }
    W9xSocketStopThread();
    W9xWorkFree();
    CloseHandle(std::exchange(s_stop, nullptr));
}
