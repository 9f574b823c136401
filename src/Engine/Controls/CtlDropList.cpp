// Not built yet.
#include "Engine/Controls/CtlDropList.h"

constinit const FrClass CtlDropListProc{};

void CtlDropListAddItem(FrameId, CodedText, uint32_t)
{
}

void CtlDropListAddItemB(FrameId, CodedText, uint32_t)
{
}

void CtlDropListChoose(FrameId, int32_t)
{
}

int32_t CtlDropListGetChosen(FrameId)
{
    return 0;
}

uint32_t CtlDropListGetCount(FrameId)
{
    return 0;
}

uint32_t CtlDropListGetValue(FrameId, int32_t)
{
    return 0;
}

bool CtlDropListIsOpen(FrameId)
{
    return false;
}
