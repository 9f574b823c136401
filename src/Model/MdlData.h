// What all instances of a model share: a skeleton, which tells how it moves, and a geometry, which tells how it looks.
//
// The content of both is checked once, when it is loaded, and never changes: whoever draws it needs no checks. Records
// count their references, and stay for a moment after the last one. Game thread only.
#pragma once

#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrRef.h"
#include "Model/MdlTrack.h"
#include "Model/ModelApi.h"

#include <array>
#include <atomic>
#include <memory>
#include <memory_resource>
#include <numeric>
#include <ranges>
#include <string>
#include <unordered_map>

// Where the lists of a record's content lie: together in few blocks, which end with it. Only plain values go there.
class MdlMemory
{
public:
    // For what is read from so many bytes of a file: lists of lists take more room than there.
    explicit MdlMemory(size_t fileSize) : m_fileSize(fileSize), m_blocks(fileSize + fileSize / 4 + 1024)
    {
        s_taken += fileSize;
    }
    ~MdlMemory() { s_taken -= m_fileSize; }
    MdlMemory(const MdlMemory&) = delete;
    MdlMemory& operator=(const MdlMemory&) = delete;

    // Whether so much more may be there beside all that is. Each file has its end, but there can be any number of them.
    static bool HasRoom(size_t fileSize) { return s_taken + fileSize <= MOST; }

    // Not yet written.
    template <typename T>
    std::span<T> New(size_t count)
    {
        static_assert(std::is_trivially_destructible_v<T>);
        if (!count)
            return {};
        return {static_cast<T*>(m_blocks.allocate(count * sizeof(T), alignof(T))), count};
    }
    template <typename T>
    std::span<const T> Copy(std::span<const T> list)
    {
        const std::span<T> copy = New<T>(list.size());
        std::uninitialized_copy(list.begin(), list.end(), copy.begin());
        return copy;
    }

    // The next values of a file. Empty, and the reader fails, when they aren't all there.
    template <typename T>
    std::span<T> Read(ByteReader& in, uint64_t count)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        const std::span<const uint8_t> bytes = in.Bytes(count * sizeof(T));
        const std::span<T> values = New<T>(bytes.size() / sizeof(T));
        if (!values.empty())
            std::memcpy(values.data(), bytes.data(), bytes.size());
        return values;
    }

private:
    // All files of the game take 20 MB, and as many dressed people as a place may have 170.
    static constexpr size_t MOST = 512 << 20;
    inline static std::atomic<size_t> s_taken = 0;
    const size_t m_fileSize;
    std::pmr::monotonic_buffer_resource m_blocks;
};

using MdlNames = std::span<const char16_t* const>;

// Whether what a file holds is numbers, and small enough to reckon with.
template <std::ranges::contiguous_range Values>
bool MdlAreUsable(const Values& values)
{
    using Value = std::ranges::range_value_t<Values>;
    static_assert(std::is_trivially_copyable_v<Value> && alignof(Value) == alignof(float));
    constexpr uint32_t MOST = std::bit_cast<uint32_t>(1e9f);
    constexpr uint32_t SIGN = 0x80000000;

    // Without their signs, the bits of floats are in the order of their sizes, and what is no number comes last. So each
    // that is too large sets the sign of its sum. Skeletons hold thousands: the processor takes them in bunches.
    const auto* numbers = reinterpret_cast<const float*>(std::ranges::data(values));
    const auto sum = [](float number) { return (std::bit_cast<uint32_t>(number) & ~SIGN) + (SIGN - 1 - MOST); };
    const size_t count = std::ranges::size(values) * sizeof(Value) / sizeof(float);
    std::array<uint32_t, 16> bunch = {};
    size_t done = 0;
    for (; done + bunch.size() <= count; done += bunch.size())
        for (size_t i = 0; i < bunch.size(); ++i)
            bunch[i] |= sum(numbers[done + i]);
    for (; done < count; ++done)
        bunch[0] |= sum(numbers[done]);
    return !(std::accumulate(bunch.begin(), bunch.end(), 0u, std::bit_or()) & SIGN);
}
template <typename Value>
bool MdlIsUsable(const Value& value)
{
    return MdlAreUsable(std::span(&value, 1));
}

// --- Skeleton ---

struct MdlBone
{
    Vec3 pivot;
    uint32_t flags;     // MdlBoneFlags
    MdlTrack<Vec3> translation;
    MdlTrack<MdlQuat> rotation;
    MdlTrack<Vec3> scale;
};

struct MdlDeformer
{
    ModelSequenceId sequence;
    uint32_t subIndex;
    std::span<const uint32_t> bones;
};

