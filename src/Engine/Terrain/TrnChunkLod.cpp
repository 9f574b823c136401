// How far each block is cut, and how its neighbours are cut along with it, so that no cracks open between triangles: the level
// of detail of the terrain. A block is a quadtree of squares, and each leaf a tree of triangles, cut by longest-edge bisection.
//
// When all demands are met, triangles that share a side have the same vertices on it. Sizes are in cells of the terrain.
//
// The eye decides the squares of a block alone. Then triangles are cut wherever something finer lies across a side: the
// middle of the side becomes a vertex of both. A triangle is always cut together with the one beyond its longest side;
// when that lies in the next leaf, the next leaf is told, and when it lies in the next block, that is a demand on the
// neighbour. Cutting never undoes anything, so the order doesn't matter. To get coarser, a block is cut anew from its
// squares, and whoever had more demands from it than now is cut anew as well.
#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnInt.h"

#include <cmath>

namespace
{
constexpr uint32_t LEAF_HALVES = 2;     // triangles 0 and 1 of a leaf have no whole

// --- What the eye wants ---

constexpr float TOLERANCE = 0.0002f, FAR_TOLERANCE = 1e-13f;
constexpr uint32_t MOST_ROUGHNESS = 40;      // above it a square is cut once more
constexpr uint32_t ROUGHNESS_MARGIN = 6;     // quarters that are so much smoother than the whole are worth their cut

// How much error is allowed at the corners of the block, from the north-west row by row.
using Tolerances = std::array<float, 4>;
Tolerances FindTolerances(const Terrain& terrain, const TrnChunk& chunk, const Vec3& eye)
{
    Tolerances tolerances;
    for (uint32_t i = 0; i < tolerances.size(); ++i)
    {
        const uint32_t x = i % 2 * TRN_CELLS, y = i / 2 * TRN_CELLS;
        const float height = terrain.heights.At(static_cast<uint32_t>(chunk.column) * TRN_CELLS + x,
                                                static_cast<uint32_t>(chunk.row) * TRN_CELLS + y);
        const Vec3 corner = {chunk.origin.x + MAP_CELL * static_cast<float>(x),
                             chunk.origin.y - MAP_CELL * static_cast<float>(y), height};
        const float squared = Vec3LengthSquared(eye - corner);
        tolerances[i] = (squared * squared * FAR_TOLERANCE + std::sqrt(squared)) * TOLERANCE;
    }
    return tolerances;
}

// The size to which the eye would cut a square. What error it allows there is bilinear between the corners of the block.
uint32_t WantedSize(const TrnChunk& chunk, const Tolerances& tolerances, uint32_t number, const TrnSquare& square)
{
    const float x = static_cast<float>(square.corner.column) / TRN_CELLS;
    const float y = static_cast<float>(square.corner.row) / TRN_CELLS;
    const float tolerance =
        std::lerp(std::lerp(tolerances[0], tolerances[1], x), std::lerp(tolerances[2], tolerances[3], x), y);
    const uint32_t error = MathFloorToUint(std::min(tolerance, float{TRN_CELLS}) * (2.0f / 3));
    uint32_t size = std::min(std::bit_floor(2 * error + 1), uint32_t{square.size});

    // Where the ground is as smooth in the whole as in its quarters, these aren't needed.
    uint32_t first = number;     // the first quarter of a quarter ...
    for (uint32_t side = square.size; side > size; side /= 2)
        first = 4 * first + 1;
    const auto roughness = [&](uint32_t at) { return at < TRN_SPLIT_SQUARES ? uint32_t{chunk.roughness[at]} : 0; };
    for (; size < square.size; size *= 2)
    {
        const uint32_t whole = (first - 1) / 4;
        const uint32_t least = roughness(whole) - std::min(roughness(whole), ROUGHNESS_MARGIN);
        for (uint32_t quarter = 0; quarter < 4; ++quarter)
            if (roughness(first + quarter) < least)
                return size;
        first = whole;
    }
    return roughness(number) > MOST_ROUGHNESS ? square.size / 2u : square.size;
}

// Answers the sides along which it cuts otherwise than before, a bit for each.
uint32_t CutForEye(const TrnChunk& chunk, const Tolerances& tolerances, const TrnChunkBox& before, TrnChunkBox& box)
{
    const TrnTables& tables = TrnGetTables();
    uint32_t changedSides = 0;
    uint32_t open[16] = {0}, count = 1;
    while (count)
    {
        const uint32_t number = open[--count];
        const TrnSquare& square = tables.squares[number];
        const bool isSplit = WantedSize(chunk, tolerances, number, square) < square.size;
        if (isSplit != before.IsSplit(number))
            changedSides |= square.borders;
        if (!isSplit)
            continue;
        box.Split(number);
        if (square.size > 2)
            for (uint32_t quarter = 4; quarter-- > 0;)
                open[count++] = 4 * number + 1 + quarter;
    }
    return changedSides;
}

// --- Cutting triangles ---

// The part of a block's side along which a square lies.
uint32_t StretchOf(const TrnSquare& square, TrnSide side)
{
    return (TRN_CELLS + (side % 2 ? square.corner.column : square.corner.row)) / square.size;
}

// The other way round: the square that lies there.
uint32_t SquareAlong(TrnSide side, uint32_t stretch)
{
    const uint32_t size = TRN_CELLS / std::bit_floor(stretch), along = stretch * size - TRN_CELLS;
    const uint32_t across = side == TRN_WEST || side == TRN_NORTH ? 0 : TRN_CELLS - size;
    return side % 2 ? TrnSquareAt(along, across, size) : TrnSquareAt(across, along, size);
}

// What lies beyond a side of a square: in this block or in the next, of which there may be none.
struct Across
{
    TrnChunk* chunk;
    uint32_t square;
};
Across LookAcross(TrnChunk& chunk, const TrnSquare& square, TrnSide side)
{
    return {square.borders >> side & 1 ? chunk.neighbours[side] : &chunk, square.neighbours[side]};
}

// Cuts sides in their middle until nothing more follows from it.
class Cutter
{
public:
    explicit Cutter(TerrainMesh& mesh) : m_mesh(mesh) {}

