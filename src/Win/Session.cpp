#include "Win/Session.h"

#include "Win/Detach.h"
#include "Win/KernelInt.h"
#include "Win/WindowInt.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

// The first of each signal calls it, the second ends the process at once.
void WinCallAtSessionEnd(void (*procedure)())
{
    static int s_wake = -1;     // written by the signal handler, which may do little else
    static std::atomic<bool> s_waits = false;
    s_wake = eventfd(0, EFD_CLOEXEC);
    const bool isHeard = WinDetach(
        [procedure]
        {
            s_waits = true;
            s_waits.notify_one();
            eventfd_t count;
            while (eventfd_read(s_wake, &count) != 0)
                if (errno != EINTR)
                    return;
            procedure();
            WinEndMessageBoxes();
            WinEndSession();
        });
    if (!isHeard)
        return (void)close(s_wake);     // then signals end the process at once
    s_waits.wait(false);     // the copy of a process whose thread is just beginning may find the heap locked for good
    struct sigaction action = {};
    action.sa_handler = [](int)
    {
        const int error = errno;
        eventfd_write(s_wake, 1);
        errno = error;
    };
    action.sa_flags = static_cast<int>(SA_RESETHAND) | SA_RESTART | SA_ONSTACK;
    sigaction(SIGTERM, &action, nullptr);
    // Those of a terminal reach only whoever is to end with it.
    for (const int number : {SIGINT, SIGHUP})
    {
        struct sigaction former;
        if (sigaction(number, nullptr, &former) == 0 && former.sa_handler != SIG_IGN)
            sigaction(number, &action, nullptr);
    }
    // Whoever may use no more of the processors' time hears it each second until it ends.
    action.sa_flags &= ~static_cast<int>(SA_RESETHAND);
    sigaction(SIGXCPU, &action, nullptr);
}
