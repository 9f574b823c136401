// What the libraries of the host share with other programs.
#include "Win/KernelInt.h"

#include <cerrno>
#include <cstdarg>
#include <dlfcn.h>
#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/shm.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// Libraries find these before the system's own.

// Every user of the machine could read and change the pictures of plain windows, which the display has from there.
extern "C" [[gnu::visibility("default")]] int shmget(key_t key, size_t size, int flags) noexcept
{
    constexpr int OTHERS = S_IRWXG | S_IRWXO;
    const bool hasName = key != IPC_PRIVATE;     // by which several users may find it, as for sound
    return static_cast<int>(syscall(SYS_shmget, key, size, hasName ? flags : flags & ~OTHERS));
}

// Whoever asks PulseAudio looks through what former programs have left. Other users may put something of that name there that can't be
// read, as they make it smaller just then, or no memory is left for it: that would end the program.
extern "C" [[gnu::visibility("default")]] int shm_open(const char* name, int flags, mode_t mode)
{
    static const auto open = reinterpret_cast<int (*)(const char*, int, mode_t)>(dlsym(RTLD_NEXT, "shm_open"));
    const int file = open(name, flags, mode);
    struct stat state;
    if (file < 0 || !std::string_view(name).starts_with("/pulse-") ||
        (fstat(file, &state) == 0 && state.st_uid == getuid()))
        return file;
    close(file);
    errno = EACCES;
    return -1;
}

namespace
{
bool IsOfThisUser(pid_t process)
{
    struct stat state;
    return process > 0 && stat(("/proc/" + std::to_string(process)).c_str(), &state) == 0 && state.st_uid == getuid();
}
}

// Fontconfig waits for whoever has locked its caches, when there are new fonts. That may be another user who can only read them, and
// keeps them locked for good. So libraries wait only for programs of this user, and else go on without the lock.
int WinCallFcntl(int file, int command, void* argument)
{
    const auto call = [file](int action, void* with)
    { return static_cast<int>(syscall(SYS_fcntl, file, action, with)); };
    if (command != F_SETLKW)
        return call(command, argument);
    while (call(F_SETLK, argument) != 0)
    {
        const int error = errno;
        struct flock holder = *static_cast<struct flock*>(argument);
        const bool isHeld = (error == EAGAIN || error == EACCES) && call(F_GETLK, &holder) == 0;
        if (!isHeld || (holder.l_type != F_UNLCK && !IsOfThisUser(holder.l_pid)))
        {
            errno = error;
            return -1;
        }
        usleep(1000);
    }
    return 0;
}

// A test has its own in its place.
extern "C" [[gnu::weak, gnu::visibility("default")]] int fcntl(int file, int command, ...)
{
    va_list rest;
    va_start(rest, command);
    void* const argument = va_arg(rest, void*);
    va_end(rest);
    return WinCallFcntl(file, command, argument);
}
