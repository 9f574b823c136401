#include "AgentView/AvCharInt.h"

#include "AgentView/AvSound.h"
#include "AgentView/AvStreak.h"
#include "Base/rtl/Random.h"
#include "Model/CpsCrowd.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTable.h"

#include <algorithm>
#include <cmath>

namespace
{
struct AnimMoveRow
{
    uint32_t kinds[8];     // by the direction, in eighths of a turn from ahead
};
#include "Tables/AnimMove.inc"
enum MoveRow : uint32_t
{
    MOVE_GLIDE,
    MOVE_RUSH,
    MOVE_RUN,
    MOVE_RUN_READY,
    MOVE_WALK,
    MOVE_ROWS
};
static_assert(std::size(ANIM_MOVE) == MOVE_ROWS);
constexpr float RUSH_SPEED = 315, RUN_SPEED = 150;     // units a second

constexpr uint32_t POSES[] = {SEQUENCE_NONE, 0xB0C99972, 0xD5AA4667, 0x592F606E, 0x3597DD74, 0x34EEBC0B, 0x3D020821};

// What happens within a sequence.
constexpr uint32_t EVENT_HIT = 1, EVENT_LEFT_STEP = 2, EVENT_RIGHT_STEP = 6, EVENT_RELEASE = 19, EVENT_SECOND_HIT = 21;

constexpr float HIGHEST_SCALE = 50, LONGEST_FRAME = 10000;
constexpr float DEATH_FADE = 5;     // of the shadow, in seconds

uint32_t Random()
{
    return RandomEffectNext();     // what plays depends on what is drawn
}
}

// --- Kinds ---

AnimSequence CharView::Lookup(AnimKind kind) const
{
    CharAnimTable* table = formAnimTable ? formAnimTable.get() : animTable.get();
    return table ? table->Lookup(stance, kind) : AnimSequence();
}

uint32_t CharView::Priority() const
{
    return animKind == ANIM_NONE ? 0 : AnimKindGet(animKind).priority;
}

void CharView::PlayKind(AnimKind kind, const AnimSequence& played, float wanted)
{
    if (!ED_CHECK(kind < ANIM_KINDS))
        return;
    const AnimKindRow& next = AnimKindGet(kind);
    if (isDead && (animKind == ANIM_DYING || animKind == ANIM_DEAD) && next.priority < Priority())
        return;     // they lie still, whatever they are still told to do
    const uint32_t held = animKind == ANIM_NONE ? 0 : AnimKindGet(animKind).heldFlags;
    animFlags &= ~(held | (next.keepsAttack ? 0u : ANIM_WAS_ATTACK));
    animFlags |= next.heldFlags | next.startFlags;
    if (held & ANIM_WAITS)
        isWaiting = false;
    if (next.heldFlags & ANIM_WAITS)
        isWaiting = true;
    animKind = kind;
    if (player != PlayerId{})
        ChangeGestureMusic(animFlags & ANIM_IS_NAMED ? played.id : SEQUENCE_NONE);
    SetSequence(played, wanted);
}

void CharView::ChangeGestureMusic(uint32_t gesture)
{
    constexpr uint32_t FADE_MS = 500;
    if (std::exchange(m_gesture, gesture) != gesture)
    {
        if (gestureMusic)
            SndClose(gestureMusic.get(), FADE_MS);
        gestureMusic.reset();
    }
    // Those who dance together have one music. Who still dances when it ends begins it anew with his next step.
    if (gesture != SEQUENCE_NONE && !gestureMusic && !IsMusicBeside())
        gestureMusic.reset(AvSoundStartGestureMusic(gesture, position, isOwn));
}

bool CharView::IsMusicBeside() const
{
    constexpr float RANGE = 1000;
    bool isThere = false;
    AvManagerForEach(
        [&](const IAgentView& view)
        {
            const CharView* other = AvManagerFindCharView(view.agent);
            isThere |= other && other->gestureMusic && Vec3LengthSquared(view.position - position) < RANGE * RANGE;
        });
    return isThere;
}

void CharView::SetSequence(const AnimSequence& played, float wanted)
{
    hasNewSequence = true;
    restartsSequence |= played.index != sequence.index || !isLooping;
    sequence = played;
    animScale = 1;
    sequenceSeconds = AvSeqGetDuration(model.get(), played.index);
    if (played.index >= 0 && std::isfinite(wanted) && sequenceSeconds > 0)
        animScale = sequenceSeconds / wanted;
    if (animScale > 0 && animScale <= HIGHEST_SCALE)
        return;
    AvLogCodedPrintf(LOG_FAILURE, Name(), u"Animation scale limit exceeded");
    animScale = 1;
}

