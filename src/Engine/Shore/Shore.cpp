// A shore is a chain of points. Along it lies a strip whose texture runs up the beach and back; two copies of each strip
// take turns. Only the blocks around the camera have geometry.
#include "Engine/Shore/Shore.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Map/MapVis.h"
#include "Engine/Services/MsWindow.h"
#include "Engine/Terrain/Terrain.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Image/GrImage.h"

#include <cmath>
#include <numbers>
#include <unordered_map>

namespace
{
constexpr int32_t REACH = 5;                  // blocks around that of the camera
constexpr uint32_t BLOCK_LEVEL = 4;           // of visibility
constexpr float TEXEL = 6.0f / 7;             // in units of the world
constexpr size_t MOST_POINTS = 0x3FFF;        // up to four vertices each, with indices of 16 bits
constexpr size_t MOST_TOGETHER = 1 << 15;     // of all chains around a block, which it looks through
constexpr size_t MOST_STRIPS = 64;            // in a block, as many as a model has transforms for
constexpr uint32_t SORT_ORDER = 6;
constexpr float SECOND_SHIFT = -0.65f;     // of the second copy, along the shore

struct Chain
{
    std::vector<Vec2> points;
    bool isClosed = false;
    float z = 0;
    float alpha = 1;
    float period = 0;     // of its waves, in seconds; 0: they stand still
    const char16_t* texture = nullptr;
    Rect bounds;

    size_t SegmentCount() const { return points.size() - !isClosed; }
};

struct Block
{
    std::vector<float> periods;     // of its strips
    std::array<Owned<HGrModel>, 2> models;
};

struct Vertex
{
    Vec3 position;
    uint32_t argb;
    Vec2 texture;
};
constexpr GrFvf VERTEX_FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;
static_assert(sizeof(Vertex) == 24);
constexpr uint32_t CLEAR = 0xFFFFFF;

// --- The strip along a chain, as far as it begins in a block ---

class StripMaker
{
public:
    StripMaker(const Chain& chain, const ImgSize& texture, const Rect& block)
        : m_chain(chain), m_texture(texture), m_block(block)
    {
    }

    Owned<HGrGeoset> Make()
    {
        const size_t segments = m_chain.SegmentCount();
        for (size_t i = 0; i < segments; ++i)
        {
            const size_t next = (i + 1) % m_chain.points.size();
            if (IsInside(i))
            {
                AddPair(i);
                const size_t first = m_vertices.size() - 2;
                for (const size_t index : {first, first + 3, first + 1, first, first + 2, first + 3})
                    m_indices.push_back(static_cast<uint16_t>(index));
            }
            const float length = std::sqrt(Vec2LengthSquared(m_chain.points[next] - m_chain.points[i]));
            m_u += length / TEXEL / static_cast<float>(m_texture.width);
            if (IsInside(i) && (i + 1 == segments || !IsInside(next)))
                AddPair(next);
        }
        if (m_vertices.empty())
            return {};
        TurnCrossed();
        return Owned<HGrGeoset>(GrGeosetCreate(static_cast<uint32_t>(m_vertices.size()), VERTEX_FORMAT,
                                               m_vertices.data(), static_cast<uint32_t>(m_indices.size()),
                                               m_indices.data()));
    }

private:
    bool IsInside(size_t point) const
    {
        const Vec2& at = m_chain.points[point];
        return at.x >= m_block.x0 && at.x < m_block.x1 && at.y >= m_block.y0 && at.y < m_block.y1;
    }

    // Towards the water, from the segments around.
    Vec2 NormalAt(size_t point) const
    {
        const auto count = static_cast<int32_t>(m_chain.points.size());
        const int32_t around = m_chain.isClosed && count < 8 ? 1 : 2;
        Vec2 sum;
        for (int32_t i = static_cast<int32_t>(point) - around; i < static_cast<int32_t>(point) + around; ++i)
        {
            if (!m_chain.isClosed && (i < 0 || i + 1 >= count))
                continue;
            const Vec2 way = m_chain.points[static_cast<size_t>((i + 1 + count) % count)] -
                             m_chain.points[static_cast<size_t>((i + count) % count)];
            sum += Vec2{-way.y, way.x};
        }
        Vec2NormalizeInPlace(sum);
        return sum;
    }

