// Reads environments. Their values stand in tables, one for each group; an environment names a row of each.
#include "Base/rtl/Polygon.h"
#include "Engine/Env/EnvInt.h"
#include "Engine/Map/MapFormat.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float FULL_TURN = 2 * std::numbers::pi_v<float>;

float Fraction(uint8_t stored)
{
    return static_cast<float>(stored) / 256;
}

float Angle(uint8_t stored)
{
    return static_cast<float>(stored) * FULL_TURN / 256;
}

void SetColor(EnvValues& values, uint32_t value, const EnvStoredColor& color)
{
    values[value] = color.blue;
    values[value + 1] = color.green;
    values[value + 2] = color.red;
}

// --- Rows of the tables ---

bool Take(EnvValues& values, const EnvStoredClouds& row, const MsNames& names)
{
    values[ENV_CLOUD_OPACITY] = Fraction(row.opacity);
    values[ENV_CLOUD_FADE] = Fraction(row.fadeBand);
    values[ENV_CLOUD_HEIGHT] = static_cast<float>(row.height);
    values[ENV_CLOUD_SCALE] = 1 + static_cast<float>(row.scale) * 15 / 256;
    values[ENV_CLOUD_SPEED] = Fraction(row.speed);
    values.names[ENV_CLOUD_TEXTURE] = names.At(row.texture);
    return true;
}

bool Take(EnvValues& values, const EnvStoredPost& row, const MsNames&)
{
    values[ENV_POST_GLOW] = Fraction(row.values[0]);
    values[ENV_POST_SATURATION] = Fraction(row.values[1]);
    values[ENV_POST_TINT] = Fraction(row.values[2]);
    SetColor(values, ENV_POST_COLOR, row.color);
    return true;
}

bool Take(EnvValues& values, const EnvStoredFog& row, const MsNames&)
{
    SetColor(values, ENV_FOG_COLOR, row.color);
    values[ENV_FOG_START] = static_cast<float>(row.start);
    values[ENV_FOG_END] = static_cast<float>(row.end);
    values[ENV_HAZE_START] = static_cast<float>(row.hazeStart);
    values[ENV_HAZE_END] = static_cast<float>(row.hazeEnd);
    return true;
}

bool Take(EnvValues& values, const EnvStoredLight& row, const MsNames&)
{
    SetColor(values, ENV_AMBIENT, row.ambient);
    values[ENV_AMBIENT_INTENSITY] = Fraction(row.ambientIntensity);
    SetColor(values, ENV_SUN, row.sun);
    values[ENV_SUN_INTENSITY] = Fraction(row.sunIntensity);
    return true;
}

bool Take(EnvValues&, const EnvStoredName&, const MsNames&)
{
    return true;
}

struct LongSky
{
    EnvStoredSky sky;
    uint8_t haze = 0;
};
bool Take(EnvValues& values, const LongSky& row, const MsNames& names)
{
    const auto speed = [](uint16_t stored) { return static_cast<float>(stored) / 32768 - 1; };
    values[ENV_SKY_SCALE] = Fraction(row.sky.domeScale);
    values[ENV_SKY_HAZE] = Fraction(row.haze);
    values[ENV_SKY_HAZE_DISTANCE] = Fraction(row.sky.hazeDistance);
    values[ENV_SKY_SCROLL] = speed(row.sky.scrollSpeeds[0]);
    values[ENV_SKY_SCROLL + 1] = speed(row.sky.scrollSpeeds[1]);
    values[ENV_SUN_SIZE] = Fraction(row.sky.sunSize);
    for (uint32_t i = 0; i < std::size(row.sky.textures); ++i)
        values.names[ENV_SKY_TEXTURES + i] = names.At(row.sky.textures[i]);
    values.names[ENV_SUN_TEXTURE] = names.At(row.sky.sunTexture);
    return true;
}
bool Take(EnvValues& values, const EnvStoredSky& row, const MsNames& names)
{
    return Take(values, LongSky{row}, names);
}