    // The middle of that side becomes a vertex, if it isn't one already.
    void CutSide(TrnChunk& chunk, uint32_t square, TrnSide side)
    {
        m_open[m_count++] = {static_cast<uint16_t>(square), side};
        while (m_count)
        {
            const Side next = m_open[--m_count];
            CutLeafSide(chunk, next.square, next.side);
        }
    }

    // Whatever lies beyond the sides of a leaf and is finer.
    void CutLikeNeighbours(TrnChunk& chunk, uint32_t leaf)
    {
        for (uint32_t side = 0; side < TRN_SIDES; ++side)
            CutLikeNeighbour(chunk, leaf, static_cast<TrnSide>(side));
    }

private:
    struct Side
    {
        uint16_t square;
        TrnSide side;
    };

    void CutLikeNeighbour(TrnChunk& chunk, uint32_t number, TrnSide side)
    {
        const TrnSquare& square = m_tables.squares[number];
        const Across across = LookAcross(chunk, square, side);
        if (!across.chunk || !across.chunk->Current().IsSplit(across.square))
            return;
        CutSide(chunk, number, side);
        if (square.size == 2)
            return;
        // The two quarters along the side.
        const uint32_t first = side == TRN_EAST ? 1 : side == TRN_SOUTH ? 2 : 0;
        CutLikeNeighbour(chunk, 4 * number + 1 + first, side);
        CutLikeNeighbour(chunk, 4 * number + 1 + first + (side % 2 ? 1 : 2), side);
    }

