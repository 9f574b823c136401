#include "View.h"

#include <cmath>
#include <limits>

namespace
{
constexpr uint32_t FINENESS = 4;     // dots for each pixel, each way

struct Dot
{
    Color color;
    float mask = 0;
    float depth = std::numeric_limits<float>::lowest();
};

class Canvas
{
public:
    Canvas(std::span<const Shape> shapes, const ViewOptions& options)
        : m_options(options), m_width(options.width * FINENESS), m_height(options.height * FINENESS),
          m_dots(size_t{m_width} * m_height), m_scale(options.scale * FINENESS),
          m_origin(options.origin * float{FINENESS})
    {
        if (options.scale > 0)
            return;
        Vec2 low = {1e9f, 1e9f}, high = {-1e9f, -1e9f};
        const auto take = [&](const Mesh& mesh)
        {
            for (const Vertex& vertex : mesh.vertices)
            {
                const Vec3 seen = Seen(vertex.position);
                low = {std::min(low.x, seen.x), std::min(low.y, seen.y)};
                high = {std::max(high.x, seen.x), std::max(high.y, seen.y)};
            }
        };
        for (const Shape& shape : shapes)
        {
            take(shape.mesh);
            take(shape.skin);
            for (const Sheet& sheet : shape.sheets)
                take(sheet.mesh);
        }
        constexpr float MARGIN = 1.12f;
        const Vec2 size = (high - low) * MARGIN, room = {static_cast<float>(m_width), static_cast<float>(m_height)};
        m_scale = std::min(room.x / size.x, room.y / size.y);
        m_origin = room / 2 - (low + high) * (m_scale / 2);
    }

    void Draw(const Shape& shape)
    {
        m_picture = &shape.picture;
        DrawMesh(shape.mesh, false);
        DrawMesh(shape.skin, true);
        for (const Sheet& sheet : shape.sheets)
            DrawMesh(sheet.mesh, false);
    }

    Picture Finish() const
    {
        Picture small = {m_options.width, m_options.height, {}, {}};
        for (uint32_t y = 0; y < small.height; ++y)
            for (uint32_t x = 0; x < small.width; ++x)
            {
                Color sum = {0, 0, 0, 0};
                float mask = 0;
                for (uint32_t dot = 0; dot < FINENESS * FINENESS; ++dot)
                {
                    const Dot& one =
                        m_dots[size_t{y * FINENESS + dot / FINENESS} * m_width + x * FINENESS + dot % FINENESS];
                    if (one.depth == std::numeric_limits<float>::lowest())
                        continue;
                    sum = {sum.red + one.color.red, sum.green + one.color.green, sum.blue + one.color.blue,
                           sum.alpha + 1};
                    mask += one.mask;
                }
                const float count = std::max(sum.alpha, 1.0f);
                small.pixels.push_back(
                    ToArgb({sum.red / count, sum.green / count, sum.blue / count, sum.alpha / (FINENESS * FINENESS)}));
                small.mask.push_back(static_cast<uint8_t>(mask / count * 255));
            }
        return small;
    }

private:
    void DrawMesh(const Mesh& mesh, bool isSkin)
    {
        for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
            DrawTriangle({&mesh.vertices[mesh.indices[i]], &mesh.vertices[mesh.indices[i + 1]],
                          &mesh.vertices[mesh.indices[i + 2]]},
                         isSkin);
    }

    // x to the right, y down, z toward the eye.
    Vec3 Seen(const Vec3& at) const
    {
        const float c = std::cos(m_options.turn), s = std::sin(m_options.turn);
        const float right = -at.x * c + at.y * s, near = at.y * c + at.x * s;
        const float cl = std::cos(m_options.lean), sl = std::sin(m_options.lean);
        const float up = at.z * cl - near * sl, toward = near * cl + at.z * sl;
        const float cr = std::cos(m_options.roll), sr = std::sin(m_options.roll);
        return {right * cr - up * sr, -(up * cr + right * sr), toward};
    }

