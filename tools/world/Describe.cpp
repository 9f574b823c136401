#include "Describe.h"

#include "../Support/Noise.h"
#include "Engine/Map/MapFormat.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <numbers>
#include <span>
#include <sstream>

namespace
{
constexpr uint8_t NO_PLANTS = 0x02;     // of surfaces

// The words of a line. Whoever asks for one uses it up, so what is left in the end was never understood.
class Line
{
public:
    explicit Line(const std::string& text)
    {
        std::istringstream in(text);
        for (std::string word; in >> word && word[0] != '#';)
            m_words.push_back(word);
    }

    bool IsEmpty() const { return m_words.empty(); }
    void Fail() { m_hasFailed = true; }
    bool IsSound() const { return !m_hasFailed && m_words.empty(); }

    // The next word, whatever it is.
    std::string Word()
    {
        std::string word;
        if (m_words.empty())
            m_hasFailed = true;
        else
        {
            word = m_words.front();
            m_words.erase(m_words.begin());
        }
        return word;
    }
    // Numbers with commas between them, such as 12,-30.
    template <size_t COUNT>
    std::array<float, COUNT> Numbers()
    {
        std::array<float, COUNT> numbers{};
        m_hasFailed |= !Parse(Word(), numbers);
        return numbers;
    }
    float Number() { return Numbers<1>()[0]; }
    FileId File() { return FileId{static_cast<uint32_t>(Number())}; }
    FileId File(const char* name) { return FileId{static_cast<uint32_t>(Number(name))}; }
    Vec2 Point()
    {
        const auto [x, y] = Numbers<2>();
        return {x, y};
    }
    Vec3 Place()
    {
        const auto [x, y, z] = Numbers<3>();
        return {x, y, z};
    }
    std::vector<Vec2> Points()
    {
        std::vector<Vec2> points;
        for (std::array<float, 2> numbers; !m_words.empty() && Parse(m_words.front(), numbers); Word())
            points.push_back({numbers[0], numbers[1]});
        m_hasFailed |= points.size() < 2;
        return points;
    }

    Color ColorOf(const Palette& palette)
    {
        const Color* color = palette.Find(Word());
        m_hasFailed |= !color;
        return color ? *color : Color();
    }

    // What stands behind a name is read next; false when the line hasn't the name.
    bool MoveTo(const char* name)
    {
        const auto found = std::ranges::find(m_words, name);
        if (found == m_words.end())
            return false;
        std::rotate(m_words.begin(), found, m_words.end());
        m_words.erase(m_words.begin());
        return true;
    }
    float Number(const char* name, float fallback) { return MoveTo(name) ? Number() : fallback; }
    float Number(const char* name)
    {
        m_hasFailed |= !MoveTo(name);
        return Number();
    }
    std::optional<float> Maybe(const char* name) { return MoveTo(name) ? std::optional(Number()) : std::nullopt; }
    std::vector<Vec2> Points(const char* name)
    {
        m_hasFailed |= !MoveTo(name);
        return Points();
    }

private:
    static bool Parse(const std::string& word, std::span<float> numbers)
    {
        std::istringstream in(word);
        char comma = ',';
        for (size_t i = 0; i < numbers.size(); ++i)
            if ((i && !(in >> comma)) || comma != ',' || !(in >> numbers[i]))
                return false;
        return in.peek() == std::istringstream::traits_type::eof();
    }

