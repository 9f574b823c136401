#include "Support/Figure.h"

#include "Base/rtl/Array.h"
#include "Graphics/Core/GrTexInt.h"
#include "Graphics/Core/grint.h"
#include "Graphics/Image/GrImage.h"
#include "Image/Picture.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

#define STB_IMAGE_IMPLEMENTATION
#define STB_RECT_PACK_IMPLEMENTATION
#include <stb/stb_image.h>
#include <stb/stb_rect_pack.h>

// Both read the file of one photograph: ours as the client stores it, the rival's as a PNG. Neither makes
// lower levels.
BENCH(TextureFiles)
{
    const Picture picture = MakePicture("photograph", {256, 256}, "tile:rose:");
    std::vector<uint32_t> pixels = picture.pixels;
    uint8_t* from[] = {reinterpret_cast<uint8_t*>(pixels.data())};
    const ImgView blocks = {GrImageAlloc(IMG_DXT1, picture.size), nullptr, IMG_DXT1, picture.size, 1};
    ImgBltLevels(blocks, {from, nullptr, IMG_ARGB_8888, picture.size, 1});
    Array<uint8_t> file;
    GrImageEncode(file, u"atex", blocks);
    GrImageFree(blocks.levels);

    std::string folder = (std::filesystem::temp_directory_path() / "ky-bench-XXXXXX").string();
    Require(mkdtemp(folder.data()), "making a folder");
    std::ofstream(folder + "/a.atex", std::ios::binary).write(reinterpret_cast<const char*>(file.Data()), file.Count());
    const std::string png = folder + "/a.png";
    Require(std::system(("convert -size 256x256 tile:rose: " + png).c_str()) == 0, "making a PNG");
    std::u16string name = u"C:";
    for (const char c : folder + "/a.atex")
        name += c == '/' ? u'\\' : static_cast<char16_t>(c);

    CompareSpeed(
        "textures of one level read from files, beside PNGs", 1,
        [&]
        {
            const HGrTexture texture = GrTextureLoad(name.c_str(), GR_TEX_ONE_LEVEL);
            // What a device asks first: then the file must have been read.
            Require(DdiTextureGetInfo(GrTextureGetId(texture)).size.width == picture.size.width, "reading the texture");
            HandleClose(texture);
        },
        [&]
        {
            int width, height, channels;
            stbi_image_free(stbi_load(png.c_str(), &width, &height, &channels, 4));
        });
    std::filesystem::remove_all(folder);
}

// Each line gets a texture of its own, and all of them give their places back. The rival only packs, all lines at once,
// and copies as many pixels.
BENCH(GlyphRegions)
{
    constexpr uint32_t SIDE = 256, HEIGHT = 16, LINES = 24;
    std::mt19937 random(3);
    std::vector<stbrp_rect> lines(LINES);
    for (stbrp_rect& line : lines)
        line = {0, int(20 + random() % 120), HEIGHT, 0, 0, 0};
    std::vector<uint16_t> pixels(SIDE * HEIGHT, 0x1234), page(SIDE * SIDE);
    uint8_t* levels[] = {reinterpret_cast<uint8_t*>(pixels.data())};
    const ImgView text = {levels, nullptr, IMG_ARGB_4444, {SIDE, HEIGHT}, 1};

    CIGrTextureSheet* sheet = GrTextureSheetCreateObject({SIDE, SIDE}, IMG_ARGB_4444, GR_TEX_ONE_LEVEL);
    std::vector<GrRef<CIGrTexture>> regions(LINES);
    CompareSpeed(
        "lines of text put on a page, beside stb_rect_pack", 0.25,
        [&]
        {
            for (uint32_t i = 0; i < LINES; ++i)
            {
                const ImgSize size = {uint32_t(lines[i].w), HEIGHT};
                ImgRect rect;
                regions[i] = GrTextureSheetUpload(*sheet, size, text, rect);
            }
            for (GrRef<CIGrTexture>& region : regions)
                region = {};
        },
        [&]
        {
            stbrp_context packer;
            stbrp_node nodes[SIDE];
            stbrp_init_target(&packer, SIDE, SIDE, nodes, SIDE);
            Require(stbrp_pack_rects(&packer, lines.data(), LINES), "packing the lines");
            for (const stbrp_rect& line : lines)
                for (uint32_t y = 0; y < HEIGHT; ++y)
                    std::memcpy(page.data() + (size_t(line.y) + y) * SIDE + line.x, pixels.data() + y * SIDE,
                                size_t(line.w) * 2);
            Keep(page.data());
        });
    GrTextureSheetRelease(sheet);
}
