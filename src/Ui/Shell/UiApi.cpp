// Not built yet.
#include "Ui/Shell/UiApi.h"

#include "Events/ShellEvents.h"
#include "Text/TextApi.h"

void UiPlaySound(FileId, bool)
{
}

UiScreen UiGetState()
{
    return static_cast<UiScreen>(GamePost(ScreenAsked{}).screen);
}

bool UiUrlIsWiki(const char*)
{
    return false;
}
TextId UiRegionNameText(int32_t)
{
    return TEXT_NONE;
}
UiDistrictChoice UiChooseDistrict(MapId)
{
    return {};
}
