#include "Platform/Exe/ExeThread.h"

#include "Base/Error/Check.h"
#include "Base/Error/Deadlock.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeAddr.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeDriver.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeParallel.h"
#include "Platform/Exe/ExeSelfTest.h"
#include "Platform/Exe/ExeTimer.h"
#include "Platform/Exe/W9xThread.h"
#include "Win/Crash.h"
#include "Win/Kernel.h"
#include "Win/Socket.h"
#include "Win/Window.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace
{
constexpr uint32_t SHUTDOWN_STEP_MS = 10;
constexpr uint32_t SHUTDOWN_WAIT_MS = 10'000;
constexpr uint32_t WATCHDOG_PERIOD_MS = 5000;

constinit ExeLock s_startLock{LockRank::START};
constinit std::atomic<bool> s_started = false;

constinit ExeLock s_threadLock{LockRank::THREAD_LIST};
constinit Lasting<ExeThreadList> s_threads;

constinit ExeLock s_pollLock{LockRank::POLL_LIST};
constinit Lasting<Array<ExePollProc>> s_pollProcs;

// Set on a worker while it runs no poll procedure.
constinit thread_local bool t_cantWait = false;

void StartSockets()
{
    constexpr WORD VERSION = 0x0101;
    WSADATA data{};
    if (const int error = WSAStartup(VERSION, &data))
        ExeReportSystemError("WSAStartup %#x", error);
    else if (data.wVersion != VERSION)
        ExeReportSystemError("WSA version %#x", uint32_t{data.wVersion});
}

unsigned ExeThreadOnStart(void* parameter)
{
    auto* record = static_cast<ExeThreadRecord*>(parameter);
    ExeCountStat(ExeStat::THREADS_STARTED, 1);
    const uint32_t result = record->body(record);
    {
        std::lock_guard guard(s_threadLock);
        record->link.Unlink();
    }
    delete record;
    ExeCountStat(ExeStat::THREADS_RUNNING, -1);
    return result;
}
}

// ------------------------------------------------------------------------------------------------ run and stop

void ExeRun()
{
    g_exeDriver.run();
}

void ExeStop()
{
    g_exeDriver.stop();
}

void ExeSleep(uint32_t ms)
{
    g_exeDriver.sleep(ms);
}

void ExeEnsureStarted()
{
    if (s_started)
        return;
    std::lock_guard guard(s_startLock);
    if (s_started)
        return;
    StartSockets();
    WinGuardExit();
    g_exeDriver.startWorkers();
    s_started = true;
}

// ------------------------------------------------------------------------------------------------ named threads

HANDLE ExeThreadCreate(ExeThreadProc body, void* parameter, const char16_t* name)
{
    if (!ED_CHECK(body && name))
        return nullptr;
    auto* record = new ExeThreadRecord{};
    record->body = body;
    record->parameter = parameter;
    StrCopyW(record->name, name, EXE_THREAD_NAME_SIZE);

    const uintptr_t thread = _beginthreadex(nullptr, 0, ExeThreadOnStart, record, CREATE_SUSPENDED, nullptr);
    if (!thread)
    {
        const DWORD reason = GetLastError();
        LogPrint(LOG_FAILURE, "%s (%u)", "ExeThread.cpp", reason);
        delete record;
        if (reason == ERROR_NOT_ENOUGH_MEMORY)
            MemFailOutOfMemory(__FILE__, __LINE__);
        else
            ED_FAIL("_beginthreadex");
        return nullptr;
    }
    const HANDLE handle = reinterpret_cast<HANDLE>(thread);
    record->handle = handle;
    ExeCountStat(ExeStat::THREADS_RUNNING, 1);     // already now, so that the shutdown waits for it
    {
        std::lock_guard guard(s_threadLock);
        s_threads->Append(*record);
    }
    ResumeThread(handle);
    return handle;
}

// ------------------------------------------------------------------------------------------------ watchdog

