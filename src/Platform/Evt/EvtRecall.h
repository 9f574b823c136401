// Answers that depend on this machine: on what it draws, and on how soon it has loaded that. Whom the mouse meets is one.
//
// A recording keeps them, and its playback goes on with those in place of its own. The question is a FourCc: where another
// one was asked in the recorded run, the own answer stays, and the playback is out of step.
#pragma once

#include <cstdint>
#include <type_traits>

// Without a context the own answer stays.
void EvtRecallBytes(uint32_t question, void* answer, uint32_t size);
template <typename Answer>
Answer EvtRecall(uint32_t question, Answer own)
{
    static_assert(std::is_trivially_copyable_v<Answer>);
    EvtRecallBytes(question, &own, sizeof own);
    return own;
}
