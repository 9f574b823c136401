// Threads, their suspension, and thread-local slots.
#include "Win/ThreadObject.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cerrno>
#include <csignal>
#include <ctime>
#include <new>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace
{
constexpr size_t MIN_STACK_SIZE = 1 << 20;

int StopSignal()
{
    return SIGRTMIN + 5;
}

// The calling thread's object. The plain pointer stays readable while thread-local objects are destroyed.
constinit thread_local ThreadObject* t_thread = nullptr;

constinit thread_local bool t_isEnding = false;

// Looks after the object of a thread that others started.
struct ForeignThread
{
    std::shared_ptr<ThreadObject> thread = std::make_shared<ThreadObject>();
    ~ForeignThread()
    {
        AbandonMutexes(*thread);
        t_thread = nullptr;
        t_isEnding = true;
    }
};

void SetThreadEnded(ThreadObject& thread, DWORD exitCode)
{
    WakeList wakes;
    std::lock_guard guard(g_kernelLock);
    if (thread.hasEnded)
        return;
    thread.hasEnded = true;
    thread.exitCode = exitCode;
    EndWaits(thread, wakes);
}

// On the thread itself, when its stoppedContext is filled.
void StayStopped(ThreadObject& thread)
{
    thread.isStopped.store(1, std::memory_order_release);
    FutexWake(&thread.isStopped, 1);
    while (const uint32_t count = thread.suspendCount.load(std::memory_order_acquire))
        FutexWait(thread.suspendCount, count, -1);
    thread.isStopped.store(0, std::memory_order_release);
}

// Runs on the thread that is to stop, wherever it stood.
void OnStopSignal(int, siginfo_t*, void* signalContext)
{
    const int savedErrno = errno;
    // The look at the count also orders this stop after all reads of the context of an earlier one.
    if (ThreadObject* thread = t_thread; thread && thread->suspendCount.load(std::memory_order_acquire))
    {
        ContextFromSignal(thread->stoppedContext, signalContext);
        StayStopped(*thread);
    }
    errno = savedErrno;
}

void InstallStopSignal()
{
    static const bool installed = []
    {
        struct sigaction action = {};
        action.sa_sigaction = OnStopSignal;
        action.sa_flags = SA_SIGINFO | SA_RESTART;
        sigfillset(&action.sa_mask);
        return sigaction(StopSignal(), &action, nullptr) == 0;
    }();
    (void)installed;
}

void* RunThread(void* parameter)
{
    const std::unique_ptr<std::shared_ptr<ThreadObject>> given(static_cast<std::shared_ptr<ThreadObject>*>(parameter));
    ThreadObject& thread = **given;
    t_thread = &thread;
    thread.id.store(gettid(), std::memory_order_release);
    RtlCaptureContext(&thread.stoppedContext);
    StayStopped(thread);
    unsigned exitCode;
    {
        ExceptionStack exceptionStack;
        exitCode = thread.body(thread.parameter);
    }
    AbandonMutexes(thread);
    SetThreadEnded(thread, exitCode);
    t_thread = nullptr;
    return nullptr;
}
}

std::shared_ptr<ThreadObject> CurrentThreadPtr()
{
    return std::static_pointer_cast<ThreadObject>(CurrentThreadObject().shared_from_this());
}

ThreadObject& CurrentThreadObject()
{
    if (!t_thread)
    {
        // Exit routines may still wait when the thread's own objects are gone: their object stays for good.
        if (t_isEnding)
            t_thread = (*new std::shared_ptr<ThreadObject>(std::make_shared<ThreadObject>())).get();
        else
        {
            thread_local ForeignThread foreign;
            t_thread = foreign.thread.get();
        }
        t_thread->id = gettid();
    }
    return *t_thread;
}

ThreadObject::~ThreadObject()
{
    if (canJoin)
        pthread_detach(native);
}

