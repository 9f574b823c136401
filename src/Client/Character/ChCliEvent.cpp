// What the server tells of single agents: what they do, what happens to them, what they wear. Lasting values are kept here;
// the agent view shows the rest.
#include "Client/Character/ChCliInt.h"

#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstEffect.h"

namespace
{
enum Meter : uint32_t
{
    METER_ENERGY = 0,
    METER_HEALTH = 1
};

// --- Events ---

// The highest number that an event can have, by its kind: some name what is in the constant tables.
constexpr auto HIGHEST_VALUES = []
{
    constexpr uint32_t KINDS = 64, ATTACK_RESULTS = 6;
    std::array<uint32_t, KINDS> highest;
    highest.fill(UINT32_MAX);
    highest[6] = highest[7] = AURA_COUNT - 1;
    highest[11] = NPC_MARK_COUNT - 1;
    highest[20] = highest[21] = EFFECT_COUNT - 1;
    highest[29] = GLOW_COUNT - 1;
    highest[38] = ATTACK_RESULTS - 1;
    highest[48] = highest[CHAR_USES_ATTACK_SKILL] = highest[CHAR_USES_SKILL] = SKILL_COUNT - 1;
    return highest;
}();

// Whether it names what there is.
bool Fits(uint32_t kind, AgentId target, uint32_t value)
{
    if (kind == 14 || kind == 15)
        return IdNumber(target) < std::tuple_size_v<decltype(CharAppearance::components)>;
    return kind >= HIGHEST_VALUES.size() || value <= HIGHEST_VALUES[kind];
}

// The events before it said how.
void PlayGesture(AgentId agent, uint32_t sequence, uint32_t moreFlags)
{
    const auto [flags, variant, profession, gesture, level] = std::exchange(s_client->events.parameters, {});
    if (moreFlags)
        AvCharPlaySequence(agent, sequence, variant, flags | moreFlags);
    else if (gesture)
        AvCharGestureSequence(agent, sequence, gesture);
    else if (level)
        AvCharGestureLevel(agent, sequence, level);
    else if (profession)
        AvCharProfessionGesture(agent, sequence, profession);
    else
        AvCharPlaySequence(agent, sequence, variant, flags);
}

// What counts whether or not it is seen. Most events of a fight change none of it, and don't come to Keep.
constexpr bool IsKept(uint32_t kind)
{
    return CharAgentKeepsValue(kind) || kind == CHAR_USES_SKILL || kind == CHAR_NEXT_CAUSE || kind == CHAR_IS_MEANT;
}
[[gnu::noinline]] void Keep(CharEvents& events, uint32_t kind, AgentId agent, AgentId target, uint32_t value)
{
    const bool aims = kind == CHAR_STRIKES || kind == CHAR_USES_ATTACK_SKILL || kind == CHAR_USES_SKILL;
    const bool turns = aims && target != AgentId{};
    if (CharAgentRecord* record = turns || CharAgentKeepsValue(kind) ? CharAgentFind(agent) : nullptr)
    {
        CharAgentSetValue(*record, kind, target, value);
        if (turns)
            CharAgentFace(*record, target);
    }
    if (kind == CHAR_NEXT_CAUSE)
        events.value = value;
    if (kind == CHAR_IS_MEANT)
        events.agent = agent;
}

void Show(CharCliAgentData& data, uint32_t kind, AgentId agent, AgentId target, uint32_t value)
{
    constexpr float STAGGER_SECONDS = 0.4f;
    constexpr uint32_t AT_ONCE = 0x10;
    switch (kind)
    {
    case 0:
        data.appearance.appearance = value;
        return AvCharRebuildModel(agent);
    case 14:
        data.appearance.components[IdNumber(target)] = value;
        return AvCharRebuildModel(agent);
    case 15:
        data.appearance.componentData[IdNumber(target)] = value;
        return AvCharRebuildModel(agent);
    case 36:
        data.level = value;
        return AvCharSetLevelNow(agent, value);
    case 37:
        data.level = value;
        HeroSetLevelByAgent(agent, value);
        return AvCharSetLevel(agent, value);

    // --- What it does ---
    case 1:
        return AvCharQueueSync0(agent);
    case 2:
        return AvCharQueueSync1(agent);
    case 3:
        return AvCharStopAction(agent);
    case CHAR_STRIKES:
        return AvCharMeleeAttack(agent, target, false);
    case CHAR_HIDES_PIECES:
        return AvCharResetComposite(agent);
    case 19:
        return AvCharMarkSecondWeapon(agent);
    case 22:
        return PlayGesture(agent, value, 0);
    case 28:
        return PlayGesture(agent, value, AT_ONCE);
    case 23:
    case 24:
    case 25:
    case 26:
    case 27:
        s_client->events.parameters[kind - 23] = value;
        return;
    case 39:
        return AvCharUseGadget(agent, value);
    case 46:
        return AvCharQueueSync17(agent);
    case 47:
        return AvCharQueueSync18(agent);
    case 48:
        return (void)GamePost(SkillUsed{agent, SkillId{value}});
    case 49:
        return AvCharCastEnd(agent);
    case CHAR_USES_ATTACK_SKILL:
        return AvCharAttackSkill(agent, target, SkillId{value});
    case 58:
        return AvCharQueueSync22(agent);
    case 59:
        return AvCharCastCancel(agent);
    case CHAR_USES_SKILL:
        return AvCharActivateSkill(agent, target, SkillId{value});

    // --- What happens to it ---
    case 6:
        return AvCharSetAura(agent, value, true);
    case 7:
        return AvCharSetAura(agent, value, false);
    case 9:
        return AvCharSignal(agent);
    case 20:
        return AvCharEffect(agent, target, EffectId{value});
    case 21:
        return AvCharEffect(agent, agent, EffectId{value});
    case 32:
        AvCharSetMeterRate(agent, METER_HEALTH, 0);
        return AvCharSetMeterField(agent, METER_HEALTH, 1);
    case 35:
        return AvCharKnockDown(agent, STAGGER_SECONDS);
    case 38:
        return AvCharAttackResult(agent, target, value);
    case 41:
        return AvCharSetMeterMax(agent, METER_ENERGY, value);
    case 42:
        return AvCharSetMeterMax(agent, METER_HEALTH, value);
    case 54:
        return AvCharFloatValue(agent, 0, value);

    // --- What it is ---
    case 11:
        return AvCharShowBang(agent, value);
    case 12:
        return AvCharHideBangs(agent);
    case 29:
        return AvCharSetEventGlow(agent, value);
    case 30:
        return AvCharSetGuild(agent, GuildId{value});
    case 31:
        return AvCharForceGuild(agent, GuildId{value});
    case 65:
        return AvCharSetTeamColour(agent, value);
    case 66:
        return AvCharSetPose(agent, value);
    default:
        return;
    }
}

void ShowValue(uint32_t& cause, uint32_t kind, AgentId agent, AgentId source, float value)
{
    switch (kind)
    {
    case 16:
    case 17:
    case 18:
        return AvCharHealthChange(agent, source, value, std::exchange(cause, 0), kind - 16);
    case 33:
    case 34:
        return AvCharSetMeterField(agent, kind - 33, value);
    case 43:
    case 44:
        return AvCharSetMeterRate(agent, kind - 43, value);
    case 52:
    case 53:
        return AvCharMeterChange(agent, source, METER_ENERGY, value, 0, kind - 52);
    case 55:
    case 56:
        return AvCharMeterChange(agent, source, METER_HEALTH, value, std::exchange(cause, 0), kind - 55);
    case 61:
        return AvCharSetActivationTime(agent, value);
    case 62:
        return AvCharMeter0Change(agent, METER_ENERGY, value);
    case 63:
        return AvCharKnockDown(agent, value);
    default:
        return;
    }
}

bool IsSeen(const CharCliState& client)
{
    return !(client.controlFlags & CHAR_CONTROL_NO_VIEW);
}

// Thousands of these come in a second, so they are read where they lie instead of being handed on.
template <typename Message>
void TakeEvent(const Message& in, AgentId target)
{
    CharCliState& client = *s_client;
    CharCliAgentData* data = client.agents.Get(in.agent);
    if (!data || !Fits(in.kind, target, in.value))
        return ClientRefuse(in);
    if (VitalsHaveKindA(in.kind))
        VitalsApplyKindA(data->vitals, in.kind, in.value);
    if (IsKept(in.kind))
        Keep(client.events, in.kind, in.agent, target, in.value);
    if (IsSeen(client))
        Show(*data, in.kind, in.agent, target, in.value);
}

template <typename Message>
void TakeValue(const Message& in, AgentId source)
{
    CharCliState& client = *s_client;
    CharCliAgentData* data = client.agents.Get(in.agent);
    if (!data || !std::isfinite(in.value))
        return ClientRefuse(in);
    VitalsApplyKindB(data->vitals, in.kind, in.value);
    if (IsSeen(client))
        ShowValue(client.events.value, in.kind, in.agent, source, in.value);
}

// --- Equipment ---

constexpr uint32_t ITEM_TYPE_BUNDLE = 6;
constexpr uint32_t COSTUME = 7, HEAD_COSTUME = 8;

// Costumes may have an aura of their own.
uint32_t FindAura(uint32_t slot, ItemId item)
{
    if (!ItCliItemExists(item))
        return AURA_NONE;
    const uint32_t model = ItCliItemGetData(item).file;
    if (const uint32_t costume = slot == COSTUME ? ConstCostumeFind(model, 0) : 0)
        return ConstCostumeGetAura(costume);
    if (const uint32_t costume = slot == HEAD_COSTUME ? ConstCostumeFind2(model, 0) : 0)
        return ConstCostumeGetAura2(costume);
    return AURA_NONE;
}

bool IsBundle(ItemId item)
{
    return ItCliItemExists(item) && ItCliItemGetData(item).type == ITEM_TYPE_BUNDLE;
}

void SetEquipment(CharAgentRecord& record, uint32_t slot, ItemId item)
{
    constexpr uint32_t SEEN_AS[EQUIPMENT_SLOTS] = {0, 1, 2, 5, 3, 6, 4, 7, 8};
    const AgentId agent = record.agent;
    const ItemId former = record.equipment[slot];
    CharAgentSetEquipment(record, slot, item);
    if (slot == 0 && item != former)
    {
        if (IsBundle(item))
            GamePost(BundleTaken{agent, item});
        else if (IsBundle(former))
            GamePost(BundleDropped{agent});
    }

    if (const uint32_t aura = FindAura(slot, former); aura != AURA_NONE)
        AvCharSetAura(agent, aura, false);
    if (const uint32_t aura = FindAura(slot, item); aura != AURA_NONE)
    {
        ModelPreload(ConstAuraGet(aura).file);
        AvCharSetAura(agent, aura, true);
    }
    if (item != ItemId{})
        AvCharEquip(agent, SEEN_AS[slot], item);
    else
        AvCharClearWeaponSlot(agent, SEEN_AS[slot]);
}

template <typename Message>
void SetEquipment(const Message& in, uint32_t first, std::span<const ItemId> items)
{
    CharAgentRecord* record = CharAgentFind(in.agent);
    if (!record || first >= EQUIPMENT_SLOTS)
        return ClientRefuse(in);
    for (const ItemId item : items)
        SetEquipment(*record, first++, item);
}

// --- All messages ---

bool IsPlace(const MsgPlace& place)
{
    return std::isfinite(place.point.x) && std::isfinite(place.point.y);
}

template <typename Message>
void SetState(const Message& in, void (*show)(AgentId agent, uint32_t flags))
{
    CharCliAgentData* data = s_client->agents.Get(in.agent);
    if (!data)
        return;
    VitalsSetFlags(data->vitals, in.flags);
    show(in.agent, in.flags);
    if (CharAgentRecord* record = CharAgentFind(in.agent))
        CharAgentSetState(*record, in.flags);
}

struct Receiver
{
    static void On(const In::AgentEvent& in) { TakeEvent(in, AgentId{}); }
    static void On(const In::AgentEventWithTarget& in) { TakeEvent(in, in.target); }
    static void On(const In::AgentValue& in) { TakeValue(in, AgentId{}); }
    static void On(const In::AgentValueWithTarget& in) { TakeValue(in, in.target); }