    void CutLeafSide(TrnChunk& chunk, uint32_t number, TrnSide side)
    {
        if (chunk.Current().IsSplit(number))
            return;     // its quarters meet there
        const TrnSquare& square = m_tables.squares[number];
        const TrnSquare& leaf = m_tables.squares[chunk.Current().LeafAround(number)];
        const uint32_t parts = leaf.size / square.size;
        const uint32_t first =
            side % 2 ? square.corner.column - leaf.corner.column : square.corner.row - leaf.corner.row;
        const uint32_t triangle = m_tables.sideTriangles[side][parts + first / square.size];
        if (!chunk.Current().IsSplit(leaf, triangle))
            Cut(chunk, TrnEditBox(m_mesh, chunk), leaf, triangle);
    }

    // Triangles count from 0 here, in the tables from 1.
    void Cut(TrnChunk& chunk, TrnChunkBox& box, const TrnSquare& leaf, uint32_t triangle)
    {
        if (box.IsSplit(leaf, triangle))
            return;
        if (triangle >= LEAF_HALVES && !box.HasTriangle(leaf, triangle))
            Cut(chunk, box, leaf, (triangle - 2) / 2);
        const TrnTriangle& place = m_tables.triangles[triangle + 1];
        if (place.orientation >= TRN_SIDES && place.isOnBorder)
        {
            box.Split(leaf, triangle);
            TellAcross(chunk, leaf, place);
            return;
        }
        const uint32_t neighbour = place.baseNeighbour - 1u;
        if (neighbour >= LEAF_HALVES && !box.HasTriangle(leaf, neighbour))
            Cut(chunk, box, leaf, (neighbour - 2) / 2);
        box.Split(leaf, triangle);
        box.Split(leaf, neighbour);
    }

    // A side of the leaf has a new vertex: so must what lies beyond.
    void TellAcross(TrnChunk& chunk, const TrnSquare& leaf, const TrnTriangle& place)
    {
        const auto side = static_cast<TrnSide>(place.orientation - TRN_SIDES);
        const uint32_t scale = TRN_CELLS / leaf.size;
        const uint32_t number = TrnSquareAt(leaf.corner.column + place.corner.column / scale,
                                            leaf.corner.row + place.corner.row / scale, place.extent / scale);
        const TrnSquare& square = m_tables.squares[number];
        const Across across = LookAcross(chunk, square, side);
        if (across.chunk == &chunk)
        {
            m_open[m_count++] = {static_cast<uint16_t>(across.square), TrnOpposite(side)};
            return;
        }
        // What the neighbour has of itself, or asked for, it needn't be asked for. If it gets coarser, this block is cut
        // anew, too.
        const uint32_t bit = 1u << StretchOf(square, side);
        if (across.chunk &&
            (across.chunk->Current().IsSplit(across.square) || across.chunk->demands[TrnOpposite(side)] & bit))
            return;
        if (chunk.demands[side] & bit)
            return;
        chunk.demands[side] |= bit;
        TrnMarkDemands(m_mesh, chunk, side);
    }

    const TrnTables& m_tables = TrnGetTables();
    TerrainMesh& m_mesh;
    std::array<Side, TRN_SPLIT_SQUARES * TRN_SIDES> m_open;     // each side is cut in its middle once
    uint32_t m_count = 0;
};
}

void TrnMarkDemands(TerrainMesh& mesh, TrnChunk& chunk, TrnSide side)
{
    chunk.newDemands |= 1u << side;
    if (!chunk.toStitch.IsLinked())
        mesh.toStitch.Append(chunk);
}

TrnChunkBox& TrnEditBox(TerrainMesh& mesh, TrnChunk& chunk)
{
    if (chunk.currentBox == chunk.drawnBox)
    {
        chunk.currentBox ^= 1;
        chunk.boxes[chunk.currentBox] = chunk.boxes[chunk.drawnBox];
    }
    if (!chunk.toIndex.IsLinked())
        mesh.toIndex.Append(chunk);
    return chunk.boxes[chunk.currentBox];
}

