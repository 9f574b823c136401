#include "Client/Character/ChCliInt.h"
#include "Messages/AgentTag.h"

#include "Client/Party/PyCli.h"
#include "Text/Const/ConstHero.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t COLOR_IS_SET = 0xFF000000;

constexpr uint32_t PARTIES_MOST = 64;     // with one key: of a team whose players came one by one

// The parties that somebody with this key belongs to know their minions, where one fights.
void ForPartiesOf(uint32_t partyKey, void (*tell)(PartyId party, AgentId agent), AgentId agent)
{
    if (MsCliGetInstanceKind() != InstanceKind::FIELD)
        return;
    for (uint32_t i = 0; i < PARTIES_MOST; ++i)
    {
        const PartyId party = MsCliMatchFind(partyKey, i);
        if (party == PartyId{})
            return;
        tell(party, agent);
    }
}

struct Receiver
{
    static void On(const In::NpcDefine& in)
    {
        CharNpcDefinition* definition = s_client->definitions.Get(in.definition);
        if (!definition)
            return;
        *definition = {{.modelFile = in.modelFile,
                        .skinFile = in.skinFile,
                        .color = in.color,
                        .appearance = in.appearance,
                        .flags = in.flags,
                        .profession = in.profession,
                        .level = in.level},
                       ClientKeepText(in.name)};
    }
    static void On(const In::NpcComposites& in)
    {
        CharNpcDefinition* definition = s_client->definitions.Get(in.definition);
        if (!definition)
            return;
        definition->pieceCount = in.composites.count;
        std::ranges::transform(in.composites, definition->pieces.begin(), [](uint32_t id) { return FileId{id}; });
    }

    static void On(const In::ControlFlags& in) { s_client->controlFlags = in.flags; }
    static void On(const In::OwnTag& in) { s_client->ownTag = in.tag; }

    static void On(const In::AgentColor& in)
    {
        if (CharCliAgentData* data = s_client->agents.Get(in.agent))
            data->color = in.color;
    }
    static void On(const In::AgentName& in)
    {
        CharCliAgentData* data = s_client->agents.Get(in.agent);
        if (!data)
            return;
        std::u16string name = ClientKeepText(in.name);
        const bool isChanged = name.empty() || name != data->name;
        data->name = std::move(name);
        if (isChanged && data->isMinion)
            GamePost(AgentNameChanged{in.agent, ClientText(data->name)});
    }

    static void On(const In::MinionAdd& in)
    {
        const DefinitionId definition{in.definition};
        if (!CharCliIsNpcDefinition(definition))
            return ClientRefuse(in);
        CharCliAgentData* data = s_client->agents.Get(in.agent);
        if (!data || data->isMinion)
            return;
        data->isMinion = true;
        data->minionPartyKey = in.partyKey;
        data->minionDefinition = definition;
        ForPartiesOf(in.partyKey, PyCliMinionAdd, in.agent);
    }
    static void On(const In::HenchmanAdd& in)
    {
        if (s_client->henchmen.Has(in.agent))
            return;
        if (!CharIsAgentId(in.agent) || s_client->henchmen.Count() >= RECORDS_MOST)
            return ClientRefuse(in);
        s_client->henchmen.Put(in.agent);
        GamePost(HenchmanListed{in.agent});
    }
    static void On(const In::AgentPair& in)
    {
        if (s_client->pairs.Count() >= STAGED_MOST)
            return ClientRefuse(in);
        for (CharAgentPair& pair : s_client->pairs)
            if (pair.agent == in.agent)
                pair.value = in.value;
        s_client->pairs.Append({in.agent, in.value});
        GamePost(AgentPairChanged{in.agent, in.value});
    }

    static void On(const In::AgentGone& in) { CharAgentGone(in.agent); }
    static void On(const In::AgentDataRemove& in)
    {
        CharDataRemove(in.agent);

        Array<CharAgentPair>& pairs = s_client->pairs;
        const auto* pair = std::ranges::find(pairs, in.agent, &CharAgentPair::agent);
        if (pair != pairs.end())
            pairs.RemoveUnordered(static_cast<size_t>(pair - pairs.begin()));
    }
};
const GameReceiver<Receiver> s_receiver;

// What an agent looks like now.
DefinitionId Form(const CharAgentRecord& record)
{
    return record.form == DefinitionId{} ? record.definition : record.form;
}

const CharNpcDefinition* FindNpc(DefinitionId definition)
{
    return CharCliIsNpcDefinition(definition) ? s_client->definitions.Find(CharCliDefinitionIndex(definition))
                                              : nullptr;
}
}

void CharAgentForget(AgentId agent)
{
    CharCliAgentData* data = s_client->agents.Find(agent);
    if (!data)
        return;
    const CharVitals vitals = data->vitals;
    const uint32_t morale = data->morale;
    *data = {};
    data->vitals = vitals;
    data->morale = morale;
}

