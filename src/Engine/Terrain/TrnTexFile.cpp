#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Engine/Terrain/TrnTex.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"
#include "Graphics/Image/ImgDxt.h"

namespace
{
constexpr ImgSize IMAGE_SIZE = {TRN_TEXTURE_SIDE, TRN_TEXTURE_SIDE}, TILES_SIZE = {128, 128};
constexpr size_t BLOCK_BYTES = 16;
static_assert(sizeof(TrnBlock) == BLOCK_BYTES);

// The extended form has a chunked file behind the image, and this behind it.
struct Trailer
{
    uint32_t chunksOffset;
    uint32_t zero = 0;
    uint32_t magic = IMG_ATTX_MAGIC;
};
constexpr uint32_t RIFF_TYPE = 7;
constexpr uint32_t TILES_CHUNK = 1, COLOR_CHUNK = 2;

struct ImageFree
{
    void operator()(uint8_t** levels) const { GrImageFree(levels); }
};
using OwnedImage = std::unique_ptr<uint8_t*, ImageFree>;

// An image of that size, with all of its levels. Null for any other, which isn't even unpacked.
OwnedImage Decode(std::span<const uint8_t> bytes, ImgSize size)
{
    ImgView image;
    if (!GrImageDecode(bytes, image, GrImageWant::SIZE) || image.format != IMG_DXT3 || image.size != size ||
        !GrImageDecode(bytes, image))
        return nullptr;
    OwnedImage owned(image.levels);
    const uint32_t count = GrImageCountLevels(size);
    if (image.levelCount < count)
        GrImageBuildMips(image, image.levelCount, count, 0);
    return owned;
}

ImgView ViewOf(const OwnedImage& image, ImgSize size, uint32_t levelCount)
{
    return {image.get(), nullptr, IMG_DXT3, size, levelCount};
}

std::span<const TrnBlock> BlocksOf(const uint8_t* level, uint32_t side)
{
    const uint32_t blocks = std::max(side / IMG_DXT_SIDE, 1u);
    return {reinterpret_cast<const TrnBlock*>(level), size_t{blocks} * blocks};
}

// Formats without an alpha part have the four-colour mode only when the first colour is the larger.
uint64_t WithFourColors(uint64_t color)
{
    const uint64_t first = color & 0xFFFF, second = color >> 16 & 0xFFFF;
    if (first > second)
        return color;
    constexpr uint64_t SWAPPED = 0x55555555ull << 32;     // 0 and 1 change places, and so do 2 and 3
    return first == second ? first | second << 16 : ((color ^ SWAPPED) >> 32 << 32) | first << 16 | second;
}

// --- The extended form ---

bool ReadExtended(std::span<const uint8_t> bytes, TrnSource& source)
{
    if (bytes.size() < sizeof(Trailer))
        return false;
    const std::span<const uint8_t> content = bytes.first(bytes.size() - sizeof(Trailer));
    Trailer trailer;
    std::memcpy(&trailer, bytes.data() + content.size(), sizeof trailer);
    if (trailer.magic != IMG_ATTX_MAGIC || trailer.zero || trailer.chunksOffset >= content.size())
        return false;

    const Owned<HRiff> chunks(RiffOpen(0, content.subspan(trailer.chunksOffset)));
    if (!chunks)
        return false;
    const OwnedImage tiles = Decode(RiffGetChunk(chunks.get(), TILES_CHUNK), TILES_SIZE);
    RiffReleaseChunk(chunks.get(), TILES_CHUNK);
    ByteReader color(RiffGetChunk(chunks.get(), COLOR_CHUNK));
    source.color = color.U16();
    const bool hasColor = color.AtEnd();
    RiffReleaseChunk(chunks.get(), COLOR_CHUNK);
    const OwnedImage image = Decode(content.first(trailer.chunksOffset), IMAGE_SIZE);
    if (!tiles || !image || !hasColor)
        return false;

    for (uint32_t level = 0; level < TRN_LEVELS; ++level)
    {
        const auto blocks = BlocksOf(tiles.get()[level], TILES_SIZE.width >> level);
        source.tiles[level].assign(blocks.begin(), blocks.end());
        for (TrnBlock& block : source.tiles[level])
            block.color = WithFourColors(block.color);
    }
    for (uint32_t level = 0; level < GrImageCountLevels(IMAGE_SIZE); ++level)
    {
        const auto blocks = BlocksOf(image.get()[level], IMAGE_SIZE.width >> level);
        const auto* first = reinterpret_cast<const uint8_t*>(blocks.data());
        source.image.emplace_back(first, first + blocks.size_bytes());
    }
    return true;
}

void MakeWhite(TrnSource& source)
{
    constexpr TrnBlock WHITE = {TRN_COVERS_ALL, 0xFFFF};
    for (uint32_t level = 0; level < TRN_LEVELS; ++level)
        source.tiles[level].assign(BlocksOf(nullptr, TILES_SIZE.width >> level).size(), WHITE);
    source.image.clear();
    for (uint32_t side = TRN_TEXTURE_SIDE; side; side /= 2)
    {
        const std::vector<TrnBlock> blocks(BlocksOf(nullptr, side).size(), WHITE);
        const auto* first = reinterpret_cast<const uint8_t*>(blocks.data());
        source.image.emplace_back(first, first + blocks.size() * BLOCK_BYTES);
    }
    source.color = 0xFFFF;
}

// --- Making it. The tiles are put together from quarters of the image. ---

constexpr uint32_t TURNED = 0x8000;     // by half a turn
constexpr uint32_t NO_QUARTER = 0xFFFF;
constexpr uint32_t MOSAIC[TRN_TILES][2] = {
    {0x8000, 0},          {0x8003, NO_QUARTER}, {1, NO_QUARTER}, {0x8000, NO_QUARTER}, {0x8001, NO_QUARTER},
    {2, NO_QUARTER},      {0x8001, 1},          {2, 1},          {3, NO_QUARTER},      {0x8003, 3},
    {0x8002, NO_QUARTER}, {0x8000, 3},          {0, NO_QUARTER}, {0, 0x8003},          {0, 1},
    {0x8002, 2}};
constexpr uint32_t QUARTER_SIDE = 32, QUARTER_BLOCKS = QUARTER_SIDE / IMG_DXT_SIDE;

TrnBlock Turned(const TrnBlock& block)
{
    constexpr ImgSize WHOLE = {IMG_DXT_SIDE, IMG_DXT_SIDE};
    return {ImgDxtMirrorFields(block.coverage, 4, WHOLE, true, true),
            (block.color & 0xFFFFFFFF) | ImgDxtMirrorFields(block.color >> 32, 2, WHOLE, true, true) << 32};
}

// Each quarter of a level of 64 x 64 texels turned in its place.
std::vector<TrnBlock> TurnQuarters(std::span<const TrnBlock> blocks)
{
    constexpr uint32_t SIDE = 2 * QUARTER_BLOCKS, LAST = QUARTER_BLOCKS - 1;
    std::vector<TrnBlock> turned(blocks.size());
    for (uint32_t row = 0; row < SIDE; ++row)
        for (uint32_t column = 0; column < SIDE; ++column)
            turned[(row ^ LAST) * SIDE + (column ^ LAST)] = Turned(blocks[row * SIDE + column]);
    return turned;
}

OwnedImage MakeTiles(uint8_t* const* image)
{
    constexpr uint32_t FROM_LEVEL = 2;     // 64 x 64
    constexpr ImgSize FROM_SIZE = {2 * QUARTER_SIDE, 2 * QUARTER_SIDE};
    std::vector<TrnBlock> turned = TurnQuarters(BlocksOf(image[FROM_LEVEL], FROM_SIZE.width));
    uint8_t* plainLevel = image[FROM_LEVEL];
    auto* turnedLevel = reinterpret_cast<uint8_t*>(turned.data());

    OwnedImage mosaic(GrImageAlloc(IMG_DXT3, TILES_SIZE, 0));
    const ImgView to = ViewOf(mosaic, TILES_SIZE, GrImageCountLevels(TILES_SIZE));
    for (uint32_t tile = 0; tile < TRN_TILES; ++tile)
        for (uint32_t i = 0; i < 2; ++i)
        {
            const uint32_t quarter = MOSAIC[tile][i];
            if (quarter == NO_QUARTER)
                continue;
            uint8_t** from = quarter & TURNED ? &turnedLevel : &plainLevel;
            const uint32_t x = (quarter & 1) * QUARTER_SIDE, y = (quarter >> 1 & 1) * QUARTER_SIDE;
            GrImageBltRect(to, {tile % 4 * QUARTER_SIDE, tile / 4 * QUARTER_SIDE},
                           {from, nullptr, IMG_DXT3, FROM_SIZE, 1}, {x, y, x + QUARTER_SIDE, y + QUARTER_SIDE}, 0,
                           i ? IMG_BLT_BLEND : IMG_BLT_REPLACE);
        }

    // Tile by tile in place of row by row.
    OwnedImage tiles(GrImageAlloc(IMG_DXT3, TILES_SIZE, TRN_LEVELS));
    for (uint32_t level = 0; level < TRN_LEVELS; ++level)
    {
        const auto from = BlocksOf(mosaic.get()[level], TILES_SIZE.width >> level);
        auto* block = reinterpret_cast<TrnBlock*>(tiles.get()[level]);
        const uint32_t side = QUARTER_BLOCKS >> level;
        for (uint32_t tile = 0; tile < TRN_TILES; ++tile)
            for (uint32_t row = 0; row < side; ++row)
                for (uint32_t column = 0; column < side; ++column)
                    *block++ = from[(tile / 4 * side + row) * 4 * side + tile % 4 * side + column];
    }
    return tiles;
}

// The only texel of the smallest level.
uint16_t AverageOf(const uint8_t* smallest)
{
    const uint64_t color = BlocksOf(smallest, 1)[0].color;
    const uint32_t first = color & 0xFFFF, second = color >> 16 & 0xFFFF, index = color >> 32 & 3;
    const auto channel = [&](uint32_t shift, uint32_t bits)
    {
        const uint32_t mask = (1u << bits) - 1;
        const auto expand = [&](uint32_t value) { return value << (8 - bits) | value >> (2 * bits - 8); };
        const uint32_t a = expand(first >> shift & mask), b = expand(second >> shift & mask);
        const uint32_t values[] = {a, b, (2 * a + b + 1) / 3, (a + 2 * b + 1) / 3};
        const uint32_t value = values[index], unit = 1u << (8 - bits);
        return (value - (value >> bits) + unit / 2) / unit << shift;
    };
    return static_cast<uint16_t>(channel(11, 5) | channel(5, 6) | channel(0, 5));
}
}