    // Between the pixels around the place.
    Dot ColorOf(const Vec2& uv, bool isSkin) const
    {
        if (isSkin)
            return {SkinColorAt(m_options.skin, uv.x), 0, 0};
        const float x = std::clamp(uv.x - 0.5f, 0.0f, static_cast<float>(m_picture->width - 2)),
                    y = std::clamp(uv.y - 0.5f, 0.0f, static_cast<float>(m_picture->height - 2));
        const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
        const size_t place = size_t{row} * m_picture->width + column;
        const auto pixel = [&](size_t from)
        {
            const uint32_t argb = m_picture->pixels[from];
            const auto part = [argb](int shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
            return Color{part(16), part(8), part(0)};
        };
        const float right = x - static_cast<float>(column), down = y - static_cast<float>(row);
        return {Mix(Mix(pixel(place), pixel(place + 1), right),
                    Mix(pixel(place + m_picture->width), pixel(place + m_picture->width + 1), right), down),
                static_cast<float>(m_picture->mask[place]) / 255, 0};
    }

    void DrawTriangle(const std::array<const Vertex*, 3>& corners, bool isSkin)
    {
        std::array<Vec3, 3> at;
        for (size_t i = 0; i < 3; ++i)
        {
            const Vec3 seen = Seen(corners[i]->position), out = Seen(corners[i]->normal) * (m_options.bold * FINENESS);
            at[i] = {seen.x * m_scale + m_origin.x + out.x, seen.y * m_scale + m_origin.y + out.y, seen.z};
        }
        const float area = (at[1].x - at[0].x) * (at[2].y - at[0].y) - (at[2].x - at[0].x) * (at[1].y - at[0].y);
        if (std::abs(area) < 1e-6f)
            return;
        const auto limit = [](float value, uint32_t side)
        { return static_cast<uint32_t>(std::clamp(value, 0.0f, static_cast<float>(side))); };
        const uint32_t left = limit(std::floor(std::min({at[0].x, at[1].x, at[2].x})), m_width),
                       right = limit(std::ceil(std::max({at[0].x, at[1].x, at[2].x})), m_width),
                       top = limit(std::floor(std::min({at[0].y, at[1].y, at[2].y})), m_height),
                       bottom = limit(std::ceil(std::max({at[0].y, at[1].y, at[2].y})), m_height);
        for (uint32_t y = top; y < bottom; ++y)
            for (uint32_t x = left; x < right; ++x)
            {
                const Vec2 dot = {static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f};
                const auto share = [&](const Vec3& a, const Vec3& b)
                { return ((a.x - dot.x) * (b.y - dot.y) - (b.x - dot.x) * (a.y - dot.y)) / area; };
                const float a = share(at[1], at[2]), b = share(at[2], at[0]), c = 1 - a - b;
                if (a < 0 || b < 0 || c < 0)
                    continue;
                Dot& to = m_dots[size_t{y} * m_width + x];
                const float depth = at[0].z * a + at[1].z * b + at[2].z * c;
                if (depth <= to.depth)
                    continue;
                const Vec3 normal = Unit(corners[0]->normal * a + corners[1]->normal * b + corners[2]->normal * c);
                const Vec2 uv = corners[0]->uv * a + corners[1]->uv * b + corners[2]->uv * c;
                to = ColorOf(uv, isSkin);
                to.color = Lit(to.color, normal);
                to.depth = depth;
            }
    }
    // Late sun from the upper left, wherever one looks from, and cool light from the sky.
    Color Lit(const Color& color, const Vec3& normal) const
    {
        constexpr Vec3 TO_SUN = {-0.52f, -0.63f, 0.58f};
        const Vec3 out = Seen(normal);
        const float direct = 0.78f * std::max((Vec3Dot(out, TO_SUN) + 0.35f) / 1.35f, 0.0f),
                    around = 0.5f - 0.1f * out.y;
        const auto light = [&](float Color::*part)
        { return std::min(color.*part * (direct * m_options.sun.*part + around * m_options.sky.*part), 1.0f); };
        return {light(&Color::red), light(&Color::green), light(&Color::blue)};
    }

    const ViewOptions& m_options;
    uint32_t m_width, m_height;
    std::vector<Dot> m_dots;
    const Picture* m_picture = nullptr;
    float m_scale;
    Vec2 m_origin;
};
}

Picture DrawView(std::span<const Shape> shapes, const ViewOptions& options)
{
    Canvas canvas(shapes, options);
    for (const Shape& shape : shapes)
        canvas.Draw(shape);
    return canvas.Finish();
}
