// Stands in for the plain windows until their code is here. The symbols are weak: the
// real ones take their place by themselves.
#include "Base/Error/Check.h"
#include "Platform/Os/OsWindow.h"

[[gnu::weak]] void OsWindowCreate(OsWindow*, const char16_t*, int, int, bool)
{
    ED_NOT_IMPLEMENTED();
}
[[gnu::weak]] void OsWindowDestroy(OsWindow*)
{
}
[[gnu::weak]] uint32_t OsWindowAddFont(OsWindow*, int, bool, bool)
{
    return 0;
}
[[gnu::weak]] int OsWindowGetFontHeight(OsWindow*, uint32_t)
{
    return 0;
}
[[gnu::weak]] void OsWindowDrawText(OsWindow*, const OsWindowText&)
{
}
[[gnu::weak]] void OsWindowRepaint(OsWindow*)
{
}
[[gnu::weak]] void OsWindowStartTimer(OsWindow*, uint32_t)
{
}
[[gnu::weak]] void OsWindowStopTimer(OsWindow*)
{
}
[[gnu::weak]] bool OsWindowPumpMessage(bool)
{
    return false;
}