    static void On(const In::AgentStateFlags& in) { SetState(in, AvCharSetStateFlags); }
    static void On(const In::AgentStateFlagsLater& in) { SetState(in, AvCharSetStateFlagsLater); }

    static void On(const In::WeaponsSet& in) { SetEquipment(in, 0, in.items); }
    static void On(const In::EquipmentSetAll& in) { SetEquipment(in, 0, in.items); }
    static void On(const In::EquipmentSet& in) { SetEquipment(in, in.slot, {&in.item, 1}); }

    static void On(const In::PlayerMark& in) { PyCliPlayerSetValue(in.player, in.value); }
    static void On(const In::AgentAttackTiming& in)
    {
        if (!std::isfinite(in.interval) || !std::isfinite(in.speed))
            return ClientRefuse(in);
        AvCharSetAttackTiming(in.agent, in.interval, in.speed);
    }
    static void On(const In::AgentEmblemShown& in) { AvCharSetEmblemShown(in.agent, in.isShown); }
    static void On(const In::AgentMarkerByte& in)
    {
        if (in.addressee == CharCliPlayerGetAgent())
            AvCharSetMarkerByte(in.agent, in.value);
    }
    static void On(const In::AgentProfessions& in)
    {
        if (in.primary > PROFESSION_UNKNOWN || in.secondary > PROFESSION_UNKNOWN)
            return ClientRefuse(in);
        AvCharSetProfessions(in.agent, in.primary, in.secondary);
    }
    static void On(const In::AgentBubble& in)
    {
        if (!TextIsCoded(in.text))
            return ClientRefuse(in);
        GamePost(Bubble{in.agent, in.text, 0, false});
    }

