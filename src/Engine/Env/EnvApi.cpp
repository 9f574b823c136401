// Weighs the environments around a point, blends their values, and gives these to all that shows them.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Polygon.h"
#include "Engine/Env/EnvInt.h"
#include "Engine/Map/MapWater.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/PostProc.h"
#include "Model/ModelApi.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t GRID_FACTOR = 16;
constexpr float FOCUS_SIZE = 16;     // how much around the focus is looked at
constexpr float SKY_RADIUS = 33941;
constexpr float WIND_STRENGTH = 0.00125f;     // for plants, by its speed
constexpr uint32_t BLACK = 0xFF000000;

// --- How values are blended ---

struct BlendedGroup
{
    uint32_t first, end;
    EnvGroup group;
};
constexpr BlendedGroup BLENDED[] = {
    {ENV_POST_GLOW, ENV_FOG_COLOR, ENV_GROUP_POST},        {ENV_FOG_COLOR, ENV_AMBIENT, ENV_GROUP_FOG},
    {ENV_AMBIENT, ENV_SKY_SCALE, ENV_GROUP_LIGHT},         {ENV_SKY_SCALE, ENV_WATER_VALUES, ENV_GROUP_SKY},
    {ENV_WATER_VALUES, ENV_WIND_AZIMUTH, ENV_GROUP_WATER}, {ENV_WIND_AZIMUTH, ENV_SUN_ANGLE, ENV_GROUP_WIND},
};

// Colours are whole numbers, however they were blended.
constexpr struct
{
    uint32_t first, end;
} COLORS[] = {{ENV_POST_COLOR, ENV_POST_COLOR + 3},
              {ENV_FOG_COLOR, ENV_FOG_COLOR + 3},
              {ENV_AMBIENT, ENV_AMBIENT + 3},
              {ENV_SUN, ENV_SUN + 3},
              {ENV_WATER_COLORS, ENV_WATER_COLORS + 8}};

class Blender
{
public:
    explicit Blender(const Environment& fallback) : m_fallback(fallback) {}

    void Add(const Environment& environment, float weight)
    {
        m_total += weight;
        for (const BlendedGroup& group : BLENDED)
        {
            const Environment& from = environment.groups & group.group ? environment : m_fallback;
            for (uint32_t i = group.first; i < group.end; ++i)
                m_sum[i] += weight * from.values[i];
        }
    }

    float Total() const { return m_total; }

    void Finish(EnvValues& values)
    {
        if (m_total < 1)
            Add(m_fallback, 1 - m_total);
        for (const BlendedGroup& group : BLENDED)
            for (uint32_t i = group.first; i < group.end; ++i)
                values[i] = m_sum[i] / m_total;
        for (const auto& color : COLORS)
            for (uint32_t i = color.first; i < color.end; ++i)
                values[i] = std::clamp(std::nearbyint(values[i]), 0.0f, 255.0f);
    }

private:
    const Environment& m_fallback;
    float m_total = 0;
    EnvValues m_sum;
};

// The heaviest environment that sets a group; the first of equals.
struct Winner
{
    const Environment* environment;
    EnvGroup group;
    float weight = -1;

    void Meet(const Environment& other, float otherWeight)
    {
        if (!(other.groups & group) || otherWeight <= weight)
            return;
        environment = &other;
        weight = otherWeight;
    }
};

void FindAround(EnvSet& set, const Vec2& focus)
{
    set.found.clear();
    set.grid.QueryObjects(set.grid.RectToCells(RectFromPosSize(focus, {FOCUS_SIZE, FOCUS_SIZE})),
                          [&](Environment& environment) { set.found.push_back(&environment); });
}

