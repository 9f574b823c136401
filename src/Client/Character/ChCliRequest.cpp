#include "Client/Character/ChCliInt.h"

#include "Client/Item/ItCli.h"
#include "Text/Const/ConstHero.h"
#include "Text/Const/ConstSealedDeck.h"

namespace
{
constexpr uint32_t VOTE_CHOICES = 6;

// --- What most requests need of the own character ---

bool OwnExists()
{
    return s_client->own != nullptr;
}
bool OwnLives()
{
    return CharOwnAlive() != nullptr;
}

// It walks no further before it does something else, unless that is still far ahead.
constexpr float AT_HAND = 150, WITHIN_SHOT = 950;     // with what it runs on until the server answers

bool OwnStops(AgentId other)
{
    if (!OwnLives())
        return false;
    CharAgentStop(*s_client->own, other, AT_HAND);
    return true;
}

void OwnStopsToFight(AgentId foe)
{
    constexpr uint32_t SHOOTING[] = {ITEM_TYPE_LONGBOW, ITEM_TYPE_ROD, ITEM_TYPE_QUARTERSTAFF, ITEM_TYPE_JAVELIN};
    CharAgentRecord& own = *s_client->own;
    const bool shoots = std::ranges::find(SHOOTING, own.weaponType) != std::end(SHOOTING);
    CharAgentStop(own, foe, shoots ? WITHIN_SHOT : AT_HAND);
}

bool IsIn(InstanceKind kind)
{
    return MsCliGetInstanceKind() == kind;
}

// Whether the account has the skill's chapter, on maps that ask for it.
bool MayUse(const ConstSkill& skill)
{
    const MapId map = MsCliGetMapId();
    if (ConstSealedDeckIsSealedMap(map) || ConstSealedDeckIsOpenMap(map))
        return true;
    const uint32_t chapters = CharCliPlayerIsForMatches() ? MsCliGetMatchChapters() : MsCliGetStoryChapters();
    return skill.campaign < 32 && chapters >> skill.campaign & 1;
}

bool AreWholeStacks(const CharCliDeal& deal)
{
    for (size_t i = 0; i < deal.given.size(); ++i)
        if (deal.givenQuantities[i] != ItCliItemGetQuantity(deal.given[i]))
            return false;
    return true;
}

// One of each, when the caller names no quantities.
bool SetQuantities(MsgArray<uint8_t, 16>& out, size_t count, std::span<const uint8_t> quantities)
{
    if (!quantities.empty())
        return ED_CHECK(quantities.size() == count) && out.Assign(quantities);
    out.count = static_cast<uint32_t>(count);
    std::fill_n(out.items, count, uint8_t(1));
    return true;
}
}

// --- What the own character does ---

void CharCliPlayerUseSkill(AgentId agent, uint32_t slot, AgentId target, bool call)
{
    if (!ED_CHECK(slot < SKILL_BAR_SLOTS) || !IsIn(InstanceKind::FIELD) || !OwnLives())
        return;
    const SkillCopy used = CharCliSkillBarGetSlot(agent, slot);
    if (used.skill == SkillId{} || CharCliSkillBarGetRecharge(agent, slot))
        return;
    const ConstSkill& skill = ConstSkillGet(used.skill);
    if (!MayUse(skill) || skill.type == SKILL_TYPE_NONE || skill.type == SKILL_TYPE_PASSIVE)
        return;
    const bool isAttack = skill.type == SKILL_TYPE_ATTACK;
    if (!ConstSkillIsSpecialType(skill.type) && !(skill.flags & SKILL_KEEPS_ACTION))
    {
        CharWalk& walk = s_client->own->walk;
        const bool runsByKeys = walk.isHeldUp || (walk.isByKeys && walk.count);
        isAttack ? OwnStopsToFight(target) : CharAgentStop(*s_client->own);
        walk.isHeldUp = runsByKeys;
    }

    SkillPendingAdd(agent, used);
    if (isAttack)
        GameSend(Out::AttackSkillUse{.skill = used.skill, .copy = used.copy, .target = target, .call = call});
    else
        GameSend(Out::SkillUse{.skill = used.skill, .copy = used.copy, .target = target, .call = call});
}

void CharCliAttack(AgentId agent, bool call)
{
    if (!IsIn(InstanceKind::FIELD) || !OwnExists())
        return;
    OwnStopsToFight(agent);
    GameSend(Out::Attack{.agent = agent, .call = call});
}

void CharCliInteractCharacter(AgentId agent)
{
    if (OwnStops(agent))
        GameSend(Out::CharacterInteract{.agent = agent});
}

void CharCliInteractNpc(AgentId agent, bool call)
{
    if (OwnStops(agent))
        GameSend(Out::NpcInteract{.agent = agent, .call = call});
}

void CharCliInteractGadget(AgentId agent, bool call)
{
    if (OwnStops(agent))
        GameSend(Out::GadgetInteract{.agent = agent, .call = call});
}

