#include "Shape.h"

#include "Base/rtl/HashBytes.h"

#include <cmath>
#include <limits>
#include <map>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;

float Length(const Vec3& v)
{
    return std::sqrt(Vec3LengthSquared(v));
}
Vec3 Unit(const Vec3& v)
{
    const float length = Length(v);
    return length > 0 ? v / length : Vec3{0, 0, 1};
}
Vec3 Mix(const Vec3& a, const Vec3& b, float part)
{
    return a + (b - a) * part;
}

// --- Patches: grids of vertices, each with a rectangle of the texture ---

struct Corner
{
    Vec3 position;
    Vec3 normal;
};
struct Patch
{
    const Piece* piece;
    size_t rows, columns;
    std::vector<Corner> corners;
    std::vector<const Ring*> rings = {};     // of each row; its bones move the vertices
    float width = 0, height = 0;             // in units
    uint32_t x = 0, y = 0, w = 0, h = 0;     // in the texture

    const std::vector<uint8_t>& BonesAt(size_t row, size_t column) const
    {
        const Ring& ring = *rings[row];
        const float right = At(row, column).position.x - ring.centre.x, middle = ring.radius[0] / 4;
        return ring.bones[right < -middle ? 0 : right > middle ? 2 : 1];
    }
    const Corner& At(size_t row, size_t column) const { return corners[row * columns + column]; }
    Corner Between(float row, float column) const
    {
        const auto r = std::min(static_cast<size_t>(row), rows - 2),
                   c = std::min(static_cast<size_t>(column), columns - 2);
        const float down = row - static_cast<float>(r), right = column - static_cast<float>(c);
        const auto mix = [&](Vec3 Corner::*part)
        {
            return Mix(Mix(At(r, c).*part, At(r, c + 1).*part, right),
                       Mix(At(r + 1, c).*part, At(r + 1, c + 1).*part, right), down);
        };
        return {mix(&Corner::position), Unit(mix(&Corner::normal))};
    }
    void Measure()
    {
        for (size_t r = 0; r < rows; ++r)
        {
            float around = 0;
            for (size_t c = 1; c < columns; ++c)
                around += Length(At(r, c).position - At(r, c - 1).position);
            width = std::max(width, around);
        }
        for (size_t c = 0; c < columns; ++c)
        {
            float along = 0;
            for (size_t r = 1; r < rows; ++r)
                along += Length(At(r, c).position - At(r - 1, c).position);
            height = std::max(height, along);
        }
    }
};

// Rounds both ends with rings that close.
std::vector<Ring> WithEnds(const std::vector<Ring>& rings)
{
    std::vector<Ring> all;
    const auto addEnd = [&](const Ring& last, const Ring& before, bool isFirst)
    {
        const Vec3 out = Unit(last.centre - before.centre) * (std::min(last.radius[0], last.radius[1]) * 0.6f);
        Ring near = last, tip = last;
        near.centre += out * 0.6f;
        tip.centre += out;
        for (size_t i = 0; i < 2; ++i)
        {
            near.radius[i] *= 0.72f;
            tip.radius[i] *= 0.02f;
        }
        all.push_back(isFirst ? tip : near);
        all.push_back(isFirst ? near : tip);
    };
    addEnd(rings[0], rings[1], true);
    all.insert(all.end(), rings.begin(), rings.end());
    addEnd(rings.back(), rings[rings.size() - 2], false);
    return all;
}

Patch MakeTube(const Piece& piece)
{
    const std::vector<Ring> rings = WithEnds(piece.rings);
    Patch patch = {&piece, rings.size(), piece.sides + 1, {}, {}};
    const Vec3 whole = Unit(rings.back().centre - rings.front().centre);
    const Vec3 reference = std::abs(whole.x) > 0.8f ? Vec3{0, 1, 0} : Vec3{1, 0, 0};
    for (size_t r = 0; r < rings.size(); ++r)
    {
        const Vec3 along = Unit(rings[std::min(r + 1, rings.size() - 1)].centre - rings[r ? r - 1 : 0].centre);
        const Vec3 side = Unit(reference - along * Vec3Dot(along, reference)), across = Vec3Cross(along, side);
        patch.rings.push_back(&piece.rings[std::clamp<size_t>(r, 2, rings.size() - 3) - 2]);
        for (size_t c = 0; c <= piece.sides; ++c)
        {
            // The seam is at the back.
            const float angle = 2 * PI * static_cast<float>(c) / static_cast<float>(piece.sides) - PI / 2;
            patch.corners.push_back({rings[r].centre + side * (rings[r].radius[0] * std::cos(angle)) +
                                         across * (rings[r].radius[1] * std::sin(angle)),
                                     {}});
        }
    }
    for (size_t r = 0; r < patch.rows; ++r)
        for (size_t c = 0; c < patch.columns; ++c)
        {
            const size_t sides = piece.sides;
            const Vec3 around = patch.At(r, (c + 1) % sides).position - patch.At(r, (c + sides - 1) % sides).position;
            const Vec3 along =
                patch.At(std::min(r + 1, patch.rows - 1), c).position - patch.At(r ? r - 1 : 0, c).position;
            Vec3 normal = Unit(Vec3Cross(around, along));
            const Vec3 out = patch.At(r, c).position - rings[r].centre;
            if (r == 0 || r + 1 == patch.rows)
                normal = Unit(rings[r].centre - rings[r ? r - 1 : 1].centre);
            else if (Vec3Dot(normal, out) < 0)
                normal = -normal;
            patch.corners[r * patch.columns + c].normal = normal;
        }
    return patch;
}

