// What servers may tell without end, and no fight has so often.
#pragma once

#include "AgentView/AvTrigger.h"

class AvPerSecond
{
public:
    explicit constexpr AvPerSecond(uint32_t most) : m_most(most) {}

    // Whether one more may begin now.
    bool Take()
    {
        const double now = AvTriggerGetClock();
        if (now < m_since || now >= m_since + 1)
        {
            m_since = now;
            m_count = 0;
        }
        return m_count++ < m_most;
    }

private:
    uint32_t m_most;
    uint32_t m_count = 0;
    double m_since = 0;
};
