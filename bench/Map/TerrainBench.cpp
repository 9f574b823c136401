#include "../../tests/Map/Terrain/TerrainFixture.h"
#include "../../tests/Support/TestRoot.h"
#include "../../tools/Support/TerrainTexture.h"
#include "Base/rtl/HashBytes.h"
#include "Engine/Terrain/TrnCodec.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgDxt.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"

#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <zlib.h>

#include <cstring>

BENCH(TerrainImport)
{
    Terrain made(BlockRect(64, 64), 0);
    ShapeHills(made);
    const std::vector<uint8_t> full = FullOf(made);
    Require(ImportFrom(made.rect, full) != nullptr, "importing terrain");
    CompareSpeed(
        "terrain, import of 2,048 x 2,048 cells, beside memcpy", 0.33, [&] { Keep(ImportFrom(made.rect, full)); },
        [&]
        {
            const std::vector<uint8_t> copy(full.begin(), full.end());
            Keep(copy.data());
        });
}

BENCH(TerrainHeights)
{
    Terrain made(BlockRect(8, 8), 0);
    Shape(made,
          [](uint32_t x, uint32_t y)
          {
              const float noise = static_cast<float>(HashKey32(x << 16 | y) & 7);
              return std::round(500 * std::sin(float(x) / 31) * std::cos(float(y) / 27) + noise);
          });
    std::vector<uint8_t> ours;
    ByteWriter out(ours);
    WriteTerrainHeights(made.heights, out);

    std::vector<int16_t> numbers;
    for (uint32_t row = 0; row < made.rows; ++row)
        for (const float height : made.heights.Row(row).first(made.columns))
            numbers.push_back(static_cast<int16_t>(height));
    const uLong size = numbers.size() * sizeof(int16_t);
    uLongf packedSize = compressBound(size);
    std::vector<uint8_t> packed(packedSize);
    Require(compress2(packed.data(), &packedSize, reinterpret_cast<const Bytef*>(numbers.data()), size, 6) == Z_OK,
            "compressing heights");

    MsGrid<float> heights(made.columns, made.rows);
    CompareSpeed(
        "terrain, heights unpacked, beside zlib", 0.5,
        [&]
        {
            ByteReader in(ours);
            Require(TrnDecodeHeights(in, heights), "unpacking heights");
        },
        [&]
        {
            uLongf length = size;
            Require(uncompress(reinterpret_cast<Bytef*>(numbers.data()), &length, packed.data(), packedSize) == Z_OK,
                    "inflating heights");
        });
    PrintFigure("terrain, size of packed heights", double(ours.size()), double(packedSize), "B",
                double(ours.size()) / double(packedSize), 1, Better::LOWER);
}

// All of a near block's texture, with its light, beside the composing alone: three layers, of which one covers half.
BENCH(TerrainTextures)
{
    const BenchDevice device;
    TrnPrefSet(TrnPref::DETAIL, 0);
    Terrain terrain(BlockRect(1, 1), 0);
    terrain.groups = {0, 1, 2};
    terrain.surfaces = {0, 0, 0};
    const TestRoot root;
    const Array<uint8_t> file = TerrainTexturePainter({1, {60, 80, 40}, {110, 130, 60}, 7}).Encode(u"dds");
    for (const char16_t* name : {u"C:\\a.dds", u"C:\\b.dds", u"C:\\c.dds"})
    {
        root.Write(std::string(name + 3, name + 8), {file.begin(), file.end()});
        terrain.textureNames.Add(name);
    }
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (uint32_t column = 0; column < terrain.columns; ++column)
            terrain.textures.At(column, row) = (column / 4 + row / 5) % 3;
    terrain.textures.RepeatEdges();
    const Vec3 eye = {terrain.rect.x0 + 1500, terrain.rect.y1 - 1500, -300};
    TrnUpdateFrame(terrain, eye, eye, true);

    const ImgDxtPixels pattern = {0xFF405030, 0xFF506040, 0xFF304020, 0xFF405038, 0xFF607040, 0xFF405030,
                                  0xFF485838, 0xFF304028, 0xFF405030, 0xFF506040, 0xFF304020, 0xFF405038,
                                  0xFF607040, 0xFF405030, 0xFF485838, 0xFF304028};
    uint8_t layer[16];
    ImgDxtPixels copy;
    std::copy_n(pattern, IMG_DXT_PIXELS, copy);
    ImgDxtEncodeBlock(layer, copy, {IMG_DXT_EXPLICIT, IMG_DXT_PLAIN});
    std::vector<ImgDxtColorPart> blocks(256 * 256);
    CompareSpeed(
        "terrain, texture of a block, beside the image library", 4,
        [&]
        {
            TrnPrefSet(TrnPref::DETAIL, TrnPrefGet(TrnPref::DETAIL) ^ 1);     // both compose the same
            TrnPrefsApply(terrain);
        },
        [&]
        {
            for (ImgDxtColorPart& block : blocks)
            {
                ImgDxtPixels base, above;
                ImgDxtDecodeBlock(base, layer, {IMG_DXT_EXPLICIT, IMG_DXT_PLAIN});
                ImgDxtDecodeBlock(above, layer, {IMG_DXT_EXPLICIT, IMG_DXT_PLAIN});
                for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                    base[i] = (base[i] & 0xFEFEFEFE) / 2 + (above[i] & 0xFEFEFEFE) / 2;
                block = ImgDxtEncodeColor(base, 0);
            }
            Keep(blocks.data());
        });
    TrnPrefSet(TrnPref::DETAIL, 2);
}

