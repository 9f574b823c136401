// Reads what a world is like. A line has a word that says what it tells about, and then what is to be said, each with its
// name before it:
//
//     map       file 410000  blocks 4,4  view 8  sun 40  ambient 0.55  diffuse 0.7  color gloom
//     level     50                                       # of the ground, over the water
//     noise     height 40   width 900                    # as many as one likes
//     rim       height 900  width 1500                   # hides the edge of the world
//     hill      at -2600,1900  radius 2200  height 650
//     basin     at 1500,-900   radius 1500  depth 240
//     brook     width 90  depth 30  along 0,3000 400,2000     # with bank 2.6 it lies in a gorge as steep as that
//     path      width 130  along 0,0 500,200 1200,-100   # levelled a little
//     path      width 400  paved  along 0,0 300,0        # a square, or a street with stones
//     zone      forest  seed 7  points -4000,-500 -2000,-500 -2000,1500
//     texture   rock 410012  surface 12  noplants  slope 35   # the last one whose conditions hold lies there
//     sky       day 410020,410022 sun 410024     # panorama and what drifts before it
//     clouds    410023  opacity 0.5  height 1600
//     air       fog haze 4000,14000  ambient shade 0.8  light sun 0.9  sky day
//     air       tag 2      fog dusk 3000,13000  ambient night 0.9  light ember 0.7  sky dusk
//     air       at 1350,-700 around 900,2200  fog cloud 1500,9000
//     water     water 0.7  shine cloud 0.4  base 410030  waves 410031
//     wind      from 250  speed 60  gust 0.4
//     wet       below 20  strength 0.2                   # ground that mirrors the sky
//     mirror    1500,-900  over 100                      # from where the sky was painted for that
//     reflection 296939                                  # a file of that sky, for shining things where there is no map
//     prop      house at 700,500  turn 30  id 1  level 190    # by its name in data/models; the ground around is levelled
//     prop      bridge at 1270,1320  turn 10  lies 36         # at that height over the water
//     prop      lamp at 230,100  light 84 amber 40,260        # shines from over the ground, up to the second distance
//     scatter   rock count 12  seed 3  at 2300,900  radius 700  scale 0.7,1.5    # where there is room
//     row       fence  along 300,700 500,760  every 122       # one beside the other, so far apart; each leans with the ground
//     row       rampart  every 240  upright  along 0,0 500,0    # as deep as its lowest side
//     plant     grass in meadow  radius 5  gap 0  density 0.9  scale 0.3  light contour
//     wall      along -300,900 200,900  passage 0             # nobody walks through it, but after that point
//     wall      along 200,900 320,900   oneway 0              # there only from its right to its left
//     sound     everywhere 410960  music 410900                # scripts, which go on as long as one stays
//     sound     410962 at 1500,-900  reach 900,1400,2200      # loudest up to the first distance, gone at the last
//     occluder  -2700,1400 -2700,2600                         # inside of a ridge: hides what lies behind it
//     spawn     0,0  angle 90
//     camera    -900,-700,200  to 300,100,80             # the third number is the height over the ground
//
// A texture may have several lines; its surface stands in the first one. Its conditions: `slope` in degrees at least,
// `above` and `below` in units over the water, `paths`, `paved`, `in` with a zone, `spots` with the width of the patches and
// `share` with how much of the land they cover.
//
// Heights count upward here. Colours, and the names of textures, are those of the palette beside the file's folder, and
// models those of the folder beside it.
#pragma once

#include "../pictures/Color.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"
#include "Catalog.h"

#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

struct Bump     // a hill, or a basin when it goes down
{
    Vec2 place;
    float radius = 0, height = 0;
};

struct Course     // of a path or a brook
{
    float width = 0, depth = 0;
    float bank = 0.8f;     // how steeply the land rises from a brook
    bool isPaved = false;
    std::vector<Vec2> points;
};

struct NoiseLayer
{
    float height = 0, width = 0;
};

struct GrowingZone
{
    std::string name;
    uint8_t seed = 0;
    std::vector<Vec2> points;
};

struct GroundTexture
{
    FileId file{};
    Color color;             // as seen from far away
    uint8_t surface = 0;     // what it is like to walk and grow on
};

