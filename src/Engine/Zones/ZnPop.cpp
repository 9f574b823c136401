// Plants one cell after the other. What a cell grows depends on its place and on its zones alone.
#include "Base/rtl/Math.h"
#include "Engine/Map/MapRoom.h"
#include "Engine/Terrain/Terrain.h"
#include "Engine/Zones/ZnInt.h"
#include "Model/ModelWork.h"

#include <cmath>

namespace
{
constexpr float FULL_TURN = 6.2831855f;
constexpr uint32_t RENDER_GROUP = 8;

// Where the places of a cell begin, in parts of its size. Two of them reach beyond it.
constexpr Vec2 PLACES[ZN_PLACES] = {{0.6f, 0.8f}, {0.8f, 0.2f}, {0.4f, 0.4f}, {0.0f, 0.6f}, {0.2f, 0.0f}};
constexpr float PLACE_SIZE = 0.4f;

constexpr float NOISE[16][16] = {
    {0.0607f, 0.5044f, 0.0287f, 0.6449f, 0.9366f, 0.6452f, 0.6232f, 0.2550f, 0.4150f, 0.0197f, 0.2829f, 0.0151f,
     0.8296f, 0.4967f, 0.9001f, 0.3855f},
    {0.8260f, 0.8870f, 0.5059f, 0.0007f, 0.9588f, 0.4669f, 0.3176f, 0.8010f, 0.1507f, 0.7345f, 0.3134f, 0.9681f,
     0.4908f, 0.9051f, 0.4209f, 0.2831f},
    {0.8239f, 0.2238f, 0.6723f, 0.5786f, 0.1021f, 0.4450f, 0.9774f, 0.4402f, 0.0601f, 0.0001f, 0.8146f, 0.7065f,
     0.2339f, 0.0603f, 0.6804f, 0.0047f},
    {0.0504f, 0.7173f, 0.3066f, 0.2297f, 0.9792f, 0.3121f, 0.9130f, 0.7358f, 0.7350f, 0.0031f, 0.4273f, 0.8366f,
     0.6424f, 0.9750f, 0.7517f, 0.9394f},
    {0.4879f, 0.6982f, 0.5572f, 0.3746f, 0.9147f, 0.0665f, 0.0618f, 0.2859f, 0.6194f, 0.7753f, 0.0128f, 0.7540f,
     0.8851f, 0.6702f, 0.0463f, 0.1983f},
    {0.2238f, 0.2691f, 0.7770f, 0.0006f, 0.2358f, 0.3878f, 0.5813f, 0.1606f, 0.3750f, 0.1143f, 0.8891f, 0.9503f,
     0.8275f, 0.7313f, 0.2632f, 0.0203f},
    {0.4767f, 0.0162f, 0.1824f, 0.6397f, 0.6144f, 0.7920f, 0.5244f, 0.1978f, 0.2423f, 0.7357f, 0.9890f, 0.3080f,
     0.8184f, 0.1633f, 0.6970f, 0.7214f},
    {0.1232f, 0.6777f, 0.9814f, 0.0371f, 0.8081f, 0.5370f, 0.9423f, 0.4055f, 0.8440f, 0.8534f, 0.0535f, 0.1396f,
     0.3668f, 0.9520f, 0.1516f, 0.5431f},
    {0.7414f, 0.1613f, 0.3261f, 0.4239f, 0.9205f, 0.6285f, 0.9007f, 0.6115f, 0.3350f, 0.7022f, 0.8385f, 0.0352f,
     0.6659f, 0.4445f, 0.8046f, 0.5055f},
    {0.7220f, 0.8373f, 0.2951f, 0.1888f, 0.4123f, 0.0536f, 0.5965f, 0.0102f, 0.1659f, 0.7909f, 0.9141f, 0.7990f,
     0.5490f, 0.5227f, 0.2337f, 0.6504f},
    {0.0066f, 0.7916f, 0.1294f, 0.9731f, 0.0575f, 0.0015f, 0.3080f, 0.3616f, 0.6376f, 0.6362f, 0.6364f, 0.5782f,
     0.9566f, 0.6150f, 0.7316f, 0.5220f},
    {0.7208f, 0.3106f, 0.4354f, 0.5064f, 0.9113f, 0.8995f, 0.0416f, 0.9726f, 0.2059f, 0.1462f, 0.1052f, 0.7022f,
     0.7686f, 0.7614f, 0.0000f, 0.3824f},
    {0.9721f, 0.0099f, 0.3964f, 0.0032f, 0.4603f, 0.7563f, 0.7832f, 0.3205f, 0.6875f, 0.6340f, 0.7505f, 0.4118f,
     0.4060f, 0.5276f, 0.5136f, 0.0039f},
    {0.9432f, 0.4697f, 0.0839f, 0.5478f, 0.7322f, 0.0602f, 0.1588f, 0.0335f, 0.7617f, 0.7378f, 0.5673f, 0.5659f,
     0.6901f, 0.4698f, 0.0307f, 0.0386f},
    {0.8381f, 0.8615f, 0.2984f, 0.3056f, 0.7223f, 0.0037f, 0.4518f, 0.3850f, 0.4412f, 0.8482f, 0.4455f, 0.3593f,
     0.8469f, 0.3103f, 0.1348f, 0.7006f},
    {0.0170f, 0.7615f, 0.9713f, 0.8771f, 0.5563f, 0.0118f, 0.5173f, 0.7998f, 0.2819f, 0.9838f, 0.5867f, 0.9075f,
     0.8004f, 0.0873f, 0.6122f, 0.2420f},
};

// Between the values around a place.
float ZnNoise(int32_t qx, int32_t qy, float frequency)
{
    const float x = static_cast<float>(qx) * frequency, y = static_cast<float>(qy) * frequency;
    const int32_t column = MathFloorToInt(x), row = MathFloorToInt(y);
    const float partX = x - static_cast<float>(column), partY = y - static_cast<float>(row);
    const auto& above = NOISE[row & 15];
    const auto& below = NOISE[(row + 1) & 15];
    const float a = above[column & 15], b = above[(column + 1) & 15];
    const float c = below[column & 15], d = below[(column + 1) & 15];
    const float first = a + partX * (b - a), second = c + partX * (d - c);
    return first + partY * (second - first);
}

float ZnDensityValue(uint8_t noise, int32_t qx, int32_t qy, RandomMinStd& random)
{
    switch (noise)
    {
    case ZONE_NOISE_NONE:
        return RandomMinStdFloat(random);
    case ZONE_NOISE_LIGHT:
        return ZnNoise(qx, qy, 0.5f) + ZnNoise(qx, qy, 0.125f);
    case ZONE_NOISE_MEDIUM:
        return 2 * ZnNoise(qx, qy, 0.5f);
    case ZONE_NOISE_HEAVY:
        return 2.5f * ZnNoise(qx, qy, 0.5f);
    default:
        return 1;
    }
}

uint32_t ZnPickModel(const ZoneDefEntry& entry, RandomMinStd& random)
{
    const float drawn = RandomMinStdFloat(random);
    const auto chosen =
        std::ranges::find_if(entry.models, [=](const ZoneModel& model) { return drawn <= model.threshold; });
    return static_cast<uint32_t>(chosen == entry.models.end() ? entry.models.size() - 1
                                                              : chosen - entry.models.begin());
}

// --- Whether there is room ---

bool IsTooNear(const ZoneInstance& other, const Vec2& place, float radius)
{
    const float distance = radius + other.entry->radiusLower;
    return distance * distance > Vec2LengthSquared({place.x - other.position.x, place.y - other.position.y});
}

// Plants of the levels above keep smaller ones away. Those of the cells around can reach into this one, too.
bool ZnOverlapsCoarser(const ZoneLevels& levels, const Vec2& place, float radius, uint32_t level, int32_t x, int32_t y)
{
    const auto meets = [&](const ZoneCell* cell, uint32_t number)
    { return cell && number < cell->count && IsTooNear(cell->plants[number], place, radius); };
    for (uint32_t above = level + 1; above < ZN_LEVELS; ++above)
    {
        // Toward zero, also where the numbers are negative: all who plant find the same neighbours.
        const int32_t parentX = x / 2, parentY = y / 2;
        const PartitionRange& bounds = levels[above].bounds;
        const MsWindow<ZoneCell>& cells = levels[above].cells;
        if (const ZoneCell* parent = cells.Find(parentX, parentY))
            for (const ZoneInstance& plant : parent->Plants())
                if (IsTooNear(plant, place, radius))
                    return true;
        const bool isOdd = x & 1, isRowOdd = y & 1;
        if (isOdd && !isRowOdd && parentY - 1 >= bounds.y0)
        {
            const ZoneCell* south = cells.Find(parentX, parentY - 1);
            if (south && south->places & 1 && meets(south, 0))
                return true;
        }
        else if (!isOdd && !isRowOdd && parentX - 1 >= bounds.x0)
        {
            const ZoneCell* west = cells.Find(parentX - 1, parentY);
            if (west && west->places & 2 && meets(west, west->places & 1))
                return true;
        }
        x = parentX;
        y = parentY;
    }
    return false;
}

// Whether the ground is right. Where the model asks for a slope, its normal becomes known.
bool ZnPlacementTest(const Terrain& terrain, const Vec2& place, float radius, float water, uint32_t flags, Vec3& normal)
{
    constexpr float DEEP = 120, SHORE = 16;
    constexpr uint8_t NOTHING_GROWS = 0x02, SPECIAL = 0x40;     // of surfaces
    constexpr float FLAT = 2.9929001f, STEEP = 0.332929f;       // squares of 1.73 and 0.577: 30 and 60 degrees
    const Rect& map = terrain.rect;
    if (place.x < map.x0 || place.y < map.y0 || place.x >= map.x1 || place.y >= map.y1)
        return false;

    const float left = std::max(place.x - radius, map.x0), right = std::min(place.x + radius + MAP_CELL, map.x1);
    const float bottom = std::max(place.y - radius - MAP_CELL, map.y0), top = std::min(place.y + radius, map.y1);
    const PartitionRange under = {MathFloorToInt((left - map.x0) / MAP_CELL), MathFloorToInt((map.y1 - top) / MAP_CELL),
                                  MathCeilToInt((right - map.x0) / MAP_CELL),
                                  MathCeilToInt((map.y1 - bottom) / MAP_CELL)};

    const MsGridView<uint8_t> textures = terrain.textures.View(under);
    for (uint32_t row = 0; row < textures.Rows(); ++row)
        for (const uint8_t texture : textures.Row(row))
        {
            const uint8_t surface = terrain.surfaces[texture];
            if ((surface & NOTHING_GROWS && !(flags & ZONE_MODEL_OVERRIDE_NO_PROP)) ||
                (flags & ZONE_MODEL_SPECIAL_ONLY && !(surface & SPECIAL)))
                return false;
        }

    const auto isRightForWater = [&](float height)
    {
        if (flags & ZONE_MODEL_WATER_DEEP)
            return height >= water + DEEP;
        if (flags & (ZONE_MODEL_FLOATS | ZONE_MODEL_WATER_ONLY))
            return height >= water;
        return height <= water - SHORE;
    };
    const MsGridView<float> heights = terrain.heights.View(under);
    if (!(flags & ZONE_MODEL_UNDERWATER))
        for (uint32_t row = 0; row < heights.Rows(); ++row)
            if (!std::ranges::all_of(heights.Row(row), isRightForWater))
                return false;

    if (!(flags & (ZONE_MODEL_FLAT | ZONE_MODEL_STEEP)))
        return true;
    normal = TrnQueryAltitude(terrain, place, 0).value_or(TrnGround()).Normal();
    const float along = normal.x * normal.x + normal.y * normal.y, up = normal.z * normal.z;
    return flags & ZONE_MODEL_FLAT ? !(up < FLAT * along) : !(STEEP * along < up);
}

// --- How a plant stands ---

bool Normalize(Vec3& way)
{
    if (way == Vec3())
        return false;
    way = Vec3Normalize(way);
    return true;
}

void ZnInstanceOrient(const Terrain& terrain, ZoneInstance& plant, Vec3 normal, uint32_t flags, float angle)
{
    const Vec3 along = {std::cos(angle), std::sin(angle), 0};
    plant.up = {0, 0, -1};
    plant.forward = angle == 0 ? Vec3{0, 1, 0} : along;
    if (!(flags & (ZONE_MODEL_STEEP | ZONE_MODEL_CONTOUR | ZONE_MODEL_CONTOUR_LITE)))
        return;
    if (normal.z == 0)
        normal = TrnQueryAltitude(terrain, {plant.position.x, plant.position.y}, 0).value_or(TrnGround()).Normal();
    if (flags & ZONE_MODEL_STEEP)
    {
        if (Vec3 down = {normal.x, normal.y, 0}; Normalize(down))
            plant.forward = down;
        return;
    }
    if (!(flags & ZONE_MODEL_CONTOUR))
        normal = Vec3Normalize(normal * 0.35f - Vec3{0, 0, 0.65f});
    Vec3 side = Vec3Cross(normal, along);
    if (!Normalize(side))
        return;
    const Vec3 ahead = Vec3Normalize(Vec3Cross(side, normal));
    plant.forward = {ahead.y, side.y, normal.y};
    plant.up = {ahead.z, side.z, normal.z};
}

struct Planter
{
    ZoneSet& zones;
    const ZoneLevels& levels;
    uint32_t level;
    int32_t x, y;
    ZoneCell& cell;
    const ZonePlacementSink* sink;

