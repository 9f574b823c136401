#include "Graphics/Image/ImgFile.h"
#include "Graphics/Image/GrImage.h"
#include "Image/TestImage.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>

#include <unistd.h>

namespace
{
using Bytes = std::vector<uint8_t>;

Bytes Encode(const ImgView& image, const std::string& extension)
{
    Array<uint8_t> out;
    EXPECT_TRUE(GrImageEncode(out, std::u16string(extension.begin(), extension.end()).c_str(), image)) << extension;
    return {out.begin(), out.end()};
}

// Exchanges files with ImageMagick, in a folder of its own.
class Exchange : public testing::Test
{
protected:
    ~Exchange() override { std::filesystem::remove_all(m_folder); }

    std::string Path(const std::string& name) const { return (m_folder / name).string(); }

    void Save(const std::string& name, const Bytes& bytes) const
    {
        std::ofstream(Path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    }
    Bytes Load(const std::string& name) const
    {
        std::ifstream file(Path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    bool Convert(const std::string& arguments) const
    {
        return std::system(("cd " + m_folder.string() + " && convert " + arguments).c_str()) == 0;
    }

    // A file, and how the other side is asked to read it.
    struct Reading
    {
        std::string name;
        std::string options = "";
    };

    // The pixels of files as the other side reads them. One call for all: it takes long to start.
    std::vector<std::vector<uint32_t>> ReadThere(const std::vector<Reading>& files, size_t pixelsEach) const
    {
        std::string arguments;
        for (const Reading& file : files)
            arguments += "'(' " + file.name + "'[0]' -auto-orient " + file.options + " ')' ";
        EXPECT_TRUE(Convert(arguments + "-depth 8 bgra:pixels"));
        const Bytes bytes = Load("pixels");
        EXPECT_EQ(bytes.size(), files.size() * pixelsEach * 4);
        std::vector<std::vector<uint32_t>> all(files.size(), std::vector<uint32_t>(pixelsEach));
        for (size_t i = 0; i < files.size() && (i + 1) * pixelsEach * 4 <= bytes.size(); ++i)
            std::memcpy(all[i].data(), bytes.data() + i * pixelsEach * 4, pixelsEach * 4);
        return all;
    }

private:
    const std::filesystem::path m_folder = MakeTestFolder();
};

// Compares alpha, and colours that can be seen. The merged image of a PSD file is blended with white elsewhere, so only
// its opaque colours are comparable.
void ExpectSame(const std::vector<uint32_t>& wanted, const std::vector<uint32_t>& got, int miss,
                bool opaqueOnly = false)
{
    for (size_t i = 0; i < wanted.size(); ++i)
        for (uint32_t shift = ImgAlphaOf(wanted[i]) > (opaqueOnly ? 254 : 0) ? 0 : 24; shift < 32; shift += 8)
            ASSERT_NEAR(static_cast<int>(wanted[i] >> shift & 0xFF), static_cast<int>(got[i] >> shift & 0xFF), miss)
                << "pixel " << i;
}

std::string Name(ImgPixelFormat format)
{
    const std::u16string name = ImgFmtGetName(format);
    return {name.begin(), name.end()};
}
}

TEST_F(Exchange, OurFilesAreReadElsewhere)
{
    const struct
    {
        const char* extension;
        std::vector<ImgPixelFormat> formats;
        int miss = 0;     // mixed colours of blocks are rounded in more than one way
    } kinds[] = {
        {"dds", {IMG_DXT1, IMG_DXT3, IMG_DXT5}, 3},
        {"dds", {IMG_ARGB_8888, IMG_XRGB_8888, IMG_RGB_888, IMG_L_8}},
        {"dds", {IMG_RGB_565}, 1},     // 5 bits are widened in more than one way too
        {"bmp", {IMG_XRGB_8888, IMG_RGB_888, IMG_P_8}},
        {"bmp", {IMG_RGB_565, IMG_RGB_555}, 1},
        {"rle", {IMG_P_8}},
        {"tga", {IMG_ARGB_8888, IMG_RGB_888, IMG_L_8, IMG_P_8}},
        {"tga", {IMG_RGB_555, IMG_ARGB_1555}, 1},
        {"psd", {IMG_ARGB_8888, IMG_RGB_888, IMG_L_8}},     // indexed ones it can't read, not even its own
        {"pcx", {IMG_RGB_888, IMG_L_8, IMG_P_8}},
        {"dcx", {IMG_RGB_888}},
    };
    struct Case
    {
        std::string what;
        std::vector<uint32_t> wanted;
        int miss;
    };
    std::vector<Case> cases;
    std::vector<Reading> files;
    for (const auto& kind : kinds)
        for (const ImgPixelFormat format : kind.formats)
        {
            const std::string extension = kind.extension;
            TestImage image(format, {32, 12});
            image.Draw(1);
            if (image.view.palette)
                const_cast<uint32_t*>(image.view.palette)[7] = 0xFF112233;
            files.push_back({std::to_string(files.size()) + "." + (extension == "rle" ? "bmp" : extension)});
            Save(files.back().name, Encode(image.view, extension));

            // Without layers, a fourth channel of a PSD file is not taken for alpha there.
            const bool isPsd = extension == "psd";
            if (isPsd || !(ImgFmtGetFlags(format) & IMG_FMT_ALPHA))
                files.back().options = "-alpha opaque";
            cases.push_back({extension + " " + Name(format), ToArgb(image.view), kind.miss});
            for (uint32_t& pixel : cases.back().wanted)
                pixel |= isPsd ? 0xFF000000 : 0;
        }
    const auto read = ReadThere(files, 32 * 12);
    for (size_t i = 0; i < cases.size(); ++i)
    {
        SCOPED_TRACE(cases[i].what);
        ExpectSame(cases[i].wanted, read[i], cases[i].miss);
    }
}

TEST_F(Exchange, FilesFromElsewhereAreRead)
{
    const struct
    {
        const char* name;
        const char* options;
        ImgPixelFormat format;
    } files[] = {
        {"a.dds", "-define dds:compression=none", IMG_ARGB_8888},
        {"b.dds", "-define dds:compression=dxt5 -define dds:mipmaps=2", IMG_DXT5},
        {"c.dds", "-alpha off -define dds:compression=dxt1", IMG_DXT1},
        {"d.bmp", "-alpha off -type TrueColor -define bmp:format=bmp3", IMG_RGB_888},
        {"e.bmp", "-alpha off -colors 200 -type Palette -compress none -define bmp:format=bmp3", IMG_P_8},
        {"f.bmp", "-alpha off -colors 200 -type Palette -compress RLE -define bmp:format=bmp3", IMG_P_8},
        {"g.bmp", "-compress none -define bmp:format=bmp4", IMG_ARGB_8888},
        {"h.tga", "-orient TopLeft", IMG_ARGB_8888},
        {"i.tga", "-orient TopLeft -alpha off -type TrueColor -compress RLE", IMG_RGB_888},
        {"j.tga", "-orient BottomLeft -flip -alpha off -colorspace Gray -type GrayScale", IMG_L_8},
        {"k.tga", "-orient TopLeft -alpha off -colors 200 -type Palette", IMG_P_8},
        {"l.psd", "-compress none", IMG_ARGB_8888},
        {"m.psd", "-alpha off -type TrueColor -compress RLE", IMG_RGB_888},
        {"n.psd", "-alpha off -colorspace Gray -type GrayScale", IMG_L_8},
        {"o.pcx", "-alpha off -type TrueColor", IMG_RGB_888},
        {"p.pcx", "-alpha off -colors 200 -type Palette", IMG_P_8},
        {"q.dcx", "-alpha off -type TrueColor", IMG_RGB_888},
    };
    TestImage source(IMG_ARGB_8888, {32, 12});
    source.Draw(2);
    Save("source", source.Level());
    std::string arguments = "-size 32x12 -depth 8 bgra:source ";
    std::vector<Reading> names;
    for (const auto& file : files)
    {
        arguments += std::string("'(' +clone ") + file.options + " -write " + file.name + " +delete ')' ";
        names.push_back({file.name});
    }
    ASSERT_TRUE(Convert(arguments + "null:"));
    const auto wanted = ReadThere(names, 32 * 12);
    for (size_t i = 0; i < names.size(); ++i)
    {
        SCOPED_TRACE(std::string(files[i].name) + " " + files[i].options);
        const Bytes bytes = Load(files[i].name);
        ImgView read;
        ASSERT_TRUE(GrImageDecode(bytes, read, GrImageWant::PALETTE));
        EXPECT_EQ(Name(read.format), Name(files[i].format));
        ASSERT_EQ(read.size, source.view.size);
        const auto got = ToArgb(read);
        GrImageFree(read.levels);
        ExpectSame(wanted[i], got, ImgFmtGetFlags(read.format) & IMG_FMT_BLOCK ? 3 : 0, files[i].name[0] == 'l');
    }
}

TEST_F(Exchange, JpegKeepsAPhotographNearlyAsItIs)
{
    ASSERT_TRUE(Convert("rose: -depth 8 bgra:source"));
    TestImage photo(IMG_XRGB_8888, {70, 46});
    const Bytes pixels = Load("source");
    ASSERT_EQ(pixels.size(), photo.Bytes());
    std::memcpy(photo.view.levels[0], pixels.data(), pixels.size());
    Save("rose.jpg", Encode(photo.view, "JPG"));
    const auto got = ReadThere({{"rose.jpg"}}, pixels.size() / 4)[0];
    double squares = 0;
    for (size_t i = 0; i < got.size(); ++i)
        for (uint32_t shift = 0; shift < 24; shift += 8)
            squares += std::pow(
                static_cast<double>(got[i] >> shift & 0xFF) - static_cast<double>(photo.Argb()[i] >> shift & 0xFF), 2);
    EXPECT_GT(10 * std::log10(255 * 255 * 3 * static_cast<double>(got.size()) / squares), 35);

    Array<uint8_t> out;
    photo.view.format = IMG_ARGB_8888;
    EXPECT_FALSE(GrImageEncode(out, u"rose.jpg", photo.view));
    EXPECT_FALSE(GrImageEncode(out, u"rose.gif", photo.view));
}

// Whatever we write comes back with the same format, levels, palette and bytes.
TEST(ImgFile, ReadsWhatItWrites)
{
    const struct
    {
        const char* extension;
        std::vector<ImgPixelFormat> formats;
        uint32_t levelCount;
    } kinds[] = {
        {"dds",
         {IMG_ARGB_8888, IMG_XRGB_8888, IMG_ARGB_4444, IMG_ARGB_1555, IMG_RGB_888, IMG_RGB_565, IMG_RGB_555,
          IMG_AL_88,     IMG_AL_44,     IMG_AL_8,      IMG_L_8,       IMG_A_8,     IMG_VU_88,   IMG_DXT1,
          IMG_DXT2,      IMG_DXT3,      IMG_DXT4,      IMG_DXT5,      IMG_DXTA,    IMG_DXTL,    IMG_DXTN},
         4},
        {"bmp", {IMG_XRGB_8888, IMG_RGB_888, IMG_RGB_565, IMG_RGB_555, IMG_P_8}, 1},
        {"rle", {IMG_P_8}, 1},
        {"tga", {IMG_ARGB_8888, IMG_ARGB_1555, IMG_RGB_888, IMG_RGB_555, IMG_L_8, IMG_A_8, IMG_P_8}, 1},
        {"psd", {IMG_ARGB_8888, IMG_RGB_888, IMG_L_8, IMG_P_8}, 1},
        {"pcx", {IMG_RGB_888, IMG_L_8, IMG_P_8}, 1},
        {"dcx", {IMG_RGB_888, IMG_L_8, IMG_P_8}, 4},
    };
    for (const auto& kind : kinds)
        for (const ImgPixelFormat format : kind.formats)
            for (const bool noisy : {false, true})
            {
                SCOPED_TRACE(std::string(kind.extension) + " " + Name(format));
                TestImage image(format, {37, 9}, kind.levelCount);
                image.Draw(4);
                if (noisy)
                {
                    std::mt19937 random(1);
                    for (uint32_t level = 0; level < kind.levelCount; ++level)
                        std::generate_n(image.view.levels[level], image.Bytes(level),
                                        [&] { return static_cast<uint8_t>(random()); });
                }
                const Bytes file = Encode(image.view, kind.extension);
                ImgView read;
                ASSERT_TRUE(GrImageDecode(file, read, GrImageWant::PALETTE));
                EXPECT_EQ(Name(read.format), Name(format));
                EXPECT_EQ(read.size, image.view.size);
                ASSERT_EQ(read.levelCount, kind.levelCount);
                for (uint32_t level = 0; level < kind.levelCount; ++level)
                    EXPECT_EQ(std::memcmp(read.levels[level], image.view.levels[level], image.Bytes(level)), 0);
                for (uint32_t i = 0; i < 256 && read.palette; ++i)
                    ASSERT_EQ(read.palette[i] & 0xFFFFFF, image.view.palette[i] & 0xFFFFFF);
                GrImageFree(read.levels);
            }
}

TEST_F(Exchange, FilesAreLoadedAndSavedByName)
{
    TestImage image(IMG_XRGB_8888, {16, 8});
    image.Draw(1);
    const std::string path = Path("shot.BMP");
    const std::u16string name(path.begin(), path.end());
    ASSERT_TRUE(GrImageSaveFile(name.c_str(), image.view));
    ImgView read;
    ASSERT_TRUE(GrImageLoadFile(name.c_str(), read));
    EXPECT_EQ(ToArgb(read), ToArgb(image.view));
    GrImageFree(read.levels);
    EXPECT_FALSE(GrImageLoadFile((name + u".tga").c_str(), read));
    EXPECT_FALSE(GrImageSaveFile((name + u".gif").c_str(), image.view));
}

TEST(ImgFile, ImagesWithAPaletteBecomeColors)
{
    TestImage image(IMG_P_8, {4, 4});
    const Bytes clear = Encode(image.view, "tga");     // its palette has one clear colour
    const Bytes opaque = Encode(image.view, "bmp");
    ImgView read;
    ASSERT_TRUE(GrImageDecode(clear, read));
    EXPECT_EQ(read.format, IMG_ARGB_8888);
    GrImageFree(read.levels);
    ASSERT_TRUE(GrImageDecode(opaque, read, GrImageWant::NOTHING));
    EXPECT_EQ(read.format, IMG_RGB_888);
    EXPECT_EQ(read.levels, nullptr);
    ASSERT_TRUE(GrImageDecode(opaque, read, GrImageWant::SIZE));
    EXPECT_EQ(read.format, IMG_P_8) << "it would have to be unpacked";
}

TEST(ImgFile, TgaPixelsBeginInAnyCorner)
{
    constexpr uint8_t GREY = 3, GREY_RUNS = 11, WIDTH = 3, HEIGHT = 2;
    const struct
    {
        uint8_t type, corner;
        Bytes stored, wanted;
    } files[] = {
        {GREY, 0x00, {1, 2, 3, 4, 5, 6}, {4, 5, 6, 1, 2, 3}},
        {GREY, 0x10, {1, 2, 3, 4, 5, 6}, {6, 5, 4, 3, 2, 1}},
        {GREY, 0x20, {1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}},
        {GREY, 0x30, {1, 2, 3, 4, 5, 6}, {3, 2, 1, 6, 5, 4}},
        {GREY_RUNS, 0x30, {0x83, 7, 1, 8, 9}, {7, 7, 7, 9, 8, 7}},
        {GREY_RUNS, 0x20, {0x83, 7, 1, 8}, {7, 7, 7, 7, 8, 0}},     // cut short
    };
    for (const auto& file : files)
    {
        Bytes bytes = {0, 0, file.type, 0, 0, 0, 0, 0, 0, 0, 0, 0, WIDTH, 0, HEIGHT, 0, 8, file.corner};
        bytes.insert(bytes.end(), file.stored.begin(), file.stored.end());
        ImgView read;
        ASSERT_TRUE(GrImageDecode(bytes, read));
        EXPECT_EQ(Bytes(read.levels[0], read.levels[0] + WIDTH * HEIGHT), file.wanted);
        GrImageFree(read.levels);
    }
}

TEST(ImgFile, ReadsCubeMaps)
{
    Bytes file;
    for (uint8_t face = 0; face < 6; ++face)
    {
        TestImage image(IMG_DXT1, {8, 8}, 4);
        for (uint32_t level = 0; level < 4; ++level)
            std::memset(image.view.levels[level], face + 1, image.Bytes(level));
        const Bytes one = Encode(image.view, "dds");
        file.insert(file.end(), one.begin() + (face ? 128 : 0), one.end());
    }
    ImgCube cube;
    EXPECT_FALSE(GrImageLoadDds(file, cube));     // a flat image with bytes behind it
    file[113] = 0xFE;                             // a cube map with all faces
    ASSERT_TRUE(GrImageLoadDds(file, cube));
    EXPECT_EQ(cube.levelCount, 4u);
    EXPECT_EQ(cube.faces[5][3][0], 6);
    GrImageFree(cube.faces);

    file.resize(file.size() - 8 * 6);     // one level less fits
    ASSERT_TRUE(GrImageLoadDds(file, cube));
    EXPECT_EQ(cube.levelCount, 3u);
    GrImageFree(cube.faces);
    file[113] = 0x7E;     // five faces
    EXPECT_FALSE(GrImageLoadDds(file, cube));
}

// Files that once led a reader past its memory, or to more of it than any file needs.
TEST(ImgFile, RefusesWhatCantBe)
{
    TestImage color(IMG_RGB_888, {8, 8}, 4), indexed(IMG_P_8, {8, 8}), rgb565(IMG_RGB_565, {8, 8});
    const auto changed = [](Bytes file, std::initializer_list<std::pair<size_t, uint8_t>> changes)
    {
        for (const auto& [at, value] : changes)
            file[at] = value;
        return file;
    };
    const Bytes dds = Encode(color.view, "dds"), bmp = Encode(indexed.view, "bmp"), dcx = Encode(color.view, "dcx");
    color.view.levelCount = 1;
    const Bytes tga = Encode(color.view, "tga"), psd = Encode(color.view, "psd"), pcx = Encode(color.view, "pcx");
    const struct
    {
        const char* what;
        Bytes file;
    } files[] = {
        {"dds without width", changed(dds, {{16, 0}})},
        {"dds too wide", changed(dds, {{18, 1}})},
        {"dds without any whole level", Bytes(dds.begin(), dds.begin() + 300)},
        {"dds with a header past the end", changed(dds, {{7, 0xFF}})},
        {"bmp upside down", changed(bmp, {{22, 0xF8}, {23, 0xFF}, {24, 0xFF}, {25, 0xFF}})},
        {"bmp without rows", changed(bmp, {{22, 200}, {34, 0}, {35, 0}})},
        {"bmp with its palette past the pixels", changed(bmp, {{10, 54}, {11, 0}})},
        {"bmp with 16-bit masks on 32-bit pixels", changed(Encode(rgb565.view, "bmp"), {{28, 32}})},
        {"dcx with more pages than levels", changed(dcx, {{0, 0}})},
        {"tga of runs that can't fill it", changed(tga, {{2, 10}, {13, 0x3F}, {15, 0x3F}})},
        {"psd cut in its sections", Bytes(psd.begin(), psd.begin() + 30)},
        {"psd cut in its pixels", Bytes(psd.begin(), psd.end() - 1)},
        {"psd with a section past the end", changed(psd, {{30, 0x7F}})},
        {"pcx with gaps between its rows", changed(pcx, {{66, 10}})},
    };
    for (const auto& file : files)
    {
        ImgView read;
        EXPECT_FALSE(GrImageDecode(file.file, read)) << file.what;
        GrImageFree(read.levels);
    }

    // The mip count of a damaged header is only a limit.
    ImgView read;
    ASSERT_TRUE(GrImageDecode(changed(dds, {{28, 0xFF}, {29, 0xFF}, {30, 0xFF}, {31, 0xFF}}), read));
    EXPECT_EQ(read.levelCount, 4u);
    GrImageFree(read.levels);

    // A grey file may have more channels than a grey pixel has bytes.
    TestImage grey(IMG_L_8, {8, 8});
    grey.Draw(1);
    Bytes twoChannels = Encode(grey.view, "psd");
    twoChannels[13] = 2;
    twoChannels.insert(twoChannels.end(), 64, 0xEE);
    ASSERT_TRUE(GrImageDecode(twoChannels, read));
    EXPECT_EQ(std::memcmp(read.levels[0], grey.view.levels[0], 64), 0);
    GrImageFree(read.levels);
}

// A side of more than 16 bits would be written as another one.
// Runs of one colour say in three megabytes what takes as much as a whole map.
TEST(ImgFile, SmallFilesHaveNoHugePictures)
{
    const TestImage image(IMG_ARGB_8888, {64, 64});
    Bytes file = Encode(image.view, "tga");
    file.resize(3 << 20);
    const auto isRead = [&](uint16_t width, uint16_t height)
    {
        std::memcpy(&file[12], &width, 2);
        std::memcpy(&file[14], &height, 2);
        ImgView read;
        const bool isRead = GrImageDecode(file, read);
        if (isRead)
            GrImageFree(read.levels);
        return isRead;
    };
    EXPECT_TRUE(isRead(8192, 2048));
    EXPECT_FALSE(isRead(8192, 4096));
}

TEST(ImgFile, RefusesToWriteSidesThatDontFit)
{
    TestImage wide(IMG_L_8, {65537, 1});
    Array<uint8_t> out;
    for (const char16_t* name : {u"tga", u"pcx", u"dcx"})
        EXPECT_FALSE(GrImageEncode(out, name, wide.view));
}

TEST(ImgFile, DcxHasNoMorePagesThanLevels)
{
    TestImage pixel(IMG_L_8, {1, 1});
    const Bytes page = Encode(pixel.view, "pcx");
    for (const uint32_t pages : {1u, 2u})
    {
        Bytes file(4 + 4 * (pages + 1));
        const uint32_t magic = 987654321;
        std::memcpy(file.data(), &magic, 4);
        for (uint32_t i = 0; i < pages; ++i)
        {
            const auto offset = static_cast<uint32_t>(file.size());
            std::memcpy(file.data() + 4 + 4 * i, &offset, 4);
            file.insert(file.end(), page.begin(), page.end());
        }
        ImgView found;
        EXPECT_EQ(ImgDcxProbe(file, found), pages == 1);
    }
}

TEST(ImgFile, RunsOfBmpLinesMayEndEarly)
{
    TestImage indexed(IMG_P_8, {8, 4});
    Bytes file = Encode(indexed.view, "rle");
    ASSERT_EQ(file[30], 1) << "one colour should be written in runs";
    const uint8_t runs[] = {3, 9, 0, 0,                 // a short line
                            1, 7, 0, 2, 2, 1,           // 2 to the right, 1 up
                            1, 8, 0, 3, 5, 6, 7, 0,     // literals and their pad
                            0, 1};
    file.resize(1078);
    file.insert(file.end(), std::begin(runs), std::end(runs));
    const auto size = static_cast<uint32_t>(file.size()), imageSize = static_cast<uint32_t>(sizeof(runs));
    std::memcpy(&file[2], &size, 4);
    std::memcpy(&file[34], &imageSize, 4);
    ImgView read;
    ASSERT_TRUE(GrImageDecode(file, read, GrImageWant::PALETTE));
    const Bytes expected = {255, 255, 255, 255, 255, 255, 255, 255,     //
                            0,   0,   0,   8,   5,   6,   7,   255,     //
                            7,   0,   0,   0,   0,   0,   0,   0,       //
                            9,   9,   9,   255, 255, 255, 255, 255};
    EXPECT_EQ(Bytes(read.levels[0], read.levels[0] + 32), expected);
    GrImageFree(read.levels);
}
