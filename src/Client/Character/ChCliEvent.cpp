// What the server tells of single agents: what they do, what happens to them, what they wear. Lasting values are kept here;
// the agent view shows the rest.
#include "Client/Character/ChCliInt.h"

#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "Messages/GestureFlags.h"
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
    using enum AgentEventKind;
    constexpr uint32_t KINDS = 64, ATTACK_RESULTS = 6;
    std::array<uint32_t, KINDS> highest;
    highest.fill(UINT32_MAX);
    const auto set = [&](uint32_t count, auto... kinds) { ((highest[static_cast<uint32_t>(kinds)] = count - 1), ...); };
    set(AURA_COUNT, AURA, AURA_ENDS);
    set(NPC_MARK_COUNT, SIGN);
    set(EFFECT_COUNT, EFFECT_TOWARDS, EFFECT);
    set(GLOW_COUNT, GLOW);
    set(ATTACK_RESULTS, ATTACK_RESULT);
    set(SKILL_COUNT, SKILL_USED, ATTACK_SKILL, SKILL);
    return highest;
}();

// Whether it names what there is.
bool Fits(AgentEventKind kind, AgentId target, uint32_t value)
{
    if (kind == AgentEventKind::WEARS || kind == AgentEventKind::COLOR)
        return IdNumber(target) < std::tuple_size_v<decltype(CharAppearance::components)>;
    const auto number = static_cast<uint32_t>(kind);
    return number >= HIGHEST_VALUES.size() || value <= HIGHEST_VALUES[number];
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
constexpr bool IsKept(AgentEventKind kind)
{
    using enum AgentEventKind;
    return CharAgentKeepsValue(kind) || kind == SKILL || kind == CAUSE || kind == IS_MEANT;
}
[[gnu::noinline]] void Keep(CharEvents& events, AgentEventKind kind, AgentId agent, AgentId target, uint32_t value)
{
    using enum AgentEventKind;
    const bool aims = kind == STRIKES || kind == ATTACK_SKILL || kind == SKILL;
    const bool turns = aims && target != AgentId{};
    if (CharAgentRecord* record = turns || CharAgentKeepsValue(kind) ? CharAgentFind(agent) : nullptr)
    {
        CharAgentSetValue(*record, kind, target, value);
        if (turns)
        {
            CharAgentFace(*record, target);
            record->walk.isHeldUp = false;
        }
    }
    if (kind == CAUSE)
        events.value = value;
    if (kind == IS_MEANT)
        events.agent = agent;
}

// This and ShowValue are parts of those who take the messages: see TakeEvent.
[[gnu::always_inline]] inline void Show(CharCliAgentData& data, AgentEventKind kind, AgentId agent, AgentId target,
                                        uint32_t value)
{
    using enum AgentEventKind;
    constexpr float STAGGER_SECONDS = 0.4f;
    switch (kind)
    {
    case APPEARANCE:
        data.appearance.appearance = value;
        return AvCharRebuildModel(agent);
    case WEARS:
        data.appearance.components[IdNumber(target)] = value;
        return AvCharRebuildModel(agent);
    case COLOR:
        data.appearance.componentData[IdNumber(target)] = value;
        return AvCharRebuildModel(agent);
    case LEVEL:
        data.level = value;
        return AvCharSetLevelNow(agent, value);
    case NEW_LEVEL:
        data.level = value;
        HeroSetLevelByAgent(agent, value);
        return AvCharSetLevel(agent, value);

    // --- What it does ---
    case BLOW_LANDS:
        return AvCharBlowLands(agent);
    case BLOW_IS_FELT:
        return AvCharBlowIsFelt(agent);
    case STOPS:
        return AvCharStopAction(agent);
    case STRIKES:
        return AvCharMeleeAttack(agent, target, false);
    case HIDES_PIECES:
        return AvCharResetComposite(agent);
    case USES_SECOND_WEAPON:
        return AvCharMarkSecondWeapon(agent);
    case GESTURE:
        return PlayGesture(agent, value, 0);
    case GESTURE_AT_ONCE:
        return PlayGesture(agent, value, PLAY_LOOP);
    case GESTURE_FLAGS:
    case GESTURE_VARIANT:
    case GESTURE_OF_PROFESSION:
    case GESTURE_EFFECT:
    case GESTURE_RANK:
        s_client->events.parameters[static_cast<uint32_t>(kind) - static_cast<uint32_t>(GESTURE_FLAGS)] = value;
        return;
    case TAKES:
        return AvCharUseGadget(agent, value);
    case SKILL_BLOW_LANDS:
        return AvCharSkillBlowLands(agent);
    case SKILL_BLOW_IS_FELT:
        return AvCharSkillBlowIsFelt(agent);
    case SKILL_USED:
        return (void)GamePost(SkillUsed{agent, SkillId{value}});
    case SKILL_ENDS:
        return AvCharCastEnd(agent);
    case ATTACK_SKILL:
        return AvCharAttackSkill(agent, target, SkillId{value});
    case SKILL_LANDS:
        return AvCharSkillLands(agent);
    case SKILL_CANCELLED:
        return AvCharCastCancel(agent);
    case SKILL:
        return AvCharActivateSkill(agent, target, SkillId{value});

    // --- What happens to it ---
    case AURA:
        return AvCharSetAura(agent, value, true);
    case AURA_ENDS:
        return AvCharSetAura(agent, value, false);
    case SHAKES_VIEW:
        return AvCharSignal(agent);
    case EFFECT_TOWARDS:
        return AvCharEffect(agent, target, EffectId{value});
    case EFFECT:
        return AvCharEffect(agent, agent, EffectId{value});
    case FULL_HEALTH:
        AvCharSetMeterRate(agent, METER_HEALTH, 0);
        return AvCharSetMeterAtOnce(agent, METER_HEALTH, 1);
    case STAGGERS:
        return AvCharKnockDown(agent, STAGGER_SECONDS);
    case ATTACK_RESULT:
        return AvCharAttackResult(agent, target, value);
    case MOST_ENERGY:
        return AvCharSetMeterMax(agent, METER_ENERGY, value);
    case MOST_HEALTH:
        return AvCharSetMeterMax(agent, METER_HEALTH, value);
    case NUMBER:
        return AvCharFloatValue(agent, 0, value);

    // --- What it is ---
    case SIGN:
        return AvCharShowBang(agent, value);
    case NO_SIGN:
        return AvCharHideBangs(agent);
    case GLOW:
        return AvCharSetEventGlow(agent, value);
    case GUILD:
        return AvCharSetGuild(agent, GuildId{value});
    case NEW_CAPE:
        return AvCharForceGuild(agent, GuildId{value});
    case TEAM_COLOR:
        return AvCharSetTeamColour(agent, value);
    case POSE:
        return AvCharSetPose(agent, value);
    default:
        return;
    }
}

[[gnu::always_inline]] inline void ShowValue(uint32_t& cause, AgentEventKind kind, AgentId agent, AgentId source,
                                             float value)
{
    using enum AgentEventKind;
    switch (kind)
    {
    case WOUND:
        return AvCharHealthChange(agent, source, value, std::exchange(cause, 0), 0);
    case WOUND_CRITICAL:
        return AvCharHealthChange(agent, source, value, std::exchange(cause, 0), WOUND_IS_CRITICAL);
    case WOUND_UNSEEN:
        return AvCharHealthChange(agent, source, value, std::exchange(cause, 0), WOUND_IS_UNSEEN);
    case ENERGY_FRACTION:
        return AvCharSetMeterAtOnce(agent, METER_ENERGY, value);
    case HEALTH_FRACTION:
        return AvCharSetMeterAtOnce(agent, METER_HEALTH, value);
    case ENERGY_RATE:
        return AvCharSetMeterRate(agent, METER_ENERGY, value);
    case HEALTH_RATE:
        return AvCharSetMeterRate(agent, METER_HEALTH, value);
    case ENERGY_CHANGE:
    case ENERGY_CHANGE_UNSEEN:
        return AvCharMeterChange(agent, source, METER_ENERGY, value, 0, kind == ENERGY_CHANGE_UNSEEN);
    case HEAL:
    case HEAL_UNSEEN:
        return AvCharMeterChange(agent, source, METER_HEALTH, value, std::exchange(cause, 0), kind == HEAL_UNSEEN);
    case SKILL_SECONDS:
        return AvCharSetActivationTime(agent, value);
    case ENERGY_FORESEEN:
        return AvCharEnergyChange(agent, METER_ENERGY, value);
    case FALLS:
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
    if (!data || !Fits(in.eventKind, target, in.value))
        return ClientRefuse(in);
    if (VitalsTakeNumber(in.eventKind))
        VitalsApplyNumber(data->vitals, in.eventKind, in.value);
    if (IsKept(in.eventKind))
        Keep(client.events, in.eventKind, in.agent, target, in.value);
    if (IsSeen(client))
        Show(*data, in.eventKind, in.agent, target, in.value);
}

template <typename Message>
void TakeValue(const Message& in, AgentId source)
{
    CharCliState& client = *s_client;
    CharCliAgentData* data = client.agents.Get(in.agent);
    if (!data || !std::isfinite(in.value))
        return ClientRefuse(in);
    VitalsApplyShare(data->vitals, in.eventKind, in.value);
    if (IsSeen(client))
        ShowValue(client.events.value, in.eventKind, in.agent, source, in.value);
}

// --- Equipment ---

// Costumes may have an aura of their own.
uint32_t FindAura(uint32_t slot, ItemId item)
{
    if (!ItCliItemExists(item))
        return AURA_NONE;
    const uint32_t model = ItCliItemGetData(item).file;
    if (const uint32_t costume = slot == ITEM_SLOT_COSTUME ? ConstCostumeFind(model, 0) : 0)
        return ConstCostumeGetAura(costume);
    if (const uint32_t costume = slot == ITEM_SLOT_HEAD_COSTUME ? ConstHeadCostumeFind(model, 0) : 0)
        return ConstHeadCostumeGetAura(costume);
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

    static void On(const In::PlayerMark& in) { PyCliPlayerSetMark(in.player, in.value); }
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
            AvCharSetMark(in.agent, in.value);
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
        if (in.agent != AgentId{})
            AvCharRebuildModel(in.agent);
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
