// Finds what blocks the view on a map: the hulls of its props and plants.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Props/Props.h"
#include "Engine/Sight/Sight.h"
#include "Engine/Zones/Zones.h"
#include "Graphics/Core/GrMatrix.h"
#include "Model/ModelCollision.h"

#include <cmath>
#include <deque>
#include <unordered_map>

namespace
{
constexpr uint32_t SMALLEST_PLANTS = 1;     // the level of those that count
constexpr size_t NODE_ROOM = 5;             // more blockers divide a node, unless they are large
constexpr float LARGE = 0.25f;              // of the node
constexpr float THINNEST = 1;               // of a blocker's bounds: what had no area would divide nodes for ever

// --- Models ---

struct Shape
{
    std::vector<ModelObstacle> hulls;
    std::vector<Vec3> corners;           // of all hulls; none when one of them has none
    std::optional<uint32_t> written;     // where its list begins
};

std::optional<Vec3> PointOnPlanes(const GrPlane& a, const GrPlane& b, const GrPlane& c)
{
    constexpr float LEAST = 0.01f;
    const Vec3 normalA = {a.a, a.b, a.c}, normalB = {b.a, b.b, b.c}, normalC = {c.a, c.b, c.c};
    const Vec3 bc = Vec3Cross(normalB, normalC);
    const float determinant = Vec3Dot(normalA, bc);
    if (!(std::abs(determinant) >= LEAST))
        return std::nullopt;
    return (bc * -a.d - Vec3Cross(normalC, normalA) * b.d - Vec3Cross(normalA, normalB) * c.d) / determinant;
}

// For a whole map: planes and corners that are looked at. A hull of 16 planes takes two thousand steps, but files may hold
// thousands with hundreds, and maps place them tens of thousands of times.
constexpr uint64_t MOST_STEPS = 100'000'000;

// Whether there were any. Few planes bound a hull, so each three of them are tried.
bool AddCorners(std::span<const GrPlane> planes, std::vector<Vec3>& corners, uint64_t& steps)
{
    constexpr size_t MOST_PLANES = 256;
    constexpr float HAIR = 0.01f;
    const auto isSound = [](const GrPlane& plane) { return std::isfinite(plane.a + plane.b + plane.c + plane.d); };
    if (planes.size() > MOST_PLANES || !std::ranges::all_of(planes, isSound))
        return false;
    const auto isOfHull = [&](const Vec3& corner)
    {
        const auto beyond = std::ranges::find_if(planes, [&](const GrPlane& plane)
                                                 { return !(GrPlaneDistance(plane, corner) <= HAIR); });
        steps += static_cast<uint64_t>(beyond - planes.begin());
        return beyond == planes.end();
    };
    const size_t before = corners.size();
    for (size_t i = 0; i < planes.size(); ++i)
        for (size_t j = i + 1; j < planes.size() && steps <= MOST_STEPS; ++j)
            for (size_t k = j + 1; k < planes.size(); ++k, ++steps)
                if (const std::optional<Vec3> corner = PointOnPlanes(planes[i], planes[j], planes[k]);
                    corner && MapIsPlace(*corner) && isOfHull(*corner))
                    corners.push_back(*corner);
    return corners.size() > before;
}

Shape ReadShape(const char16_t* model, ModelCollisionReader& reader, uint64_t& steps)
{
    Shape shape;
    shape.hulls = reader.ReadObstacleShapes(model);
    for (const ModelObstacle& hull : shape.hulls)
        if (!AddCorners(hull.planes, shape.corners, steps))
        {
            shape.corners.clear();
            break;
        }
    return shape;
}

// --- The halves of the map ---

struct Blocker
{
    Shape* shape;
    SightBlocker stored;
    Rect bounds;
    std::optional<uint32_t> written;     // its number
};

float AreaOf(const Rect& rect)
{
    return (rect.x1 - rect.x0) * (rect.y1 - rect.y0);
}

struct Node
{
    Node(const Rect& bounds, bool isSplitByY)
        : rect(bounds), splitsY(isSplitByY), split(splitsY ? (rect.y0 + rect.y1) / 2 : (rect.x0 + rect.x1) / 2)
    {
    }