struct MdlVisibilityGroup
{
    uint32_t control;     // the group that must be on
    bool isOnByDefault;
    std::span<const MdlTime> times;     // at which it changes
};

struct MdlTextureTrack
{
    uint32_t id;
    uint32_t flags;     // MdlTextureTrackFlags
    Vec3 base;
    MdlTrack<Vec3> translation;
    MdlTrack<Vec3> scale;
};

template <typename Value>
struct MdlNamedTrack
{
    uint32_t id;
    MdlTrack<Value> track;     // has keys
};

struct MdlAttachment
{
    MdlTime time;     // MDL_TIME_MAX: as soon as the model is there
    MdlAttachmentKind kind;
    uint32_t name;     // of attachedModels
};

// What moves in the sequences of one file.
struct MdlMotion
{
    std::span<const MdlBone> bones;
    std::span<const MdlDeformer> deformers;     // by rising sequence, then sub-index
    std::span<const MdlVisibilityGroup> visibilityGroups;
    std::span<const MdlTextureTrack> textureTracks;
    std::span<const MdlNamedTrack<MdlColorBytes>> colorTracks;
    std::span<const MdlNamedTrack<float>> scaleTracks;
    std::span<const MdlNamedTrack<float>> floatTracks;
    std::span<const MdlNamedTrack<uint8_t>> byteTracks;
    std::span<const MdlNamedTrack<GrVector4>> rgbaTracks;
    std::span<const MdlAttachment> attachments;     // by rising time
    MdlNames attachedModels;

    std::shared_ptr<MdlMemory> memory;           // of the lists
    std::shared_ptr<const MdlMotion> origin;     // some lists may still lie in its memory
};

struct MdlSequence
{
    ModelSequenceId id;
    uint32_t motion;
    MdlTime start;
    MdlTime end;
    uint32_t value;
    MdlTime loopOffset;     // from the start to where it begins anew: at most the whole length
    std::span<const ModelSequenceEvent> events;
};

struct MdlSound
{
    uint32_t sequence;     // its number; beyond the last: plays as soon as the model is there
    MdlTime time;          // from the sequence's start
    uint32_t name;         // of soundNames
    float range;
    Vec3 offset;
};

struct MdlSkeletonContent
{
    MdlIdentity identity = {};
    uint32_t flags = 0;               // as ModelGetSkeletonFlags answers them
    bool isCompositeBase = false;     // its bones name their parents: pieces are combined on it before it moves
    bool mayBeImpostor = false;
    bool needsFullPass = false;     // something in it moves
    float impostorDistance = 0;
    float defaultScale = 0;     // 0: the file gives none
    ModelLocationId ownLocation = {};
    uint32_t lastDepth = 0;     // levels left after the last bone
    std::array<ModelCylinder, MDL_CYLINDERS> cylinders = {MODEL_DEFAULT_CYLINDER, MODEL_DEFAULT_CYLINDER,
                                                          MODEL_DEFAULT_CYLINDER};

    std::span<const MdlLocation> locations;     // by rising bone
    std::span<const MdlSequence> sequences;     // by rising id
    std::span<const MdlSound> sounds;           // by rising sequence, then time
    std::span<const MdlMarker> markers;
    MdlNames soundNames;

    // Its own, then those of its animation files. Those have as many bones, but how the bones hang together, and where
    // locations and lights are, the first one says for all. Other tracks may be missing there.
    std::vector<std::shared_ptr<const MdlMotion>> motions = {std::make_shared<MdlMotion>()};

    std::shared_ptr<MdlMemory> memory;                    // of the lists
    std::shared_ptr<const MdlSkeletonContent> origin;     // some lists may still lie in its memory
};

// The track of that id, or null. Ids are few, and each skeleton has its own order.
template <typename Track>
const Track* MdlFindTrack(std::span<const Track> tracks, uint32_t id)
{
    const auto found = std::ranges::find(tracks, id, &Track::id);
    return id && found != tracks.end() ? &*found : nullptr;
}

// --- Geometry ---

// How a material's layer looks.
struct MdlStage
{
    uint8_t texture;     // of textureNames
    bool isCube;
    uint8_t slot;              // MDL_NO_SLOT: all instances share the texture
    bool hasSecondTexture;     // the slot's mask is the next texture
    uint32_t flags;            // GrLayerFlags
    GrLayerOp operation;
    int32_t texArray;
    uint32_t textureTrack;     // id
    bool operator==(const MdlStage&) const = default;
};

