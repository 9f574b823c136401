// Reads zones, and expands them from how they are shipped. Whatever comes from here is never checked again.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Zones/ZnInt.h"

#include <cmath>

namespace
{
constexpr size_t FEWEST_POINTS = 3, MOST_POINTS = 100;

// Large maps have hundreds. Whatever grows in a cell looks through all zones that are near.
constexpr uint32_t MOST_DEFINITIONS = 1 << 14, MOST_ZONES = 1 << 16;

// Of all zones together, which may lie upon each other: the sides with which the columns that they cover are compared, and these
// columns for each kind of plant there.
constexpr uint64_t MOST_COMPARED = 1 << 28, MOST_PLACES_TRIED = 1 << 27;
constexpr size_t SIDES_OF_COLUMN = 16;     // it takes as long as so many sides of the zone
constexpr float LEAST_WATER = -25000, WATER_STEP = 50000.0f / 65536;

struct FullHeader
{
    uint32_t magic = ZONES_MAGIC, version = ZONES_VERSION;
};

// A zone as it is stored in either form.
struct StoredZone
{
    uint32_t definition = 0;
    uint8_t seed = 0;
    float waterLevel = 0;
    std::vector<Vec2> points;
};

template <typename Record>
void ReadPoints(ByteReader& in, const Record& record, StoredZone& zone)
{
    zone.definition = record.definition;
    zone.seed = record.seed;
    zone.points = in.ReadList<Vec2>(record.points);
}

bool ArePlaces(std::span<const Vec2> points)
{
    return std::ranges::all_of(points, [](const Vec2& point) { return MapIsPlace(point); });
}

Rect BoundsOf(std::span<const Vec2> points)
{
    Rect bounds = {points[0].x, points[0].y, points[0].x, points[0].y};
    for (const Vec2& point : points)
        bounds = {std::min(bounds.x0, point.x), std::min(bounds.y0, point.y), std::max(bounds.x1, point.x),
                  std::max(bounds.y1, point.y)};
    return bounds;
}

// Others are left out, and the map does without them.
bool IsUsable(const StoredZone& zone)
{
    if (zone.points.size() > MOST_POINTS)
    {
        LogPrint(LOG_FAILURE, "Zone vertex count exceeded %u", static_cast<uint32_t>(MOST_POINTS));
        return false;
    }
    return zone.points.size() >= FEWEST_POINTS && std::abs(zone.waterLevel) <= -LEAST_WATER && ArePlaces(zone.points);
}

// --- The full form ---

class Importer
{
public:
    Importer(ZoneContent& content, std::span<const uint8_t> bytes, const MsNames& names)
        : m_content(content), m_in(bytes), m_names(names)
    {
    }

    bool Read()
    {
        const auto header = m_in.Read<FullHeader>();
        return header.magic == ZONES_MAGIC && header.version == ZONES_VERSION && ReadDefinitions() &&
               ReadTextureSizes() && ReadZones() && ReadMasks() && Expect(MS_CHUNK_END);
    }

private:
    bool Expect(uint8_t id, uint32_t* length = nullptr) { return MsChunkExpect(MsMode::BLOATED, m_in, id, length); }

    bool ReadDefinitions()
    {
        if (!Expect(ZONES_CHUNK_DEFINITIONS))
            return false;
        uint32_t count = m_in.U32();
        if (count > MOST_DEFINITIONS)
            return false;
        for (; count && !m_in.HasFailed(); --count)
            if (!ReadDefinition())
                return false;
        return !m_in.HasFailed();
    }

