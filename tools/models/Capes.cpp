#include "Capes.h"

#include "Solid.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>

namespace
{
constexpr uint32_t WIDTH = 256, HEIGHT = 128;
constexpr float BACK = 168;                      // where the middle of the back is
constexpr float SHOULDERS = 59.5f, HEM = 10;     // of the cape, in units
constexpr float PIXELS_PER_UNIT = HEIGHT / (SHOULDERS - HEM);
constexpr float HALF_WIDTH = 13 * PIXELS_PER_UNIT;

struct Sign
{
    float radius = 0, width = 0;     // of discs and rings
    std::vector<Vec2> points;

    // Below 0 inside.
    float DistanceTo(const Vec2& at) const
    {
        if (radius > 0)
        {
            const float out = std::hypot(at.x - points[0].x, at.y - points[0].y) - radius;
            return width > 0 ? std::abs(out + width / 2) - width / 2 : out;
        }
        float least = 1e9f;
        bool isInside = false;
        for (size_t i = 0; i < points.size(); ++i)
        {
            const Vec2 a = points[i], b = points[(i + 1) % points.size()], way = b - a, from = at - a;
            const float part = std::clamp(Vec2Dot(from, way) / Vec2Dot(way, way), 0.0f, 1.0f);
            const Vec2 out = from - way * part;
            least = std::min(least, std::hypot(out.x, out.y));
            if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + way.x * (at.y - a.y) / way.y)
                isInside = !isInside;
        }
        return isInside ? -least : least;
    }
};

std::vector<Sign> ReadSigns(std::istringstream& words)
{
    const auto point = [](const std::string& word) {
        return Vec2{std::stof(word), std::stof(word.substr(word.find(',') + 1))};
    };
    std::vector<Sign> signs;
    for (std::string word; words >> word;)
    {
        if (word == "disc" || word == "ring")
        {
            Sign sign;
            words >> word;
            sign.points = {point(word)};
            words >> sign.radius;
            signs.push_back(sign);
        }
        else if (word == "shape")
            signs.emplace_back();
        else if (!signs.empty() && word.find(',') != std::string::npos)
            signs.back().points.push_back(point(word));
        else if (!signs.empty() && signs.back().radius > 0)
            signs.back().width = std::stof(word);
        else
            throw std::runtime_error("no sign " + word);
    }
    return signs;
}

float CoverOf(const std::vector<Sign>& signs, const Vec2& at)
{
    float cover = 0;
    for (const Sign& sign : signs)
        cover = std::max(cover, std::clamp(0.5f - sign.DistanceTo(at), 0.0f, 1.0f));
    return cover;
}

// The folds of the cloth; signs have them too.
float BrightnessAt(float x, float y)
{
    const float down = y / HEIGHT;
    return 1.08f - 0.3f * down + 0.14f * down * std::sin(x * 0.36f + 1.5f * down) + 0.05f * std::sin(x * 0.17f);
}

template <typename AlphaAt>
Picture Draw(uint32_t width, float left, const Color& color, const AlphaAt& alphaAt)
{
    Picture picture = {width, HEIGHT, {}, {}};
    for (uint32_t y = 0; y < HEIGHT; ++y)
        for (uint32_t x = 0; x < width; ++x)
        {
            const Vec2 at = {static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f};
            Color pixel = Brighten(color, BrightnessAt(left + at.x, at.y));
            pixel.alpha = alphaAt(at);
            picture.pixels.push_back(ToArgb(pixel));
            picture.mask.push_back(0);
        }
    return picture;
}

bool MakeFile(const std::string& kind, FileId file, const std::vector<Sign>& signs, const Color& color,
              const Output& output)
{
    constexpr float HALF_COVER = 127.0f / 255;     // the upper half of the alphas belongs to the shape of the cloth
    Picture picture;
    if (kind == "cloth")
        picture = Draw(WIDTH, 0, color, [](const Vec2&) { return 1.0f; });
    else if (kind == "border")
        picture = Draw(WIDTH, 0, color,
                       [](const Vec2& at)
                       {
                           constexpr float EDGE = 5;
                           const float side = HALF_WIDTH - std::abs(at.x - BACK);
                           return std::min(side, HEIGHT - at.y) < EDGE ? HALF_COVER : 0.0f;
                       });
    else if (kind == "trim")
        picture = Draw(WIDTH, 0, color, [&](const Vec2& at) { return CoverOf(signs, at); });
    else if (kind == "emblem")
        picture =
            Draw(HEIGHT, BACK - HEIGHT / 2.0f, color, [&](const Vec2& at) { return HALF_COVER * CoverOf(signs, at); });
    else
        throw std::runtime_error("unknown word " + kind);
    return output.SaveTexture(file, picture, false, false);
}
}

Vec2 PlaceOnCape(const Vec3& position)
{
    return {BACK + position.x * PIXELS_PER_UNIT,
            std::clamp((SHOULDERS - position.z) * PIXELS_PER_UNIT, 1.0f, HEIGHT - 1.0f)};
}

Vec2 PlaceOnDrape(float across, float down)
{
    constexpr float INSET = 0.98f;     // the edge itself is clear
    return {(BACK + (across * 2 - 1) * HALF_WIDTH * INSET) / WIDTH, (1 + down * (HEIGHT - 2)) / HEIGHT};
}

bool MakeCapes(const std::string& path, const Palette& palette, const Output& output)
{
    int number = 0;
    try
    {
        std::ifstream file(path);
        for (std::string line; std::getline(file, line);)
        {
            ++number;
            std::istringstream words(line.substr(0, line.find('#')));
            std::string kind;
            uint32_t id;
            if (!(words >> kind))
                continue;
            if (!(words >> id))
                throw std::runtime_error("a file's number expected");
            if (!MakeFile(kind, FileId{id}, ReadSigns(words), *palette.Find("cloth"), output))
                return false;
        }
    }
    catch (const std::exception& fault)
    {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.what());
        return false;
    }
    return number > 0;
}
