#include "Graphics/Core/GrGeo.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>
#include <cstring>
#include <numeric>

namespace
{
constexpr uint32_t MOST_INDEXED_VERTICES = 0x10000;

CIGrGeoset* Refused(const char* reason)
{
    LogPrint(LOG_FAILURE, "Geoset refused: %s.\n", reason);
    return nullptr;
}

bool AreBelow(std::span<const uint16_t> indices, uint32_t limit)
{
    return std::all_of(indices.begin(), indices.end(), [limit](uint16_t index) { return index < limit; });
}

// Whether all positions are numbers whose squares are numbers too, as bounds and casts need.
bool AreUsable(const CIGrGeosetVertices& vertices)
{
    constexpr float FARTHEST = 1e15f;
    const uint8_t* position = vertices.bytes.Data();
    for (uint32_t i = 0; i < vertices.count; ++i, position += vertices.stride)
    {
        Vec3 p;
        std::memcpy(&p, position, sizeof p);
        if (!(std::abs(p.x) < FARTHEST && std::abs(p.y) < FARTHEST && std::abs(p.z) < FARTHEST))
            return false;
    }
    return true;
}

// Counts the vertices of each range by what they tell. False when one tells a range that there isn't.
bool CountRangeVertices(const CIGrGeosetVertices& vertices, Array<uint32_t>& rangeVertices)
{
    const uint8_t* index = vertices.bytes.Data() + GrFvfGetSize(vertices.format & GR_FVF_POSITION);
    for (uint32_t i = 0; i < vertices.count; ++i, index += vertices.stride)
    {
        uint32_t range;
        std::memcpy(&range, index, sizeof range);
        if (range >= rangeVertices.Count())
            return false;
        ++rangeVertices[range];
    }
    return true;
}

// What is wrong with the ranges, or null.
const char* SetRanges(CIGrGeoset& geoset, uint32_t rangeCount, const uint32_t* counts, std::span<const uint32_t> bones)
{
    const CIGrGeosetVertices& vertices = geoset.vertices;
    rangeCount = std::max(rangeCount, 1u);
    const bool isIndexed = vertices.format & GR_FVF_MATRIX_INDEX;
    if (rangeCount > 1 && (!isIndexed || rangeCount > vertices.count))
        return "it has more ranges than its vertices can tell";
    geoset.rangeCount = rangeCount;
    geoset.rangeVertices.Resize(rangeCount, 0);
    if (!isIndexed || vertices.count == 0)
        geoset.rangeVertices[0] = vertices.count;
    else if (!CountRangeVertices(vertices, geoset.rangeVertices))
        return "a vertex names a range that it lacks";

    geoset.rangeCounts.Resize(rangeCount, 1);
    if (counts)
        std::copy_n(counts, rangeCount, geoset.rangeCounts.begin());
    geoset.rangeBones.Append(bones);
    if (bones.empty())
        geoset.rangeBones.Resize(size_t(rangeCount) * GR_RANGE_BONES, 0);

    if (const char* wrong = GrRangeTablesFindFault({geoset.rangeCounts, geoset.rangeBones}))
        return wrong;
    geoset.matrixSlots = 1 + *std::max_element(geoset.rangeBones.begin(), geoset.rangeBones.end());
    return nullptr;
}

// With one reference.
CIGrGeoset* Create(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                   const uint16_t* indices, uint32_t rangeCount, const uint32_t* counts,
                   std::span<const uint32_t> bones, uint32_t ownership, const GrKeeper& keeper = {})
{
    if (!ED_CHECK(vertices || vertexCount == 0) || !ED_CHECK(indices || indexCount == 0))
        return nullptr;
    GrBlock<uint8_t> vertexBlock(static_cast<const uint8_t*>(vertices), size_t(vertexCount) * GrFvfGetSize(format),
                                 ownership & GR_OWN_VERTICES, keeper);
    GrBlock<uint16_t> indexBlock(indices, indexCount, ownership & GR_OWN_INDICES, keeper);
    if (vertexBlock.Count() != size_t(vertexCount) * GrFvfGetSize(format) || indexBlock.Count() != indexCount)
        return nullptr;     // a block was too small
    if (!(format & GR_FVF_POSITION))
        return Refused("its vertices have no position");
    if (!AreBelow(indexBlock.Span(), vertexCount))
        return Refused("an index names a vertex that it lacks");

    auto* geoset = new CIGrGeoset(*new CIGrGeosetVertices(format, vertexCount, std::move(vertexBlock)));
    geoset->AddRef();
    geoset->indices = std::move(indexBlock);
    geoset->vertexCount = vertexCount;
    const char* wrong = SetRanges(*geoset, rangeCount, counts, bones);
    if (!AreUsable(geoset->vertices))
        wrong = "a vertex lies nowhere";
    if (wrong)
    {
        geoset->Release();
        return Refused(wrong);
    }
    return geoset;
}

// The handle takes the place of the one reference.
HGrGeoset HandleOf(CIGrGeoset* geoset)
{
    if (!geoset)
        return nullptr;
    HGrGeoset handle = HandleCreate<GrGeometry>(geoset, "HGrGeoset", GR_KEY_GEOSET);
    geoset->Release();
    return handle;
}

CIGrGeoset* StaticGeoset(HGrGeoset handle)
{
    return static_cast<CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, handle));
}
}

