// The window with what is being typed through an input method. A text box opens it.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

extern const FrClass CtlImeReadingProc;

struct CtlImeReading
{
    bool isHorizontal;
    uint32_t count;
    int32_t selected;            // -1 none
    const char16_t* strings;     // one behind the other
};
FR_MESSAGE_LIKE(64, CtlImeReadingMsg, CtlImeReading);
// 65: CtlDrawTextMsg

constexpr uint32_t CTL_IME_READING_SELECTION = 1;     // a part