    bool ReadDefinition()
    {
        const auto stored = m_in.Read<ZoneStoredDefinition>();
        const uint32_t id = stored.id ? stored.id.Get() : m_nextId;
        const std::vector<uint32_t> bands = m_in.ReadList<uint32_t>(stored.entries);
        const std::vector<float> radii = m_in.ReadList<float>(stored.entries);
        const std::vector<float> lowerRadii = m_in.ReadList<float>(stored.entries);
        const std::vector<float> densities = m_in.ReadList<float>(stored.entries);
        const std::vector<float> scales = m_in.ReadList<float>(stored.entries);
        const std::vector<uint8_t> noises = m_in.ReadList<uint8_t>(stored.entries);
        const std::vector<uint32_t> counts = m_in.ReadList<uint32_t>(stored.entries);
        const std::vector<float> thresholds = m_in.ReadList<float>(stored.models);
        const std::vector<uint32_t> flags = m_in.ReadList<uint32_t>(stored.models);
        const auto [place, isNew] = m_content.definitions.try_emplace(id);
        if (m_in.HasFailed() || !isNew)
            return false;
        m_nextId = std::max(m_nextId, id + 1);
        if (!stored.models)
            LogPrint(LOG_INFO, "Zones: Zone id #%u has zero models", id);

        size_t model = 0;
        for (size_t i = 0; i < bands.size(); ++i)
        {
            ZoneDefEntry entry = {.radiusSelf = radii[i],
                                  .radiusLower = lowerRadii[i],
                                  .density = densities[i],
                                  .scale = scales[i],
                                  .noise = noises[i]};
            if (counts[i] > std::min(ZN_MOST_MODELS, thresholds.size() - model) || !IsSound(entry))
                return false;
            entry.level = ZnLevelForRadius(entry.radiusSelf);
            entry.fadeStart = ZnFadeStart(entry.level, bands[i]);
            for (const size_t end = model + counts[i]; model < end; ++model)
            {
                const char16_t* name = m_names.At(m_modelNames.size());
                if (!name)
                    return false;
                m_modelNames.push_back(name);
                entry.models.push_back({.name = name, .threshold = thresholds[model], .flags = flags[model]});
            }
            if (!entry.models.empty())
                place->second.entries.push_back(std::move(entry));
        }
        return model == thresholds.size();
    }

    static bool IsSound(const ZoneDefEntry& entry)
    {
        // All ground below a plant is looked at.
        constexpr float LARGEST = ZnCellSize(ZN_LEVELS - 1);
        return entry.radiusSelf >= 0 && entry.radiusSelf <= LARGEST && entry.radiusLower >= 0 &&
               entry.radiusLower <= MAP_FURTHEST && std::isfinite(entry.density) && entry.scale >= 0 &&
               entry.scale <= 0.5f && entry.noise <= ZONE_NOISE_CROP;
    }

    // Of the plants that are drawn in clusters.
    bool ReadTextureSizes()
    {
        if (!Expect(ZONES_CHUNK_TEXTURE_SIZES))
            return false;
        const uint8_t count = m_in.U8();
        const std::vector<uint32_t> models = m_in.ReadList<uint32_t>(count);
        const std::vector<uint8_t> codes = m_in.ReadList<uint8_t>((count + 1) / 2);
        for (size_t i = 0; i < models.size() && !m_in.HasFailed(); ++i)
        {
            if (models[i] >= m_modelNames.size())
                return false;
            const uint32_t code = codes[i / 2] >> i % 2 * 4 & 0xF;
            m_content.clusterModels.try_emplace(m_modelNames[models[i]], ZoneClusterModel{ZnTextureSize(code)});
        }
        return !m_in.HasFailed();
    }

    bool ReadZones()
    {
        if (!Expect(ZONES_CHUNK_ZONES))
            return false;
        for (uint32_t count = m_in.U32(); count && !m_in.HasFailed(); --count)
        {
            StoredZone zone;
            const auto record = m_in.Read<ZoneFull>();
            zone.waterLevel = record.waterLevel;
            ReadPoints(m_in, record, zone);
            const auto mask = m_in.Read<ZoneStoredMask>();
            const auto definition = m_content.definitions.find(zone.definition);
            if (!m_in.HasFailed() && definition != m_content.definitions.end() && IsUsable(zone))
                AddZone(zone, definition->second, mask);
        }
        return !m_in.HasFailed();
    }

