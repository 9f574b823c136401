// Atomic changes of plain 32-bit words.
#pragma once

#include <atomic>
#include <cstdint>

// Both answer the value before.
inline int32_t OsInterlockedExchangeAdd(int32_t* address, int32_t value)
{
    return std::atomic_ref(*address).fetch_add(value);
}

inline int32_t OsInterlockedExchange(int32_t* address, int32_t value)
{
    return std::atomic_ref(*address).exchange(value);
}