    void Insert(Blocker& blocker)
    {
        const bool isSmall = AreaOf(blocker.bounds) <= LARGE * AreaOf(rect);
        if (!isSmall || (!children[0] && blockers.size() < NODE_ROOM))
        {
            blockers.push_back(&blocker);
            return;
        }
        if (!children[0])
            Split();
        InsertBelow(blocker);
    }

    Rect rect;
    bool splitsY;
    float split;
    std::unique_ptr<Node> children[2];     // both, or none
    std::vector<Blocker*> blockers;

private:
    void Split()
    {
        Rect low = rect, high = rect;
        (splitsY ? low.y1 : low.x1) = split;
        (splitsY ? high.y0 : high.x0) = split;
        children[0] = std::make_unique<Node>(low, !splitsY);
        children[1] = std::make_unique<Node>(high, !splitsY);
        for (Blocker* blocker : std::exchange(blockers, {}))
            InsertBelow(*blocker);
    }

    // On both sides when it reaches into both.
    void InsertBelow(Blocker& blocker)
    {
        const Rect& bounds = blocker.bounds;
        if ((splitsY ? bounds.y0 : bounds.x0) < split)
            children[0]->Insert(blocker);
        if ((splitsY ? bounds.y1 : bounds.x1) > split)
            children[1]->Insert(blocker);
    }
};

class Builder
{
public:
    explicit Builder(const Rect& map) : m_root(map, false) {}

    void Add(const PropForSight& thing)
    {
        const auto [known, isNew] = m_shapes.try_emplace(thing.model);
        if (isNew)
            known->second = ReadShape(thing.model, m_reader, m_steps);
        Shape& shape = known->second;
        m_steps += shape.corners.size();
        if (m_steps > MOST_STEPS)
            return;
        const GrMatrix toWorld = ModelBuildPlacementMatrix(thing.position, thing.forward, thing.up, thing.scale);
        GrMatrix toModel = toWorld;
        GrMatrixInvert(toModel);
        const auto& side = toModel.rows[0];
        const bool isFlat = !side[0] && !side[1] && !side[2];     // then it has no inverse
        if (shape.corners.empty() || isFlat)
            return;

        Blocker& blocker = m_blockers.emplace_back(Blocker{.shape = &shape, .stored = {.id = thing.id}});
        std::memcpy(blocker.stored.toModel, toModel.rows, sizeof toModel.rows);
        Rect& bounds = blocker.bounds;
        bounds = {MAP_FURTHEST, MAP_FURTHEST, -MAP_FURTHEST, -MAP_FURTHEST};
        for (const Vec3& corner : shape.corners)
        {
            const Vec3 at = GrMatrixTransformPoint(toWorld, corner);
            bounds = {std::min(bounds.x0, at.x), std::min(bounds.y0, at.y), std::max(bounds.x1, at.x),
                      std::max(bounds.y1, at.y)};
        }
        const float addX = std::max(THINNEST - (bounds.x1 - bounds.x0), 0.0f) / 2;
        const float addY = std::max(THINNEST - (bounds.y1 - bounds.y0), 0.0f) / 2;
        bounds += Rect{-addX, -addY, addX, addY};
        m_root.Insert(blocker);
    }

    // Then what came last is left out.
    bool IsTooMuch() const { return m_steps > MOST_STEPS || m_reader.IsTooMuch(); }

