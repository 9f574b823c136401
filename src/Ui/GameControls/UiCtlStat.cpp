#include "Ui/GameControls/UiCtlStat.h"

#include "Graphics/Core/GrFont.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
enum : uint32_t
{
    NAME,
    VALUE
};

class Stat : public CtlInstance
{
public:
    void Create()
    {
        const FrameId name =
            FrCreate(Frame(), {.id = NAME, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED});
        CtlTextSetLook(name, {.color = CTL_COLOR_LABEL});
        FrCreate(Frame(), {.id = VALUE, .proc = &UiCtlStatValueProc, .style = FR_STYLE_ARRANGED});
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 2, 0, 2}); }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 5;
        Margins room(in);
        room.Place(Child(VALUE), MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_RIGHT, GAP);
        room.Place(Child(NAME), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
    }

    void SetName(const UiCtlStatNameMsg& in) { CtlTextSetText(Child(NAME), in.text); }
    void SetValue(const UiCtlStatValueMsg& in) { CtlTextSetText(Child(VALUE), in.text); }
    void SetNumber(const UiCtlStatNumberMsg& in)
    {
        const auto amount = static_cast<uint32_t>(std::abs(int64_t{in.number}));
        CtlTextSetText(Child(VALUE), in.number < 0 ? CodedText{TEXT_MINUS_NUMBER, Num1(amount)}
                                                   : CodedText{TEXT_NUMBER, Num1(amount)});
    }
};

constexpr FrRow<Stat> ROWS[] = {
    FrOn<FrCreateMsg, &Stat::Create>,
    FrOn<FrMarginsMsg, &Stat::GetMargins>,
    FrOn<FrLayoutMsg, &Stat::Arrange>,
    FrOn<FrMeasureMsg, &Stat::Arrange>,
    // from its owner
    FrOn<UiCtlStatNameMsg, &Stat::SetName>,
    FrOn<UiCtlStatValueMsg, &Stat::SetValue>,
    FrOn<UiCtlStatNumberMsg, &Stat::SetNumber>,
};

// --- Its value ---

// A panel with less room above.
class StatBorder : public CtlInstance
{
public:
    void LowerTop(FrMarginsMsg& in) { in.y1 -= 2; }
};
constexpr FrRow<StatBorder> BORDER_ROWS[] = {FrAfter<FrMarginsMsg, &StatBorder::LowerTop>};
constinit const FrClass STAT_BORDER = {.rows = BORDER_ROWS};

class StatValue : public CtlInstance
{
public:
    void Create()
    {
        CtlTextSetLook(Frame(), {.effects = FNT_EFFECT_GLOW, .color = CTL_COLOR_TEXT});
        FrHandlerPush(Frame(), &UiCtlFrameArtProc);
        FrHandlerPush(Frame(), &STAT_BORDER);
    }
    void Widen(FrMeasureMsg& in)
    {
        constexpr float LEAST_WIDTH = 23;
        in.needed.width = std::max(in.needed.width, LEAST_WIDTH);
    }
};
constexpr FrRow<StatValue> VALUE_ROWS[] = {
    FrOn<FrCreateMsg, &StatValue::Create>,
    FrAfter<FrMeasureMsg, &StatValue::Widen>,
};

// --- Above a column ---

class ListLabel : public CtlInstance
{
public:
    void Create() { FrSetFont(Frame(), TXT_HEADER_2); }
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        const float padding = FrTestStyle(Frame(), CTL_TEXT_MIDDLE) ? FrGetFontHeight(Frame()) / 2 : 0;
        return in.Answer({0, padding, 0, padding});
    }
};
constexpr FrRow<ListLabel> LABEL_ROWS[] = {
    FrOn<FrCreateMsg, &ListLabel::Create>,
    FrOn<FrMarginsMsg, &ListLabel::GetMargins>,
};
}

constinit const FrClass UiCtlStatProc = {.rows = ROWS};
constinit const FrClass UiCtlStatValueProc = {
    .rows = VALUE_ROWS, .base = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE};
constinit const FrClass UiCtlListLabelProc = {.rows = LABEL_ROWS, .base = &CtlTextProc};
