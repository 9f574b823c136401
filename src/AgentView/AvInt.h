// What the modules of the agent view share.
//
// Each agent that can be seen has one view, which the manager owns and finds by the agent's id. Views end when their agent
// goes: whatever lasts longer than a frame keeps the id. Heights are z values and grow downward.
#pragma once

#include "AgentView/AvServices.h"
#include "AgentView/AvTrigger.h"
#include "Base/rtl/Color.h"
#include "Base/rtl/Partition.h"
#include "Engine/Map/MapOverlay.h"
#include "Events/AgentEvents.h"
#include "Events/GameShow.h"
#include "Graphics/Core/GrBound.h"
#include "Text/Const/ConstMission.h"

#include <memory>

enum AvFlags : uint32_t
{
    AV_NO_GROUND = 0x1,       // the last question for the ground found none
    AV_DRAWN = 0x2,           // in this frame
    AV_TRANSLUCENT = 0x4,     // by itself, not for its distance
    AV_NEAR_CURSOR = 0x8,
    AV_HIGHLIGHTED = 0x10,     // under the mouse
    AV_NEAR = 0x20,            // the view point
    AV_LIES = 0x40,            // flat on the ground, as the dead do
    AV_SELECTED = 0x80,
    AV_SECONDARY = 0x100,
    AV_HIDDEN = 0x200,
    AV_TAGGED = 0x400,     // by the filter for all
    AV_NO_NEAR_TAG = 0x800,
    AV_TAGGED_NEAR = 0x1000,     // by the filter for those who are near
    AV_TURNS_LEFT = 0x2000,
    AV_TURNS_RIGHT = 0x4000,
    AV_OWN_FLAGS = 0x8000     // from here on each kind of view has its own
};

constexpr float AV_RANGE = 5000;     // what is further away isn't shown

// What is written over an agent. Without a name there is no tag.
struct AvTag
{
    CodedText name;
    bool isFull = false;     // also when it is only shown since it is near
    uint32_t color = 0, nearColor = 0, font = 0;
};
struct AvTagDetail
{
    CodedText text;
    uint32_t color = 0, font = 0;
};

// The ring on the ground under a selected agent.
enum class AvRingStyle : uint32_t
{
    TURNING = 0,
    DOUBLE = 1,
    PLAIN = 2
};
struct AvRing
{
    uint32_t color = 0;
    AvRingStyle style = AvRingStyle::PLAIN;
};

class IAgentView : public AvTriggered
{
public:
    IAgentView(AgentId agent, AvKind kind);
    IAgentView(const IAgentView&) = delete;
    IAgentView& operator=(const IAgentView&) = delete;
    virtual ~IAgentView();

    virtual AvRing GetSelectionRing(bool isPrimary) const;
    virtual AvTag GetTagInfo(AvTagDetail* detail) const;     // the detail only when somebody asks for it
    virtual void Update(float seconds);
    virtual void Reset() {}     // does at once all that waits
    virtual bool HitTest(const Vec3& origin, const Vec3& direction, float& distance) const;     // lowers the distance
    virtual void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) = 0;
    virtual std::optional<float> MatchesFilter(uint32_t filter) const;     // how much less than others, from 0

    // --- Its model and place ---
    void SetModel(HModel model);     // it keeps a handle of its own
    void DetachModel();              // which may be in this frame's list
    void SetScale(float scale, bool changesModel);
    void SetLies(bool lies);
    void Fade(float most = 1);     // with the distance, while models are collected
    Vec3 GetAttachPoint(ModelLocationId location) const;
    Vec3 GetVelocity();
    Vec3 Centre() const { return {position.x, position.y, position.z - Height() / 2}; }
    float Radius() const { return cylinders[MODEL_CYLINDER_SELECTION].x; }
    float Height() const { return cylinders[MODEL_CYLINDER_SELECTION].y; }
    void NoteReach();     // while models are collected
    bool HitModels(const Vec3& origin, const Vec3& direction, float& distance) const;
    bool MayHitModels(const Vec3& origin, const Vec3& direction, float distance) const;
    bool IsNearRay(const Vec3& origin, const Vec3& direction, float range, float tolerance) const;
    const Vec2& FlatVelocity() const { return velocity; }     // smoothed
    uint8_t Opacity() const { return opacity; }

    // --- How it is marked. Tags follow the flags. ---
    void SetFlag(uint32_t mask, bool on);
    bool HasFlag(uint32_t mask) const { return flags & mask; }
    void Refilter();
    void RefreshTag();
    void TellTag();     // to who hasn't heard of it
    void SetHighlight(bool on);
    void SetSelected(bool on);
    void SetSecondaryMark(bool on) { SetFlag(AV_SECONDARY, on); }

    // --- What rises from it; nothing from one that is far or hidden ---
    void FloatText(uint32_t kind, CodedText text, uint32_t color, uint32_t font, bool isQuick) const;
    void FloatValue(uint32_t kind, AgentId source, int32_t amount) const;
    void FloatSkill(uint32_t kind, SkillId skill, AgentId source, int32_t amount) const;
    void FloatMessage(uint32_t kind, CodedText text, uint32_t color, uint32_t font) const;

    const AgentId agent;
    const AvKind kind;
    uint32_t flags = 0;
    Owned<HModel> model;
    Vec3 position;
    float reach = 0;            // of all that can be met of it, as it was drawn last
    uint32_t triangles = 0;     // then
    uint32_t plane = 0;
    Vec2 facing = {1, 0};
    float scale = 1;
    uint8_t opacityLevel = 255;     // what fading goes up to

    // For the manager.
    PartitionEntry place;
    ListLink inList, inCycle;

