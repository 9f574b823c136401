// How long the player has waited because of a file server.
//
// A plain value, as FcPace is: times and bytes go in, and how bad the server is comes out.
#pragma once

#include "Download/Client/FcPace.h"

#include <algorithm>
#include <bit>

class FcWait
{
public:
    FcWait() = default;
    explicit FcWait(uint32_t ms) : m_ms(ms) {}

    // It owes files from now on. What came before is judged as if it were genuine: the player has waited for it.
    void Begin()
    {
        m_ms += SinceBut(m_bytes / USUAL_BYTES_IN_MS);
        m_since = m_bytes = 0;
        m_free = FIRST_MS;
    }
    void Pass(uint32_t ms) { m_since += ms; }
    void AddData(uint32_t size) { m_bytes += size; }
    // Where so little is on its way at a time that far servers are slow, the way there and back is free; else it is 0.
    void OnGenuineFile(uint32_t wayMs)
    {
        m_ms += SinceBut(m_bytes / USUAL_BYTES_IN_MS + (m_bytes / FC_LEAST_WINDOW + 1) * wayMs);
        m_since = m_bytes = 0;
        m_free = NEXT_MS;
    }

    // What has come since the last genuine file was of no use.
    void Add(uint32_t ms)
    {
        m_ms += m_since + ms;
        m_since = m_bytes = m_free = 0;
    }

    // Without the time that files take on a slow line. What has come counts as such until it turns out what it is worth, but not
    // for ever. The limit grows with what the server has cost, or nobody on a very slow line would ever get a large file.
    uint32_t Ms() const
    {
        const uint32_t mostUnproven = UNPROVEN_TIMES * (FIRST_LEVEL_MS + m_ms);
        return m_ms + SinceBut(std::min(m_bytes / SLOW_BYTES_IN_MS, mostUnproven));
    }

    // 0 for the best. Each level is twice as wide as the one before, so whoever leaves it has cost little more than those who were
    // better all the time.
    uint32_t Level() const { return static_cast<uint32_t>(std::bit_width(Ms() / FIRST_LEVEL_MS + 1)) - 1; }
    static constexpr uint32_t FIRST_LEVEL_MS = 5000;

private:
    uint32_t SinceBut(uint32_t ms) const { return m_since - std::min(m_since, m_free + ms); }

    static constexpr uint32_t FIRST_MS = 1000, NEXT_MS = 100;     // until a file begins to come

    // Who leaves a server amid a file loses it, so one that comes slowly is left only once it is there.
    static constexpr uint32_t SLOW_BYTES_IN_MS = 16, USUAL_BYTES_IN_MS = 64;
    static constexpr uint32_t UNPROVEN_TIMES = 40;     // so the program may take 200 s at first

    uint32_t m_ms = 0;                     // up to the last genuine file
    uint32_t m_since = 0, m_bytes = 0;     // what has passed and come since then
    uint32_t m_free = 0;                   // ms of these that don't count in any case
};
