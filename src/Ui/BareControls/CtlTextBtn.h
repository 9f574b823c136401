// A button that is only its text, which lights up under the mouse.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is its text. Tells CtlClicked, CtlHovered and CtlTextReady.
extern const FrClass CtlTextBtnProc;

enum CtlTextBtnStyle : uint32_t
{
    CTL_TEXT_BTN_ON_PRESS = 0x800,     // doesn't wait for the release
    CTL_TEXT_BTN_TINTED = 0x1000       // takes CtlTextBtnTintMsg
};

void CtlTextBtnSetValue(FrameId button, CodedText text);
void CtlTextBtnSetLiteralText(FrameId button, std::u16string_view text);

// What it shows; empty until that is there. Lasts until the next change.
const char16_t* CtlTextBtnGetText(FrameId button);

FR_MESSAGE(64, CtlTextBtnClickMsg);     // as the user does, but not while it is held down
FR_MESSAGE(65, CtlTextBtnGetColorMsg, uint32_t color;);
FR_MESSAGE(66, CtlTextBtnGetHoverColorMsg, uint32_t color;);
FR_MESSAGE(67, CtlTextBtnGetTextMsg, const char16_t* text = u""; uint32_t length = 0;);     // 68, too
FR_MESSAGE(69, CtlTextBtnColorMsg, uint32_t color;);
FR_MESSAGE(70, CtlTextBtnEffectsMsg, uint32_t effects;);
FR_MESSAGE(71, CtlTextBtnHoverColorMsg, uint32_t color;);
FR_MESSAGE(72, CtlTextBtnTintMsg, uint32_t color;);
FR_MESSAGE(73, CtlTextBtnTextMsg, CodedText text;);
FR_MESSAGE(74, CtlTextBtnPlainTextMsg, std::u16string_view text;);     // needs no end
