// What the modules of the model system share with each other only: the instance, and what they call of one another.
#pragma once

#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrLightning.h"
#include "Graphics/Core/GrMatrix.h"
#include "Model/MdlData.h"
#include "Sound/SndApi.h"

#include <algorithm>

// --- The instance ---

struct MdlPlayState
{
    uint32_t flags = 0;     // ModelPlayFlags
    MdlTime time = 0;
    const MdlSequence* sequence = nullptr;     // null only without sequences
};

struct MdlDeformerState : MdlPlayState
{
    uint32_t bone = 0;
    float weight = 0;
};

// The partner is the sequence that fades out, or that lies over the primary one.
struct MdlBlendState
{
    MdlPlayState partner;
    MdlTime elapsed = 0;
    MdlTime duration = 0;     // 0: no blend
    MdlTime fadeIn = 0;
    MdlTime fadeOut = 0;
    float weight = 0;
    bool isOverlay = false;
};

// A location of an instance, in the order of the skeleton.
struct MdlLinkLocation
{
    GrMatrix matrix = GR_MATRIX_IDENTITY;     // into the world, once the instance is posed
    bool isOn = true;
    std::vector<GrRef<struct MdlInstance>> children;     // they may leave while it is walked: begin at the end
};

struct MdlPlacedSound
{
    Owned<HSound> sound;
    Vec3 offset;
};

struct MdlSoundSignal
{
    uint32_t id;
    uint32_t value;
};

// The parts of an instance's graphics model, run by run.
enum MdlRun : uint32_t
{
    MDL_RUN_GEOSETS = 0,
    MDL_RUN_EMITTERS = 1,
    MDL_RUN_CLOTH = 2,
    MDL_RUN_LIGHTNING = 3,
    MDL_RUN_STREAKS = 4,
    MDL_RUNS = 5
};

// Bits of MdlInstance::flags besides ModelCreateFlags.
enum MdlInstanceFlags : uint32_t
{
    MDL_SECOND_FOLLOWS = 0x400,     // the second model takes the transforms of the main one
    MDL_PROJECTS = 0x800,           // an effect projects its textures
    MDL_OPAQUE_ONLY = 0x1000,       // a display, or an effect that tints
    MDL_FADES_WITH_PARENT = 0x2000,
    MDL_PLAYS_WITH_PARENT = 0x4000,
    MDL_PLACED_BY_LOCATION = 0x8000,
    MDL_TURNED = 0x20000,     // else it has only a position
    MDL_FULL_PASS = 0x40000,
    MDL_LEAVES_WHEN_DONE = 0x80000,
    MDL_RETIRING = 0x100000,     // only particles are left
    MDL_ALWAYS_MOVES = 0x200000,
    MDL_HAS_SOUNDS = 0x400000,
    MDL_LINKED = 0x800000,
    MDL_IS_LOADED = 0x1000000,
    MDL_POSED = 0x2000000,
    // Any of these: ModelAnimate has more to do than to list the models.
    MDL_DIRTY = 0x4000000,
    MDL_USES_IMPOSTOR = 0x8000000,
    MDL_HAS_PARTICLES = 0x10000000,
    MDL_COLOR_DIRTY = 0x20000000,
    MDL_HAS_COLOR_TRACKS = 0x40000000,
    MDL_HAS_MATERIAL_TRACKS = 0x80000000,
    MDL_NEEDS_PASS = 0xFC000000
};

enum MdlDetailFlags : uint32_t
{
    MDL_DETAIL_FINE = 0x1,     // one of these three: whose geosets are set
    MDL_DETAIL_MIDDLE = 0x2,
    MDL_DETAIL_COARSE = 0x4,
    MDL_DETAIL_LEVEL = 0x7,
    MDL_DETAIL_COARSE_CLOTH = 0x8,
    MDL_DETAIL_FADES_IN = 0x10,
    MDL_DETAIL_READY = 0x20,     // its materials: it is drawn
    MDL_DETAIL_NO_PARTICLES = 0x40,
    MDL_DETAIL_NO_GEOSETS = 0x80
};

