#include "Win/Crash.h"

#include "Win/KernelInt.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace
{
constinit std::atomic<void (*)()> s_later = nullptr;

int LaterSignal()
{
    return SIGRTMIN + 6;
}

void OnLater(int)
{
    if (const auto procedure = s_later.load())
        procedure();
}

bool WriteAll(int file, const void* data, size_t size)
{
    const auto* at = static_cast<const char*>(data);
    while (size)
    {
        const ssize_t written = write(file, at, size);
        if (written <= 0)
            return false;
        at += written;
        size -= static_cast<size_t>(written);
    }
    return true;
}

// Set in a process that finds data in the open file WIN_HANDED_FILE.
constexpr char HANDED_FILE[] = "KY_HANDED_FILE";
}

bool WinAppendFile(const char* hostPath, const void* data, size_t size)
{
    const int file = open(hostPath, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file < 0)
        return false;
    const bool isWritten = WriteAll(file, data, size);
    return close(file) == 0 && isWritten;
}

void WinWriteError(const void* data, size_t size)
{
    WriteAll(STDERR_FILENO, data, size);
}

void WinMakePrivate(const char* hostPath)
{
    chmod(hostPath, 0600);
}

WinProcessTexts WinFindProcessTexts()
{
    char text[1024];
    const int file = open("/proc/self/stat", O_RDONLY | O_CLOEXEC);
    const ssize_t size = file < 0 ? 0 : read(file, text, sizeof text - 1);
    close(file);
    text[std::max<ssize_t>(size, 0)] = 0;

    // Fields are counted from 1. The second is the program's name in brackets, and may hold anything.
    constexpr int ARGUMENTS_FIELD = 48;
    const char* at = std::strrchr(text, ')');
    for (int field = 2; at && field < ARGUMENTS_FIELD; ++field)
        at = std::strchr(at + 1, ' ');
    if (!at)
        return {0, 0};
    char* end;
    const uint64_t arguments = std::strtoull(at, &end, 10);
    return {arguments, std::strtoull(end, nullptr, 10)};
}

size_t WinGetLocalAddresses(DWORD* addresses, size_t most)
{
    constexpr size_t MOST_INTERFACES = 32;
    const int socketId = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socketId < 0)
        return 0;
    ifreq interfaces[MOST_INTERFACES];
    ifconf list = {};
    list.ifc_len = sizeof interfaces;
    list.ifc_req = interfaces;
    size_t count = 0;
    if (ioctl(socketId, SIOCGIFCONF, &list) == 0)
        for (size_t i = 0; i < static_cast<size_t>(list.ifc_len) / sizeof(ifreq) && count < most; ++i)
        {
            const DWORD address = reinterpret_cast<const sockaddr_in&>(interfaces[i].ifr_addr).sin_addr.s_addr;
            if ((address & 0xFF) != IN_LOOPBACKNET)
                addresses[count++] = address;
        }
    close(socketId);
    return count;
}

void WinCallLater(DWORD milliseconds, void (*procedure)())
{
    // One timer, made on first use; it lives as long as the process.
    static constinit std::atomic<bool> s_hasTimer = false;
    static timer_t s_timer;

    s_later = procedure;
    if (!s_hasTimer.exchange(true))
    {
        struct sigaction action = {};
        action.sa_handler = OnLater;
        action.sa_flags = SA_ONSTACK;
        sigaction(LaterSignal(), &action, nullptr);
        sigevent event = {};
        event.sigev_notify = SIGEV_SIGNAL;
        event.sigev_signo = LaterSignal();
        timer_create(CLOCK_MONOTONIC, &event, &s_timer);
    }
    itimerspec when = {};
    if (procedure)
    {
        when.it_value.tv_sec = milliseconds / 1000;
        when.it_value.tv_nsec = milliseconds % 1000 * 1'000'000L;
    }
    timer_settime(s_timer, 0, &when, nullptr);
}

void WinEndProcess(int code)
{
    syscall(SYS_exit_group, code);
}

void WinGuardExit()
{
    static const int s_registered = on_exit(
        [](int code, void*)
        {
            if (gettid() != getpid())
                _exit(code);
        },
        nullptr);
    (void)s_registered;
}

int WinHandOver(const WinData* parts, size_t count)
{
    const int file = memfd_create("handed", MFD_CLOEXEC);
    bool isWritten = file >= 0;
    for (size_t i = 0; i < count; ++i)
        isWritten = isWritten && WriteAll(file, parts[i].bytes, parts[i].size);
    if (file >= 0 && !isWritten)
        close(file);
    return isWritten ? file : -1;
}

WinData WinTakeOver()
{
    struct stat state;
    if (fstat(WIN_HANDED_FILE, &state) != 0 || state.st_size == 0)
        return {nullptr, 0};
    const auto size = static_cast<size_t>(state.st_size);
    void* bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, WIN_HANDED_FILE, 0);
    close(WIN_HANDED_FILE);
    return bytes == MAP_FAILED ? WinData{nullptr, 0} : WinData{bytes, size};
}

bool WinStartAnew(const WinData* parts, size_t count)
{
    constexpr size_t MOST_VARIABLES = 1024;
    static char s_handed[] = "KY_HANDED_FILE=9";
    static char* s_environment[MOST_VARIABLES + 2];
    size_t variables = 0;
    for (char** variable = environ; *variable && variables < MOST_VARIABLES; ++variable)
        s_environment[variables++] = *variable;
    s_environment[variables++] = s_handed;
    s_environment[variables] = nullptr;

    const int file = WinHandOver(parts, count);
    if (file < 0)
        return false;

    // Unlike fork it leaves the locks of the heap alone, which the failing thread may hold.
    const pid_t process = _Fork();
    if (process == 0)
    {
        sigset_t none;
        sigemptyset(&none);
        sigprocmask(SIG_SETMASK, &none, nullptr);
        if (file == WIN_HANDED_FILE)
            fcntl(file, F_SETFD, 0);     // else it would close with the old program
        else
            dup2(file, WIN_HANDED_FILE);
        char program[] = "Ky.exe";
        char* arguments[] = {program, nullptr};
        execve("/proc/self/exe", arguments, s_environment);
        _exit(1);
    }
    close(file);
    return process > 0;
}

WinData WinTakeHandedData()
{
    if (!getenv(HANDED_FILE))
        return {nullptr, 0};
    unsetenv(HANDED_FILE);
    return WinTakeOver();
}