bool TrnTexBloat(std::span<const uint8_t> bytes, ByteWriter& out)
{
    const OwnedImage image = Decode(bytes, IMAGE_SIZE);
    if (!image)
        return false;
    const size_t start = out.Position();
    const uint32_t levelCount = GrImageCountLevels(IMAGE_SIZE);
    // Who sent the container compares its bytes with those that the file begins with then.
    if (ByteReader(bytes).U32() == IMG_ATTX_MAGIC)
        out.Bytes(bytes);
    else
    {
        const ImgView view = ViewOf(image, IMAGE_SIZE, levelCount);
        GrImageBuildMips(view, 1, 0, 0);
        Array<uint8_t> encoded;
        if (!GrImageEncode(encoded, u"attx", view))
            return false;
        out.Bytes(encoded);
    }

    const Trailer trailer = {static_cast<uint32_t>(out.Position() - start)};
    const Owned<HRiff> chunks(RiffCreate(RIFF_TYPE));
    const OwnedImage tiles = MakeTiles(image.get());
    Array<uint8_t>* chunk = RiffBeginChunk(chunks.get(), TILES_CHUNK);
    chunk->Clear();
    const bool isEncoded = GrImageEncode(*chunk, u"dds", ViewOf(tiles, TILES_SIZE, TRN_LEVELS));
    RiffEndChunk(chunks.get(), TILES_CHUNK);
    chunk = RiffBeginChunk(chunks.get(), COLOR_CHUNK);
    chunk->Clear();
    ByteWriter(*chunk).U16(AverageOf(image.get()[levelCount - 1]));
    RiffEndChunk(chunks.get(), COLOR_CHUNK);
    Array<uint8_t> saved;
    RiffSave(chunks.get(), saved);
    out.Bytes(saved);
    out.Write(trailer);
    return isEncoded;
}