    // --- Its model ---

    static void On(const In::AgentTransform& in)
    {
        CharAgentRecord* record = CharAgentFind(in.agent);
        if (!record || in.definition >= DEFINITIONS_MOST)
            return ClientRefuse(in);
        record->form = in.definition ? CharCliNpcDefinition(in.definition) : DefinitionId{};
        if (in.definition)
            AvCharTransform(in.agent, record->form);
        else
            AvCharRevertForm(in.agent);
    }
    static void On(const In::AgentModelRebuild& in)
    {
        if (in.agent == AgentId{})
            return;
        AvCharRebuildModel(in.agent);
        if (in.agent == CharCliPlayerGetAgent())
            GamePost(AgentShown{in.agent});
    }

    // --- Projectiles, effects and sounds ---

    static void On(const In::ProjectileLaunch& in)
    {
        const AgentType type = AgGetAgentInfo(in.agent).type;
        if (type == AgentType::NONE || !IsPlace(in.place) || !std::isfinite(in.flightSeconds) ||
            in.effect > EFFECT_NONE)
            return ClientRefuse(in);
        if (type == AgentType::CHARACTER)
            AvCharLaunchProjectile(in.agent, in.place, in.flightSeconds, in.effect, in.projectile);
        if (type == AgentType::GADGET)
            AvGadgetLaunch(in.agent, in.place, in.flightSeconds, in.effect, in.projectile);
    }
    static void On(const In::ProjectileAwait& in)
    {
        const AgentType type = AgGetAgentInfo(in.agent).type;
        if (type == AgentType::CHARACTER)
            AvCharAwaitProjectile(in.agent, in.projectile, in.value);
        if (type == AgentType::GADGET)
            AvGadgetAwait(in.agent, in.projectile, in.value);
    }
    static void On(const In::GroundEffect& in)
    {
        if (!IsPlace(in.place) || in.effect >= EFFECT_NONE)
            return ClientRefuse(in);
        AvCharGroundEffect(in.place, in.agent, in.effect, in.size, in.variant);
    }
    static void On(const In::SoundAtPlace& in)
    {
        if (!IsPlace(in.place) || in.file == FILE_ID_NONE)
            return ClientRefuse(in);
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(in.file, name);
        SndPlay3d(name, SND_CATEGORY_EFFECT | SND_FORGET,
                  {in.place.point.x, in.place.point.y, MapGetAltitude(in.place, 1)});
    }
    static void On(const In::SoundOfAgent& in)
    {
        if (in.file == FILE_ID_NONE)
            return ClientRefuse(in);
        AvCharPlaySound(in.agent, in.file, SND_CATEGORY_DIALOG);
    }

    // --- Figures that only wear clothes ---

    static void On(const In::MannequinDress& in)
    {
        if (in.slot >= AV_MANNEQUINS)
            return ClientRefuse(in);
        std::array<AvMannequinItem, std::tuple_size_v<decltype(in.components)>> items;
        for (size_t i = 0; i < items.size(); ++i)
            items[i] = {in.components[i], in.values[i], in.flags[i]};
        AvMannequinDressEntry(in.slot, in.appearance[0], items);
    }
    static void On(const In::MannequinRelease& in)
    {
        if (in.slot >= AV_MANNEQUINS)
            return ClientRefuse(in);
        AvMannequinReleaseEntry(in.slot);
    }
    static void On(const In::MannequinPlace& in)
    {
        const bool isFinite = std::isfinite(in.position.x + in.position.y + in.position.z + in.facing.x + in.facing.y);
        if (in.slot >= AV_MANNEQUINS || !isFinite)
            return ClientRefuse(in);
        AvMannequinPlaceEntry(in.slot, in.position, in.facing);
    }
};
const GameReceiver<Receiver> s_receiver;
}
