#include "Ui/Game/Mission/ScoreBox.h"

#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr uint32_t LINES = 0, TIMER = 0;

// A text with its number, if there is any.
CodedText Describe(const std::u16string& text, CodedText value)
{
    return text.empty() ? CodedText() : CodedText(TEXT_NOTICE_LINE, Str1(CodedText(text.c_str())), Str2(value));
}

class ScoreBox : public GmPlain
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        const FrameId lines = FrCreate(
            Frame(), {.id = LINES, .proc = &CtlTextProc, .style = FR_STYLE_FILL | FR_STYLE_MEASURES | CTL_TEXT_CENTRE});
        CtlTextSetLook(lines, {TXT_HEADER_2, FNT_EFFECT_OUTLINE});
    }
    void Refresh() override
    {
        constexpr float STEP = 0.25f;
        bool hasTimer = false;
        CodedText all;
        const auto add = [&](CodedText line) {
            all = line && all ? TextJoin(all, TEXT_LINE_BREAK, line) : line ? line : all;
        };
        for (const uint32_t index : MsCliScoreEnum())
        {
            const MsnScoreEntry* score = MsCliScoreFind(index);
            const bool isTimer = score->flags & MSN_SCORE_TIMER;
            const auto number = [](uint32_t value) { return CodedText(TEXT_NUMBER, Num1(value)); };
            add(Describe(score->text1, isTimer ? ConstTimeFormatDuration(MsCliScoreGetTime(index) / 1000)
                                               : number(score->values[0])));
            add(Describe(score->text2, number(score->values[1])));
            hasTimer |= isTimer;
        }
        if (const CodedText shown = all ? all : CodedText(TEXT_EMPTY); m_shown != static_cast<const char16_t*>(shown))
        {
            m_shown = shown;
            CtlTextSetText(Child(LINES), CodedText(m_shown.c_str()));
            FrUpdateRect(Frame());
        }
        FrTimerKill(Frame(), TIMER);
        if (hasTimer)
            FrTimerSet(Frame(), TIMER, STEP);
    }

    void Measure(FrMeasureMsg& in) { in.needed = FrMeasure(Child(LINES), in); }

private:
    std::u16string m_shown;     // coded
};
constexpr FrRow<ScoreBox> ROWS[] = {
    FrOn<FrCreateMsg, &ScoreBox::Create>,   FrOn<FrTimerMsg, &ScoreBox::Refresh>,
    FrOn<FrMeasureMsg, &ScoreBox::Measure>, FrHear<ScoreStored, &ScoreBox::Later>,
    FrHear<ScoreRemoved, &ScoreBox::Later>,
};
}

constinit const FrClass ScoreBoxProc = {.rows = ROWS};