HGrGeoset GrGeosetCreate(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                         const uint16_t* indices, uint32_t ownership)
{
    return GrGeosetCreateEx(vertexCount, format, vertices, indexCount, indices, 1, nullptr, {}, ownership);
}

HGrGeoset GrGeosetCreateEx(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                           const uint16_t* indices, uint32_t rangeCount, const uint32_t* counts,
                           std::span<const uint32_t> bones, uint32_t ownership, const GrKeeper& keeper)
{
    if (!ED_CHECK(PropIsInteractive()))
        return nullptr;
    return HandleOf(
        Create(vertexCount, format, vertices, indexCount, indices, rangeCount, counts, bones, ownership, keeper));
}

HGrGeoset GrGeosetCreateShared(HGrGeoset source, uint32_t indexCount, const uint16_t* indices, uint32_t ownership,
                               const GrKeeper& keeper)
{
    CIGrGeoset* from = StaticGeoset(source);
    if (!from || !ED_CHECK(PropIsInteractive()) || !ED_CHECK(indices || indexCount == 0))
        return nullptr;
    GrBlock<uint16_t> block(indices, indexCount, ownership & GR_OWN_INDICES, keeper);
    if (block.Count() != indexCount)
        return nullptr;
    if (!AreBelow(block.Span(), from->vertices.count))
        return HandleOf(Refused("an index names a vertex that it lacks"));

    auto* geoset = new CIGrGeoset(from->vertices);
    geoset->AddRef();
    geoset->indices = std::move(block);
    geoset->vertexCount = from->vertices.count;
    geoset->rangeCount = static_cast<uint32_t>(from->rangeVertices.Count());
    geoset->rangeVertices = from->rangeVertices;
    geoset->rangeCounts = from->rangeCounts;
    geoset->rangeBones = from->rangeBones;
    geoset->matrixSlots = from->matrixSlots;
    return HandleOf(geoset);
}

void GrGeosetSetIndices(HGrGeoset geoset, uint32_t indexCount, const uint16_t* indices, uint32_t vertexCount,
                        uint32_t ownership)
{
    CIGrGeoset* object = StaticGeoset(geoset);
    if (!object || !ED_CHECK(indices || indexCount == 0))
        return;
    GrBlock<uint16_t> block(indices, indexCount, ownership & GR_OWN_INDICES);
    if (block.Count() != indexCount || !ED_CHECK(!object->isMerged) ||
        !ED_CHECK(vertexCount <= object->vertices.count) || !ED_CHECK(AreBelow(block.Span(), vertexCount)))
        return;
    object->indices = std::move(block);
    object->vertexCount = vertexCount;
    object->surface = -1;

    // A range that begins right behind the last vertex counts too.
    uint32_t ranges = 1;
    for (uint32_t sum = object->rangeVertices[0]; ranges < object->rangeVertices.Count() && sum <= vertexCount;
         ++ranges)
        sum += object->rangeVertices[ranges];
    object->rangeCount = ranges;
    GrIdReleaseResources(GR_ID_GEOSET, object->Id());
}

// --- For the other modules ---

struct GrWrittenBytes::Held
{
    List<GrWrittenBytes, &GrWrittenBytes::m_held> list;     // the longest unwanted first
    uint32_t frame = 0;

    static Held& Get()
    {
        static Held& held = *new Held;
        return held;
    }
};

const void* GrWrittenBytes::Get()
{
    if (!m_bytes)
    {
        m_bytes = std::make_unique_for_overwrite<uint8_t[]>(m_count);
        m_write(m_bytes.get());
    }
    Held& held = Held::Get();
    held.list.Append(*this);
    m_frame = held.frame;
    return m_bytes.get();
}

