// Push buttons, check buttons and radio buttons.
//
// An underscore in the label makes the next letter or digit its hot key.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is its label. Tells CtlClicked; check and radio buttons tell CtlChecked before it.
extern const FrClass CtlBtnProc;

enum CtlBtnStyle : uint32_t
{
    CTL_BTN_CANCEL = 0x800,       // Escape clicks it
    CTL_BTN_DEFAULT = 0x1000,     // Enter does
    CTL_BTN_CHECK = 0x2000,
    CTL_BTN_ON_PRESS = 0x4000,     // doesn't wait for the release
    CTL_BTN_ART = 0x8000,          // a skin draws its whole background; no check box
    CTL_BTN_RADIO = 0x10000,       // unchecks the others of its group
    CTL_BTN_FIRST = 0x20000,       // of a group of radio buttons, which are siblings in a row
    CTL_BTN_WIDE = 0x40000,        // at least 3 times as wide as high
    CTL_BTN_WIDER = 0x80000,       // 4.5 times; with both 6 times
    CTL_BTN_ENTER = 0x100000       // Enter clicks it when nobody else wants the key
};

void CtlBtnSetText(FrameId button, CodedText label);
void CtlBtnSetTextB(FrameId button, PlainText label);
inline constexpr auto& CtlBtnSetPlainText = CtlBtnSetTextB;
void CtlBtnSetChecked(FrameId button, bool isChecked);     // tells nobody
bool CtlBtnIsChecked(FrameId button);
bool CtlBtnIsPressed(FrameId button);

FR_MESSAGE(64, CtlBtnClickMsg);     // as the user does, but not while it is held down
FR_MESSAGE(65, CtlBtnCheckMsg, bool isChecked;);
// 66 checked, 67 pressed: CtlStateMsg
FR_MESSAGE(68, CtlBtnCellMsg, uint32_t cell;);     // of its image
FR_MESSAGE(69, CtlBtnImageMsg, HFrameImageList list;);
FR_MESSAGE(70, CtlBtnTextMsg, CodedText label;);
FR_MESSAGE(71, CtlBtnFlashMsg, float seconds;);     // between on and off; 0 stops
FR_MESSAGE(72, CtlBtnPlainTextMsg, const char16_t* label;);
// 73: CtlDrawTextMsg

// Asked of the skin: the check box and its distance from the label.
FR_MESSAGE(74, CtlBtnBoxMsg, float size; float width; float gap;);

// Parts that are painted besides the background.
constexpr uint32_t CTL_BTN_PART_BOX = 1;
