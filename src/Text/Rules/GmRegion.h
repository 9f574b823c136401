// Regions: which districts an account may enter, which languages they offer, and where players of all regions meet.
#pragma once

#include "Base/rtl/Types.h"
#include "Messages/AccountRegion.h"

#include <span>

constexpr int32_t REGION_INTERNATIONAL = -2;     // the district that accounts of most regions share

// Partners run the game there: with other pictures, one language, names of accounts of their own, and a strict filter of words.
constexpr bool GmRegionIsChina(uint32_t region)
{
    return region == REGION_CHINA_1 || region == REGION_CHINA_2;
}

// Whether the account's region may use a district's region.
bool GmRegionMatches(int32_t accountRegion, int32_t districtRegion);

// The languages of a region's districts, in the order of their lists.
std::span<const uint32_t> GmRegionGetLanguages(int32_t districtRegion);

// The language itself where the region offers it, else English.
uint32_t GmRegionGetLanguage(int32_t districtRegion, uint32_t language);

// Whether players of different regions meet in a map's instance.
bool MsnIsMixedRegion(int32_t districtRegion, uint32_t instanceKind, uint32_t mapKind, uint32_t mapFlags);