namespace
{
struct Watchdog
{
    std::atomic<uint32_t> mode = 0;
    std::atomic<bool> stop = false;
    HANDLE event = nullptr;
    HANDLE thread = nullptr;
};
constinit Watchdog s_watchdog;

bool AreReportKeysHeld()
{
    constexpr int KEYS[] = {'D', 'L', VK_MENU, VK_SHIFT, VK_CONTROL};
    return std::all_of(std::begin(KEYS), std::end(KEYS), [](int key) { return GetAsyncKeyState(key) < 0; });
}

unsigned ExeWatchdogMain(void*)
{
    for (;;)
    {
        const bool asked = WaitForSingleObject(s_watchdog.event, WATCHDOG_PERIOD_MS) == WAIT_OBJECT_0;
        if (s_watchdog.stop)
            return 0;
        if (!asked && !(s_watchdog.mode & EXE_WATCHDOG_KEYS && AreReportKeysHeld()))
            continue;
        std::lock_guard guard(s_threadLock);
        EdCheckDeadlock(*s_threads);
    }
}

void StopWatchdog()
{
    if (!s_watchdog.thread)
        return;
    s_watchdog.stop = true;
    SetEvent(s_watchdog.event);
    WaitForSingleObject(s_watchdog.thread, INFINITE);
    CloseHandle(std::exchange(s_watchdog.thread, nullptr));
    CloseHandle(std::exchange(s_watchdog.event, nullptr));
}
}

void ExeWatchdogStart(uint32_t set, uint32_t clear)
{
    std::lock_guard guard(s_startLock);
    s_watchdog.mode = (s_watchdog.mode | set) & ~clear;
    if (set == 0 || s_watchdog.thread)
        return;
    s_watchdog.stop = false;
    s_watchdog.event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    if (!s_watchdog.event)
        ExeReportSystemError("CreateEvent %#x", GetLastError());
    s_watchdog.thread = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, ExeWatchdogMain, nullptr, 0, nullptr));
    if (!s_watchdog.thread)
        ExeReportSystemError("_beginthreadex %#x", GetLastError());
    else
        SetThreadPriority(s_watchdog.thread, THREAD_PRIORITY_TIME_CRITICAL);
}

// ------------------------------------------------------------------------------------------------ shutdown

namespace
{
// Each thread was told to end by the module that started it. One that doesn't is worth a report, not a hung process.
bool ExeThreadShutdown()
{
    StopWatchdog();
    for (uint32_t slept = 0; ExeGetStat(ExeStat::THREADS_RUNNING) != 0 && slept < SHUTDOWN_WAIT_MS;
         slept += SHUTDOWN_STEP_MS)
        ExeSleep(SHUTDOWN_STEP_MS);
    std::lock_guard guard(s_threadLock);
    if (s_threads->IsEmpty())
        return true;
    LogPrint(LOG_FAILURE, "Deadlock on shutdown");
    EdCheckDeadlock(*s_threads);
    return false;
}
}

bool ExeShutdown()
{
    // What still runs on the workers may ask for them, so the lock is free while they end.
    if (s_started)
        g_exeDriver.stopWorkers(INFINITE);
    s_started = false;
    ExeTimerShutdown(INFINITE);
    {
        std::lock_guard guard(s_pollLock);
        ED_CHECK(s_pollProcs->IsEmpty());
    }
    ExeAddrStopThread(INFINITE);
    ExeParallelStop();
    const bool haveEnded = ExeThreadShutdown();
    ExeSelfTestRelease();
    WSACleanup();
    return haveEnded;
}

// ------------------------------------------------------------------------------------------------ poll procedures

void ExeTimerAddPollProc(ExePollProc proc)
{
    if (!ED_CHECK(proc))
        return;
    ExeEnsureStarted();
    {
        std::lock_guard guard(s_pollLock);
        s_pollProcs->Append(proc);
    }
    ExePollNow();     // the workers may have found nothing to poll, and rest
}

void ExeTimerRemovePollProc(ExePollProc proc)
{
    std::lock_guard guard(s_pollLock);
    for (size_t i = 0; i < s_pollProcs->Count(); ++i)
        if ((*s_pollProcs)[i] == proc)
            return s_pollProcs->RemoveUnordered(i);
}

void ExePollNow()
{
    W9xWorkersWake();
}

uint32_t ExeTimerRunPollProcs(TimeMs now, uint32_t workerId)
{
    constexpr size_t MOST = 16;
    ExePollProc procs[MOST];
    size_t count = 0;
    {
        std::lock_guard guard(s_pollLock);
        count = std::min(s_pollProcs->Count(), MOST);
        std::copy_n(s_pollProcs->Data(), count, procs);
    }
    PropSetContext(nullptr);
    t_cantWait = false;
    uint32_t wait = EXE_POLL_NEVER;
    for (size_t i = 0; i < count; ++i)
        wait = std::min(wait, procs[i](now, workerId));
    t_cantWait = true;
    PropSetContext(nullptr);
    return wait;
}

bool ExeCanWait()
{
    return !t_cantWait;
}
