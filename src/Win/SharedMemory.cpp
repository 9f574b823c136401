// Memory that the libraries of the host share with other programs.
#include <cerrno>
#include <dlfcn.h>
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
