#include "Ui/Game/Shared/Action/GmSkUse.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Window/GmHud.h"

namespace
{
// Nobody when nobody fits: the server says why then.
AgentId ChooseTarget(uint32_t targetKind, AgentId own)
{
    const auto fits = [&](AgentId agent)
    { return AvAgentIsValid(agent) && CharCliAgentIsValidSkillTarget(targetKind, agent); };
    const AgentId target = AvSelectGetTarget();
    // Animals are nobody's enemies: they are only meant when somebody chose them.
    const bool isPrey = SkillTarget{targetKind} == SkillTarget::ENEMY &&
                        CharCliAgentGetRelation(target) == Allegiance::ANIMAL &&
                        CharCliAgentIsValidSkillTarget(static_cast<uint32_t>(SkillTarget::ANYBODY_ELSE), target);
    if (isPrey || fits(target))
        return target;
    if (fits(own))
        return own;
    if (const AgentId secondary = AvSelectGetSecondary(); fits(secondary))
    {
        AvSelectSetTarget(secondary);
        return secondary;
    }
    return AvAgentIsValid(target) ? target : AgentId{};
}
}

void GmSkUseOwnSlot(uint32_t slot)
{
    const AgentId own = CharCliPlayerGetAgent();
    const SkillId skill = own != AgentId{} ? CharCliSkillBarGetSlot(own, slot).skill : SkillId{};
    if (skill == SkillId{})
        return;
    const uint8_t targetKind = ConstSkillGet(skill).targetKind;
    const bool hasTarget = SkillTarget{targetKind} != SkillTarget::NOBODY;
    const AgentId target = hasTarget ? ChooseTarget(targetKind, own) : AgentId{};
    CharCliPlayerUseSkill(own, slot, target, GmIsActionKeyHeld());
}

void GmSkUseHeroSlot(AgentId hero, uint32_t slot)
{
    if (hero == AgentId{} || CharCliSkillBarGetSlot(hero, slot).skill == SkillId{} ||
        MsCliGetInstanceKind() != InstanceKind::FIELD)
        return;
    if (CharCliSkillBarIsActiveSlot(hero, slot))
        CharCliSkillBarSlotCommand(hero, slot);
    else
        CharCliSkillBarUse(hero, slot, AvSelectGetActive());
}
