// Locks of the platform layer, each with its rank, and the one order in which they nest.
//
// A thread may take a lock only while all that it holds have lower ranks; taking one again that it holds is fine.
// Builds with checks tell who breaks the order, before two threads ever meet in it.
#pragma once

#include "Win/Kernel.h"
#include "Win/Lock.h"

enum class LockRank : uint8_t
{
    CONTENT,        // what the file client keeps of its servers, requests and jobs
    FILE_LAYER,     // of archives and streams; completions of file operations take it while they hold none
    NETWORK,        // what the socket and look-up threads tell the network layer
    SOUND,          // the decode thread's lists of work
    SOUND_DEVICE,
    START,
    WORKER,
    FILE,          // of one open file
    POLL_LIST,     // never held while a poll procedure runs
    TIMER,         // never held while a timer procedure runs
    SOCKET_TABLE,
    SOCKET,
    LOOKUP,
    SCHEDULER,      // released while a step runs
    QUEUE,          // of events
    THREAD_LIST     // threads are started under most of the others
};

// Use it with std::lock_guard.
class ExeLock
{
public:
    explicit constexpr ExeLock(LockRank rank) : m_rank(rank) {}
    ExeLock(const ExeLock&) = delete;
    ExeLock& operator=(const ExeLock&) = delete;

#ifdef NDEBUG
    void lock()
    {
        m_mutex.lock();
    }
    void unlock()
    {
        m_mutex.unlock();
    }
#else
    void lock();
    void unlock();
#endif

private:
    WinLock m_mutex;
    [[maybe_unused]] const LockRank m_rank;
};
