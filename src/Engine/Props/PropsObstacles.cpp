// What of the props can't be walked through, as outlines on the ground.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Props/PropsInt.h"
#include "Model/ModelCollision.h"

#include <cmath>
#include <unordered_map>

namespace
{
constexpr float STRAIGHT = 2;     // a point that lies closer to the line past it is left out

// Rounding counts on it, wherever a prop stands.
constexpr float FURTHEST_POINT = 100'000;

// Links have numbers of 16 bits. The upper half belongs to the lines that a map has beside its props.
constexpr uint32_t MOST_LINKS = 0x7FFF;

// What the collision file of a model tells, read once for all props that look like it.
struct ModelWalls
{
    std::vector<ModelOutlinePoint> outline;
    float radius = 0;
};

bool IsSound(std::span<const ModelOutlinePoint> outline)
{
    return std::ranges::all_of(outline,
                               [](const ModelOutlinePoint& point)
                               {
                                   const Vec3& p = point.position;
                                   return std::abs(p.x) <= FURTHEST_POINT && std::abs(p.y) <= FURTHEST_POINT &&
                                          std::abs(p.z) <= FURTHEST_POINT;
                               });
}

float DistanceToLine(const Vec3& point, const Vec3& from, const Vec3& to)
{
    const Vec2 way = {to.x - from.x, to.y - from.y}, away = {point.x - from.x, point.y - from.y};
    const float length = std::sqrt(Vec2LengthSquared(way));
    return length > 0 ? std::abs(Vec2Cross(way, away)) / length : std::sqrt(Vec2LengthSquared(away));
}

bool IsNeedless(const ModelOutlinePoint& start, const ModelOutlinePoint& point, const ModelOutlinePoint& next)
{
    return point.flags == start.flags && point.part == start.part && point.link == start.link &&
           DistanceToLine(point.position, start.position, next.position) < STRAIGHT;
}

std::vector<ModelOutlinePoint> Straighten(std::span<const ModelOutlinePoint> outline)
{
    std::vector<ModelOutlinePoint> corners;
    for (size_t i = 0; i < outline.size();)
    {
        const ModelOutlinePoint& corner = corners.emplace_back(outline[i++]);
        if (!(corner.flags & (MODEL_OUTLINE_BREAK | MODEL_OUTLINE_END)))
            while (i + 1 < outline.size() && IsNeedless(corner, outline[i], outline[i + 1]))
                ++i;
    }
    return corners;
}

float RadiusOf(std::span<const ModelExtent> extents)
{
    if (extents.empty())
        return 0;
    const auto body = std::ranges::find(extents, uint32_t{MODEL_CYLINDER_BODY}, &ModelExtent::kind);
    const float radius = (body != extents.end() ? *body : extents.back()).cylinder.radius;
    return radius >= 0 && radius <= FURTHEST_POINT ? radius : 0;
}

ModelWalls ReadWalls(const char16_t* model, ModelCollisionReader& reader)
{
    if (const FileId file = FileNameToId(model); file != FILE_ID_NONE && !FileArchiveFindStream(nullptr, file, 0))
        LogPrint(LOG_FAILURE, "Prop FileExists: %08x", static_cast<uint32_t>(file));
    const ModelFileInfo info = reader.ReadFileInfo(model);
    ModelWalls walls = {.radius = RadiusOf(info.extents)};
    if (IsSound(info.outline))
        walls.outline = Straighten(info.outline);
    return walls;
}

class Builder
{
public:
    explicit Builder(PropObstacles& out) : m_out(out) {}

    void Add(uint16_t number, PropExpanded& prop)
    {
        const ModelWalls& walls = WallsOf(prop.model);
        prop.stored.radius = prop.stored.scale * walls.radius;

        std::vector<PropObstacle>& outlines = m_out.outlines;
        for (const Vec2& point : prop.footprint)
            outlines.push_back({.position = {point.x, point.y, 0}});
        if (!prop.footprint.empty())
            outlines.back().flags = PATH_SOURCE_LAST;
        if (!(prop.stored.flags & MAP_PROP_NO_OBSTACLE))
            AddOutline(number, prop.stored, walls.outline);
    }

