#include "Base/rtl/BTree.h"
#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Win/Com.h"

#include <algorithm>
#include <bit>
#include <cstddef>

// A part of a Direct3D buffer, in the ring of its block. One that is static waits in its geoset's cache, also after the
// block has let it go; one that is dynamic ends with the frame.
struct Dx9BufferAlloc : RingNode
{
    // Null: its data is lost.
    Dx9BufferBlock* Block() const { return static_cast<Dx9BufferBlock*>(owner); }

    uint32_t format = 0;      // of vertices; 0 for indices
    GrFvf coreFormat = 0;     // of vertices, as the core names it
    uint32_t offset = 0;
    uint32_t reserved = 0;     // with the gap before it
    uint32_t stride = 0;
    uint32_t size = 0;
    ListLink ending;     // goes when the next frame starts
};

// One Direct3D buffer. Allocations follow each other; their space comes back only for all of them at once.
struct Dx9BufferBlock
{
    IDirect3DIndexBuffer9* indices = nullptr;     // one of these two
    IDirect3DVertexBuffer9* vertices = nullptr;
    uint32_t size = 0;
    uint32_t used = 0;
    uint32_t live = 0;     // of the used bytes
    bool dynamic = false;
    uint32_t boundFrame = 0;
    uint32_t lockFrame = 0;
    ListLink byUse;
    ListLink shared;     // with others of its kind; one that was made for a large allocation has none
    RingNode allocs;     // the ring of its allocations

    Dx9BufferBlock() { RingSetOwner(&allocs, this); }
    ~Dx9BufferBlock() { RingDissolve(&allocs); }

    // What it still holds is uploaded again when it is next drawn.
    void Empty()
    {
        RingDissolve(&allocs);
        RingSetOwner(&allocs, this);
        used = live = 0;
    }

    HRESULT Lock(uint32_t offset, uint32_t bytes, void** data, DWORD flags)
    {
        return vertices ? vertices->Lock(offset, bytes, data, flags) : indices->Lock(offset, bytes, data, flags);
    }
    void Unlock() { Dx9Check(vertices ? vertices->Unlock() : indices->Unlock()); }
};

enum class Dx9BufferKind
{
    VERTICES,
    INDICES
};

struct Dx9BufferPool
{
    uint32_t frame = 1;     // never 0
    BlockPool<Dx9BufferAlloc> allocs;
    List<Dx9BufferAlloc, &Dx9BufferAlloc::ending> ending;
    List<Dx9BufferBlock, &Dx9BufferBlock::byUse> byUse;          // the least recently used one first
    List<Dx9BufferBlock, &Dx9BufferBlock::shared> shared[2];     // by Dx9BufferKind
};

