#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTitle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkListInt.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <algorithm>
#include <cmath>

namespace
{
// --- By attribute or title ---

GmSkGroupKey FindAttribute(const ConstSkill& skill, AgentId)
{
    constexpr uint32_t FIRST_TITLE = ATTRIB_COUNT + 1;
    if (skill.title != TITLE_NONE)
        return {FIRST_TITLE + IdNumber(skill.title), 1};
    return {IdNumber(skill.attribute), skill.attribute == ATTRIB_NONE ? 2u : 0u};
}
CodedText GetAttribute(const ConstSkill& skill, AgentId)
{
    if (skill.title != TITLE_NONE)
        return ConstTitleGet(skill.title).name;
    return skill.attribute == ATTRIB_NONE ? TextId(TEXT_NO_ATTRIBUTE) : ConstAttribGetName(skill.attribute);
}

// --- By what brought it ---

GmSkGroupKey FindChapter(const ConstSkill& skill, AgentId)
{
    return {skill.campaign, skill.campaign};
}
CodedText GetChapter(const ConstSkill& skill, AgentId)
{
    return skill.campaign ? ConstChapterGetName(skill.campaign) : TextId(TEXT_EVERY_CHAPTER);
}

// --- By cost ---

uint32_t CountHits(const ConstSkill& skill)
{
    constexpr uint32_t CHARGE_OF_HIT = 25;
    return (skill.charge + CHARGE_OF_HIT - 1) / CHARGE_OF_HIT;
}
GmSkGroupKey FindCost(const ConstSkill& skill, AgentId)
{
    constexpr uint32_t ENERGY = 0x20000, ADRENALINE = 0x10000;
    const uint32_t energy = *ConstSkillGetCost(skill.costIndex), hits = CountHits(skill);
    const uint32_t group = energy ? ENERGY + energy : hits ? ADRENALINE + hits : 0;
    return {group, group};
}
CodedText GetCost(const ConstSkill& skill, AgentId)
{
    if (const uint32_t energy = *ConstSkillGetCost(skill.costIndex))
        return {TEXT_COSTS_ENERGY, Num1(energy)};
    if (const uint32_t hits = CountHits(skill))
        return {TEXT_COSTS_ADRENALINE, Num1(hits)};
    return TEXT_FREE;
}

// --- Elite ones first ---

GmSkGroupKey FindElite(const ConstSkill& skill, AgentId)
{
    const uint32_t group = skill.flags & SKILL_ELITE ? 0 : 1;
    return {group, group};
}
CodedText GetElite(const ConstSkill& skill, AgentId)
{
    return skill.flags & SKILL_ELITE ? TEXT_ELITE_SKILLS : TEXT_SKILLS_2;
}

// --- By profession, as the agent sees them ---

enum Profession : uint32_t
{
    NONE,
    FIRST,
    SECOND,
    OTHER,
    NAMED     // nobody's skills
};
Profession Compare(ProfessionId profession, AgentId agent)
{
    if (profession == PROFESSION_NONE)
        return NONE;
    if (agent == AgentId{})
        return NAMED;
    return profession == CharCliAgentGetPrimary(agent)     ? FIRST
           : profession == CharCliAgentGetSecondary(agent) ? SECOND
                                                           : OTHER;
}
GmSkGroupKey FindProfession(const ConstSkill& skill, AgentId agent)
{
    constexpr uint32_t OTHERS = 100;     // they are one group
    const Profession is = Compare(skill.profession, agent);
    return {is == OTHER ? OTHERS : IdNumber(skill.profession), is};
}
CodedText GetProfession(const ConstSkill& skill, AgentId agent)
{
    switch (Compare(skill.profession, agent))
    {
    case NONE:
        return TEXT_NO_PROFESSION;
    case FIRST:
        return TEXT_FIRST_PROFESSION;
    case SECOND:
        return TEXT_SECOND_PROFESSION_2;
    case OTHER:
        return TEXT_OTHER_PROFESSIONS;
    default:
        return {TEXT_PROFESSION_NAMED, Str1(ConstCharGetProfessionName(skill.profession))};
    }
}

// --- By times ---

GmSkGroupKey FindRecharge(const ConstSkill& skill, AgentId)
{
    return {skill.recharge, skill.recharge};
}
CodedText GetRecharge(const ConstSkill& skill, AgentId)
{
    if (skill.recharge == SKILL_NEVER_RECHARGES)
        return TEXT_NEVER_AGAIN;
    return skill.recharge ? CodedText{TEXT_RECHARGES_IN, Num1(skill.recharge)} : CodedText(TEXT_NO_RECHARGE);
}

GmSkGroupKey FindActivation(const ConstSkill& skill, AgentId)
{
    constexpr float SECOND = 1000;
    const auto milliseconds = static_cast<uint32_t>(std::lround(skill.activation * SECOND));
    return {milliseconds, milliseconds};
}
CodedText GetActivation(const ConstSkill& skill, AgentId)
{
    return skill.activation > 0 ? CodedText{TEXT_ACTIVATES_IN, Str1(GmSkFormatSeconds(skill.activation))}
                                : CodedText(TEXT_ACTIVATES_AT_ONCE);
}

// --- By type: what has one name is one group ---

GmSkGroupKey FindType(const ConstSkill& skill, AgentId)
{
    return {IdNumber(GmSkGetTypeText(skill.id, true)), 0};
}
CodedText GetType(const ConstSkill& skill, AgentId)
{
    return GmSkTypeTextPlain(skill.id);
}

struct Order
{
    GmSkGroupKey (*find)(const ConstSkill& skill, AgentId agent);
    CodedText (*title)(const ConstSkill& skill, AgentId agent);
};
constexpr Order ORDERS[] = {
    {FindAttribute, GetAttribute},   {FindChapter, GetChapter},   {FindCost, GetCost}, {FindElite, GetElite},
    {FindProfession, GetProfession}, {FindRecharge, GetRecharge}, {FindType, GetType}, {FindActivation, GetActivation},
};
static_assert(std::size(ORDERS) == GM_SK_ORDERS);
}