    // Each entry of the level draws its own numbers, for each place that is still free.
    void Plant(const Zone& zone, ZoneDefEntry& entry, ZoneCover cover)
    {
        const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
        RandomMinStd random;
        RandomMinStdSeed(random, ((((column << 4) ^ row) << 8) ^ level) << 12 ^ zone.seed);
        const float size = ZnCellSize(level), radius = entry.radiusSelf, spread = PLACE_SIZE * size - 2 * radius;
        const Vec2 corner = {static_cast<float>(x) * size, static_cast<float>(y) * size};
        for (uint32_t i = 0; i < ZN_PLACES; ++i)
        {
            if (cell.places >> i & 1)
                continue;
            const float density = ZnDensityValue(entry.noise, zone.seed ^ x, zone.seed ^ y, random);
            if (density > 1 || RandomMinStdFloat(random) > density * entry.density)
                continue;
            Vec2 offset = {radius + spread, radius + spread};
            if (entry.noise != ZONE_NOISE_CROP)
            {
                offset.x = radius + RandomMinStdFloat(random) * spread;
                offset.y = radius + RandomMinStdFloat(random) * spread;
            }
            const Vec2 place = corner + PLACES[i] * size + offset;
            if ((cover != ZONE_COVERS_ALL && !ZnBspContainsCircle(zone.bsp, place, radius)) ||
                ZnOverlapsCoarser(levels, place, radius, level, x, y))
                continue;
            const uint32_t model = ZnPickModel(entry, random);
            Vec3 normal;
            if (!ZnPlacementTest(*zones.terrain, place, radius, zone.waterLevel, entry.models[model].flags, normal))
                continue;
            Create(zone, entry, model, place, normal, random);
            cell.places |= static_cast<uint8_t>(1 << i);
        }
    }