EnvValues Blend(EnvSet& set, const Vec2& focus)
{
    FindAround(set, focus);
    Blender blender(set.fallback);
    Winner clouds{&set.fallback, ENV_GROUP_CLOUDS}, sky{&set.fallback, ENV_GROUP_SKY},
        water{&set.fallback, ENV_GROUP_WATER};
    set.clouds.weights.Clear();
    set.sky.weights.Clear();
    constexpr uint32_t MOST = 64;     // usually there are two or three; a file may have them all in one place
    size_t pointsLeft = 1 << 16;      // of borders around the focus, which each frame walks along
    uint32_t count = 0;
    for (const Environment* environment : set.found)
    {
        if (environment->isOff || environment->polygon.size() > pointsLeft ||
            Vec2LengthSquared(focus - environment->place) > environment->outerSquared)
            continue;
        pointsLeft -= environment->polygon.size();
        const std::optional<float> weight = EnvWeightAt(*environment, focus);
        if (!weight)
            continue;
        if (++count > MOST)
            break;
        for (Winner* winner : {&clouds, &sky, &water})
            winner->Meet(*environment, *weight);
        const auto indexFor = [&](EnvGroup group)
        { return environment->groups & group ? environment->index : ENV_DEFAULT; };
        set.clouds.weights.Add(indexFor(ENV_GROUP_CLOUDS), *weight);
        set.sky.weights.Add(indexFor(ENV_GROUP_SKY), *weight);
        blender.Add(*environment, *weight);
    }
    const float total = blender.Total();
    for (EnvWeights* weights : {&set.clouds.weights, &set.sky.weights})
        if (total >= 1)
            weights->Scale(1 / total);
        else
            weights->Add(ENV_DEFAULT, 1 - total);

    EnvValues values = set.fallback.values;
    blender.Finish(values);
    const EnvValues& cloudy = clouds.environment->values;
    std::copy(&cloudy.numbers[ENV_CLOUD_OPACITY], &cloudy.numbers[ENV_POST_GLOW], &values.numbers[ENV_CLOUD_OPACITY]);
    values.names[ENV_CLOUD_TEXTURE] = cloudy.names[ENV_CLOUD_TEXTURE];
    values.names[ENV_SUN_TEXTURE] = sky.environment->values.names[ENV_SUN_TEXTURE];
    const EnvValues& wet = water.environment->values;
    for (const uint32_t value : {ENV_WATER_KIND, ENV_WATER_MIRRORS, ENV_WATER_LEVEL})
        values[value] = wet[value];
    for (const uint32_t name : {ENV_WATER_BASE_TEXTURE, ENV_WATER_BUMP_TEXTURE})
        if (wet.names[name])
            values.names[name] = wet.names[name];
    return values;
}

// --- What the values are given to ---

void SetFog(const EnvValues& values)
{
    GrDeviceSetFog(nullptr, values.Color(ENV_FOG_COLOR), values[ENV_FOG_START], values[ENV_FOG_END]);
}

void SetHaze(const EnvValues& values)
{
    GrDeviceSetHaze(nullptr, -values[ENV_HAZE_START], -values[ENV_HAZE_END]);
}

void Show(const EnvValues& values, float seconds)
{
    PostProcSetBase(PostProcMode::NORMAL, values[ENV_POST_GLOW]);
    PostProcSetBaseTint(values.Color(ENV_POST_COLOR), values[ENV_POST_TINT], values[ENV_POST_SATURATION]);
    PostProcUpdate(seconds);
}

void BlowWind(EnvSet& set, const EnvValues& values, float seconds)
{
    static double s_seconds = 0;     // goes on from map to map, for days
    s_seconds += seconds;
    Vec2 gust = {static_cast<float>(std::sin(2.223 * s_seconds)),
                 static_cast<float>(std::sin(3.223 * s_seconds + 0.1243123))};
    Vec2NormalizeInPlace(gust);

    const float azimuth = values[ENV_WIND_AZIMUTH], elevation = values[ENV_WIND_ELEVATION];
    set.wind = {std::cos(elevation) * std::cos(azimuth), std::cos(elevation) * std::sin(azimuth), std::sin(elevation)};
    const Vec3 way = set.wind + (Vec3{gust.x, gust.y, 0} - set.wind) * values[ENV_WIND_GUST];
    ModelSetWind(Vec3NormalizeTo(way) * values[ENV_WIND_SPEED]);
}

uint32_t Dim(uint32_t argb, float factor)
{
    uint32_t dimmed = argb & BLACK;
    for (const uint32_t shift : {0, 8, 16})
        dimmed |= static_cast<uint32_t>(std::min(std::lround(static_cast<float>(argb >> shift & 0xFF) * factor), 255L))
                  << shift;
    return dimmed;
}

