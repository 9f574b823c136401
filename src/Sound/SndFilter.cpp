#include "Sound/SndInt.h"

#include <atomic>

namespace
{
// The reader begins this many entries ahead of the writer.
constexpr uint32_t LEAD = 200;

constexpr float PEAK_TO_LEVEL = 0.00002746582f;                  // of 32768 to 0.9
constexpr float MOST_FALL = -0.00004f, MOST_RISE = 0.00009f;     // changes of the speed, for each entry
constexpr float MOST_LEVEL = 0.4f;
}

// One level for each millisecond of sound. The decode thread writes them, the game thread reads them as it plays.
class SndFilter
{
public:
    // Each stream of the same file does so; the ring stays, since it may be read at this moment.
    void Configure(const WAVEFORMATEX& format, uint32_t entries)
    {
        m_blockLength = std::max<uint32_t>(format.nSamplesPerSec / 1000, 1);
        if (!m_ring)
        {
            m_ring = std::make_unique<std::atomic<float>[]>(entries);
            m_entries = entries;
        }
        m_written = 0;
        Reset();
    }

    void Process(std::span<const int16_t> samples)
    {
        if (!ED_CHECK(m_entries > 0))
            return;
        for (const int16_t sample : samples)
        {
            if (m_counted == m_blockLength)
                CloseBlock();
            m_peak = std::max(m_peak, std::abs(static_cast<float>(sample)));
            ++m_counted;
        }
        m_hasProcessed = true;
    }

    float ReadLevel()
    {
        if (m_step == 0 || !m_hasProcessed)
            return m_level;
        const uint32_t written = m_written;
        uint32_t read = m_read % m_entries;
        if (read == written)
            return 0;
        const float level = m_ring[read];
        for (uint32_t i = 0; i < m_step && read != written; ++i)
            read = (read + 1) % m_entries;
        m_read = read;
        return level;
    }

    void Reset() { m_read = LEAD; }
    void SetStep(uint32_t step) { m_step = step; }

    uint32_t references = 1;

private:
    void CloseBlock()
    {
        const float target = m_peak * PEAK_TO_LEVEL - m_level - m_speed;
        m_speed += std::clamp(target, MOST_FALL, MOST_RISE);
        float level = m_level + m_speed;
        if (level < 0 || level > MOST_LEVEL)
        {
            level = level < 0 ? 0 : MOST_LEVEL;
            m_speed = 0;
        }
        m_level = level;
        m_ring[m_written] = level;
        m_written = (m_written + 1) % m_entries;
        m_counted = 0;
        m_peak = 0;
    }

    std::unique_ptr<std::atomic<float>[]> m_ring;
    uint32_t m_entries = 0;
    std::atomic<uint32_t> m_read = LEAD;
    std::atomic<uint32_t> m_written = 0;
    std::atomic<float> m_level = 0;
    std::atomic<bool> m_hasProcessed = false;     // what was configured is read only then
    uint32_t m_step = 0;                          // entries that a read moves on

    // The block at hand. All channels count together.
    uint32_t m_blockLength = 0;
    uint32_t m_counted = 0;
    float m_peak = 0;
    float m_speed = 0;
};

SndFilter* SndFilterCreate()
{
    return new SndFilter;
}

void SndFilterAddRef(SndFilter* filter)
{
    ++filter->references;
}

void SndFilterRelease(SndFilter* filter)
{
    if (ED_CHECK(filter->references > 0) && --filter->references == 0)
        delete filter;
}

void SndFilterConfigure(SndFilter* filter, const WAVEFORMATEX& format, uint32_t entries)
{
    filter->Configure(format, entries);
}

void SndFilterProcessChain(SndFilter* filter, std::span<const int16_t> samples)
{
    filter->Process(samples);
}

void SndFilterResetChain(SndFilter* filter)
{
    filter->Reset();
}

void SndFilterSetStep(SndFilter* filter, uint32_t step)
{
    filter->SetStep(step);
}

float SndFilterReadLevel(SndFilter* filter)
{
    return filter->ReadLevel();
}
