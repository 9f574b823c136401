// Text boxes, of one line or several.
#pragma once

#include "Ui/BareControls/CtlEditText.h"
#include "Ui/BareControls/CtlProtocol.h"

// Its style is CtlEditStyle. Tells CtlChanged when the user has changed the text.
extern const FrClass CtlEditProc;

void CtlEditSetText(FrameId edit, PlainText text);

// Lasts until the next change.
std::u16string_view CtlEditGetText(FrameId edit);

FR_MESSAGE(64, CtlEditGetReadOnlyMsg, bool isReadOnly;);
FR_MESSAGE(65, CtlEditGetTextMsg, std::u16string_view text, selected; bool isComposing;);     // 66, too
FR_MESSAGE(67, CtlEditMarksMsg, std::span<const uint32_t> marks;);     // for each character; 0 marks none
FR_MESSAGE(68, CtlEditLimitMsg, uint32_t count;);                      // of characters, with one for the end
FR_MESSAGE(69, CtlEditReadOnlyMsg, bool isReadOnly;);
FR_MESSAGE(70, CtlEditHintMsg, CodedText hint;);     // shown while there is no text
FR_MESSAGE(71, CtlEditSelectMsg, uint32_t caret; uint32_t anchor;);
FR_MESSAGE(72, CtlEditTextMsg, const char16_t* text;);
// 73: CtlDrawTextMsg

// Asked of the skin.
FR_MESSAGE(74, CtlEditWarningMsg, CodedText text; const FrClass* skin;);     // that capitals are locked
FR_MESSAGE(75, CtlEditWindowsMsg, const FrClass* candidates; const FrClass* reading; const FrClass* bar;);

FR_MESSAGE(7, CtlEditFocused);
FR_MESSAGE(8, CtlEditLeft);     // the focus is elsewhere
FR_MESSAGE(9, CtlEditEntered);
FR_MESSAGE(10, CtlEditEscaped);
FR_MESSAGE(11, CtlEditTabbed);

enum CtlEditPart : uint32_t
{
    CTL_EDIT_CARET = 1,
    CTL_EDIT_MARK = 2,       // with the mark's number
    CTL_EDIT_CLAUSE = 5,     // with the clause's attribute
    CTL_EDIT_IME_SIGN = 12,
    CTL_EDIT_SELECTION = 13
};