void GrWrittenBytes::ReleaseUnused()
{
    Held& held = Held::Get();
    while (!held.list.IsEmpty() && held.list.First()->m_frame != held.frame)
        held.list.PopFirst()->m_bytes.reset();
    ++held.frame;
}

void GrGeosetFrameUpdate()
{
    GrWrittenBytes::ReleaseUnused();
}

CIGrGeoset* GrGeosetCreateObject(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                                 const uint16_t* indices, uint32_t ownership)
{
    return Create(vertexCount, format, vertices, indexCount, indices, 1, nullptr, {}, ownership);
}

CIGrGeoset* GrGeosetCreateEmpty(uint32_t vertexCount, uint32_t texCoordSets, uint32_t indexCount,
                                const GrGeosetFill& fill)
{
    const auto [format, size] = GrFvfMake(true, texCoordSets, 1);
    const auto fillVertices = [fill, format](void* to) { fill({static_cast<uint8_t*>(to), format, nullptr}); };
    const auto fillIndices = [fill, format](void* to) { fill({nullptr, format, static_cast<uint16_t*>(to)}); };
    auto* geoset = new CIGrGeoset(
        *new CIGrGeosetVertices(format, vertexCount, GrBlock<uint8_t>(size_t(vertexCount) * size, fillVertices)));
    geoset->AddRef();
    geoset->indices = GrBlock<uint16_t>(indexCount, fillIndices);
    geoset->vertexCount = vertexCount;
    SetRanges(*geoset, 1, nullptr, {});
    return geoset;
}

void GrGeosetAppendTransformed(const CIGrGeoset& geoset, const GrGeosetParts& to, GrMergeBase& base,
                               const GrMatrix* matrices, const GrMatrix& textureTransform)
{
    const CIGrGeosetVertices& vertices = geoset.vertices;
    if (!ED_CHECK(base.vertex + uint64_t(vertices.count) <= MOST_INDEXED_VERTICES))
        return;
    if (to.vertices)
        ConvertFvf(to.vertices, base.vertex, to.format, vertices.bytes.Data(), vertices.format, vertices.count,
                   matrices, matrices);
    if (to.vertices && GrFvfGetTexCoordSets(to.format))
        GrFvfTransformTexCoords(to.vertices, base.vertex, to.format, 0, vertices.count, textureTransform);
    if (to.indices)
        std::ranges::transform(geoset.indices.Span(), to.indices + base.index,
                               [&](uint16_t index) { return static_cast<uint16_t>(index + base.vertex); });
    base.vertex += vertices.count;
    base.index += static_cast<uint32_t>(geoset.indices.Count());
}

void GrGeosetFillTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, const Vec2& uv, uint32_t set)
{
    if (GrFvfGetTexCoordSets(geoset.vertices.format) > set || !ED_CHECK(set < GrFvfGetTexCoordSets(format)))
        return;
    const uint32_t stride = GrFvfGetSize(format);
    uint8_t* at = vertices + GrFvfGetSize(format & ((GR_FVF_TEXCOORD0 << set) - 1));
    for (uint32_t i = 0; i < geoset.vertices.count; ++i, at += stride)
        std::memcpy(at, &uv, sizeof uv);
}

void GrGeosetClearTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, uint32_t set)
{
    GrGeosetFillTexCoords(geoset, vertices, format, {}, set);
}

uint32_t GrGeosetGetRangeCount(const CIGrGeoset& geoset)
{
    return geoset.rangeCount;
}

uint32_t GrGeosetGetMatrixSlotCount(const CIGrGeoset& geoset)
{
    return geoset.matrixSlots;
}

GrRangeTables GrGeosetGetRangeTables(const CIGrGeoset& geoset)
{
    return {geoset.rangeCounts, geoset.rangeBones};
}

// Each model that has the geoset asks, and vertices stay as they are.
void GrGeosetGetRangeBounds(const CIGrGeoset& geoset, Array<GrBound>& bounds)
{
    CIGrGeosetVertices& vertices = geoset.vertices;
    if (vertices.rangeBounds.IsEmpty())
    {
        const uint8_t* bytes = vertices.bytes.Data();
        for (const uint32_t count : geoset.rangeVertices)
        {
            vertices.rangeBounds.Append(GrBoundFromPoints(count, bytes, vertices.stride));
            bytes += size_t(count) * vertices.stride;
        }
    }
    bounds.Append(std::span<const GrBound>(vertices.rangeBounds));
}

