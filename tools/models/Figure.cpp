#include "Figure.h"

#include "Shape.h"

#include <cmath>
#include <cstdio>
#include <numbers>
#include <stdexcept>

namespace
{
constexpr uint32_t TEXTURE = 512;     // a side; figures are seen larger than models in the world
constexpr uint32_t FINENESS = 3;      // of edges: samples to a pixel, each way
constexpr float SLOPE = 0.12f;        // of the view, which comes from a little above

float Radians(float degrees)
{
    return degrees * std::numbers::pi_v<float> / 180;
}

// --- Poses ---

struct Matrix
{
    Vec3 x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};     // where the axes go

    Vec3 operator*(const Vec3& v) const { return x * v.x + y * v.y + z * v.z; }
    Matrix operator*(const Matrix& m) const { return {*this * m.x, *this * m.y, *this * m.z}; }
};

Matrix TurnedBy(float aboutX, float aboutY, float aboutZ)
{
    const auto sine = [](float degrees) { return std::sin(Radians(degrees)); };
    const auto cosine = [](float degrees) { return std::cos(Radians(degrees)); };
    const Matrix x = {{1, 0, 0}, {0, cosine(aboutX), sine(aboutX)}, {0, -sine(aboutX), cosine(aboutX)}};
    const Matrix y = {{cosine(aboutY), 0, -sine(aboutY)}, {0, 1, 0}, {sine(aboutY), 0, cosine(aboutY)}};
    const Matrix z = {{cosine(aboutZ), sine(aboutZ), 0}, {-sine(aboutZ), cosine(aboutZ), 0}, {0, 0, 1}};
    return z * y * x;
}

struct Place
{
    Matrix turn;
    Vec3 way;     // behind the turn

    Vec3 operator*(const Vec3& v) const { return turn * v + way; }
};

// Where each bone takes what hangs on it.
std::vector<Place> FindPose(const Description& model, const Move& move)
{
    std::vector<Place> places;
    for (size_t i = 0; i < model.bones.size(); ++i)
    {
        const Bone& bone = model.bones[i];
        std::array<float, AXES> values{};
        for (size_t axis = 0; axis < AXES; ++axis)
            if (const std::vector<MoveKey>& keys = move.bones[i][axis]; !keys.empty())
                values[axis] = std::ranges::min(keys, {}, &MoveKey::part).value;
        Place place = {TurnedBy(values[0], values[1], values[2]), {}};
        place.way = bone.pivot + Vec3{values[3], values[4], values[5]} - place.turn * bone.pivot;
        if (bone.parent >= 0)
        {
            const Place& parent = places[static_cast<size_t>(bone.parent)];
            place = {parent.turn * place.turn, parent * place.way};
        }
        places.push_back(place);
    }
    return places;
}

void Pose(Shape& shape, const std::vector<Place>& places)
{
    size_t first = 0;
    for (const VertexRange& range : shape.ranges)
    {
        for (size_t i = first; i < first + range.count; ++i)
        {
            Vertex& vertex = shape.vertices[i];
            Vec3 position, normal;
            for (const uint8_t bone : range.bones)
            {
                position += places[bone] * vertex.position;
                normal += places[bone].turn * vertex.normal;
            }
            vertex.position = position / static_cast<float>(range.bones.size());
            vertex.normal = normal;
        }
        first += range.count;
    }
}

// --- Drawing ---

// Seen from the front, with x to the right, y towards whoever looks, and z up.
class Canvas
{
public:
    Canvas(uint32_t width, uint32_t height) : m_width(width), m_height(height), m_samples(size_t{width} * height) {}

    void Draw(const std::array<Vertex, 3>& corners, const std::vector<uint32_t>& texture, const Palette& palette)
    {
        const Vec3 &a = corners[0].position, &b = corners[1].position, &c = corners[2].position;
        const float area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z);
        if (std::abs(area) < 1e-4f)
            return;
        const auto range = [](float from, float to, uint32_t side)
        {
            return std::pair{static_cast<uint32_t>(std::clamp(from, 0.0f, float(side))),
                             static_cast<uint32_t>(std::clamp(to + 1, 0.0f, float(side)))};
        };
        const auto [x0, x1] = range(std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x}), m_width);
        const auto [z0, z1] = range(std::min({a.z, b.z, c.z}), std::max({a.z, b.z, c.z}), m_height);
        for (uint32_t z = z0; z < z1; ++z)
            for (uint32_t x = x0; x < x1; ++x)
            {
                const Vec3 at = {static_cast<float>(x) + 0.5f, 0, static_cast<float>(z) + 0.5f};
                const float u = ((b.x - at.x) * (c.z - at.z) - (c.x - at.x) * (b.z - at.z)) / area;
                const float v = ((c.x - at.x) * (a.z - at.z) - (a.x - at.x) * (c.z - at.z)) / area, w = 1 - u - v;
                if (u < 0 || v < 0 || w < 0)
                    continue;
                Sample& sample = m_samples[size_t{z} * m_width + x];
                const float near = u * a.y + v * b.y + w * c.y;
                if (sample.color.alpha > 0 && sample.near >= near)
                    continue;
                const auto mix = [&](auto part)
                { return part(corners[0]) * u + part(corners[1]) * v + part(corners[2]) * w; };
                const Vec3 normal = mix([](const Vertex& one) { return one.normal; });
                const float s = mix([](const Vertex&one) { return one.uv.x; }),
                            t = mix([](const Vertex&one) { return one.uv.y; });
                sample = {Lit(TexelAt(texture, s, t), normal, palette), near};
            }
    }

    // Of each pixel so many samples, each way.
    FigureImage Shrink(uint32_t by) const
    {
        FigureImage image = {m_width / by, m_height / by, {}};
        for (uint32_t y = 0; y < image.height; ++y)
            for (uint32_t x = 0; x < image.width; ++x)
            {
                Color sum = {0, 0, 0, 0};
                for (uint32_t i = 0; i < by * by; ++i)
                {
                    const size_t row = m_height - 1 - (y * by + i / by);
                    const Color& one = m_samples[row * m_width + x * by + i % by].color;
                    sum = {sum.red + one.red * one.alpha, sum.green + one.green * one.alpha,
                           sum.blue + one.blue * one.alpha, sum.alpha + one.alpha};
                }
                const float shown = std::max(sum.alpha, 1.0f);
                image.pixels.push_back(ToArgb(
                    {sum.red / shown, sum.green / shown, sum.blue / shown, sum.alpha / static_cast<float>(by * by)}));
            }
        return image;
    }

