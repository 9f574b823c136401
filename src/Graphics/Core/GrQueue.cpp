// The render queue: from the models of a call to the packets that draw their visible parts, in the right order.

#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModelInt.h"

#include <bit>
#include <limits>

namespace
{
constexpr uint32_t ALL_CATEGORIES = 0xFFFFFFFF;
constexpr uint32_t HALF_COLOR = 0x2000;     // in the creation flags of a material

enum class Sorting
{
    GROUPED,         // by material and texture, the nearest groups first: little is drawn twice
    FAR_TO_NEAR,     // for what shines through
    BY_KEYS
};

Sorting SortingOf(uint32_t bucket)
{
    constexpr uint32_t LAST_OPAQUE = 3, FIRST_BY_KEYS = 12, LAST_BY_KEYS = 14;
    if (bucket <= LAST_OPAQUE)
        return Sorting::GROUPED;
    return bucket >= FIRST_BY_KEYS && bucket <= LAST_BY_KEYS ? Sorting::BY_KEYS : Sorting::FAR_TO_NEAR;
}

// What a part is sorted by, as numbers that compare in one step each. Parts that tie keep the order they came in.
struct Entry
{
    uint64_t first, second;
    uint32_t view;
    uint32_t order;
    GrQueuedPart queued;

    friend bool operator<(const Entry& a, const Entry& b)
    {
        if (a.first != b.first)
            return a.first < b.first;
        if (a.second != b.second)
            return a.second < b.second;
        return a.view != b.view ? a.view < b.view : a.order < b.order;
    }
};

constexpr uint64_t Pair(uint32_t high, uint32_t low)
{
    return uint64_t(high) << 32 | low;
}

// Depths are never negative, so their bits compare as they do.
uint32_t DepthBits(float depth)
{
    return std::bit_cast<uint32_t>(depth);
}

// The smallest depth of the parts that share a material description, or a texture set.
class NearestDepths
{
public:
    void Forget() { std::fill(m_depths.begin(), m_depths.end(), FARTHEST); }

    void Lower(uint32_t key, float depth)
    {
        if (key >= m_depths.Count())
            m_depths.Resize(key + size_t(1), FARTHEST);
        float& nearest = m_depths.Data()[key];
        nearest = std::min(nearest, depth);
    }

    // Depths of earlier calls stay; what they didn't have counts as nearest of all.
    void Keep(uint32_t key)
    {
        if (key >= m_depths.Count())
            m_depths.Resize(key + size_t(1), 0);
    }

    float Of(uint32_t key) const { return m_depths.Data()[key]; }

private:
    static constexpr float FARTHEST = std::numeric_limits<float>::infinity();
    Array<float> m_depths;
};

class Queue
{
public:
    void Render(GrDevice& device, uint32_t deviceId, std::span<const HGrModel> models, uint32_t flags);

private:
    void FindDepths(bool keepsThem);
    void Sort();
    Entry MakeEntry(const GrQueuedPart& queued, uint32_t order) const;
    const Entry* AssignLights(GrDevice& device, uint32_t deviceId, const Entry* begin) const;
    void WriteBatch(GrDevice& device, const Entry* begin, const Entry* end) const;
    void WritePart(GrDevice& device, const GrQueuedPart& queued, uint32_t group) const;

    NearestDepths m_byMaterial, m_byTextures;
    Array<GrQueuedPart> m_queued;
    Array<Entry> m_buckets[GR_BUCKETS];
    Array<Entry> m_entries;     // those of all buckets in a row
};

void Queue::Render(GrDevice& device, uint32_t deviceId, std::span<const HGrModel> models, uint32_t flags)
{
    m_queued.Clear();
    for (const HGrModel handle : models)
        if (GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle))
            GrModelQueue(deviceId, *model, GrDeviceGetTriangles(device), ALL_CATEGORIES, flags, m_queued);

    FindDepths(flags & GR_RENDER_KEEP_DEPTHS);
    Sort();
    for (const Entry* at = m_entries.begin(); at != m_entries.end();)
    {
        const Entry* end = AssignLights(device, deviceId, at);
        WriteBatch(device, at, end);
        at = end;
    }
}

void Queue::FindDepths(bool keepsThem)
{
    if (!keepsThem)
    {
        m_byMaterial.Forget();
        m_byTextures.Forget();
    }
    for (const GrQueuedPart& queued : m_queued)
    {
        const GrModelPart& part = queued.Part();
        if (keepsThem)
        {
            m_byMaterial.Keep(part.drawInfo.description);
            m_byTextures.Keep(part.drawInfo.textureSet);
        }
        else
        {
            m_byMaterial.Lower(part.drawInfo.description, part.depth);
            m_byTextures.Lower(part.drawInfo.textureSet, part.depth);
        }
    }
}

