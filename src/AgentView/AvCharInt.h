// Characters: what is known of each, whether or not it is seen, and the view of one that is.
#pragma once

#include "AgentView/AvAnim.h"
#include "AgentView/AvCharQueue.h"
#include "AgentView/AvGhost.h"
#include "AgentView/AvShadow.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Engine/Map/MapFade.h"
#include "Messages/ItemType.h"

#include <cmath>
#include <optional>

// --- Records: they outlive the views ---

// What windows are told of.
constexpr uint32_t CHAR_TOLD_STATES = CHAR_AFFLICTED | CHAR_DEAD | CHAR_BLESSED | CHAR_CURSED | CHAR_SHEATHED;

constexpr uint32_t EFFECT_MARKED = 3;     // of models

struct CharMeter
{
    float rate = 0;     // of the value, a second
    float adjustRate = 0;
    float value = 1;          // the fraction that the server told
    float adjusted = 1;       // with what the client has done to it since
    uint32_t maximum = 0;     // points

    void Tick(float seconds);
    void SetMaximum(uint32_t points);
    float Adjust(float change);     // answers how much of the change there was room for
};
enum CharMeterIndex : uint32_t
{
    METER_ENERGY = 0,
    METER_HEALTH = 1,
    METERS = 2
};

class CharView;

struct CCharData
{
    GuildId guild{};
    ProfessionId primaryProfession{}, secondaryProfession{};
    uint8_t level = LEVEL_UNKNOWN;
    uint8_t teamColour = 0;
    uint8_t pose = 0;     // stays when the record is reset
    CharMeter meters[METERS];
    uint32_t stateFlags = 0;

    void Reset();
    void SetStateFlags(uint32_t flags);     // the dead have no meters that move
    void SetMaximum(uint32_t meter, uint32_t maximum);
    CharMeterDisplay Display(uint32_t meter) const;
};

// Servers name others, too.
inline bool AvIsSomebody(AgentId agent)
{
    return agent != AgentId{} && IdNumber(agent) < AGENT_IDS_END;
}
CCharData& AvCharGetRecord(AgentId agent);             // made when there is none; the agent must be somebody
const CCharData* AvCharFindRecord(AgentId agent);      // or null
void AvCharSetView(AgentId agent, CharView* view);     // who shows it, or null: changes are told there, too
void AvCharTickRecords(float seconds);
void AvCharDataShutdown();

// --- What is shown with a character ---

// The bar over its head, and the marker of the target.
class CharHealthBar
{
public:
    CharHealthBar();

    void SetFraction(float newFraction);
    void SetMode(uint32_t newMode);     // the frame around it; 1: of who is pointed at or chosen
    void SetColour(uint32_t color);
    void Draw(const Vec3& top, bool isChosen, bool isTarget, std::vector<HGrModel>& models);

private:
    void Fill();

    Owned<HGrDynaset> m_quads;
    Owned<HGrModel> m_bar, m_marker;
    float m_fraction = 1;
    uint32_t m_mode = 0;
};

// Models at places of the character's own.
enum LinkKind : uint32_t
{
    LINK_ARROW = 0,     // before it leaves the bow
    LINK_AURA = 1,      // by the aura's number; weapons of gestures
    LINK_MAP_TYPE = 2,
    LINK_BANG = 3,     // by the mark's number
    LINK_BOTH_HANDS = 4,
    LINK_GESTURE = 5,
    LINK_STATE = 6,     // while the character is CHAR_LINKED
    LINK_WEAPONS = 7,
    LINK_LEFT_HAND = 8,
    LINK_RIGHT_HAND = 9,
    LINK_SHIELD_ARM = 10,
    LINK_KINDS = 11
};
struct CharLink
{
    LinkKind kind;
    uint32_t key;
    bool isFading;     // until its particles are gone
    Owned<HModel> models[2];
};
enum CharLinkFlags : uint32_t
{
    LINK_ONCE = 0x1,        // nothing when there is one already
    LINK_UNLOADED = 0x2     // also when the file must be fetched first
};

// --- Views ---