void CharCliPickUpItem(AgentId agent, bool call)
{
    if (OwnStops(agent))
        GameSend(Out::ItemPickUp{.agent = agent, .call = call});
}

void CharCliUseItemOnAgent(AgentId agent, ItemId item)
{
    if (OwnStops(agent))
        GameSend(Out::ItemUseOnAgent{.agent = agent, .item = item});
}

void CharCliTradeRequest(AgentId agent)
{
    if (OwnStops({}))     // the server leads nobody to them
        GameSend(Out::TradeAsk{.agent = agent});
}

void CharCliCancelAction()
{
    if (!OwnLives())
        return;
    s_client->own->walk.isHeldUp = false;
    GameSend(Out::ActionCancel{});
}

void CharCliBuffDrop(BuffId buff)
{
    if (OwnExists())
        GameSend(Out::BuffDrop{.buff = buff});
}

AgentId CharCliGetEventAgent()
{
    return s_client->events.agent;
}

// --- What it has and is ---

void CharCliPlayerEquipItem(ItemId item)
{
    GameSend(Out::ItemEquip{.item = item});
}

void CharCliPlayerUnequipItem(uint32_t equipmentSlot, ContainerId container, uint32_t slot)
{
    GameSend(Out::ItemUnequip{.equipmentSlot = equipmentSlot, .container = container, .slot = slot});
}

void CharCliPlayerDropBundle()
{
    if (OwnExists() && CharCliAgentGetBundle(s_client->own->agent) != ItemId{})
        GameSend(Out::BundleDrop{});
}

void CharCliWeaponSetSelect(uint32_t set)
{
    if (ED_CHECK(set < WEAPON_SETS))
        GameSend(Out::WeaponSetSelect{.set = set});
}

void CharCliDropItem(ItemId item, uint32_t count)
{
    if (IsIn(InstanceKind::FIELD))
        GameSend(Out::ItemDrop{.item = item, .count = count});
}

void CharCliDropGold(uint32_t amount)
{
    GameSend(Out::GoldDrop{.amount = amount});
}

void CharCliAppearanceChange(uint32_t appearance)
{
    GameSend(Out::AppearanceChange{.appearance = appearance});
}

void CharCliAgentSetProfession(AgentId agent, ProfessionId secondaryProfession)
{
    GameSend(Out::ProfessionSet{.agent = agent, .secondaryProfession = secondaryProfession});
}

void CharCliTitleSelect(TitleId title)
{
    GameSend(Out::TitleSelect{.title = title});
}

void CharCliTitleClear()
{
    GameSend(Out::TitleClear{});
}

void CharCliSetCameraFlag(bool flag)
{
    GameSend(Out::CameraSetFlag{.flag = flag});
}

bool CharCliStorePrefBlob(std::span<const uint8_t> bytes)
{
    Out::PreferencesStore out{};
    if (!OwnExists())
        return false;
    if (out.bytes.Assign(bytes))
        GameSend(out);
    return true;
}

// --- Orders for heroes and pets ---

void CharCliCommanderSetMode(AgentId agent, uint32_t mode)
{
    if (ED_CHECK(mode < HERO_MODES))
        GameSend(Out::CommanderSetMode{.agent = agent, .mode = mode});
}

void CharCliCommanderSetTarget(AgentId agent, AgentId target)
{
    GameSend(Out::CommanderSetTarget{.agent = agent, .target = target});
}

void CharCliCommanderDropBundle(AgentId agent)
{
    GameSend(Out::CommanderDropBundle{.agent = agent});
}

void CharCliCommanderPlaceFlag(AgentId agent, const PathPos& place)
{
    if (IsIn(InstanceKind::FIELD))
        GameSend(Out::HeroFlagPlace{.agent = agent, .place = place});
}

void CharCliCommanderPlaceFlagAll(const PathPos& place)
{
    if (IsIn(InstanceKind::FIELD))
        GameSend(Out::PartyFlagPlace{.place = place});
}

void CharCliSkillBarToggleSlot(AgentId agent, uint32_t slot)
{
    if (ED_CHECK(slot < SKILL_BAR_SLOTS))
        GameSend(Out::SkillBarToggleSlot{.agent = agent, .slot = slot});
}

void CharCliHeroAdd(HeroId hero)
{
    if (ED_CHECK(hero != HeroId{} && IdNumber(hero) < HERO_COUNT) && IsIn(InstanceKind::TOWN))
        GameSend(Out::HeroAdd{.hero = hero});
}

void CharCliHeroKick(HeroId hero)
{
    if (ED_CHECK(hero != HeroId{} && (IdNumber(hero) < HERO_COUNT || hero == HERO_NONE)) && IsIn(InstanceKind::TOWN))
        GameSend(Out::HeroKick{.hero = hero});
}

void CharCliHeroEquipItem(AgentId agent, ItemId item)
{
    GameSend(Out::HeroItemEquip{.agent = agent, .item = item});
}

