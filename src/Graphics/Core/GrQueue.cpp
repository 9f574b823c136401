// The render queue: from the models of a call to the packets that draw their visible parts, in the right order.

#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModelInt.h"

#include <bit>
#include <limits>
#include <numeric>

namespace
{
constexpr uint32_t ALL_CATEGORIES = 0xFFFFFFFF;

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
    uint32_t order;     // index of the queued part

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

// The groups of parts that share a material description, or a texture set: how near the nearest part of each is, and
// their order by that.
class Groups
{
public:
    void Begin(bool keepsDepths)
    {
        m_keepsDepths = keepsDepths;
        m_keys.Clear();
        ++m_call;
        if (!keepsDepths)
            m_measured = m_call;
    }

    // Depths that are kept stay as the last call that measured them left them: infinite for groups that it didn't have.
    // Groups beyond all earlier ones count as nearest of all.
    void Add(uint32_t key, float depth)
    {
        if (key >= m_groups.Count())
            m_groups.Resize(key + size_t(1), Group{m_keepsDepths ? 0 : NOWHERE, m_measured, 0, 0});
        Group& group = m_groups.Data()[key];
        if (group.call != m_call)
        {
            group.call = m_call;
            m_keys.Append(key);
        }
        if (!m_keepsDepths)
        {
            group.nearest = std::min(Nearest(key), depth);
            group.measured = m_measured;
        }
    }

    void Rank()
    {
        std::sort(m_keys.begin(), m_keys.end(),
                  [this](uint32_t a, uint32_t b)
                  { return Nearest(a) != Nearest(b) ? Nearest(a) < Nearest(b) : a < b; });
        for (uint32_t rank = 0; rank < m_keys.Count(); ++rank)
            m_groups.Data()[m_keys.Data()[rank]].rank = rank;
    }

    float Nearest(uint32_t key) const
    {
        const Group& group = m_groups.Data()[key];
        return group.measured == m_measured ? group.nearest : NOWHERE;
    }
    uint32_t RankOf(uint32_t key) const { return m_groups.Data()[key].rank; }
    size_t Count() const { return m_keys.Count(); }

private:
    static constexpr float NOWHERE = std::numeric_limits<float>::infinity();
    struct Group
    {
        float nearest;
        uint32_t measured;     // the call that found it; of earlier ones it doesn't count
        uint32_t rank;
        uint32_t call;     // that met it last
    };
    Array<Group> m_groups;      // by the id of what the parts share
    Array<uint32_t> m_keys;     // those of this call
    uint32_t m_call = 0;
    uint32_t m_measured = 0;     // the last call that measured depths
    bool m_keepsDepths = false;
};

// Parts whose lights fit into the device's slots together.
struct Batch
{
    const Entry* begin;
    const Entry* end;
    size_t mostBytes;     // that its packets may need
};

bool IsLit(const GrQueuedPart& queued, bool lightsAll)
{
    if (!lightsAll && !(queued.info.materialFlags & GR_MAT_LIT))
        return false;
    const GrModelPart& part = *queued.part;
    return !part.IsDynamic() || part.Dynamic().GetVertexFormat() & GR_FVF_NORMAL;
}

class Queue
{
public:
    bool Render(GrDevice& device, std::span<GrModel* const> models, uint32_t flags, GrDrawnPackets* drawn);

private:
    void FindGroups(bool keepsDepths);
    void Sort();
    void SetKeys(Entry& entry, const GrQueuedPart& queued) const;
    void SortGroups(std::span<Entry> entries);
    void CountInto(std::span<const Entry> from, std::span<Entry> to, uint64_t Entry::*rank, size_t ranks);
    Batch FindBatch(GrDevice& device, uint32_t deviceId, const Entry* begin);
    std::span<const uint8_t> WriteBatch(GrDevice& device, const Batch& batch) const;
    void KeepMaterials(GrDrawnPackets& drawn) const;