BENCH(TerrainAltitude)
{
    Terrain terrain(BlockRect(4, 4), 0);
    ShapeHills(terrain);
    const int side = static_cast<int>(terrain.columns);
    std::vector<float> heights;
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (const float height : terrain.heights.Row(row).first(terrain.columns))
            heights.push_back(-height);
    btHeightfieldTerrainShape shape(side, side, heights.data(), 1, -5000, 5000, 2, PHY_FLOAT, false);
    shape.setLocalScaling({MAP_CELL, MAP_CELL, 1});
    shape.buildAccelerator();

    // Both answer the height and the slope.
    struct Ray : btTriangleRaycastCallback
    {
        using btTriangleRaycastCallback::btTriangleRaycastCallback;
        btVector3 normal;
        btScalar reportHit(const btVector3& hitNormal, btScalar fraction, int, int) override
        {
            normal = hitNormal;
            return fraction;
        }
    };
    std::vector<Vec2> places;
    for (uint32_t i = 0; i < 1000; ++i)
        places.push_back(
            {200 + static_cast<float>(HashKey32(i) % 11000), 200 + static_cast<float>(HashKey32(i + 5000) % 11000)});
    CompareSpeed(
        "terrain, altitude under a point, beside Bullet's ray", 5,
        [&]
        {
            for (const Vec2& place : places)
            {
                const auto ground = TrnQueryAltitude(terrain, Vec2{terrain.rect.x0, terrain.rect.y0} + place, 0);
                Require(ground && ground->Normal().z < 0, "finding the ground");
            }
        },
        [&]
        {
            const float half = MAP_CELL * static_cast<float>(side - 1) / 2;
            for (const Vec2& place : places)
            {
                const btVector3 above = {place.x - half, place.y - half, 4900}, below = {above.x(), above.y(), -4900};
                Ray ray(above, below);
                shape.performRaycast(&ray, above, below);
                Require(ray.m_hitFraction < 1 && ray.normal.z() > 0, "finding the ground");
            }
        });
}

// At the speed of somebody who runs, past the borders of some blocks, with new ground all the time.
BENCH(TerrainRunning)
{
    constexpr float SPEED = 300, FRAMES = 60;
    constexpr double FRAME = 1000 / double{FRAMES};
    const BenchDevice device;
    Terrain terrain(BlockRect(24, 24), 0);
    ShapeHills(terrain);
    terrain.viewDistance = 8 * MAP_BLOCK;
    std::vector<HGrModel> models;
    Vec3 eye = {terrain.rect.x0 + 30000, terrain.rect.y0 + 36000, -900};
    const auto step = [&](float distance)
    {
        eye.x += distance;
        eye.y += distance * 0.4f;
        TrnUpdateFrame(terrain, eye, eye, true);
        models.clear();
        TrnRender(terrain, 0, models);
    };
    step(0);
    std::vector<double> times;
    for (int frame = 0; frame < 2400; ++frame)
    {
        times.push_back(SecondsOf([&] { step(SPEED / FRAMES); }) * 1000);
        GrDeviceEndFrame(device.device.get());
    }
    double sum = 0;
    for (const double time : times)
        sum += time;
    const double mean = sum / double(times.size()), most = *std::ranges::max_element(times);
    PrintFigure("terrain while running, of a frame", mean, FRAME, "ms", mean / FRAME, 0.15, Better::LOWER);
    PrintFigure("terrain while running, the worst frame", most, FRAME, "ms", most / FRAME, 0.5, Better::LOWER);

    for (int frame = 0; frame < 200; ++frame)
        step(0);
    PrintNone("terrain while standing, allocations", CountAllocations([&] { step(0); }, 100), 0, "allocations");
}