    std::vector<std::string> m_words;
    bool m_hasFailed = false;
};

Bump ReadBump(Line& line, const char* height, float sign)
{
    Bump bump;
    bump.radius = line.Number("radius");
    bump.height = sign * line.Number(height);
    if (line.MoveTo("at"))
        bump.place = line.Point();
    return bump;
}

Course ReadCourse(Line& line)
{
    const Course usual;
    return {line.Number("width"), line.Number("depth", 0), line.Number("bank", usual.bank), line.MoveTo("paved"),
            line.Points("along")};
}

void ReadTexture(Line& line, WorldDescription& world)
{
    GroundTexture texture;
    texture.color = line.ColorOf(world.palette);
    texture.file = line.File();
    const auto known = std::ranges::find(world.textures, texture.file, &GroundTexture::file);
    GroundRule rule;
    rule.texture = static_cast<uint8_t>(known - world.textures.begin());
    if (known == world.textures.end())
    {
        texture.surface = static_cast<uint8_t>(line.Number("surface"));
        if (line.MoveTo("noplants"))
            texture.surface |= NO_PLANTS;
        world.textures.push_back(texture);
    }
    rule.slope = line.Maybe("slope");
    rule.above = line.Maybe("above");
    rule.below = line.Maybe("below");
    rule.isPath = line.MoveTo("paths");
    rule.isPaved = line.MoveTo("paved");
    rule.spots = line.Maybe("spots");
    rule.share = line.Number("share", rule.share);
    if (line.MoveTo("in"))
        rule.zone = line.Word();
    world.rules.push_back(rule);
}

Color ReadColor(Line& line, const Palette& palette)
{
    Color color = line.ColorOf(palette);
    color.alpha = line.Number();
    return color;
}

void ReadSky(Line& line, WorldDescription& world)
{
    Panorama sky;
    sky.name = line.Word();
    const auto [picture, wisps] = line.Numbers<2>();
    sky.picture = FileId{static_cast<uint32_t>(picture)};
    sky.wisps = FileId{static_cast<uint32_t>(wisps)};
    sky.sun = line.File("sun");
    world.skies.push_back(sky);
}

void ReadAir(Line& line, WorldDescription& world)
{
    const auto light = [&](const char* name) -> std::optional<Air::Light>
    {
        if (!line.MoveTo(name))
            return std::nullopt;
        const Color color = ReadColor(line, world.palette);
        return Air::Light{color, color.alpha};
    };
    Air air;
    if (line.MoveTo("tag"))
        air.tag = static_cast<uint16_t>(line.Number());
    if (line.MoveTo("fog"))
    {
        const Color color = line.ColorOf(world.palette);
        air.fog = {color, line.Point()};
    }
    air.ambient = light("ambient");
    air.sun = light("light");
    if (line.MoveTo("sky"))
    {
        const auto found = std::ranges::find(world.skies, line.Word(), &Panorama::name);
        if (found == world.skies.end())
            line.Fail();
        air.sky = static_cast<size_t>(found - world.skies.begin());
    }
    if (line.MoveTo("at"))
    {
        air.place = line.Point();
        if (!line.MoveTo("around"))
            line.Fail();
        air.radii = line.Point();
    }
    world.airs.push_back(air);
}

void ReadWater(Line& line, WorldDescription& world)
{
    world.water.color = ReadColor(line, world.palette);
    if (line.MoveTo("shine"))
        world.water.shine = ReadColor(line, world.palette);
    world.water.base = line.File("base");
    world.water.waves = line.File("waves");
}

const ModelEntry* ReadModel(Line& line, const WorldDescription& world)
{
    const ModelEntry* model = world.catalog.Find(line.Word());
    if (!model)
        line.Fail();
    return model;
}

void ReadProp(Line& line, WorldDescription& world)
{
    PlacedProp prop;
    prop.model = ReadModel(line, world);
    prop.turn = line.Number("turn", 0);
    prop.scale = line.Number("scale", 1);
    prop.level = line.Number("level", 0);
    prop.lies = line.Maybe("lies");
    if (const auto id = line.Maybe("id"))
        prop.id = static_cast<uint16_t>(*id);
    if (line.MoveTo("at"))
        prop.place = line.Point();
    if (line.MoveTo("light"))
    {
        const float over = line.Number();
        const Color color = line.ColorOf(world.palette);
        world.lights.push_back({prop.place, over, color, line.Point()});
    }
    world.props.push_back(prop);
}

void ReadScatter(Line& line, WorldDescription& world)
{
    const ModelEntry* model = ReadModel(line, world);
    const auto count = static_cast<uint32_t>(line.Number("count"));
    auto seed = static_cast<uint32_t>(line.Number("seed")) * 1000;
    const float radius = line.Number("radius");
    const Vec2 scale = line.MoveTo("scale") ? line.Point() : Vec2{1, 1};
    const Vec2 centre = line.MoveTo("at") ? line.Point() : Vec2{};
    const auto random = [&] { return static_cast<float>(HashKey32(++seed) & 0xFFFF) / 0x10000; };
    for (uint32_t i = 0; i < count; ++i)
    {
        const float angle = 6.2831853f * random(), distance = radius * std::sqrt(random());
        PlacedProp prop;
        prop.model = model;
        prop.place = centre + Vec2{std::cos(angle), std::sin(angle)} * distance;
        prop.turn = 360 * random();
        prop.scale = std::lerp(scale.x, scale.y, random());
        prop.isLoose = true;
        world.props.push_back(prop);
    }
}

// Their right side lies along the line.
void ReadRow(Line& line, WorldDescription& world)
{
    const ModelEntry* model = ReadModel(line, world);
    const float every = line.Number("every", 122);
    const bool isUpright = line.MoveTo("upright");
    const std::vector<Vec2> points = line.Points("along");
    for (size_t i = 0; i + 1 < points.size(); ++i)
    {
        const Vec2 way = points[i + 1] - points[i];
        const float length = std::sqrt(Vec2LengthSquared(way)), count = std::max(std::round(length / every), 1.0f);
        for (float at = 0.5f; at < count; ++at)
        {
            PlacedProp prop;
            prop.model = model;
            prop.place = points[i] + way * (at / count);
            prop.turn = std::atan2(-way.y, way.x) * 180 / std::numbers::pi_v<float>;
            prop.leans = isUpright ? 0 : length / count / 2;
            world.props.push_back(prop);
        }
    }
}

// Adds up the values of all words that stand there; the line's end ends them.
template <size_t COUNT>
uint32_t ReadWords(Line& line, const std::pair<const char*, uint32_t> (&words)[COUNT])
{
    uint32_t sum = 0;
    for (const auto& [word, value] : words)
        if (line.MoveTo(word))
            sum |= value;
    return sum;
}

void ReadPlant(Line& line, WorldDescription& world)
{
    Plant plant;
    plant.model = ReadModel(line, world);
    plant.radius = line.Number("radius");
    plant.gap = line.Number("gap", 0);
    plant.density = line.Number("density");
    plant.scale = line.Number("scale", 0);
    plant.noise = static_cast<uint8_t>(ReadWords(line, {{"light", ZONE_NOISE_LIGHT},
                                                        {"medium", ZONE_NOISE_MEDIUM},
                                                        {"heavy", ZONE_NOISE_HEAVY},
                                                        {"crop", ZONE_NOISE_CROP}}));
    plant.flags = ReadWords(line, {{"underwater", ZONE_MODEL_UNDERWATER},
                                   {"noshadow", ZONE_MODEL_NO_SHADOW},
                                   {"contour", ZONE_MODEL_CONTOUR},
                                   {"flat", ZONE_MODEL_FLAT},
                                   {"contour-lite", ZONE_MODEL_CONTOUR_LITE},
                                   {"water-only", ZONE_MODEL_WATER_ONLY}});
    if (line.MoveTo("in"))
        plant.zone = line.Word();
    world.plants.push_back(plant);
}

void ReadSound(Line& line, WorldDescription& world)
{
    if (line.MoveTo("everywhere"))
    {
        world.air = line.File();
        if (line.MoveTo("music"))
            world.music = line.File();
        return;
    }
    PlacedSound sound;
    sound.file = line.File();
    if (line.MoveTo("reach"))
    {
        const auto [inner, middle, outer] = line.Numbers<3>();
        sound.inner = inner;
        sound.middle = middle;
        sound.outer = outer;
    }
    if (line.MoveTo("at"))
        sound.place = line.Point();
    world.sounds.push_back(sound);
}

void ReadMap(Line& line, WorldDescription& world)
{
    world.file = line.File("file");
    if (line.MoveTo("blocks"))
    {
        const Vec2 blocks = line.Point();
        world.columns = static_cast<uint32_t>(blocks.x);
        world.rows = static_cast<uint32_t>(blocks.y);
    }
    world.view = static_cast<uint32_t>(line.Number("view", 8));
    world.sun = line.Number("sun", world.sun);
    world.ambient = line.Number("ambient", world.ambient);
    world.diffuse = line.Number("diffuse", world.diffuse);
    if (line.MoveTo("color"))
        world.color = line.ColorOf(world.palette);
}

struct Rule
{
    const char* word;
    void (*read)(Line& line, WorldDescription& world);
};
constexpr Rule RULES[] = {
    {"map", ReadMap},
    {"level", [](Line& line, WorldDescription& world) { world.level = line.Number(); }},
    {"noise",
     [](Line& line, WorldDescription& world) {
         world.noise.push_back({line.Number("height"), line.Number("width")});
     }},
    {"rim",
     [](Line& line, WorldDescription& world) {
         world.rim = {line.Number("height"), line.Number("width")};
     }},
    {"hill", [](Line& line, WorldDescription& world) { world.bumps.push_back(ReadBump(line, "height", 1)); }},
    {"basin", [](Line& line, WorldDescription& world) { world.bumps.push_back(ReadBump(line, "depth", -1)); }},
    {"path", [](Line& line, WorldDescription& world) { world.paths.push_back(ReadCourse(line)); }},
    {"brook", [](Line& line, WorldDescription& world) { world.brooks.push_back(ReadCourse(line)); }},
    {"zone",
     [](Line& line, WorldDescription& world)
     {
         GrowingZone zone;
         zone.name = line.Word();
         zone.seed = static_cast<uint8_t>(line.Number("seed"));
         zone.points = line.Points("points");
         world.zones.push_back(zone);
     }},
    {"texture", ReadTexture},
    {"sky", ReadSky},
    {"clouds",
     [](Line& line, WorldDescription& world)
     {
         const FileId file = line.File();
         world.clouds = {file, line.Number("opacity"), line.Number("height")};
     }},
    {"air", ReadAir},
    {"water", ReadWater},
    {"prop", ReadProp},
    {"scatter", ReadScatter},
    {"row", ReadRow},
    {"plant", ReadPlant},
    {"sound", ReadSound},
    {"wall",
     [](Line& line, WorldDescription& world)
     {
         const auto passage = line.Maybe("passage"), oneWay = line.Maybe("oneway");
         world.barriers.push_back({line.Points("along"), passage, oneWay});
     }},
    {"occluder",
     [](Line& line, WorldDescription& world)
     {
         const Vec2 from = line.Point();
         world.occluders.push_back({from, line.Point()});
     }},
    {"wind",
     [](Line& line, WorldDescription& world) {
         world.wind = {line.Number("from"), line.Number("speed"), line.Number("gust")};
     }},
    {"wet",
     [](Line& line, WorldDescription& world) {
         world.wet = {line.Number("below"), line.Number("strength")};
     }},
    {"mirror",
     [](Line& line, WorldDescription& world)
     {
         const Vec2 place = line.Point();
         world.mirrors.push_back({place.x, place.y, line.Number("over")});
     }},
    {"reflection", [](Line& line, WorldDescription& world) { world.reflection = line.File(); }},
    {"spawn",
     [](Line& line, WorldDescription& world)
     {
         const Vec2 place = line.Point();
         world.spawns.push_back({place, line.Number("angle", 0)});
     }},
    {"camera", [](Line& line, WorldDescription& world)
     {
         world.eye = line.Place();
         line.MoveTo("to");
         world.target = line.Place();
     }}};

bool Complain(const std::filesystem::path& path, size_t number, const char* what)
{
    std::fprintf(stderr, "%s:%zu: %s\n", path.c_str(), number, what);
    return false;
}
}