constexpr uint32_t MDL_EFFECTS = 4;           // that are active at once
constexpr uint32_t MDL_EFFECT_COLORS = 4;     // see ModelSetEffectColor
constexpr uint32_t MDL_COLOR_TINT = 0, MDL_COLOR_SOURCE = 1, MDL_COLOR_TARGET = 2, MDL_COLOR_WHOLE = 3;

inline uint32_t MdlPackColor(const GrVector4& color, uint8_t alpha)
{
    const auto channel = [](float value) { return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255); };
    return static_cast<uint32_t>(alpha) << 24 | channel(color.x) << 16 | channel(color.y) << 8 | channel(color.z);
}

constexpr uint32_t MDL_LIGHT_PIECES = 1024;     // whatever is drawn asks each light whether it reaches so far

struct MdlInstance final : HandleObject
{
    MdlInstance(MdlGeometry& theGeometry, MdlSkeleton& theSkeleton, const Vec3& thePosition, uint32_t createFlags);
    ~MdlInstance() override;

    bool Has(uint32_t flag) const { return flags & flag; }
    void Set(uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    // Whose bones and tracks a sequence uses; for none the skeleton's own.
    const MdlMotion& Motion(const MdlSequence* sequence) const;

    MdlGeometryRef geometry;
    MdlSkeletonRef skeleton;
    MdlSkeletonRef base;     // on which pieces are combined; then the two above are the instance's own
    uint32_t flags;          // ModelCreateFlags, MdlInstanceFlags
    uint32_t detail = 0;     // MdlDetailFlags

    Vec3 position;
    Vec3 rowY = {0, 1, 0};     // as ModelSetPositionUp takes them
    Vec3 rowZ = {0, 0, -1};
    float scale = 1;

    uint32_t pieces = 0;     // that were made for it; there is an end for all instances together
    Owned<HGrModel> model;
    Owned<HGrModel> secondModel;     // of a diagnostic display
    Owned<HGrModel> depthModel;      // while it is faded: drawn first, so that nobody sees what lies within

    std::vector<Owned<HGrCloud>> emitters;
    std::vector<uint32_t> emitterIsOn;
    std::vector<Owned<HGrCloth>> cloth;
    std::vector<Owned<HGrLight>> lights;
    std::vector<Owned<HGrLightning>> lightning;
    std::vector<Owned<HGrStreak>> streaks;
    MdlTime cloudTime = 0;     // since the emitters were last updated

    MdlPlayState primary;
    MdlBlendState blend;
    std::vector<MdlDeformerState> deformers;     // by rising bone
    uint32_t visibilityGroups = ~0u;             // a bit for each that is on

    std::vector<MdlLinkLocation> locations;
    uint32_t childCount = 0;
    std::vector<MdlSkeletonRef> attachedBy;     // whose movement brought it, and what brought that one

    struct ModelMaterialSet* opaqueMaterials = nullptr;
    struct ModelMaterialSet* fadedMaterials = nullptr;
    std::array<Owned<HGrTexture>, MDL_SLOTS> slots;
    std::array<uint8_t, MDL_EFFECTS> effects = {};     // ids, the greatest first; 0: none
    std::array<GrVector4, MDL_EFFECT_COLORS> effectColors = {};

    uint8_t targetOpacity = 255;
    uint8_t opacity = 255;     // that the materials show
    int64_t fadeInStart = 0;

    float reach = 0;      // of its geosets from where it stands, in any movement and at a scale of 1
    GrSphere surface;     // around where it was last animated, with all that hangs on it

    uint32_t impostor = 0;          // 0: none
    float impostorDistance = 0;     // squared; infinity: never

    std::vector<MdlPlacedSound> sounds;
    std::vector<MdlPlacedSound> ambientSounds;
    std::vector<MdlSoundSignal> soundSignals;     // by rising id

    ModelMaterialDisplay materialDisplay = ModelMaterialDisplay::NONE;
    ModelDiagnosticDisplay diagnosticDisplay = ModelDiagnosticDisplay::NONE;
};

// The instance of a handle; a handle that is none fails its check.
MdlInstance* MdlGetInstance(HModel model);

// --- MdlLoad: files ---

struct MdlFileRecords
{
    MdlGeometryRef geometry;
    MdlSkeletonRef skeleton;
};
enum MdlLoadParts : uint32_t
{
    MDL_LOAD_GEOMETRY = 1,
    MDL_LOAD_SKELETON = 2,
    MDL_LOAD_BOTH = 3
};
// Records of what can't be loaded are empty. The others are null unless they were asked for.
MdlFileRecords ModelFileLoad(const FileRef& file, uint32_t parts = MDL_LOAD_BOTH);

// Whether an expanded file is one, and its skeleton can be read if it has any. Any thread may ask.
bool MdlIsSkeletonWhole(std::span<const uint8_t> bytes);

// Whether nothing in an expanded file would be refused. Any thread may ask.
bool MdlIsWholeFile(std::span<const uint8_t> bytes);
bool ModelFileCacheFind(MdlKind kind, const FileRef& file);

// Fills records from an expanded file; either may be null. What is damaged becomes empty, and the answer is false.
bool MdlReadFile(std::span<const uint8_t> bytes, const FileRef& file, MdlSkeleton* skeleton, MdlGeometry* geometry);

enum class MdlMissing : uint32_t
{
    EXPAND,     // when only the compact file is there
    LEAVE       // it counts as missing, and nothing is logged
};
// A stream that expanding makes, or the file itself beside the archive. Null when there is none.
HFile MdlOpenStream(const FileRef& file, MdlStream stream, MdlMissing missing, FileError& error,
                    uint32_t access = FILE_ACCESS_READ);

// The expanded file, or null. Who has it expanded reads it at once.
HFile ModelFileRebloat(const FileRef& file, MdlMissing missing = MdlMissing::EXPAND);

// Makes the expanded streams of an archive's file anew. False when it isn't there.
bool MdlExpandFile(FileId file);

// A name that a model's file mentions. Beside the archive it goes from the folder of the model.
std::u16string MdlResolveName(const char16_t* name, const FileRef& model);

// A chunk that holds names. Damaged ones hold none.
MdlNames ModelReadStringList(std::span<const uint8_t> chunk, MdlMemory& memory);

// --- MdlSkeleton and MdlGeometry: what their chunks hold ---

// Only the first motion is there, and sequences may name as many others as there are animation files. Names are those of the
// file.
struct MdlSkeletonNames
{
    MdlNames sounds;
    MdlNames attachedModels;
    size_t animationFiles = 0;
};
MdlResult ModelFileParseSkeleton(std::span<const uint8_t> chunk, const MdlSkeletonNames& names,
                                 MdlSkeletonContent& content);
// The content has its names. Unless it is for use, any thread may ask.
MdlResult ModelFileParseGeometry(std::span<const uint8_t> chunk, MdlGeometryContent& content, bool isForUse = true);

uint32_t ModelConvertStageFlags(uint32_t flags);
GrLayerOp ModelConvertTextureOp(uint32_t operation);
std::optional<int32_t> ModelConvertTextureIndex(int32_t index);     // nothing for what isn't one

// --- MdlData: records ---

void ModelDataExpire();     // what nobody has held for a second
void ModelDataFlush();      // all that nobody holds, with the effects and default materials

// --- MdlFvf ---

struct ModelVertexLayout
{
    uint32_t modelFormat;     // as files have it
    uint32_t vertexSize;
};
ModelVertexLayout ModelBuildVertexFormat(bool withNormal, bool withTangent, bool withBinormal, bool withRange,
                                         uint32_t texCoordSets, uint32_t rangeCount);
GrFvf ModelVertexFormatToGraphics(uint32_t modelFormat);
uint32_t ModelVertexAttrOffset(GrFvf format, GrFvf attribute);

// What vertices are made of, each list as long as there are vertices; missing ones are empty.
struct ModelVertexSources
{
    std::span<const Vec3> positions;
    std::span<const Vec3> normals;
    std::span<const Vec3> tangents;
    std::span<const Vec3> binormals;
    std::span<const Vec2> texCoords;           // one set after the other
    std::span<const uint16_t> rangeCounts;     // vertices of each range, in turn
};
// False when the sources are too short for the format.
bool ModelInterleaveVertices(std::span<uint8_t> vertices, GrFvf format, uint32_t vertexCount,
                             const ModelVertexSources& sources);
bool ModelTexCoordsEqual(GrFvf format, const uint8_t* a, const uint8_t* b);     // nearly

// --- MdlBuild: life of an instance ---

struct ModelMaterialSet;

HModel MdlCreate(MdlGeometry& geometry, MdlSkeleton& skeleton, const Vec3& position, uint32_t flags,
                 const ModelSlotTextures& textures, std::vector<MdlSkeletonRef> attachedBy = {});
uint32_t MdlCountAttached();     // instances that the movements of others have brought
void MdlBuild(MdlInstance& instance);
const ModelMaterialSet& MdlGetMaterials(const MdlInstance& instance);     // the opaque or the faded ones
void MdlBindMaterials(MdlInstance& instance);
void MdlUpdateDepthModel(MdlInstance& instance);               // makes or ends it, as the opacity wants it
void MdlSetProjection(HGrModel model, uint32_t transform);     // lays a texture over the whole screen

// Shows the pieces, together, on a skeleton that was made for it. None of them shows while one is missing.
void MdlCombineParts(MdlInstance& instance, std::span<const MdlGeometryRef> pieces, std::span<uint32_t> fileFlags);

// --- MdlParts: how a geometry meets the skeleton of its file ---

// Made with the first instance.
struct MdlGeometryParts
{
    std::weak_ptr<const MdlSkeletonContent> skeleton;     // that the geometry was compared with
    bool fits = false;                                    // else the model can't be shown
    std::array<std::vector<Owned<HGrGeoset>>, MDL_DETAIL_LEVELS> geosets;