Patch MakeBall(const Piece& piece)
{
    constexpr size_t ROWS = 8;
    Patch patch = {&piece, ROWS + 1, piece.sides + 1, {}, {}};
    for (size_t r = 0; r <= ROWS; ++r)
    {
        patch.rings.push_back(&piece.rings[0]);
        const float slope = PI * static_cast<float>(r) / ROWS;
        for (size_t c = 0; c <= piece.sides; ++c)
        {
            const float angle = 2 * PI * static_cast<float>(c) / static_cast<float>(piece.sides) - PI / 2;
            const Vec3 out = {std::sin(slope) * std::cos(angle), std::sin(slope) * std::sin(angle), -std::cos(slope)};
            const Vec3 steep = {out.x / piece.size.x, out.y / piece.size.y, out.z / piece.size.z};
            patch.corners.push_back({piece.rings[0].centre + out * piece.size, Unit(steep)});
        }
    }
    return patch;
}

void AddBox(const Piece& piece, std::vector<Patch>& patches)
{
    const Vec3 centre = piece.rings[0].centre;
    const auto corner = [&](float x, float y, float z) {
        return centre + piece.size * Vec3{x * (z > 0 ? 1 - piece.taper : 1), y, z};
    };
    for (const Vec3& face :
         {Vec3{1, 0, 0}, Vec3{-1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, -1, 0}, Vec3{0, 0, 1}, Vec3{0, 0, -1}})
    {
        const Vec3 up = face.z != 0 ? Vec3{0, 1, 0} : Vec3{0, 0, 1}, right = Vec3Cross(up, face);
        Patch patch = {&piece, 2, 2, {}, {&piece.rings[0], &piece.rings[0]}};
        for (const float v : {-1.0f, 1.0f})
            for (const float u : {-1.0f, 1.0f})
            {
                const Vec3 at = face + right * u + up * v;
                patch.corners.push_back({corner(at.x, at.y, at.z), {}});
            }
        Vec3 normal = Unit(Vec3Cross(patch.corners[1].position - patch.corners[0].position,
                                     patch.corners[2].position - patch.corners[0].position));
        if (Vec3Dot(normal, face) < 0)
            normal = -normal;
        for (Corner& one : patch.corners)
            one.normal = normal;
        patches.push_back(patch);
    }
}

std::vector<Patch> MakePatches(const Description& model)
{
    std::vector<Patch> patches;
    for (const Piece& piece : model.pieces)
        if (piece.form == Form::BOX)
            AddBox(piece, patches);
        else
            patches.push_back(piece.form == Form::TUBE ? MakeTube(piece) : MakeBall(piece));
    for (Patch& patch : patches)
        patch.Measure();
    return patches;
}

// --- The texture ---

// Rows of rectangles, the highest first. False when they don't fit at so many texels a unit.
bool Arrange(std::vector<Patch*>& patches, float density, uint32_t side)
{
    uint32_t x = 0, y = 0, rowHeight = 0;
    for (Patch* patch : patches)
    {
        patch->w = std::max(4u, static_cast<uint32_t>(patch->width * density) + 2);
        patch->h = std::max(4u, static_cast<uint32_t>(patch->height * density) + 2);
        if (x + patch->w > side)
        {
            x = 0;
            y += rowHeight;
            rowHeight = 0;
        }
        if (patch->w > side || y + patch->h > side)
            return false;
        patch->x = x;
        patch->y = y;
        x += patch->w;
        rowHeight = std::max(rowHeight, patch->h);
    }
    return true;
}