private:
    struct Sample
    {
        Color color = {0, 0, 0, 0};
        float near = 0;
    };

    static Color TexelAt(const std::vector<uint32_t>& texture, float u, float v)
    {
        const float x = std::clamp(u * TEXTURE - 0.5f, 0.0f, float(TEXTURE - 2)),
                    y = std::clamp(v * TEXTURE - 0.5f, 0.0f, float(TEXTURE - 2));
        const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
        const auto texel = [&](uint32_t right, uint32_t down)
        {
            const uint32_t argb = texture[(row + down) * TEXTURE + column + right];
            const auto part = [argb](int shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
            return Color{part(16), part(8), part(0)};
        };
        const float right = x - static_cast<float>(column), down = y - static_cast<float>(row);
        return Mix(Mix(texel(0, 0), texel(1, 0), right), Mix(texel(0, 1), texel(1, 1), right), down);
    }

    // Late sun from the upper left, and cool light from the sky.
    static Color Lit(const Color& color, const Vec3& normal, const Palette& palette)
    {
        constexpr Vec3 TO_SUN = {-0.52f, 0.58f, 0.63f};
        const Color &sun = *palette.Find("sun"), &sky = *palette.Find("haze");
        const float length = std::sqrt(Vec3LengthSquared(normal));
        const Vec3 out = length > 0 ? normal / length : Vec3{0, 1, 0};
        const float direct = 0.78f * std::max((Vec3Dot(out, TO_SUN) + 0.35f) / 1.35f, 0.0f),
                    around = 0.5f + 0.1f * out.z;
        const auto light = [&](float Color::*part)
        { return std::min(color.*part * (direct * sun.*part + around * sky.*part), 1.0f); };
        return {light(&Color::red), light(&Color::green), light(&Color::blue)};
    }

    uint32_t m_width, m_height;
    std::vector<Sample> m_samples;     // from below
};

Description Recolored(const Figure& figure)
{
    Description model = *figure.model;
    for (Piece& piece : model.pieces)
    {
        piece.sides *= 3;     // round, even from near
        for (const auto& [from, to] : figure.colors)
            if (ToArgb(piece.color) == ToArgb(from))
                piece.color = to;
    }
    return model;
}
}

bool ReadFigures(const std::string& path, const Palette& palette, const std::vector<Description>& models,
                 std::vector<Figure>& figures)
{
    std::ifstream file(path);
    int number = 0;
    for (std::string line; std::getline(file, line);)
    {
        ++number;
        std::istringstream words(line.substr(0, line.find('#')));
        Figure figure{};
        std::string model, move;
        if (!(words >> figure.name))
            continue;
        words >> model >> move >> figure.turn >> figure.height;
        const auto found = std::ranges::find(models, model, &Description::name);
        bool isSound = words && found != models.end();
        if (isSound)
        {
            figure.model = &*found;
            const auto pose = std::ranges::find(found->moves, move, &Move::name);
            isSound = pose != found->moves.end();
            figure.move = isSound ? &*pose : nullptr;
        }
        for (std::string word; isSound && words >> word;)
        {
            const size_t border = word.find('>');
            const Color *from = palette.Find(word.substr(0, border)),
                        *to = border == std::string::npos ? nullptr : palette.Find(word.substr(border + 1));
            isSound = from && to;
            if (isSound)
                figure.colors.emplace_back(*from, *to);
        }
        if (!isSound)
        {
            std::fprintf(stderr, "%s:%d: not understood\n", path.c_str(), number);
            return false;
        }
        figures.push_back(figure);
    }
    return number > 0;
}

FigureImage PaintFigure(const Figure& figure, const Palette& palette)
{
    const Description model = Recolored(figure);
    Shape shape = MakeShape(model, *palette.Find("shade"), TEXTURE);
    Pose(shape, FindPose(model, *figure.move));

    const float scale = figure.height / model.height * FINENESS;
    const auto width = static_cast<uint32_t>(figure.height * 0.8f),
               below = static_cast<uint32_t>(figure.height * 0.06f),
               height = static_cast<uint32_t>(figure.height * 1.12f) + below;
    const Matrix turn = TurnedBy(0, 0, figure.turn);
    for (Vertex& vertex : shape.vertices)
    {
        const Vec3 at = turn * vertex.position, normal = turn * vertex.normal;
        vertex.position = {static_cast<float>(width * FINENESS) / 2 - at.x * scale, at.y * scale,
                           static_cast<float>(below * FINENESS) + (at.z - SLOPE * at.y) * scale};
        vertex.normal = {-normal.x, normal.y, normal.z};
    }
    Canvas canvas(width * FINENESS, height * FINENESS);
    for (size_t i = 0; i + 2 < shape.indices.size(); i += 3)
        canvas.Draw({shape.vertices[shape.indices[i]], shape.vertices[shape.indices[i + 1]],
                     shape.vertices[shape.indices[i + 2]]},
                    shape.texture, palette);
    return canvas.Shrink(FINENESS);
}
