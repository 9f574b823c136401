// Fireworks at night: shells rise and burst, flares flash, and the brightest of them lights the map.
#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Engine/Env/EnvInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Sound/SndApi.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float SHELL_RADIUS = 14036;
constexpr float FLIGHT_SECONDS = 1;
constexpr float TRAIL_SECONDS = FLIGHT_SECONDS / 40;
constexpr size_t MOST_SPAWNERS = 20;
constexpr float FLASH = 2;
constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr uint32_t BLACK = 0xFF000000;
constexpr uint32_t SORT_ORDER = 4;

enum Layer : uint32_t
{
    SPARKS = 0,
    STARS = 1,
    TRAILS = 2,
    SPARE = 3,     // nothing is in it
    LAYERS = 4
};
constexpr GrLayerOp BLENDS[] = {GR_OP_ADD_BY_ALPHA, GR_OP_ADD_BY_ALPHA, GR_OP_BLEND, GR_OP_ADD_BY_ALPHA};

constexpr uint32_t PALETTES[2][6] = {{0xFF10F7FF, 0xFF0096E9, 0xFF00D3FF, 0xFFEE4500, 0xFFC82900, 0xFFF79E00},
                                     {0xFF21875A, 0xFF07FFE6, 0xFF4CC83F, 0xFF298906, 0xFF2CB983, 0xFFA36990}};

struct Particle
{
    Vec3 position, velocity;
    float life = 0;
    float startSize = 0, endSize = 0;
    uint32_t argb = WHITE;
    float fadeIn = 0, hold = 0;     // parts of its life
    float age = 0;
    bool isLight = false;

    float Fade(float t) const
    {
        if (fadeIn != 0 && t < fadeIn)
            return t / fadeIn;
        const float start = fadeIn + hold;
        return t >= start ? 1 - (t - start) / (1 - start) : 1;
    }
};

enum class Kind
{
    FLARE,
    RING,
    SPHERE
};
struct Spawner
{
    Kind kind;
    Vec3 target;
    float seconds = 0;
    float trail = 0;
};
constexpr struct
{
    float first, second;     // bounds of the time between two
    Kind kind;
} SPAWNS[] = {{5, 1, Kind::FLARE}, {3, 0.25f, Kind::RING}, {3, 0.5f, Kind::SPHERE}};

Vec3 SkyPoint()
{
    const float around = RandomFloatRange(-PI, 0), up = RandomFloatRange(PI / 16, 2 * PI / 5);
    return Vec3{std::cos(around), std::sin(around), -std::sin(up)} * SHELL_RADIUS;
}

Vec3 RandomDirection()
{
    const auto draw = [] { return 2 * static_cast<float>(RandomEffectNext()) / RANDOM_EFFECT_MAX - 1; };
    const float x = draw(), y = draw(), z = draw();
    const Vec3 way = {x, y, z};
    return Vec3LengthSquared(way) < 0.010000001f ? Vec3{0, 0, -1} : Vec3NormalizeTo(way);
}
}

struct EnvFireworks
{
    std::array<std::vector<Particle>, LAYERS> particles;
    std::array<Owned<HGrDynaset>, LAYERS> sets;
    Owned<HGrModel> model;
    Owned<HGrLight> flash;
    float light = 1;           // how much of it the map takes
    bool hasFlash = false;     // a particle is the light
    std::vector<Spawner> spawners;
    std::array<float, std::size(SPAWNS)> timers{};
    bool hasGreenColors = false;
    Owned<HSound> sound;

    void Add(Layer layer, Particle particle, bool wantsLight = false)
    {
        particle.isLight = wantsLight && !hasFlash;
        hasFlash |= particle.isLight;
        particles[layer].push_back(particle);
    }
    uint32_t PickColor() const { return PALETTES[hasGreenColors][RandomNext() % std::size(PALETTES[0])]; }
};

