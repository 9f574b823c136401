#include "Ui/Game/Dev/GmPerf.h"

#include "Graphics/Core/GrPerf.h"
#include "Net/Msg/MsgPerf.h"
#include "Sound/SndApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
constexpr const char16_t* SERIES[] = {u"Sounds", u"Streams", u"Scripts", u"Memory", u"Cache Misses"};
constexpr uint32_t COLORS[] = {0xFF00FF00, 0xFFFFFF40, 0xFF8080FF, 0xFFFF0000, 0xFFFF00FF};
constexpr float HIGHEST = 100;

Owned<HGrPerfGraph> s_graph;     // while anybody shows figures

class Perf : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_FILL});
        Refresh();
    }
    void Refresh()
    {
        const uint32_t rate = std::max(MsgPerfGetRate(MsgDirection::SENT), MsgPerfGetRate(MsgDirection::RECEIVED));
        CtlTextSetText(Child(0), {TEXT_PERFORMANCE, Num1(GrPerfGetCounter(GR_PERF_FRAMES, GrPerfForm::PER_SECOND)),
                                  Num2(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::LAST_FRAME)), Num3(rate)});
        FrTimerSet(Frame(), 0, 1);
    }
    void Draw()
    {
        constexpr float MEGABYTE = 1048576;
        const auto get = [](SndStat kind) { return static_cast<float>(SndGetStat(kind)); };
        const float values[] = {get(SndStat::SOUNDS), get(SndStat::STREAMS), get(SndStat::SCRIPTS),
                                get(SndStat::CACHE_BYTES) / MEGABYTE, get(SndStat::DECODING)};
        if (s_graph)
            GrPerfGraphShow(s_graph.get(), values);
    }
};
constexpr FrRow<Perf> ROWS[] = {
    FrOn<FrCreateMsg, &Perf::Create>,
    FrOn<FrTimerMsg, &Perf::Refresh>,
    FrHear<FrRenderMsg, &Perf::Draw>,
};

void OpenGraph()
{
    s_graph.reset(GrPerfGraphCreate(
        {.title = u"Sounds", .seriesNames = SERIES, .colors = COLORS, .rangeLow = 0, .rangeHigh = HIGHEST}));
}
void CloseGraph()
{
    s_graph.reset();
}
}

constinit const FrClass GmPerfProc = {.rows = ROWS, .open = OpenGraph, .close = CloseGraph};
