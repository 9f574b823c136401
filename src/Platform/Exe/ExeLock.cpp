#include "Platform/Exe/ExeLock.h"

#ifndef NDEBUG

#include "Base/Error/Check.h"

#include <algorithm>
#include <array>

namespace
{
constexpr size_t MAX_HELD = 16;
constinit thread_local std::array<const ExeLock*, MAX_HELD> t_held{};
constinit thread_local std::array<LockRank, MAX_HELD> t_ranks{};
constinit thread_local size_t t_count = 0;
}

void ExeLock::lock()
{
    const auto held = t_held.begin() + t_count;
    const bool again = std::find(t_held.begin(), held, this) != held;
    const bool inOrder =
        again || std::all_of(t_ranks.data(), t_ranks.data() + t_count, [this](LockRank held) { return held < m_rank; });
    if (!inOrder)
        ED_FAIL("A lock is taken out of order");
    m_mutex.lock();
    if (t_count < MAX_HELD)
    {
        t_held[t_count] = this;
        t_ranks[t_count++] = m_rank;
    }
}

// The last one taken need not be the first one given back.
void ExeLock::unlock()
{
    for (size_t i = t_count; i-- > 0;)
        if (t_held[i] == this)
        {
            std::copy(t_held.begin() + i + 1, t_held.begin() + t_count, t_held.begin() + i);
            std::copy(t_ranks.begin() + i + 1, t_ranks.begin() + t_count, t_ranks.begin() + i);
            --t_count;
            break;
        }
    m_mutex.unlock();
}

#endif