protected:
    void PlaceModel();

    struct Cylinder
    {
        float radius, top, bottom;     // heights in the world
    };
    bool HitCylinder(const Vec3& origin, const Vec3& direction, const Cylinder& cylinder, float& distance) const;

private:
    bool Turn(float seconds);
    bool Follow();
    float GroundZ(const PathPos& point);
    void ShowRing(bool isPrimary);
    void TagChanged(uint32_t formerFlags, bool isForced);
    bool CanFloat() const;

    Vec2 cylinders[3];     // radius and height, as large as it is
    float facingAngle = 0;
    Vec3 groundNormal = {0, 0, -1};
    float groundZ = 0;
    std::optional<PathPos> groundPoint;     // where that was asked
    Vec2 velocity;                          // smoothed
    uint8_t opacity = 255;
    Owned<HMapOverlay> ring;
};

// --- Manager ---

struct AvCamera
{
    Vec3 eye, target, direction = {1, 0, 0};
    Vec2 heading = {1, 0};     // the horizontal direction, with length 1
};

void AvManagerStart();
void AvManagerStop();
bool AvManagerTakes(AgentId agent);     // servers name others, too, and some before there is a map
IAgentView& AvManagerAddView(std::unique_ptr<IAgentView> view);
void AvManagerRemoveView(IAgentView& view);
IAgentView* AvManagerFindView(AgentId agent);     // or null
IAgentView* AvManagerFindKind(AgentId agent, AvKind kind);
void AvManagerUpdate(float seconds);
AvCollected AvManagerCollectModels(std::vector<HGrModel>& models, float seconds);
void AvManagerReleaseLater(Owned<HModel> model);

// Walks all views by the ids of their agents. What is added or removed on the way is no trouble.
size_t AvManagerCount();
template <typename Proc>
void AvManagerForEach(Proc proc)
{
    for (size_t id = 0; id < AvManagerCount(); ++id)
        if (IAgentView* view = AvManagerFindView(AgentId(static_cast<uint32_t>(id))))
            proc(*view);
}

void AvManagerSetViewAgent(AgentId agent);
void AvManagerSetViewMarker(uint32_t marker, const PathPos& place);
const Vec3& AvManagerGetViewPoint();
void AvManagerSetViewPoint(const Vec3& point);
const AvCamera& AvManagerGetCamera();
uint32_t AvManagerGetCameraMode();
bool AvManagerIsObserving();     // somebody else, or a place
void AvManagerSetCinematic(bool on);
bool AvManagerAgentsShown();
bool AvManagerIsVisible(const IAgentView& view);     // in this frame

// Party members who fight; music knows.
void AvManagerLockPush();
void AvManagerLockPop();
bool AvManagerIsLocked();

// --- Locations of models: the first, or so many; nothing when there are fewer ---

std::optional<Vec3> AvUtilGetLinkLocation(HModel model, ModelLocationId id);
bool AvUtilGetLinkLocations(HModel model, ModelLocationId id, std::span<Vec3> positions);

void AvUtilPlace(HModel model, const Vec3& position, const Vec2& facing, const Vec3& up);     // leaning, if need be

// The texture of the first of these slots that has one, as its file has it; null without any.
Owned<HGrTexture> AvUtilRestoreTexture(HModel model, std::initializer_list<uint32_t> slots);
void AvUtilTint(HGrTexture texture, const ColorAdjust& tint);     // null: nothing

// --- Selection ---

void AvSelectStart();
void AvSelectStop();
void AvSelectUpdate(float seconds);
void AvSelectOnViewCreated(AgentId agent);
void AvSelectOnViewRemoved(AgentId agent, bool isCharacter);
void AvSelectRefreshAgent(AgentId agent);     // whether it may be selected, and how, has changed
void AvSelectHideSave(bool hides);
Owned<HMapOverlay> AvSelectRingCreate(AvRingStyle style, float radius);
void AvCycleForget(IAgentView& view);

// --- The map that is played ---

enum class AvInstanceKind : uint32_t
{
    TOWN = 0,
    MISSION = 1,
    NONE = 2     // while no map is shown
};
AvInstanceKind AvMapGetInstanceKind();
uint32_t AvMapGetType();      // the kind of mission
uint32_t AvMapGetFlags();     // of its row in the table of maps
inline bool AvMapIsTown()
{
    return AvMapGetInstanceKind() != AvInstanceKind::MISSION;
}
inline bool AvMapHasTeams()
{
    return AvMapGetFlags() & MISSION_HAS_MATCHES;
}

// --- Start, frame and end of the other modules ---

void AvMapStartup();
void AvMapShutdown();
void AvTrailStart();
void AvTrailMark(const Vec2& point);     // the own character has been there
void AvTrailStop();
constexpr uint32_t AV_DECAL_KINDS = 2;     // one for minutes, one for seconds
void AvDecalAdd(uint32_t kind, const PathPos& place, const Vec2& direction);
void AvDecalStartup();
void AvDecalUpdate(float seconds);
void AvDecalShutdown();
void AvFootprintStartup();
void AvFootprintCollect(std::vector<HGrModel>& models, float seconds);
void AvFootprintShutdown();
void AvFootprintAdd(const PathPos& place, const Vec3& foot, const Vec2& facing, float scale, uint32_t side);
void AvFlagShutdown();
void AvItemViewAgentChanged();               // whose items are tagged depends on it
void AvItemPickupReached(AgentId taker);     // what it takes is gone from the ground
void AvItemReleaseDrops(AgentId source);     // what it held back falls
void AvItemUpdate();
void AvItemShutdown();
void AvMannequinCollect(std::vector<HGrModel>& models, float seconds);
void AvMannequinShutdown();
