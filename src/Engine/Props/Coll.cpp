#include "Engine/Props/Coll.h"

#include "Engine/Map/MapFormat.h"

#include <utility>

// As path maps are built from them.
struct CollSet
{
    std::vector<PathSourceVertex> vertices;
    std::vector<Vec2> connections;     // from each passage to the point behind it
};

namespace
{
constexpr uint16_t FIRST_PORTAL = 0x8000;     // props have those below
constexpr uint32_t MARKS = 3;
constexpr uint32_t FLAGS_OF_MARKS[] = {0, PATH_SOURCE_PORTAL | PATH_SOURCE_SIDE_A,
                                       PATH_SOURCE_PORTAL | PATH_SOURCE_SIDE_B,
                                       PATH_SOURCE_PORTAL | PATH_SOURCE_SIDE_A | PATH_SOURCE_SIDE_B};

class Reader
{
public:
    explicit Reader(CollSet& lines) : m_lines(lines) {}

    bool Read(std::span<const uint8_t> bytes)
    {
        ByteReader in(bytes);
        const auto header = in.Read<CollHeader>();
        if (header.magic != CollHeader().magic || header.version)
            return false;
        uint32_t left = header.points;
        for (uint32_t line = 0; line < header.lines && !in.HasFailed(); ++line)
        {
            const uint8_t count = in.U8();
            if (count > left)
                return false;
            left -= count;
            for (const CollStoredPoint& point : in.ReadList<CollStoredPoint>(count))
                if (!Add(point))
                    return false;
            if (!m_lines.vertices.empty())
                m_lines.vertices.back().flags |= PATH_SOURCE_LAST;
        }
        return !in.HasFailed();
    }

private:
    bool Add(const CollStoredPoint& point)
    {
        const Vec2 place = {static_cast<float>(point.x), static_cast<float>(point.y)};
        PathSourceVertex& vertex = m_lines.vertices.emplace_back(PathSourceVertex{.position = {place.x, place.y, 0}});
        if (std::exchange(m_isAfterPortal, false))
            m_lines.connections.push_back(place);
        if (const uint32_t marks = point.marks & MARKS)
        {
            vertex.flags = FLAGS_OF_MARKS[marks];
            vertex.portal = m_portal++;
            m_lines.connections.push_back(place);
            m_isAfterPortal = true;
        }
        return MapIsPlace(place);
    }

    CollSet& m_lines;
    uint16_t m_portal = FIRST_PORTAL;
    bool m_isAfterPortal = false;
};
}

void CollDestroy(CollSet* lines)
{
    delete lines;
}

OwnedColl CollCreate()
{
    return OwnedColl(new CollSet);
}

OwnedColl CollImport(std::span<const uint8_t> bytes, bool reads)
{
    OwnedColl lines = CollCreate();
    return !reads || Reader(*lines).Read(bytes) ? std::move(lines) : nullptr;
}

void CollExportObstacles(const CollSet& lines, std::vector<PathSourceVertex>& vertices, std::vector<Vec2>& connections)
{
    vertices.insert(vertices.end(), lines.vertices.begin(), lines.vertices.end());
    connections.insert(connections.end(), lines.connections.begin(), lines.connections.end());
}
