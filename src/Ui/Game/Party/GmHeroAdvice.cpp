#include "Ui/Game/Party/GmHeroAdvice.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"

namespace
{
CodedText KeyOf(uint32_t action)
{
    const uint32_t key = FrKeyMapFind(action);
    return ConstKeyGetName(key < KEY_CODES ? key : action);
}

void Say(const HeroActive& hero, CodedText text)
{
    if (const CodedText name = CharCliAgentFindName(hero.agent))
        CommCliShowText(CHAT_PARTY, {TEXT_CHAT_LINE, Str1(name), Str2(text)});
}
}

void GmHeroAdvise(const HeroActive& hero)
{
    constexpr int32_t FEW_POINTS = 9;
    constexpr HeroId STAYS_BEHIND{16};
    const int32_t free = CharCliAttribGetFreePoints(hero.agent), all = CharCliAttribGetTotalPoints(hero.agent);
    if (free > FEW_POINTS && free > all / 2)
        Say(hero, {TEXT_HERO_HAS_POINTS, Num1(static_cast<uint32_t>(free)), Str1(KeyOf(ACTION_SKILLS))});
    if (hero.hero == STAYS_BEHIND && MsCliGetMapFlags() & MISSION_HAS_MATCHES)
        CommCliShowText(CHAT_GAME, {TEXT_HERO_STAYS_BEHIND, Str1(TEXT_THIS_HERO)});
}

void GmHeroAdviseInField(const HeroActive& hero)
{
    if (hero.agent == AgentId{})
        return;     // the server may name one who isn't there yet
    uint32_t skills = 0;
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        skills += CharCliSkillBarGetSlot(hero.agent, slot).skill != SkillId{};
    if (skills == 0)
        Say(hero, {TEXT_HERO_HAS_NO_SKILLS, Str1(KeyOf(ACTION_SKILLS))});
    if (GmItemHelpersGetWeapon(hero.agent) == ItemId{})
        Say(hero, {TEXT_HERO_HAS_NO_WEAPON, Str1(KeyOf(ACTION_INVENTORY))});
}
