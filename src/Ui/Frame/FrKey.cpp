// Not built yet.
#include "Ui/Frame/FrInt.h"

FrameId FrGetKeyFocus()
{
    return {};
}

bool FrSetKeyFocus(FrameId)
{
    return false;
}

void FrKeyBind(FrameId, uint32_t, uint32_t)
{
}

void FrKeyUnbind(FrameId, uint32_t, uint32_t)
{
}

void FrKeyUnbindAll(FrameId)
{
}

void FrKeyBindAny(FrameId, uint32_t)
{
}

void FrKeyUnbindAny(FrameId)
{
}

bool FrIsKeyDown(uint32_t)
{
    return false;
}

bool FrIsKeyToggled(uint32_t)
{
    return false;
}

void FrKeyMapSet(FrKeyMap)
{
}

FrKeyMap FrKeyMapGet()
{
    static const uint32_t NONE[KEY_CODES] = {};
    return NONE;
}

uint32_t FrKeyMapFind(uint32_t, uint32_t)
{
    return KEY_CODES;
}

void FrKeyOnReady(FrFrame&)
{
}

void FrKeyOnState(FrFrame&, uint32_t)
{
}

void FrKeyOnDestroy(FrFrame&)
{
}

void FrKeyEvent(const EvtInfo&, const void*)
{
}