bool Take(EnvValues& values, const EnvStoredWater& row, const MsNames& names)
{
    constexpr uint8_t kinds = 4;
    if (row.kind >= kinds)
        return false;
    values[ENV_WATER_KIND] = row.kind;
    values[ENV_WATER_MIRRORS] =
        static_cast<float>(row.flags & (ENV_WATER_AGENTS | ENV_WATER_PROPS | ENV_WATER_TERRAIN));
    values[ENV_WATER_LEVEL] = row.level;
    for (uint32_t i = 0; i < std::size(row.values); ++i)
        values[ENV_WATER_VALUES + i] = row.values[i];
    for (uint32_t i = 0; i < std::size(row.colors); ++i)
        values.SetColorWithAlpha(ENV_WATER_COLORS + 4 * i, row.colors[i]);
    values.names[ENV_WATER_BASE_TEXTURE] = names.At(row.baseTexture);
    values.names[ENV_WATER_BUMP_TEXTURE] = names.At(row.bumpTexture);
    return std::all_of(&values[ENV_WATER_VALUES], &values[ENV_WATER_COLORS],
                       [](float v) { return std::isfinite(v); }) &&
           std::isfinite(values[ENV_WATER_LEVEL]);
}

bool Take(EnvValues& values, const EnvStoredWind& row, const MsNames&)
{
    const float elevation = Angle(row.elevation);
    values[ENV_WIND_AZIMUTH] = Angle(row.azimuth);
    values[ENV_WIND_ELEVATION] = elevation > std::numbers::pi_v<float> / 2 ? elevation - FULL_TURN : elevation;
    values[ENV_WIND_GUST] = Fraction(row.gust);
    values[ENV_WIND_SPEED] = static_cast<float>(row.speed) * 3.90625f;
    return true;
}

// --- The tables ---

struct Table
{
    uint32_t rowSize;
    EnvGroup group;
    bool (*take)(EnvValues& values, ByteReader row, const MsNames& names);     // false: damaged

    std::span<const uint8_t> rows;

    bool Read(ByteReader& in, uint8_t id)
    {
        if (!MsChunkExpect(MsMode::STRIPPED, in, id))
            return false;
        rows = in.Bytes(uint64_t{in.U16()} * rowSize);
        return !in.HasFailed();
    }
};

template <typename Row>
constexpr Table TableOf(EnvGroup group)
{
    return {sizeof(Row),
            group,
            [](EnvValues& values, ByteReader row, const MsNames& names)
            {
                const Row read = row.Read<Row>();
                return !row.HasFailed() && Take(values, read, names);
            },
            {}};
}

using Tables = std::array<Table, ENV_TABLES>;
Tables MakeTables(bool hasLongSky)
{
    return {TableOf<EnvStoredClouds>(ENV_GROUP_CLOUDS),
            TableOf<EnvStoredPost>(ENV_GROUP_POST),
            TableOf<EnvStoredFog>(ENV_GROUP_FOG),
            TableOf<EnvStoredLight>(ENV_GROUP_LIGHT),
            TableOf<EnvStoredName>(ENV_GROUP_NAME),
            hasLongSky ? TableOf<LongSky>(ENV_GROUP_SKY) : TableOf<EnvStoredSky>(ENV_GROUP_SKY),
            TableOf<EnvStoredWater>(ENV_GROUP_WATER),
            TableOf<EnvStoredWind>(ENV_GROUP_WIND)};
}

bool TakeRows(Environment& environment, const EnvStoredRows& stored, const Tables& tables, const MsNames& names)
{
    environment.groups = 0;
    for (size_t i = 0; i < tables.size(); ++i)
    {
        ByteReader row(tables[i].rows);
        row.Skip(uint64_t{stored.rows[i]} * tables[i].rowSize);
        if (!tables[i].take(environment.values, row, names))
            return false;
        if (stored.rows[i])
            environment.groups |= tables[i].group;
    }
    return true;
}

// --- The parts of the chunk ---

