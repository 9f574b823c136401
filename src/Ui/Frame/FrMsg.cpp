// Not built yet.
#include "Ui/Frame/FrInt.h"

uint32_t CtlInstance::Flags() const
{
    return 0;
}

void FrDispatch(FrameId, const FrType&, void*)
{
}

void FrDispatchNote(FrameId, const FrType&, void*)
{
}

void FrDispatchAll(const FrType&, void*)
{
}

void FrSubscribe(const CtlInstance&, const FrType&, bool)
{
}

void FrMsgDefault()
{
}

FrFrame* FrFind(FrameId)
{
    return nullptr;
}

FrFrame* FrGetRoot()
{
    return nullptr;
}

void FrCreateRoot()
{
}

void FrHold::FreeEnded()
{
}

void FrKeptParam::Keep(const FrParam&)
{
}
