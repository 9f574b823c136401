// How long the player has waited because of a file server.
//
// A plain value, as FcPace is: times and bytes go in, and how bad the server is comes out.
#pragma once

#include "Base/rtl/Types.h"

#include <algorithm>
#include <bit>

class FcWait
{
public:
    FcWait() = default;
    explicit FcWait(uint32_t ms) : m_ms(ms) {}

    void Add(uint32_t ms) { m_ms += ms; }
    void AtLeast(uint32_t ms) { m_ms = std::max(m_ms, ms); }
    uint32_t Ms() const { return m_ms; }
    // 0 for the best. Each level is twice as wide as the one before.
    uint32_t Level() const { return LevelOf(m_ms); }
    static constexpr uint32_t FIRST_LEVEL_MS = 5000;

    // While it owes files. Whether the server or the line is to blame for that shows only beside another one.
    void Pass(uint32_t ms) { m_since += ms; }
    void AddData(uint32_t size) { m_bytes += size; }
    void OnGenuineFile()
    {
        m_slow = Open() - std::min(Open(), m_bytes / USUAL_BYTES_IN_MS);
        m_since = m_bytes = 0;
    }
    uint32_t Open() const { return m_slow + m_since; }
    uint32_t LevelIfToBlame() const { return LevelOf(m_ms + Open()); }

    // What has come since the last genuine file is of no use.
    void AddUseless()
    {
        m_ms += m_since;
        m_since = m_bytes = 0;
    }
    void Forgive() { m_slow = m_since = m_bytes = 0; }

private:
    static uint32_t LevelOf(uint32_t ms) { return static_cast<uint32_t>(std::bit_width(ms / FIRST_LEVEL_MS + 1)) - 1; }

    static constexpr uint32_t USUAL_BYTES_IN_MS = 64;

    uint32_t m_ms = 0;
    uint32_t m_slow = 0;                   // ms more than genuine files need on a usual line
    uint32_t m_since = 0, m_bytes = 0;     // what has passed and come since the last one
};
