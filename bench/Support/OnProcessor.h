// For figures that wait for another thread: a wake-up takes many times longer when it has to wake a processor too, so
// ours and the rival's threads must lie alike.
#pragma once

#include <vector>

#include <sched.h>

// Keeps the calling thread on one processor while it lives, and for good the threads that it starts meanwhile. The
// processor is counted among those that the process may use.
class OnProcessor
{
public:
    explicit OnProcessor(int place)
    {
        sched_getaffinity(0, sizeof(m_allowed), &m_allowed);
        std::vector<int> processors;
        for (int processor = 0; processor < CPU_SETSIZE; ++processor)
            if (CPU_ISSET(processor, &m_allowed))
                processors.push_back(processor);
        cpu_set_t one = {};
        CPU_SET(processors[place % processors.size()], &one);
        sched_setaffinity(0, sizeof(one), &one);
    }
    ~OnProcessor() { sched_setaffinity(0, sizeof(m_allowed), &m_allowed); }

private:
    cpu_set_t m_allowed;
};
