// Not built yet.
#include "Engine/Controls/CtlText.h"

constinit const FrClass CtlTextProc{};

void CtlTextSetText(FrameId, CodedText)
{
}

void CtlTextSetTextMarked(FrameId, PlainText)
{
}

const char16_t* CtlTextGetText(FrameId)
{
    return u"";
}
