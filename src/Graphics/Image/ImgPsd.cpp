#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

// Of a file's image only the merged one is read and written; its layers are passed over.
namespace
{
constexpr uint32_t MAGIC = 0x38425053;     // "8BPS", the highest byte first like all numbers here
constexpr size_t HEADER_BYTES = 26;
constexpr size_t MAP_BYTES = 768;     // 256 reds, 256 greens, 256 blues

// Places in the file.
enum Field : size_t
{
    VERSION = 4,
    CHANNELS = 12,
    HEIGHT = 14,
    WIDTH = 18,
    DEPTH = 22,
    MODE = 24
};

enum Mode : uint16_t
{
    GREY = 1,
    INDEXED = 2,
    RGB = 3
};

enum Compression : uint32_t
{
    RAW = 0,
    RUNS = 1
};

ImgPixelFormat FindFormat(uint32_t mode, uint32_t channels)
{
    if (mode == GREY && channels)
        return IMG_L_8;
    if (mode == INDEXED && channels == 1)
        return IMG_P_8;
    if (mode == RGB && channels >= 3)
        return channels == 3 ? IMG_RGB_888 : IMG_ARGB_8888;
    return IMG_FORMAT_NONE;
}

// Which byte of a pixel a channel fills: red, green, blue, alpha in the file.
size_t ByteOfChannel(size_t channel, size_t pixelBytes)
{
    constexpr size_t BYTES[] = {2, 1, 0, 3};
    return pixelBytes == 1 ? 0 : BYTES[channel];
}

// Unpacks one row of a channel; false when it ends too early. What would not fit into the row is left out.
bool UnpackRow(ImgFileBytes packed, uint8_t* row, size_t width, size_t step)
{
    ImgFileStream stream(packed);
    for (size_t x = 0; x < width;)
    {
        if (stream.AtEnd())
            return false;
        const uint32_t code = stream.Next();
        const bool repeats = code >= 128;
        const size_t count = repeats ? 257 - code : code + 1;
        uint8_t value = 0;
        for (size_t i = 0; i < count; ++i)
        {
            if (!repeats || i == 0)
                value = stream.Next();
            if (x < width)
                row[x++ * step] = value;
        }
    }
    return true;
}
}

bool ImgPsdProbe(ImgFileBytes file, ImgView& image)
{
    const ImgFileFields fields(file);
    if (file.size() < HEADER_BYTES || fields.BigU32(0) != MAGIC || fields.BigU16(VERSION) != 1 ||
        fields.BigU16(DEPTH) != 8)
        return false;
    image.format = FindFormat(fields.BigU16(MODE), fields.BigU16(CHANNELS));
    image.size = {fields.BigU32(WIDTH), fields.BigU32(HEIGHT)};
    image.levelCount = 1;
    return image.format != IMG_FORMAT_NONE && ImgCheckSize(image.format, image.size, file.size());
}

bool ImgPsdDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const ImgFileFields fields(file);
    size_t at = HEADER_BYTES;
    if (palette)
    {
        if (fields.BigU32(at) != MAP_BYTES)
            return false;
        for (size_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            palette[i] =
                0xFF000000 | fields.U8(at + 4 + i) << 16 | fields.U8(at + 260 + i) << 8 | fields.U8(at + 516 + i);
    }
    // Colour map, resources, layers.
    for (int section = 0; section < 3; ++section)
    {
        at += size_t{4} + fields.BigU32(at);
        if (at >= file.size())
            return false;
    }

    const uint32_t compression = fields.BigU16(at);
    const size_t channels = fields.BigU16(CHANNELS), pixelBytes = ImgFmtGetBlockBytes(image.format);
    const size_t width = image.size.width, height = image.size.height;
    at += 2;
    if (compression > RUNS)
        return false;
    size_t lengths = at;     // of all packed rows, channel by channel
    if (compression == RUNS)
        at += channels * height * 2;
    for (size_t channel = 0; channel < std::min(channels, pixelBytes); ++channel)
        for (size_t y = 0; y < height; ++y, lengths += 2)
        {
            const size_t rowBytes = compression == RUNS ? fields.BigU16(lengths) : width;
            if (at > file.size() || rowBytes > file.size() - at)
                return false;
            const ImgFileBytes packed = ImgFilePart(file, at, at + rowBytes);
            uint8_t* row = image.levels[0] + y * width * pixelBytes + ByteOfChannel(channel, pixelBytes);
            if (compression == RAW)
                for (size_t x = 0; x < width; ++x)
                    row[x * pixelBytes] = packed[x];
            else if (!UnpackRow(packed, row, width, pixelBytes))
                return false;
            at += rowBytes;
        }
    return true;
}

bool ImgPsdWrite(const ImgView& image, Array<uint8_t>& out)
{
    const bool isIndexed = image.format == IMG_P_8;
    if (image.levelCount != 1 ||
        (image.format != IMG_ARGB_8888 && image.format != IMG_RGB_888 && image.format != IMG_L_8 && !isIndexed))
        return false;
    const size_t pixelBytes = ImgFmtGetBlockBytes(image.format);
    uint8_t* header = ImgFileAppend(out, HEADER_BYTES);
    ImgFilePutBig(header, 0, MAGIC);
    ImgFilePutBig(header, VERSION, uint16_t{1});
    ImgFilePutBig(header, CHANNELS, static_cast<uint16_t>(pixelBytes));
    ImgFilePutBig(header, HEIGHT, image.size.height);
    ImgFilePutBig(header, WIDTH, image.size.width);
    ImgFilePutBig(header, DEPTH, uint16_t{8});
    ImgFilePutBig(header, MODE, static_cast<uint16_t>(isIndexed ? INDEXED : pixelBytes == 1 ? GREY : RGB));

    const uint32_t mapBytes = isIndexed ? MAP_BYTES : 0;
    uint8_t* map = ImgFileAppend(out, 4 + mapBytes);
    ImgFilePutBig(map, 0, mapBytes);
    for (size_t i = 0; i < mapBytes; ++i)
        map[4 + i] = static_cast<uint8_t>(image.palette[i % IMG_PALETTE_SIZE] >> (16 - 8 * (i / IMG_PALETTE_SIZE)));
    ImgFileAppend(out, 4 + 4 + 2);     // no resources, no layers, no compression

    const size_t pixels = size_t{image.size.width} * image.size.height;
    uint8_t* plane = ImgFileAppend(out, pixels * pixelBytes);
    for (size_t channel = 0; channel < pixelBytes; ++channel)
        for (size_t i = 0; i < pixels; ++i)
            *plane++ = image.levels[0][i * pixelBytes + ByteOfChannel(channel, pixelBytes)];
    return true;
}
