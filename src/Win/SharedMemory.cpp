// The host shares the pictures of plain windows with the display in memory that every user of the machine could read and change.
#include <sys/shm.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// Libraries find it before the system's own.
extern "C" [[gnu::visibility("default")]] int shmget(key_t key, size_t size, int flags) noexcept
{
    constexpr int OTHERS = S_IRWXG | S_IRWXO;
    const bool hasName = key != IPC_PRIVATE;     // by which several users may find it, as for sound
    return static_cast<int>(syscall(SYS_shmget, key, size, hasName ? flags : flags & ~OTHERS));
}