namespace
{
using Kind = Dx9BufferKind;

constexpr uint32_t IDLE_FRAMES = 600;

// From here on an allocation gets a buffer of its own.
uint32_t LeastOwnSize()
{
    return g_dx9Version->sharedBufferSize * 2 / 3;
}

// --- Blocks

// Makes room when the first attempt fails, and takes main memory when the second does.
HRESULT CreateBuffer(Dx9Device& device, Dx9BufferBlock& block, Kind kind)
{
    const DWORD usage =
        D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY | (device.life.softwareVertices ? D3DUSAGE_SOFTWAREPROCESSING : 0);
    HRESULT result = D3D_OK;
    for (const D3DPOOL pool : {D3DPOOL_DEFAULT, D3DPOOL_DEFAULT, D3DPOOL_SYSTEMMEM})
    {
        result = kind == Kind::VERTICES
                     ? device.d3d->CreateVertexBuffer(block.size, usage, 0, pool, &block.vertices, nullptr)
                     : device.d3d->CreateIndexBuffer(block.size, usage, D3DFMT_INDEX16, pool, &block.indices, nullptr);
        if (SUCCEEDED(result) || result == D3DERR_DRIVERINTERNALERROR)
            break;
        device.d3d->EvictManagedResources();
    }
    return result;
}

void DestroyBlock(Dx9Device& device, Dx9BufferBlock* block)
{
    Dx9Buffers& buffers = device.buffers;
    if (buffers.boundIndices == block)
        buffers.boundIndices = nullptr;
    if (buffers.boundStream == block)
        buffers.boundStream = nullptr;
    Dx9ReleaseInterface(block->vertices);
    Dx9ReleaseInterface(block->indices);
    delete block;
}

Dx9BufferBlock* CreateBlock(Dx9Device& device, Kind kind, uint32_t size, bool dynamic)
{
    Dx9BufferPool& pool = *device.buffers.pool;
    auto* block = new Dx9BufferBlock;
    block->size = size;
    block->dynamic = dynamic;
    block->boundFrame = pool.frame;
    pool.byUse.Append(*block);
    const HRESULT result = CreateBuffer(device, *block, kind);
    if (SUCCEEDED(result))
        return block;
    DestroyBlock(device, block);
    if (result == D3DERR_DRIVERINTERNALERROR)
        Dx9DeviceSetDriverError(device);
    if (result == E_OUTOFMEMORY)
        MemFailOutOfMemory(EdSourceName(__FILE__), __LINE__);
    return nullptr;
}

// --- Allocations

uint32_t Padding(const Dx9BufferBlock& block, uint32_t stride)
{
    return (stride - block.used % stride) % stride;
}

Dx9BufferBlock* FindSharedBlock(Dx9Device& device, Kind kind, uint32_t size, uint32_t stride, bool dynamic)
{
    auto& shared = device.buffers.pool->shared[static_cast<size_t>(kind)];
    for (Dx9BufferBlock& block : shared)
        if (block.dynamic == dynamic && block.size - block.used >= size + Padding(block, stride))
            return &block;
    Dx9BufferBlock* block = CreateBlock(device, kind, g_dx9Version->sharedBufferSize, dynamic);
    if (block)
        shared.Prepend(*block);
    return block;
}

Dx9BufferAlloc* Dx9BufferAllocate(Dx9Device& device, Kind kind, uint32_t stride, uint32_t count, bool dynamic)
{
    Dx9BufferPool& pool = *device.buffers.pool;
    const uint64_t bytes = uint64_t(stride) * count;
    if (!ED_CHECK(stride > 0 && count > 0 && bytes <= MEM_MAX_SIZE))
        return nullptr;
    const auto size = static_cast<uint32_t>(bytes);
    Dx9BufferBlock* block = size >= LeastOwnSize() ? CreateBlock(device, kind, size, dynamic)
                                                   : FindSharedBlock(device, kind, size, stride, dynamic);
    if (!block)
        return nullptr;

    const uint32_t padding = Padding(*block, stride);
    Dx9BufferAlloc* alloc = pool.allocs.New();
    RingJoin(alloc, &block->allocs);
    alloc->offset = block->used + padding;
    alloc->reserved = size + padding;
    alloc->stride = stride;
    alloc->size = size;
    block->used += alloc->reserved;
    block->live += alloc->reserved;
    if (dynamic)
        pool.ending.Append(*alloc);
    return alloc;
}

Dx9BufferAlloc* Dx9BufferAllocVertices(Dx9Device& device, GrFvf format, uint32_t count, bool dynamic)
{
    Dx9BufferAlloc* alloc = Dx9BufferAllocate(device, Kind::VERTICES, GrFvfGetSize(format), count, dynamic);
    if (alloc)
    {
        alloc->format = Dx9FvfFromCore(format);
        alloc->coreFormat = format;
    }
    return alloc;
}

Dx9BufferAlloc* Dx9BufferAllocIndices(Dx9Device& device, uint32_t count, bool dynamic)
{
    return Dx9BufferAllocate(device, Kind::INDICES, sizeof(uint16_t), count, dynamic);
}

void Dx9BufferFree(Dx9Device& device, Dx9BufferAlloc* alloc)
{
    if (Dx9BufferBlock* block = alloc->Block())
    {
        if (alloc->reserved == block->size)
            DestroyBlock(device, block);
        else
            block->live -= alloc->reserved;
    }
    device.buffers.pool->allocs.Delete(alloc);
}

// Draws that were queued may still need it.
void Dx9BufferFreeLater(Dx9Device& device, Dx9BufferAlloc*& field)
{
    if (Dx9BufferAlloc* alloc = std::exchange(field, nullptr))
        device.buffers.pool->ending.Append(*alloc);
}

// Null when there is nothing to write to.
void* Dx9BufferLock(Dx9Device& device, Dx9BufferAlloc* alloc)
{
    if (!alloc || !ED_CHECK(alloc->Block()))
        return nullptr;
    Dx9BufferBlock& block = *alloc->Block();
    const uint32_t frame = device.buffers.pool->frame;
    // The first lock of a frame gets fresh memory, and the others promise to leave alone what was drawn from.
    const bool discard = block.dynamic && block.lockFrame != frame;
    DWORD flags = D3DLOCK_NOSYSLOCK | (discard ? D3DLOCK_DISCARD : D3DLOCK_NOOVERWRITE);
    if (device.adapter.compat & DX9_PLAIN_LOCKS)
        flags = 0;
    void* data = nullptr;
    const HRESULT result = block.Lock(alloc->offset, alloc->size, &data, flags);
    if (result == D3DERR_DRIVERINTERNALERROR)
        Dx9DeviceSetDriverError(device);
    if (FAILED(result))
        return nullptr;
    block.lockFrame = frame;
    return data;
}

void Dx9BufferTouch(Dx9Device& device, Dx9BufferBlock& block)
{
    block.boundFrame = device.buffers.pool->frame;
    device.buffers.pool->byUse.Append(block);
}

void CreatePool(Dx9Device& device)
{
    if (!device.buffers.pool)
        device.buffers.pool = new Dx9BufferPool;
}

// --- Sorting triangles

struct Triangle
{
    uint32_t key;     // rises with the distance
    uint16_t corners[3];
};

// Floats as numbers in the same order, so that those that are none have a place too.
uint32_t OrderedBits(float value)
{
    const auto bits = std::bit_cast<uint32_t>(value);
    return bits & 0x80000000 ? ~bits : bits | 0x80000000;
}

// --- Geosets

// The attributes that the material needs, as far as they can be had. They do for materials that need less, too.
GrFvf AdjustFormat(GrFvf format, uint32_t materialFlags)
{
    constexpr GrFvf FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL;
    const bool needsNormal =
        (materialFlags & GR_MAT_GENERATED) || ((materialFlags & GR_MAT_LIT) && !(format & GR_FVF_COLOR));
    if (needsNormal && !(format & GR_FVF_PACKED_FRAME))     // which holds a normal
        format |= GR_FVF_NORMAL;
    if ((materialFlags & GR_MAT_FRAME) && (!(format & GR_FVF_PACKED_FRAME) || (format & FRAME) == FRAME))
        format = (format & ~FRAME) | GR_FVF_PACKED_FRAME;
    return format;
}

// Whether the shader can't do it, as it lacks room for one of the bones. Their order in the vertices tells nothing.
bool SkinsOnProcessor(const Dx9Device& device, const DdiGeosetVertices& source)
{
    if (!(source.format & GR_FVF_MATRIX_INDEX))
        return false;
    if (device.adapter.compat & DX9_SOFTWARE_SKINNING)
        return true;
    constexpr size_t BEHIND_POSITION = 3 * sizeof(float);
    const size_t size = GrFvfGetSize(source.format);
    uint32_t highest = 0;
    for (size_t i = 0; i < source.vertexCount; ++i)
    {
        uint32_t bone;
        std::memcpy(&bone, source.vertices + i * size + BEHIND_POSITION, sizeof bone);
        highest = std::max(highest, bone);
    }
    return highest >= device.life.boneMatrices;
}

// Uploads vertices; they stay for later draws unless they were skinned for this one.
void UploadVertices(Dx9Device& device, uint32_t materialFlags, const DdiDrawPart& part, uint32_t span,
                    Dx9BufferAlloc*& cached, Dx9Geometry& geometry)
{
    const DdiGeosetVertices source = g_dx9Core.geosetGetVertices(part.vertices);
    const bool skin = SkinsOnProcessor(device, source);
    GrFvf format = AdjustFormat(source.format, materialFlags);
    if (skin)
        format &= ~GR_FVF_MATRIX_INDEX;
    const uint32_t count = skin ? std::min(span, source.vertexCount) : source.vertexCount;
    if (count == 0)
        return;
    Dx9BufferAlloc* alloc = Dx9BufferAllocVertices(device, format, count, skin);
    void* data = Dx9BufferLock(device, alloc);
    if (!data)
    {
        if (!skin)
            Dx9BufferFreeLater(device, alloc);
        return;
    }
    const GrMatrix* matrices = skin ? g_dx9Core.modelGetTransforms(part.model, part.part) : nullptr;
    g_dx9Core.convertFvf(data, format, source.vertices, source.format, count, matrices);
    alloc->Block()->Unlock();
    geometry.vertices = alloc;
    geometry.transformed = skin;
    if (!skin)
    {
        cached = alloc;
        g_dx9Core.idMarkResident(device.id, GR_ID_VERTICES, part.vertices);
    }
}

void UploadIndices(Dx9Device& device, const DdiDrawPart& part, const DdiGeosetIndices& source,
                   Dx9Buffers::Indices& cached, Dx9Geometry& geometry)
{
    const bool sort = (part.flags & GR_MATERIAL_SORTED) != 0;
    if (source.indexCount == 0)
        return;
    Dx9BufferAlloc* alloc = Dx9BufferAllocIndices(device, source.indexCount, sort);
    auto* data = static_cast<uint16_t*>(Dx9BufferLock(device, alloc));
    if (!data)
    {
        if (!sort)
            Dx9BufferFreeLater(device, alloc);
        return;
    }
    if (sort)
        Dx9BufferSortTriangles(part, source, data);
    else
        MemCopy(data, source.indices, source.indexCount * sizeof(uint16_t));
    alloc->Block()->Unlock();
    geometry.indices = alloc;
    if (!sort)
    {
        cached = {alloc, source.vertexCount};
        g_dx9Core.idMarkResident(device.id, GR_ID_GEOSET, part.geometry);
    }
}

template <typename Entry>
Entry& EntryOf(Array<Entry>& cache, uint32_t id)
{
    if (id >= cache.Count())
        cache.Resize(id + size_t(1), Entry{});
    return cache[id];
}
}