    Groups m_byMaterial, m_byTextures;
    Array<GrQueuedPart> m_queued;
    Array<Entry> m_entries;     // bucket by bucket
    Array<Entry> m_sorted;
    Array<uint32_t> m_places;
    bool m_hasLights = false;
};

void Count(GrDevice& device, const GrQueueCounts& counts)
{
    uint32_t triangles = 0;
    for (uint32_t category = 0; category < GR_MODEL_CATEGORIES; ++category)
    {
        triangles += counts.triangles[category];
        GrDeviceGetTriangles(device)[category] += static_cast<float>(counts.triangles[category]);
    }
    GrPerfCount(GR_PERF_RENDER_CALLS, 1);
    GrPerfCount(GR_PERF_MODELS, counts.models);
    GrPerfCount(GR_PERF_TRIANGLES, triangles);
    GrPerfCount(GR_PERF_VERTICES, counts.vertices);
    GrPerfCount(GR_PERF_PARTS, counts.parts);
    GrPerfCount(GR_PERF_PARTS_QUEUED, counts.partsQueued);
    GrPerfCount(GR_PERF_TRANSFORMS, counts.transforms);
}

bool Queue::Render(GrDevice& device, std::span<GrModel* const> models, uint32_t flags, GrDrawnPackets* drawn)
{
    const uint32_t deviceId = GrDeviceGetObjectId(device);
    GrModelQueueHold(deviceId, models);
    GrQueueCall call = {deviceId, GrDeviceGetShaderQuality(device), ALL_CATEGORIES, flags, {}};
    call.counts.models = static_cast<uint32_t>(models.size());
    m_queued.Clear();
    for (GrModel* model : models)
        GrModelQueue(call, *model, m_queued);
    Count(device, call.counts);

    FindGroups(flags & GR_RENDER_KEEP_DEPTHS);
    Sort();
    m_hasLights = false;
    if (drawn)
        drawn->packets.Clear();
    for (const Entry* at = m_entries.begin(); at != m_entries.end();)
    {
        const Batch batch = FindBatch(device, deviceId, at);
        const std::span<const uint8_t> packets = WriteBatch(device, batch);
        if (drawn)
            drawn->packets.Append(packets);
        at = batch.end;
    }
    if (!drawn || !call.isSteady || m_hasLights)
        return false;
    drawn->counts = call.counts;
    KeepMaterials(*drawn);
    return true;
}

void Queue::KeepMaterials(GrDrawnPackets& drawn) const
{
    drawn.materials.Clear();
    for (const GrQueuedPart& queued : m_queued)
        drawn.materials.Append(queued.part->material);
    std::sort(drawn.materials.begin(), drawn.materials.end());
    drawn.materials.Truncate(
        static_cast<size_t>(std::unique(drawn.materials.begin(), drawn.materials.end()) - drawn.materials.begin()));
}

void Queue::FindGroups(bool keepsDepths)
{
    m_byMaterial.Begin(keepsDepths);
    m_byTextures.Begin(keepsDepths);
    for (const GrQueuedPart& queued : m_queued)
    {
        m_byMaterial.Add(queued.info.description, queued.depth);
        m_byTextures.Add(queued.info.textureSet, queued.depth);
    }
    m_byMaterial.Rank();
    m_byTextures.Rank();
}

void Queue::SetKeys(Entry& entry, const GrQueuedPart& queued) const
{
    const uint32_t material = queued.info.description, textures = queued.info.textureSet;
    entry.view = queued.packet.view;
    switch (SortingOf(queued.info.sortOrder))
    {
    case Sorting::GROUPED:
        entry.first = m_byMaterial.RankOf(material);
        entry.second = m_byTextures.RankOf(textures);
        break;
    case Sorting::FAR_TO_NEAR:
        // What prepares the depth for others comes before them.
        entry.first = Pair(~DepthBits(queued.depth), queued.info.materialFlags & GR_MAT_NO_COLOR ? 0 : material);
        entry.second = textures;
        break;
    case Sorting::BY_KEYS:
        entry.first = material;
        entry.second = textures;
        break;
    }
}

void Queue::Sort()
{
    uint32_t ends[GR_BUCKETS + 1] = {};
    for (const GrQueuedPart& queued : m_queued)
        ++ends[queued.info.sortOrder + 1];
    std::partial_sum(std::begin(ends), std::end(ends), ends);

    // Each bucket begins where the one before ends; placing a part moves its bucket's mark, until that is the end.
    m_entries.Clear();
    m_entries.Resize(m_queued.Count());
    for (uint32_t i = 0; i < m_queued.Count(); ++i)
    {
        Entry& entry = m_entries.Data()[ends[m_queued.Data()[i].info.sortOrder]++];
        entry.order = i;
        SetKeys(entry, m_queued.Data()[i]);
    }
    uint32_t begin = 0;
    for (uint32_t bucket = 0; bucket < GR_BUCKETS; begin = ends[bucket++])
    {
        const std::span<Entry> entries(m_entries.begin() + begin, m_entries.begin() + ends[bucket]);
        if (entries.size() < 2)
            continue;
        if (SortingOf(bucket) == Sorting::GROUPED)
            SortGroups(entries);
        else
            std::sort(entries.begin(), entries.end());
    }
}

// Groups are few, so parts are counted into their places: by view, then by textures, then by material, and each pass
// keeps what the one before did.
void Queue::SortGroups(std::span<Entry> entries)
{
    const auto isOtherView = [&](const Entry& entry) { return entry.view != entries.front().view; };
    if (std::any_of(entries.begin(), entries.end(), isOtherView))
        std::sort(entries.begin(), entries.end(),     // std::stable_sort would take memory
                  [](const Entry& a, const Entry& b)
                  { return a.view != b.view ? a.view < b.view : a.order < b.order; });

    m_sorted.Resize(entries.size());
    const std::span<Entry> sorted(m_sorted);
    CountInto(entries, sorted, &Entry::second, m_byTextures.Count());
    CountInto(sorted, entries, &Entry::first, m_byMaterial.Count());
}

void Queue::CountInto(std::span<const Entry> from, std::span<Entry> to, uint64_t Entry::*rank, size_t ranks)
{
    m_places.Clear();
    m_places.Resize(ranks + 1, 0);
    for (const Entry& entry : from)
        ++m_places.Data()[entry.*rank + 1];
    std::partial_sum(m_places.begin(), m_places.end(), m_places.begin());
    for (const Entry& entry : from)
        to[m_places.Data()[entry.*rank]++] = entry;
}

// Gives lights to parts until they don't fit into the device's slots any more. A batch has at least one part, whatever
// its lights are.
Batch Queue::FindBatch(GrDevice& device, uint32_t deviceId, const Entry* begin)
{
    // At the most, each part has packets of its own for material and textures.
    constexpr size_t CHANGE_SIZE = DdiPacketSize(sizeof(DdiMaterial)) + DdiPacketSize(sizeof(DdiTextureSet));
    const bool lightsAll = GrDeviceIsDebugged(device);
    uint32_t lights = 0;
    Batch batch = {begin, begin, DdiPacketSize(sizeof(DdiDrawBatch))};
    for (; batch.end != m_entries.end(); ++batch.end)
    {
        GrQueuedPart& queued = m_queued.Data()[batch.end->order];
        if (IsLit(queued, lightsAll))
        {
            m_hasLights = true;
            const GrModel& model = *queued.model;
            const bool fits =
                GrLightAssign(deviceId, model.zone, model.secondZone, queued.part->bound, queued.packet.lights, lights);
            if (!fits && batch.end != begin)
                break;
        }
        batch.mostBytes += CHANGE_SIZE + queued.packet.size;
    }
    return batch;
}

// Writes packets one behind the other into room that is large enough.
class PacketWriter
{
public:
    explicit PacketWriter(uint8_t* place) : m_place(place) {}

