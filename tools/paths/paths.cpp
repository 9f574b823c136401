// Draws where one can walk, and how one gets from one place to another, as a .ppm picture:
//
//     paths WALLS PICTURE [MAP]     between the walls of a text file; and writes a map file that has nothing but that ground
//     paths MAP PICTURE [WAYS]      on an expanded map; WAYS is a text file without walls
//
// Each line of a text file is a wall, or begins with a word:
//
//     X Y X Y                      from one point to another
//     point X Y                    the ground is what can be reached from here
//     path X Y X Y                 the way to the second place
//     slide X Y DX DY DISTANCE     along walls
//     go X Y DX DY DISTANCE        up to the first wall
//
// Trapezoids are grey, on bridges and the like brown; what links them is blue, walls are black, paths red, traces green.

#include "../Support/PathWriter.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Riff.h"
#include "Engine/Path/PathInt.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <numbers>
#include <sstream>
#include <string>

namespace
{
constexpr uint32_t WHITE = 0xFFFFFF, GREY = 0xC8C8C8, PALE = 0xDCDCDC, BROWN = 0xC8A070, BLACK = 0, BLUE = 0x6080FF,
                   RED = 0xE02020, GREEN = 0x109030;
constexpr uint32_t PATH_CHUNK = 0x20000008;     // of expanded maps

class Picture
{
public:
    Picture(const Rect& area, uint32_t width) : m_area(area), m_width(width)
    {
        m_scale = static_cast<float>(width) / (area.x1 - area.x0);
        m_height = static_cast<uint32_t>(std::ceil((area.y1 - area.y0) * m_scale));
        m_pixels.assign(size_t(m_width) * m_height, WHITE);
    }

    void Fill(const PathTrapezoid& trapezoid, uint32_t color)
    {
        const Vec2 top = Place(trapezoid.Corner(PATH_TOP, PATH_LEFT)),
                   bottom = Place(trapezoid.Corner(PATH_BOTTOM, PATH_LEFT));
        for (float y = std::ceil(top.y); y < bottom.y; ++y)
        {
            const float share = (y - top.y) / (bottom.y - top.y);
            const auto at = [&](uint32_t side) {
                return (std::lerp(trapezoid.x[PATH_TOP][side], trapezoid.x[PATH_BOTTOM][side], share) - m_area.x0) *
                       m_scale;
            };
            for (float x = std::ceil(at(PATH_LEFT)); x <= at(PATH_RIGHT); ++x)
                Set({x, y}, color);
        }
    }
    void DrawLine(const Vec2& from, const Vec2& to, uint32_t color, int width = 1)
    {
        const Vec2 start = Place(from), way = Place(to) - start;
        const float steps = std::max({std::abs(way.x), std::abs(way.y), 1.0f});
        for (float i = 0; i <= steps; ++i)
            DrawDot(start + way * (i / steps), color, width);
    }
    void DrawCircle(const PathCircle& circle)
    {
        constexpr int parts = 24;
        const auto at = [&](int part)
        {
            const float angle = static_cast<float>(part) * 2 * std::numbers::pi_v<float> / parts;
            return circle.centre + circle.radius * Vec2{std::cos(angle), std::sin(angle)};
        };
        for (int i = 0; i < parts; ++i)
            DrawLine(at(i), at(i + 1), BLACK);
    }
    void DrawSpot(const Vec2& at, uint32_t color) { DrawDot(Place(at), color, 7); }

    bool Save(const std::string& path) const
    {
        std::ofstream file(path, std::ios::binary);
        file << "P6 " << m_width << ' ' << m_height << " 255\n";
        for (const uint32_t pixel : m_pixels)
            for (const uint32_t shift : {16, 8, 0})
                file.put(static_cast<char>(pixel >> shift));
        return static_cast<bool>(file.flush());
    }

private:
    Vec2 Place(const Vec2& point) const { return Vec2{point.x - m_area.x0, m_area.y1 - point.y} * m_scale; }

