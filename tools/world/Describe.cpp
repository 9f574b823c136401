#include "Describe.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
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
    return {line.Number("width"), line.Number("depth", 0), line.Points("along")};
}

void ReadTexture(Line& line, WorldDescription& world)
{
    GroundTexture texture;
    texture.color = line.ColorOf(world.palette);
    texture.file = FileId{static_cast<uint32_t>(line.Number())};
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
    rule.path = line.Maybe("path");
    rule.brook = line.Maybe("brook");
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
    sky.sun = FileId{static_cast<uint32_t>(line.Number("sun"))};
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
    world.water.base = FileId{static_cast<uint32_t>(line.Number("base"))};
}

void ReadMap(Line& line, WorldDescription& world)
{
    world.file = FileId{static_cast<uint32_t>(line.Number("file"))};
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
         const FileId file{static_cast<uint32_t>(line.Number())};
         world.clouds = {file, line.Number("opacity"), line.Number("height")};
     }},
    {"air", ReadAir},
    {"water", ReadWater},
    {"wind",
     [](Line& line, WorldDescription& world) {
         world.wind = {line.Number("from"), line.Number("speed"), line.Number("gust")};
     }},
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
    if (!world.columns || !world.rows || world.columns > 8 || world.rows > 8 || world.textures.empty())
        return Complain(path, number, "a world needs blocks, up to 8,8, and textures");
    for (const GroundRule& rule : world.rules)
        if (!rule.zone.empty() && std::ranges::find(world.zones, rule.zone, &GrowingZone::name) == world.zones.end())
            return Complain(path, number, ("there is no zone " + rule.zone).c_str());
    return true;
}
