#include "Text/Rules/GmRegion.h"

#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstMission.h"
#include "Text/LangApi.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr uint32_t EUROPEAN_LANGUAGES[] = {LANGUAGE_ENGLISH, LANGUAGE_FRENCH, LANGUAGE_GERMAN, LANGUAGE_ITALIAN,
                                           LANGUAGE_SPANISH, LANGUAGE_POLISH, LANGUAGE_RUSSIAN};
constexpr uint32_t OTHER_LANGUAGES[] = {LANGUAGE_ENGLISH};

// Regions of one group share their districts. Those that stand alone have no international one either.
constexpr uint32_t GROUPS[] = {0, 0, 0, 0, 0, 6, 7};

bool IsRegion(int32_t region)
{
    return region >= 0 && region < static_cast<int32_t>(std::size(GROUPS));
}

constexpr uint32_t INSTANCE_PLAYED = 1;

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_prServices.districtLanguage = [](uint32_t region, uint32_t language)
    { return GmRegionGetLanguage(static_cast<int32_t>(region), language); };
    return true;
}();
}

bool GmRegionMatches(int32_t accountRegion, int32_t districtRegion)
{
    if (!IsRegion(accountRegion))
        return false;
    if (districtRegion == REGION_INTERNATIONAL)
        return GROUPS[accountRegion] == GROUPS[0];
    return IsRegion(districtRegion) && GROUPS[accountRegion] == GROUPS[districtRegion];
}

std::span<const uint32_t> GmRegionGetLanguages(int32_t districtRegion)
{
    if (districtRegion == REGION_EUROPE)
        return EUROPEAN_LANGUAGES;
    return OTHER_LANGUAGES;
}

uint32_t GmRegionGetLanguage(int32_t districtRegion, uint32_t language)
{
    const std::span<const uint32_t> languages = GmRegionGetLanguages(districtRegion);
    return std::ranges::find(languages, language) != languages.end() ? language : uint32_t(LANGUAGE_ENGLISH);
}

bool MsnIsMixedRegion(int32_t districtRegion, uint32_t instanceKind, uint32_t mapKind, uint32_t mapFlags)
{
    if (mapKind == MISSION_GUILD_HALL || districtRegion == REGION_INTERNATIONAL)
        return true;
    return instanceKind == INSTANCE_PLAYED && (mapFlags & MISSION_HAS_MATCHES || mapKind == MISSION_CONTEST);
}
