// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrSetLabel(FrameId, const char16_t*)
{
}

void FrSetShortcutText(FrameId, const char16_t*)
{
}

const char16_t* FrGetLabel(FrameId)
{
    return {};
}

const char16_t* FrGetShortcutText(FrameId)
{
    return {};
}

void FrLabelOnGone(FrFrame&)
{
}

void FrLabelDecodeAll()
{
}