void ThreadObject::AfterWait()
{
    std::lock_guard guard(joinLock);
    if (canJoin && !pthread_equal(native, pthread_self()))
    {
        canJoin = false;
        pthread_join(native, nullptr);
    }
}

namespace
{
// The system answers the same to too many threads and where there is too little memory for a stack.
bool HasRoomFor(size_t stack)
{
    void* const room = mmap(nullptr, stack, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return room != MAP_FAILED && munmap(room, stack) == 0;
}
}

uintptr_t _beginthreadex(SECURITY_ATTRIBUTES*, unsigned stackSize, unsigned (*body)(void*), void* parameter,
                         unsigned flags, unsigned* threadId)
{
    InstallStopSignal();
    auto thread = std::make_shared<ThreadObject>();
    thread->body = body;
    thread->parameter = parameter;
    thread->suspendCount = flags & CREATE_SUSPENDED ? 1 : 0;
    const HANDLE handle = HandleAdd(thread);
    if (!handle)
        return 0;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    size_t standard = 0;
    pthread_attr_getstacksize(&attributes, &standard);
    const size_t size = std::max({standard, size_t{stackSize}, MIN_STACK_SIZE});
    pthread_attr_setstacksize(&attributes, size);
    auto* given = new std::shared_ptr<ThreadObject>(thread);
    int error;
    {
        std::lock_guard guard(thread->joinLock);
        error = pthread_create(&thread->native, &attributes, RunThread, given);
        thread->canJoin = error == 0;
    }
    pthread_attr_destroy(&attributes);
    if (error)
    {
        delete given;
        CloseHandle(handle);
        SetLastError(HasRoomFor(size) ? ErrorFromErrno(error) : ERROR_NOT_ENOUGH_MEMORY);
        return 0;
    }
    if (threadId)
    {
        while (!thread->id.load(std::memory_order_acquire))
            Sleep(0);
        *threadId = static_cast<unsigned>(thread->id.load());
    }
    return reinterpret_cast<uintptr_t>(handle);
}

// The lock is held until the thread has stopped, so that no thread ever stops while it holds it itself.
DWORD SuspendThread(HANDLE handle)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    if (!thread)
        return 0xFFFFFFFF;
    std::lock_guard guard(g_kernelLock);
    if (thread->hasEnded || thread.get() == t_thread)
    {
        SetLastError(ERROR_ACCESS_DENIED);
        return 0xFFFFFFFF;
    }
    const uint32_t previous = thread->suspendCount.fetch_add(1, std::memory_order_acq_rel);
    if (previous > 0)
        return previous;
    int id;
    while ((id = thread->id.load(std::memory_order_acquire)) == 0)
        sched_yield();
    if (syscall(SYS_tgkill, getpid(), id, StopSignal()) != 0)
    {
        thread->suspendCount.fetch_sub(1, std::memory_order_acq_rel);
        SetLastError(ERROR_ACCESS_DENIED);
        return 0xFFFFFFFF;
    }
    while (!thread->isStopped.load(std::memory_order_acquire))
        FutexWait(thread->isStopped, 0, -1);
    return previous;
}

DWORD ResumeThread(HANDLE handle)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    if (!thread)
        return 0xFFFFFFFF;
    std::lock_guard guard(g_kernelLock);
    const uint32_t previous = thread->suspendCount.load(std::memory_order_acquire);
    if (previous == 0)
        return 0;
    thread->suspendCount.store(previous - 1, std::memory_order_release);
    FutexWake(&thread->suspendCount, 1);

    // A thread that is suspended again must stop anew, so wait until it has left the old stop.
    if (previous == 1)
        while (thread->isStopped.load(std::memory_order_acquire))
            sched_yield();
    return previous;
}

BOOL GetThreadContext(HANDLE handle, CONTEXT* context)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    if (!thread)
        return FALSE;
    std::lock_guard guard(g_kernelLock);
    if (!thread->isStopped.load(std::memory_order_acquire))
        return FailWith(ERROR_ACCESS_DENIED);
    *context = thread->stoppedContext;
    return TRUE;
}

