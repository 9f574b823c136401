// Not built yet.
#include "Ui/Game/View/GmView.h"

#include "Ui/Game/View/GmControl.h"

constinit const FrClass GmViewProc = {.base = &GmControlProc};

bool GmWindowExists(GmWindow)
{
    return false;
}
FrameId GmWindowOpen(GmWindow)
{
    return {};
}
FrameId GmWindowOpen(GmWindow, const FrParam&)
{
    return {};
}
void GmWindowToggle(GmWindow)
{
}
void GmWindowClose(GmWindow)
{
}
FrameId GmWindowFind(GmWindow)
{
    return {};
}

FrameId GmViewFind(GmChild)
{
    return {};
}
FrArea GmViewGetSize()
{
    return {};
}
void GmViewShow(GmChild, bool, GmHiddenBy)
{
}
bool GmViewIsShown(GmChild)
{
    return false;
}