// One that was chosen for the model before: this one may have it at another place, or not at all.
AnimSequence CharView::FindAgain(const AnimSequence& chosen) const
{
    const ModelSequenceRange found = ModelFindSequences(model.get(), ModelSequenceId{chosen.id});
    if (!found.count)
        return {};
    const auto index = static_cast<uint32_t>(chosen.index);
    return {chosen.id, static_cast<int32_t>(index - found.first < found.count ? index : found.first), true};
}

AnimKind CharView::MovementKind() const
{
    const Vec2 way = FlatVelocity();
    const float squared = Vec2LengthSquared(way);
    if (squared == 0)
        return HasFlag(AV_TURNS_LEFT) ? ANIM_TURN_LEFT : HasFlag(AV_TURNS_RIGHT) ? ANIM_TURN_RIGHT : ANIM_NONE;

    // Directions count in eighths of a turn, each around its middle.
    const float ahead = Vec2Dot(way, facing), aside = way.y * facing.x - way.x * facing.y;
    constexpr float EIGHTH = std::numbers::pi_v<float> / 4;
    const long direction = std::lround(-std::atan2(aside, ahead) / EIGHTH) & 7;

    const MoveRow row = data.stateFlags & CHAR_GLIDES                                ? MOVE_GLIDE
                        : player != PlayerId{} && squared >= RUSH_SPEED * RUSH_SPEED ? MOVE_RUSH
                        : squared < RUN_SPEED * RUN_SPEED                            ? MOVE_WALK
                        : isInCombat                                                 ? MOVE_RUN_READY
                                                                                     : MOVE_RUN;
    return static_cast<AnimKind>(ANIM_MOVE[row].kinds[direction]);
}

AnimKind CharView::IdleKind() const
{
    if (isDead)
        return ANIM_DEAD;
    if (data.stateFlags & CHAR_STANDS_3)
        return ANIM_IDLE_3;
    if (data.stateFlags & CHAR_STANDS_2)
        return ANIM_IDLE_2;
    if (isInCombat || (Definition().flags & CHAR_RESTLESS && (Random() & 3) == 3))
        return (Random() & 7) < 5 ? ANIM_READY_VARIATION : ANIM_READY;
    return ANIM_IDLE;
}

AnimKind CharView::ChooseBaseKind() const
{
    const AnimKind moves = isDead ? ANIM_DEAD : MovementKind();
    return moves == ANIM_NONE ? IdleKind() : moves;
}

bool CharView::UsesOnTheWay() const
{
    return Vec2LengthSquared(FlatVelocity()) > 0 && ConstSkillIsSpecialType(ConstSkillGet(currentSkill).type);
}

// Some movements of the body are longer than what they belong to: whoever runs off before their end would glide.
bool CharView::GivesWayToSteps() const
{
    if (Priority() <= AnimKindGet(ANIM_RISE).priority)
        return true;
    const bool strikes = animKind >= ANIM_ATTACK && animKind <= ANIM_ACTIVATE_SHORT;
    const bool hasLanded = strikes && !FindUnfiredTrigger<AtHit>() && !FindUnfiredTrigger<AtReaction>();
    return hasLanded || (animFlags & ANIM_CASTS && UsesOnTheWay());
}

void CharView::RunOff()
{
    if (animKind < ANIM_ATTACK_HOLD || animKind > ANIM_ACTIVATE_SHORT)
        return;
    CancelOneTrigger<AtHeldAttack>();
    CancelOneTrigger<AtHeldSkill>();
    PlayBaseKind();
}

void CharView::Move()
{
    const AnimKind moves = MovementKind();
    if (moves == ANIM_NONE)
    {
        if (!(animFlags & ANIM_MOVES))
            return;
        if (player != PlayerId{})
            ScheduleIdleVariation();
        PlayKind(IdleKind());
        MoveOnWater(false);
        return;
    }
    if (moves != animKind &&
        (AnimKindGet(moves).priority >= Priority() || (AnimKindIsStep(moves) && GivesWayToSteps())))
    {
        PlayKind(moves);
        MoveOnWater(true);
    }
    if (isOwn && !AvManagerIsObserving())
        AvTrailMark({position.x, position.y});
}