void Dx9BufferSortTriangles(const DdiDrawPart& part, const DdiGeosetIndices& source, uint16_t* indices)
{
    const DdiGeosetVertices vertices = g_dx9Core.geosetGetVertices(part.vertices);
    const GrPlane* planes = g_dx9Core.modelGetDepthPlanes(part.view, part.model, part.part);
    const uint32_t count = std::min(source.vertexCount, vertices.vertexCount);
    static Array<float> distances;
    static Array<Triangle> triangles;
    distances.Resize(count);
    triangles.Resize(source.indexCount / 3);
    g_dx9Core.fvfPlaneDistances(distances.Data(), vertices.vertices, vertices.format, count, planes);

    const uint16_t* corner = source.indices;
    for (Triangle& triangle : triangles)
    {
        float d[3];
        for (size_t i = 0; i < 3; ++i)
        {
            triangle.corners[i] = *corner++;
            d[i] = distances[triangle.corners[i]];
        }
        triangle.key = OrderedBits(part.flags & GR_MATERIAL_SORT_BY_NEAREST  ? std::min({d[0], d[1], d[2]})
                                   : part.flags & GR_MATERIAL_SORT_BY_CENTRE ? d[0] + d[1] + d[2]
                                                                             : std::max({d[0], d[1], d[2]}));
    }
    std::ranges::sort(
        triangles, [](const Triangle& a, const Triangle& b)
        { return a.key != b.key ? a.key > b.key : std::ranges::lexicographical_compare(a.corners, b.corners); });
    for (const Triangle& triangle : triangles)
        indices = std::copy_n(triangle.corners, 3, indices);
}