void ArrangeAll(std::vector<Patch>& patches, uint32_t side)
{
    std::vector<Patch*> own;
    for (Patch& patch : patches)
        if (!patch.piece->isMirrored)
            own.push_back(&patch);
    std::ranges::stable_sort(own, std::greater(), &Patch::height);
    float density = static_cast<float>(side) / 32;
    while (!Arrange(own, density, side))
        density *= 0.97f;
    for (size_t i = 0; i < patches.size(); ++i)
        if (Patch& patch = patches[i]; patch.piece->isMirrored)
        {
            const Patch& original = patches[i - (patch.piece->form == Form::BOX ? 6 : 1)];
            patch.x = original.x, patch.y = original.y, patch.w = original.w, patch.h = original.h;
        }
}

float DistanceToPiece(const Vec3& at, const Piece& piece)
{
    const Vec3 from = at - piece.rings[0].centre;
    if (piece.form == Form::BALL)
    {
        const Vec3 part = {from.x / piece.size.x, from.y / piece.size.y, from.z / piece.size.z};
        return (Length(part) - 1) * std::min({piece.size.x, piece.size.y, piece.size.z});
    }
    if (piece.form == Form::BOX)
    {
        const Vec3 out = {std::abs(from.x) - piece.size.x * (1 - piece.taper * (from.z / piece.size.z + 1) / 2),
                          std::abs(from.y) - piece.size.y, std::abs(from.z) - piece.size.z};
        const Vec3 outside = {std::max(out.x, 0.0f), std::max(out.y, 0.0f), std::max(out.z, 0.0f)};
        return Length(outside) + std::min(std::max({out.x, out.y, out.z}), 0.0f);
    }
    float least = std::numeric_limits<float>::max();
    for (size_t i = 1; i < piece.rings.size(); ++i)
    {
        const Ring &a = piece.rings[i - 1], &b = piece.rings[i];
        const Vec3 along = b.centre - a.centre, out = at - a.centre;
        const float part = std::clamp(Vec3Dot(out, along) / std::max(Vec3LengthSquared(along), 1e-6f), 0.0f, 1.0f);
        const auto radius = [](const Ring& ring) { return std::min(ring.radius[0], ring.radius[1]); };
        least = std::min(least, Length(out - along * part) - std::lerp(radius(a), radius(b), part));
    }
    return least;
}

// From 0 to 1, in soft spots one unit wide.
float Spots(const Vec3& at)
{
    const Vec3 cell = {std::floor(at.x), std::floor(at.y), std::floor(at.z)}, part = at - cell;
    const auto soft = [](float t) { return t * t * (3 - 2 * t); };
    float sum = 0;
    for (int i = 0; i < 8; ++i)
    {
        const Vec3 corner = cell + Vec3{float(i & 1), float(i >> 1 & 1), float(i >> 2)};
        const auto key =
            static_cast<uint32_t>(static_cast<int>(corner.x) * 73856093 ^ static_cast<int>(corner.y) * 19349663 ^
                                  static_cast<int>(corner.z) * 83492791);
        const float value = static_cast<float>(HashKey32(key) & 0xFF) / 0xFF;
        sum += value * (i & 1 ? soft(part.x) : 1 - soft(part.x)) * (i & 2 ? soft(part.y) : 1 - soft(part.y)) *
               (i & 4 ? soft(part.z) : 1 - soft(part.z));
    }
    return sum;
}

class Painter
{
public:
    Painter(const Description& model, const Color& shade) : m_model(model), m_shade(shade) {}

    // Edges are as soft as a texel is large.
    Color ColorAt(const Corner& at, const Piece& piece, float texel) const
    {
        Color color = piece.color;
        for (const Paint& paint : m_model.paints)
        {
            const Vec3 from = at.position - paint.centre;
            const float out = Length({from.x / paint.size.x, from.y / paint.size.y, from.z / paint.size.z});
            const float soft = texel / std::min({paint.size.x, paint.size.y, paint.size.z});
            color = ::Mix(color, paint.color, std::clamp((1 - out) / soft + 0.5f, 0.0f, 1.0f));
        }
        const float hand = std::max(m_model.height / 12, 3.0f);
        color = Brighten(color, 0.93f + 0.14f * Spots(at.position * (1 / hand)));
        color = Brighten(color, 1 + 0.10f * at.normal.z);
        const float dark =
            std::min(Hidden(at, piece), 0.4f) + 0.2f * std::clamp(1 - at.position.z / m_model.height, 0.0f, 1.0f);
        const Color cool = {color.red * m_shade.red, color.green * m_shade.green, color.blue * m_shade.blue};
        return ::Mix(color, cool, dark);
    }

private:
    // How much of the sky other pieces take.
    float Hidden(const Corner& at, const Piece& piece) const
    {
        const float hand = m_model.height / 24;
        float hidden = 0;
        for (const float far : {0.5f, 1.0f, 2.0f})
        {
            float free = far * hand;
            for (const Piece& other : m_model.pieces)
                if (&other != &piece)
                    free = std::min(free, DistanceToPiece(at.position + at.normal * (far * hand), other));
            hidden += 0.26f * (1 - std::max(free, 0.0f) / (far * hand));
        }
        return hidden;
    }

