// What the sources of the air share: its values, the environments that set them, and the parts that show them.
#pragma once

#include "Base/rtl/Math.h"
#include "Base/rtl/Partition.h"
#include "Engine/Env/Env.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrMat.h"

#include <deque>
#include <optional>

// --- Values ---

// A colour takes three, blue, green and red, or four with its alpha.
enum EnvValue : uint32_t
{
    ENV_CLOUD_OPACITY,
    ENV_CLOUD_FADE,     // the part of the height over which mountains reach into the clouds
    ENV_CLOUD_HEIGHT,
    ENV_CLOUD_SCALE,
    ENV_CLOUD_SPEED,

    ENV_POST_GLOW,
    ENV_POST_SATURATION,
    ENV_POST_TINT,
    ENV_POST_COLOR,

    ENV_FOG_COLOR = ENV_POST_COLOR + 3,
    ENV_FOG_START = ENV_FOG_COLOR + 3,
    ENV_FOG_END,
    ENV_HAZE_START,     // heights, upward
    ENV_HAZE_END,

    ENV_AMBIENT,
    ENV_AMBIENT_INTENSITY = ENV_AMBIENT + 3,
    ENV_SUN,
    ENV_SUN_INTENSITY = ENV_SUN + 3,

    ENV_SKY_SCALE,     // of the dome with the clouds
    ENV_SKY_HAZE,
    ENV_SKY_HAZE_DISTANCE,
    ENV_SKY_SCROLL,     // speeds of the two upper textures
    ENV_SUN_SIZE = ENV_SKY_SCROLL + 2,

    ENV_WATER_VALUES,
    ENV_WATER_COLORS = ENV_WATER_VALUES + 9,

    ENV_WIND_AZIMUTH = ENV_WATER_COLORS + 2 * 4,
    ENV_WIND_ELEVATION,
    ENV_WIND_GUST,
    ENV_WIND_SPEED,

    // These are never blended.
    ENV_SUN_ANGLE,
    ENV_WATER_KIND,
    ENV_WATER_MIRRORS,     // EnvWaterFlags
    ENV_WATER_LEVEL,       // upward
    ENV_VALUES
};

enum EnvName : uint32_t
{
    ENV_CLOUD_TEXTURE,
    ENV_SKY_TEXTURES,     // three
    ENV_SUN_TEXTURE = ENV_SKY_TEXTURES + 3,
    ENV_WATER_BASE_TEXTURE,
    ENV_WATER_BUMP_TEXTURE,
    ENV_NAMES
};

// Which values an environment sets itself.
enum EnvGroup : uint32_t
{
    ENV_GROUP_CLOUDS = 0x1,
    ENV_GROUP_POST = 0x2,
    ENV_GROUP_FOG = 0x4,
    ENV_GROUP_LIGHT = 0x8,
    ENV_GROUP_NAME = 0x20,
    ENV_GROUP_SKY = 0x40,
    ENV_GROUP_WATER = 0x80,
    ENV_GROUP_WIND = 0x100,
    ENV_GROUP_ALL = 0xFFFFFFFF
};

struct EnvValues
{
    std::array<float, ENV_VALUES> numbers{};
    std::array<const char16_t*, ENV_NAMES> names{};     // of MsNameIntern

    float operator[](uint32_t value) const { return numbers[value]; }
    float& operator[](uint32_t value) { return numbers[value]; }

    // Opaque.
    uint32_t Color(uint32_t value) const;
    uint32_t ColorWithAlpha(uint32_t value) const;
    void SetColor(uint32_t value, uint32_t argb);
    void SetColorWithAlpha(uint32_t value, uint32_t argb);

    bool HasSame(const EnvValues& other, uint32_t first, uint32_t end) const
    {
        return std::equal(&numbers[first], numbers.data() + end, &other.numbers[first]);
    }
};
EnvValues EnvDefaultValues();

// --- Environments ---

struct Environment
{
    EnvValues values;
    uint32_t groups = ENV_GROUP_ALL;     // EnvGroup
    bool isOff = false;                  // only there to be faded to
    int32_t index = -1;                  // among the placed ones

    Vec2 place;
    float innerSquared = 0,
          outerSquared = 0;     // radii; of a polygon the width of its soft edge, and what encloses it
    std::vector<Vec2> polygon;
    PartitionEntry entry;
};

// How much an environment counts at a point, from 0 to 1; nothing outside of it.
std::optional<float> EnvWeightAt(const Environment& environment, const Vec2& point);

constexpr int32_t ENV_DEFAULT = -1;     // the index of the default environment
struct EnvTag
{
    uint32_t tag;
    int32_t environment;
};

// Environments with their weights, which sum up to 1. Sky and clouds show the two heaviest.
struct EnvWeight
{
    int32_t environment;
    float weight;
};
class EnvWeights
{
public:
    void Clear() { m_list.clear(); }
    void Add(int32_t environment, float weight);
    void Scale(float factor);
    void KeepHeaviest(size_t count);     // the heaviest comes first