Dx9Geometry Dx9BufferGetGeoset(Dx9Device& device, uint32_t materialFlags, const DdiDrawPart& part)
{
    CreatePool(device);
    Dx9BufferAlloc*& vertices = EntryOf(device.buffers.vertices, part.vertices);
    Dx9Buffers::Indices& indices = EntryOf(device.buffers.indices, part.geometry);
    if (vertices && (!vertices->Block() || AdjustFormat(vertices->coreFormat, materialFlags) != vertices->coreFormat))
        Dx9BufferFreeLater(device, vertices);
    if (indices.alloc && (!indices.alloc->Block() || (part.flags & GR_MATERIAL_SORTED)))
        Dx9BufferFreeLater(device, indices.alloc);

    Dx9Geometry geometry;
    geometry.vertices = vertices;
    geometry.indices = indices.alloc;
    geometry.vertexSpan = indices.vertexSpan;
    if (!geometry.vertices || !geometry.indices)
    {
        const DdiGeosetIndices source = g_dx9Core.geosetGetIndices(part.geometry);
        geometry.vertexSpan = source.vertexCount;
        if (!geometry.vertices)
            UploadVertices(device, materialFlags, part, source.vertexCount, vertices, geometry);
        if (!geometry.indices)
            UploadIndices(device, part, source, indices, geometry);
    }
    // Without its indices a geoset's vertices form no triangles.
    if (!geometry.vertices || !geometry.indices)
        return {};
    geometry.format = geometry.vertices->format;
    g_dx9Core.perfAddCounter(geometry.transformed ? GR_PERF_DYNAMIC_UPLOADS : GR_PERF_STATIC_UPLOADS,
                             geometry.vertices->size / geometry.vertices->stride);
    return geometry;
}

