#include "AgentView/AvCharInt.h"

#include "AgentView/AvFiles.h"
#include "AgentView/AvGhost.h"
#include "AgentView/AvSound.h"
#include "Engine/Map/Map.h"
#include "Model/ModelLocation.h"
#include "Model/ModelMaterial.h"

#include <algorithm>

namespace
{
constexpr ModelSequenceId RIPPLE_STILL{0xC45A93E0}, RIPPLE_MOVES{0x58EF8DB8};
constexpr float SUBMERGED_DEPTH = 24;

constexpr ModelLocationId FEET[] = {MODEL_LEFT_FOOT, MODEL_RIGHT_FOOT};
constexpr MapId MAP_WITHOUT_SPLASHES{677};

// What one walks on, as MapGetSurfaceKind tells it. Sounds know a quarter of it.
enum Surface : uint32_t
{
    SURFACE_GROUND = 4,
    SURFACE_FLOOR = 12,
    SURFACE_SHALLOW = 32,
    SURFACE_DEEP = 36
};
struct Dust
{
    uint32_t surface;
    FileId file;
};
constexpr Dust DUST[] = {{SURFACE_GROUND, FILE_DUST}, {44, FILE_DUST_SNOW}, {24, FILE_DUST_SAND}, {48, FILE_DUST_ASH}};
constexpr float DUST_AHEAD = 0.06f;     // seconds of the way

// What a model is made of, as its file tells it, and as sounds know it.
struct Material
{
    ModelMaterial is;
    AvMaterial sounds;
};
constexpr Material MATERIALS[] = {
    {MODEL_OF_FUR, MATERIAL_FUR},     {MODEL_OF_LEATHER, MATERIAL_LEATHER}, {MODEL_OF_IRON, MATERIAL_IRON},
    {MODEL_OF_STONE, MATERIAL_STONE}, {MODEL_OF_BONE, MATERIAL_BONE},       {MODEL_OF_METAL, MATERIAL_METAL},
    {MODEL_OF_WOOD, MATERIAL_WOOD},   {MODEL_OF_ICE, MATERIAL_ICE},         {MODEL_OF_SCALES, MATERIAL_SCALES}};

// Those who watch a match see it so of whomever they follow. The dead may follow somebody, too, and lie there all the same.
bool IsSeenAsOwn(const CharView& view)
{
    return view.isOwn || (view.isViewAgent && g_avServices.isObserving && g_avServices.isObserving());
}
}

// --- What the server says of its state ---

void CharView::OnStateFlags(uint32_t newFlags)
{
    const uint32_t changed = data.stateFlags ^ newFlags;
    if (changed & CHAR_MARKED)
        (newFlags & CHAR_MARKED ? ModelEffectAdd : ModelEffectRemove)(model.get(), EFFECT_MARKED);
    if (changed & CHAR_DEAD)
        newFlags& CHAR_DEAD ? Die() : Rise();
    if (changed & CHAR_POSES)
        newFlags& CHAR_POSES ? PlayKind(ANIM_ENTER_POSE) : ApplyPose(false);
    if (changed & CHAR_STANDS_2)
        PlayKind(newFlags & CHAR_STANDS_2 ? ANIM_ENTER_2 : ANIM_LEAVE_2);
    if (changed & CHAR_STANDS_3)
        PlayKind(newFlags & CHAR_STANDS_3 ? ANIM_ENTER_3 : ANIM_LEAVE_3);
    data.stateFlags = newFlags;
    if (changed & (CHAR_WEAPON_DISPLAY | CHAR_DEAD))
        RefreshWeaponDisplay();
    if (changed & (CHAR_WEAPON_DISPLAY | CHAR_SHEATHED))
        RefreshSheath();
    if (changed & CHAR_LINKED)
        newFlags& CHAR_LINKED ? LinkState() : RemoveLink(LINK_STATE);
    if (changed & CHAR_TOLD_STATES)
        GameShow(AgentStateChanged{agent, newFlags & CHAR_TOLD_STATES, changed & CHAR_TOLD_STATES});
}

void CharView::Die()
{
    for (CharMeter& meter : data.meters)
        meter.adjusted = meter.adjustRate = 0;
    if (allegiance != Allegiance::FRIEND)
        AvSelectOnViewRemoved(agent, true);
    RemoveLinks(false, LINK_AURA);
    EndFlash();
    if (player == PlayerId{})
        for (uint32_t slot = 0; slot < 2; ++slot)
            ClearWeaponSlot(slot);
    isWaiting = false;
    isDeathPending = true;
    AvGhostEnd(AvGhostFindForAgent(agent));
}