    void DrawDot(const Vec2& at, uint32_t color, int width)
    {
        for (int y = 0; y < width; ++y)
            for (int x = 0; x < width; ++x)
                Set(at + Vec2{static_cast<float>(x - width / 2), static_cast<float>(y - width / 2)}, color);
    }
    void Set(const Vec2& at, uint32_t color)
    {
        if (at.x >= 0 && at.y >= 0 && at.x < static_cast<float>(m_width) && at.y < static_cast<float>(m_height))
            m_pixels[static_cast<size_t>(at.y) * m_width + static_cast<size_t>(at.x)] = color;
    }

    Rect m_area;
    uint32_t m_width, m_height = 0;
    float m_scale = 1;
    std::vector<uint32_t> m_pixels;
};

void DrawLinks(const PathMapSet& set, const PathMap& map, Picture& picture)
{
    const auto middle = [](const PathTrapezoid& t)
    {
        return (t.Corner(PATH_TOP, PATH_LEFT) + t.Corner(PATH_TOP, PATH_RIGHT) + t.Corner(PATH_BOTTOM, PATH_LEFT) +
                t.Corner(PATH_BOTTOM, PATH_RIGHT)) *
               0.25f;
    };
    for (const PathTrapezoid& trapezoid : map.trapezoids)
        for (const uint32_t neighbour : trapezoid.neighbours[PATH_TOP])
            if (neighbour != PATH_NONE)
            {
                const PathTrapezoid& other = set.trapezoids[neighbour];
                const PathOpening opening = PathGetOpening(trapezoid, PATH_TOP, other);
                const Vec2 door = {(opening.left + opening.right) / 2, trapezoid.y[PATH_TOP]};
                picture.DrawLine(middle(trapezoid), door, BLUE);
                picture.DrawLine(door, middle(other), BLUE);
            }
}

Picture DrawGround(const PathMapSet& set)
{
    constexpr uint32_t width = 1200;
    Rect area = {1e9f, 1e9f, -1e9f, -1e9f};
    for (const PathTrapezoid& trapezoid : set.trapezoids)
        for (const uint32_t end : {PATH_TOP, PATH_BOTTOM})
        {
            const auto& x = trapezoid.x[end];
            const float y = trapezoid.y[end];
            area = {std::min(area.x0, x[PATH_LEFT]), std::min(area.y0, y), std::max(area.x1, x[PATH_RIGHT]),
                    std::max(area.y1, y)};
        }
    const float margin = 0.01f * (area.x1 - area.x0) + 1;
    Picture picture(area + Rect{-margin, -margin, margin, margin}, width);

    for (const PathMap& map : set.maps)
    {
        for (size_t i = 0; i < map.trapezoids.size(); ++i)
            picture.Fill(map.trapezoids[i], map.part ? BROWN : i % 2 ? GREY : PALE);
        DrawLinks(set, map, picture);
        std::vector<PathBand> walls;
        for (const PathTrapezoid& trapezoid : map.trapezoids)
            PathDebugOutline(set, trapezoid, walls);
        for (const PathBand& wall : walls)
            picture.DrawLine(wall.from, wall.to, BLACK, 2);
    }
    for (const PathCircle& circle : set.obstacles.circles)
        picture.DrawCircle(circle);
    return picture;
}

void DrawWay(const Vec2& from, std::span<const PathPos> points, uint32_t color, Picture& picture)
{
    Vec2 at = from;
    picture.DrawSpot(at, color);
    for (const PathPos& point : points)
    {
        picture.DrawLine(at, point.Point(), color, 3);
        at = point.Point();
        picture.DrawSpot(at, color);
    }
}

struct Question
{
    std::string kind;     // "path", "slide" or "go"
    Vec2 from, to;
    float distance = 0;
};

struct Description
{
    PathPlane ground;
    std::vector<Question> questions;
};

// False, after a line to the user, when a line can't be read.
bool Read(const std::string& path, Description& description)
{
    std::ifstream file(path);
    if (!file)
    {
        std::fprintf(stderr, "paths: %s can't be read\n", path.c_str());
        return false;
    }
    std::string line;
    for (uint32_t number = 1; std::getline(file, line); ++number)
    {
        std::istringstream in(line.substr(0, line.find('#')));
        std::string word;
        if (!(in >> word))
            continue;
        double x = 0, y = 0;
        if (word == "point")
        {
            in >> x >> y;
            description.ground.AddPoint(x, y);
        }
        else if (word == "path" || word == "slide" || word == "go")
        {
            Question question = {.kind = word};
            in >> question.from.x >> question.from.y >> question.to.x >> question.to.y;
            if (word != "path")
                in >> question.distance;
            description.questions.push_back(question);
        }
        else
        {
            in.clear();
            in.seekg(0);
            PathVertex from;
            in >> from.x >> from.y >> x >> y;
            description.ground.AddWall(from, {x, y});
        }
        if (!in)
        {
            std::fprintf(stderr, "paths: %s:%u isn't understood\n", path.c_str(), number);
            return false;
        }
    }
    return true;
}

void Answer(PathLayer& paths, const Question& question, Picture& picture)
{
    constexpr float range = 100'000;
    PathPos points[200];
    const PathPos from = {question.from.x, question.from.y}, to = {question.to.x, question.to.y};
    size_t count = 0;
    if (question.kind == "path")
        count = PathQueryPath(paths, from, to, range, points);
    else
    {
        Vec2 direction = question.to;
        Vec2NormalizeInPlace(direction);
        count = PathTraceDirection(paths, from, direction, question.distance,
                                   question.kind == "go" ? PathTraceMode::STOP : PathTraceMode::SLIDE, points);
    }
    std::printf("%s:", question.kind.c_str());
    for (const PathPos& point : std::span(points, count))
        std::printf(" (%g, %g)", double{point.x}, double{point.y});
    std::printf("\n");
    DrawWay(question.from, std::span(points, count), question.kind == "path" ? RED : GREEN, picture);
}

bool SaveMap(std::span<const uint8_t> paths, const std::string& output)
{
    constexpr uint32_t clientFile = 3;
    const Owned<HRiff> riff(RiffCreate(clientFile));
    RiffBeginChunk(riff.get(), PATH_CHUNK)->Append(paths);
    RiffEndChunk(riff.get(), PATH_CHUNK);
    Array<uint8_t> bytes;
    RiffSave(riff.get(), bytes);
    std::ofstream file(output, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.Data()), static_cast<std::streamsize>(bytes.Count()));
    return static_cast<bool>(file.flush());
}

