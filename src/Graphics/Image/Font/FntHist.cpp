#include "Graphics/Image/Font/FntHist.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <numeric>

bool FntHistBuild(FntHistogram& histogram, FntBytes streams)
{
    histogram = {};
    while (!streams.empty())
    {
        FntRleReader reader;
        FntRleOpen(reader, streams);
        uint8_t coverage;
        uint32_t length;
        while (!reader.isDamaged && FntRleReadRun(reader, coverage, length))
            histogram.counts[coverage] += length;
        if (reader.isDamaged)
            return false;
        streams = streams.subspan(FntRleGetEnd(reader));
    }
    return true;
}

uint8_t FntHistFindPeak(const FntHistogram& histogram, uint32_t from, uint32_t to)
{
    if (!ED_CHECK(from <= to && to < 256))
        return static_cast<uint8_t>(from);
    const uint32_t* first = histogram.counts;
    return static_cast<uint8_t>(std::max_element(first + from, first + to + 1) - first);
}

uint8_t FntHistPercentile(const FntHistogram& histogram, uint32_t from, uint32_t to, uint32_t percent)
{
    if (!ED_CHECK(from <= to && to < 256))
        return static_cast<uint8_t>(from);
    const uint64_t total = std::accumulate(histogram.counts + from, histogram.counts + to + 1, uint64_t{0});
    if (!total)
        return static_cast<uint8_t>(from);
    uint64_t target = percent * total / 100;
    for (uint32_t coverage = from; coverage <= to; ++coverage)
    {
        if (target < histogram.counts[coverage])
            return static_cast<uint8_t>(coverage);
        target -= histogram.counts[coverage];
    }
    return static_cast<uint8_t>(to);
}
