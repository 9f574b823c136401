#include "Shape.h"

#include "Base/rtl/HashBytes.h"

#include <cmath>
#include <map>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;

Vec3 Mix(const Vec3& a, const Vec3& b, float part)
{
    return a + (b - a) * part;
}
float Soft(float t)
{
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// --- Patches: grids of vertices, each with a rectangle of the picture ---

struct Corner
{
    Vec3 position;
    Vec3 normal;
    float light = 1;           // that reaches it
    float along = 0;           // of the piece, from 0 to 1
    bool isInner = false;      // of the inside that one can look into
    bool isHidden = false;     // for good, in another piece
    Vec3 drawn = {};           // where the mesh has it: hidden ones lie below the surface
    BoneNumbers bones = {};
    SeamPlace seam = {};
};
struct Patch
{
    const Piece* piece;
    size_t rows, columns;
    std::vector<Corner> corners = {};
    float width = 0, height = 0;             // in units
    uint32_t x = 0, y = 0, w = 0, h = 0;     // in the picture
    int twin = -1;                           // of a mirrored one: how many patches before it its picture stands
    bool turnsOutward = false;               // the way from a corner down, and then to the right

    const Corner& At(size_t row, size_t column) const { return corners[row * columns + column]; }
    Corner Between(float row, float column) const
    {
        const auto r = std::min(static_cast<size_t>(row), rows - 2),
                   c = std::min(static_cast<size_t>(column), columns - 2);
        const float down = row - static_cast<float>(r), right = column - static_cast<float>(c);
        const auto mix = [&](auto Corner::*part)
        {
            const auto above = At(r, c).*part + (At(r, c + 1).*part - At(r, c).*part) * right;
            const auto below = At(r + 1, c).*part + (At(r + 1, c + 1).*part - At(r + 1, c).*part) * right;
            return above + (below - above) * down;
        };
        return {mix(&Corner::position), Unit(mix(&Corner::normal)), mix(&Corner::light), mix(&Corner::along)};
    }
    // For all of it, and before it melts: where pieces meet, some of it folds, and normals mislead.
    void FindTurn()
    {
        float outward = 0;
        for (size_t r = 0; r + 1 < rows; ++r)
            for (size_t c = 0; c + 1 < columns; ++c)
            {
                const Corner& corner = At(r, c);
                outward += Vec3Dot(corner.normal, Vec3Cross(At(r + 1, c).position - corner.position,
                                                            At(r, c + 1).position - corner.position));
            }
        turnsOutward = outward > 0;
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

// The rows of a tube: its sections, and what closes its ends. Inner ones look to the axis.
struct Row
{
    Section section;
    bool isInner = false;
};
std::vector<Row> MakeRows(const Piece& piece, float detail)
{
    const std::vector<Section> sections = MakeSections(piece, detail);
    std::vector<Row> rows;
    const auto addEnd = [&](const Section& last, const Section& before, bool isFirst)
    {
        const Vec3 out = Unit(last.centre - before.centre) * (std::min(last.radius[0], last.radius[1]) * 0.6f);
        Row near = {last}, tip = {last};
        near.section.centre += out * 0.6f;
        tip.section.centre += out;
        for (size_t i = 0; i < 3; ++i)
        {
            near.section.radius[i] *= 0.72f;
            tip.section.radius[i] *= 0.02f;
        }
        rows.push_back(isFirst ? tip : near);
        rows.push_back(isFirst ? near : tip);
    };
    if (!piece.seams[0])
        addEnd(sections[0], sections[1], true);
    for (const Section& section : sections)
        rows.push_back({section});
    const Section &last = sections.back(), &before = sections[sections.size() - 2];
    if (piece.form != Form::SKIRT)
    {
        if (!piece.seams[1])
            addEnd(last, before, false);
        return rows;
    }
    // A thick edge, and then back inside.
    const auto addInner = [&](const Section& section, float wide)
    {
        Row row = {section, true};
        for (float& radius : row.section.radius)
            radius *= wide;
        rows.push_back(row);
    };
    const size_t end = sections.size() - 1, middle = end / 2;
    addInner(last, 0.92f);
    for (size_t i = end; i-- > middle;)
        if ((end - i) % 2 == 0 || i == middle)
            addInner(sections[i], 0.78f);
    addInner(sections[middle], 0.02f);
    return rows;
}

Patch MakeTube(const Piece& piece, float detail)
{
    const std::vector<Row> rows = MakeRows(piece, detail);
    Patch patch = {&piece, rows.size(), piece.sides + 1};
    const float last = static_cast<float>(piece.rings.size() - 1);
    for (const Row& row : rows)
        for (size_t c = 0; c <= piece.sides; ++c)
        {
            // The seam is at the back.
            const float angle = 2 * PI * static_cast<float>(c) / static_cast<float>(piece.sides) - PI / 2;
            const Section& section = row.section;
            const float forward = std::sin(angle);
            Corner corner = {section.centre + section.side * (section.radius[0] * std::cos(angle)) +
                                 section.front * (section.RadiusTo(forward) * forward),
                             {}};
            corner.along = section.place / last;
            corner.isInner = row.isInner;
            patch.corners.push_back(corner);
        }
    const auto seamAt = [&](size_t row) {
        return row == 0 ? piece.seams[0] : row + 1 == patch.rows ? piece.seams[1] : 0;
    };
    for (size_t r = 0; r < patch.rows; ++r)
        for (size_t c = 0; c < patch.columns; ++c)
        {
            const size_t sides = piece.sides;
            const Vec3 around = patch.At(r, (c + 1) % sides).position - patch.At(r, (c + sides - 1) % sides).position;
            const Vec3 along =
                patch.At(std::min(r + 1, patch.rows - 1), c).position - patch.At(r ? r - 1 : 0, c).position;
            const Vec3 out = patch.At(r, c).position - rows[r].section.centre;
            Vec3 normal = Unit(Vec3Cross(around, along));
            const bool isTip = r == 0 || (r + 1 == patch.rows && !rows[r].isInner);
            if (const uint32_t seam = seamAt(r))
                patch.corners[r * patch.columns + c].seam = {seam, static_cast<uint32_t>(c % sides)};
            if (isTip && !seamAt(r))
                normal = Unit(rows[r].section.centre - rows[r ? r - 1 : 1].section.centre);
            else if (rows[r].isInner && r + 1 == patch.rows)
                normal = Unit(rows[0].section.centre - rows[r].section.centre) * -1.0f;
            else if ((Vec3Dot(normal, out) < 0) != rows[r].isInner)
                normal = -normal;
            patch.corners[r * patch.columns + c].normal = normal;
        }
    return patch;
}

// A ribbon that lies across the way in which it bends. It is lit as the ground beneath it.
Patch MakeLeaf(const Piece& piece)
{
    const std::vector<Ring>& rings = piece.rings;
    const Vec3 way = rings.back().centre - rings[0].centre, flat = {way.x, way.y, 0};
    const Vec3 side = flat == Vec3() ? Vec3{1, 0, 0} : Unit({-way.y, way.x, 0});
    Patch patch = {&piece, rings.size(), 2};
    for (size_t r = 0; r < rings.size(); ++r)
        for (const float edge : {-1.0f, 1.0f})
        {
            Corner corner = {rings[r].centre + side * (edge * rings[r].radius[0]), {0, 0, 1}};
            corner.along = static_cast<float>(r) / static_cast<float>(rings.size() - 1);
            patch.corners.push_back(corner);
        }
    return patch;
}

// Bent around what it hangs behind.
Patch MakeHanging(const Piece& piece, float detail)
{
    const std::vector<Ring>& rings = piece.rings;
    Patch patch = {&piece, 0, piece.sides + 1};
    const auto addRow = [&](size_t ring, float part)
    {
        const Ring &a = rings[ring], &b = rings[std::min(ring + 1, rings.size() - 1)];
        const Vec3 centre = Mix(a.centre, b.centre, part);
        const float wide = std::lerp(a.radius[0], b.radius[0], part), deep = std::lerp(a.radius[1], b.radius[1], part);
        for (size_t c = 0; c < patch.columns; ++c)
        {
            const float side = 2 * static_cast<float>(c) / static_cast<float>(piece.sides) - 1;
            Corner corner = {centre + Vec3{side * wide, side * side * deep, 0}, {0, -1, 0}};
            corner.along = (static_cast<float>(ring) + part) / static_cast<float>(rings.size() - 1);
            corner.bones = part < 0.5f ? a.bones[1] : b.bones[1];
            patch.corners.push_back(corner);
        }
        ++patch.rows;
    };
    for (size_t ring = 0; ring + 1 < rings.size(); ++ring)
    {
        const float length = Length(rings[ring + 1].centre - rings[ring].centre);
        const auto steps = std::max(1, static_cast<int>(std::lround(length / detail)));
        for (int step = 0; step < steps; ++step)
            addRow(ring, static_cast<float>(step) / static_cast<float>(steps));
    }
    addRow(rings.size() - 1, 0);
    return patch;
}

Patch MakeBall(const Piece& piece, float detail)
{
    const float around = 2 * PI * std::max({piece.size.x, piece.size.y, piece.size.z});
    const size_t sides = std::clamp<size_t>(static_cast<size_t>(around / (detail * 0.55f)), 8, 20),
                 rows = sides * 3 / 5;
    Patch patch = {&piece, rows + 1, sides + 1};
    for (size_t r = 0; r <= rows; ++r)
    {
        const float slope = PI * static_cast<float>(r) / static_cast<float>(rows);
        for (size_t c = 0; c <= sides; ++c)
        {
            const float angle = 2 * PI * static_cast<float>(c) / static_cast<float>(sides) - PI / 2;
            const Vec3 out = {std::sin(slope) * std::cos(angle), std::sin(slope) * std::sin(angle), -std::cos(slope)};
            const Vec3 steep = {out.x / piece.size.x, out.y / piece.size.y, out.z / piece.size.z};
            Corner corner = {piece.rings[0].centre + out * piece.size, Unit(steep)};
            corner.along = static_cast<float>(r) / static_cast<float>(rows);
            patch.corners.push_back(corner);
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
    int number = 0;
    for (const Vec3& face :
         {Vec3{1, 0, 0}, Vec3{-1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, -1, 0}, Vec3{0, 0, 1}, Vec3{0, 0, -1}})
    {
        const Vec3 up = face.z != 0 ? Vec3{0, 1, 0} : Vec3{0, 0, 1}, right = Vec3Cross(up, face);
        // Finer than it must be, so that shadows find their places.
        constexpr size_t STEPS = 4;
        Patch patch = {&piece, STEPS + 1, STEPS + 1};
        for (size_t r = 0; r <= STEPS; ++r)
            for (size_t c = 0; c <= STEPS; ++c)
            {
                const Vec3 at = face + right * (2 * static_cast<float>(c) / STEPS - 1) +
                                up * (2 * static_cast<float>(r) / STEPS - 1);
                const Vec3 low = corner(at.x, at.y, -1), high = corner(at.x, at.y, 1);
                Corner one = {Mix(low, high, (at.z + 1) / 2), {}};
                one.along = (at.z + 1) / 2;
                patch.corners.push_back(one);
            }
        Vec3 normal = Unit(Vec3Cross(patch.At(0, STEPS).position - patch.At(0, 0).position,
                                     patch.At(STEPS, 0).position - patch.At(0, 0).position));
        if (Vec3Dot(normal, face) < 0)
            normal = -normal;
        for (Corner& one : patch.corners)
            one.normal = normal;
        patch.twin = number == 0 ? 5 : number == 1 ? 7 : 6;     // left and right change places
        ++number;
        patches.push_back(patch);
    }
}

// How much of the sky reaches a place.
float LightAt(const Body& body, const Piece& piece, const Corner& at, float hand)
{
    if (piece.form == Form::LEAF || piece.form == Form::SHEET)     // light shines through them
        return 1;
    float hidden = 0;
    for (const float far : {0.35f, 0.8f, 1.7f})
    {
        const float reach = far * hand;
        const float free = std::clamp(body.DistanceToShade(at.position + at.normal * reach, piece), 0.0f, reach);
        hidden += 0.28f * (1 - free / reach);
    }
    return 1 - hidden;
}

std::vector<Patch> MakePatches(const Part& part, const Body& body, float detail)
{
    std::vector<Patch> patches;
    for (const Piece& piece : part.pieces)
        if (piece.form == Form::BOX)
            AddBox(piece, patches);
        else
            patches.push_back(piece.form == Form::BALL    ? MakeBall(piece, detail)
                              : piece.form == Form::LEAF  ? MakeLeaf(piece)
                              : piece.form == Form::SHEET ? MakeHanging(piece, detail)
                                                          : MakeTube(piece, detail));
    for (Patch& patch : patches)
    {
        const Piece& piece = *patch.piece;
        patch.FindTurn();
        for (Corner& corner : patch.corners)
        {
            const Vec3 place = corner.position;
            if (piece.melt && !corner.isInner && !corner.seam.seam)
            {
                corner.isHidden = body.IsInside(place, piece);
                corner.position = body.MoveToSurface(place, piece);
                corner.normal = body.NormalAt(corner.position, piece);
            }
            if (piece.form != Form::SHEET)
                corner.bones = body.BonesAt(corner.position, piece);
            corner.drawn = corner.position;
            if (corner.isHidden)
            {
                const Vec3 below = corner.position - corner.normal * (0.07f * detail);
                corner.drawn = Length(place - corner.position) < detail ? below : place;
            }
        }
        if (piece.form != Form::BOX)
            patch.twin = 1;
        patch.Measure();
    }
    return patches;
}

// --- The picture ---

// Rows of rectangles, the highest first. False when they don't fit at so many texels a unit.
bool Arrange(std::vector<Patch*>& patches, float density, const Picture& picture)
{
    uint32_t x = 0, y = 0, rowHeight = 0;
    for (Patch* patch : patches)
    {
        const float fineness = density * (patch->piece->focus > 0 ? patch->piece->focus : 1);
        patch->w = std::max(4u, static_cast<uint32_t>(patch->width * fineness) + 2);
        patch->h = std::max(4u, static_cast<uint32_t>(patch->height * fineness) + 2);
        if (x + patch->w > picture.width)
        {
            x = 0;
            y += rowHeight;
            rowHeight = 0;
        }
        if (patch->w > picture.width || y + patch->h > picture.height)
            return false;
        patch->x = x;
        patch->y = y;
        x += patch->w;
        rowHeight = std::max(rowHeight, patch->h);
    }
    return true;
}

void ArrangeAll(std::vector<Patch*>& patches, const Picture& picture)
{
    std::vector<Patch*> own;
    for (Patch* patch : patches)
        if (!patch->piece->isMirrored)
            own.push_back(patch);
    std::ranges::stable_sort(own, std::greater(), &Patch::height);
    float density = 10;
    while (density > 0.0001f && !Arrange(own, density, picture))
        density *= 0.97f;
    for (size_t i = 0; i < patches.size(); ++i)
        if (Patch& patch = *patches[i]; patch.piece->isMirrored)
        {
            const Patch& original = *patches[i - static_cast<size_t>(patch.twin)];
            patch.x = original.x, patch.y = original.y, patch.w = original.w, patch.h = original.h;
        }
}

// From 0 to 1, in soft spots one unit wide.
float Spots(const Vec3& at)
{
    const Vec3 cell = {std::floor(at.x), std::floor(at.y), std::floor(at.z)}, part = at - cell;
    float sum = 0;
    for (int i = 0; i < 8; ++i)
    {
        const Vec3 corner = cell + Vec3{float(i & 1), float(i >> 1 & 1), float(i >> 2)};
        const auto number = [](float part) { return static_cast<uint32_t>(static_cast<int>(part)); };
        const uint32_t key = HashKey32(HashKey32(HashKey32(number(corner.x)) + number(corner.y)) + number(corner.z));
        const float value = static_cast<float>(key >> 8 & 0xFF) / 0xFF;
        sum += value * (i & 1 ? Soft(part.x) : 1 - Soft(part.x)) * (i & 2 ? Soft(part.y) : 1 - Soft(part.y)) *
               (i & 4 ? Soft(part.z) : 1 - Soft(part.z));
    }
    return sum;
}

class Painter
{
public:
    Painter(const Part& part, const ShapeOptions& options) : m_part(part), m_options(options) {}

    struct Pixel
    {
        Color color;
        float mask;
    };
    // Edges are as soft as a texel is large.
    Pixel ColorAt(const Corner& at, const Piece& piece, float around, float texel) const
    {
        Pixel pixel = {piece.paint.color, MaskOf(piece.paint)};
        const auto lay = [&](const Paint& paint, float cover)
        {
            cover = std::clamp(cover, 0.0f, 1.0f);
            pixel.color = ::Mix(pixel.color, paint.color, cover);
            pixel.mask = std::lerp(pixel.mask, MaskOf(paint), cover);
        };
        if (piece.dapple)
        {
            // Large ones, and small ones between them.
            const Vec3 place = at.position * (1 / piece.dappleSize);
            const float spot = 0.65f * Spots(place) + 0.35f * Spots(place * 2.3f + Vec3{9, 5, 2});
            lay(*piece.dapple, (spot - (0.78f - 0.56f * piece.dappleShare)) * 7 + 0.5f);
        }
        const float length = std::max(LengthOf(piece), texel);
        for (const Trim& trim : piece.trims)
            lay(trim.paint, std::min(at.along - trim.from, trim.to - at.along) * length / texel + 0.5f);
        for (const Spot& spot : m_part.spots)
        {
            const Vec3 from = at.position - spot.centre;
            const float out = Length({from.x / spot.size.x, from.y / spot.size.y, from.z / spot.size.z});
            const float soft = std::max(texel / std::min({spot.size.x, spot.size.y, spot.size.z}), spot.soft);
            lay(spot.paint, (1 - out) / soft + 0.5f);
        }
        pixel.color = Shade(pixel.color, BrightnessAt(at, piece, around), at, piece.paint.dye == Dye::SKIN);
        return pixel;
    }

    // Of the surface itself, before any light of the scene: 1 is the plain colour.
    float BrightnessAt(const Corner& at, const Piece& piece, float around) const
    {
        const float hand = std::max(m_options.modelHeight / 12, 3.0f);
        float bright = 0.94f + 0.12f * Spots(at.position * (1 / hand)) + 0.09f * at.normal.z;
        if (piece.foldCount > 0)
        {
            // Broad strokes, none as long or as deep as the other.
            const float wave = around * piece.foldCount + 0.3f * std::sin(at.along * 2.6f + around * 17);
            const float stroke = std::abs(wave - std::floor(wave) - 0.5f) * 2;
            const float deep = 0.65f + 0.35f * std::sin(std::floor(wave) * 2.4f);
            bright += piece.foldDepth * (Soft(stroke) - 0.55f) * deep * (0.3f + 0.7f * at.along);
        }
        if (piece.cellDepth > 0)
        {
            const float row = at.along * piece.cellRows, down = std::floor(row);
            const float column = around * piece.cellColumns + (static_cast<int>(down) & 1 ? 0.5f : 0.0f),
                        right = std::floor(column);
            const auto joint = [](float part, float count)
            { return count > 1 ? Soft(1 - 9 * std::min(part, 1 - part)) : 0; };
            const float edge = std::max(joint(row - down, piece.cellRows), joint(column - right, piece.cellColumns));
            const float own = Spots({down * 3.1f + 0.5f, right * 5.3f + 0.5f, piece.cellRows});
            bright += piece.cellDepth * ((own - 0.5f) * (1 - edge) - 0.75f * edge);
        }
        return bright;
    }
    float DarknessAt(const Corner& at) const
    {
        const float low = std::clamp(1 - at.position.z / m_options.modelHeight, 0.0f, 1.0f);
        return std::clamp(1 - at.light, 0.0f, 0.62f) + 0.14f * low;
    }

private:
    float MaskOf(const Paint& paint) const { return paint.dye == m_options.dye ? 1.0f : 0.0f; }
    static float LengthOf(const Piece& piece)
    {
        float length = 0;
        for (size_t i = 1; i < piece.rings.size(); ++i)
            length += Length(piece.rings[i].centre - piece.rings[i - 1].centre);
        return length > 0 ? length : 2 * piece.size.z;
    }
    Color Shade(const Color& color, float bright, const Corner& at, bool isSkin) const
    {
        constexpr Color WARM = {0.66f, 0.48f, 0.45f};     // light shines through skin
        const Color& shade = isSkin ? WARM : m_options.shade;
        const Color lit = Brighten(color, bright);
        return ::Mix(lit, {lit.red * shade.red, lit.green * shade.green, lit.blue * shade.blue}, DarknessAt(at));
    }

    const Part& m_part;
    const ShapeOptions& m_options;
};

// Where a part of the picture shows the patch, both from 0 to 1: pieces with a focus are larger in the middle.
float Focused(float part)
{
    const float out = 2 * part - 1;
    return (out * (0.5f + 0.5f * out * out) + 1) / 2;
}
float Unfocused(float part)
{
    float low = 0, high = 1;
    for (int i = 0; i < 20; ++i)
    {
        const float middle = (low + high) / 2;
        (Focused(middle) < part ? low : high) = middle;
    }
    return low;
}

// Half a texel inside, so that neighbours don't show.
float PlaceIn(uint32_t texel, uint32_t size, size_t count, const Piece& piece)
{
    const float part = std::clamp((static_cast<float>(texel) - 0.5f) / static_cast<float>(size - 2), 0.0f, 1.0f);
    return (piece.focus > 0 ? Focused(part) : part) * static_cast<float>(count - 1);
}

// The light on every second pixel, each way.
class LightMap
{
public:
    LightMap(const Patch& patch, const Body& body, float hand)
        : m_columns(patch.w / 2 + 2), m_lights(size_t{patch.h / 2 + 2} * m_columns)
    {
        for (size_t i = 0; i < m_lights.size(); ++i)
            m_lights[i] = LightAt(
                body, *patch.piece,
                patch.Between(PlaceIn(static_cast<uint32_t>(i / m_columns) * 2, patch.h, patch.rows, *patch.piece),
                              PlaceIn(static_cast<uint32_t>(i % m_columns) * 2, patch.w, patch.columns, *patch.piece)),
                hand);
    }
    float At(uint32_t x, uint32_t y) const
    {
        const auto light = [&](uint32_t right, uint32_t down)
        { return m_lights[size_t{(y + down) / 2} * m_columns + (x + right) / 2]; };
        return (light(0, 0) + light(1, 0) + light(0, 1) + light(1, 1)) / 4;
    }

private:
    size_t m_columns;
    std::vector<float> m_lights;
};

void PaintPatch(const Patch& patch, const Painter& painter, const Body& body, float hand, Picture& picture)
{
    const float texel = patch.height / static_cast<float>(patch.h - 2);
    const LightMap lights(patch, body, hand);
    for (uint32_t y = 0; y < patch.h; ++y)
        for (uint32_t x = 0; x < patch.w; ++x)
        {
            const float column = PlaceIn(x, patch.w, patch.columns, *patch.piece);
            Corner at = patch.Between(PlaceIn(y, patch.h, patch.rows, *patch.piece), column);
            at.light = lights.At(x, y);
            const Painter::Pixel pixel =
                painter.ColorAt(at, *patch.piece, column / static_cast<float>(patch.columns - 1), texel);
            const size_t place = size_t{patch.y + y} * picture.width + patch.x + x;
            picture.pixels[place] = ToArgb(pixel.color);
            picture.mask[place] = static_cast<uint8_t>(pixel.mask * 255 + 0.5f);
        }
}

// Smaller levels mix neighbours: what nobody painted takes their colour.
void FillGaps(Picture& picture)
{
    const uint32_t width = picture.width;
    for (int pass = 0; pass < 6; ++pass)
    {
        const std::vector<uint32_t> before = picture.pixels;
        for (size_t i = 0; i < before.size(); ++i)
        {
            if (before[i] >> 24)
                continue;
            for (const size_t next : {i - 1, i + 1, i - width, i + width})
                if (next < before.size() && before[next] >> 24)
                {
                    picture.pixels[i] = before[next];
                    picture.mask[i] = picture.mask[next];
                    break;
                }
        }
    }
    for (uint32_t& pixel : picture.pixels)
        pixel = pixel >> 24 ? pixel : 0xFF706860;
}

// --- Meshes ---

Sheet MakeSheetOf(const Patch& patch, const auto& uvOf)
{
    std::vector<Vec3> places;
    std::vector<Vec2> uvs;
    std::vector<BoneNumbers> rowBones;
    for (size_t row = 0; row < patch.rows; ++row)
    {
        rowBones.push_back(patch.At(row, 0).bones);
        for (size_t column = 0; column < patch.columns; ++column)
        {
            places.push_back(patch.At(row, column).position);
            uvs.push_back(uvOf(patch, row, column));
        }
    }
    return MakeSheet(places, uvs, rowBones, static_cast<uint32_t>(patch.columns));
}

Mesh MakeMesh(const std::vector<const Patch*>& patches, const auto& uvOf)
{
    // Vertices stand in the order of the bones that they follow.
    struct Place
    {
        const Patch* patch;
        size_t row, column;
        auto operator<=>(const Place&) const = default;
    };
    const auto isHidden = [](const Place& place)
    {
        const Patch& patch = *place.patch;
        return patch.At(place.row, place.column).isHidden && patch.At(place.row + 1, place.column).isHidden &&
               patch.At(place.row, place.column + 1).isHidden && patch.At(place.row + 1, place.column + 1).isHidden;
    };
    std::vector<Place> squares;
    std::map<Place, uint32_t> numbers;
    for (const Patch* patch : patches)
        for (size_t r = 0; r + 1 < patch->rows; ++r)
            for (size_t c = 0; c + 1 < patch->columns; ++c)
                if (const Place square = {patch, r, c}; !isHidden(square))
                {
                    squares.push_back(square);
                    for (const size_t down : {0, 1})
                        for (const size_t right : {0, 1})
                            numbers[{patch, r + down, c + right}] = 0;
                }
    std::map<BoneNumbers, std::vector<Place>> ranges;
    for (const auto& [place, number] : numbers)
        ranges[place.patch->At(place.row, place.column).bones].push_back(place);

    Mesh mesh;
    for (const auto& [bones, places] : ranges)
    {
        for (const Place& place : places)
        {
            const Corner& corner = place.patch->At(place.row, place.column);
            numbers[place] = static_cast<uint32_t>(mesh.vertices.size());
            mesh.vertices.push_back(
                {corner.drawn, corner.normal, uvOf(*place.patch, place.row, place.column), corner.seam});
        }
        mesh.ranges.push_back({bones, static_cast<uint16_t>(places.size())});
    }

    const auto addTriangle = [&mesh](const Patch& patch, uint32_t a, uint32_t b, uint32_t c)
    {
        const auto& v = mesh.vertices;
        const Vec3 face = Vec3Cross(v[b].position - v[a].position, v[c].position - v[a].position);
        if (Vec3LengthSquared(face) < 1e-6f)
            return;
        if (patch.turnsOutward)     // seen from outside, with z turned round
            std::swap(b, c);
        for (const uint32_t index : {a, b, c})
            mesh.indices.push_back(static_cast<uint16_t>(index));
    };
    for (const Place& square : squares)
    {
        const auto number = [&](size_t down, size_t right) {
            return numbers[{square.patch, square.row + down, square.column + right}];
        };
        addTriangle(*square.patch, number(0, 0), number(1, 0), number(0, 1));
        addTriangle(*square.patch, number(0, 1), number(1, 0), number(1, 1));
    }
    return mesh;
}
}

Sheet MakeSheet(std::span<const Vec3> places, std::span<const Vec2> uvs, std::span<const BoneNumbers> rowBones,
                uint32_t columns)
{
    Sheet sheet = {{}, columns};
    Mesh& mesh = sheet.mesh;
    for (size_t i = 0; i < places.size(); ++i)
        mesh.vertices.push_back({places[i], {0, -1, 0}, uvs[i]});
    for (const BoneNumbers& bones : rowBones)
        if (!mesh.ranges.empty() && mesh.ranges.back().bones == bones)
            mesh.ranges.back().count = static_cast<uint16_t>(mesh.ranges.back().count + columns);
        else
            mesh.ranges.push_back({bones, static_cast<uint16_t>(columns)});
    for (uint32_t row = 0; row + 1 < rowBones.size(); ++row)
        for (uint32_t column = 0; column + 1 < columns; ++column)
        {
            const uint32_t first = row * columns + column, below = first + columns;
            for (const uint32_t corner : {first, below, first + 1, first + 1, below, below + 1})
                mesh.indices.push_back(static_cast<uint16_t>(corner));
        }
    return sheet;
}

Color SkinColorAt(const Color& skin, float part)
{
    const Color dark = {skin.red * 0.42f, skin.green * 0.28f, skin.blue * 0.26f};
    return ::Mix(dark, Brighten(skin, 1.06f), part);
}

Shape MakeShape(const Part& part, const ShapeOptions& options)
{
    const float detail = options.detail > 0 ? options.detail : options.modelHeight / 20;
    const Body body(part.pieces, detail);
    const float hand = options.modelHeight / 14;
    std::vector<Patch> patches = MakePatches(part, body, detail);
    std::vector<Patch*> painted;
    std::vector<const Patch*> bare;
    std::vector<std::vector<const Patch*>> solid(1);     // by their group
    for (Patch& patch : patches)
        if (options.skinApart && patch.piece->paint.dye == Dye::SKIN)
            bare.push_back(&patch);
        else
            painted.push_back(&patch);

    Shape shape;
    Picture& picture = shape.picture;
    picture.width = options.width;
    picture.height = options.height;
    picture.pixels.assign(size_t{picture.width} * picture.height, 0);
    picture.mask.assign(picture.pixels.size(), 0);
    ArrangeAll(painted, picture);
    const Painter painter(part, options);
    for (const Patch* patch : painted)
        if (!patch->piece->isMirrored)
            PaintPatch(*patch, painter, body, hand, picture);
    FillGaps(picture);

    const auto placeOf = [](const Piece& piece, uint32_t start, uint32_t size, size_t number, size_t count)
    {
        const float along = static_cast<float>(number) / static_cast<float>(count - 1);
        const float part = piece.focus > 0 ? Unfocused(along) : along;
        return static_cast<float>(start + 1) + part * static_cast<float>(size - 2);
    };
    const auto uvOf = [&](const Patch& patch, size_t row, size_t column)
    {
        const size_t across = patch.piece->isMirrored ? patch.columns - 1 - column : column;
        return Vec2{placeOf(*patch.piece, patch.x, patch.w, across, patch.columns),
                    placeOf(*patch.piece, patch.y, patch.h, row, patch.rows)};
    };
    for (const Patch* patch : painted)
        if (patch->piece->form == Form::SHEET)
            shape.sheets.push_back(MakeSheetOf(*patch, uvOf));
        else
        {
            solid.resize(std::max<size_t>(solid.size(), patch->piece->group + 1));
            solid[patch->piece->group].push_back(patch);
        }
    shape.mesh = MakeMesh(solid[0], uvOf);
    for (size_t group = 1; group < solid.size(); ++group)
        shape.groups.push_back(MakeMesh(solid[group], uvOf));
    shape.skin = MakeMesh(bare,
                          [&](const Patch& patch, size_t row, size_t column)
                          {
                              Corner corner = patch.At(row, column);
                              corner.light = LightAt(body, *patch.piece, corner, hand);
                              const float light = painter.BrightnessAt(corner, *patch.piece, 0) - 0.06f -
                                                  0.9f * painter.DarknessAt(corner);
                              return Vec2{std::clamp(light, 0.02f, 0.98f), 0};
                          });
    return shape;
}