std::vector<uint8_t> Load(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The path maps of a map file, or those that walls make.
std::vector<uint8_t> FindPaths(std::span<const uint8_t> mapFile, Description& description)
{
    if (!RiffGetFileType(mapFile))
        return WritePaths(std::span(&description.ground, 1));
    const Owned<HRiff> riff(RiffOpen(0, mapFile));
    const std::span<const uint8_t> chunk = riff ? RiffGetChunk(riff.get(), PATH_CHUNK) : std::span<const uint8_t>();
    return {chunk.begin(), chunk.end()};
}

bool Draw(const std::string& input, const std::string& output, const std::string& other)
{
    const std::vector<uint8_t> file = Load(input);
    const bool isMap = RiffGetFileType(file);
    Description description;
    if (const std::string& text = isMap ? other : input; !text.empty() && !Read(text, description))
        return false;

    MsProgress progress;
    const std::vector<uint8_t> bytes = FindPaths(file, description);
    const OwnedPaths paths = bytes.empty() ? nullptr : PathImport({}, bytes, progress);
    if (!paths)
    {
        std::fprintf(stderr, "paths: there are no path maps, nor can any be made of %s\n", input.c_str());
        return false;
    }
    Picture picture = DrawGround(paths->set);
    for (const Question& question : description.questions)
        Answer(*paths, question, picture);
    return picture.Save(output) && (isMap || other.empty() || SaveMap(bytes, other));
}
}

int main(int argc, char** argv)
{
    if (argc < 3 || argc > 4)
    {
        std::fprintf(stderr, "usage: paths WALLS PICTURE [MAP]\n       paths MAP PICTURE [WAYS]\n");
        return 2;
    }
    return Draw(argv[1], argv[2], argc > 3 ? argv[3] : "") ? 0 : 1;
}
