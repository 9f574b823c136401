// Not built yet.
#include "Ui/Shell/UiSkins.h"

#include "Ui/Controls/UiCtlBtn.h"

constinit const FrClass UiArtBulletProc{};
constinit const FrClass UiArtPanelProc{};
constinit const FrClass UiCtlStateImageProc{};
constinit const FrClass UiWindowBtnProc = {.base = &UiCtlBtnProc};

void UiArtAddTitle(FrameId, float, uint32_t)
{
}
void UiArtAddBanner(FrameId, float, float, uint32_t)
{
}
