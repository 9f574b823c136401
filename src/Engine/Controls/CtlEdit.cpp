// Not built yet.
#include "Engine/Controls/CtlEdit.h"

constinit const FrClass CtlEditProc{};

void CtlEditSetText(FrameId, PlainText)
{
}

std::u16string_view CtlEditGetText(FrameId)
{
    return {};
}
