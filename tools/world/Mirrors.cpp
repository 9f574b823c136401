#include "Mirrors.h"

#include "../Support/Noise.h"
#include "Base/rtl/Math.h"
#include "Graphics/Image/GrImage.h"

#include <cstring>
#include <numbers>

namespace
{
constexpr uint32_t SIDE = 32, FACES = 6;

// Where a face looks to, and where its right and its lower edge lie. Up is -z.
struct Face
{
    Vec3 middle, right, down;
};
constexpr Face VIEWS[FACES] = {{{1, 0, 0}, {0, 0, -1}, {0, -1, 0}}, {{-1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
                               {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},   {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}},
                               {{0, 0, 1}, {1, 0, 0}, {0, -1, 0}},  {{0, 0, -1}, {-1, 0, 0}, {0, -1, 0}}};

// Clear above, pale over the hills, warm around the sun, and the meadow below.
Color SkyAt(const WorldDescription& world, const Vec3& way)
{
    const auto find = [&](const char* name) { return *world.palette.Find(name); };
    const float height = -way.z, sun = world.sun * std::numbers::pi_v<float> / 180;
    const float near = std::max(-way.x * std::cos(sun) + height * std::sin(sun), 0.0f);
    Color color = Mix(find("haze"), find("sky"), SmoothStep(0.05f, 0.8f, height));
    color = Mix(color, find("sun"), 0.8f * std::pow(near, 12.0f));
    const float clouds = Billows(Vec2{way.x, way.y} / std::max(height + 0.3f, 0.3f) * 2, 7, 3);
    color = Mix(color, find("cloud"), 0.7f * SmoothStep(0.05f, 0.4f, clouds));
    return Mix(color, Brighten(find("grass"), 0.7f), SmoothStep(0.06f, -0.1f, height));
}

}

// A file of its own kind, which has the picture of one face after another behind the header of the first.
std::vector<uint8_t> MakeReflection(const WorldDescription& world)
{
    std::vector<uint8_t> cube;
    constexpr size_t HEADER = 128, KIND = 112;
    constexpr uint32_t ALL_FACES = 0xFE00;
    constexpr ImgSize SIZE = {SIDE, SIDE};
    for (const Face& face : VIEWS)
    {
        const ImgView plain = {GrImageAlloc(IMG_ARGB_8888, SIZE), nullptr, IMG_ARGB_8888, SIZE,
                               GrImageCountLevels(SIZE)};
        const ImgView stored = {GrImageAlloc(IMG_DXT1, SIZE), nullptr, IMG_DXT1, SIZE, plain.levelCount};
        auto* pixel = reinterpret_cast<uint32_t*>(plain.levels[0]);
        const auto part = [](uint32_t at) { return (2 * static_cast<float>(at) + 1) / SIDE - 1; };
        for (uint32_t y = 0; y < SIDE; ++y)
            for (uint32_t x = 0; x < SIDE; ++x)
                *pixel++ =
                    ToArgb(SkyAt(world, Vec3Normalize(face.middle + face.right * part(x) + face.down * part(y))));
        GrImageBuildMips(plain, 1, 0, 0);
        GrImageBlt(stored, plain);
        Array<uint8_t> file;
        GrImageEncode(file, u"sky.dds", stored);
        GrImageFree(plain.levels);
        GrImageFree(stored.levels);
        cube.insert(cube.end(), file.begin() + (cube.empty() ? 0 : HEADER), file.end());
    }
    std::memcpy(&cube[KIND], &ALL_FACES, sizeof ALL_FACES);
    return cube;
}

void AddMirrors(const WorldDescription& world, const Land& land, MapFileMaker& file)
{
    if (world.mirrors.empty())
        return;
    const std::vector<uint8_t> cube = MakeReflection(world);
    MapBytes bytes;
    ByteWriter out(bytes);
    out.Write(CUBE_MAP_HEADER);
    MsChunkBegin(MsMode::STRIPPED, 0, 0, out);
    out.U16(static_cast<uint16_t>(world.mirrors.size()));
    for (const Vec3& mirror : world.mirrors)
    {
        const Vec3 place = {mirror.x, mirror.y, -land.HeightAt({mirror.x, mirror.y}) - mirror.z};
        out.Write(CubeMapStoredSample{static_cast<uint32_t>(cube.size()), place, 1});
        out.WriteList(std::span<const uint8_t>(cube));
    }
    MsChunkBegin(MsMode::STRIPPED, MS_CHUNK_END, 0, out);
    file.Put(MapKindId::CUBE_MAP, bytes);
}
