#include "Ui/Game/Character/GmCharStat.h"

#include "Base/rtl/Log.h"
#include "Client/Character/ChCli.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/GameControls/UiCtlStat.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
CodedText GetLevelTip(const uint32_t&)
{
    return TEXT_LEVEL_HELP;
}
CodedText GetPointsTip(const uint32_t&)
{
    const uint32_t all = CharCliGetPointCounter(COUNTER_SKILL_POINTS),
                   free = CharCliGetPointCounter(COUNTER_FREE_SKILL_POINTS);
    return {TEXT_SKILL_POINTS_SPENT, Num1(all - std::min(free, all)), Num2(all)};
}

class CharStat : public GmLate
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_stat = in.Number();
        if (!ED_CHECK(m_stat < POINT_COUNTERS))
            return;
        const FrameId value = FrCreate(Frame(), {.proc = &UiCtlStatProc, .style = FR_STYLE_FILL | FR_STYLE_MEASURES});
        if (m_stat == COUNTER_LEVEL)
            UiTipSetLive<&GetLevelTip>(value, m_stat);
        else if (m_stat == COUNTER_FREE_SKILL_POINTS)
            UiTipSetLive<&GetPointsTip, PointCounterChanged>(value, m_stat);
        else
            LogPrint(LOG_FAILURE, "GmCharStat has no name for stat %u.", m_stat);
        FrSendMessage(value, UiCtlStatNameMsg{m_stat == COUNTER_LEVEL               ? TEXT_LEVEL_TITLE
                                              : m_stat == COUNTER_FREE_SKILL_POINTS ? TEXT_SKILL_POINTS
                                                                                    : TEXT_UNNAMED});
        Refresh();
    }
    void Refresh() override
    {
        FrSendMessage(Child(0), UiCtlStatNumberMsg{static_cast<int32_t>(CharCliGetPointCounter(m_stat))});
    }
    void Measure(FrMeasureMsg& in) { GmMeasureFirstChild(Frame(), in); }

private:
    uint32_t m_stat = 0;
};

constexpr FrRow<CharStat> ROWS[] = {
    FrOn<FrCreateMsg, &CharStat::Create>,
    FrOn<FrMeasureMsg, &CharStat::Measure>,
    FrHear<PointCounterChanged, &CharStat::Later>,
};
}

constinit const FrClass GmCharStatProc = {.rows = ROWS};
