// Not built yet.
#include "Ui/Game/View/GmView.h"

constinit const FrClass GmViewProc{};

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

FrameId GmViewGetFrame()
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
