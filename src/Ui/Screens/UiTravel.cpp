#include "Ui/Screens/UiTravel.h"

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Messages/TransferKind.h"
#include "Platform/Main/Param.h"
#include "Text/Rules/GmRegion.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Shell/UiApi.h"

#include <bit>

namespace
{
void AskLoginServer(const UiTravel& travel)
{
    switch (travel.to)
    {
    case UiTravel::To::GUILD_HALL:
        return MsCliRequestTransfer(MissionGetRedirectKind(false, MISSION_GUILD_HALL), travel.guild);
    case UiTravel::To::MAP:
        if (const uint32_t kind =
                MsCliGetRedirectKind(travel.map, MISSION_KINDS_TO_PLAY >> ConstMissionGet(travel.map).kind & 1);
            kind != REDIRECT_NONE)
            return RedirectMission(kind, travel.map, travel.region, travel.district, travel.language);
        [[fallthrough]];
    case UiTravel::To::DEFAULT:
        return RedirectMission(TRANSFER_ANYWHERE, MapId{}, GC_REGION_CURRENT, 0, ~0u);
    }
}

void AskGameServer(const UiTravel& travel, bool isFromEvent)
{
    switch (travel.to)
    {
    case UiTravel::To::GUILD_HALL:
        return PyCliTravelByGuid(travel.guild, isFromEvent);
    case UiTravel::To::MAP:
        return PyCliTravelToMap(travel.map, travel.region, travel.district, travel.language, isFromEvent);
    case UiTravel::To::DEFAULT:
        return PyCliTravelOther(isFromEvent);
    }
}

UiTravel ToMap(MapId map)
{
    const bool isPlace = IdNumber(map) < MISSION_COUNT && ConstMissionGet(map).kind != MISSION_NOWHERE;
    return {.to = UiTravel::To::MAP, .map = isPlace ? map : MapId{}};
}
}

bool UiTravelBegin(const UiTravel& travel, bool isFromEvent)
{
    const bool isPlaying = MsCliIsGameConnected() && !MsCliIsTransferPending() && !MsCliIsObserving();
    if (isPlaying)
        AskGameServer(travel, isFromEvent);
    else
        AskLoginServer(travel);
    return !isPlaying;
}

UiTravel UiTravelForCharacter(MapId map, std::span<const uint8_t> summary)
{
    if (map != MISSION_NONE)
        return ToMap(map);
    const std::optional<UiChLoaded> character = UiChSummaryLoad(summary);
    if (!character || ParamGetSwitch(ParamSlot::RESETMAP))
        return ToMap(MapId{});
    if (UiChSummaryHasGuildKey(*character))
        return {.to = UiTravel::To::GUILD_HALL, .guild = std::bit_cast<GcBlock>(character->guildKey)};

    UiTravel travel = ToMap(MapId{character->map});
    const UiDistrictChoice district = UiChooseDistrict(travel.map);
    if (GmRegionMatches(static_cast<int32_t>(GcGetAccountRegion()), district.region))
    {
        travel.region = static_cast<uint32_t>(district.region);
        travel.language = district.language;
    }
    return travel;
}
