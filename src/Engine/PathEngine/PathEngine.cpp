#include "Engine/PathEngine/PathEngine.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/PathEngine/PeLibrary.h"
#include "Win/Library.h"

#include <cmath>
#include <cstdlib>
#include <utility>

namespace
{
constexpr const char* MESH_FORMAT = "tok";
constexpr int32_t POINT_Z = 50000;     // above all ground
constexpr int32_t NO_CELL = -1;
constexpr int32_t SHAPE[] = {0, 10, 10, 3, 10, -3, 0, -10, -10, -3, -10, 3};
constexpr uint32_t SHAPE_CORNERS = std::size(SHAPE) / 2;
constexpr uint32_t MOST_SLIDES = 2;

class Errors final : public PeErrorHandler
{
public:
    void Destroy(uint32_t) override {}     // it ends with the bridge
    uint32_t Handle(const char16_t* type, const char16_t* description, const void*) override
    {
        LogPrintW(LOG_FAILURE, u"Path error (%s): %s", type, description);
        return 0;
    }
};

struct PathEnd
{
    void operator()(PePath* path) const { path->Release(); }
};
using OwnedPath = std::unique_ptr<PePath, PathEnd>;

struct IntPoint
{
    int32_t x, y;
};
struct Move
{
    double x, y;
};

IntPoint Round(double x, double y)
{
    return {static_cast<int32_t>(std::lround(x)), static_cast<int32_t>(std::lround(y))};
}

// Whether a point lies beyond an obstacle.
bool IsBeyond(const PeLine& line, const IntPoint& point)
{
    return (int64_t{point.x} - line.x0) * (int64_t{line.y1} - line.y0) >
           (int64_t{line.x1} - line.x0) * (int64_t{point.y} - line.y0);
}

// The step that leads back, across the line.
IntPoint StepBack(const PeLine& line)
{
    const int32_t dx = line.x1 - line.x0, dy = line.y1 - line.y0;
    if (std::abs(dx) < std::abs(dy))
        return {dy <= 0 ? 1 : -1, 0};
    return {0, dx < 0 ? -1 : 1};
}

IntPoint Kept(const PeLine& line, const IntPoint& point)
{
    if (!IsBeyond(line, point))
        return point;
    const IntPoint step = StepBack(line);
    return {point.x + step.x, point.y + step.y};
}

// Where the way from a position to its end meets a line.
IntPoint Meet(const PeLine& line, const PePosition& from, const IntPoint& end)
{
    const double lineX = double(line.x1) - line.x0, lineY = double(line.y1) - line.y0;
    const double wayX = double(end.x) - from.x, wayY = double(end.y) - from.y;
    const double cross = lineX * wayY - lineY * wayX;
    if (cross == 0)
        return {from.x, from.y};
    const double t = (wayX * (double(line.y0) - from.y) - (double(line.x0) - from.x) * wayY) / cross;
    return {static_cast<int32_t>(line.x0 + lineX * t), static_cast<int32_t>(line.y0 + lineY * t)};
}

// What is left of a move that slides along a line.
Move Slide(const PeLine& line, const Move& move, const IntPoint& from)
{
    const double x = double(line.x1) - line.x0, y = double(line.y1) - line.y0;
    const double length = x * x + y * y;
    if (length == 0)
        return {};
    const double part = (x * move.x + y * move.y) / length;
    Move slid = {part * x, part * y};
    if (IsBeyond(line, Round(from.x + slid.x, from.y + slid.y)))
    {
        const IntPoint step = StepBack(line);
        slid.x += step.x;
        slid.y += step.y;
    }
    return slid;
}

PathPos ToPathPos(int32_t x, int32_t y)
{
    return {static_cast<float>(x), static_cast<float>(y)};
}
}

struct PeBridge
{
    PeBridge();
    ~PeBridge();
    bool Load(std::span<const uint8_t> bytes);
    PePosition Find(const IntPoint& point) const;
    PePosition Find(const Vec2& point) const
    {
        return Find(IntPoint{MathRoundToInt(point.x), MathRoundToInt(point.y)});
    }

    Errors errors;
    HMODULE library = nullptr;
    PeRoot* root = nullptr;
    const PeShape* shape = nullptr;
    PeMesh* mesh = nullptr;
};

