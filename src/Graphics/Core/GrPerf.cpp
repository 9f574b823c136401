#include "Graphics/Core/GrPerf.h"

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/grint.h"

#include <array>
#include <string>
#include <vector>

namespace
{
constexpr int32_t HISTORY_MS = 1000;
constexpr uint32_t ALL_TOGGLES = 0xFFFFFFFF;

// Those that device layers count.
constexpr uint32_t LAYER_COUNTERS =
    1 << GR_PERF_DRAWS | 1 << GR_PERF_FIRST_TEXTURE_CHANGES | 1 << GR_PERF_TEXTURE_CHANGES |
    1 << GR_PERF_STATIC_UPLOADS | 1 << GR_PERF_DYNAMIC_UPLOADS | 1 << GR_PERF_TEXTURE_BYTES | 1 << GR_PERF_VIDEO_BYTES;

using Counters = std::array<uint32_t, GR_PERF_COUNTERS>;

struct Sample
{
    Counters counters = {};
    TimeMs time = 0;
    ListLink link;
};

class History
{
public:
    History() { Add({}, TimeGetMs()); }

    void Add(const Counters& counters, TimeMs now)
    {
        Sample* sample = m_samples.New();
        sample->counters = counters;
        sample->time = now;
        m_list.Prepend(*sample);
        ForgetWithinMs();
        while (TimeDiff(now, m_list.Last()->time) >= HISTORY_MS)
            m_samples.Delete(m_list.Last());
    }

    const Counters& Newest() const { return m_list.First()->counters; }
    const Counters& Oldest() const { return m_list.Last()->counters; }

    // The newest one again while it is the only one.
    const Counters& Previous() const
    {
        const Sample* previous = m_list.Next(*m_list.First());
        return previous ? previous->counters : Newest();
    }

private:
    // However fast frames come, the first sample of each millisecond is enough behind the last two.
    void ForgetWithinMs()
    {
        const auto next = [this](Sample* sample) { return sample ? m_list.Next(*sample) : nullptr; };
        Sample *third = next(next(m_list.First())), *fourth = next(third);
        if (fourth && fourth->time == third->time)
            m_samples.Delete(third);
    }

    BlockPool<Sample> m_samples;
    List<Sample, &Sample::link> m_list;     // newest first, never empty
};

History& Samples()
{
    static History& history = *new History;
    return history;
}

// Texts that the device layer takes as an array of pointers.
class TextList
{
public:
    explicit TextList(std::span<const char16_t* const> texts) : m_texts(texts.begin(), texts.end())
    {
        for (const std::u16string& text : m_texts)
            m_pointers.push_back(text.c_str());
    }
    TextList(const TextList&) = delete;
    TextList& operator=(const TextList&) = delete;

    const char16_t* const* Pointers() const { return m_pointers.data(); }
    uint32_t Count() const { return static_cast<uint32_t>(m_pointers.size()); }

private:
    std::vector<std::u16string> m_texts;
    std::vector<const char16_t*> m_pointers;
};
}

class GrPerfGraph final : public GrIdObject
{
public:
    explicit GrPerfGraph(const GrPerfGraphSetup& setup)
        : GrIdObject(GR_ID_PERF_GRAPH), title(setup.title), seriesNames(setup.seriesNames),
          colors(setup.colors.begin(), setup.colors.end()), rangeLow(setup.rangeLow), rangeHigh(setup.rangeHigh),
          labels(setup.labels), values(setup.colors.size())
    {
    }

    const std::u16string title;
    const TextList seriesNames;
    const std::vector<uint32_t> colors;
    const float rangeLow;
    const float rangeHigh;
    const TextList labels;
    std::vector<float> values;
    uint32_t toggles = ALL_TOGGLES;
};

constinit Counters g_perfCounters = {};

