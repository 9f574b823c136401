// Tells what a busy machine takes from a thread.
#pragma once

#include "Support/Figure.h"

#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

// How long the thread that makes this could have run, but others had the processors.
class QueueClock
{
public:
    QueueClock() : m_file(open("/proc/thread-self/schedstat", O_RDONLY)) { Require(m_file >= 0, "the thread's times"); }
    ~QueueClock() { close(m_file); }
    QueueClock(const QueueClock&) = delete;
    QueueClock& operator=(const QueueClock&) = delete;

    double Seconds() const
    {
        char text[64] = {};
        unsigned long long run = 0, queued = 0;
        Require(pread(m_file, text, sizeof text - 1, 0) > 0 && std::sscanf(text, "%llu %llu", &run, &queued) == 2,
                "how long the thread has waited");
        return static_cast<double>(queued) * 1e-9;
    }

private:
    const int m_file;
};