    // The parts of a graphics model.
    std::array<uint32_t, MDL_RUNS + 1> firstPart = {};
    std::vector<uint32_t> materials;     // of each part

    uint32_t worldBone = 0;     // its transform is the identity: for what stays in the world
    float reach = 0;            // the farthest that a geoset gets from where the model stands, whatever that plays

    // Texture transforms of a graphics model. Behind those of the skeleton's tracks come two for stages without one.
    std::vector<uint32_t> stageTransforms;      // for each stage of each material, in turn
    std::vector<uint32_t> binaryTransforms;     // for each transform of each binary material, in turn
    std::vector<bool> projectedTracks;          // some stage uses the skeleton's track so
    std::optional<uint32_t> identityTransform;
    std::optional<uint32_t> projectedTransform;
    uint32_t effectTransform = 0;     // for effects that project: the one before, or the next free one
};
const MdlGeometryParts& MdlGetParts(MdlGeometry& geometry, const MdlSkeleton& skeleton);

// Particles, cloth, bolts, streaks and lights of the instance. False when the graphics core refuses one.
bool MdlCreateEffects(MdlInstance& instance);
GrLightningSource MdlLightningSourceOf(const MdlLightningSource& source, const Vec3& position);
GrLightningEnd MdlLightningTargetOf(const MdlLightningTarget& target, const Vec3& position);

// In full detail; without its memory it has copies.
HGrGeoset MdlCreateGeoset(const MdlGeoset& geoset, const std::shared_ptr<MdlMemory>& memory = {});
HGrGeoset MdlGetCollisionMesh(MdlGeometry& geometry, uint32_t mesh);     // from 0; null beyond the last

// --- MdlLink ---

bool ModelLinkObjects(MdlInstance& parent, ModelLocationId location, MdlInstance& child, uint32_t flags);
void ModelUnlinkObjects(MdlInstance& parent, ModelLocationId location, MdlInstance& child);
void ModelRebindEmitters(MdlInstance& child, MdlInstance* parent);     // null: to nothing
void MdlSetTargetOpacity(MdlInstance& instance, uint8_t opacity);
void MdlApplyOpacity(MdlInstance& instance, uint8_t opacity);

// --- MdlPreload ---

void ModelPreloadUpdate();
void ModelPreloadRelease();

// --- MdlAnim: clock, views, placement ---

struct MdlView
{
    Vec3 eye;
    GrMatrix rotation = GR_MATRIX_IDENTITY;     // what turns billboards to the camera
    GrMatrix upright = GR_MATRIX_IDENTITY;      // what turns billboards to the camera about the vertical axis only
};
const MdlView& MdlGetView();
int64_t MdlGetClock();                      // units since the program's start
MdlTime MdlGetLoopTime(MdlTime length);     // of what repeats as long as the clock runs
const Vec3& MdlGetWind();
bool MdlDrawsDebug();     // as ModelToggleDebugDraw left it

MdlTime MdlUnitsOf(float seconds);

// Where the instance stands; and the same on the model stack.
GrMatrix MdlGetPlacement(const MdlInstance& instance);
void MdlLoadPlacement(const MdlInstance& instance);

// --- MdlPose ---

// Bones, locations and texture transforms. The place is where the model stands, or the location that it hangs on.
void MdlPoseBones(MdlInstance& instance, const GrMatrix& place, float partnerWeight);

// --- MdlSeq ---

void MdlPlaySequence(MdlInstance& instance, const MdlSequence& sequence, uint32_t flags);
void MdlPlaySequenceId(MdlInstance& instance, ModelSequenceId id, uint32_t flags);

struct MdlStep
{
    float partnerWeight = 0;     // of the blend
    bool hasChanged = false;     // false when all that plays has ended
};
MdlStep MdlStepSequences(MdlInstance& instance, MdlTime units);
void MdlAddDeformer(MdlInstance& instance, const MdlSequence& sequence, uint32_t subIndex, float weight,
                    uint32_t flags);

// --- MdlFx: what happens besides the pose ---

uint32_t MdlGetColor(const MdlInstance& instance);     // of parts that no track colours
void MdlUpdateColors(MdlInstance& instance);
void MdlUpdateMaterialTracks(MdlInstance& instance);
void MdlUpdateVisibility(MdlInstance& instance);
void MdlShowParts(MdlInstance& instance);     // those that the level of detail, the groups and a retreat leave
void MdlUpdateEmitters(MdlInstance& instance, MdlTime units);
void MdlUpdateCloth(MdlInstance& instance, MdlTime units, bool maySwitch);
void MdlUpdateLightning(MdlInstance& instance, const GrMatrix& place, MdlTime units);
void MdlUpdateStreaks(MdlInstance& instance, MdlTime units);
void MdlUpdateLights(MdlInstance& instance);

float MdlRetire(MdlInstance& instance, bool retire);     // as ModelRetire

// What happens in a part of a sequence. Times of sounds count from its start, those of attachments as its own do.
void MdlPlaySounds(MdlInstance& instance, const MdlSequence& sequence, MdlTime from, MdlTime to);
void MdlPlayAmbientSounds(MdlInstance& instance);
void MdlUpdateSounds(MdlInstance& instance);
void MdlAttachModels(MdlInstance& instance, const MdlSequence& sequence, MdlTime from, MdlTime to);
void MdlAttachFirstModel(MdlInstance& instance);     // the one that is there from the start

// --- MdlTex: textures and effects of an instance ---

struct MdlGeometryTextures
{
    std::vector<Owned<HGrTexture>> shared;              // for each name, those that no slot replaces
    std::array<Owned<HGrTexture>, MDL_SLOTS> slots;     // instances get duplicates
    std::array<Owned<HGrTexture>, MDL_SLOTS> masks;
};
void ModelLoadSlotTextures(MdlInstance& instance);
void ModelAcquireMaterials(MdlInstance& instance);     // both sets, for its textures and effects
void ModelSlotTextureSet(MdlInstance& instance, uint32_t slot, HGrTexture texture);
void ModelEffectListAdd(MdlInstance& instance, uint32_t effect);
void ModelEffectListRemove(MdlInstance& instance, uint32_t effect);
void ModelEffectColorSet(MdlInstance& instance, uint32_t index, const GrVector4& color);

void ModelShowEffects(MdlInstance& instance);           // on a model that has its materials
HGrTexture ModelCreateWhiteTexture(uint32_t flags);     // for pictures that can't be read

// --- MdlMaterial: one set serves all instances of a geometry that look alike ---

constexpr int32_t MDL_MODE_FADED = 1;
constexpr int32_t MDL_MODE_TEXTURE_LEVELS = -1;
constexpr int32_t MDL_MODE_COMPLEXITY = -2;

struct ModelMaterialSet
{
    struct Slot
    {
        Owned<HGrMaterial> material;
        uint32_t firstParameter = 0;     // of parameters
        uint32_t endParameter = 0;
        const struct ModelEffectSubst* substitute = nullptr;
    };