// --- What comes next ---

void CharView::OnSequenceEnd(AnimKind kind)
{
    switch (kind)
    {
    case ANIM_IDLE_3:
    case ANIM_IDLE_2:
    case ANIM_IDLE:
        PlayKind(kind);
        break;
    case ANIM_READY:
        PlayKind(!isInCombat ? IdleKind() : (Random() & 7) > 4 ? ANIM_READY : ANIM_READY_VARIATION);
        break;
    case ANIM_VARIATION_3:
    case ANIM_VARIATION_2:
    case ANIM_VARIATION:
    case ANIM_READY_VARIATION:
        PlayKind(static_cast<AnimKind>(kind - ANIM_VARIATION_3));
        break;
    case ANIM_NAMED:
    case ANIM_SCRIPT:
    case ANIM_GET_UP:
        PlayKind(IdleKind());
        break;
    case ANIM_NAMED_LOOP:
    case ANIM_SCRIPT_LOOP:
        PlayKind(kind, sequence);
        break;
    case ANIM_FALL:
        if (const AnimSequence lies = Lookup(ANIM_LIE);
            lies.isFound && Priority() <= AnimKindGet(ANIM_LIE).priority + 1)
            PlayKind(ANIM_LIE, lies);
        break;
    case ANIM_LIE:
        PlayKind(kind);
        break;
    case ANIM_DYING:
        OnDeathDone(DEATH_FADE);
        break;
    default:
        if (AnimKindIsStep(kind))
            SetSequence(sequence);
        else if (kind >= ANIM_ATTACK_HOLD && kind < ANIM_ATTACK)
            PlayKind(animKind);
        else if (kind >= ANIM_ATTACK && kind <= ANIM_ACTIVATE_SHORT)
        {
            EnterCombatStance();
            PlayBaseKind();
        }
        else if (kind <= ANIM_RISE && kind != ANIM_TURN_LEFT && kind != ANIM_TURN_RIGHT)
            PlayBaseKind();
    }
}

void CharView::ScheduleIdleVariation()
{
    const float part = static_cast<float>(Random()) / (RANDOM_EFFECT_MAX + 1);
    const float seconds = player != PlayerId{}            ? 5 + 15 * part
                          : Definition().flags & CHAR_NPC ? 60 + 340 * part
                                                          : 5 + 10 * part;
    CancelOneTrigger<AtIdleVariation>();
    ScheduleTrigger(seconds, AtIdleVariation{});
}

void CharView::OnIdleVariation()
{
    if (!(g_avServices.isCinematicRunning && g_avServices.isCinematicRunning()))
        VaryIdle();
    ScheduleIdleVariation();
}

void CharView::VaryIdle()
{
    if (animKind != ANIM_IDLE && animKind != ANIM_IDLE_2 && animKind != ANIM_IDLE_3)
        return;
    const uint32_t own = AnimTable() && animKind == ANIM_IDLE && Definition().flags & CHAR_NPC
                             ? AnimTable()->RandomIdleVariant()
                             : SEQUENCE_NONE;
    if (own != SEQUENCE_NONE)
        PlayKind(ANIM_NAMED, {own, AvSeqPickSequence(model.get(), own, 0), true});
    else
        PlayKind(static_cast<AnimKind>(animKind + ANIM_VARIATION_3));
}

// --- Blows ---