namespace
{
// --- What flies and bursts ---

void BurstSphere(EnvFireworks& show, const Vec3& place)
{
    constexpr uint32_t count = 100;
    constexpr float speed = 2000;
    Particle star = {.position = place,
                     .life = 2,
                     .startSize = 100,
                     .endSize = 1000,
                     .argb = show.PickColor(),
                     .fadeIn = 0.1f,
                     .hold = 0.3f};
    for (uint32_t i = 1; i < count; ++i)
    {
        star.velocity = RandomDirection() * speed;
        show.Add(STARS, star);
    }
    star.velocity = {};
    star.startSize = star.endSize = 0;
    show.Add(STARS, star, true);
}

void BurstRing(EnvFireworks& show, const Vec3& place)
{
    constexpr uint32_t count = 60;
    constexpr float along = 0.95f;     // too near to the axis to have a direction across it
    const float strength = RandomFloat(), speed = 1200 + 1300 * strength;
    const Vec3 axis = RandomDirection();
    show.Add(SPARKS, {.position = place,
                      .life = 0.6f,
                      .startSize = 250,
                      .endSize = 4000 + 3500 * strength,
                      .fadeIn = RandomFloatRange(0.05f, 0.15f),
                      .hold = RandomFloatRange(0, 0.6f)});
    Particle spark = {.position = place,
                      .life = 2,
                      .startSize = 100,
                      .endSize = 500,
                      .argb = show.PickColor(),
                      .fadeIn = 0.1f,
                      .hold = 0.3f};
    for (uint32_t i = 1; i < count; ++i)
    {
        Vec3 way = RandomDirection();
        if (Vec3Dot(way, axis) >= along)
            way = RandomDirection();
        spark.velocity = Vec3NormalizeTo(way - axis * Vec3Dot(way, axis)) * speed;
        show.Add(SPARKS, spark);
    }
    spark.velocity = {};
    spark.startSize = spark.endSize = 0;
    show.Add(SPARKS, spark, true);
}

// False when it has ended.
bool Fly(EnvFireworks& show, Spawner& spawner, float seconds)
{
    if (spawner.kind == Kind::FLARE)
    {
        show.Add(SPARKS, {.position = spawner.target, .life = 0.6f, .startSize = 250, .endSize = 5000, .fadeIn = 0.1f},
                 true);
        return false;
    }
    spawner.seconds += seconds;
    const Vec3 start = {spawner.target.x, spawner.target.y, 0};
    const Vec3 place = start + (spawner.target - start) * std::min(spawner.seconds / FLIGHT_SECONDS, 1.0f);
    spawner.trail += seconds;
    if (spawner.trail > TRAIL_SECONDS)
    {
        spawner.trail = 0;
        show.Add(TRAILS, {.position = place,
                          .life = 2,
                          .startSize = 100,
                          .endSize = 2000,
                          .argb = 0x30FFFFFF,
                          .fadeIn = 0.1f,
                          .hold = 0.4f});
    }
    if (spawner.seconds > FLIGHT_SECONDS)
        (spawner.kind == Kind::RING ? BurstRing : BurstSphere)(show, spawner.target);
    return spawner.seconds < FLIGHT_SECONDS;
}

void Spawn(EnvFireworks& show, float seconds)
{
    for (size_t i = 0; i < show.timers.size(); ++i)
    {
        show.timers[i] -= seconds;
        if (show.timers[i] > 0)
            continue;
        const auto& spawn = SPAWNS[i];
        const float between = RandomFloat();
        show.timers[i] = RandomFloat() * (spawn.first + between * (spawn.second - spawn.first));
        if (show.spawners.size() < MOST_SPAWNERS)
            show.spawners.push_back({spawn.kind, SkyPoint()});
    }
}

void Move(EnvFireworks& show, float seconds)
{
    for (std::vector<Particle>& layer : show.particles)
        for (size_t i = layer.size(); i-- > 0;)
        {
            Particle& particle = layer[i];
            particle.age += seconds;
            if (particle.age <= particle.life)
            {
                particle.position += particle.velocity * seconds;
                continue;
            }
            if (particle.isLight)
            {
                GrLightSetColor(show.flash.get(), BLACK, 0);
                show.hasFlash = false;
            }
            particle = layer.back();
            layer.pop_back();
        }
}

// --- How it looks ---

void Fill(EnvFireworks& show, HGrDynaset set, const std::vector<Particle>& layer, const Vec3& right, const Vec3& up)
{
    constexpr float far = std::numeric_limits<float>::max();
    Vec3 min = {far, far, far}, max = -min;
    const auto count = static_cast<uint32_t>(layer.size());
    auto* vertex = static_cast<EnvVertex*>(GrDynasetLockVertices(set, 4 * count));
    for (const Particle& particle : layer)
    {
        const float t = std::clamp(particle.age / particle.life, 0.0f, 1.0f);
        const float size = particle.startSize + (particle.endSize - particle.startSize) * t, fade = particle.Fade(t);
        const uint32_t alpha = static_cast<uint32_t>(fade * 255) * (particle.argb >> 24) / 255;
        for (const Vec2& corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}})
            *vertex++ = {particle.position + right * (size * (2 * corner.x - 1)) + up * (size * (2 * corner.y - 1)),
                         (particle.argb & 0xFFFFFF) | alpha << 24, corner};
        min = {std::min(min.x, particle.position.x - size), std::min(min.y, particle.position.y - size),
               std::min(min.z, particle.position.z - size)};
        max = {std::max(max.x, particle.position.x + size), std::max(max.y, particle.position.y + size),
               std::max(max.z, particle.position.z + size)};
        if (particle.isLight)
        {
            GrLightSetDirection(show.flash.get(), Vec3NormalizeTo(-particle.position), false);
            GrLightSetColor(show.flash.get(), particle.argb | BLACK, FLASH * show.light * fade);
        }
    }
    GrDynasetUnlockVertices(set, min, max);

    uint16_t* index = GrDynasetLockIndices(set, 6 * count);
    for (uint32_t corner = 0; corner < 4 * count; corner += 4)
        for (const uint32_t i : {0, 1, 3, 3, 1, 2})
            *index++ = static_cast<uint16_t>(corner + i);
    GrDynasetUnlockIndices(set);
}
}

