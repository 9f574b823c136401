// For work that takes many megabytes and gives them back. Unless the process keeps them, chance decides which side pays for
// getting them anew, and that takes many times longer than filling them.
#pragma once

#include <malloc.h>

// The process keeps what is given back while this lives.
class KeepMemory
{
public:
    KeepMemory()
    {
        mallopt(M_TRIM_THRESHOLD, MOST);
        mallopt(M_TOP_PAD, MOST);
    }
    ~KeepMemory()
    {
        mallopt(M_TRIM_THRESHOLD, 32 << 20);     // as Win/Memory.cpp sets it
        mallopt(M_TOP_PAD, 128 << 10);
        malloc_trim(0);
    }
    KeepMemory(const KeepMemory&) = delete;
    KeepMemory& operator=(const KeepMemory&) = delete;

private:
    static constexpr int MOST = 1 << 28;
};
