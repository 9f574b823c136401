// Models: whatever stands, walks, flies or grows, each an instance of a model file.
//
// Each frame: ModelAdvanceTime, ModelViewChanged, then ModelAnimate for each model that may be seen, which puts what is to
// be drawn into a list for GrDeviceRenderModels. Models are linked to others at named locations, and go with them. Whoever
// gets a handle closes it. Game thread only.
#pragma once

#include "Base/rtl/File.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrMath.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

using HModel = HandleTo<struct MdlInstance>*;
constexpr uint32_t MODEL_KEY = HandleKey("mdl ");

// Ids that model files give, hashes mostly. Several locations, or sequences, of a model may share one.
enum class ModelLocationId : uint32_t     // a place where other models are linked
{
};
enum class ModelSequenceId : uint32_t     // a movement
{
};
constexpr ModelLocationId MODEL_LOCATION_NONE{0};

// --- Creation ---

enum ModelCreateFlags : uint32_t
{
    MODEL_ONLY_OWN_TEXTURES = 0x1,     // pieces are left out that need a texture which the model wasn't given
    MODEL_NO_IMPOSTOR = 0x2,           // never replaced by a picture, however far away
    MODEL_NO_AMBIENT_SOUNDS = 0x4,
    MODEL_INTERFACE_SOUNDS = 0x8,
    MODEL_FULL_DETAIL = 0x10,
    MODEL_READY_AT_ONCE = 0x20,     // doesn't wait for its textures, or fade in
    MODEL_SCENERY = 0x40,           // directional lights add only their second colour; larger impostors
    MODEL_NO_FOG = 0x80,
    MODEL_WRAPPED_LIGHT = 0x100     // as people have it
};

// A texture of its own for each slot, in place of those of the file; null: the file's.
constexpr uint32_t MODEL_SLOTS = 6;
using ModelSlotTextures = std::array<HGrTexture, MODEL_SLOTS>;

// Never null: what can't be loaded is a white prism.
HModel ModelCreate(const FileRef& file, const Vec3& position, uint32_t flags, const ModelSlotTextures& textures = {});
inline HModel ModelCreateDefault(const FileRef& file, const Vec3& position)
{
    return ModelCreate(file, position, 0);
}

// Only the skeleton: pieces are combined on it, as often as one likes. Each entry of fileFlags becomes that of its piece.
HModel ModelCreateSkeleton(const FileRef& file, const Vec3& position, uint32_t flags,
                           const ModelSlotTextures& textures = {});
void ModelCombineParts(HModel model, std::span<const char16_t* const> pieces, std::span<uint32_t> fileFlags = {});
void ModelCombinePartIds(HModel model, std::span<const FileId> pieces, std::span<uint32_t> fileFlags = {});

// True when the model can be created without a wait; else its file is fetched first.
bool ModelPreload(const FileRef& file);

// --- What it is ---

bool ModelIsLoaded(HModel model);                       // false: a white prism
bool ModelIsPosed(HModel model);                        // has been animated, so locations know their places
FileRef ModelGetFileName(HModel model);                 // holds as long as the model
uint32_t ModelGetSkeletonFlags(HModel model);           // ModelSkeletonFlags
uint32_t ModelGetFileFlags(HModel model);               // what it is made of, as its readers know
constexpr uint32_t MODEL_FILE_STAYS_OPAQUE = 0x40;      // one of these: on a map it may hide the player
float ModelGetDefaultScale(HModel model);               // for models that are attached to it
ModelLocationId ModelGetLinkLocation(HModel model);     // where it wants to be linked to another

// How the view treats a model.
enum ModelSkeletonFlags : uint32_t
{
    MODEL_ALWAYS_ANIMATED = 0x4,     // as a child, also while its location is off
    MODEL_PITCHES = 0x8,             // along the slope of the ground
    MODEL_FOLLOWS = 0x10,
    MODEL_FACES_TARGET = 0x20,
    MODEL_IN_WORLD = 0x40,     // as a child: goes with its parent, but never turns or grows with it
    MODEL_AT_ROOT = 0x80,      // as a child: takes its parent's place, not that of the location
    MODEL_IS_EFFECT = 0xF2     // any of these: drawn in fewer views
};