enum MdlMaterialOptions : uint32_t
{
    MDL_MATERIAL_LIT = 0x1,     // takes the light: that is how particles and bolts change their colour by age
    MDL_MATERIAL_SORTED = 0x2,
    MDL_MATERIAL_SEQUENCE_TIME = 0x4,     // its colour track goes by the sequence, not by the clock
    MDL_MATERIAL_ONE_LEVEL = 0x8          // its textures have no smaller levels
};
struct MdlMaterialBase
{
    uint32_t flags;          // GrMaterialCreateFlags
    uint32_t options;        // MdlMaterialOptions
    uint32_t colorTrack;     // id
    bool operator==(const MdlMaterialBase&) const = default;
};
struct MdlMaterial : MdlMaterialBase
{
    uint32_t sortOrder;
    uint32_t program;     // 1 and 2: by a program of the device, where it can
    std::span<const MdlStage> stages;
};

struct MdlBinaryTexture
{
    uint8_t texture;
    bool isCube;
    uint8_t slot;
    bool hasSecondTexture;
    uint32_t flags;     // GrLayerFlags
    bool operator==(const MdlBinaryTexture&) const = default;
};
enum MdlConstantFlags : uint32_t
{
    MDL_CONSTANT_SEQUENCE_TIME = 0x1,
    MDL_CONSTANT_KIND = 0x6,     // which tracks hold it: colours, or one of these
    MDL_CONSTANT_FLOAT = 0x2,
    MDL_CONSTANT_RGBA = 0x4,
    MDL_CONSTANT_BYTE = 0x6
};
struct MdlConstant
{
    uint32_t flags;     // MdlConstantFlags
    uint32_t track;     // id
    const char* name;
    GrMatConst constant;
    bool operator==(const MdlConstant&) const = default;
};
// A material that is a file of its own.
struct MdlBinaryMaterial : MdlMaterialBase
{
    uint32_t name;     // of binaryMaterialNames
    std::span<const MdlBinaryTexture> textures;
    uint32_t firstConstant;     // of all constants
    uint32_t endConstant;
    std::span<const uint32_t> textureTracks;     // ids, for the material's transforms
};

struct MdlGeoset
{
    uint32_t material;     // from the count of materials on: a binary one
    bool isDetail;         // hidden at the coarsest level
    GrFvf format;
    uint32_t vertexSize;
    uint32_t vertexCount;
    std::span<const uint8_t> vertices;
    std::array<std::span<const uint16_t>, MDL_DETAIL_LEVELS>
        indices;                               // a level that is like the one before is the same list
    std::span<const uint32_t> rangeCounts;     // bones that each range follows; see GrGeosetCreateEx
    std::span<const uint32_t> bones;
    std::span<const MdlSeam> seams;     // by rising vertex
};

struct MdlMesh
{
    std::span<const Vec3> vertices;
    std::span<const uint16_t> indices;
};

struct MdlCloth
{
    uint32_t material;
    uint32_t flags;     // MdlClothFlags
    float drag;
    uint32_t iterations;
    uint32_t texCoordSets;
    uint32_t pinnedCount;
    std::span<const float> vertices;
    std::span<const uint16_t> indices;
    std::span<const uint32_t> rangeCounts;
    std::span<const uint32_t> bones;
    std::span<const uint32_t> vertexRanges;
    std::span<const MdlClothShape> shapes;
    std::span<const float> weights;
    std::array<std::span<const GrClothConstraint>, 2> constraints;     // of the fine and the coarse level
    uint32_t coarseVertexCount;                                        // 0: there is no coarse level
    std::span<const uint16_t> coarseIndices;
    std::span<const GrClothPlace> places;
};

struct MdlSource : MdlFileSource
{
    uint32_t emitter;
    uint32_t rank;     // among the sources of its emitter
};

struct MdlLightAnimation
{
    uint32_t light;
    MdlTrack<MdlLightColor> color;
    MdlTrack<float> intensity;
    MdlTrack<float> start;
    MdlTrack<float> end;
};

enum MdlGeometryOptions : uint32_t
{
    MDL_GEOMETRY_WORLD_BONE = 0x1,        // something stays in the world: its transform comes after the last bone's
    MDL_GEOMETRY_FULL_PASS = 0x2,         // has particles, cloth or bolts
    MDL_GEOMETRY_OWN_TEXTURES = 0x10,     // combined: what needs a texture that the instance lacks was left out
    MDL_GEOMETRY_SWAYS = 0x20,            // in the wind
    MDL_GEOMETRY_BY_PATH = 0x40           // the model is a file beside the archive
};

