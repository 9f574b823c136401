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

// What listens to a sound while it is decoded. Several may follow each other: the last one counts the references to all.
class SndFilter
{
public:
    virtual ~SndFilter() = default;
    virtual void Configure(const WAVEFORMATEX& format, uint32_t entries) = 0;
    virtual void Process(std::span<const int16_t> samples) = 0;
    virtual float ReadLevel() = 0;
    virtual void Reset() = 0;

    SndFilter* next = nullptr;
    uint32_t references = 1;
    uint32_t step = 0;     // entries that a read moves on
};

namespace
{
// One level for each millisecond of sound. The decode thread writes them, the game thread reads them as it plays.
class SndLevelFilter final : public SndFilter
{
public:
    // Each stream of the same file does so; the ring stays, since it may be read at this moment.
    void Configure(const WAVEFORMATEX& format, uint32_t entries) override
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

    void Process(std::span<const int16_t> samples) override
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

    float ReadLevel() override
    {
        if (step == 0 || !m_hasProcessed)
            return m_level;
        const uint32_t written = m_written;
        uint32_t read = m_read % m_entries;
        if (read == written)
            return 0;
        const float level = m_ring[read];
        for (uint32_t i = 0; i < step && read != written; ++i)
            read = (read + 1) % m_entries;
        m_read = read;
        return level;
    }

    void Reset() override { m_read = LEAD; }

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

    // The block at hand. All channels count together.
    uint32_t m_blockLength = 0;
    uint32_t m_counted = 0;
    float m_peak = 0;
    float m_speed = 0;
};

SndFilter& LastOf(SndFilter* filter)
{
    while (filter->next)
        filter = filter->next;
    return *filter;
}
}

SndFilter* SndFilterCreate()
{
    return new SndLevelFilter;
}

void SndFilterAddRef(SndFilter* filter)
{
    ++LastOf(filter).references;
}

void SndFilterRelease(SndFilter* filter)
{
    SndFilter& last = LastOf(filter);
    if (!ED_CHECK(last.references > 0) || --last.references > 0)
        return;
    while (filter)
        delete std::exchange(filter, filter->next);
}

void SndFilterConfigure(SndFilter* filter, const WAVEFORMATEX& format, uint32_t entries)
{
    for (; filter; filter = filter->next)
        filter->Configure(format, entries);
}

void SndFilterProcessChain(SndFilter* filter, std::span<const int16_t> samples)
{
    for (; filter; filter = filter->next)
        filter->Process(samples);
}

void SndFilterResetChain(SndFilter* filter)
{
    for (; filter; filter = filter->next)
        filter->Reset();
}

void SndFilterSetStep(SndFilter* filter, uint32_t step)
{
    for (; filter; filter = filter->next)
        filter->step = step;
}

float SndFilterReadLevel(SndFilter* filter)
{
    return filter->ReadLevel();
}
