// Not built yet.
#include "Engine/Controls/CtlBtn.h"

constinit const FrClass CtlBtnProc{};

void CtlBtnSetText(FrameId, CodedText)
{
}

void CtlBtnSetTextB(FrameId, PlainText)
{
}

void CtlBtnCheck(FrameId, bool)
{
}

bool CtlBtnIsChecked(FrameId)
{
    return false;
}

bool CtlBtnIsPressed(FrameId)
{
    return false;
}
