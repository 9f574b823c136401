// Not built yet.
#include "Engine/Controls/CtlTextBtn.h"

constinit const FrClass CtlTextBtnProc{};

void CtlTextBtnSetValue(FrameId, CodedText)
{
}

void CtlTextBtnSetLiteralText(FrameId, std::u16string_view)
{
}

const char16_t* CtlTextBtnGetText(FrameId)
{
    return u"";
}