Dx9Geometry Dx9BufferGetDynaset(Dx9Device& device, const DdiDrawPart& part)
{
    CreatePool(device);
    DdiDynamicOutput output = {};
    output.format = g_dx9Core.dynamicGetVertexFormat(part.geometry);
    output.vertexCount = g_dx9Core.dynamicGetVertexCount(part.geometry);
    output.indexCount = g_dx9Core.dynamicGetIndexCount(part.geometry);
    output.drawFlags = part.flags;
    if (output.vertexCount == 0)
        return {};

    Dx9Geometry geometry;
    geometry.vertices = Dx9BufferAllocVertices(device, output.format, output.vertexCount, true);
    output.vertices = Dx9BufferLock(device, geometry.vertices);
    if (output.indexCount)
    {
        geometry.indices = Dx9BufferAllocIndices(device, output.indexCount, true);
        output.indices = static_cast<uint16_t*>(Dx9BufferLock(device, geometry.indices));
    }
    const bool whole = output.vertices && (output.indices || !output.indexCount);
    if (whole)
    {
        output.matrices = g_dx9Core.modelGetTransforms(part.model, part.part);
        g_dx9Core.dynamicOutputVertices(part.geometry, part.view, output);
    }
    if (output.indices)
        geometry.indices->Block()->Unlock();
    if (output.vertices)
        geometry.vertices->Block()->Unlock();
    if (!whole)
        return {};
    geometry.format = geometry.vertices->format;
    geometry.vertexSpan = output.vertexCount;
    geometry.transformed = output.matricesApplied;
    return geometry;
}