    void Create(const Zone& zone, ZoneDefEntry& entry, uint32_t modelIndex, const Vec2& place, const Vec3& normal,
                RandomMinStd& random)
    {
        ZoneModel& model = entry.models[modelIndex];
        ZoneInstance& plant = cell.plants[cell.count++] = {};
        plant.entry = &entry;
        plant.modelIndex = modelIndex;
        const float ground = TrnQueryAltitude(*zones.terrain, place, 0).value_or(TrnGround()).z;
        plant.position = {place.x, place.y, model.flags & ZONE_MODEL_FLOATS ? zone.waterLevel : ground};
        ZnInstanceOrient(*zones.terrain, plant, normal, model.flags, RandomMinStdFloat(random) * FULL_TURN);
        if (level == 0)
            return;

        float scale = 1;
        if (entry.scale != 0)
        {
            constexpr float steps = 250;
            const float drawn = RandomMinStdFloat(random) * (model.flags & ZONE_MODEL_SCALE_DOWN ? 1.0f : 2.0f);
            scale = MathRoundF(((drawn - 1) * entry.scale + 1) * steps) * (1 / steps);
        }
        ZnModelResolve(*zones.content, model);
        if (sink)
            Tell(plant, model, scale);
        else
            MakeModel(plant, model, scale);
    }