// Heights are upwards.
struct ModelCylinder
{
    float radius = 0;
    float top = 0;
    float bottom = 0;
    bool operator==(const ModelCylinder&) const = default;
};
constexpr ModelCylinder MODEL_DEFAULT_CYLINDER = {36, 72, 0};
enum ModelCylinderKind : uint32_t
{
    MODEL_CYLINDER_BODY = 0,
    MODEL_CYLINDER_SELECTION = 1,
    MODEL_CYLINDER_FOCUS = 2
};
ModelCylinder ModelGetBoundingCylinder(HModel model, uint32_t kind = MODEL_CYLINDER_BODY);

// What a portrait looks at; nothing when the model doesn't say.
struct ModelFocus
{
    Vec3 point;
    float radius;
};
std::optional<ModelFocus> ModelGetFocusPoint(HModel model);

// --- Locations and links. Lists are appended to. ---

void ModelEnumLinkLocations(HModel model, std::vector<ModelLocationId>& ids);
void ModelQueryLinkLocation(HModel model, ModelLocationId id, std::vector<Vec3>& positions,
                            std::vector<Vec3>* directions = nullptr);

enum ModelLinkFlags : uint32_t
{
    MODEL_LINK_ONCE = 0x1,              // leaves when its movement has ended
    MODEL_LINK_OWN_OPACITY = 0x2,       // else it fades with its parent
    MODEL_LINK_ALWAYS_MOVES = 0x4,      // also while the location is off
    MODEL_LINK_PLACED = 0x8,            // gets a position and directions of its own from the location
    MODEL_LINK_OWN_SEQUENCES = 0x10     // else it plays what its parent plays
};
// The parent holds the child from then on. False, and a line in the log, when that isn't possible.
bool ModelLink(HModel parent, ModelLocationId location, HModel child, uint32_t flags = 0);
void ModelUnlink(HModel parent, ModelLocationId location, HModel child);

// --- Placement ---

void ModelSetPosition(HModel model, const Vec3& position, const Vec3& forward);     // upright
void ModelSetLocation(HModel model, const Vec3& position);                          // not turned at all

// Of the rotation whose columns are side, forward and up, these are the rows y and z; maps store them. For whatever stands
// upright they equal the directions.
void ModelSetPositionUp(HModel model, const Vec3& position, const Vec3& rowY, const Vec3& rowZ);

// For what leans: the directions themselves, at right angles.
void ModelSetDirections(HModel model, const Vec3& position, const Vec3& forward, const Vec3& up);

float ModelGetScale(HModel model);
constexpr float MODEL_SCALE_END = 10000;
void ModelSetScale(HModel model, float scale);     // above 0, below MODEL_SCALE_END

// Into the world, as ModelSetPositionUp places a model.
GrMatrix ModelBuildPlacementMatrix(const Vec3& position, const Vec3& rowY, const Vec3& rowZ, float scale);

// --- Movement ---

enum ModelPlayFlags : uint32_t
{
    MODEL_PLAY_FROM_END = 0x1,
    MODEL_PLAY_AT_ONCE = 0x2,     // else it blends with what played before
    MODEL_PLAY_ONCE = 0x4,        // stays at the end; else it loops
    MODEL_PLAY_FROZEN = 0x8,
    MODEL_PLAY_GO_ON = 0x10     // doesn't begin anew when it plays already
};

// A model that lacks the sequence plays its fallback, or else its first one.
void ModelPlaySequence(HModel model, ModelSequenceId id, uint32_t flags);
void ModelPlaySequenceIndex(HModel model, uint32_t index, uint32_t flags);

// Plays a sequence for a while over the one that plays already. Times are seconds.
struct ModelOverlay
{
    float offset = 0;     // where it starts
    float duration = 0;
    float fadeIn = 0;
    float fadeOut = 0;
    float weight = 1;     // above 0, at most 1
};
void ModelPlaySequenceBlend(HModel model, uint32_t index, const ModelOverlay& overlay);

// Those with an id are neighbours.
struct ModelSequenceRange
{
    uint32_t first = 0;
    uint32_t count = 0;
};
ModelSequenceRange ModelFindSequences(HModel model, ModelSequenceId id);
void ModelEnumSequenceIds(HModel model, std::vector<ModelSequenceId>& ids);     // appended, in the model's order