class CharView final : public CharQueue
{
public:
    CharView(AgentId agent, DefinitionId definition, Allegiance allegiance, PlayerId player);
    ~CharView() override;

    AvRing GetSelectionRing(bool isPrimary) const override;
    AvTag GetTagInfo(AvTagDetail* detail) const override;
    void Update(float seconds) override;
    void BeginDeeds();
    bool HitTest(const Vec3& origin, const Vec3& direction, float& distance) const override;
    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override;
    std::optional<float> MatchesFilter(uint32_t filter) const override;
    bool IsChosenBy(uint32_t filter) const;     // whether it matches at all
    void OnAllShown() override;

    // --- What it does, and what happens to it (AvCharAction.cpp, AvCharEvent.cpp) ---
    void Run(const CharAction& action) override;
    void Land(const CharAction& action) override;
    void Show(const CharEvent& event, const QueuedAction* cause) override;
    void OnTrigger(AvTrigger& trigger) override;
    void Reset() override;
    void React(AgentId target, uint32_t reactionFlags) override;
    void EnterCombatStance() override;
    void LeaveCombatStance(bool fromTrigger);
    void HitReaction(CharView& target, uint32_t reactionFlags, uint32_t cause);
    void ImpactEffect(AgentId source, uint32_t style);
    void Flinch(bool isStrong);
    void Launch(const ActLaunch& action);
    void Flash();     // for a moment, from a wound
    void EndFlash();

    // --- Model and equipment (AvCharModel.cpp) ---
    const CharDefinition& Definition() const;
    uint32_t Sex() const;     // as appearances tell it
    void RebuildModel();
    void RebuildDressed();                                    // the model, and what the character holds and wears
    void RefreshAppearance();                                 // all of these, and it looks at itself
    void RefreshAppearanceLater() { isLookStale = true; }     // once a picture, however often a server wants it
    void RefreshStaleLook();
    void UpdateResolution();
    void TransformInto(DefinitionId form);
    void RevertForm();
    AvModelCopy CopyModel() const;
    void EquipItem(uint32_t slot, ItemId item);
    void ClearWeaponSlot(uint32_t slot);
    void SetWeapons(ItemId main, ItemId off);
    void SetSlotItem(uint32_t slot, ItemId item);
    void RefreshWeaponDisplay();
    void RefreshSheath();
    void UpdateEmblem();
    void ShowEffects();     // all that were set before the model was whole
    void SetEventGlow(uint32_t glow);
    void SetEmblemShown(bool isShown);

    // --- Movement (AvCharAnim.cpp). Wanted durations are seconds; without one a sequence plays as it is. ---
    AnimSequence Lookup(AnimKind kind) const;
    const CharAnimTable* AnimTable() const { return formAnimTable ? formAnimTable.get() : animTable.get(); }
    uint32_t Priority() const;     // of what plays
    void PlayKind(AnimKind kind, const AnimSequence& sequence, float wanted = INFINITY);
    void PlayKind(AnimKind kind, float wanted = INFINITY) { PlayKind(kind, Lookup(kind), wanted); }
    void PlayHeld(AnimKind kind, const AnimSequence& held);     // what it was about to do
    void SetSequence(const AnimSequence& sequence, float wanted = INFINITY);
    AnimSequence FindAgain(const AnimSequence& chosen) const;
    AnimKind MovementKind() const;
    AnimKind IdleKind() const;
    AnimKind ChooseBaseKind() const;
    bool UsesOnTheWay() const;     // a skill that takes no movement from whoever walks
    void RunOff();                 // what it did gives way to steps
    void PlayBaseKind() { PlayKind(ChooseBaseKind()); }
    void ScheduleIdleVariation();

    // A blow that lands in the middle of its interval. Whoever shoots has other action flags.
    struct Blow
    {
        AnimKind kind;
        AnimSequence sequence;
        bool isSecondWeapon;
        float interval;
        uint32_t streak;
        uint8_t flags, releaseFlags;     // streaks of what it throws; the second one that of bows and lures
    };
    struct BlowTimes
    {
        float duration, hit;
        uint8_t flags;
    };
    BlowTimes PlayTimedAttack(const Blow& blow);
    void StartStreak(uint32_t streak, float seconds);
    Owned<HModel> WeaponModel() const;     // itself, when its hands are empty; null before it was seen
    void Knockdown(float seconds);
    void ApplyPose(bool isHeld);

