#include "Platform/Evt/EvtApi.h"

#include "Base/Error/Check.h"

void EvtRun(EvtHandler, uint32_t, const void*, const char16_t*)
{
    ED_NOT_IMPLEMENTED();
}

void EvtRunPlayback(EvtHandler, const char16_t*)
{
    ED_NOT_IMPLEMENTED();
}

void EvtRequestQuit()
{
    ED_NOT_IMPLEMENTED();
}

void EvtPostQuit()
{
    ED_NOT_IMPLEMENTED();
}

void EvtSetMaxFps(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void EvtRegisterHandler(EvtType, EvtHandler, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void EvtUnregisterHandler(EvtType, EvtHandler)
{
    ED_NOT_IMPLEMENTED();
}

EvtContext* EvtGetContext()
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool EvtIsPlayback()
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool EvtPost(EvtContext*, uint32_t, uint32_t, const void*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void EvtTimerAdd(EvtTimerProc, uintptr_t, float)
{
    ED_NOT_IMPLEMENTED();
}

void EvtTimerRemove(EvtTimerProc, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
}

void EvtSignal(EvtContext*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void EvtSetEndCallback(EvtEndProc)
{
    ED_NOT_IMPLEMENTED();
}
