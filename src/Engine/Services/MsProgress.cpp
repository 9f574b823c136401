#include "Engine/Services/MsProgress.h"

#include "Base/Error/Check.h"

void MsProgress::Push(float weight)
{
    if (!ED_CHECK(weight >= 0 && weight <= 1))
        return;
    const Range& around = m_ranges.back();
    m_ranges.push_back({m_base, m_base + weight * (around.end - around.start)});
}

void MsProgress::Pop()
{
    if (!ED_CHECK(m_ranges.size() > 1))
        return;
    m_done = m_base = m_ranges.back().end;
    m_ranges.pop_back();
    Tell();
}

void MsProgress::MoveTo(float done)
{
    const Range& range = m_ranges.back();
    m_done = range.start + done * (range.end - range.start);
    Tell();
}

void MsProgress::Tell()
{
    if (m_notify)
        m_notify(m_done);
}

void MsProgress::Restart()
{
    m_ranges.resize(1);
    m_done = m_base = 0;
    Tell();
}
