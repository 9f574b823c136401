// For figures of threads that wait for each other: whatever else runs on the machine makes each of them wait, too.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include <sched.h>

// While it lives, all threads of this program run before those of others, as far as the user may ask for that. So they lie
// as on a machine that does nothing else.
class QuietMachine
{
public:
    QuietMachine() { Set(SCHED_RR, 1); }
    ~QuietMachine() { Set(SCHED_OTHER, 0); }
    QuietMachine(const QuietMachine&) = delete;
    QuietMachine& operator=(const QuietMachine&) = delete;

private:
    // Threads that begin later take after those that begin them.
    static void Set(int policy, int priority)
    {
        const sched_param parameter = {priority};
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task"))
            sched_setscheduler(std::atoi(thread.path().filename().c_str()), policy, &parameter);
    }
};
