// What opens and closes a group of rows, and lines between them.
#pragma once

#include "Ui/BareControls/CtlTextBtn.h"

// The parameter is its name. Tells UiCtlGroupOpened and CtlTextReady.
extern const FrClass UiCtlGroupHeaderProc;

enum UiCtlGroupHeaderStyle : uint32_t
{
    UI_CTL_GROUP_HEADER_FIXED = 0x400,     // only its name
    UI_CTL_GROUP_HEADER_QUIET = 0x800      // a click on its name does nothing
};

FR_MESSAGE(64, UiCtlGroupHeaderIsOpenMsg, bool isOpen;);
FR_MESSAGE(65, UiCtlGroupHeaderGetNameMsg, const char16_t* name = u"";);
FR_MESSAGE(66, UiCtlGroupHeaderOpenMsg, bool isOpen;);
FR_MESSAGE(67, UiCtlGroupHeaderNameMsg, CodedText name;);

FR_MESSAGE(6, UiCtlGroupOpened, bool isOpen;);

extern const FrClass UiCtlSeparatorProc;

enum UiCtlSeparatorStyle : uint32_t
{
    UI_CTL_SEPARATOR_OTHER = 0x400,     // another line
    UI_CTL_SEPARATOR_ORNAMENT = 0x800,
    UI_CTL_SEPARATOR_UPRIGHT = 0x1000
};
