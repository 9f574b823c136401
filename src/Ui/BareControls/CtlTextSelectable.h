// A line of text that can be selected and clicked: an item of a frame list.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is its text. Tells what items tell, and CtlTextReady.
extern const FrClass CtlTextSelectableProc;

enum CtlTextSelectableStyle : uint32_t
{
    CTL_TEXT_SELECTABLE_ON_RELEASE = 0x800,     // is clicked then, not with the press
    CTL_TEXT_SELECTABLE_SINGLE_LINE = 0x1000,
    CTL_TEXT_SELECTABLE_BY_HOVER = 0x2000
};

bool CtlTextSelectableIsSelectable(FrameId item);
bool CtlTextSelectableIsSelected(FrameId item);
const char16_t* CtlTextSelectableGetText(FrameId item);     // lasts until the next change

// A column before the text; -1: none.
void CtlTextSelectableSetNumber(FrameId item, int32_t number, float width);

// As people sort: "x2" before "x10". Above 0 when the first text stands behind the second one.
int32_t CtlTextSelectableNaturalCompare(const char16_t* a, const char16_t* b);
bool CtlTextSelectableCompareFrames(FrameId a, FrameId b);     // a CtlFrameListSortProc

// 64: CtlDeselectMsg, 65: CtlSelectMsg
FR_MESSAGE(66, CtlTextSelectableGetNumberMsg, int32_t number; float width;);
FR_MESSAGE(67, CtlTextSelectableGetSelectableMsg, bool isSelectable;);
// 68: CtlStateMsg
FR_MESSAGE(69, CtlTextSelectableGetTextMsg, const char16_t* text = u"";);
FR_MESSAGE(70, CtlTextSelectableNumberMsg, int32_t number; float width;);
FR_MESSAGE(71, CtlTextSelectableSelectableMsg, bool isSelectable;);
FR_MESSAGE(72, CtlTextSelectableMsg, CodedText text;);     // null: none
FR_MESSAGE(73, CtlTextSelectablePlainMsg, const char16_t* text;);
// 74 the text, 75 the number: CtlDrawTextMsg
FR_MESSAGE(
    76, CtlTextSelectableHighlightMsg, uint32_t mask; Rect rect;     // asked of the skin
    bool Has(uint32_t layer) const { return mask >> layer & 1; });