// The fall begins once nothing else is to be done.
void CharView::CompleteDeath()
{
    isDeathPending = false;
    LeaveCombatStance(false);
    const bool liesAlready = std::exchange(isDead, true);
    Refilter();
    FlushActions();
    SetLies(true);
    if (liesAlready)
    {
        PlayKind(ANIM_DEAD);
        OnDeathDone(0);
    }
    else
        PlayKind(ANIM_DYING);
    UpdateName();
}

void CharView::OnDeathDone(float shadowFade)
{
    FinishActions();
    if (IsSeenAsOwn(*this))
        GameShow(OwnDied{});
    FadeShadow(shadowFade);
}

// The server says that it has been dead for a while.
void CharView::SetDead(bool isNowDead)
{
    isDead = isNowDead;
    SetLies(isNowDead);
    Refilter();
}

void CharView::Rise()
{
    if (Health() != 0)
        AvLogCodedPrintf(LOG_FAILURE, Name(), u"Health non-zero on resurrect");
    isDead = isDeathPending = false;
    if (player == PlayerId{} && g_avServices.getEquipment)
        for (uint32_t slot = 0; slot < 2; ++slot)
            EquipItem(slot, g_avServices.getEquipment(agent, slot));
    LinkAnew();
    SetLies(false);
    Refilter();
    FadeShadow(0);
    PlayKind(ANIM_RISE);
    ScheduleIdleVariation();     // its death has ended them
    if (IsSeenAsOwn(*this))
        GameShow(OwnRose{});
    UpdateName();
}

// --- Water ---

void CharView::UpdateWater()
{
    const uint32_t kind = MapGetWaterKind();
    const float level = MapGetWaterLevel();
    const bool isIn = MapIsLoaded() && position.z > level;
    isSubmerged = isIn && position.z > level + SUBMERGED_DEPTH;
    if (std::exchange(isInWater, isIn) == isIn)
        return;
    if (!isIn)
        AvGhostEnd(AvGhostFindForAgent(agent));
    else if (isViewAgent && kind < std::size(FILE_RIPPLES))
    {
        SpawnEffect(FILE_SPLASHES[kind]);
        const ModelSequenceId ripple = animFlags & ANIM_MOVES ? RIPPLE_MOVES : RIPPLE_STILL;
        SpawnEffectAt(FILE_RIPPLES[kind], {}, static_cast<uint32_t>(ripple), INFINITY, GHOST_ON_WATER);
    }
}

void CharView::MoveOnWater(bool isMoving)
{
    if (isInWater)
        AvGhostPlay(AvGhostFindForAgent(agent), isMoving ? RIPPLE_MOVES : RIPPLE_STILL);
}

// --- Steps ---

void CharView::Footstep(uint32_t foot)
{
    const PathPos place = {position.x, position.y, plane};
    const bool splashes = isInWater && !(g_avServices.getMap && g_avServices.getMap() == MAP_WITHOUT_SPLASHES);
    uint32_t surface = !splashes ? MapGetSurfaceKind(place) : isSubmerged ? SURFACE_DEEP : SURFACE_SHALLOW;
    if (const auto dust = std::ranges::find(DUST, surface, &Dust::surface); isViewAgent && dust != std::end(DUST))
    {
        const Vec2 ahead = FlatVelocity() * DUST_AHEAD;
        AvCharSpawnAtPoint(dust->file, position + Vec3{ahead.x, ahead.y, 0}, 0);
    }
    if (surface < SURFACE_GROUND)
        surface = plane ? SURFACE_FLOOR : SURFACE_GROUND;
    // In a long frame there may be several: together they would sound like one that is as loud as all.
    if (const AvTrigger* next = FindUnfiredTrigger<AtStep>(); !next || next->Left() > 0)
    {
        AvSoundPlayMaterial(model.get(), foot, surface / 4, IdNumber(data.primaryProfession), position, isViewAgent);
        AvSoundPlayStep(foot, MaterialFlags(3) | MaterialFlags(2), position, isViewAgent);
    }

    const std::optional<Vec3> sole =
        HasFlag(AV_NO_GROUND) ? std::nullopt : AvUtilGetLinkLocation(model.get(), FEET[foot & 1]);
    AvFootprintAdd(place, sole.value_or(position), facing, ModelGetScale(model.get()), Sex() == 1 ? foot : 2 + foot);
}

uint32_t CharView::MaterialFlags(uint32_t slot) const
{
    const uint32_t is = isPerson ? CompositeGetSlotFlags(composite.get(), slot) : ModelGetFileFlags(model.get());
    uint32_t materials = 0;
    for (const Material& each : MATERIALS)
        if (is & each.is)
            materials |= each.sounds;
    return materials ? materials : MATERIAL_CLOTH;
}
