// Paints the textures of the first screen, of sky, ground and water, in the form that the archive's textures have:
//
//     textures DATA FOLDER     a file for each, named by its id

#include "Agents.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Ids.h"
#include "Ground.h"
#include "Save.h"
#include "Sky.h"
#include "Water.h"

#include <cmath>
#include <cstdio>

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

bool Save(const Texture& texture, const std::string& path)
{
    TexturePicture picture(SIZE);
    picture.Fill(
        [&](uint32_t x, uint32_t y)
        {
            const float brightness = texture.brightness(x, y);
            uint32_t argb = 0xFF000000;
            for (const int shift : {0, 8, 16})
                argb |= static_cast<uint32_t>(static_cast<float>(texture.rgb >> shift & 0xFF) * brightness) << shift;
            return argb;
        });
    return SaveTexture(picture, IMG_DXT1, path);
}
}

int main(int argc, char** argv)
{
    if (argc != 3 || argv[1][0] == '-')
    {
        std::fputs("textures DATA FOLDER     writes the textures of the world, named by their file ids; DATA has the\n"
                   "                         palette\n",
                   stderr);
        return 2;
    }
    Palette palette;
    if (!palette.Load(std::string(argv[1]) + "/palette.txt"))
    {
        std::fputs("textures: the palette can't be read\n", stderr);
        return 1;
    }
    const std::string folder = argv[2];
    if (!MakeSkies(palette, folder) || !MakeGroundTextures(palette, folder) || !MakeWaterTextures(palette, folder) ||
        !MakeAgentTextures(palette, folder))
        return 1;
    for (const Texture& texture : TEXTURES)
        if (const std::string path = folder + "/" + std::to_string(IdNumber(texture.id)); !Save(texture, path))
        {
            std::fprintf(stderr, "textures: %s can't be written\n", path.c_str());
            return 1;
        }
    return 0;
}