PeBridge::PeBridge() : library(LoadLibraryA(PE_LIBRARY))
{
    // Without the library, the system would look among what the program itself exports.
    const auto enter =
        reinterpret_cast<PeEntryProc>(library ? GetProcAddress(library, WinExportNumber(PE_ENTRY)) : nullptr);
    root = enter ? enter(&errors) : nullptr;
    if (root)
        shape = root->MakeShape(SHAPE_CORNERS, SHAPE);
    else if (library)
        FreeLibrary(std::exchange(library, nullptr));
}

PeBridge::~PeBridge()
{
    if (root)
        root->ReleaseAll();
    if (library)
        FreeLibrary(library);
}

bool PeBridge::Load(std::span<const uint8_t> bytes)
{
    if (bytes.empty() || !root)
        return true;
    mesh = root->LoadMesh(MESH_FORMAT, bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
    if (!mesh)
        return false;
    mesh->PrepareForCollision(shape, nullptr);
    mesh->PrepareForPaths(shape, nullptr);
    return true;
}

PePosition PeBridge::Find(const IntPoint& point) const
{
    PePosition position = {0, 0, NO_CELL};
    if (ED_CHECK(mesh))
        mesh->PositionForPoint(position, {point.x, point.y, POINT_Z});
    return position;
}

void PeDestroy(PeBridge* bridge)
{
    delete bridge;
}

OwnedPathEngine PeCreate()
{
    return OwnedPathEngine(new PeBridge);
}

OwnedPathEngine PeImport(std::span<const uint8_t> bytes)
{
    OwnedPathEngine bridge = PeCreate();
    return bridge->Load(bytes) ? std::move(bridge) : nullptr;
}

bool PeIsLoaded(const PeBridge& bridge)
{
    return bridge.mesh;
}

std::optional<float> PeQueryAltitude(const PeBridge& bridge, const Vec2& point)
{
    const PePosition position = bridge.Find(point);
    return position.cell == NO_CELL ? std::nullopt : std::optional(-bridge.mesh->HeightAtPosition(position));
}

size_t PeQueryPath(const PeBridge& bridge, const PathPos& from, const PathPos& to, bool isSmooth,
                   std::span<PathPos> points)
{
    const PePosition start = bridge.Find(from.Point()), goal = bridge.Find(to.Point());
    if (start.cell == NO_CELL || goal.cell == NO_CELL)
        return 0;
    OwnedPath path(bridge.mesh->ShortestPath(bridge.shape, nullptr, start, goal));
    if (path && isSmooth)
        if (PePath* smooth = bridge.mesh->SmoothedPath(bridge.shape, path.get(), 0, 0, 0, 20, 0.3f, 0.4f))
            path.reset(smooth);
    if (!path)
        return 0;
    const size_t count = std::min<size_t>(path->Size(), points.size());
    const PePosition* positions = path->Positions();
    for (size_t i = 0; i < count; ++i)
        points[i] = ToPathPos(positions[i].x, positions[i].y);
    return count;
}

size_t PeTraceDirection(const PeBridge& bridge, const PathPos& from, const Vec2& move, bool stops,
                        std::span<PathPos> points)
{
    PePosition position = bridge.Find(from.Point());
    Move left = {move.x, move.y};
    size_t count = 0;
    while (position.cell != NO_CELL && count < std::min<size_t>(points.size(), MOST_SLIDES))
    {
        const IntPoint end = Round(position.x + left.x, position.y + left.y);
        int32_t cell = NO_CELL;
        PeObstacle* obstacle = bridge.mesh->FirstObstacle(bridge.shape, nullptr, position, end.x, end.y, cell);
        if (!obstacle)
        {
            points[count++] = ToPathPos(end.x, end.y);
            break;
        }
        PeLine line{};
        obstacle->GetLine(line);
        obstacle->Release();
        const IntPoint hit = Kept(line, Meet(line, position, end));
        points[count++] = ToPathPos(hit.x, hit.y);
        if (stops)
            break;
        position = bridge.Find(hit);
        left = Slide(line, left, hit);
    }
    return count;
}
