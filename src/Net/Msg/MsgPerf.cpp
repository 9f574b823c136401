#include "Net/Msg/MsgPerf.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Time.h"
#include "Win/Lock.h"

#include <array>
#include <atomic>
#include <mutex>

namespace
{
constexpr uint32_t BUCKETS = 8;
constexpr uint32_t BUCKET_MS = 512;
constexpr int32_t WINDOW_MS = BUCKETS * BUCKET_MS;

// Each bucket goes on from the total of the one before it, so that two of them tell what came between.
struct Bucket
{
    std::atomic<TimeMs> time;
    std::atomic<uint32_t> total;
};

struct Counter
{
    std::array<Bucket, BUCKETS> buckets;
    std::atomic<uint32_t> current;
};

constinit WinLock s_lock;
constinit std::array<Counter, 2> s_counters;

TimeMs BucketTime()
{
    return TimeGetMs() / BUCKET_MS * BUCKET_MS;
}

void NextBucket(Counter& counter, TimeMs time)
{
    const std::lock_guard guard(s_lock);
    Bucket& old = counter.buckets[counter.current];
    if (old.time == time)
        return;     // another thread was here first
    const uint32_t next = (counter.current + 1) % BUCKETS;
    counter.buckets[next].total = old.total.load();
    counter.buckets[next].time = time;
    counter.current = next;
}
}

void MsgPerfAdd(MsgDirection direction, uint32_t bytes)
{
    Counter& counter = s_counters[static_cast<uint32_t>(direction) & 1];
    if (const TimeMs time = BucketTime(); counter.buckets[counter.current].time != time)
        NextBucket(counter, time);
    counter.buckets[counter.current].total += bytes;
}

uint32_t MsgPerfGetRate(MsgDirection direction)
{
    if (!ED_CHECK(static_cast<uint32_t>(direction) < s_counters.size()))
        return 0;
    const TimeMs now = BucketTime();
    Counter& counter = s_counters[static_cast<uint32_t>(direction)];
    const std::lock_guard guard(s_lock);
    const uint32_t total = counter.buckets[counter.current].total;
    for (uint32_t i = 1; i < BUCKETS; ++i)
    {
        const Bucket& bucket = counter.buckets[(counter.current + i) % BUCKETS];
        const int32_t age = TimeDiff(now, bucket.time);
        if (age >= 0 && age <= WINDOW_MS)
            return age ? static_cast<uint32_t>((total - bucket.total) * uint64_t(1000) / static_cast<uint32_t>(age))
                       : 0;
    }
    return 0;
}