    // Out on the water, and on the shore.
    void AddPair(size_t point)
    {
        const Vec2& at = m_chain.points[point];
        const Vec2 out = at + NormalAt(point) * (static_cast<float>(m_texture.height) * TEXEL);
        const bool isEnd = !m_chain.isClosed && (point == 0 || point + 1 == m_chain.points.size());
        const uint32_t color = CLEAR | static_cast<uint32_t>(m_chain.alpha * 255) << 24;
        m_vertices.push_back({{out.x, out.y, m_chain.z / 2}, CLEAR, {m_u, 1}});
        m_vertices.push_back({{at.x, at.y, m_chain.z}, isEnd ? CLEAR : color, {m_u, 0}});
    }

    // In a narrow bay the outer edge runs backwards.
    void TurnCrossed()
    {
        for (size_t i = 3; i < m_indices.size(); i += 6)
        {
            Vertex& start = m_vertices[m_indices[i]];
            Vertex& end = m_vertices[m_indices[i + 1]];
            const Vec3& shore = m_vertices[m_indices[i + 2]].position;
            if (Vec3Cross(shore - end.position, start.position - end.position).z >= 0)
                std::swap(start, end);
        }
    }

    const Chain& m_chain;
    const ImgSize m_texture;
    const Rect m_block;
    std::vector<Vertex> m_vertices;
    std::vector<uint16_t> m_indices;
    float m_u = 0;
};

ImgSize ReadTextureSize(const char16_t* texture, size_t& bytes)
{
    ImgView image;
    if (texture && bytes < MS_MOST_PICTURE_BYTES)
    {
        const FileContent content(texture);
        bytes += content.Bytes().size();
        if (GrImageDecode(content.Bytes(), image, GrImageWant::SIZE))
            return image.size;
    }
    LogPrint(LOG_FAILURE, "Could not get texture dimensions for shore texture.");
    return {128, 128};
}

// --- How waves run ---

struct Wave
{
    float offset;     // of the texture
    float alpha;
};
Wave WaveAt(float phase)
{
    constexpr float pi = std::numbers::pi_v<float>;
    constexpr float height = 1.0625f;
    if (phase < 0.5f)
        return {std::sin(phase * pi) * height - 1, 0.4f * std::pow(2 * phase, 8.0f) + 0.5f};
    const float back = phase - 0.5f;
    return {std::cos(back * pi / 2) * height - 1, 0.9f * std::cos(back * pi)};
}

void MoveStrip(HGrModel model, uint32_t strip, float phase, float shift, uint32_t color)
{
    const Wave wave = WaveAt(phase);
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {shift, wave.offset, 0});
    GrModelSetTextureTransform(model, strip);
    const auto alpha = static_cast<uint32_t>(std::clamp(wave.alpha * 255, 0.0f, 255.0f));
    GrModelSetPartColor(model, strip, color | alpha << 24);
}
}

struct ShoreSet
{
    Rect map;
    std::vector<Chain> chains;
    std::unordered_map<const char16_t*, ImgSize> textureSizes;     // of those that were needed
    size_t textureBytes = 0;                                       // that were read for them
    MsWindow<Block> blocks{2 * REACH, 2 * REACH};
    double seconds = 0;
    uint32_t color = 0xFFFFFF;
    bool hasStages = true;     // until the device refuses them

    int32_t Columns() const { return static_cast<int32_t>(std::lround((map.x1 - map.x0) / MAP_BLOCK)); }
    int32_t Rows() const { return static_cast<int32_t>(std::lround((map.y1 - map.y0) / MAP_BLOCK)); }

    const ImgSize& SizeOf(const char16_t* texture);
    HGrMaterial MakeMaterial(const Chain& chain, uint32_t strip);
    void Build(Block& block, int32_t column, int32_t row);
    void Move(Block& block, float z);
};

const ImgSize& ShoreSet::SizeOf(const char16_t* texture)
{
    const auto [known, isNew] = textureSizes.try_emplace(texture);
    if (isNew)
        known->second = ReadTextureSize(texture, textureBytes);
    return known->second;
}