    DdiPacket* Add(size_t size)
    {
        auto* packet = reinterpret_cast<DdiPacket*>(m_place);
        packet->size = DdiPacketSize(size);
        m_place += packet->size;
        return packet;
    }
    template <typename Packet>
    Packet& Add()
    {
        auto* packet = static_cast<Packet*>(Add(sizeof(Packet)));
        packet->op = Packet::OPCODE;
        return *packet;
    }
    const uint8_t* End() const { return m_place; }

private:
    uint8_t* m_place;
};

std::span<const uint8_t> Queue::WriteBatch(GrDevice& device, const Batch& batch) const
{
    uint8_t* const start = GrDeviceReserveDraws(device, batch.mostBytes);
    PacketWriter writer(start);
    auto& header = writer.Add<DdiDrawBatch>();
    header.lights = 0;
    uint32_t material = GR_ID_NONE, textures = GR_ID_NONE;
    uint32_t group = 0, bucket = 0;
    for (const Entry* at = batch.begin; at != batch.end; ++at)
    {
        const GrQueuedPart& queued = m_queued.Data()[at->order];
        const GrMaterialDrawInfo& info = queued.info;
        if (info.description != material)
        {
            material = info.description;
            auto& packet = writer.Add<DdiMaterial>();
            packet.material = material;
            packet.flags = info.materialFlags;
        }
        if (info.textureSet != textures)
        {
            textures = info.textureSet;
            auto& packet = writer.Add<DdiTextureSet>();
            packet.textureSet = textures;
            packet.nearestDepth = m_byTextures.Nearest(textures);
        }
        // Parts of a group may change places on the device.
        if (info.sortOrder != bucket || SortingOf(info.sortOrder) == Sorting::FAR_TO_NEAR)
            ++group;
        bucket = info.sortOrder;

        auto* packet = static_cast<DdiDrawPart*>(writer.Add(queued.packet.size));
        *packet = queued.packet;
        packet->group = group;
        if (packet->constantCount)
            std::copy(queued.part->constants.begin(), queued.part->constants.end(), packet->Constants());
    }
    header.totalSize = static_cast<uint32_t>(writer.End() - start);
    GrDeviceCommitDraws(device, writer.End());
    return {start, writer.End()};
}

Queue& GetQueue()
{
    static Queue& s_queue = *new Queue;
    return s_queue;
}
}