    int32_t mode = 0;     // the active effects as a word, or one of the modes above
    std::array<Owned<HGrTexture>, MDL_SLOTS> textures;
    uint32_t options = 0;                                       // GrMaterialCreateFlags for all of its materials
    uint32_t instanceFlags = 0;                                 // that its users get
    std::vector<Slot> slots;                                    // for each material, then each binary one
    std::vector<uint32_t> parameters;                           // constants of the geometry that change
    std::shared_ptr<const struct ModelEffectTable> effects;     // for the substitutes
    uint32_t references = 0;

    MdlGeometry* geometry = nullptr;
    uint32_t key = 0;     // among its sets
    ListLink unused;      // while it has no users
    int64_t released = 0;
};
// The new set replaces the one at hand, which is released; the instance's flags follow.
void ModelMaterialSetAcquire(MdlInstance& instance, int32_t mode, ModelMaterialSet*& current, uint32_t& instanceFlags);
void ModelMaterialSetRelease(ModelMaterialSet*& current);
void ModelMaterialSetsExpire(MdlTime units);
void ModelMaterialSetsFreeReleased();
void ModelMaterialDefaultsFree();
bool ModelMaterialsReady(const MdlInstance& instance);

// --- Amet: effect tables ---

void ModelEffectsClear();

// --- MdlCombine ---

// Makes one geometry of pieces, and a skeleton that has only the bones it needs. Each entry of fileFlags becomes that of its
// piece. Pieces name bones by their numbers in that skeleton; those for another one are left out.
struct MdlCombined
{
    std::shared_ptr<const MdlGeometryContent> geometry;
    std::shared_ptr<const MdlSkeletonContent> skeleton;
};
MdlCombined ModelCombineGeometries(const MdlSkeleton& skeleton, std::span<const MdlGeometryRef> pieces,
                                   const std::array<Owned<HGrTexture>, MDL_SLOTS>& slots, bool onlyOwnTextures,
                                   std::span<uint32_t> fileFlags);

// --- MdlImpostor ---

uint32_t MdlImpostorRegister(const MdlInstance& instance);
void MdlImpostorUnregister(uint32_t index);
void MdlImpostorMove(const MdlInstance& instance);
void MdlImpostorUpkeep(int64_t clock);
bool MdlImpostorsAreActive();
bool MdlIsBeyondImpostor(const MdlInstance& instance);     // from the eye of the current view

// Whether the picture alone stands for the model. While one gives way to the other, both are drawn.
bool MdlImpostorAnimate(MdlInstance& instance, std::vector<HGrModel>* list, uint32_t animateFlags);

// --- MdlDiagnostic ---

struct MdlGeometryDiagnostics;
HGrTexture MdlGetLevelTexture(MdlGeometry& geometry, uint32_t texture);     // shows which level is drawn; or null
void ModelDiagnosticDisplayRebuild(MdlInstance& instance);