    void AddZone(const StoredZone& stored, ZoneDef& definition, const ZoneStoredMask& mask)
    {
        definition.isUsed = true;
        Zone& zone = m_content.zones.emplace_back();
        zone.definition = &definition;
        zone.seed = stored.seed;
        zone.waterLevel = MathRoundF(stored.waterLevel);
        zone.bsp = ZnBspBuild(stored.points);
        zone.mask.range = {mask.x0, mask.y0, mask.x1, mask.y1};
        m_zoneBounds.push_back(BoundsOf(stored.points));
        m_maskOffsets.push_back(mask.offset);
    }

    // Zones are known only once they have their masks.
    bool ReadMasks()
    {
        uint32_t length;
        if (!Expect(ZONES_CHUNK_MASKS, &length))
            return false;
        const std::span<const uint8_t> masks = m_in.Bytes(length);
        uint64_t tried = 0;
        for (size_t i = 0; i < m_content.zones.size(); ++i)
        {
            Zone& zone = m_content.zones[i];
            const PartitionRange& range = zone.mask.range;
            const int64_t columns = int64_t{range.x1} - range.x0, rows = int64_t{range.y1} - range.y0;
            const uint64_t offset = m_maskOffsets[i];
            if (columns <= 0 || columns > MOST_COLUMNS || columns % 4 || rows <= 0 || rows > MOST_COLUMNS ||
                offset > length || ZoneMask::SizeOf(range) > length - offset)
                continue;
            tried += static_cast<uint64_t>(columns * rows) * zone.definition->entries.size();
            if (tried > MOST_PLACES_TRIED)
                return false;
            const auto bits = masks.subspan(offset, ZoneMask::SizeOf(range));
            zone.mask.bits.assign(bits.begin(), bits.end());
            m_content.partition.Update(zone, m_zoneBounds[i]);
        }
        return true;
    }

    static constexpr int64_t MOST_COLUMNS = MAP_MOST_BLOCKS * MAP_BLOCK / MAP_COLUMN + 4;

    ZoneContent& m_content;
    ByteReader m_in;
    const MsNames& m_names;
    std::vector<const char16_t*> m_modelNames;     // as definitions took them
    uint32_t m_nextId = 1;
    std::vector<Rect> m_zoneBounds;
    std::vector<uint32_t> m_maskOffsets;
};

// --- The compact form ---

class Expander
{
public:
    Expander(const Rect& map, std::span<const uint8_t> bytes, ByteWriter& out) : m_map(map), m_in(bytes), m_out(out) {}

    bool Run()
    {
        const auto header = m_in.Read<ZonesCompactHeader>();
        if (header.magic != ZONES_MAGIC || header.version != ZONES_VERSION)
            return false;
        m_out.Write(FullHeader());
        return CopyDefinitions() && CopyRest(ZONES_CHUNK_TEXTURE_SIZES) && ExpandZones() && CopyRest(MS_CHUNK_END);
    }

private:
    uint32_t CopyU32()
    {
        const uint32_t value = m_in.U32();
        m_out.U32(value);
        return value;
    }

    // Both have a length that nobody reads.
    bool Begin(uint8_t id)
    {
        if (!MsChunkExpect(MsMode::STRIPPED, m_in, id))
            return false;
        m_in.Skip(sizeof(uint32_t));
        m_start = MsChunkBegin(MsMode::BLOATED, id, 0, m_out);
        return true;
    }

    bool CopyDefinitions()
    {
        constexpr uint64_t entrySize = 25, modelSize = 8;
        if (!Begin(ZONES_CHUNK_DEFINITIONS))
            return false;
        for (uint32_t count = CopyU32(); count && !m_in.HasFailed(); --count)
        {
            CopyU32();     // the id
            while (m_in.U16())
                ;     // the name
            const uint64_t entries = CopyU32(), models = CopyU32();
            m_out.Bytes(m_in.Bytes(entries * entrySize + models * modelSize));
        }
        MsChunkEnd(MsMode::BLOATED, m_start, m_out);
        return !m_in.HasFailed();
    }

