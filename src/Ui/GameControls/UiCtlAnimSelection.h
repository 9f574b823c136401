// A border that runs around what is selected, and a text box with a label beside it.
#pragma once

#include "Ui/BareControls/CtlEdit.h"

extern const FrClass UiCtlAnimSelectionProc;
constexpr uint32_t UI_CTL_ANIM_SELECTION_CALM = 0x400;     // a style: thinner and slower

// Whatever else it is told or tells is the text box's. The parameter is a UiCtlLabeledEditParam.
extern const FrClass UiCtlLabeledEditProc;

struct UiCtlLabeledEditParam
{
    uint32_t editStyle = 0;     // CtlEditStyle
    CodedText label{};
};
FrArea UiCtlLabeledEditGetLabelSize(FrameId frame);

FR_MESSAGE(76, UiCtlLabeledEditGetSizeMsg, FrArea label;);
FR_MESSAGE(77, UiCtlLabeledEditColorMsg, uint32_t color;);     // of the label
