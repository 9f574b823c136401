// Neutral answers of calls whose modules are still to come; the real ones take their place when they are linked.
#include "Platform/Evt/EvtOs.h"
#include "Win/Kernel.h"

[[gnu::weak]] void EvtOsReset()
{
}
[[gnu::weak]] void EvtPumpInput(EvtQueue*)
{
}
[[gnu::weak]] void EvtOsTrack(EvtType, const void*)
{
}
[[gnu::weak]] LONG EdExceptionReport(EXCEPTION_POINTERS*)
{
    return EXCEPTION_EXECUTE_HANDLER;
}
