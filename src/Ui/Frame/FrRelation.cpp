// Not built yet.
#include "Ui/Frame/FrInt.h"

FrameId FrGetChild(FrameId, uint32_t)
{
    return {};
}

uint32_t FrGetChildId(FrameId)
{
    return 0;
}

FrameId FrGetParent(FrameId)
{
    return {};
}

bool FrIsAncestor(FrameId, FrameId)
{
    return false;
}

FrameId FrGetRelative(FrameId, FrRelative, FrameId)
{
    return {};
}

void FrMoveInSiblings(FrameId, FrPlace, FrameId)
{
}

void FrSetDrawOrder(FrameId, int32_t)
{
}

void FrActivate(FrameId)
{
}

void FrRelationOnCreate(FrFrame&, FrFrame*, const char16_t*)
{
}

void FrRelationOnReady(FrFrame&)
{
}

void FrRelationOnDestroy(FrFrame&)
{
}

void FrRelationOnGone(FrFrame&)
{
}

FrFrame* FrFindChild(const FrFrame&, uint32_t)
{
    return nullptr;
}

FrFrame* FrFindChildByName(const FrFrame&, uint32_t)
{
    return nullptr;
}

FrFrame* FrFindWindow(FrFrame&)
{
    return nullptr;
}

const FrWindows& FrGetWindows()
{
    static const FrWindows NONE;
    return NONE;
}
