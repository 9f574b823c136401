// Paints the textures of the first screen, in the form that the archive's textures have:
//
//     textures FOLDER     a file for each, named by its id

#include "Base/rtl/Array.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Ids.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>

namespace
{
constexpr uint32_t SIDE = 256;
constexpr ImgSize SIZE = {SIDE, SIDE};

// From 0 to 1, in soft spots of about that size; the edges of the texture fit each other.
float Spots(uint32_t x, uint32_t y, uint32_t size)
{
    const auto corner = [&](uint32_t right, uint32_t down)
    {
        const uint32_t column = (x / size + right) % (SIDE / size), row = (y / size + down) % (SIDE / size);
        return static_cast<float>(HashKey32(row * SIDE + column) & 0xFF) / 0xFF;
    };
    const auto part = [&](uint32_t place) { return static_cast<float>(place % size) / static_cast<float>(size); };
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), part(x)), std::lerp(corner(0, 1), corner(1, 1), part(x)),
                     part(y));
}

// Rows of blocks, each shifted by half a block.
float Masonry(uint32_t x, uint32_t y)
{
    constexpr uint32_t WIDTH = 32, HEIGHT = 64, JOINT = 2;
    const bool isJoint = y % HEIGHT < 2 * JOINT || (x + y / HEIGHT * WIDTH / 2) % WIDTH < JOINT;
    return isJoint ? 0.6f : 0.85f + 0.15f * Spots(x, y, 8);
}

struct Texture
{
    FileId id;
    uint32_t rgb;
    float (*brightness)(uint32_t x, uint32_t y);     // 0 to 1
};
constexpr Texture TEXTURES[] = {
    {FileId{405000}, 0x78A058, [](uint32_t x, uint32_t y) { return 0.7f + 0.3f * Spots(x, y, 2); }},        // grass
    {FileId{405001}, 0xC0B8A8, Masonry},                                                                    // stone
    {FileId{405002}, 0xF0BC44, [](uint32_t x, uint32_t y) { return 0.85f + 0.15f * Spots(x, y, 16); }},     // gold
};

ImgView MakeImage(ImgPixelFormat format)
{
    return {GrImageAlloc(format, SIZE), nullptr, format, SIZE, GrImageCountLevels(SIZE)};
}

void Paint(const ImgView& image, const Texture& texture)
{
    auto* pixels = reinterpret_cast<uint32_t*>(image.levels[0]);
    for (uint32_t i = 0; i < SIDE * SIDE; ++i)
    {
        const float brightness = texture.brightness(i % SIDE, i / SIDE);
        pixels[i] = 0xFF000000;
        for (const int shift : {0, 8, 16})
            pixels[i] |= static_cast<uint32_t>(static_cast<float>(texture.rgb >> shift & 0xFF) * brightness) << shift;
    }
    GrImageBuildMips(image, 1, 0, GR_IMAGE_FILTER_CRISP);
}

bool Save(const Texture& texture, const std::string& path)
{
    const ImgView plain = MakeImage(IMG_ARGB_8888), blocks = MakeImage(IMG_DXT1);
    Paint(plain, texture);
    GrImageBlt(blocks, plain);
    Array<uint8_t> file;
    const bool isCoded = ImgAtexWrite(blocks, IMG_ATEX_MAGIC, file);
    GrImageFree(plain.levels);
    GrImageFree(blocks.levels);
    std::ofstream out(path, std::ios::binary);
    return isCoded &&
           out.write(reinterpret_cast<const char*>(file.Data()), static_cast<std::streamsize>(file.Count())).flush();
}
}

int main(int argc, char** argv)
{
    if (argc != 2 || argv[1][0] == '-')
    {
        std::fputs("textures FOLDER     writes the textures of the first screen, named by their file ids\n", stderr);
        return 2;
    }
    for (const Texture& texture : TEXTURES)
        if (const std::string path = argv[1] + ("/" + std::to_string(IdNumber(texture.id))); !Save(texture, path))
        {
            std::fprintf(stderr, "textures: %s can't be written\n", path.c_str());
            return 1;
        }
    return 0;
}
