// Not built yet.
#include "Engine/Controls/CtlTextMl.h"

constinit const FrClass CtlTextMlProc{};

void CtlTextMlSetText(FrameId, CodedText)
{
}

const char16_t* CtlTextMlGetLastPart(FrameId)
{
    return u"";
}

const char16_t* CtlTextMlGetFirstPart(FrameId)
{
    return u"";
}