    // Here the length counts, in the compact form too.
    bool CopyRest(uint8_t id)
    {
        if (!MsChunkExpect(MsMode::STRIPPED, m_in, id))
            return false;
        const uint32_t length = m_in.U32();
        MsChunkBegin(MsMode::BLOATED, id, length, m_out);
        m_out.Bytes(m_in.Bytes(length));
        return !m_in.HasFailed();
    }

    static StoredZone ReadZone(ByteReader& in)
    {
        StoredZone zone;
        const auto record = in.Read<ZoneCompact>();
        zone.waterLevel = static_cast<float>(record.waterLevel) * WATER_STEP + LEAST_WATER;
        ReadPoints(in, record, zone);
        return zone;
    }

    // Before anything is done for them.
    bool AreTooMuch(ByteReader in) const
    {
        uint64_t compared = 0;
        uint32_t count = in.U32();
        if (count > MOST_ZONES)
            return true;
        for (; count && !in.HasFailed() && compared <= MOST_COMPARED; --count)
        {
            const StoredZone zone = ReadZone(in);
            if (zone.points.empty() || !ArePlaces(zone.points))
                continue;
            const Rect bounds = RectClip(BoundsOf(zone.points), m_map);
            const float columns = (bounds.x1 - bounds.x0) / MAP_COLUMN, rows = (bounds.y1 - bounds.y0) / MAP_COLUMN;
            if (columns > 0 && rows > 0)
                compared += static_cast<uint64_t>((columns + 1) * (rows + 1)) * (SIDES_OF_COLUMN + zone.points.size());
        }
        return compared > MOST_COMPARED;
    }

    bool ExpandZones()
    {
        if (!Begin(ZONES_CHUNK_ZONES))
            return false;
        const size_t countPlace = m_out.Position();
        m_out.U32(0);
        std::vector<uint8_t> masks;
        uint32_t usable = 0;
        if (AreTooMuch(m_in))
            return false;
        for (uint32_t count = m_in.U32(); count && !m_in.HasFailed(); --count)
        {
            const StoredZone zone = ReadZone(m_in);
            usable += !m_in.HasFailed() && IsUsable(zone) && Expand(zone, masks);
        }
        m_out.Put(countPlace, usable);
        MsChunkEnd(MsMode::BLOATED, m_start, m_out);
        MsChunkBegin(MsMode::BLOATED, ZONES_CHUNK_MASKS, static_cast<uint32_t>(masks.size()), m_out);
        m_out.Bytes(masks);
        return !m_in.HasFailed();
    }

    // False for one outside of the map.
    bool Expand(const StoredZone& zone, std::vector<uint8_t>& masks)
    {
        const ZoneMask mask = ZnZoneRasterize(m_map, zone.points, ZnBspBuild(zone.points));
        if (mask.bits.empty())
            return false;
        m_out.Write(ZoneFull{.definition = zone.definition,
                             .seed = zone.seed,
                             .waterLevel = zone.waterLevel,
                             .points = static_cast<uint32_t>(zone.points.size())});
        m_out.WriteList(zone.points);
        m_out.Write(ZoneStoredMask{.offset = static_cast<uint32_t>(masks.size()),
                                   .x0 = mask.range.x0,
                                   .y0 = mask.range.y0,
                                   .x1 = mask.range.x1,
                                   .y1 = mask.range.y1});
        masks.insert(masks.end(), mask.bits.begin(), mask.bits.end());
        return true;
    }

    const Rect& m_map;
    ByteReader m_in;
    ByteWriter& m_out;
    size_t m_start = 0;
};
}

OwnedZones ZnImport(const Rect& rect, std::span<const uint8_t> bytes, const MsNames& names)
{
    OwnedZones zones = ZnCreate(rect);
    return Importer(*zones->content, bytes, names).Read() ? std::move(zones) : nullptr;
}

bool ZnBloat(const Rect& rect, std::span<const uint8_t> bytes, ByteWriter& out)
{
    return Expander(rect, bytes, out).Run();
}
