#include "Ui/Game/Match/ScoreSummary.h"

#include "Events/CharEvents.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class ScoreSummary : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrHandlerPush(Frame(), &UiCtlTipProc);
        const FrameId line = FrCreate(
            Frame(), {.id = LINE, .proc = &CtlTextProc, .style = CTL_TEXT_CENTRE | FR_STYLE_FILL | FR_STYLE_MEASURES});
        FrIgnoreMouse(line);
        FrSetFont(line, TXT_HEADER_2);
        Show(in.Get<ScoreSummaryShown>());
    }
    void Show(const ScoreSummaryShown& in)
    {
        const auto name = [](const char16_t* coded)
        { return coded && *coded ? CodedText(coded) : CodedText(TEXT_UNNAMED); };
        CtlTextSetText(Child(LINE), {TEXT_SCORE_LINE, Str1(name(in.name1)), Num1(in.points1), Num2(in.points2),
                                     Str2(name(in.name2))});
        FrTimerKill(Frame(), 0);
        FrTimerSet(Frame(), 0, SECONDS);
    }
    void Close() { FrDestroy(Frame()); }

private:
    static constexpr uint32_t LINE = 0;
    static constexpr float SECONDS = 10;     // the next match has begun
};
constexpr FrRow<ScoreSummary> ROWS[] = {
    FrOn<FrCreateMsg, &ScoreSummary::Create>,
    FrOn<FrPressMsg, &ScoreSummary::Close>,
    FrOn<FrTimerMsg, &ScoreSummary::Close>,
    FrHear<ScoreSummaryShown, &ScoreSummary::Show>,
};
}

constinit const FrClass ScoreSummaryProc = {.rows = ROWS};