bool ReadWorld(const std::filesystem::path& path, WorldDescription& world)
{
    if (const auto palette = path.parent_path() / "../palette.txt"; !world.palette.Load(palette))
        return Complain(palette, 0, "this palette can't be read");
    if (const auto models = path.parent_path() / "../models"; !world.catalog.Load(models))
        return Complain(models, 0, "there are no models");
    std::ifstream file(path);
    size_t number = 0;
    for (std::string text; std::getline(file, text);)
    {
        ++number;
        Line line(text);
        if (line.IsEmpty())
            continue;
        const auto rule = std::ranges::find(RULES, line.Word(), &Rule::word);
        if (rule == std::end(RULES))
            return Complain(path, number, "there is no such line");
        rule->read(line, world);
        if (!line.IsSound())
            return Complain(path, number, "something is missing, or not understood");
    }
    if (!world.columns || !world.rows || world.columns > 8 || world.rows > 8 || world.textures.empty() ||
        world.spawns.empty())
        return Complain(path, number, "a world needs blocks, up to 8,8, textures, and a place to arrive at");
    const auto hasZone = [&](const std::string& name)
    { return std::ranges::find(world.zones, name, &GrowingZone::name) != world.zones.end(); };
    for (const GroundRule& rule : world.rules)
        if (!rule.zone.empty() && !hasZone(rule.zone))
            return Complain(path, number, ("there is no zone " + rule.zone).c_str());
    for (const Plant& plant : world.plants)
        if (!hasZone(plant.zone))
            return Complain(path, number, ("there is no zone " + plant.zone).c_str());
    return true;
}