    // What a node names is written before it, in areas of their own.
    void Write(ByteWriter& out)
    {
        WriteNode(m_root);
        const auto chunk = [&out](SightChunk id, const std::vector<uint8_t>& bytes)
        {
            MsChunkBegin(MsMode::BLOATED, id, static_cast<uint32_t>(bytes.size()), out);
            out.Bytes(bytes);
        };
        chunk(SIGHT_CHUNK_NODES, m_nodeBytes);
        chunk(SIGHT_CHUNK_BLOCKERS, m_blockerBytes);
        chunk(SIGHT_CHUNK_HULLS, m_hullBytes);
    }

private:
    uint32_t WriteShape(Shape& shape)
    {
        if (!shape.written)
        {
            shape.written = static_cast<uint32_t>(m_hulls.Position());
            m_hulls.U32(static_cast<uint32_t>(shape.hulls.size()));
            size_t place = m_hulls.Position();
            m_hulls.WriteList(std::vector<uint32_t>(shape.hulls.size()));
            for (const ModelObstacle& hull : shape.hulls)
            {
                m_hulls.Put(place, static_cast<uint32_t>(m_hulls.Position()));
                place += sizeof(uint32_t);
                m_hulls.Write(SightHull{hull.flags, static_cast<uint32_t>(hull.planes.size())});
                m_hulls.WriteList(hull.planes);
            }
        }
        return *shape.written;
    }

    uint32_t WriteBlocker(Blocker& blocker)
    {
        if (!blocker.written)
        {
            blocker.stored.hulls = WriteShape(*blocker.shape);
            blocker.written = static_cast<uint32_t>(m_blockerBytes.size() / sizeof(SightBlocker));
            ByteWriter(m_blockerBytes).Write(blocker.stored);
        }
        return *blocker.written;
    }

    // Answers where it begins. The upper half comes before the lower one.
    uint32_t WriteNode(const Node& node)
    {
        const size_t place = m_nodes.Position();
        SightNode stored = {.split = node.split, .blockers = static_cast<uint32_t>(node.blockers.size())};
        m_nodes.Write(stored);
        for (Blocker* blocker : node.blockers)
            m_nodes.U32(WriteBlocker(*blocker));
        for (const size_t side : {1, 0})
            if (node.children[side])
                stored.children[side] = WriteNode(*node.children[side]);
        m_nodes.Put(place, stored);
        return static_cast<uint32_t>(place);
    }

    ModelCollisionReader m_reader;
    std::unordered_map<const char16_t*, Shape> m_shapes;
    uint64_t m_steps = 0;
    std::deque<Blocker> m_blockers;
    Node m_root;
    std::vector<uint8_t> m_nodeBytes, m_blockerBytes, m_hullBytes;
    ByteWriter m_nodes{m_nodeBytes}, m_hulls{m_hullBytes};
};
}

bool StBloat(const Rect& map, std::span<const uint8_t> bytes, const PropSet& props, ZoneSet& zones, ByteWriter& out)
{
    ByteReader in(bytes);
    const auto header = in.Read<MapLayerHeader>();
    if (header.magic != SIGHT_HEADER.magic || header.version != SIGHT_HEADER.version ||
        !MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END))
        return false;

    Builder builder(map);
    std::vector<PropForSight> standing;
    PropsExportForSight(props, standing);
    for (const PropForSight& prop : standing)
        if (!(prop.flags & MAP_PROP_NO_SIGHT_BLOCKER))
            builder.Add(prop);
    std::vector<ZnPlacementRecord> growing;
    ZnEnumPlacements(zones, SMALLEST_PLANTS, true, growing);
    for (const ZnPlacementRecord& plant : growing)
        builder.Add({.model = plant.model,
                     .position = plant.position,
                     .forward = plant.forward,
                     .up = plant.up,
                     .scale = plant.scale});

    if (builder.IsTooMuch())
        LogPrint(LOG_FAILURE, "Sight: The models have too many sides, so some of them block nothing");
    out.Write(SIGHT_HEADER);
    builder.Write(out);
    MsChunkBegin(MsMode::BLOATED, MS_CHUNK_END, 0, out);
    return true;
}