GmSkGroupKey GmSkOrderFind(uint32_t order, SkillId skill, AgentId agent)
{
    return ORDERS[order].find(ConstSkillGet(skill), agent);
}

CodedText GmSkOrderGetTitle(uint32_t order, SkillId skill, AgentId agent)
{
    return ORDERS[order].title(ConstSkillGet(skill), agent);
}

void GmSkOrderSort(uint32_t order, AgentId agent, std::span<GmSkSorted> items)
{
    for (GmSkSorted& one : items)
        one.key = GmSkOrderFind(order, one.item.skill, agent);
    std::ranges::stable_sort(items,
                             [](const GmSkSorted& a, const GmSkSorted& b)
                             {
                                 if (a.key.place != b.key.place)
                                     return a.key.place < b.key.place;
                                 if (a.key.group != b.key.group)
                                     return a.key.group < b.key.group;
                                 return StrCompareIW(a.name->c_str(), b.name->c_str()) < 0;
                             });
}

// --- Which groups are open ---

namespace
{
// The deck builder begins with the attributes that the character has points in.
bool IsOpenAtFirst(const GmSkGroupPlace& place)
{
    constexpr uint32_t BY_ATTRIBUTE = 0;
    const bool isAttribute =
        place.kind == GmSkListKind::DECK_BUILDER && place.order == BY_ATTRIBUTE && place.group < ATTRIB_COUNT;
    return !isAttribute || CharCliAttribGet(place.agent, AttributeId{place.group})->rank != 0;
}

// Heroes keep theirs from one map to the next; 0 is the own character. Nobody else has any.
std::optional<uint32_t> FindOwner(AgentId agent)
{
    if (agent != AgentId{} && agent == CharCliPlayerGetAgent())
        return 0;
    const HeroActive* hero = CharCliHeroFindByAgent(agent);
    return hero ? std::optional(IdNumber(hero->hero)) : std::nullopt;
}

// Whether the player has opened or closed the group by hand. Points that were spent or taken back since then count for
// more, so that is forgotten.
bool WasToggled(uint32_t owner, const GmSkGroupPlace& place, bool isOpenAtFirst)
{
    std::vector<GmSkillGroup>& groups = GmContextGet().skillGroups;
    const GmSkillGroup wanted = {owner, uint32_t(place.kind), place.order, place.group};
    const auto found = std::ranges::find_if(groups, [&](const GmSkillGroup& group) { return group.IsSame(wanted); });
    if (found == groups.end())
        return false;
    const bool counts = found->wasOpenAtFirst == isOpenAtFirst;
    if (!counts)
        groups.erase(found);
    return counts;
}
}

bool GmSkGroupIsOpen(const GmSkGroupPlace& place)
{
    if (place.kind == GmSkListKind::NONE || place.agent == AgentId{})
        return true;
    const bool isOpenAtFirst = IsOpenAtFirst(place);
    const std::optional<uint32_t> owner = FindOwner(place.agent);     // a hero may have left
    return owner && WasToggled(*owner, place, isOpenAtFirst) ? !isOpenAtFirst : isOpenAtFirst;
}

void GmSkGroupToggle(const GmSkGroupPlace& place)
{
    const std::optional<uint32_t> owner = FindOwner(place.agent);
    if (place.kind == GmSkListKind::NONE || !owner)
        return;
    const bool isOpen = !GmSkGroupIsOpen(place), isOpenAtFirst = IsOpenAtFirst(place);
    std::vector<GmSkillGroup>& groups = GmContextGet().skillGroups;
    const GmSkillGroup toggled = {*owner, uint32_t(place.kind), place.order, place.group, isOpenAtFirst};
    if (isOpen != isOpenAtFirst)
        groups.push_back(toggled);
    else
        std::erase_if(groups, [&](const GmSkillGroup& group) { return group.IsSame(toggled); });
    GamePost(SkillGroupChanged{place.agent, uint32_t(place.kind), place.order, place.group, isOpen});
}
