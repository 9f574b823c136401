// Not built yet.
#include "Client/Character/ChCli.h"

void CharCliPlayerUseSkill(AgentId, uint32_t, AgentId, bool)
{
}

void CharCliAttack(AgentId, bool)
{
}

void CharCliInteractCharacter(AgentId)
{
}

void CharCliInteractNpc(AgentId, bool)
{
}

void CharCliInteractGadget(AgentId, bool)
{
}

void CharCliPickUpItem(AgentId, bool)
{
}

void CharCliUseItemOnAgent(AgentId, ItemId)
{
}

void CharCliTradeRequest(AgentId)
{
}

void CharCliCancelAction()
{
}

void CharCliBuffDrop(BuffId)
{
}

AgentId CharCliGetEventAgent()
{
    return {};
}

void CharCliPlayerEquipItem(ItemId)
{
}

void CharCliPlayerUnequipItem(uint32_t, ContainerId, uint32_t)
{
}

void CharCliPlayerDropBundle()
{
}

void CharCliWeaponSetSelect(uint32_t)
{
}

void CharCliDropItem(ItemId, uint32_t)
{
}

void CharCliDropGold(uint32_t)
{
}

void CharCliAppearanceChange(uint32_t)
{
}

void CharCliAgentSetProfession(AgentId, uint32_t)
{
}

void CharCliTitleSelect(uint32_t)
{
}

void CharCliTitleClear()
{
}

void CharCliSetCameraFlag(bool)
{
}

void CharCliStorePrefBlob(std::span<const uint8_t>)
{
}

void CharCliCommanderSetMode(AgentId, uint32_t)
{
}

void CharCliCommanderSetTarget(AgentId, AgentId)
{
}

void CharCliCommanderDropBundle(AgentId)
{
}

void CharCliCommanderPlaceFlag(AgentId, const PathPos&)
{
}

void CharCliCommanderPlaceFlagAll(const PathPos&)
{
}

void CharCliSkillBarToggleSlot(AgentId, uint32_t)
{
}

void CharCliHeroAdd(HeroId)
{
}

void CharCliHeroKick(HeroId)
{
}

void CharCliHeroEquipItem(AgentId, ItemId)
{
}

void CharCliHeroUnequipItem(AgentId, uint32_t, ContainerId, uint32_t)
{
}

void CharCliCallTarget(uint32_t, AgentId)
{
}

void CharCliBuffAnnounce(AgentId, BuffId)
{
}

void CharCliBuffAnnounceSkill(AgentId, SkillId)
{
}

void CharCliSkillMonitorAnnounce(AgentId, uint32_t)
{
}

void CharCliWeaponSetAnnounce(AgentId, ItemId, ItemId)
{
}

void CharCliVoteStart(const char16_t*, uint32_t)
{
}

void CharCliDialogAnswer(uint32_t)
{
}

void CharCliDialogAnswer87(uint32_t)
{
}

void CharCliSkillPlaceAnswer(uint32_t)
{
}

void CharCliSkillCaptureChoose(SkillId)
{
}

void CharCliSkillCaptureCancel()
{
}

void CharCliMerchantTransact(const CharCliDeal&)
{
}

void CharCliMerchantRequestQuote(uint32_t, bool, uint32_t, std::span<const ItemId>, uint32_t, std::span<const ItemId>)
{
}

void CharCliMerchantCancel(uint32_t)
{
}

void CharCliGuildAddService(uint32_t, uint32_t, std::span<const uint32_t>)
{
}

void CharCliGuildAdjustFaction(uint32_t, uint32_t, uint32_t)
{
}

void CharCliGuildRegister(uint32_t, const char16_t*, const char16_t*)
{
}

void CharCliGuildSetTabard(uint32_t, const EmblemDesign&)
{
}

void CharCliNameSet(uint32_t, const char16_t*)
{
}

void CharCliCreationRequest99(uint32_t, uint32_t)
{
}