void MoveWater(EnvSet& set, MapWater& water, const EnvValues& values, const Vec3& focus, float seconds)
{
    const auto hasOther = [&](EnvName name) { return values.names[name] != set.current.names[name]; };
    if (hasOther(ENV_WATER_BASE_TEXTURE))
        MapWaterSetBaseTextureName(water, values.names[ENV_WATER_BASE_TEXTURE]);
    if (hasOther(ENV_WATER_BUMP_TEXTURE))
        MapWaterSetBumpTextureName(water, values.names[ENV_WATER_BUMP_TEXTURE]);

    MapWaterLook look = {.level = values[ENV_WATER_LEVEL], .radius = SKY_RADIUS};
    std::copy_n(&values.numbers[ENV_WATER_VALUES], look.values.size(), look.values.begin());
    for (uint32_t i = 0; i < look.colors.size(); ++i)
        look.colors[i] = values.ColorWithAlpha(ENV_WATER_COLORS + 4 * i);
    if (Vec2 wind = {set.wind.x, set.wind.y}; Vec2NormalizeInPlace(wind))
        look.wind = wind;
    const uint32_t sun = Dim(values.Color(ENV_SUN), values[ENV_SUN_INTENSITY]);
    set.wantsMirror = MapWaterUpdate(water, focus, seconds, set.lights.direction, sun, look);
}

void Setup(EnvSet& set, const Rect& map, const Terrain* terrain, MapWater* water)
{
    set.map = map;
    set.current = set.fallback.values;
    if (terrain)
        EnvCloudsSetup(set, *terrain);
    set.grid.Init(map, GRID_FACTOR);
    for (Environment& environment : set.placed)
        set.grid.UpdateCircle(environment, environment.place, std::sqrt(environment.outerSquared));
    if (water)
    {
        MapWaterSetBaseTextureName(*water, set.current.names[ENV_WATER_BASE_TEXTURE]);
        MapWaterSetBumpTextureName(*water, set.current.names[ENV_WATER_BUMP_TEXTURE]);
    }
}

void ForgetKeys(EnvSet& set)
{
    set.clouds.key.Forget();
    set.sky.key.Forget();
}
}

// --- Values ---

uint32_t EnvValues::Color(uint32_t value) const
{
    const auto byte = [&](uint32_t i) { return static_cast<uint32_t>(numbers[value + i]); };
    return BLACK | byte(2) << 16 | byte(1) << 8 | byte(0);
}

uint32_t EnvValues::ColorWithAlpha(uint32_t value) const
{
    return (Color(value) & ~BLACK) | static_cast<uint32_t>(numbers[value + 3]) << 24;
}

void EnvValues::SetColor(uint32_t value, uint32_t argb)
{
    for (uint32_t i = 0; i < 3; ++i)
        numbers[value + i] = static_cast<float>(argb >> 8 * i & 0xFF);
}

void EnvValues::SetColorWithAlpha(uint32_t value, uint32_t argb)
{
    SetColor(value, argb);
    numbers[value + 3] = static_cast<float>(argb >> 24);
}

EnvValues EnvDefaultValues()
{
    constexpr struct
    {
        EnvValue value;
        float number;
    } numbers[] = {{ENV_CLOUD_OPACITY, 1},
                   {ENV_CLOUD_HEIGHT, 1600},
                   {ENV_CLOUD_SCALE, 4},
                   {ENV_CLOUD_SPEED, 0.5f},
                   {ENV_POST_SATURATION, 1},
                   {ENV_FOG_START, 5000},
                   {ENV_FOG_END, 15000},
                   {ENV_HAZE_START, -1000},
                   {ENV_HAZE_END, -1000},
                   {ENV_AMBIENT_INTENSITY, 0.7f},
                   {ENV_SUN_INTENSITY, 0.8f},
                   {ENV_SKY_SCALE, 1},
                   {ENV_SUN_ANGLE, std::numbers::pi_v<float> / 4},
                   {ENV_WATER_KIND, 1},
                   {ENV_WATER_MIRRORS, ENV_WATER_AGENTS | ENV_WATER_PROPS | ENV_WATER_TERRAIN}};
    constexpr float water[] = {1, 1, 1, 1, 1, 1, 0.5f, 0, 0.5f};

    EnvValues values;
    for (const auto& row : numbers)
        values[row.value] = row.number;
    std::ranges::copy(water, &values[ENV_WATER_VALUES]);
    values.SetColor(ENV_POST_COLOR, 0xFFFFFF);
    values.SetColor(ENV_FOG_COLOR, 0x608080);
    values.SetColor(ENV_AMBIENT, 0xC8C8FF);
    values.SetColor(ENV_SUN, 0xFFFF80);
    values.SetColorWithAlpha(ENV_WATER_COLORS, 0xC080B0D0);
    values.SetColorWithAlpha(ENV_WATER_COLORS + 4, 0x60808080);
    return values;
}

