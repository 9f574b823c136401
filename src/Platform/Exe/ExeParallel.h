// Work of the game thread that other threads help with while it waits for the end.
#pragma once

#include <cstdint>
#include <functional>

// Calls work(0) to work(count - 1), each once, in any order and on several threads; returns when all are done. A call reads
// only what nobody changes meanwhile and writes what is its alone: so the outcome is the same with any number of threads.
// It takes no locks, and leaves handles and events to the caller.
void ExeParallelFor(uint32_t count, const std::function<void(uint32_t)>& work);

void ExeParallelStop();