CharView::BlowTimes CharView::PlayTimedAttack(const Blow& blow)
{
    constexpr float SWING_AHEAD = 0.1f, REACTION_AHEAD = 0.05f, LEAST_HOLD = 0.05f;
    const int32_t index = blow.sequence.index;
    const auto at = [&](uint32_t event) { return AvSeqGetEventTime(model.get(), index, event); };
    const bool isBow = mainWeaponType == ITEM_TYPE_LONGBOW;
    const float inSequence = std::isfinite(at(EVENT_HIT)) ? std::max(at(EVENT_HIT), 0.001f) : 0.001f;
    const float swing = blow.interval * (blow.isSecondWeapon ? 0.4f : 0.5f) - SWING_AHEAD;
    const float hit = swing + SWING_AHEAD;
    float release = isBow ? at(EVENT_RELEASE) : INFINITY;
    float secondHit = at(EVENT_SECOND_HIT);
    if (!std::isfinite(secondHit) && blow.isSecondWeapon)
        secondHit = 0.3f * blow.interval + hit;

    BlowTimes times{.duration = blow.interval, .hit = hit};
    times.flags = isBow || mainWeaponType == ITEM_TYPE_LURE ? blow.releaseFlags : blow.flags;
    if (inSequence + LEAST_HOLD < hit)
    {
        const float delay = hit - inSequence;
        release += delay;
        secondHit += delay;
        PlayKind(ANIM_ATTACK_HOLD);
        ScheduleTrigger(delay, AtHeldAttack{{}, blow.kind, blow.sequence, blow.streak});
    }
    else
    {
        const float stretch = hit / inSequence;
        times.duration = AvSeqGetDuration(model.get(), index) * stretch;
        release *= stretch;
        secondHit *= stretch;
        PlayKind(blow.kind, blow.sequence, times.duration);
        StartStreak(blow.streak, hit);
    }
    ScheduleTrigger(swing, AtSwing{});
    ScheduleTrigger(hit - REACTION_AHEAD, AtBeforeHit{});
    ScheduleTrigger(hit, AtHit{});
    if (std::isfinite(release))
        ScheduleTrigger(release, AtRelease{});
    if (std::isfinite(secondHit))
    {
        ScheduleTrigger(std::max(secondHit - REACTION_AHEAD, 0.0f), AtSwing{});
        ScheduleTrigger(secondHit, AtReaction{});
    }
    return times;
}

void CharView::PlayHeld(AnimKind kind, const AnimSequence& held)
{
    const AnimSequence now = FindAgain(held);
    now.isFound ? PlayKind(kind, now) : PlayKind(kind);
}

void CharView::OnHeldAttack(const AtHeldAttack& held)
{
    PlayHeld(held.kind, held.sequence);
    if (const AvTrigger* hit = FindUnfiredTrigger<AtHit>())
        StartStreak(held.streak, hit->Left());
}

void CharView::OnHeldSkill(const AtHeldSkill& held)
{
    if (UsesOnTheWay())
        return;
    PlayHeld(held.kind, held.sequence);
}

void CharView::StartStreak(uint32_t streak, float seconds)
{
    if (!streak || !(seconds > 0) || !Opacity())
        return;
    if (const Owned<HModel> weapon = WeaponModel())
        AvStreakCreate(streak, weapon.get(), seconds);
}

// --- Falls and poses ---

void CharView::Knockdown(float seconds)
{
    constexpr uint32_t PRIORITY = 513;
    if (Priority() > PRIORITY || !(seconds > 0))
        return;
    const AnimSequence fall = Lookup(ANIM_FALL), rise = Lookup(ANIM_GET_UP);
    if (!fall.isFound || !rise.isFound)
    {
        PlayKind(ANIM_GET_UP, rise, seconds);
        return;
    }
    float falls = AvSeqGetDuration(model.get(), fall.index), rises = AvSeqGetDuration(model.get(), rise.index);
    if (const float both = falls + rises; both > seconds)
    {
        falls *= seconds / both;
        rises *= seconds / both;
    }
    if (animFlags & ANIM_IS_DOWN && (animKind == ANIM_FALL || animKind == ANIM_LIE))
        CancelOneTrigger<AtGetUp>();
    else
        PlayKind(ANIM_FALL, fall, falls);
    ScheduleTrigger(seconds - rises, AtGetUp{{}, rises});
}

void CharView::GetUp(float seconds)
{
    if (!(animFlags & ANIM_IS_DOWN) || Priority() > AnimKindGet(ANIM_GET_UP).priority)
        return;
    const AnimSequence rise = Lookup(ANIM_GET_UP);
    rise.isFound ? PlayKind(ANIM_GET_UP, rise, seconds) : PlayKind(IdleKind());
}

void CharView::ApplyPose(bool isHeld)
{
    const uint32_t pose = isHeld && data.pose < std::size(POSES) ? POSES[data.pose] : SEQUENCE_NONE;
    const int32_t index = pose == SEQUENCE_NONE ? -1 : AvSeqPickSequence(model.get(), pose, 0);
    index >= 0 ? PlayKind(ANIM_POSE, {pose, index, true}) : PlayKind(ANIM_POSE);
}

// --- Cinematics ---

