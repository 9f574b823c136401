#include "Solid.h"

#include <cmath>
#include <limits>

namespace
{
constexpr size_t MOST_BONES = 64;

float Blend(float a, float b, float width)
{
    const float near = std::max(width - std::abs(a - b), 0.0f) / std::max(width, 1e-6f);
    return std::min(a, b) - near * near * width / 4;
}

// To an ellipsoid around 0; nearly right outside, and exact on its surface.
float EllipsoidDistance(const Vec3& from, const Vec3& radius)
{
    const Vec3 part = {from.x / radius.x, from.y / radius.y, from.z / radius.z};
    const Vec3 steep = {part.x / radius.x, part.y / radius.y, part.z / radius.z};
    const float far = Length(part), slope = Length(steep);
    return slope > 1e-6f ? far * (far - 1) / slope : -std::min({radius.x, radius.y, radius.z});
}

// Cloth that hangs over both legs would tear where one of them is raised, so its bones count by their shares.
bool IsBetweenLegs(const Piece& piece)
{
    return std::ranges::any_of(piece.rings, [](const Ring& ring) { return ring.bones[0] != ring.bones[2]; });
}

// Through b and c, as smooth as a hand draws.
template <typename Value>
Value Curve(const Value& a, const Value& b, const Value& c, const Value& d, float t)
{
    const float t2 = t * t, t3 = t2 * t;
    return (b * 2.0f + (c - a) * t + (a * 2.0f - b * 5.0f + c * 4.0f - d) * t2 + (b * 3.0f - a - c * 3.0f + d) * t3) *
           0.5f;
}
}

float Length(const Vec3& v)
{
    return std::sqrt(Vec3LengthSquared(v));
}

Vec3 Unit(const Vec3& v)
{
    const float length = Length(v);
    return length > 1e-9f ? v / length : Vec3{0, 0, 1};
}

std::vector<Section> MakeSections(const Piece& piece, float detail)
{
    const std::vector<Ring>& rings = piece.rings;
    std::vector<Section> sections;
    const auto ring = [&](size_t i, int by) -> const Ring&
    {
        return rings[static_cast<size_t>(
            std::clamp<int>(static_cast<int>(i) + by, 0, static_cast<int>(rings.size()) - 1))];
    };
    for (size_t i = 0; i + 1 < rings.size(); ++i)
    {
        const float length = Length(rings[i + 1].centre - rings[i].centre);
        const int steps = piece.melt ? std::clamp(static_cast<int>(std::ceil(length / detail)), 1, 6) : 1;
        for (int step = 0; step < steps; ++step)
        {
            const float t = static_cast<float>(step) / static_cast<float>(steps);
            Section section = {};
            section.centre = Curve(ring(i, -1).centre, ring(i, 0).centre, ring(i, 1).centre, ring(i, 2).centre, t);
            for (size_t side = 0; side < 3; ++side)
                section.radius[side] = std::max(Curve(ring(i, -1).radius[side], ring(i, 0).radius[side],
                                                      ring(i, 1).radius[side], ring(i, 2).radius[side], t),
                                                0.05f);
            section.place = static_cast<float>(i) + t;
            sections.push_back(section);
        }
    }
    sections.push_back({rings.back().centre, {}, {}, rings.back().radius, static_cast<float>(rings.size() - 1)});

    const Vec3 whole = Unit(rings.back().centre - rings.front().centre);
    const Vec3 reference = std::abs(whole.x) > 0.8f ? Vec3{0, 1, 0} : Vec3{1, 0, 0};
    for (size_t i = 0; i < sections.size(); ++i)
    {
        const Vec3 along = Unit(sections[std::min(i + 1, sections.size() - 1)].centre - sections[i ? i - 1 : 0].centre);
        Section& section = sections[i];
        section.side = Unit(reference - along * Vec3Dot(along, reference));
        section.front = Vec3Cross(along, section.side);
        // The first one looks forward or up, and the others as it does.
        const Vec3 like = i ? sections[i - 1].front : Vec3{0, 1, 0.5f};
        if (Vec3Dot(section.front, like) < 0)
            section.front = -section.front;
    }
    return sections;
}