bool ReadPlaced(ByteReader& in, EnvSet& set, const Tables& tables, const MsNames& names)
{
    if (!MsChunkExpect(MsMode::STRIPPED, in, ENV_CHUNK_PLACED))
        return false;
    for (const EnvStoredPlaced& stored : in.ReadList<EnvStoredPlaced>(in.U16()))
    {
        const auto square = [](uint32_t radius)
        {
            const auto length = std::min(static_cast<float>(radius), 2 * MAP_FURTHEST);
            return length * length;
        };
        Environment& environment = set.placed.emplace_back();
        environment.index = static_cast<int32_t>(set.placed.size()) - 1;
        environment.values = set.fallback.values;
        environment.place = {static_cast<float>(stored.x), static_cast<float>(stored.y)};
        environment.innerSquared = square(stored.innerRadius);
        environment.outerSquared = square(stored.outerRadius);
        if (!MapIsPlace(environment.place) || !TakeRows(environment, stored.rows, tables, names))
            return false;
    }
    return !in.HasFailed();
}

bool ReadTags(ByteReader& in, EnvSet& set)
{
    if (!MsChunkExpect(MsMode::STRIPPED, in, ENV_CHUNK_TAGS))
        return false;
    for (const EnvStoredTag& stored : in.ReadList<EnvStoredTag>(in.U16()))
    {
        const uint16_t index = stored.environment;
        if (index == ENV_TAG_DEFAULT)
            set.tags.push_back({stored.tag, ENV_DEFAULT});
        else if (index >= set.placed.size())
            return false;
        else
        {
            set.tags.push_back({stored.tag, index});
            set.placed[index].isOff = stored.isOff & 1;
        }
    }
    return !in.HasFailed();
}

bool ReadPolygons(ByteReader& in, EnvSet& set)
{
    if (!MsChunkIsNext(in, ENV_CHUNK_POLYGONS))
        return true;
    in.Skip(1);
    for (uint32_t count = in.U16(); count && !in.HasFailed(); --count)
    {
        const auto stored = in.Read<EnvStoredPolygon>();
        const auto points = in.ReadList<Vec2>(stored.points);
        if (in.HasFailed() || stored.environment >= set.placed.size())
            return false;
        if (!std::ranges::all_of(points, [](const Vec2& point) { return MapIsPlace(point); }))
            return false;
        if (points.empty())
            continue;     // it stays a circle
        Environment& environment = set.placed[stored.environment];
        environment.polygon.insert(environment.polygon.end(), points.begin(), points.end());
    }
    for (Environment& environment : set.placed)
        if (!environment.polygon.empty())
        {
            const PolygonCircle around = PolygonCentre(environment.polygon);
            environment.place = around.centre;
            environment.outerSquared = around.radiusSquared;
        }
    return !in.HasFailed();
}

bool Read(ByteReader& in, EnvSet& set, const MsNames& names)
{
    const auto header = in.Read<MapLayerHeader>();
    const uint32_t version = header.version;
    if (header.magic != ENV_MAGIC || (version & 0xFFFF) != ENV_VERSION)
        return false;
    Tables tables = MakeTables(version >> 16);
    for (uint8_t id = 0; id < tables.size(); ++id)
        if (!tables[id].Read(in, id))
            return false;

    if (!MsChunkExpect(MsMode::STRIPPED, in, ENV_CHUNK_DEFAULT))
        return false;
    const auto fallback = in.Read<EnvStoredDefault>();
    if (in.HasFailed() || !TakeRows(set.fallback, fallback.rows, tables, names))
        return false;
    set.fallback.groups = ENV_GROUP_ALL;
    set.fallback.values[ENV_SUN_ANGLE] = Angle(fallback.sunAngle);

    return ReadPlaced(in, set, tables, names) && ReadTags(in, set) && ReadPolygons(in, set) &&
           MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END);
}
}

std::unique_ptr<EnvSet> EnvDataImport(std::span<const uint8_t> bytes, const MsNames& names)
{
    auto set = std::make_unique<EnvSet>();
    set->fallback.values = EnvDefaultValues();
    ByteReader in(bytes);
    return Read(in, *set, names) ? std::move(set) : nullptr;
}
