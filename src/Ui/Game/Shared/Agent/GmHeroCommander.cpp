#include "Ui/Game/Shared/Agent/GmHeroCommander.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/WindowEvents.h"

#include <algorithm>

std::optional<uint32_t> GmHeroCommanderFindSlot(HeroId hero)
{
    const auto& commanders = GmContextGet().commanders;
    const auto found = std::ranges::find(commanders, hero, &GmHeroCommander::hero);
    if (hero == HeroId{} || found == commanders.end())
        return {};
    return static_cast<uint32_t>(found - commanders.begin());
}

HeroId GmHeroCommanderGetBySlot(uint32_t slot)
{
    const auto& commanders = GmContextGet().commanders;
    return slot < commanders.size() ? commanders[slot].hero : HeroId{};
}

HeroId GmHeroCommanderGetByNumber(uint32_t number)
{
    for (const GmHeroCommander& commander : GmContextGet().commanders)
        if (commander.hero != HeroId{} && commander.number == number)
            return commander.hero;
    return {};
}

void GmHeroCommanderSync()
{
    auto& commanders = GmContextGet().commanders;
    const auto before = commanders;
    std::array<HeroId, std::tuple_size_v<decltype(GmContext::commanders)>> own{};
    uint32_t count = 0;
    for (const PyCliHero& hero : PyCliPartyGetHeroes({}))
        if (hero.owner == MsCliGetPlayerNumber() && count < own.size())
            own[count++] = hero.hero;
    for (GmHeroCommander& commander : commanders)
        if (std::ranges::find(own, commander.hero) == own.end())
            commander = {};
    for (uint32_t number = 0; number < count; ++number)
    {
        const HeroId hero = own[number];
        const uint32_t slot = GmHeroCommanderFindSlot(hero).value_or(static_cast<uint32_t>(
            std::ranges::find(commanders, HeroId{}, &GmHeroCommander::hero) - commanders.begin()));
        commanders[slot] = {hero, number};
        if (before[slot].hero != hero || before[slot].number != number)
            if (const HeroData* data = CharCliHeroFind(hero))
                GamePost(HeroRenumbered{data->agent});
    }
}