Solid::Solid(const Piece& piece, float detail) : m_piece(piece), m_centre(piece.rings[0].centre), m_reach(0)
{
    for (const Ring& ring : piece.rings)
        for (const BoneNumbers& place : ring.bones)
            for (const uint8_t bone : place)
                m_bones.set(bone);
    if (piece.form == Form::BALL || piece.form == Form::BOX)
    {
        m_reach = piece.form == Form::BOX ? Length(piece.size) : std::max({piece.size.x, piece.size.y, piece.size.z});
        return;
    }
    m_sections = MakeSections(piece, detail);
    m_centre = (m_sections.front().centre + m_sections.back().centre) * 0.5f;
    for (const Section& section : m_sections)
        m_reach = std::max(m_reach, Length(section.centre - m_centre) +
                                        std::max({section.radius[0], section.radius[1], section.radius[2]}) * 1.1f);
}

float Solid::DistanceTo(const Vec3& at) const
{
    const float away = Length(at - m_centre) - m_reach;
    if (away > m_reach)
        return away;
    const Vec3 from = at - m_piece.rings[0].centre;
    if (m_piece.form == Form::BALL)
        return EllipsoidDistance(from, m_piece.size);
    if (m_piece.form == Form::BOX)
    {
        const Vec3 size = m_piece.size;
        const Vec3 out = {std::abs(from.x) - size.x * (1 - m_piece.taper * (from.z / size.z + 1) / 2),
                          std::abs(from.y) - size.y, std::abs(from.z) - size.z};
        const Vec3 outside = {std::max(out.x, 0.0f), std::max(out.y, 0.0f), std::max(out.z, 0.0f)};
        return Length(outside) + std::min(std::max({out.x, out.y, out.z}), 0.0f);
    }
    return DistanceAlong(at, nullptr);
}

float Solid::DistanceAlong(const Vec3& at, float* place) const
{
    float least = std::numeric_limits<float>::max();
    for (size_t i = 1; i < m_sections.size(); ++i)
    {
        const Section &a = m_sections[i - 1], &b = m_sections[i];
        const Vec3 along = b.centre - a.centre;
        const float part = Vec3Dot(at - a.centre, along) / std::max(Vec3LengthSquared(along), 1e-6f);
        const float t = std::clamp(part, 0.0f, 1.0f);
        const Vec3 out = at - a.centre - along * t;
        const Vec3 front = a.front + (b.front - a.front) * t, side = a.side + (b.side - a.side) * t;
        const float forward = Vec3Dot(out, front);
        const float wide = std::lerp(a.radius[0], b.radius[0], t),
                    deep = std::lerp(a.RadiusTo(forward), b.RadiusTo(forward), t);
        const float beyond = (part - t) * Length(along);     // its end
        float distance;
        if (m_piece.form == Form::SKIRT)
        {
            distance = EllipsoidDistance({Vec3Dot(out, side), forward, 0}, {wide, deep, 1});
            if (beyond != 0)
                distance = std::hypot(std::max(distance, 0.0f), beyond);
        }
        else
            distance =
                EllipsoidDistance({Vec3Dot(out, side), forward, beyond}, {wide, deep, std::min(wide, deep) * 0.6f});
        if (distance < least)
        {
            least = distance;
            if (place)
                *place = a.place + (b.place - a.place) * t;
        }
    }
    return least;
}

void Solid::AddBones(const Vec3& at, float share, std::span<float> shares) const
{
    const std::vector<Ring>& rings = m_piece.rings;
    float place = 0;
    if (rings.size() > 1)
        DistanceAlong(at, &place);
    const auto add = [&](size_t index, float part)
    {
        const Ring& ring = rings[std::min(index, rings.size() - 1)];
        const float right = ring.bones[0] == ring.bones[2]
                                ? 0
                                : std::clamp((at.x - ring.centre.x) / (0.8f * ring.radius[0]), -1.0f, 1.0f);
        for (const auto& [bones, weight] :
             {std::pair(&ring.bones[0], (1 - right) / 2), std::pair(&ring.bones[2], (1 + right) / 2)})
            for (const uint8_t bone : *bones)
                shares[bone] += part * weight / static_cast<float>(bones->size());
    };
    if (IsBetweenLegs(m_piece))
        place = std::round(2 * place) / 2;     // else there would be too many groups
    const auto first = static_cast<size_t>(place);
    const float rest = place - static_cast<float>(first);
    add(first, share * (1 - rest));
    add(first + 1, share * rest);
}

Body::Body(std::span<const Piece> pieces, float detail) : m_detail(detail)
{
    m_solids.reserve(pieces.size());
    for (const Piece& piece : pieces)
        m_solids.emplace_back(piece, detail);
}