bool GrQueueRender(GrDevice& device, std::span<GrModel* const> models, uint32_t flags, GrDrawnPackets* drawn)
{
    GrDeviceBeginBatch(device);
    return GetQueue().Render(device, models, flags, drawn);
}

void GrQueueRepeat(GrDevice& device, std::span<GrModel* const> models, const GrDrawnPackets& drawn)
{
    GrDeviceBeginBatch(device);
    const uint32_t deviceId = GrDeviceGetObjectId(device), quality = GrDeviceGetShaderQuality(device);
    GrModelQueueHold(deviceId, models);
    for (CIGrMaterial* material : drawn.materials)
        GrMaterialTouchTextures(*material, deviceId, quality, 0);
    uint8_t* const start = GrDeviceReserveDraws(device, drawn.packets.Count());
    GrDeviceCommitDraws(device, std::copy(drawn.packets.begin(), drawn.packets.end(), start));
    Count(device, drawn.counts);
}

void GrDeviceRenderModels(HGrDevice device, std::span<const HGrModel> models, uint32_t flags)
{
    static Array<GrModel*>& s_models = *new Array<GrModel*>;
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    s_models.Clear();
    for (const HGrModel handle : models)
        if (GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle))
            s_models.Append(model);
    GrQueueRender(*object, s_models, flags, nullptr);
}