void TrnPredecimate(TerrainMesh& mesh, TrnChunk& chunk)
{
    TrnChunkBox box;
    uint32_t changedSides = 0;
    if (chunk.flags & TRN_CHUNK_SPLIT_FULLY)
    {
        box.SplitAll();
        changedSides = box.IsLike(chunk.Current()) ? 0 : TRN_ALL_SIDES;
    }
    else
        changedSides = CutForEye(chunk, FindTolerances(mesh.terrain, chunk, mesh.eye), chunk.Current(), box);
    const bool hasChanged = chunk.flags & TRN_CHUNK_MUST_CHANGE || !box.IsLike(chunk.Current());
    chunk.flags &= ~TRN_CHUNK_MUST_CHANGE;
    if (chunk.flags & TRN_CHUNK_NEVER_CUT)
        changedSides = TRN_ALL_SIDES;
    if (hasChanged)
    {
        TrnEditBox(mesh, chunk) = box;
        if (!chunk.toCut.IsLinked())
            mesh.toCut.Append(chunk);
    }
    for (uint32_t side = 0; side < TRN_SIDES; ++side)
        if (TrnChunk* neighbour = chunk.neighbours[side];
            neighbour && changedSides >> side & 1 && !neighbour->toCut.IsLinked())
            mesh.toCut.Append(*neighbour);
}

void TrnDecimate(TerrainMesh& mesh, TrnChunk& chunk)
{
    chunk.toCut.Unlink();
    const std::array<uint32_t, TRN_SIDES> demandsBefore = std::exchange(chunk.demands, {});
    TrnChunkBox& box = TrnEditBox(mesh, chunk);
    box.ResetTriangles();
    if (!box.IsSplitFully())
    {
        Cutter cutter(mesh);
        for (const uint16_t leaf : box.ListLeaves())
            if (TrnGetTables().squares[leaf].size > 1)
                cutter.CutLikeNeighbours(chunk, leaf);
    }
    for (uint32_t i = 0; i < TRN_SIDES; ++i)
    {
        const auto side = static_cast<TrnSide>(i);
        TrnChunk* neighbour = chunk.neighbours[side];
        if (!neighbour)
            continue;
        if (demandsBefore[side] & ~chunk.demands[side] && !neighbour->toCut.IsLinked())
            mesh.toCut.Append(*neighbour);
        if (neighbour->demands[TrnOpposite(side)])
            TrnMarkDemands(mesh, *neighbour, TrnOpposite(side));
    }
    chunk.flags &= ~TRN_CHUNK_NEVER_CUT;
}

void TrnStitch(TerrainMesh& mesh, TrnChunk& chunk)
{
    chunk.toStitch.Unlink();
    for (uint32_t sides = std::exchange(chunk.newDemands, 0); sides; sides &= sides - 1)
    {
        const auto side = static_cast<TrnSide>(std::countr_zero(sides));
        TrnChunk* neighbour = chunk.neighbours[side];
        if (!neighbour || neighbour->Current().IsSplitFully())
            continue;
        Cutter cutter(mesh);
        for (uint32_t bits = chunk.demands[side]; bits; bits &= bits - 1)
            cutter.CutSide(*neighbour, SquareAlong(TrnOpposite(side), static_cast<uint32_t>(std::countr_zero(bits))),
                           TrnOpposite(side));
    }
}

void TrnBuildIndices(TerrainMesh& mesh, TrnChunk& chunk)
{
    chunk.toIndex.Unlink();
    if (!chunk.toCommit.IsLinked())
        mesh.toCommit.Append(chunk);
    chunk.hasIndices = true;
    chunk.indices.clear();
    chunk.vertices = 0;
    if (chunk.flags & TRN_CHUNK_WANTS_HIGH)
        return;     // its geoset has them all
    const TrnTables& tables = TrnGetTables();
    TrnWalkMesh(
        chunk.Current(), [](const auto&) { return true; },
        [&](const TrnCorners& corners)
        {
            for (const TrnPlace corner : corners)
            {
                const uint16_t vertex = tables.vertexNumbers[corner.row][corner.column];
                chunk.indices.push_back(vertex);
                chunk.vertices = std::max(chunk.vertices, vertex + 1u);
            }
        });
}