OwnedFireworks EnvFireworksCreate(const EnvFireworksLook& look, float light)
{
    OwnedFireworks show(new EnvFireworks);
    show->light = light;
    show->hasGreenColors = look.hasGreenColors;
    show->flash.reset(GrLightCreate(GrLightKind::DIRECTIONAL, BLACK, 0));
    GrLightSetDirection(show->flash.get(), {0, 0, 1}, false);

    std::vector<HGrGeoset> sets;
    std::vector<Owned<HGrMaterial>> materials;
    std::vector<HGrMaterial> lent;
    for (uint32_t i = 0; i < LAYERS; ++i)
    {
        show->sets[i].reset(GrDynasetCreate(ENV_VERTEX_FORMAT, 0));
        sets.push_back(show->sets[i].get());
        const Owned<HGrTexture> texture(look.textures[i] ? GrTextureLoad(look.textures[i])
                                                         : GrBuildColorTexture(WHITE));
        const GrMatLayer layer = {texture.get(), BLENDS[i],
                                  GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA};
        materials.emplace_back(GrMaterialCreate(std::span(&layer, 1), ENV_SKY_MATERIAL, SORT_ORDER));
        lent.push_back(materials.back().get());
    }
    show->model.reset(GrModelCreate(sets, lent));
    if (look.sound)
        show->sound.reset(SndPlay(look.sound, SND_CATEGORY_EFFECT));
    return show;
}

void EnvFireworksDestroy(EnvFireworks* show)
{
    delete show;
}

void EnvFireworksUpdate(EnvFireworks& show, float seconds, const Vec3& view)
{
    Spawn(show, seconds);
    Move(show, seconds);
    std::erase_if(show.spawners, [&](Spawner& spawner) { return !Fly(show, spawner, seconds); });

    const Vec3 right = Vec3NormalizeTo({view.y, -view.x, 0});
    const Vec3 up = Vec3Cross(right, view);
    for (uint32_t i = 0; i < LAYERS; ++i)
    {
        GrModelShowPart(show.model.get(), i, !show.particles[i].empty());
        if (!show.particles[i].empty())
            Fill(show, show.sets[i].get(), show.particles[i], right / 2, up / 2);
    }
}

void EnvFireworksRender(EnvFireworks& show, std::vector<HGrModel>& models)
{
    GrModelResetTransform(show.model.get(), 0);
    models.push_back(show.model.get());
}