std::optional<float> EnvWeightAt(const Environment& environment, const Vec2& point)
{
    const float inner = environment.innerSquared, outer = environment.outerSquared;
    const std::vector<Vec2>& polygon = environment.polygon;
    if (polygon.empty())
    {
        const float distance = Vec2LengthSquared(point - environment.place);
        if (distance > outer)
            return std::nullopt;
        return distance <= inner ? 1 : (outer - distance) / (outer - inner);
    }
    if (!PolygonContainsPoint(point, polygon))
        return std::nullopt;
    if (inner == 0)
        return 1;
    float nearest = inner;
    for (size_t i = 0; i < polygon.size(); ++i)
        nearest = std::min(nearest, MathPointSegmentDistSq2d(point, polygon[i], polygon[(i + 1) % polygon.size()]));
    return nearest / inner;
}

// --- Weights ---

void EnvWeights::Add(int32_t environment, float weight)
{
    const auto found = std::ranges::find(m_list, environment, &EnvWeight::environment);
    if (found != m_list.end())
        found->weight += weight;
    else
        m_list.push_back({environment, weight});
}

void EnvWeights::Scale(float factor)
{
    for (EnvWeight& weight : m_list)
        weight.weight *= factor;
}

void EnvWeights::KeepHeaviest(size_t count)
{
    // A handful at most. Equal ones stay in their order, or the sky would be made anew for nothing.
    for (auto next = m_list.begin(); next != m_list.end(); ++next)
        std::rotate(std::ranges::upper_bound(m_list.begin(), next, next->weight, std::greater(), &EnvWeight::weight),
                    next, next + 1);
    if (m_list.size() <= count)
        return;
    m_list.resize(count);
    float total = 0;
    for (const EnvWeight& weight : m_list)
        total += weight.weight;
    Scale(1 / total);
}

bool EnvKey::Change(const EnvWeights& weights)
{
    if (std::ranges::equal(m_environments, weights, {}, {}, &EnvWeight::environment))
        return false;
    m_environments.clear();
    for (const EnvWeight& weight : weights)
        m_environments.push_back(weight.environment);
    return true;
}

// --- The layer ---

OwnedEnv EnvCreate(const Rect& map)
{
    OwnedEnv set(new EnvSet);
    set->fallback.values = EnvDefaultValues();
    Setup(*set, map, nullptr, nullptr);
    return set;
}

OwnedEnv EnvImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names, const Terrain* terrain,
                   MapWater* water)
{
    OwnedEnv set(EnvDataImport(bytes, names).release());
    if (set)
        Setup(*set, map, terrain, water);
    return set;
}

void EnvDestroy(EnvSet* set)
{
    delete set;
}

void EnvApply(EnvSet& set)
{
    EnvLightsSetup(set.lights, set.map, set.current);
    SetFog(set.current);
    SetHaze(set.current);
    BlowWind(set, set.current, 0);
}

void EnvApplyNone()
{
    ModelSetWind({});
    if (GrDeviceGetDefaultId() == GR_ID_NONE)
        return;     // at the end of the program it goes before the map
    GrDeviceSetFog(nullptr, BLACK, 0, 0);
    GrDeviceSetHaze(nullptr, 0, 0);
    PostProcReset();
}

void EnvUpdate(EnvSet& set, MapWater& water, float seconds, const Vec3& focus, const Vec3& direction)
{
    if (set.fireworks)
        EnvFireworksUpdate(*set.fireworks, seconds, direction);
    const EnvValues values = Blend(set, {focus.x, focus.y});
    Show(values, seconds);
    if (!set.current.HasSame(values, ENV_FOG_COLOR, ENV_HAZE_START))
        SetFog(values);
    if (!set.current.HasSame(values, ENV_HAZE_START, ENV_AMBIENT))
        SetHaze(values);
    if (values[ENV_WIND_GUST] > 0 || !set.current.HasSame(values, ENV_WIND_AZIMUTH, ENV_SUN_ANGLE))
        BlowWind(set, values, seconds);
    EnvCloudsUpdate(set, seconds, set.wind);
    EnvLightsUpdate(set.lights, direction, set.current, values);
    EnvSkyUpdate(set, seconds, values);
    MoveWater(set, water, values, focus, seconds);
    set.current = values;
}