void CharAgentGone(AgentId agent)
{
    if (CharCliAgentData* data = s_client->agents.Find(agent))
    {
        if (data->isMinion)
            ForPartiesOf(data->minionPartyKey, PyCliMinionRemove, agent);
        CharAgentForget(agent);
    }
    AvCharResetRecord(agent);
    if (s_client->henchmen.Remove(agent))
        GamePost(HenchmanUnlisted{agent});
}

void CharDataRemove(AgentId agent)
{
    s_client->attributes.Remove(agent);
    s_client->buffs.Remove(agent);
    HeroAgentRemove(agent);
    PetRemoveIfAny(agent);
    s_client->professions.Remove(agent);
    s_client->skills.bars.Remove(agent);
}

bool CharIsAround(AgentId agent)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return (data && (data->player != PlayerId{} || data->isMinion)) || CharAgentFind(agent) ||
           CharCliHeroFindByAgent(agent) || s_client->henchmen.Has(agent);
}

CharAgentRecord* CharAgentFind(AgentId agent)
{
    const AgInfo info = AgGetAgentInfo(agent);
    return info.type == AgentType::CHARACTER ? static_cast<CharAgentRecord*>(info.record) : nullptr;
}

// --- Definitions and names ---

const CharDefinition* CharCliDefinitionFind(DefinitionId definition)
{
    if (!CharCliIsPlayerDefinition(definition))
        return FindNpc(definition);
    const CharPlayer* player = s_client->players.Find(PlayerId{CharCliDefinitionIndex(definition)});
    return player ? &player->definition : nullptr;
}

const CharDefinition* CharCliAgentGetDefinition(AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    return record ? CharCliDefinitionFind(Form(*record)) : nullptr;
}

const CharDefinition* CharCliAgentGetBaseDefinition(AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    return record ? CharCliDefinitionFind(record->definition) : nullptr;
}

CodedText CharCliAgentGetName(AgentId agent)
{
    const CodedText name = CharCliAgentFindName(agent);
    return name ? name : CodedText(TEXT_UNNAMED);
}

CodedText CharCliAgentFindName(AgentId agent)
{
    if (!s_client->ownName.empty() && agent == CharCliPlayerGetAgent())
        return ClientText(s_client->ownName);
    if (const CharCliAgentData* data = s_client->agents.Find(agent); data && !data->name.empty())
        return ClientText(data->name);
    if (const HeroActive* hero = s_client->heroes.active.Find(agent))
        return ConstHeroGet(hero->hero).name;

    const CharAgentRecord* record = CharAgentFind(agent);
    if (!record)
        return {};
    if (CharCliIsPlayerDefinition(record->definition))
        return CharCliPlayerGetName(PlayerId{CharCliDefinitionIndex(record->definition)});
    const CharNpcDefinition* definition = FindNpc(record->definition);
    return definition ? ClientText(definition->name) : CodedText();
}

// --- How somebody stands to the own character ---

Allegiance CharRelationOf(uint32_t ownTag, uint32_t tag, bool isPlayer, uint32_t definitionFlags)
{
    if (tag != ownTag)
        return tag == TAG_ANIMAL ? Allegiance::ANIMAL : ConstCharIsNonCode(tag) ? Allegiance::NPC : Allegiance::ENEMY;
    if (isPlayer || definitionFlags & (CHAR_HENCHMAN | CHAR_PARTY_MEMBER))
        return Allegiance::FRIEND;
    if (definitionFlags & CHAR_NPC)
        return Allegiance::NPC;
    return definitionFlags & CHAR_ALLY_5 ? Allegiance::ALLY_5 : Allegiance::ALLY;
}

Allegiance CharCliAgentGetRelation(AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    if (!record)
        return Allegiance::NONE;
    const CharDefinition* definition = CharCliDefinitionFind(record->definition);
    return CharRelationOf(s_client->ownTag, AgGetAgentTag(agent), CharCliIsPlayerDefinition(record->definition),
                          definition ? definition->flags : 0);
}

bool CharIsSkillTarget(uint32_t targetKind, const CharSkillTarget& target)
{
    using enum SkillTarget;
    const bool isDead = target.stateFlags & CHAR_DEAD;
    const bool isAlive = !isDead;
    const bool isFriendly = CharCliRelationIsNonHostile(target.relation);
    const auto is = [&](uint32_t flag) { return (target.definitionFlags & flag) != 0; };
    switch (SkillTarget{targetKind})
    {
    case NOBODY:
        return target.isOwn && isAlive;
    case ANYBODY:
        return isAlive;
    case ANYBODY_ELSE:
        return isAlive && !target.isOwn;
    case FRIEND:
        return isAlive && isFriendly;
    case OTHER_FRIEND:
        return isAlive && isFriendly && !target.isOwn;
    case ENEMY:
    case ENEMY_16:
        return isAlive && !isFriendly;
    case DEAD_PARTY_MEMBER:
        return isDead && !target.isOwn && target.isInParty;
    case OWN_PET:
        return isAlive && target.isOwnPet;
    case NONE_8:
    case NONE_10:
        return false;
    case NPC:
        return isAlive && is(CHAR_NPC);
    case DEAD_BODY:
        return isDead && !(target.stateFlags & CHAR_MARKED) && is(CHAR_SELECTABLE_DEAD);
    case PLAYER:
        return isAlive && target.isPlayer;
    case OTHER_PLAYER:
        return isAlive && target.isPlayer && !target.isOwn;
    case ALLY_5:
        return isAlive && isFriendly && is(CHAR_ALLY_5);
    case DEAD_FRIEND:
        return isDead && isFriendly && !target.isOwn;
    case MARKED_FRIEND:
        return isAlive && isFriendly && is(CHAR_FLAG_4000);
    case MARKED:
        return isAlive && is(CHAR_FLAG_4000);
    default:
        return ED_CHECK(!"The kind of target is known") && false;
    }
}