// Where a texture lies: the last rule that fits a place decides.
struct GroundRule
{
    uint8_t texture = 0;
    std::optional<float> slope, above, below, spots;
    bool isPath = false, isPaved = false;
    float share = 0.5f;
    std::string zone;
};

struct Panorama
{
    std::string name;
    FileId picture{}, wisps{}, sun{};
};

// What an environment leaves out is that of the first one, which holds everywhere.
struct Air
{
    struct Light
    {
        Color color;
        float intensity = 0;
    };
    struct Fog
    {
        Color color;
        Vec2 range;     // where it begins, and where nothing else is seen
    };
    std::optional<Fog> fog;
    std::optional<Light> ambient, sun;
    std::optional<size_t> sky;       // of the panoramas
    std::optional<uint16_t> tag;     // servers turn to it, or turn it to another; without a place it holds nowhere
    Vec2 place, radii;
};

struct CloudLayer
{
    FileId file{};
    float opacity = 0, height = 0;
};

struct WaterLook
{
    Color color, shine;
    FileId base{}, waves{};
};

struct WetGround
{
    float below = 0, strength = 0;
};

struct Wind
{
    float from = 0, speed = 0, gust = 0;     // degrees, clockwise from north
};

struct PlacedProp
{
    const ModelEntry* model = nullptr;
    Vec2 place;
    float turn = 0, scale = 1;     // degrees, clockwise from north
    float level = 0;               // how far the ground is levelled around it; people tread it, too
    std::optional<float> lies;     // at that height, also what is levelled; on the ground otherwise
    std::optional<uint16_t> id;
    bool isLoose = false;     // lies there by chance, so never in the way
    float leans = 0;          // with the ground so far to both of its sides; 0: it stands upright
};

struct Plant
{
    const ModelEntry* model = nullptr;
    std::string zone;
    float radius = 0, gap = 0, density = 0, scale = 0;
    uint8_t noise = 0;      // ZoneNoise
    uint32_t flags = 0;     // ZoneModelFlags
};

struct Barrier
{
    std::vector<Vec2> points;
    std::optional<size_t> passage, oneWay;     // behind these points
};

struct PointLight
{
    Vec2 place;
    float over;     // the ground
    Color color;
    Vec2 range;
};

struct PlacedSound
{
    FileId file{};
    Vec2 place;
    float inner = 0, middle = 0, outer = 0;
};

struct SpawnPlace
{
    Vec2 place;
    float angle = 0;     // degrees
};

struct WorldDescription
{
    FileId file{};
    uint32_t columns = 0, rows = 0;     // blocks
    uint32_t view = 8;
    float sun = 40, ambient = 0.55f, diffuse = 0.7f;
    Color color;     // what the sky adds where the sun doesn't reach
    float level = 0;
    std::vector<NoiseLayer> noise;
    NoiseLayer rim;
    std::vector<Bump> bumps;
    std::vector<Course> paths, brooks;
    std::vector<GrowingZone> zones;
    std::vector<GroundTexture> textures;     // from the lowest layer up
    std::vector<GroundRule> rules;
    std::vector<Panorama> skies;
    CloudLayer clouds;
    std::vector<Air> airs;
    WaterLook water;
    Wind wind;
    WetGround wet;
    std::vector<Vec3> mirrors;            // their third numbers count from the ground, upward
    FileId reflection = FILE_ID_NONE;     // or a file with the same sky
    std::vector<PlacedProp> props;
    std::vector<Plant> plants;
    std::vector<Barrier> barriers;
    std::vector<PointLight> lights;
    std::vector<std::array<Vec2, 2>> occluders;
    FileId air{}, music{};     // what is heard everywhere
    std::vector<PlacedSound> sounds;
    std::vector<SpawnPlace> spawns;
    Palette palette;
    Catalog catalog;
    Vec3 eye, target;     // their third numbers count from the ground, upward

    uint32_t pathChecksum = 0;     // once the paths are known
};

// False, after a line to the user, when something isn't understood.
bool ReadWorld(const std::filesystem::path& path, WorldDescription& world);