uint32_t GrPerfAddCounter(uint32_t counter, uint32_t amount)
{
    if (!ED_CHECK(counter < GR_PERF_COUNTERS))
        return 0;
    ED_CHECK(LAYER_COUNTERS >> counter & 1);
    return g_perfCounters[counter] += amount;
}

uint32_t GrPerfGetCounter(uint32_t counter, GrPerfForm form)
{
    if (!ED_CHECK(counter < GR_PERF_COUNTERS))
        return 0;
    const History& history = Samples();
    const uint32_t newest = history.Newest()[counter];
    const uint32_t change = newest - history.Oldest()[counter];
    switch (form)
    {
    case GrPerfForm::PER_FRAME:
    {
        // A frame as long as the history leaves nothing to compare it with.
        const uint32_t frames = history.Newest()[GR_PERF_FRAMES] - history.Oldest()[GR_PERF_FRAMES];
        return frames ? static_cast<uint32_t>((uint64_t(change) + frames / 2) / frames) : 0;
    }
    case GrPerfForm::THIS_FRAME:
        return g_perfCounters[counter] - newest;
    case GrPerfForm::LAST_FRAME:
        return newest - history.Previous()[counter];
    case GrPerfForm::PER_SECOND:
        return change;
    case GrPerfForm::TOTAL:
        return newest;
    }
    ED_FAIL("Unknown form of a counter");
    return 0;
}

void GrPerfEndFrame()
{
    History& history = Samples();
    ++g_perfCounters[GR_PERF_FRAMES];
    ED_CHECK(g_perfCounters[GR_PERF_FRAMES] == history.Newest()[GR_PERF_FRAMES] + 1);
    history.Add(g_perfCounters, TimeGetMs());
}

HGrPerfGraph GrPerfGraphCreate(const GrPerfGraphSetup& setup)
{
    if (!ED_CHECK(setup.title && !setup.seriesNames.empty()) ||
        !ED_CHECK(setup.colors.size() == setup.seriesNames.size()) ||
        !ED_CHECK(setup.labels.size() <= GR_PERF_GRAPH_LABELS))
        return nullptr;
    return HandleCreate(new GrPerfGraph(setup), "HGrPerfGraph", GR_KEY_PERF_GRAPH);
}

void GrPerfGraphShow(HGrPerfGraph graph, std::span<const float> values)
{
    GrPerfGraph* object = GrIdFromHandle(GR_ID_PERF_GRAPH, graph);
    if (!object || !ED_CHECK(values.size() == object->values.size()))
        return;
    std::copy(values.begin(), values.end(), object->values.begin());

    const uint32_t device = GrDeviceGetDefaultId();
    if (device == GR_ID_NONE)
        return;
    if (auto* packet = GrDeviceAlloc<DdiPerfGraph>(device, GR_BUFFER_DRAWS))
        packet->graph = object->Id();
}

DdiPerfGraphData DdiPerfGraphGetData(uint32_t graph)
{
    if (!GrIdExists(GR_ID_PERF_GRAPH, graph))
        return {};
    const auto& object = *GrIdGetAs<GrPerfGraph>(GR_ID_PERF_GRAPH, graph);
    DdiPerfGraphData data = {};
    data.title = object.title.c_str();
    data.seriesCount = object.seriesNames.Count();
    data.seriesNames = object.seriesNames.Pointers();
    data.colors = object.colors.data();
    data.values = object.values.data();
    data.rangeLow = object.rangeLow;
    data.rangeHigh = object.rangeHigh;
    data.labelCount = object.labels.Count();
    data.labels = object.labels.Pointers();
    data.toggles = object.toggles;
    return data;
}

void DdiPerfGraphSetToggles(uint32_t graph, uint32_t toggles)
{
    // The graph may have been closed since the overlay drew it.
    if (GrIdExists(GR_ID_PERF_GRAPH, graph))
        GrIdGetAs<GrPerfGraph>(GR_ID_PERF_GRAPH, graph)->toggles = toggles;
}