    void OnSequenceEnd(AnimKind kind);
    void OnHeldAttack(const AtHeldAttack& held);
    void OnHeldSkill(const AtHeldSkill& held);
    void OnIdleVariation();
    void GetUp(float seconds);

    bool PlayScriptSequence(uint32_t sequence, bool holds, uint32_t variant);
    void StopScriptSequence();
    void AddLayer(uint32_t sequence, bool isOnce);
    void RemoveLayer(uint32_t sequence);
    void SetLayerPosition(uint32_t sequence, float part);
    bool PlaySound(FileId file, uint32_t soundFlags);     // not while another plays
    void StartSpeech(HSound sound);
    void StopSpeech();

    // --- Links and effects (AvCharLink.cpp, AvCharEffect.cpp) ---
    bool AttachLink(LinkKind kind, uint32_t key, FileId file, float linkScale, uint32_t linkFlags);
    void RemoveLink(LinkKind kind, uint32_t key = 0);
    void RemoveLinks(bool isImmediate, LinkKind kept = LINK_KINDS);     // all others
    void FinishLinkRemoval(uint32_t kind, uint32_t key);
    void LinkMapType();     // what all players have on some maps
    void LinkAnew();        // all that hangs there by itself, once the model is another one
    void ShowBang(uint32_t number);
    void HideBangs();
    void LinkState();
    void LinkGestureAura();
    bool LinkGestureWeapon();     // these two only for some professions
    bool SpawnSpirit();
    void EndSpirit();
    void EndGesture();     // with its links and its spirit
    void SpawnEffect(FileId file, AgentId aim = {});
    void SpawnEffectAt(FileId file, AgentId aim, uint32_t id, float seconds, uint32_t ghostFlags);
    void SpawnFollowing(FileId file, uint32_t ghostFlags);     // as large as it is

    // --- State, water, steps (AvCharState.cpp) ---
    void OnStateFlags(uint32_t newFlags);
    void SetDead(bool isNowDead);     // it has been so for a while
    void UpdateWater();
    void Footstep(uint32_t foot);
    uint32_t MaterialFlags(uint32_t slot) const;

    // --- Values, names and the bar (AvChar.cpp, AvCharBar.cpp) ---
    void SetAllegiance(Allegiance newAllegiance);
    void SetLevel(uint32_t level);
    void SetProfessions(ProfessionId primary, ProfessionId secondary);
    void SetGuild(GuildId guild);
    void SetTeamColour(uint32_t color);
    void UpdateName();     // its colour has changed, which the bar and the ring have, too
    void SetPoseIndex(uint32_t pose);
    void SetAttackTiming(float interval, float speed);
    ProfessionId GetProfession(uint32_t index) const;
    float Health() const;
    void SetViewAgent(bool on);     // whether the player looks from there
    void UpdatePartyMember();
    uint32_t GetNameColour(bool isDetail) const;
    CodedText Name() const;
    CodedText GetNameText() const;     // with its guild, or that it is dead
    void ShowDamage(AgentId source, float change, float applied, uint32_t cause, bool heals);
    void FadeTo(float target, uint32_t milliseconds);

    const DefinitionId definition;
    const PlayerId player;     // or none
    Allegiance allegiance;
    CCharData data;     // as it is shown: events change it when they get there
    uint8_t markerByte = 0;

    // What it is now. The tag and the ring follow with Refilter and UpdateName.
    bool isOwn = false;     // the player's own character
    bool isViewAgent = false;
    bool isPartyMember = false;
    bool isInCombat = false;
    bool isLookStale = false;
    bool isDead = false, isDeathPending = false;
    bool isFlashing = false;
    std::optional<uint32_t> bang;     // the number of the mark over its head
    bool hasGestureLinks = false;
    bool isInWater = false, isSubmerged = false;
    bool hasTeamGlow = false, hasEventGlow = false, isEmblemHidden = false;