Entry Queue::MakeEntry(const GrQueuedPart& queued, uint32_t order) const
{
    const GrModelPart& part = queued.Part();
    const uint32_t material = part.drawInfo.description, textures = part.drawInfo.textureSet;
    switch (SortingOf(part.drawInfo.sortOrder))
    {
    case Sorting::GROUPED:
        return {Pair(DepthBits(m_byMaterial.Of(material)), material),
                Pair(DepthBits(m_byTextures.Of(textures)), textures), part.view, order, queued};
    case Sorting::FAR_TO_NEAR:
        return {Pair(~DepthBits(part.depth), material), textures, part.view, order, queued};
    case Sorting::BY_KEYS:
        break;
    }
    return {material, textures, part.view, order, queued};
}

void Queue::Sort()
{
    for (Array<Entry>& bucket : m_buckets)
        bucket.Clear();
    uint32_t order = 0;
    for (const GrQueuedPart& queued : m_queued)
        m_buckets[queued.Part().drawInfo.sortOrder].Append(MakeEntry(queued, order++));

    m_entries.Clear();
    for (Array<Entry>& bucket : m_buckets)
    {
        std::sort(bucket.begin(), bucket.end());
        m_entries.Append(std::span<const Entry>(bucket));
    }
}

// Gives lights to parts until they don't fit into the device's slots any more. Answers where the batch ends: it has at
// least one part, whatever its lights are.
const Entry* Queue::AssignLights(GrDevice& device, uint32_t deviceId, const Entry* begin) const
{
    const bool lightsAll = GrDeviceIsDebugged(device);
    uint32_t batchMask = 0;
    for (const Entry* at = begin; at != m_entries.end(); ++at)
    {
        const GrModel& model = *at->queued.model;
        GrModelPart& part = at->queued.Part();
        part.lights = 0;
        const bool isLit = (lightsAll || part.drawInfo.materialFlags & GR_MAT_LIT) &&
                           (!part.IsDynamic() || part.Dynamic().GetVertexFormat() & GR_FVF_NORMAL);
        if (isLit && !GrLightAssign(deviceId, model.zone, model.secondZone, part.bound, part.lights, batchMask) &&
            at != begin)
            return at;
    }
    return m_entries.end();
}

template <typename Packet>
Packet& AddDraw(GrDevice& device)
{
    auto* packet = static_cast<Packet*>(GrDeviceAllocDraw(device, sizeof(Packet)));
    packet->op = Packet::OPCODE;
    return *packet;
}

void Queue::WriteBatch(GrDevice& device, const Entry* begin, const Entry* end) const
{
    const size_t batch = GrDeviceBeginDraws(device);
    uint32_t material = GR_ID_NONE, textures = GR_ID_NONE;
    uint32_t group = 0, bucket = 0;
    for (const Entry* at = begin; at != end; ++at)
    {
        const GrMaterialDrawInfo& info = at->queued.Part().drawInfo;
        if (info.description != material)
        {
            material = info.description;
            auto& packet = AddDraw<DdiMaterial>(device);
            packet.material = material;
            packet.flags = info.materialFlags;
        }
        if (info.textureSet != textures)
        {
            textures = info.textureSet;
            auto& packet = AddDraw<DdiTextureSet>(device);
            packet.textureSet = textures;
            packet.nearestDepth = m_byTextures.Of(textures);
        }
        // Parts of a group may change places on the device.
        if (info.sortOrder != bucket || SortingOf(info.sortOrder) == Sorting::FAR_TO_NEAR)
            ++group;
        bucket = info.sortOrder;
        WritePart(device, at->queued, group);
    }
    GrDeviceEndDraws(device, batch);
}

void Queue::WritePart(GrDevice& device, const GrQueuedPart& queued, uint32_t group) const
{
    constexpr uint32_t HALF_MASK = 0x7F7F7F7F;
    const GrModelPart& part = queued.Part();
    const size_t constants = part.constants.Count();
    auto* packet =
        static_cast<DdiDrawPart*>(GrDeviceAllocDraw(device, sizeof(DdiDrawPart) + constants * sizeof(DdiConstant)));
    packet->op = part.IsDynamic() ? DdiOp::DRAW_DYNASET : DdiOp::DRAW_GEOSET;
    packet->model = queued.model->Id();
    packet->part = queued.index;
    packet->geometry = part.geometry->Id();
    packet->vertices = part.IsDynamic() ? GR_ID_NONE : GrGeosetGetVertexId(part.Static());
    packet->view = part.view;
    packet->flags = part.drawInfo.creationFlags;
    packet->color = part.drawInfo.creationFlags & HALF_COLOR ? part.color >> 1 & HALF_MASK : part.color;
    packet->group = group;
    packet->lights = part.lights;
    packet->constantCount = static_cast<uint32_t>(constants);
    std::copy(part.constants.begin(), part.constants.end(), packet->Constants());
}
}

void GrDeviceRenderModels(HGrDevice device, std::span<const HGrModel> models, uint32_t flags)
{
    static Queue& s_queue = *new Queue;
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    GrDeviceBeginBatch(*object);
    GrPerfCount(GR_PERF_MODELS, static_cast<uint32_t>(models.size()));
    GrPerfCount(GR_PERF_RENDER_CALLS, 1);
    s_queue.Render(*object, GrDeviceGetObjectId(*object), models, flags);
}
