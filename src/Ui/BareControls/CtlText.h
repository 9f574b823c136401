// A piece of text: a label, a value, a caption. It takes no mouse input.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is its text. Tells CtlTextReady.
extern const FrClass CtlTextProc;

enum CtlTextStyle : uint32_t
{
    CTL_TEXT_CENTRE = 0x1000,
    CTL_TEXT_RIGHT = 0x2000,
    CTL_TEXT_BOTTOM = 0x4000,
    CTL_TEXT_MIDDLE = 0x8000,
    CTL_TEXT_SINGLE_LINE = 0x20000,     // and as high while it is empty
    CTL_TEXT_TINTED = 0x40000           // takes CtlTextTintMsg
};

void CtlTextSetText(FrameId frame, CodedText text);
void CtlTextSetTextMarked(FrameId frame, PlainText text);

struct CtlTextLook
{
    uint32_t style = FR_TEXT_STYLE_OWN;     // a TxtStyle
    uint32_t effects = 0;                   // besides the style's
    uint32_t color = 0;                     // transparent: the style's
};
void CtlTextSetLook(FrameId frame, const CtlTextLook& look);

// What it shows; empty until that is there. Lasts until the next change.
const char16_t* CtlTextGetText(FrameId frame);

FR_MESSAGE(64, CtlTextGetStoredMsg, const char16_t* text = u"";);     // the coded text, or the plain one
FR_MESSAGE(65, CtlTextGetColorMsg, uint32_t color;);
FR_MESSAGE(66, CtlTextGetTextMsg, const char16_t* text = u"";);
FR_MESSAGE(67, CtlTextTintMsg, uint32_t color;);      // over what is drawn already
FR_MESSAGE(68, CtlTextColorMsg, uint32_t color;);     // transparent: that of the text style
FR_MESSAGE(69, CtlTextEffectsMsg, uint32_t effects;);
FR_MESSAGE(70, CtlTextMsg, CodedText text;);
FR_MESSAGE(71, CtlTextPlainMsg, const char16_t* text;);