    bool IsTooMuch() const
    {
        constexpr size_t MOST_CORNERS = 1 << 20;     // thousands of props may name a model with as many
        return m_reader.IsTooMuch() || m_out.outlines.size() + m_ofParts.size() > MOST_CORNERS;
    }

    void Finish()
    {
        std::vector<PropObstacle>& outlines = m_out.outlines;
        for (size_t i = 0; i + 1 < outlines.size(); ++i)
            if (outlines[i].flags & PATH_SOURCE_PORTAL)
                for (const PropObstacle& end : {outlines[i], outlines[i + 1]})
                    m_out.segments.push_back({end.position.x, end.position.y});
        outlines.insert(outlines.end(), m_ofParts.begin(), m_ofParts.end());
    }

private:
    const ModelWalls& WallsOf(const char16_t* model)
    {
        const auto [known, isNew] = m_models.try_emplace(model);
        if (isNew)
            known->second = ReadWalls(model, m_reader);
        return known->second;
    }

    // Numbers of parts and links count on from prop to prop.
    PropObstacle Place(const ModelOutlinePoint& point, const PropFull& prop) const
    {
        const Vec3 at = prop.position, forward = prop.forward, p = point.position;
        const float scale = prop.scale;
        PropObstacle placed = {.position = {MathRoundF((p.x * forward.y + p.y * forward.x) * scale + at.x),
                                            MathRoundF((p.y * forward.y - p.x * forward.x) * scale + at.y),
                                            p.z * scale + at.z},
                               .plane = point.part ? m_parts + point.part : 0,
                               .flags = point.flags};
        if (point.link && m_links + point.link <= MOST_LINKS)
        {
            placed.flags |= PATH_SOURCE_PORTAL;
            placed.portal = static_cast<uint16_t>(m_links + point.link);
            placed.otherPlane = point.otherPart ? static_cast<uint16_t>(m_parts + point.otherPart) : uint16_t{0};
        }
        return placed;
    }

    void AddOutline(uint16_t number, const PropFull& prop, std::span<const ModelOutlinePoint> outline)
    {
        uint32_t parts = 0, links = 0;
        PropObstacle* before = nullptr;     // of the same run
        for (const ModelOutlinePoint& point : outline)
        {
            const PropObstacle placed = Place(point, prop);
            if (before && before->position == placed.position && before->plane == placed.plane)
                before->flags |= placed.flags & PATH_SOURCE_LAST;
            else
                before = &(point.part ? m_ofParts : m_out.outlines).emplace_back(placed);
            if (before->flags & PATH_SOURCE_LAST)
                before = nullptr;
            parts = std::max<uint32_t>(parts, point.part);
            links = std::max<uint32_t>(links, point.link);
        }
        m_links += links;
        m_parts += parts;
        if (!parts)
            return;
        if (m_out.parts.empty())
            m_out.parts.push_back(0);     // the ground's
        m_out.parts.resize(m_parts + 1, number);
    }

    PropObstacles& m_out;                    // its outlines: those of the ground
    std::vector<PropObstacle> m_ofParts;     // they follow at the end
    ModelCollisionReader m_reader;
    std::unordered_map<const char16_t*, ModelWalls> m_models;
    uint32_t m_parts = 0, m_links = 0;     // the greatest numbers so far
};
}

bool PropObstaclesDerive(std::span<PropExpanded> props, MsProgress& progress, PropObstacles& out)
{
    Builder builder(out);
    for (size_t i = 0; i < props.size(); ++i)
    {
        builder.Add(static_cast<uint16_t>(i), props[i]);
        if (builder.IsTooMuch())
            return false;
        progress.MoveTo(static_cast<float>(i + 1) / static_cast<float>(props.size()));
    }
    builder.Finish();
    return true;
}