void Dx9BufferSetIndices(Dx9Device& device, Dx9BufferAlloc* indices)
{
    if (!ED_CHECK(device.buffers.pool && indices && indices->Block()))
        return;
    Dx9BufferTouch(device, *indices->Block());
    if (device.buffers.boundIndices == indices->Block())
        return;
    Dx9Check(device.d3d->SetIndices(indices->Block()->indices));
    device.buffers.boundIndices = indices->Block();
}

void Dx9BufferSetStream(Dx9Device& device, Dx9BufferAlloc* vertices)
{
    if (!ED_CHECK(device.buffers.pool && vertices && vertices->Block() && vertices->format))
        return;
    Dx9Buffers& buffers = device.buffers;
    Dx9BufferTouch(device, *vertices->Block());
    if (buffers.boundStream == vertices->Block() && buffers.boundStride == vertices->stride)
        return;
    Dx9Check(device.d3d->SetStreamSource(0, vertices->Block()->vertices, 0, vertices->stride));
    buffers.boundStream = vertices->Block();
    buffers.boundStride = vertices->stride;
}

void Dx9BufferUnbind(Dx9Device& device)
{
    device.d3d->SetStreamSource(0, nullptr, 0, 0);
    device.d3d->SetIndices(nullptr);
    device.buffers.boundStream = nullptr;
    device.buffers.boundIndices = nullptr;
}

Dx9BufferRange Dx9BufferGetRange(const Dx9BufferAlloc* alloc)
{
    return {alloc->offset / alloc->stride, alloc->size / alloc->stride};
}

void Dx9BufferPrepare(Dx9Device& device)
{
    CreatePool(device);
    if (const Dx9BufferBlock* block = FindSharedBlock(device, Kind::VERTICES, 0, 1, false))
        block->vertices->PreLoad();
}

void Dx9BufferBeginFrame(Dx9Device& device)
{
    Dx9BufferPool* pool = device.buffers.pool;
    if (!pool)
        return;
    while (Dx9BufferAlloc* alloc = pool->ending.PopFirst())
        Dx9BufferFree(device, alloc);
    for (Dx9BufferBlock& block : pool->byUse)
    {
        if (pool->frame - block.boundFrame > IDLE_FRAMES)
        {
            DestroyBlock(device, &block);
            continue;
        }
        const bool spent = block.used > block.size / 4 * 3 && block.live < block.size / 4;
        if (!block.dynamic && !spent)
            continue;
        block.Empty();
        void* data = nullptr;
        if (!block.dynamic && SUCCEEDED(block.Lock(0, 0, &data, D3DLOCK_DISCARD)))
            block.Unlock();
    }
    if (++pool->frame == 0)
        pool->frame = 1;
}

void Dx9BufferReleaseAll(Dx9Device& device)
{
    Dx9Buffers& buffers = device.buffers;
    if (!ED_CHECK(!device.batch.executing) || !buffers.pool)
        return;
    if (buffers.boundStream || buffers.boundIndices)
        Dx9BufferUnbind(device);
    while (Dx9BufferBlock* block = buffers.pool->byUse.First())
        DestroyBlock(device, block);
    buffers.pool->ending.UnlinkAll();
    delete std::exchange(buffers.pool, nullptr);
    buffers.indices.Free();
    buffers.vertices.Free();
}

void Dx9BufferReleaseIndices(Dx9Device& device, uint32_t geoset)
{
    if (geoset < device.buffers.indices.Count())
        Dx9BufferFreeLater(device, device.buffers.indices[geoset].alloc);
}

void Dx9BufferReleaseVertices(Dx9Device& device, uint32_t vertices)
{
    if (vertices < device.buffers.vertices.Count())
        Dx9BufferFreeLater(device, device.buffers.vertices[vertices]);
}