struct ModelSequenceInfo
{
    ModelSequenceId id = {};
    float seconds = 0;
    uint32_t value = 0;
};
ModelSequenceInfo ModelQuerySequence(HModel model, uint32_t index);

// What happens in a sequence, such as a hit or a foot that touches the ground.
struct ModelSequenceEvent
{
    uint32_t key;
    float seconds;
};
std::span<const ModelSequenceEvent> ModelGetSequenceEvents(HModel model, uint32_t index);
void ModelEnumSequenceSounds(HModel model, uint32_t index, std::vector<const char16_t*>& names);     // appended

struct ModelSequenceFallback
{
    ModelSequenceId id;
    ModelSequenceId alternative;
};
void ModelSetSequenceFallbacks(std::span<const ModelSequenceFallback> fallbacks);     // once in a run

// Sequences that move only some bones, such as those of a mouth.
void ModelPlayDeformer(HModel model, ModelSequenceId id, float weight, uint32_t flags);
void ModelStopDeformer(HModel model, ModelSequenceId id);
void ModelSetDeformerPhase(HModel model, ModelSequenceId id, float part);     // 0 to 1

void ModelSetSoundSignal(HModel model, uint32_t signal, uint32_t value);     // to the scripts of all its sounds

// How many seconds its particles will still be there, and those of models linked to it. With `retire` nothing else of it is
// drawn any more, and no new ones come.
float ModelRetire(HModel model, bool retire);

// --- Appearance ---

void ModelSetOpacity(HModel model, uint8_t opacity);
void ModelSetRenderGroup(HModel model, uint32_t category);     // of GrModelSetCategory

struct ModelSlotTexture
{
    Owned<HGrTexture> texture;
    Owned<HGrTexture> mask;     // tells what takes the colour of dyes
};
ModelSlotTexture ModelGetTexture(HModel model, uint32_t slot);             // either may be null
void ModelSetTexture(HModel model, uint32_t slot, HGrTexture texture);     // null: the file's
void ModelRestoreTexture(HModel model, uint32_t slot);                     // undoes what was painted on it

// Up to four effects are active; those with the greatest ids win.
void ModelEffectAdd(HModel model, uint32_t effect);     // below 256
void ModelEffectRemove(HModel model, uint32_t effect);

// 0: the tint of effects, 1 and 2: points that lightning strikes from and to, 3: the colour of the whole model.
void ModelSetEffectColor(HModel model, uint32_t index, const GrVector4& color);

// Beyond it a picture stands for the model. 0: the file's; infinity: never.
void ModelSetImpostorDistance(HModel model, float distance);

// --- Frames ---

void ModelAdvanceTime(float seconds);

// Detail, billboards and impostors go by the current view. Pushing keeps it for later, as for a picture in a window.
void ModelViewChanged(const Vec3& eye, const Vec3& direction);
void ModelViewPush();
void ModelViewPop();

enum ModelAnimateFlags : uint32_t
{
    MODEL_ANIMATE_OPAQUE = 0x1,          // doesn't fade while its impostor takes over
    MODEL_ANIMATE_SAME_DETAIL = 0x2,     // another view of the same frame
    MODEL_ANIMATE_NO_PARTICLES = 0x4,
    MODEL_ANIMATE_UNSEEN = 0x8,     // isn't put into the list
    MODEL_ANIMATE_ONLY_PARTICLES = 0x10
};
// Appends what is to be drawn. Without a list the model only moves.
void ModelAnimate(HModel model, std::vector<HGrModel>* list, float seconds, uint32_t flags = 0);

uint32_t ModelSuspendImpostors(bool on);     // counts; answers how often
void ModelForceFullDetail(bool on);          // counts
void ModelSetWind(const Vec3& wind);         // for cloth

// Impostors need them; from when there is a device until it goes.
void ModelImpostorsCreate();
void ModelImpostorsRelease();

// Effects that all models share: files of the archive and, for models beside it, of a path.
void ModelEffectsInitialize(FileId file, const char16_t* path = nullptr);

// Maps with brighter textures, which are lit half as much.
void ModelSetLightingMode(bool on);
bool ModelGetLightingMode();