void CharCliHeroUnequipItem(AgentId agent, uint32_t equipmentSlot, ContainerId container, uint32_t slot)
{
    GameSend(
        Out::HeroItemUnequip{.agent = agent, .equipmentSlot = equipmentSlot, .container = container, .slot = slot});
}

// --- What the party is told ---

void CharCliCallTarget(CallKind kind, AgentId agent)
{
    GameSend(Out::TargetCall{.kind = kind, .agent = agent});
}

void CharCliBuffAnnounce(AgentId agent, BuffId buff)
{
    GameSend(Out::BuffAnnounce{.agent = agent, .buff = buff});
}

void CharCliBuffAnnounceSkill(AgentId agent, SkillId skill)
{
    GameSend(Out::BuffAnnounceSkill{.agent = agent, .skill = skill});
}

void CharCliSkillMonitorAnnounce(AgentId agent, uint32_t value)
{
    GameSend(Out::SkillMonitorAnnounce{.agent = agent, .value = value});
}

void CharCliWeaponSetAnnounce(AgentId agent, ItemId mainItem, ItemId offItem)
{
    GameSend(Out::WeaponSetAnnounce{.agent = agent, .items = {mainItem, offItem}});
}

void CharCliVoteStart(const char16_t* name, uint32_t choice)
{
    if (ED_CHECK(choice < VOTE_CHOICES))
        GameSend(Out::VoteStart{.name = name, .value = choice});
}

// --- Talks and vendors ---

void CharCliDialogAnswer(uint32_t answer)
{
    if (OwnLives())
        GameSend(Out::DialogAnswer{.answer = answer});
}

void CharCliDialogAnswer87(uint32_t answer)
{
    if (OwnLives())
        GameSend(Out::DialogAnswer87{.answer = answer});
}

void CharCliSkillPlaceAnswer(uint32_t slot)
{
    if (OwnExists())
        GameSend(Out::SkillPlaceAnswer{.answer = slot});
}

void CharCliSkillCaptureChoose(SkillId skill)
{
    GameSend(Out::SkillCaptureChoose{.skill = skill});
}

void CharCliSkillCaptureCancel()
{
    GameSend(Out::SkillCaptureCancel{});
}

void CharCliMerchantTransact(const CharCliDeal& deal)
{
    Out::MerchantDealInParts parts{.kind = deal.kind, .value = deal.value, .gold = deal.gold};
    if (!OwnLives() || !parts.given.Assign(deal.given) || !parts.wanted.Assign(deal.wanted) ||
        !SetQuantities(parts.givenQuantities, deal.given.size(), deal.givenQuantities) ||
        !SetQuantities(parts.wantedQuantities, deal.wanted.size(), deal.wantedQuantities))
        return;

    // The short message means whole stacks.
    if (deal.wantedQuantities.empty() && (deal.givenQuantities.empty() || AreWholeStacks(deal)))
        GameSend(Out::MerchantDeal{
            .kind = deal.kind, .value = deal.value, .given = parts.given, .gold = deal.gold, .wanted = parts.wanted});
    else
        GameSend(parts);
}

void CharCliMerchantRequestQuote(uint32_t kind, bool flag, uint32_t givenValue, std::span<const ItemId> given,
                                 uint32_t wantedValue, std::span<const ItemId> wanted)
{
    Out::MerchantAskPrice out{.kind = kind, .flag = flag, .givenValue = givenValue, .wantedValue = wantedValue};
    if (OwnLives() && out.given.Assign(given) && out.wanted.Assign(wanted))
        GameSend(out);
}

void CharCliMerchantCancel(uint32_t kind)
{
    if (OwnLives())
        GameSend(Out::MerchantCancel{.kind = kind});
}

// --- Guilds, names and new characters ---

void CharCliGuildAddService(uint32_t value, uint32_t kind, std::span<const uint32_t> values)
{
    Out::GuildAddService out{.value = value, .kind = kind};
    if (OwnLives() && out.values.Assign(values))
        GameSend(out);
}

void CharCliGuildAdjustFaction(uint32_t a, uint32_t b, uint32_t c)
{
    if (OwnLives())
        GameSend(Out::GuildAdjustFaction{.a = a, .b = b, .c = c});
}

void CharCliGuildRegister(uint32_t value, const char16_t* name, const char16_t* tag)
{
    if (OwnLives())
        GameSend(Out::GuildRegister{.value = value, .name = name, .tag = tag});
}

void CharCliGuildSetTabard(uint32_t value, const EmblemDesign& design)
{
    if (OwnLives())
        GameSend(Out::GuildSetEmblem{.value = value, .emblem = std::bit_cast<MsgEmblem>(design)});
}

void CharCliNameSet(uint32_t kind, const char16_t* name)
{
    if (OwnLives())
        GameSend(Out::AccountNameSet{.kind = kind, .name = name});
}

void CharCliCreationRequest99(uint32_t chapter, ProfessionId profession)
{
    GameSend(Out::Character99{.a = chapter, .b = IdNumber(profession)});
}