float Body::DistanceToShade(const Vec3& at, const Piece& piece) const
{
    const auto own = std::ranges::find(m_solids, &piece, [](const Solid& solid) { return &solid.Of(); });
    float least = std::numeric_limits<float>::max();
    for (const Solid& solid : m_solids)
        if (own == m_solids.end() || (solid.Bones() & own->Bones()).any())
            least = std::min(least, solid.DistanceTo(at));
    return least;
}

float Body::DistanceTo(const Vec3& at, const Piece& piece) const
{
    if (piece.melt)
        return GroupDistance(at, piece.melt, piece.meltWidth);
    for (const Solid& solid : m_solids)
        if (&solid.Of() == &piece)
            return solid.DistanceTo(at);
    return 0;
}

float Body::GroupDistance(const Vec3& at, uint32_t melt, float width) const
{
    float distance = std::numeric_limits<float>::max();
    for (const Solid& solid : m_solids)
        if (solid.Of().melt == melt)
            distance = Blend(solid.DistanceTo(at), distance, width);
    return distance;
}

Vec3 Body::NormalAt(const Vec3& at, const Piece& piece) const
{
    const float step = m_detail * 0.06f;
    Vec3 sum = {};
    for (const Vec3& way : {Vec3{1, -1, -1}, Vec3{-1, -1, 1}, Vec3{-1, 1, -1}, Vec3{1, 1, 1}})
        sum += way * DistanceTo(at + way * step, piece);
    return Unit(sum);
}

Vec3 Body::MoveToSurface(Vec3 at, const Piece& piece) const
{
    for (int i = 0; i < 7; ++i)
    {
        const float distance = DistanceTo(at, piece);
        if (std::abs(distance) < m_detail * 0.004f)
            break;
        at -= NormalAt(at, piece) * (distance * 0.85f);
    }
    return at;
}

bool Body::IsInside(const Vec3& at, const Piece& piece) const
{
    for (const Solid& solid : m_solids)
        if (piece.melt && &solid.Of() != &piece && solid.Of().melt == piece.melt &&
            solid.DistanceTo(at) < -0.6f * piece.meltWidth - m_detail * 0.15f)
            return true;
    return false;
}

namespace
{
// A group follows the mean of its four bones: whoever has more of the share stands in it more than once.
BoneNumbers InQuarters(std::span<const float> shares, float sum)
{
    constexpr size_t MOST = 4;
    BoneNumbers bones;
    for (size_t place = 0; place < MOST; ++place)
    {
        const auto rest = [&](size_t bone)
        { return shares[bone] / sum * MOST - static_cast<float>(std::ranges::count(bones, bone)); };
        size_t most = 0;
        for (size_t bone = 1; bone < shares.size(); ++bone)
            if (rest(bone) > rest(most))
                most = bone;
        bones.push_back(static_cast<uint8_t>(most));
    }
    std::ranges::sort(bones);
    return bones;
}
}

BoneNumbers Body::BonesAt(const Vec3& at, const Piece& piece) const
{
    std::array<float, MOST_BONES> shares = {};
    float nearest = std::numeric_limits<float>::max();
    std::vector<std::pair<const Solid*, float>> near;
    for (const Solid& solid : m_solids)
        if (&solid.Of() == &piece || (piece.melt && solid.Of().melt == piece.melt))
        {
            near.push_back({&solid, solid.DistanceTo(at)});
            nearest = std::min(nearest, near.back().second);
        }
    const float width = std::max(piece.meltWidth * 1.5f, m_detail * 0.1f);
    for (const auto& [solid, distance] : near)
        if (const float share = 1 - (distance - nearest) / width; share > 0)
            solid->AddBones(at, share * share, shares);

    float sum = 0;
    for (const float share : shares)
        sum += share;
    if (IsBetweenLegs(piece))
        return InQuarters(shares, sum);
    std::vector<std::pair<float, uint8_t>> order;
    for (size_t bone = 0; bone < shares.size(); ++bone)
        if (shares[bone] > sum * 0.2f)
            order.push_back({-shares[bone], static_cast<uint8_t>(bone)});
    std::ranges::sort(order);
    order.resize(std::min<size_t>(order.size(), 4));
    BoneNumbers bones;
    for (const auto& [share, bone] : order)
        bones.push_back(bone);
    std::ranges::sort(bones);
    return bones;
}