const char* GrRangeTablesFindFault(const GrRangeTables& tables)
{
    size_t used = 0;
    for (const uint32_t count : tables.counts)
    {
        if (count == 0 || count > GR_RANGE_BONES)
            return "a range follows no bone, or too many";
        used += count;
    }
    if (used > tables.bones.size())
        return "its ranges follow more bones than are listed";
    const auto isPossible = [](uint32_t bone) { return bone < GR_MOST_BONES; };
    return std::all_of(tables.bones.begin(), tables.bones.end(), isPossible) ? nullptr : "it names an impossible bone";
}

// --- Dynamic geosets ---

CIGrDynamicGeoset::CIGrDynamicGeoset(uint32_t bone)
    : GrGeometry(GR_ID_DYNAMIC_GEOSET), m_rangeCounts{1}, m_rangeBones{bone}, m_matrixSlots(bone + 1)
{
}

CIGrDynamicGeoset::CIGrDynamicGeoset(const GrRangeTables& tables) : GrGeometry(GR_ID_DYNAMIC_GEOSET)
{
    m_rangeCounts.Append(tables.counts);
    m_rangeBones.Append(tables.bones);
    if (m_rangeCounts.IsEmpty())
        m_rangeCounts.Append(1);
    const size_t used = std::accumulate(m_rangeCounts.begin(), m_rangeCounts.end(), size_t(0));
    if (m_rangeBones.Count() < used)
        m_rangeBones.Resize(used, 0);
    m_matrixSlots = 1 + *std::max_element(m_rangeBones.begin(), m_rangeBones.end());
}

void CIGrDynamicGeoset::SetBound(const Vec3& min, const Vec3& max, uint32_t range)
{
    constexpr float FARTHEST = 1e6f;
    const auto isNear = [](float place) { return std::fabs(place) <= FARTHEST; };
    const bool isUsable =
        isNear(min.x) && isNear(min.y) && isNear(min.z) && isNear(max.x) && isNear(max.y) && isNear(max.z);
    m_bound = isUsable ? GrBoundFromBox(min, max) : GrBound();
    m_boundRange = range;
}

// --- What the layer asks ---

DdiGeosetIndices DdiGeosetGetIndices(uint32_t geoset)
{
    const auto* object = GrIdGetAs<CIGrGeoset>(GR_ID_GEOSET, geoset);
    if (!object)
        return {};
    return {object->indices.Data(), static_cast<uint32_t>(object->indices.Count()), object->vertexCount};
}

DdiGeosetVertices DdiGeosetGetVertices(uint32_t vertices)
{
    const auto* object = GrIdGetAs<CIGrGeosetVertices>(GR_ID_VERTICES, vertices);
    return object ? DdiGeosetVertices{object->bytes.Data(), object->count, object->format} : DdiGeosetVertices{};
}

GrFvf DdiDynamicGetVertexFormat(uint32_t dynamicGeoset)
{
    const auto* object = GrIdGetAs<CIGrDynamicGeoset>(GR_ID_DYNAMIC_GEOSET, dynamicGeoset);
    return object ? object->GetVertexFormat() : 0;
}

uint32_t DdiDynamicGetIndexCount(uint32_t dynamicGeoset)
{
    const auto* object = GrIdGetAs<CIGrDynamicGeoset>(GR_ID_DYNAMIC_GEOSET, dynamicGeoset);
    return object ? object->GetIndexCount() : 0;
}

uint32_t DdiDynamicGetVertexCount(uint32_t dynamicGeoset)
{
    const auto* object = GrIdGetAs<CIGrDynamicGeoset>(GR_ID_DYNAMIC_GEOSET, dynamicGeoset);
    return object ? object->GetVertexCount() : 0;
}

void DdiDynasetOutputVertices(uint32_t dynamicGeoset, uint32_t view, DdiDynamicOutput& output)
{
    auto* object = GrIdGetAs<CIGrDynamicGeoset>(GR_ID_DYNAMIC_GEOSET, dynamicGeoset);
    const auto* viewObject = view == GR_ID_NONE ? nullptr : GrViewGetById(view);
    if (object)
        object->OutputVertices(output, viewObject ? GrViewGetViewMatrix(viewObject) : GR_MATRIX_IDENTITY);
}
