#include "Platform/Exe/W9xThread.h"

#include "Base/Error/Check.h"
#include "Platform/Exe/ExeDriver.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Exe/W9xWork.h"
#include "Win/Kernel.h"

#include <atomic>
#include <iterator>
#include <utility>

constinit const ExeDriver g_exeDriver = {.stop = W9xStop,
                                         .run = W9xRun,
                                         .startWorkers = W9xWorkersStart,
                                         .stopWorkers = W9xWorkersStop,
                                         .sleep = W9xSleep,
                                         .allocBlock = W9xFileAlloc,
                                         .freeBlock = W9xFileFree,
                                         .openFile = W9xFileOpen,
                                         .createFile = W9xFileCreate,
                                         .releaseFile = W9xFileRelease,
                                         .readFile = W9xFileRead,
                                         .writeFile = W9xFileWrite,
                                         .queueFlush = W9xFileQueueFlush,
                                         .waitForFile = W9xFileWait,
                                         .cancelRead = W9xFileCancelRead,
                                         .queueMarker = W9xFileQueueMarker,
                                         .setFileTime = W9xFileSetTimeSlot,
                                         .connectSocket = W9xSocketConnect,
                                         .cancelConnect = W9xSocketCancelConnect,
                                         .sendSocket = W9xSocketSend,
                                         .shutdownSocket = W9xSocketShutdown,
                                         .destroySocket = W9xSocketDestroy,
                                         .setSocketOption = W9xSocketSetOption};

namespace
{
constexpr uintptr_t WORKERS = 2;

constinit HANDLE s_stop = nullptr;
constinit HANDLE s_workers[WORKERS] = {};
constinit HANDLE s_reader = nullptr;
constinit volatile LONG s_pollers = -1;               // 0 while a worker has the role
constinit std::atomic<bool> s_pollsAgain = false;     // something new is due since the poll began

// The event that ends the run exists from its first use, so that a stop before the run is not lost.
HANDLE QuitEvent()
{
    static const HANDLE event = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    return event;
}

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

// Once the game runs, one worker has all the queued operations. Reads have this thread besides, so that none that somebody
// looks for now and then stands behind a flush.
uint32_t W9xReaderMain(ExeThreadRecord*)
{
    const HANDLE events[] = {s_stop, W9xWorkGetReadEvent()};
    while (WaitForMultipleObjects(std::size(events), events, FALSE, INFINITE) != WAIT_OBJECT_0)
        while (W9xWorkRunNextRead())
        {
        }
    return 0;
}
}

void W9xRun()
{
    WaitForSingleObject(QuitEvent(), INFINITE);
    ResetEvent(QuitEvent());
}

void W9xStop()
{
    SetEvent(QuitEvent());
}

void W9xSleep(uint32_t ms)
{
    Sleep(ms);
}

void W9xWorkersStart()
{
    s_stop = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    ED_CHECK(s_stop);
    W9xWorkOpen();
    for (uintptr_t i = 0; i < WORKERS; ++i)
        s_workers[i] = ExeThreadCreate(W9xWorkerMain, reinterpret_cast<void*>(i), u"W9xWorker");
    s_reader = ExeThreadCreate(W9xReaderMain, nullptr, u"W9xReader");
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
    WaitForSingleObject(s_reader, timeoutMs);
    CloseHandle(std::exchange(s_reader, nullptr));
    for (uintptr_t i = WORKERS; i-- > 0;)
    {
        WaitForSingleObject(s_workers[i], timeoutMs);
        CloseHandle(std::exchange(s_workers[i], nullptr));
    }
    W9xSocketStopThread();
    W9xWorkFree();
    CloseHandle(std::exchange(s_stop, nullptr));
    ResetEvent(QuitEvent());     // it may have been set more than once
}