// The system shares its processors fairly without it, and would not let a user raise what was lowered.
BOOL SetThreadPriority(HANDLE thread, int)
{
    return HandleGet<ThreadObject>(thread) != nullptr;
}

BOOL GetExitCodeThread(HANDLE handle, DWORD* code)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    if (!thread)
        return FALSE;
    std::lock_guard guard(g_kernelLock);
    *code = thread->exitCode;
    return TRUE;
}

BOOL TerminateThread(HANDLE handle, DWORD code)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    if (!thread)
        return FALSE;
    {
        std::lock_guard guard(thread->joinLock);
        if (thread->canJoin)
            pthread_detach(thread->native);
        thread->canJoin = false;
    }
    SetThreadEnded(*thread, code);
    return TRUE;
}

HANDLE GetCurrentThread()
{
    return reinterpret_cast<HANDLE>(static_cast<intptr_t>(-2));
}

DWORD GetCurrentThreadId()
{
    constinit thread_local DWORD id = 0;
    if (!id)
        id = static_cast<DWORD>(gettid());
    return id;
}

DWORD GetThreadId(HANDLE handle)
{
    const auto thread = HandleGet<ThreadObject>(handle);
    return thread ? static_cast<DWORD>(thread->id.load(std::memory_order_acquire)) : 0;
}

void Sleep(DWORD milliseconds)
{
    if (milliseconds == 0)
    {
        sched_yield();
        return;
    }
    timespec until;
    clock_gettime(CLOCK_MONOTONIC, &until);
    until.tv_sec += milliseconds / 1000;
    until.tv_nsec += milliseconds % 1000 * 1'000'000L;
    if (until.tv_nsec >= 1'000'000'000)
    {
        ++until.tv_sec;
        until.tv_nsec -= 1'000'000'000;
    }
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr) == EINTR || milliseconds == INFINITE)
        ;
}

void InitializeCriticalSection(CRITICAL_SECTION* section)
{
    new (section) CRITICAL_SECTION;
}

// Holds nothing that must be given back.
void DeleteCriticalSection(CRITICAL_SECTION*)
{
}

// ------------------------------------------------------------------------------------------------ slots

namespace
{
constexpr size_t TLS_SLOTS = 256;

struct TlsValue
{
    void* value;
    uint32_t use;     // of the slot when it was stored: a value of an earlier use counts as null
};

constinit std::mutex s_tlsLock;
constinit std::bitset<TLS_SLOTS> s_tlsTaken;
constinit std::array<std::atomic<uint32_t>, TLS_SLOTS> s_tlsUses{};
constinit thread_local std::array<TlsValue, TLS_SLOTS> t_tls{};
}

DWORD TlsAlloc()
{
    std::lock_guard guard(s_tlsLock);
    for (DWORD slot = 0; slot < TLS_SLOTS; ++slot)
        if (!s_tlsTaken[slot])
        {
            s_tlsTaken[slot] = true;
            ++s_tlsUses[slot];
            return slot;
        }
    return TLS_OUT_OF_INDEXES;
}

BOOL TlsFree(DWORD slot)
{
    std::lock_guard guard(s_tlsLock);
    if (slot >= TLS_SLOTS || !s_tlsTaken[slot])
        return FailWith(ERROR_INVALID_PARAMETER);
    s_tlsTaken[slot] = false;
    return TRUE;
}

void* TlsGetValue(DWORD slot)
{
    if (slot >= TLS_SLOTS)
        return nullptr;
    return t_tls[slot].use == s_tlsUses[slot].load(std::memory_order_relaxed) ? t_tls[slot].value : nullptr;
}

BOOL TlsSetValue(DWORD slot, void* value)
{
    if (slot >= TLS_SLOTS)
        return FailWith(ERROR_INVALID_PARAMETER);
    t_tls[slot] = {value, s_tlsUses[slot].load(std::memory_order_relaxed)};
    return TRUE;
}
