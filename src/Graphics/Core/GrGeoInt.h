// Geosets, as the other modules of the core see them: the static ones, and the base of all that are made anew each frame.
//
// A geoset's vertices are divided into ranges. Each range follows one matrix of the model, which is the mean of the
// bones that the range names.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/List.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/grint.h"

#include <functional>

// The bones of each range, range after range: counts[r] indices for range r.
struct GrRangeTables
{
    std::span<const uint32_t> counts;
    std::span<const uint32_t> bones;
};

constexpr uint32_t GR_RANGE_BONES = 4;          // the most that a range may follow
constexpr uint32_t GR_MOST_BONES = 0x10000;     // a model has a matrix for each, up to the highest that is named

// What is wrong with tables that may come from a file, or null.
const char* GrRangeTablesFindFault(const GrRangeTables& tables);

// --- Static geosets ---

// Bytes that can be written whenever they are wanted. They leave the memory when nobody has wanted them for a frame.
class GrWrittenBytes
{
public:
    using Write = std::function<void(void* to)>;
    GrWrittenBytes(size_t count, Write write) : m_count(count), m_write(std::move(write)) {}
    GrWrittenBytes(const GrWrittenBytes&) = delete;
    GrWrittenBytes& operator=(const GrWrittenBytes&) = delete;

    const void* Get();
    static void ReleaseUnused();     // once a frame

private:
    const size_t m_count;
    const Write m_write;
    std::unique_ptr<uint8_t[]> m_bytes;
    uint32_t m_frame = 0;     // that last wanted them
    ListLink m_held;

    struct Held;
};

// So many elements: in a block from MemAlloc, with a keeper, or written when they are wanted.
template <typename T>
class GrBlock
{
public:
    GrBlock() = default;
    GrBlock(GrBlock&& other) noexcept { *this = std::move(other); }
    GrBlock& operator=(GrBlock&& other) noexcept
    {
        std::swap(m_data, other.m_data);
        std::swap(m_count, other.m_count);
        std::swap(m_keeper, other.m_keeper);
        std::swap(m_written, other.m_written);
        return *this;
    }
    ~GrBlock()
    {
        if (!m_keeper)
            MemFree(const_cast<T*>(m_data));
    }

    GrBlock(size_t count, GrWrittenBytes::Write write)
        : m_count(count), m_written(std::make_unique<GrWrittenBytes>(count * sizeof(T), std::move(write)))
    {
    }

    // Copies the data, unless it has a keeper or the block is taken over. Nothing of a block that is too small is used: then
    // it has no elements.
    GrBlock(const T* data, size_t count, bool takesOver, const GrKeeper& keeper = {})
        : m_data(data), m_count(count), m_keeper(keeper)
    {
        if (!keeper && !takesOver)
            m_data = static_cast<T*>(MemAllocCopy(data, count * sizeof(T)));
        else if (!keeper && !ED_CHECK(MemSize(const_cast<T*>(data)) >= count * sizeof(T)))
            m_count = 0;
    }

    const T* Data() const { return m_written ? static_cast<const T*>(m_written->Get()) : m_data; }
    size_t Count() const { return m_count; }
    std::span<const T> Span() const { return {Data(), m_count}; }
    bool IsWritten() const { return m_written != nullptr; }     // whenever somebody wants the data

private:
    const T* m_data = nullptr;
    size_t m_count = 0;
    GrKeeper m_keeper;
    std::unique_ptr<GrWrittenBytes> m_written;
};

// Vertices, which several geosets may share.
class CIGrGeosetVertices final : public GrIdObject
{
public:
    CIGrGeosetVertices(GrFvf vertexFormat, uint32_t vertexCount, GrBlock<uint8_t> block)
        : GrIdObject(GR_ID_VERTICES), format(vertexFormat), stride(GrFvfGetSize(vertexFormat)), count(vertexCount),
          bytes(std::move(block))
    {
    }

    const GrFvf format;
    const uint32_t stride;
    const uint32_t count;
    GrBlock<uint8_t> bytes;
    Array<GrBound> rangeBounds;     // once somebody has asked for them
};

class CIGrGeoset final : public GrGeometry
{
public:
    explicit CIGrGeoset(CIGrGeosetVertices& shared) : GrGeometry(GR_ID_GEOSET), vertices(shared) { shared.AddRef(); }
    ~CIGrGeoset() override { vertices.Release(); }