    // Movement
    AnimKind animKind = ANIM_NONE;
    uint32_t animFlags = 0;     // AnimFlags
    AnimSequence sequence;
    float sequenceSeconds = 1, animScale = 1;
    bool isLooping = false;
    bool restartsSequence = false, hasNewSequence = false;     // when models are collected
    std::optional<float> nextActivation;                       // seconds that the next skill takes
    float attackInterval = 1, attackSpeed = 1;
    Owned<HSound> gestureMusic;
    CharAnimTableRef animTable, formAnimTable;

    // Model and weapons
    Owned<HComposite> composite, formComposite;
    bool isPerson = false;             // its composite is a HCompositePlayer
    DefinitionId formDefinition{};     // or none
    float ownScale = 1;
    ItemId mainWeapon{}, offWeapon{};
    uint8_t mainWeaponType = ITEM_TYPE_NONE, offWeaponType = ITEM_TYPE_NONE;
    uint32_t stance = STANCE_NONE;
    uint8_t weaponClass = 0;     // how its blows sound

private:
    CompositeResolution Resolution() const;
    void UseModel(HModel made, float madeScale);
    void Dress(HCompositePlayer person, HModel made, const CharAppearance& wears);
    void SetStance(uint32_t newStance);
    void RemoveWeaponLinks();
    void Glow(uint32_t argb);

    bool GivesWayToSteps() const;
    void Move();
    void VaryIdle();
    void ApplyNewSequence(bool wasDrawnBefore);

    ModelLocationId LinkLocation(LinkKind kind, HModel linked, uint32_t index) const;
    void Unlink(const CharLink& link);
    bool Retire(CharLink& link);     // whether it can go at once
    template <typename Test>
    void RemoveLinksIf(Test test);

    void Die();
    void CompleteDeath();
    void OnDeathDone(float shadowFade);
    void Rise();
    void MoveOnWater(bool isMoving);

    void FollowSpeech();
    void ChangeGestureMusic(uint32_t gesture);     // or SEQUENCE_NONE
    bool IsMusicBeside() const;                    // of somebody else who dances
    void FadeStep(float seconds);
    void ShowOpacity(float opacity);
    bool IsInTheWay() const;
    void DrawBar(std::vector<HGrModel>& models);
    bool UpdateShadow(bool isCulled, float seconds);     // whether that has moved the model on
    void FadeShadow(float seconds);

    std::vector<CharLink> m_links;
    AvGhostId m_spirit{};
    CharHealthBar m_bar;
    Owned<HShadow> m_shadow;         // while it can be seen
    bool m_castsShadow = true;       // as its model's file says
    bool m_isShadowGone = false;     // with its death
    Owned<HSound> m_speech, m_lastSound;
    uint32_t m_gesture = SEQUENCE_NONE;     // of a player, with its music
    uint32_t m_eventGlow = 0;               // its colour, which lasts from model to model
    float m_opacity = 1, m_opacityRate = 0, m_opacityTarget = 1;
    MapFade m_cover;                 // while it hides the player
    bool m_hasBeenDrawn = false;     // with this model
    bool m_wasDrawn = false;         // in the last frame
};
CharView* AvManagerFindCharView(AgentId agent);     // or null

// --- Module ---

void AvCharStartup();
void AvCharShutdown();
void AvCharBarStartup();
void AvCharBarShutdown();
void AvCharAdvanceBob(float seconds);     // of the target's marker

// Effects. One whose file isn't there yet shows itself when it is.
FileId AvCharEffectFile(EffectId effect);
void AvCharSpawnAtPoint(FileId file, const Vec3& point, uint32_t ghostFlags, uint32_t color = 0, float scale = 0);
void AvCharProcessPendingGhosts();
void AvCharForgetEffects(AgentId agent);
void AvCharEffectShutdown();

// A line in the log that begins with somebody's name.
void AvLogCoded(uint32_t level, CodedText name, const char16_t* text);
template <typename... Args>
void AvLogCodedPrintf(uint32_t level, CodedText name, StrFormatW<Args...> format, Args... args)
{
    char16_t text[256];
    StrPrintfW(text, std::size(text), format, args...);
    AvLogCoded(level, name, text);
}
