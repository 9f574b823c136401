// Not built yet.
#include "Ui/Game/GmApi.h"

uint32_t GmMapGetLocationKind(MapId)
{
    return GM_LOCATION_LOCKED;
}

float GmTextGetReadSeconds(std::u16string_view)
{
    return 1;
}

TextId GmItemGetTypeLabel(uint32_t, uint32_t)
{
    return TextId{100267};
}

bool GmPlayerIsOnOwnSide(PlayerId)
{
    return false;
}

bool GmAgentIsOnOwnSide(AgentId)
{
    return false;
}
