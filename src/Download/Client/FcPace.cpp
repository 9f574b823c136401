#include "Download/Client/FcPace.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr uint32_t MOST_WINDOW = 32768;
constexpr uint32_t ROUNDS_TO_CHANGE = 4;
}

void FcPace::OpenRound(TimeMs now)
{
    if (m_clientSequence != m_serverSequence)
        return;
    ++m_clientSequence;
    m_roundStart = now;
}

bool FcPace::TakeSequence(uint8_t sequence, FcWindow window, TimeMs now)
{
    if (sequence == m_serverSequence)
        return true;
    if (sequence != static_cast<uint8_t>(m_serverSequence + 1))
        return false;
    m_serverSequence = sequence;

    Window& current = m_windows[static_cast<size_t>(window)];
    const uint32_t elapsed = now - m_roundStart;
    const bool isFast = elapsed <= current.targetMs;
    const bool isSlow = elapsed >= 2 * current.targetMs;
    if (isFast == isSlow || (isFast ? m_slowRounds : m_fastRounds))
    {
        m_fastRounds = m_slowRounds = 0;
        return true;
    }
    uint32_t& rounds = isFast ? m_fastRounds : m_slowRounds;
    if (++rounds < ROUNDS_TO_CHANGE)
        return true;
    rounds = 0;
    current.size = isFast ? std::min(current.size * 2, MOST_WINDOW) : std::max(current.size / 2, FC_LEAST_WINDOW);
    return true;
}

uint32_t FcPace::TakeUnacknowledged()
{
    return std::exchange(m_unacknowledged, 0);
}

uint32_t FcPace::TakeNewSize(FcWindow window)
{
    const uint32_t size = m_windows[static_cast<size_t>(window)].size;
    return std::exchange(m_sentSize, size) == size ? 0 : size;
}
