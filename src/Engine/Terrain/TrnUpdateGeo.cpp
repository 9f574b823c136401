#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"

#include <cmath>

namespace
{
constexpr uint32_t MODEL_CATEGORY = 5;

struct Corner
{
    uint32_t column, row;     // in cells of the terrain
};
Corner CornerOf(const TrnChunk& chunk, uint32_t column = 0, uint32_t row = 0)
{
    return {static_cast<uint32_t>(chunk.column) * TRN_CELLS + column,
            static_cast<uint32_t>(chunk.row) * TRN_CELLS + row};
}

Vec3 PositionAt(const Terrain& terrain, Corner at)
{
    return {terrain.rect.x0 + MAP_CELL * static_cast<float>(at.column),
            terrain.rect.y1 - MAP_CELL * static_cast<float>(at.row), terrain.heights.At(at.column, at.row)};
}

// What lies beyond the edge of the terrain is as high as the edge.
Vec3 NormalAt(const MsGrid<float>& heights, Corner at)
{
    const uint32_t west = at.column ? at.column - 1 : 0, east = std::min(at.column + 1, heights.Columns());
    const uint32_t north = at.row ? at.row - 1 : 0, south = std::min(at.row + 1, heights.Rows());
    return Vec3Normalize({heights.At(east, at.row) - heights.At(west, at.row),
                          heights.At(at.column, north) - heights.At(at.column, south), -2 * MAP_CELL});
}

// Textures end half a texel inside of the block, so that neighbours don't show.
float TextureAt(uint32_t cell)
{
    constexpr float MARGIN = 1.0f / 2048;
    return MARGIN + static_cast<float>(cell) / TRN_CELLS * (1 - 2 * MARGIN);
}

void BuildLowVertices(TerrainMesh& mesh, const TrnChunk& chunk)
{
    const TrnTables& tables = TrnGetTables();
    mesh.lowVertices.resize(TRN_VERTICES);
    for (uint32_t row = 0; row <= TRN_CELLS; ++row)
        for (uint32_t column = 0; column <= TRN_CELLS; ++column)
        {
            const Corner at = CornerOf(chunk, column, row);
            mesh.lowVertices[tables.vertexNumbers[row][column]] = {
                PositionAt(mesh.terrain, at), NormalAt(mesh.terrain.heights, at), {TextureAt(column), TextureAt(row)}};
        }
}

void BuildHighVertices(TerrainMesh& mesh, const TrnChunk& chunk)
{
    // Up to four cells share a corner.
    SpaceVector<Vec3> normals;
    normals.reserve(TRN_VERTICES);
    for (uint32_t row = 0; row <= TRN_CELLS; ++row)
        for (uint32_t column = 0; column <= TRN_CELLS; ++column)
            normals.push_back(NormalAt(mesh.terrain.heights, CornerOf(chunk, column, row)));

    mesh.highVertices.resize(TRN_HIGH_VERTICES);
    TrnHighVertex* vertex = mesh.highVertices.data();
    for (uint32_t row = 0; row < TRN_CELLS; ++row)
        for (uint32_t column = 0; column < TRN_CELLS; ++column)
            for (uint32_t i = 0; i < 4; ++i, ++vertex)
            {
                const uint32_t x = column + i % 2, y = row + i / 2;
                vertex->position = PositionAt(mesh.terrain, CornerOf(chunk, x, y));
                vertex->normal = normals[y * (TRN_CELLS + 1) + x];
                vertex->uv = {static_cast<float>(x) / TRN_CELLS, static_cast<float>(y) / TRN_CELLS};
            }
    TrnPlaceLayers(mesh.terrain, chunk, mesh.highVertices);
}

// Two triangles for each cell.
const std::vector<uint16_t>& HighIndices()
{
    static const std::vector<uint16_t>& indices = *new std::vector<uint16_t>(
        []
        {
            std::vector<uint16_t> all;
            for (uint32_t first = 0; first < TRN_HIGH_VERTICES; first += 4)
                for (const uint32_t corner : {0, 1, 2, 2, 1, 3})
                    all.push_back(static_cast<uint16_t>(first + corner));
            return all;
        }());
    return indices;
}

// How far the ground lies from the two triangles that would stand for a square: the mean of squares.
uint8_t RoughnessOf(const Terrain& terrain, const TrnChunk& chunk, const TrnSquare& square)
{
    const Corner first = CornerOf(chunk, square.corner.column, square.corner.row);
    const uint32_t size = square.size;
    const MsGrid<float>& heights = terrain.heights;
    const float corners[] = {heights.At(first.column, first.row), heights.At(first.column + size, first.row),
                             heights.At(first.column, first.row + size),
                             heights.At(first.column + size, first.row + size)};
    const float step = 1.0f / static_cast<float>(size);
    const struct
    {
        float start, alongX, alongY;
    } planes[] = {
        {corners[0], (corners[1] - corners[0]) * step, (corners[2] - corners[0]) * step},
        {corners[1] + corners[2] - corners[3], (corners[3] - corners[2]) * step, (corners[3] - corners[1]) * step}};
    float sums[2] = {};
    for (uint32_t y = 0; y <= size; ++y)
        for (uint32_t x = 0; x <= size; ++x)
        {
            const bool isSecond = x + y > size;
            const auto& plane = planes[isSecond];
            const float distance = heights.At(first.column + x, first.row + y) - plane.start -
                                   plane.alongX * static_cast<float>(x) - plane.alongY * static_cast<float>(y);
            sums[isSecond] += distance * distance;
        }
    float sum = 0;
    for (uint32_t i = 0; i < 2; ++i)
    {
        const Vec2 slope = Vec2{planes[i].alongX, planes[i].alongY} / MAP_CELL;
        sum += sums[i] / (1 + Vec2LengthSquared(slope));     // from the plane, not from above it
    }
    const auto count = static_cast<float>((size + 1) * (size + 1));
    return static_cast<uint8_t>(MathRoundToUint(std::min(4 * std::sqrt(sum) / count, 255.0f)));
}

// --- Borders of blocks, to be looked at ---

constexpr uint32_t BORDER_COLOR = 0x6000FF00, MIDDLE_COLOR = 0x600F0FFF;

// A small ridge that follows the ground along a row or a column of the block.
void AddRidge(const Terrain& terrain, const TrnChunk& chunk, uint32_t line, bool isColumn, std::vector<Vec3>& vertices,
              std::vector<uint16_t>& indices)
{
    constexpr float HALF_WIDTH = 12, DEPTH = 50;
    const Vec3 across = isColumn ? Vec3{HALF_WIDTH, 0, 0} : Vec3{0, HALF_WIDTH, 0}, down = {0, 0, DEPTH};
    for (uint32_t i = 0; i < TRN_CELLS; ++i)
    {
        const auto first = static_cast<uint32_t>(vertices.size());
        for (const uint32_t end : {i, i + 1})
        {
            const Vec3 ridge = PositionAt(terrain, isColumn ? CornerOf(chunk, line, end) : CornerOf(chunk, end, line));
            vertices.insert(vertices.end(), {ridge, ridge - across + down, ridge + across + down});
        }
        for (const uint32_t corner : {0, 1, 3, 3, 1, 4, 0, 3, 2, 2, 3, 5})
            indices.push_back(static_cast<uint16_t>(first + corner));
    }
}
}