void EnvRender(EnvSet& set, const Vec3& eye, std::vector<HGrModel>& models)
{
    EnvCloudsRender(set, eye, models);
    EnvSkyRender(set, models);
    if (set.fireworks)
        EnvFireworksRender(*set.fireworks, models);
}

// --- What changes it ---

void EnvFade(EnvSet& set, uint32_t fromTag, uint32_t toTag, float)
{
    const auto find = [&](uint32_t tag) { return std::ranges::find(set.tags, tag, &EnvTag::tag); };
    const auto from = find(fromTag), to = find(toTag);
    // Only placed environments can be faded to: the default one may have become like another.
    if (to == set.tags.end() || to->environment == ENV_DEFAULT)
        return LogPrint(LOG_FAILURE, "EnvFade() could not find tagged environment %u", toTag);
    if (from != to)
    {
        Environment& changed = from == set.tags.end() || from->environment == ENV_DEFAULT
                                   ? set.fallback
                                   : set.placed[static_cast<size_t>(from->environment)];
        changed.values = set.Get(to->environment).values;
    }
    ForgetKeys(set);
}

void EnvFireworksStart(EnvSet& set, const EnvFireworksLook& look, bool hasHalfLight)
{
    if (set.fireworks)
        return;
    constexpr float FLASH_SHARE = 0.18f;     // people are lit twice there, and would be white for a moment
    set.fireworks = EnvFireworksCreate(look, hasHalfLight ? FLASH_SHARE : 1);
    EnvValues& values = set.fallback.values;
    set.beforeFireworks = values;
    const float share = hasHalfLight ? 0.5f : 1;     // else the night would be brighter than their day
    values.SetColor(ENV_AMBIENT, 0x697476);
    values[ENV_AMBIENT_INTENSITY] = 0.2f * share;
    values.SetColor(ENV_SUN, 0x767FFF);
    values[ENV_SUN_INTENSITY] = 0.896094f * share;
    values[ENV_SUN_SIZE] = 0;
    values[ENV_SKY_HAZE_DISTANCE] = 1;
    values[ENV_POST_GLOW] = 0.6f;
    values.SetColor(ENV_FOG_COLOR, 0);
    values.names[ENV_SKY_TEXTURES + 1] = values.names[ENV_SKY_TEXTURES + 2] = nullptr;
    set.sky.key.Forget();
    if (look.skyTexture)
        set.sky.textures.emplace_back(GrTextureLoad(look.skyTexture));     // one of the sparks' own
}

void EnvFireworksStop(EnvSet& set)
{
    if (!set.fireworks)
        return;
    set.fireworks.reset();
    set.fallback.values = set.beforeFireworks;
    set.sky.key.Forget();
}

// --- What it is now ---

EnvLightValues EnvGetLightValues(const EnvSet& set)
{
    return {.ambient = set.current.Color(ENV_AMBIENT),
            .sun = set.current.Color(ENV_SUN),
            .ambientIntensity = set.current[ENV_AMBIENT_INTENSITY],
            .sunIntensity = set.current[ENV_SUN_INTENSITY],
            .sunAngle = set.current[ENV_SUN_ANGLE]};
}

Vec3 EnvGetSunDirection(const EnvSet& set)
{
    return set.lights.direction;
}

uint32_t EnvGetWaterFlags(const EnvSet& set)
{
    return static_cast<uint32_t>(set.current[ENV_WATER_MIRRORS]);
}

uint32_t EnvGetWaterKind(const EnvSet& set)
{
    return static_cast<uint32_t>(set.current[ENV_WATER_KIND]);
}

float EnvGetWaterLevel(const EnvSet& set)
{
    return set.current[ENV_WATER_LEVEL];
}

bool EnvGetWaterState(const EnvSet& set)
{
    return set.wantsMirror;
}

uint32_t EnvGetFogColor(const EnvSet& set)
{
    return set.current.Color(ENV_FOG_COLOR);
}

float EnvGetFogEnd(const EnvSet& set)
{
    return set.current[ENV_FOG_END];
}

float EnvGetWindStrength(const EnvSet& set)
{
    return set.current[ENV_WIND_SPEED] * WIND_STRENGTH;
}

HGrLightZone EnvGetLightZone(const EnvSet& set, EnvLightZone zone)
{
    switch (zone)
    {
    case EnvLightZone::AGENTS:
        return set.lights.agentZone.get();
    case EnvLightZone::SKY:
        return set.lights.skyZone.get();
    case EnvLightZone::DEFAULT:
        break;
    }
    return nullptr;
}
