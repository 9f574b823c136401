// How many players are in the districts of maps, as the log-in server counts them when somebody asks.
#pragma once

#include "Base/rtl/Ids.h"

void UiDistrictCountsCreate();
void UiDistrictCountsDestroy();

enum class UiDistrictCountsState : uint32_t
{
    NONE,      // nobody has asked
    FRESH,     // or on their way for the first time
    STALE
};
UiDistrictCountsState UiDistrictCountsGetState(MapId map, int32_t region);

// Asks the server unless it did lately. DistrictCounts tells when the answer is there.
void UiDistrictCountsQuery(MapId map, int32_t region);

uint32_t UiDistrictCountsGet(MapId map, int32_t region, uint32_t index);     // 0 to 10; only with a state

void UiDistrictCountsPrune();     // forgets those of five minutes ago
void UiDistrictCountsClear();
