#include "Ui/Game/Map/MpFlags.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Ui/Game/Shared/Agent/GmHeroCommander.h"

#include <algorithm>
#include <cmath>

static_assert(MP_FLAGS == AV_FLAGS);

namespace
{
constexpr PathPos NOWHERE{INFINITY, INFINITY};

const HeroActive* FindHero(uint32_t flag)
{
    const HeroId hero = flag == MP_FLAG_ALL ? HeroId{} : GmHeroCommanderGetByNumber(flag - 1);
    const std::span<const HeroActive> heroes = CharCliHeroEnumActive();
    const auto found = std::ranges::find(heroes, hero, &HeroActive::hero);
    return hero != HeroId{} && found != heroes.end() ? &*found : nullptr;
}
}

bool MpFlagIsOffered(uint32_t flag)
{
    if (MsCliGetInstanceKind() != InstanceKind::FIELD || MsCliIsObserving())
        return false;
    return flag == MP_FLAG_ALL ? !CharCliHeroEnumActive().empty() : FindHero(flag) != nullptr;
}

PathPos MpFlagGetPlace(uint32_t flag)
{
    if (flag == MP_FLAG_ALL)
        return CharCliGetMarkedPosition();
    const HeroActive* hero = FindHero(flag);
    return hero ? hero->flag : NOWHERE;
}

void MpFlagPlace(uint32_t flag, const PathPos& place)
{
    if (flag == MP_FLAG_ALL)
        CharCliCommanderPlaceFlagAll(place);
    else if (const HeroActive* hero = FindHero(flag))
        CharCliCommanderPlaceFlag(hero->agent, place);
}

void MpFlagTakeBack(uint32_t flag)
{
    if (std::isfinite(MpFlagGetPlace(flag).x))
        MpFlagPlace(flag, NOWHERE);
}

void MpFlagShowInWorld()
{
    for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
        if (const PathPos place = MpFlagGetPlace(flag); std::isfinite(place.x) && std::isfinite(place.y))
            AvFlagPlace(flag, place);
        else
            AvFlagRemove(flag);
}
