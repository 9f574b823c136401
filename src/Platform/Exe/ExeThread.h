// The process's threads: the wait of the main thread, the two workers, named threads, and the end of them all.
//
// The workers run the poll procedures (one worker at a time) and the queued file operations. Every thread must end
// by itself when its module is stopped: ExeShutdown waits for it.
#pragma once

#include "Base/rtl/List.h"
#include "Base/rtl/Types.h"
#include "Win/Types.h"

void ExeRun();      // blocks the calling thread until ExeStop
void ExeStop();     // from any thread; before ExeRun, it makes that return at once
void ExeSleep(uint32_t ms);

// Starts the workers, once. Whoever needs them calls it first.
void ExeEnsureStarted();

// Stops all threads of the layer and what they still had to do, in their order. On the main thread, at the end of
// the process; afterwards the layer can be started anew. False when a thread didn't end: then the process must do so
// at once, since that thread still uses what exit routines would destroy.
bool ExeShutdown();

// A named thread. Its record lives until its body returns.
constexpr size_t EXE_THREAD_NAME_SIZE = 16;
struct ExeThreadRecord
{
    ListLink link;
    uint32_t (*body)(ExeThreadRecord* record);
    HANDLE handle;
    void* parameter;
    char16_t name[EXE_THREAD_NAME_SIZE];
};
using ExeThreadProc = uint32_t (*)(ExeThreadRecord* record);
using ExeThreadList = List<ExeThreadRecord, &ExeThreadRecord::link>;

// The body finds its parameter in the record; its result is the thread's exit code. The caller owns the handle, which
// is null when the system refused. A name of 16 or more characters is cut.
HANDLE ExeThreadCreate(ExeThreadProc body, void* parameter, const char16_t* name);

// The watchdog writes the stacks of all named threads into the crash log while Ctrl, Alt, Shift, D and L are held.
enum ExeWatchdogMode : uint32_t
{
    EXE_WATCHDOG_KEYS = 1
};
void ExeWatchdogStart(uint32_t set, uint32_t clear);

// Poll procedures answer in how many milliseconds they want to be called again: 0 for at once, EXE_POLL_NEVER for
// only after other work. Only one worker at a time runs them; worker ids start at 1.
constexpr uint32_t EXE_POLL_NEVER = 0xFFFFFFFF;
using ExePollProc = uint32_t (*)(TimeMs now, uint32_t workerId);
void ExeTimerAddPollProc(ExePollProc proc);
void ExeTimerRemovePollProc(ExePollProc proc);
void ExePollNow();     // has a worker run them, unless one does so already
uint32_t ExeTimerRunPollProcs(TimeMs now, uint32_t workerId);

// Whether this thread may wait for a timer's procedure to end: all may, but workers only inside poll procedures.
bool ExeCanWait();
