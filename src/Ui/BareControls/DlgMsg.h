// Message boxes: a text, one to three buttons, and a check box or a sign.
//
// A box tells its parent which button was clicked, and closes; and which links, without closing.
#pragma once

#include "Ui/BareControls/CtlImg.h"

// The parameter is its text. Tells DlgMsgAnswered, CtlLinkClicked and CtlChecked.
extern const FrClass DlgMsgProc;

enum DlgMsgStyle : uint32_t
{
    DLG_MSG_CANCEL = 0x400,     // the buttons; there is always one at least
    DLG_MSG_NO = 0x1000,
    DLG_MSG_OK = 0x2000,
    DLG_MSG_YES = 0x4000,     // only together with "no"
    DLG_MSG_CHECK_BOX = 0x800,
    DLG_MSG_SIGN_2 = 0x8000,     // the icon with that number
    DLG_MSG_SIGN_1 = 0x10000,
    DLG_MSG_SIGN_0 = 0x20000,
    DLG_MSG_STAYS = 0x40000,     // after the answer
    DLG_MSG_WIDE = 0x100000
};

// By the numbers that it tells.
enum class DlgMsgButton : uint32_t
{
    CANCEL = 7,
    NO = 9,
    OK = 10,
    YES = 11
};
FR_MESSAGE(7, DlgMsgAnswered, DlgMsgButton button;);

void DlgMsgSetLabel(FrameId box, DlgMsgButton button, CodedText label);

// The signs of all boxes. Whoever gives them takes them away, with null, before the client ends.
void DlgMsgSetIcons(HFrameImageList icons);

FR_MESSAGE(64, DlgMsgLookMsg, const FrClass* button; const FrClass* text;);     // asked of the skin
FR_MESSAGE(65, DlgMsgGetCheckedMsg, bool isChecked;);
FR_MESSAGE(66, DlgMsgTextMsg, CodedText text;);
FR_MESSAGE(67, DlgMsgLabelMsg, DlgMsgButton button; CodedText label;);     // 70 to 72, too
FR_MESSAGE(68, DlgMsgCheckMsg, bool isChecked;);
FR_MESSAGE(69, DlgMsgCheckLabelMsg, CodedText label;);
FR_MESSAGE_LIKE(73, DlgMsgImageMsg, CtlImage);