namespace
{
bool Load(const FileRef& name, TrnSource& source, size_t& bytes)
{
    FileContent file(name);
    if (!file)
        return false;
    bytes += file.Bytes().size();
    if (ReadExtended(file.Bytes(), source))
        return true;
    LogPrintW(LOG_INFO, u"Bloating terrain texture: '%s'\n", FileShownName(name).Text());
    std::vector<uint8_t> extended;
    ByteWriter out(extended);
    if (!TrnTexBloat(file.Bytes(), out) || !ReadExtended(extended, source))
        return false;
    // Next time it is there. Where nothing can be written, it is made again. Maps come from servers and may name any file
    // on the player's disk: those are never written.
    file = {};
    if (name.path)
        return true;
    if (const Owned<HFile> stored(FileOpen(name, uint32_t{FILE_ACCESS_READ} | FILE_ACCESS_WRITE)); stored)
        FileWrite(stored.get(), extended.data(), extended.size());
    return true;
}

std::shared_ptr<const TrnSource> LoadOrMakeWhite(const char16_t* name, size_t& bytes)
{
    auto source = std::make_shared<TrnSource>();
    if (name && bytes < MS_MOST_PICTURE_BYTES && Load(name, *source, bytes))
        return source;
    if (name)
        LogPrintW(LOG_FAILURE, u"Terrain texture '%s' failed to load.Solid texture substituted.\n",
                  FileShownName(name).Text());
    MakeWhite(*source);
    return source;
}
}

std::vector<std::shared_ptr<const TrnSource>> TrnTexFilesLoad(std::span<const char16_t* const> names)
{
    constexpr size_t AHEAD = 4;     // are read while one is taken
    std::vector<std::shared_ptr<const TrnSource>> sources;
    std::array<Owned<HFile>, AHEAD> opened;
    size_t bytes = 0;
    for (size_t i = 0; i < names.size() + AHEAD; ++i)
    {
        if (i >= AHEAD)
        {
            const size_t next = i - AHEAD;
            const auto same = static_cast<size_t>(std::ranges::find(names, names[next]) - names.begin());
            sources.push_back(same < next ? sources[same] : LoadOrMakeWhite(names[next], bytes));
        }
        const bool isWanted = i < names.size() && names[i] && bytes < MS_MOST_PICTURE_BYTES;
        opened[i % AHEAD].reset(isWanted ? FileOpen(names[i], FILE_ACCESS_READ) : nullptr);
    }
    return sources;
}