// The waves take the colour of their vertices and that of the strip. Where stages can't do that, they only move.
HGrMaterial ShoreSet::MakeMaterial(const Chain& chain, uint32_t strip)
{
    constexpr uint32_t flags = GR_LAYER_CLAMP_V | GR_LAYER_TRANSFORM | GR_LAYER_ANISOTROPIC;
    const Owned<HGrTexture> texture(chain.texture ? GrTextureLoad(chain.texture) : nullptr);
    if (hasStages)
    {
        const GrMatPassStage stages[] = {
            {texture.get(),
             GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA | GR_ARG_COMBINE_COLOR_B | GR_ARG_COMBINE_ALPHA_B,
             GR_OP_MULTIPLY, GR_OP_MULTIPLY, flags, 0, static_cast<int32_t>(strip)},
            {nullptr, GR_ARG_COLOR_A | GR_ARG_ALPHA_A, GR_OP_MULTIPLY, GR_OP_MULTIPLY}};
        const GrMatPass pass = {GR_OP_BLEND, stages};
        Owned<HGrMaterial> material(GrMaterialCreateEx(std::span(&pass, 1), GR_MATERIAL_NO_DEPTH_WRITE, SORT_ORDER));
        if (GrDevicePrepareMaterial(nullptr, material.get()))
            return material.release();
        hasStages = false;
    }
    const GrMatLayer layer = {texture.get(), GR_OP_BLEND, flags | GR_LAYER_LIT | GR_LAYER_LIGHT_ALPHA, 0,
                              static_cast<int32_t>(strip)};
    return GrMaterialCreate(std::span(&layer, 1), GR_MATERIAL_NO_DEPTH_WRITE, SORT_ORDER);
}

void ShoreSet::Build(Block& block, int32_t column, int32_t row)
{
    const Vec2 corner = {map.x0 + static_cast<float>(column) * MAP_BLOCK, map.y0 + static_cast<float>(row) * MAP_BLOCK};
    const Rect rect = RectFromPosSize(corner, {MAP_BLOCK, MAP_BLOCK});
    std::vector<Owned<HGrGeoset>> geosets;
    std::vector<Owned<HGrMaterial>> materials;
    std::vector<HGrGeoset> lentGeosets;
    std::vector<HGrMaterial> lentMaterials;
    size_t total = 0;
    for (const Chain& chain : chains)
    {
        const Rect& bounds = chain.bounds;
        if (bounds.x0 >= rect.x1 || bounds.x1 < rect.x0 || bounds.y0 >= rect.y1 || bounds.y1 < rect.y0 ||
            geosets.size() == MOST_STRIPS)
            continue;
        total += chain.points.size();
        if (total > MOST_TOGETHER)
            break;
        Owned<HGrGeoset> strip = StripMaker(chain, SizeOf(chain.texture), rect).Make();
        if (!strip)
            continue;
        materials.emplace_back(MakeMaterial(chain, static_cast<uint32_t>(geosets.size())));
        lentMaterials.push_back(materials.back().get());
        lentGeosets.push_back(strip.get());
        geosets.push_back(std::move(strip));
        block.periods.push_back(chain.period);
    }
    if (geosets.empty())
        return;
    block.models[0].reset(GrModelCreate(lentGeosets, lentMaterials));
    if (block.models[0])
        block.models[1].reset(GrModelClone(block.models[0].get()));
}

void ShoreSet::Move(Block& block, float z)
{
    if (!block.models[0] || !block.models[1])
        return;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, {0, 0, z});
    for (const Owned<HGrModel>& model : block.models)
        GrModelSetTransform(model.get(), 0);
    for (uint32_t strip = 0; strip < block.periods.size(); ++strip)
    {
        const double period = block.periods[strip];
        const auto phase = [&](double ahead)
        {
            const double waves = seconds / period + ahead;
            return period > 0 ? static_cast<float>(waves - std::floor(waves)) : 0.5f;
        };
        MoveStrip(block.models[0].get(), strip, phase(0), 0, color);
        MoveStrip(block.models[1].get(), strip, phase(0.5), SECOND_SHIFT, color);
    }
}

void ShrDestroy(ShoreSet* shore)
{
    delete shore;
}

OwnedShore ShrCreate(const Rect& map)
{
    OwnedShore shore(new ShoreSet);
    shore->map = map;
    return shore;
}