void TrnBuildVertices(TerrainMesh& mesh, const TrnChunk& chunk)
{
    (chunk.flags & TRN_CHUNK_WANTS_HIGH ? BuildHighVertices : BuildLowVertices)(mesh, chunk);
}

void TrnMakeGeoset(TerrainMesh& mesh, TrnChunk& chunk)
{
    const bool isHigh = chunk.flags & TRN_CHUNK_WANTS_HIGH;
    const std::vector<uint16_t>& indices = HighIndices();
    chunk.nextGeoset.reset(isHigh ? GrGeosetCreate(TRN_HIGH_VERTICES, TRN_HIGH_FORMAT, mesh.highVertices.data(),
                                                   static_cast<uint32_t>(indices.size()), indices.data())
                                  : GrGeosetCreate(TRN_VERTICES, TRN_LOW_FORMAT, mesh.lowVertices.data(), 0, nullptr));
    chunk.flags = isHigh ? chunk.flags | TRN_CHUNK_NEXT_GEOSET_HIGH : chunk.flags & ~TRN_CHUNK_NEXT_GEOSET_HIGH;
}

void TrnFindRoughness(const Terrain& terrain, TrnChunk& chunk)
{
    for (uint32_t i = 0; i < TRN_SPLIT_SQUARES; ++i)
        chunk.roughness[i] = RoughnessOf(terrain, chunk, TrnGetTables().squares[i]);
}

void TrnFindSummits(const Terrain& terrain, TrnChunk& chunk)
{
    const TrnTables& tables = TrnGetTables();
    const auto heightAt = [&](uint16_t vertex)
    {
        const TrnPlace place = tables.vertexPlaces[vertex];
        const Corner at = CornerOf(chunk, place.column, place.row);
        return terrain.heights.At(at.column, at.row);
    };
    // From the smallest squares up, each from its quarters.
    for (uint32_t number = TRN_SPLIT_SQUARES; number-- > 0;)
    {
        const TrnSquare& square = tables.squares[number];
        std::array<uint16_t, 9> candidates;
        uint32_t count = 0;
        if (square.size == 2)
            for (uint32_t i = 0; i < 9; ++i)
                candidates[count++] = tables.vertexNumbers[square.corner.row + i / 3][square.corner.column + i % 3];
        else
            for (uint32_t quarter = 0; quarter < 4; ++quarter)
                candidates[count++] = chunk.summits[4 * number + 1 + quarter];
        chunk.summits[number] = *std::ranges::min_element(std::span(candidates).first(count), {}, heightAt);
    }
}