    CIGrGeosetVertices& vertices;
    GrBlock<uint16_t> indices;
    uint32_t vertexCount = 0;          // that the indices may use
    uint32_t rangeCount = 1;           // that those vertices reach
    Array<uint32_t> rangeVertices;     // how many vertices each range has; they stand range by range
    Array<uint32_t> rangeCounts;       // how many bones
    Array<uint32_t> rangeBones;
    uint32_t matrixSlots = 1;
    mutable float surface = -1;     // of all triangles; below 0 until somebody asks (GrFill)
    bool isMerged = false;          // others are filled with its vertices and indices, so these stay
};

// Null for what GrGeosetCreate refuses; else with one reference and no handle.
CIGrGeoset* GrGeosetCreateObject(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                                 const uint16_t* indices, uint32_t ownership);

// A geoset with one range that is filled whenever its vertices or its indices are wanted. One reference and no handle.
struct GrGeosetParts
{
    uint8_t* vertices;     // null: only the others are wanted
    GrFvf format;
    uint16_t* indices;
};
using GrGeosetFill = std::function<void(const GrGeosetParts& to)>;
CIGrGeoset* GrGeosetCreateEmpty(uint32_t vertexCount, uint32_t texCoordSets, uint32_t indexCount,
                                const GrGeosetFill& fill);

// Where the next geoset goes while several are merged.
struct GrMergeBase
{
    uint32_t vertex = 0;
    uint32_t index = 0;
};
void GrGeosetAppendTransformed(const CIGrGeoset& geoset, const GrGeosetParts& to, GrMergeBase& base,
                               const GrMatrix* matrices, const GrMatrix& textureTransform);

// Give the geoset's copy, which begins at `vertices`, coordinates in a set that the geoset itself lacks.
void GrGeosetFillTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, const Vec2& uv, uint32_t set);
void GrGeosetClearTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, uint32_t set);

// The render queue asks these for each part that it draws.
inline uint32_t GrGeosetGetIndexCount(const CIGrGeoset& geoset)
{
    return static_cast<uint32_t>(geoset.indices.Count());
}
inline uint32_t GrGeosetGetVertexCount(const CIGrGeoset& geoset)     // that the indices may use
{
    return geoset.vertexCount;
}
inline uint32_t GrGeosetGetVertexId(const CIGrGeoset& geoset)     // GR_ID_VERTICES
{
    return geoset.vertices.Id();
}

uint32_t GrGeosetGetRangeCount(const CIGrGeoset& geoset);
uint32_t GrGeosetGetMatrixSlotCount(const CIGrGeoset& geoset);     // 1 + the highest bone
GrRangeTables GrGeosetGetRangeTables(const CIGrGeoset& geoset);

// Appends a bound for each range of the tables, also for those that the indices don't reach at present.
void GrGeosetGetRangeBounds(const CIGrGeoset& geoset, Array<GrBound>& bounds);

// Lowers the distance to the nearest hit and answers true, or false without one. There is a matrix for each range. A
// slope of 0 casts a ray, others a cone.
bool GrGeosetCastConeRanges(const CIGrGeoset& geoset, std::span<const GrMatrix> matrices, const Vec3& origin,
                            const Vec3& direction, float slope, float& distance);

// --- Dynamic geosets: dynasets, cloth, clouds, lightning and streaks ---

class CIGrDynamicGeoset : public GrGeometry
{
public:
    virtual uint32_t GetKind() const { return 0; }
    virtual GrFvf GetVertexFormat() const = 0;

    // Writes as many vertices and indices as the counts below say. `view` is the camera's matrix.
    virtual void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) = 0;
    virtual uint32_t GetIndexCount() const { return 0; }     // 0: the vertices are plain triangles
    virtual uint32_t GetVertexCount() const = 0;

    const GrBound& Bound() const { return m_bound; }
    uint32_t BoundRange() const { return m_boundRange; }     // whose matrix takes the bound into the world
    uint32_t RangeCount() const { return static_cast<uint32_t>(m_rangeCounts.Count()); }
    uint32_t MatrixSlotCount() const { return m_matrixSlots; }
    GrRangeTables RangeTables() const { return {m_rangeCounts, m_rangeBones}; }

protected:
    explicit CIGrDynamicGeoset(uint32_t bone);     // one range
    explicit CIGrDynamicGeoset(const GrRangeTables& tables);

    // Corners beyond a million, or none at all, leave an empty bound.
    void SetBound(const Vec3& min, const Vec3& max, uint32_t range = 0);

private:
    GrBound m_bound;
    uint32_t m_boundRange = 0;
    Array<uint32_t> m_rangeCounts, m_rangeBones;
    uint32_t m_matrixSlots;
};
