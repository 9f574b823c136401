#include "Ui/GameControls/UiTip.h"

#include "Text/TextNames.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr uint32_t TEXT = 0;     // the child

class TipText : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const FrameId text =
            FrCreate(Frame(), {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_FILL | FR_STYLE_MEASURES});
        FrIgnoreMouse(text);
        if (in.Text())
            CtlTextMlSetText(text, in.Text());
    }
    void Measure(FrMeasureMsg& in)
    {
        const float most = FrTestStyle(Frame(), UI_TIP_NARROW) ? 200 : FrTestStyle(Frame(), UI_TIP_WIDE) ? 600 : 400;
        in.needed = FrMeasure(Child(TEXT), {std::min(most, in.width), in.height});
    }
};

constexpr FrRow<TipText> ROWS[] = {
    FrOn<FrCreateMsg, &TipText::Create>,
    FrOn<FrMeasureMsg, &TipText::Measure>,
};
}

constinit const FrClass UiTipTextProc = {.rows = ROWS, .base = &UiCtlTipProc};

void UiTipSetText(FrameId frame, CodedText text, uint32_t style)
{
    if (ED_CHECK(text != nullptr))
        FrTipSet(frame, &UiTipTextProc, text, style);
}

void UiTipShowText(FrameId tip, CodedText text)
{
    CtlTextMlSetText(FrGetChild(tip, TEXT), text ? text : CodedText(TEXT_EMPTY));
}