// While the map is drawn behind the loading screen nothing waits for textures. Counts.
void ModelSetLoadingDraw(bool on);

void ModelSetCacheHold(bool on);     // else the last model takes all cached data with it
void ModelCacheRelease();            // at the end of the program

// --- Collision. Meshes are numbered from 1. ---

// The height of the mesh below or above a point, as a z coordinate.
std::optional<float> ModelQueryCollisionHeight(HModel model, const Vec3& point, uint32_t mesh, float radius = 0);

// What of a mesh lies around a point, for marks on the ground.
struct ModelCollisionPatch
{
    Owned<HGrGeoset> geoset;     // in the world; null for nothing
    uint32_t hash = 0;
};
bool ModelBuildCollisionPatch(HModel model, const Vec3& point, uint32_t mesh, float radius,
                              ModelCollisionPatch& patch);     // whether it has changed

// The number of the mesh that is hit, or 0. Lowers the distance to the hit. The ray widens by the slope.
uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& direction, float slope, float& distance);

// --- Collision files, which tell of a model without loading it ---

// Null, and a line in the log, when there is none.
HFile ModelOpenCollisionData(const FileRef& file, FileError* error = nullptr);

enum ModelOutlineFlags : uint8_t
{
    MODEL_OUTLINE_BREAK = 0x1,     // no wall from here to the next point
    MODEL_OUTLINE_END = 0x2        // the last point of its chain
};
struct ModelOutlinePoint
{
    uint8_t part;          // 0: on the ground; the others can be switched
    uint8_t flags;         // ModelOutlineFlags
    uint8_t link;          // 0: a wall; else one can pass from here to the next point
    uint8_t otherPart;     // where that leads
    Vec3 position;
};
struct ModelExtent
{
    uint32_t kind;     // ModelCylinderKind
    ModelCylinder cylinder;
};
struct ModelFileInfo
{
    uint32_t fileFlags = 0;         // as ModelGetFileFlags
    uint32_t skeletonFlags = 0;     // ModelSkeletonFlags
    std::vector<ModelOutlinePoint> outline;
    std::vector<ModelExtent> extents;
};
ModelFileInfo ModelReadFileInfo(HFile collisionData);

// Solid shapes, each the space behind all of its planes.
enum ModelObstacleFlags : uint32_t
{
    MODEL_OBSTACLE_IN_STATE_1 = 0x1,     // only then, as the map sets it: gates open and close
    MODEL_OBSTACLE_IN_STATE_2 = 0x2,
    MODEL_OBSTACLE_LIGHT = 0x4,     // blocks only who asks for such, too
    MODEL_OBSTACLE_SOLID = 0x8
};
struct ModelObstacle
{
    uint32_t flags;     // ModelObstacleFlags
    std::vector<GrPlane> planes;
};
std::vector<ModelObstacle> ModelReadObstacleShapes(HFile collisionData);

// --- Ground cover, which is drawn by the hundred ---

// What one geoset and one texture show; no geoset for files that don't.
struct ModelCluster
{
    Owned<HGrGeoset> geoset;
    uint32_t texture = 0;     // of the list
    bool hasTexCoords = false;
    bool sways = false;
};
struct ModelClusters
{
    std::vector<ModelCluster> models;     // for each file
    std::vector<Owned<HGrTexture>> textures;
};
ModelClusters ModelClusterLoad(std::span<const char16_t* const> files);

// --- Displays for those who make content ---

enum class ModelMaterialDisplay : uint32_t
{
    NONE = 0,
    TEXTURE_LEVELS = 1,
    COMPLEXITY = 2
};
void ModelSetMaterialDisplay(HModel model, ModelMaterialDisplay display);

enum class ModelDiagnosticDisplay : uint32_t
{
    NONE = 0,
    OBSTACLES = 1,
    WALLS = 2,
    WALLS_AND_OBSTACLES = 3,
    OUTLINE = 4,
    NORMALS = 5,
    SKIN = 6,
    BODY = 7,
    SELECTION = 8,
    LIGHTS = 9,
    MARKERS = 10
};
void ModelSetDiagnosticDisplay(HModel model, ModelDiagnosticDisplay display);

void ModelToggleDebugDraw();