void TrnCommit(TerrainMesh& mesh, TrnChunk& chunk)
{
    chunk.toCommit.Unlink();
    if (chunk.nextGeoset)
        chunk.borderModel.reset();

    const bool isHigh = chunk.flags & TRN_CHUNK_IS_HIGH;
    const bool nextGeosetIsHigh = chunk.flags & TRN_CHUNK_NEXT_GEOSET_HIGH;
    const bool nextMaterialIsHigh = chunk.flags & TRN_CHUNK_NEXT_MATERIAL_HIGH;
    if (chunk.model && chunk.nextGeoset && nextGeosetIsHigh == isHigh)
    {
        chunk.geoset = std::move(chunk.nextGeoset);
        GrModelSetGeoset(chunk.model.get(), 0, chunk.geoset.get());
    }
    if (chunk.model && chunk.nextMaterial && nextMaterialIsHigh == isHigh)
    {
        chunk.material = std::move(chunk.nextMaterial);
        GrModelSetMaterial(chunk.model.get(), 0, chunk.material.get());
    }
    // Another form needs both; until then the old one stays.
    if (chunk.nextGeoset && chunk.nextMaterial && nextGeosetIsHigh == nextMaterialIsHigh)
    {
        chunk.geoset = std::move(chunk.nextGeoset);
        chunk.material = std::move(chunk.nextMaterial);
        const HGrGeoset geosets[] = {chunk.geoset.get()};
        const HGrMaterial materials[] = {chunk.material.get()};
        chunk.model.reset(GrModelCreate(geosets, materials));
        GrModelResetTransform(chunk.model.get(), 0);
        GrModelSetCategory(chunk.model.get(), MODEL_CATEGORY);
        chunk.flags = nextGeosetIsHigh ? chunk.flags | TRN_CHUNK_IS_HIGH : chunk.flags & ~TRN_CHUNK_IS_HIGH;
    }
    if (chunk.hasIndices && chunk.geoset && !chunk.nextGeoset)
    {
        if (!(chunk.flags & TRN_CHUNK_IS_HIGH) && !chunk.indices.empty())
            GrGeosetSetIndices(chunk.geoset.get(), static_cast<uint32_t>(chunk.indices.size()), chunk.indices.data(),
                               chunk.vertices);
        chunk.hasIndices = false;
        chunk.drawnBox = chunk.currentBox;
    }
    chunk.flags &= ~TRN_CHUNK_AWAITS_HIGH;
    TrnPlaceWholeTexture(mesh.terrain, chunk);
}

void TrnUpdateBorderModel(TerrainMesh& mesh, TrnChunk& chunk)
{
    if (!mesh.showsBorders)
    {
        chunk.borderModel.reset();
        return;
    }
    if (chunk.borderModel)
        return;
    const auto columns = static_cast<int32_t>(mesh.terrain.columns / TRN_CELLS);
    const auto rows = static_cast<int32_t>(mesh.terrain.rows / TRN_CELLS);
    std::vector<Vec3> vertices[2];
    std::vector<uint16_t> indices[2];
    AddRidge(mesh.terrain, chunk, 0, true, vertices[0], indices[0]);
    AddRidge(mesh.terrain, chunk, 0, false, vertices[0], indices[0]);
    // Where agents can't go any more.
    const auto isSecond = [](int32_t place, int32_t count) { return place == 1 || place == count - 2; };
    const auto isInner = [](int32_t place, int32_t count) { return place > 0 && place < count - 1; };
    if (isSecond(chunk.column, columns) && isInner(chunk.row, rows))
        AddRidge(mesh.terrain, chunk, TRN_CELLS / 2, true, vertices[1], indices[1]);
    if (isSecond(chunk.row, rows) && isInner(chunk.column, columns))
        AddRidge(mesh.terrain, chunk, TRN_CELLS / 2, false, vertices[1], indices[1]);

    constexpr uint32_t COLORS[] = {BORDER_COLOR, MIDDLE_COLOR};
    std::vector<Owned<HGrGeoset>> geosets;
    std::vector<Owned<HGrMaterial>> materials;
    std::vector<HGrGeoset> geosetHandles;
    std::vector<HGrMaterial> materialHandles;
    for (uint32_t i = 0; i < 2; ++i)
    {
        if (vertices[i].empty())
            continue;
        geosets.emplace_back(GrGeosetCreate(static_cast<uint32_t>(vertices[i].size()), GR_FVF_POSITION,
                                            vertices[i].data(), static_cast<uint32_t>(indices[i].size()),
                                            indices[i].data()));
        materials.emplace_back(
            GrBuildColorMaterialEx(COLORS[i], GR_MATERIAL_TWO_SIDED | GR_MATERIAL_NO_DEPTH_WRITE, 0));
        geosetHandles.push_back(geosets.back().get());
        materialHandles.push_back(materials.back().get());
    }
    chunk.borderModel.reset(GrModelCreate(geosetHandles, materialHandles));
    GrModelResetTransform(chunk.borderModel.get(), 0);
}
