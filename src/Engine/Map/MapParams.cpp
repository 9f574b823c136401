// The small kinds of a map: its parameters, the places that the game asks for, and lights.
#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrLight.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t NEWEST_VERSION = 3;
constexpr float FURTHEST = 1'000'000;     // whole numbers of cells are exact up to there, and far beyond any map

void SetVersion(MapParams& params, uint32_t version)
{
    params.flags = (params.flags & ~MAP_VERSION_MASK) | version << MAP_VERSION_SHIFT;
    if (version >= NEWEST_VERSION)
        params.flags |= MAP_NEW_LOOK;
}

bool IsSound(const Rect& rect)
{
    for (const float side : {rect.x0, rect.y0, rect.x1, rect.y1})
        if (!(std::abs(side) <= FURTHEST))
            return false;
    constexpr float longest = MAP_MOST_BLOCKS * MAP_BLOCK;
    const float width = rect.x1 - rect.x0, height = rect.y1 - rect.y0;
    return width > 0 && height > 0 && width <= longest && height <= longest && std::fmod(width, MAP_BLOCK) == 0 &&
           std::fmod(height, MAP_BLOCK) == 0;
}

// The map lies around the middle of the world; an odd block goes to the positive side.
void CentreBlocks(float size, float& start, float& end)
{
    const int32_t blocks = MathRoundToInt(size / MAP_BLOCK);
    ED_CHECK(blocks > 0 && static_cast<float>(blocks) * MAP_BLOCK == size);
    start = static_cast<float>(-(blocks / 2)) * MAP_BLOCK;
    end = static_cast<float>(blocks - blocks / 2) * MAP_BLOCK;
}
}

MapParams MapParamsCreate(const Vec2& size)
{
    MapParams params;
    CentreBlocks(size.x, params.rect.x0, params.rect.x1);
    CentreBlocks(size.y, params.rect.y0, params.rect.y1);
    SetVersion(params, NEWEST_VERSION);
    return params;
}

bool MapParamsImport(MapParams& params, const char16_t* mapName, std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    const auto stored = in.Read<MapStoredParams>();
    if (in.HasFailed() || stored.magic != MAP_PARAMS_MAGIC || stored.version != MapStoredParams().version ||
        !IsSound(stored.rect))
        return false;
    if (!ED_CHECK(mapName && *mapName))
        return false;

    params.rect = stored.rect;
    params.flags = stored.flags;
    SetVersion(params, std::max(params.Version(), 1u));
    const uint32_t key = StrHashIW(mapName) ^ StrHashIW(mapName + 1) * 2;
    for (size_t i = 0; i < params.guid.size(); ++i)
        params.guid[i] = stored.guid[i] ^ key;
    return true;
}

void MapParamsApplyVersion(const MapParams& params)
{
    ModelSetLightingMode(params.Version() >= NEWEST_VERSION);
}

void MapParamsUnload()
{
    ModelSetLightingMode(false);
}

// --- Mission ---

void MapMissionCreate(MapMission& mission)
{
    for (std::vector<MapPoint>& list : mission.points)
        list.assign(1, {});
    mission.eye = {0, 0, -7000};
    mission.target = {0, 1, 0};
}

bool MapMissionImport(MapMission& mission, std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    const auto stored = in.Read<MapStoredMission>();
    if (in.HasFailed() || stored.magic != MAP_MISSION_MAGIC || stored.version != MapStoredMission().version ||
        !MapIsPlace(Vec3(stored.eye)) || !MapIsPlace(Vec3(stored.target)))
        return false;
    mission.eye = stored.eye;
    mission.target = stored.target;

    // Lists may be cut off; what is whole counts, and nothing follows.
    bool isCut = false;
    const auto count = [&](size_t size)
    {
        const size_t wanted = isCut ? 0 : in.U16(), whole = in.Left() / size;
        isCut |= wanted > whole;
        return std::min(wanted, whole);
    };
    constexpr float radians = std::numbers::pi_v<float> / 127;
    for (uint32_t list = 0; list < 2; ++list)
        for (const MapStoredPoint& point : in.ReadList<MapStoredPoint>(count(sizeof(MapStoredPoint))))
            mission.points[list].push_back({{static_cast<float>(point.x), static_cast<float>(point.y)},
                                            static_cast<float>(point.angle) * radians,
                                            point.value});
    for (const Vec2& spot : in.ReadList<Vec2>(count(sizeof(Vec2))))
        mission.points[2].push_back({spot});
    return std::ranges::all_of(
        mission.points, [](const std::vector<MapPoint>& points)
        { return std::ranges::all_of(points, [](const MapPoint& point) { return MapIsPlace(point.place); }); });
}

// --- Lights ---

struct MapLights
{
    std::vector<Owned<HGrLight>> lights;
};

void MapLightDestroy(MapLights* lights)
{
    delete lights;
}

OwnedLights MapLightCreate()
{
    return OwnedLights(new MapLights);
}

OwnedLights MapLightImport(std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    const auto header = in.Read<MapStoredLights>();
    if (header.magic != MapStoredLights().magic || header.version != MapStoredLights().version)
        return nullptr;
    std::vector<MapStoredLight> stored = in.ReadList<MapStoredLight>(header.count);
    if (in.HasFailed())
        return nullptr;
    constexpr size_t MOST = 4096;     // in each frame, all that is drawn looks for those that reach it
    stored.resize(std::min(stored.size(), MOST));

    OwnedLights lights = MapLightCreate();
    for (const MapStoredLight& light : stored)
    {
        const uint32_t color = 0xFF000000u | uint32_t{light.red} << 16 | uint32_t{light.green} << 8 | light.blue;
        const float intensity = static_cast<float>(light.intensity) * 0.234375f - 30;
        const HGrLight made = GrLightCreate(GrLightKind::POINT, color, intensity);
        lights->lights.emplace_back(made);
        GrLightSetPosition(
            made, {static_cast<float>(light.x), static_cast<float>(light.y), static_cast<float>(light.z)}, false);
        GrLightSetRange(made, static_cast<float>(light.nearRange), static_cast<float>(light.farRange));
    }
    return lights;
}