    auto begin() const { return m_list.begin(); }
    auto end() const { return m_list.end(); }
    size_t Count() const { return m_list.size(); }
    const EnvWeight& operator[](size_t index) const { return m_list[index]; }

private:
    std::vector<EnvWeight> m_list;
};

// Which environments something was made for; empty when it is to be made anew.
class EnvKey
{
public:
    void Forget() { m_environments.clear(); }

    // True when they are others than before.
    bool Change(const EnvWeights& weights);

private:
    std::vector<int32_t> m_environments;
};

// --- The parts that show it ---

struct EnvLights
{
    Vec3 direction;     // of the sun's light
    Owned<HGrLightZone> agentZone, skyZone;
    Owned<HGrLight> sun, skySun, fill;
};
void EnvLightsSetup(EnvLights& lights, const Rect& map, const EnvValues& values);
void EnvLightsUpdate(EnvLights& lights, const Vec3& view, const EnvValues& before, const EnvValues& values);
Vec3 EnvFillLightDirection(const Vec3& view);

// Shapes of the sky: rings of vertices around the eye, the last one of each where the first one is.
struct EnvVertex
{
    Vec3 position;
    uint32_t argb;
    Vec2 texture;
};
constexpr GrFvf ENV_VERTEX_FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;
constexpr uint32_t ENV_RING = 24;
void EnvAddRings(std::vector<uint16_t>& indices, size_t first, size_t rings);
Owned<HGrGeoset> EnvMakeGeoset(const std::vector<EnvVertex>& vertices, const std::vector<uint16_t>& indices);
Owned<HGrModel> EnvMakeModel(HGrGeoset geoset, HGrMaterial material);

// Nothing lies behind the sky, and no fog before it.
constexpr uint32_t ENV_SKY_MATERIAL = GR_MATERIAL_NO_FOG | GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_TWO_SIDED;

struct EnvClouds
{
    static constexpr size_t LAYERS = 2;
    static constexpr size_t MOST_HEIGHTS = 5;

    // Where the ground reaches into clouds of a height.
    struct Gaps
    {
        float height;
        Owned<HGrTexture> texture;
    };
    std::vector<Gaps> gaps;

    EnvWeights weights;
    EnvKey key;
    Vec2 scroll;
    Owned<HGrGeoset> dome;
    struct Layer
    {
        Owned<HGrModel> model;     // null: the device can't show it, or there are no clouds
        bool hasGaps = false;
    };
    std::array<Layer, LAYERS> layers;
};
void EnvCloudsSetup(EnvSet& set, const Terrain& terrain);
void EnvCloudsUpdate(EnvSet& set, float seconds, const Vec3& wind);
void EnvCloudsRender(EnvSet& set, const Vec3& eye, std::vector<HGrModel>& models);

struct EnvSky
{
    EnvWeights weights;
    EnvKey key;
    std::array<float, 2> scroll = {0, 0.25f};     // turns of the two upper textures
    Owned<HGrModel> dome, cloudDome, sun;
    bool hasClouds = false;
    std::vector<Owned<HGrTexture>> textures;     // kept, so that nobody waits for them at a border
};
void EnvSkyUpdate(EnvSet& set, float seconds, const EnvValues& values);
void EnvSkyRender(EnvSet& set, std::vector<HGrModel>& models);

struct EnvFireworks;
void EnvFireworksDestroy(EnvFireworks* fireworks);
using OwnedFireworks = MsOwned<EnvFireworks, EnvFireworksDestroy>;
OwnedFireworks EnvFireworksCreate(const EnvFireworksLook& look, float light);     // 1: as it was meant
void EnvFireworksUpdate(EnvFireworks& fireworks, float seconds, const Vec3& view);
void EnvFireworksRender(EnvFireworks& fireworks, std::vector<HGrModel>& models);

// --- The whole ---

struct EnvSet
{
    Rect map;
    Environment fallback;     // the default one
    std::deque<Environment> placed;
    std::vector<EnvTag> tags;

    EnvValues current;     // as they were given out last
    Vec3 wind = {1, 0, 0};
    bool wantsMirror = false;     // for the water

    EnvLights lights;
    EnvClouds clouds;
    EnvSky sky;
    OwnedFireworks fireworks;
    EnvValues beforeFireworks;

    // Last, as it ends first and lets go of the environments.
    Partition<Environment, &Environment::entry> grid;
    std::vector<Environment*> found;

    const Environment& Get(int32_t index) const
    {
        return index == ENV_DEFAULT ? fallback : placed[static_cast<size_t>(index)];
    }
};

// The environments of a chunk, without all that shows them; null for a damaged one.
std::unique_ptr<EnvSet> EnvDataImport(std::span<const uint8_t> bytes, const MsNames& names);