bool CharView::PlayScriptSequence(uint32_t id, bool holds, uint32_t variant)
{
    if (Priority() > AnimKindGet(ANIM_SCRIPT).priority)
        return false;
    PlayKind(holds ? ANIM_SCRIPT_LOOP : ANIM_SCRIPT, {id, AvSeqPickSequence(model.get(), id, variant), true});
    return true;
}

void CharView::StopScriptSequence()
{
    if (animKind == ANIM_SCRIPT_LOOP)
        PlayBaseKind();
}

void CharView::AddLayer(uint32_t id, bool isOnce)
{
    ModelPlayDeformer(model.get(), ModelSequenceId{id}, 1,
                      isOnce ? MODEL_PLAY_ONCE : MODEL_PLAY_ONCE | MODEL_PLAY_FROZEN);
}

void CharView::RemoveLayer(uint32_t id)
{
    ModelStopDeformer(model.get(), ModelSequenceId{id});
}

void CharView::SetLayerPosition(uint32_t id, float part)
{
    ModelSetDeformerPhase(model.get(), ModelSequenceId{id}, part);
}

// --- Each frame ---

void CharView::ApplyNewSequence(bool wasDrawn)
{
    if (!restartsSequence && !hasNewSequence)
        return;
    const uint32_t playFlags = animKind == ANIM_NONE ? 0 : AnimKindGet(animKind).playFlags;
    if (restartsSequence && sequence.index >= 0)
        ModelPlaySequenceIndex(model.get(), static_cast<uint32_t>(sequence.index),
                               playFlags | (wasDrawn ? 0u : MODEL_PLAY_AT_ONCE));
    if (hasNewSequence)
    {
        isLooping = !(playFlags & MODEL_PLAY_ONCE);
        CancelTriggers<AtSequenceEnd>();
        CancelTriggers<AtStep>();
        if (AvMapIsTown() ? isOwn : isPartyMember)
            for (const auto& [foot, event] : {std::pair(0u, EVENT_LEFT_STEP), std::pair(1u, EVENT_RIGHT_STEP)})
                if (const float time = AvSeqGetEventTime(model.get(), sequence.index, event); std::isfinite(time))
                    ScheduleTrigger(time, AtStep{{}, foot});
        ScheduleTrigger(sequenceSeconds / animScale, AtSequenceEnd{{}, animKind});
    }
    restartsSequence = hasNewSequence = false;
}

// One looks past companions, as past trees. Foes are what one wants to see, unless the eye is in them.
bool CharView::IsInTheWay() const
{
    if (isViewAgent)
        return false;
    constexpr float WIDTH = 1.5f, LYING = 0.2f;     // of the cylinder: arms and beasts are longer
    const Cylinder body = {WIDTH * Radius(), position.z - (isDead ? LYING : 1) * Height(), position.z};
    const AvCamera& camera = AvManagerGetCamera();
    const MapSightLine sight(camera.eye, camera.target);
    const auto meets = [&](const Vec3& line)
    {
        float distance = std::sqrt(Vec3LengthSquared(line));
        return distance > 0 && HitCylinder(camera.eye, line / distance, body, distance);
    };
    if (std::ranges::any_of(sight.LinesToNearPlane(), meets))
        return true;
    const bool isFoe = allegiance == Allegiance::ENEMY || allegiance == Allegiance::ANIMAL;
    const bool isBehind = Vec3Dot(Centre() - sight.eye, sight.direction) > sight.length;
    return !isFoe && !isBehind && std::ranges::any_of(sight.LinesToBody(), meets);
}

void CharView::CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models)
{
    constexpr float MAY_HIDE = 0.5f;     // seconds: they go past, and stay where the player stands
    m_cover.Update(IsInTheWay(), seconds, MAY_HIDE);
    Fade(m_cover.opacity);
    const float step = seconds * animScale;
    if (!model || !ED_CHECK(step >= 0 && step < LONGEST_FRAME))
        return;
    if (isPerson && !formComposite && !CompositePlayerIsDressed(static_cast<HCompositePlayer>(composite.get())))
        isCulled = true;     // who comes with a crowd
    ApplyNewSequence(std::exchange(m_wasDrawn, !isCulled));
    const bool isPosed = UpdateShadow(isCulled, seconds);
    ModelAnimate(model.get(), isCulled ? nullptr : &models, isPosed ? 0 : step);
    if (isCulled)
        return;
    flags |= AV_DRAWN;
    DrawBar(models);
    if (!std::exchange(m_hasBeenDrawn, true))
        ShowEffects();
}
