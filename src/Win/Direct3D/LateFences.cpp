// When the processor draws (llvmpipe), its threads count themselves on a fence behind a lock. Whoever waits looks at the count
// without it: he may free the fence while the last thread, which lost its processor just then, has still to leave the lock. It
// writes a zero there, by then into memory that is somebody else's. So a lock is only destroyed once it is left.
#include <ctime>
#include <dlfcn.h>
#include <pthread.h>
#include <unistd.h>

// Libraries find it before the system's own.
extern "C" [[gnu::visibility("default")]] int pthread_mutex_destroy(pthread_mutex_t* mutex) noexcept
{
    constexpr time_t LONGEST = 1;     // seconds: who ended while he held it never leaves it
    static const auto destroy = reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_destroy"));
    const auto& state = mutex->__data;
    if (state.__kind == PTHREAD_MUTEX_NORMAL && __atomic_load_n(&state.__lock, __ATOMIC_ACQUIRE) != 0 &&
        __atomic_load_n(&state.__owner, __ATOMIC_RELAXED) != gettid())
    {
        timespec end;
        clock_gettime(CLOCK_MONOTONIC, &end);
        end.tv_sec += LONGEST;
        if (pthread_mutex_clocklock(mutex, CLOCK_MONOTONIC, &end) == 0)
            pthread_mutex_unlock(mutex);
    }
    return destroy(mutex);
}
