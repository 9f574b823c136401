// Answers that depend on this machine: on what it draws, and on how soon it has loaded that. Whom the mouse meets is one.
//
// A recording keeps them, and its playback goes on with those in place of its own.
#pragma once

#include <cstdint>
#include <type_traits>

// Without a context the own answer stays.
void EvtRecallBytes(void* answer, uint32_t size);
template <typename Answer>
Answer EvtRecall(Answer own)
{
    static_assert(std::is_trivially_copyable_v<Answer>);
    EvtRecallBytes(&own, sizeof own);
    return own;
}