    const Description& m_model;
    const Color m_shade;
};

// Half a texel inside, so that neighbours don't show.
float PlaceIn(uint32_t texel, uint32_t size, size_t count)
{
    const float part = (static_cast<float>(texel) - 0.5f) / static_cast<float>(size - 2);
    return std::clamp(part, 0.0f, 1.0f) * static_cast<float>(count - 1);
}
}

Shape MakeShape(const Description& model, const Color& shade, uint32_t textureSide)
{
    std::vector<Patch> patches = MakePatches(model);
    ArrangeAll(patches, textureSide);

    Shape shape;
    shape.texture.assign(size_t{textureSide} * textureSide, 0xFF808080);
    const Painter painter(model, shade);
    for (const Patch& patch : patches)
        for (uint32_t y = 0; !patch.piece->isMirrored && y < patch.h; ++y)
            for (uint32_t x = 0; x < patch.w; ++x)
            {
                const Corner at = patch.Between(PlaceIn(y, patch.h, patch.rows), PlaceIn(x, patch.w, patch.columns));
                shape.texture[(patch.y + y) * textureSide + patch.x + x] =
                    ToArgb(painter.ColorAt(at, *patch.piece, patch.height / static_cast<float>(patch.h - 2)));
            }

    // Vertices stand in the order of the bones that they follow.
    struct Place
    {
        const Patch* patch;
        size_t row, column;
        auto operator<=>(const Place&) const = default;
    };
    std::map<std::vector<uint8_t>, std::vector<Place>> ranges;
    for (const Patch& patch : patches)
        for (size_t r = 0; r < patch.rows; ++r)
            for (size_t c = 0; c < patch.columns; ++c)
                ranges[patch.BonesAt(r, c)].push_back({&patch, r, c});
    std::map<Place, uint32_t> numbers;
    for (const auto& [bones, places] : ranges)
    {
        for (const Place& place : places)
        {
            const Patch& patch = *place.patch;
            const auto texel = [=](uint32_t start, uint32_t size, size_t number, size_t count)
            {
                const float part = static_cast<float>(number) / static_cast<float>(count - 1);
                return (static_cast<float>(start + 1) + part * static_cast<float>(size - 2)) /
                       static_cast<float>(textureSide);
            };
            const Corner& corner = patch.At(place.row, place.column);
            numbers[place] = static_cast<uint32_t>(shape.vertices.size());
            shape.vertices.push_back({corner.position,
                                      corner.normal,
                                      {texel(patch.x, patch.w, place.column, patch.columns),
                                       texel(patch.y, patch.h, place.row, patch.rows)}});
        }
        shape.ranges.push_back({bones, static_cast<uint16_t>(places.size())});
    }

    const auto addTriangle = [&shape](uint32_t a, uint32_t b, uint32_t c)
    {
        const auto& v = shape.vertices;
        const Vec3 face = Vec3Cross(v[b].position - v[a].position, v[c].position - v[a].position);
        if (Vec3LengthSquared(face) < 1e-6f)
            return;
        if (Vec3Dot(face, v[a].normal + v[b].normal + v[c].normal) > 0)     // seen from outside, with z turned round
            std::swap(b, c);
        for (const uint32_t index : {a, b, c})
            shape.indices.push_back(static_cast<uint16_t>(index));
    };
    for (const Patch& patch : patches)
        for (size_t r = 0; r + 1 < patch.rows; ++r)
            for (size_t c = 0; c + 1 < patch.columns; ++c)
            {
                const uint32_t a = numbers[{&patch, r, c}], b = numbers[{&patch, r, c + 1}];
                const uint32_t above = numbers[{&patch, r + 1, c}];
                addTriangle(a, above, b);
                addTriangle(b, above, numbers[{&patch, r + 1, c + 1}]);
            }
    return shape;
}
