// The kernel object of a thread, for the sources of this folder.
#pragma once

#include "Win/KernelInt.h"

#include <pthread.h>

class MutexObject;

class ThreadObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::THREAD;

    ThreadObject() : KernelObject(KIND) {}
    ~ThreadObject() override;

    bool TryTake(ThreadObject&, DWORD&) override { return hasEnded; }

    // A thread counts as ended only when nothing of it runs any more, its thread-local destructors included.
    void AfterWait() override;

    unsigned (*body)(void*) = nullptr;
    void* parameter = nullptr;
    std::atomic<int> id = 0;     // of the system; 0 until it runs

    // Under the kernel lock.
    bool hasEnded = false;
    DWORD exitCode = STILL_ACTIVE;
    std::vector<MutexObject*> ownedMutexes;

    // Suspension: the thread stops itself, in a signal handler, while the count isn't 0.
    std::atomic<uint32_t> suspendCount = 0;
    std::atomic<uint32_t> isStopped = 0;
    CONTEXT stoppedContext{};     // valid while it is stopped

    // Joined by the first wait that it ended, detached when nobody waits.
    std::mutex joinLock;
    pthread_t native{};
    bool canJoin = false;
};