namespace
{
bool ReadChain(ByteReader& in, const MsNames& names, std::vector<Chain>& chains)
{
    const auto stored = in.Read<ShoreStoredChain>();
    Chain chain;
    chain.points = in.ReadList<Vec2>(stored.points);
    const uint32_t name = in.U32();
    const float alpha = stored.alpha, speed = stored.waveSpeed;
    if (in.HasFailed() || !(alpha >= 0 && alpha <= 1) || !std::isfinite(speed) || !MapIsPlace({0, 0, stored.level}) ||
        !names.Has(name) || chain.points.size() > MOST_POINTS ||
        !std::ranges::all_of(chain.points, [](const Vec2& point) { return MapIsPlace(point); }))
        return false;
    if (chain.points.size() < 2)
        return true;     // there is nothing to draw
    chain.isClosed = stored.isClosed & 1;
    chain.z = stored.level - 1;
    chain.alpha = alpha;
    chain.period = speed > 0 ? 1 / speed : 0;
    chain.texture = names.At(name);
    chain.bounds = RectAround(chain.points[0], 0);
    for (const Vec2& point : chain.points)
        chain.bounds = {std::min(chain.bounds.x0, point.x), std::min(chain.bounds.y0, point.y),
                        std::max(chain.bounds.x1, point.x), std::max(chain.bounds.y1, point.y)};
    chains.push_back(std::move(chain));
    return true;
}
}

OwnedShore ShrImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names)
{
    OwnedShore shore = ShrCreate(map);
    ByteReader in(bytes);
    const auto header = in.Read<MapLayerHeader>();
    if (header.magic != SHORE_HEADER.magic || header.version != SHORE_HEADER.version)
        return nullptr;
    for (uint32_t count = in.U32(); count; --count)
        if (!ReadChain(in, names, shore->chains))
            return nullptr;
    return MsChunkExpect(MsMode::BLOATED, in, MS_CHUNK_END) ? std::move(shore) : nullptr;
}

void ShrUpdate(ShoreSet& shore, const Vec3& eye, float seconds, float waterZ)
{
    shore.seconds += seconds;
    if (shore.chains.empty())
        return;
    const Rect& map = shore.map;
    const int32_t column = MathFloorToInt((std::clamp(eye.x, map.x0, map.x1) - map.x0) / MAP_BLOCK);
    const int32_t row = MathFloorToInt((std::clamp(eye.y, map.y0, map.y1) - map.y0) / MAP_BLOCK);
    shore.blocks.MoveTo(
        {std::max(column - REACH, 0), std::max(row - REACH, 0), std::min(column + REACH, shore.Columns()),
         std::min(row + REACH, shore.Rows())},
        [](Block& block, int32_t, int32_t) { block = {}; },
        [&](Block& block, int32_t x, int32_t y) { shore.Build(block, x, y); });

    GrTransPush(GR_TRANS_MODEL);
    GrTransPush(GR_TRANS_TEXTURE);
    shore.blocks.ForEach([&](Block& block, int32_t, int32_t) { shore.Move(block, std::min(waterZ, 0.0f)); });
    GrTransPop(GR_TRANS_TEXTURE);
    GrTransPop(GR_TRANS_MODEL);
}

void ShrSetLight(ShoreSet& shore, const TrnLight& light)
{
    const float share = light.countsTwice ? 2 : 1;
    shore.color = 0;
    for (const uint32_t shift : {0, 8, 16})
    {
        const auto channel = [&](uint32_t argb) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
        const float lit = channel(light.ambient) * light.ambientIntensity +
                          light.sunDirection.z * channel(light.sun) * light.sunIntensity;
        shore.color |= static_cast<uint32_t>(std::clamp(share * lit * 255, 0.0f, 255.0f)) << shift;
    }
}

size_t ShrRender(ShoreSet& shore, std::vector<HGrModel>& models)
{
    const size_t before = models.size();
    shore.blocks.ForEach(
        [&](const Block& block, int32_t column, int32_t row)
        {
            // Visibility counts its rows from the north.
            if (block.models[0] && MapVisViews(BLOCK_LEVEL, column, shore.Rows() - 1 - row) & 1 << MAP_VIEW_EYE)
                for (const Owned<HGrModel>& model : block.models)
                    if (model)
                        models.push_back(model.get());
        });
    return models.size() - before;
}
