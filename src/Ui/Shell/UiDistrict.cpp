// Not built yet.
#include "Ui/Shell/UiDistrict.h"

void UiDistrictCountsCreate()
{
}
void UiDistrictCountsDestroy()
{
}
UiDistrictCountsState UiDistrictCountsGetState(MapId, int32_t)
{
    return UiDistrictCountsState::NONE;
}
void UiDistrictCountsQuery(MapId, int32_t)
{
}
uint32_t UiDistrictCountsGet(MapId, int32_t, uint32_t)
{
    return 0;
}
void UiDistrictCountsPrune()
{
}
void UiDistrictCountsClear()
{
}