bool CharCliAgentIsValidSkillTarget(uint32_t targetKind, AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    const AgentId own = CharCliPlayerGetAgent();
    if (!record || !CharAgentFind(own))
        return false;
    const bool isPlayer = CharCliIsPlayerDefinition(record->definition);
    const CharDefinition* definition = CharCliDefinitionFind(record->definition);
    const PetData* pet = CharCliPetFind(agent);
    return CharIsSkillTarget(
        targetKind, {.isOwn = agent == own,
                     .isOwnPet = pet && pet->owner == own,
                     .isPlayer = isPlayer,
                     .isInParty = isPlayer ? PyCliRosterFindPlayer(
                                                 {}, PlayerId{CharCliDefinitionIndex(record->definition)}) != nullptr
                                           : PyCliRosterFindAgent({}, agent) != nullptr,
                     .relation = CharCliAgentGetRelation(agent),
                     .definitionFlags = definition ? definition->flags : 0,
                     .stateFlags = record->stateFlags});
}

// --- What characters wear ---

ItemId CharCliCharacterGetEquipment(AgentId agent, uint32_t position)
{
    constexpr uint8_t SLOTS[EQUIPMENT_SLOTS] = {0, 1, 2, 4, 6, 3, 5, 7, 8};
    const CharAgentRecord* record = CharAgentFind(agent);
    return ED_CHECK(position < EQUIPMENT_SLOTS) && record ? record->equipment[SLOTS[position]] : ItemId{};
}

ItemId CharCliAgentGetBundle(AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    return record && record->weaponType == ITEM_TYPE_BUNDLE ? record->equipment[0] : ItemId{};
}

const CharAppearance* CharCliCharacterGetAppearance(AgentId agent)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return data && data->appearance.appearance ? &data->appearance : nullptr;
}

uint32_t CharCliCharacterGetComponentId(AgentId agent, uint32_t component)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return ED_CHECK(component < 5) && data ? data->appearance.components[component] : 0;
}

uint32_t CharCliCharacterGetComponentData(AgentId agent, uint32_t component)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return ED_CHECK(component < 5) && data ? data->appearance.componentData[component] : 0;
}

std::vector<FileId> CharCliCharacterEnumCompositeData(AgentId agent)
{
    std::vector<FileId> pieces;
    const CharAgentRecord* record = CharAgentFind(agent);
    const CharNpcDefinition* definition = record ? FindNpc(Form(*record)) : nullptr;
    for (uint32_t i = 0; definition && i < definition->pieceCount; ++i)
        if (!(record->hiddenPieces >> i & 1))
            pieces.push_back(definition->pieces[i]);
    return pieces;
}

uint32_t CharCliAgentGetColor(AgentId agent)
{
    const CharAgentRecord* record = CharAgentFind(agent);
    if (!record)
        return 0;
    const CharCliAgentData* data = s_client->agents.Find(agent);
    if (data && data->color & COLOR_IS_SET && !CharCliIsPlayerDefinition(Form(*record)))
        return data->color;
    const CharDefinition* definition = CharCliDefinitionFind(Form(*record));
    return definition ? definition->color : 0;
}

uint32_t CharCliCharacterGetDefinitionValue(AgentId agent)
{
    if (const CharCliAgentData* data = s_client->agents.Find(agent); data && data->level)
        return data->level;
    const CharDefinition* definition = CharCliAgentGetDefinition(agent);
    return definition ? definition->level : 0;
}

// --- Lists ---

bool CharCliMinionFind(AgentId agent)
{
    const CharCliAgentData* data = s_client->agents.Find(agent);
    return data && data->isMinion;
}

const CharDefinition* CharCliMinionGetDefinition(AgentId agent)
{
    return CharCliMinionFind(agent) ? FindNpc(s_client->agents.Find(agent)->minionDefinition) : nullptr;
}

uint32_t CharCliAgentGetPairValue(AgentId agent)
{
    const auto* pair = std::ranges::find(s_client->pairs, agent, &CharAgentPair::agent);
    return pair == s_client->pairs.end() ? 0 : pair->value;
}

std::span<const AgentId> CharCliHenchmanEnum()
{
    return s_client->henchmen;
}