struct MdlGeometryContent
{
    MdlIdentity identity = {};
    uint32_t options = 0;       // MdlGeometryOptions
    uint32_t fileFlags = 0;     // as ModelGetFileFlags answers them
    uint32_t boneCount = 0;     // transforms that parts follow

    std::span<const MdlLight> lights;
    std::span<const MdlLightAnimation> lightAnimations;
    std::span<const MdlMaterial> materials;
    std::span<const MdlBinaryMaterial> binaryMaterials;
    std::span<const MdlConstant> constants;     // of the binary materials
    std::span<const MdlGeoset> geosets;
    std::span<const MdlEmitter> emitters;
    std::span<const MdlSource> sources;       // by rising location
    std::span<const GrCloudPlane> planes;     // those of the first emitter, then of the next
    std::span<const MdlCloth> cloth;
    std::span<const MdlLightning> lightning;
    std::span<const MdlLightningSource> lightningSources;
    std::span<const MdlLightningTarget> lightningTargets;
    std::span<const MdlStreakSet> streakSets;
    std::span<const MdlStreak> streaks;
    std::span<const MdlMesh> collision;
    std::span<const std::span<const MdlVisibilityAction>>
        visibilityActions;     // for the skeleton's groups; some may lack theirs
    MdlNames textureNames;
    MdlNames binaryMaterialNames;

    std::shared_ptr<MdlMemory> memory;                                  // of the lists
    std::vector<std::shared_ptr<const MdlGeometryContent>> origins;     // some lists may still lie in their memory
    mutable std::weak_ptr<const struct MdlGeometryParts> parts;         // for all records that share the content

    const MdlMaterialBase& Material(uint32_t index) const
    {
        if (index < materials.size())
            return materials[index];
        return binaryMaterials[index - materials.size()];
    }
    bool IsEmpty() const
    {
        return geosets.empty() && emitters.empty() && cloth.empty() && lightning.empty() && streakSets.empty();
    }
};

// --- Records ---

enum class MdlKind : uint32_t
{
    SKELETON = 0,
    GEOMETRY = 1
};

class MdlRecord;
void ModelDataAddRef(MdlRecord& record);
void ModelDataRelease(MdlRecord& record, bool endsNow = false);     // else it stays for another second

class MdlRecord
{
public:
    MdlRecord(MdlKind kind, const FileRef& file) : m_kind(kind), m_id(file.id), m_path(file.path ? file.path : u"") {}
    MdlRecord(const MdlRecord&) = delete;
    MdlRecord& operator=(const MdlRecord&) = delete;
    virtual ~MdlRecord() = default;

    MdlKind Kind() const { return m_kind; }
    FileRef File() const { return m_path.empty() ? FileRef(m_id) : FileRef(m_path.c_str()); }

    // For GrRef.
    void AddRef() { ModelDataAddRef(*this); }
    void Release() { ModelDataRelease(*this); }

    HashLink cached;     // among the files that were loaded; private records are in no cache

private:
    friend struct MdlUnusedRecords;
    friend void ModelDataAddRef(MdlRecord& record);
    friend void ModelDataRelease(MdlRecord& record, bool endsNow);

    MdlKind m_kind;
    FileId m_id;
    std::u16string m_path;
    uint32_t m_references = 0;
    ListLink m_unused;     // while nobody holds it
    TimeMs m_due = 0;      // when it ends then
};

struct MdlSkeleton final : MdlRecord
{
    explicit MdlSkeleton(const FileRef& file);

    std::shared_ptr<const MdlSkeletonContent> content;     // never null
};

struct MdlGeometry final : MdlRecord
{
    explicit MdlGeometry(const FileRef& file);
    ~MdlGeometry() override;

    // Drops what instances made of the old content.
    void SetContent(std::shared_ptr<const MdlGeometryContent> newContent);

    std::shared_ptr<const MdlGeometryContent> content;     // never null

    // Made of the content when an instance first needs it.
    std::vector<Owned<HGrGeoset>> collision;                                                      // MdlParts
    std::shared_ptr<const struct MdlGeometryParts> parts;                                         // MdlParts
    std::unique_ptr<struct MdlGeometryTextures> textures;                                         // MdlTex
    std::unordered_multimap<uint32_t, std::unique_ptr<struct ModelMaterialSet>> materialSets;     // MdlMaterial
    std::shared_ptr<struct MdlGeometryDiagnostics> diagnostics;                                   // MdlDiagnostic
};

using MdlSkeletonRef = GrRef<MdlSkeleton>;
using MdlGeometryRef = GrRef<MdlGeometry>;