    void Tell(const ZoneInstance& plant, const ZoneModel& model, float scale) const
    {
        const float radius = scale * model.info->radius;
        if (sink->plants && !(model.flags & ZONE_MODEL_NO_SHADOW) && (radius > 0 || !sink->onlySolid))
            sink->plants->push_back({model.name, plant.position, plant.forward, plant.up, radius, scale});
    }

    void MakeModel(ZoneInstance& plant, const ZoneModel& model, float scale) const
    {
        constexpr size_t MOST_WORK = 4 * MapRoom::MOST_TRIANGLES;     // most plants aren't seen
        size_t& work = zones.content->planted->work;
        if (work > MOST_WORK)
            return;
        constexpr float SMALL = 76.8f;     // so that one point says whether it stands in the shade
        const ZoneDefEntry& entry = *plant.entry;
        const bool isShaded =
            entry.radiusSelf <= SMALL && TrnIsInShade(*zones.terrain, {plant.position.x, plant.position.y});
        const HModel made = ModelCreate(model.name, plant.position, isShaded ? uint32_t{MODEL_SCENERY} : 0);
        plant.model.reset(made);
        plant.work = ModelGetWork(made);
        work += plant.work;
        plant.fade.opacity = ZnInstanceFade(*zones.content, plant);
        ModelSetRenderGroup(made, RENDER_GROUP);
        ModelSetPositionUp(made, plant.position, plant.forward, plant.up);
        ModelSetScale(made, scale);
        ModelSetImpostorDistance(made, std::min(model.info->impostorDistance, entry.fadeStart));
        ModelSetOpacity(made, static_cast<uint8_t>(MathRoundToUint(plant.fade.opacity * 255)));
    }
};
}

void ZnPopulateCell(ZoneSet& zones, const ZoneLevels& levels, uint32_t level, int32_t x, int32_t y, ZoneCell& cell,
                    const ZonePlacementSink* sink)
{
    if (!zones.terrain || !ED_CHECK(!cell.count))
        return;
    Planter planter = {zones, levels, level, x, y, cell, sink};
    const float size = ZnCellSize(level);
    const Rect square = RectFromPosSize({static_cast<float>(x) * size, static_cast<float>(y) * size}, {size, size});
    Partition<Zone, &Zone::place>& partition = zones.content->partition;
    constexpr size_t MOST_KINDS = 4096;     // of plants: usually dozens, but a file may have millions in one place
    size_t kinds = 0;
    partition.QueryObjects(partition.RectToCells(square),
                           [&](const Zone& zone)
                           {
                               const ZoneCover cover = ZnZoneCoverage(zone.mask, level, x, y);
                               if (cover == ZONE_COVERS_NONE || (kinds += zone.definition->entries.size()) > MOST_KINDS)
                                   return;
                               for (ZoneDefEntry& entry : zone.definition->entries)
                                   if (entry.level == level)
                                       planter.Plant(zone, entry, cover);
                           });
}
