#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

// Of a file's image only the merged one is read and written; its layers are passed over.
namespace
{
// All numbers have their highest byte first.
template <typename T>
class Big
{
public:
    Big() = default;
    Big(T value)
    {
        for (size_t i = 0; i < sizeof(T); ++i)
            m_bytes[i] = static_cast<uint8_t>(value >> 8 * (sizeof(T) - 1 - i));
    }
    operator T() const
    {
        T value = 0;
        for (const uint8_t byte : m_bytes)
            value = static_cast<T>(value << 8 | byte);
        return value;
    }

private:
    uint8_t m_bytes[sizeof(T)];
};
using Big16 = Big<uint16_t>;
using Big32 = Big<uint32_t>;

struct Header
{
    Big32 magic;
    Big16 version;
    uint8_t reserved[6];
    Big16 channels;
    Big32 height;
    Big32 width;
    Big16 depth;
    Big16 mode;
};
static_assert(sizeof(Header) == 26);
constexpr uint32_t MAGIC = 0x38425053;     // "8BPS"
constexpr size_t MAP_BYTES = 768;          // 256 reds, 256 greens, 256 blues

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
    ByteReader stream(packed);
    for (size_t x = 0; x < width;)
    {
        if (!stream.Left())
            return false;
        const uint32_t code = stream.U8();
        const bool repeats = code >= 128;
        const size_t count = repeats ? 257 - code : code + 1;
        uint8_t value = 0;
        for (size_t i = 0; i < count; ++i)
        {
            if (!repeats || i == 0)
                value = stream.U8();
            if (x < width)
                row[x++ * step] = value;
        }
    }
    return true;
}
}

bool ImgPsdProbe(ImgFileBytes file, ImgView& image)
{
    const auto header = ImgFileHeader<Header>(file);
    if (file.size() < sizeof header || header.magic != MAGIC || header.version != 1 || header.depth != 8)
        return false;
    image.format = FindFormat(header.mode, header.channels);
    image.size = {header.width, header.height};
    image.levelCount = 1;
    return image.format != IMG_FORMAT_NONE && ImgCheckSize(image.format, image.size, file.size());
}

bool ImgPsdDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    ByteReader in(file);
    const size_t channels = in.Read<Header>().channels, pixelBytes = ImgFmtGetBlockBytes(image.format);
    // Colour map, resources, layers.
    for (int section = 0; section < 3; ++section)
    {
        const std::span<const uint8_t> body = in.Bytes(in.Read<Big32>());
        if (palette && section == 0)
        {
            if (body.size() != MAP_BYTES)
                return false;
            for (size_t i = 0; i < IMG_PALETTE_SIZE; ++i)
                palette[i] = 0xFF000000 | body[i] << 16 | body[i + 256] << 8 | body[i + 512];
        }
    }

    const uint32_t compression = in.Read<Big16>();
    const size_t width = image.size.width, height = image.size.height;
    if (in.HasFailed() || compression > RUNS)
        return false;
    std::vector<Big16> lengths;     // of all packed rows, channel by channel
    if (compression == RUNS)
        lengths = in.ReadList<Big16>(channels * height);
    for (size_t channel = 0; channel < std::min(channels, pixelBytes); ++channel)
        for (size_t y = 0; y < height; ++y)
        {
            if (in.HasFailed())
                return false;
            const ImgFileBytes packed = in.Bytes(compression == RUNS ? size_t{lengths[channel * height + y]} : width);
            uint8_t* row = image.levels[0] + y * width * pixelBytes + ByteOfChannel(channel, pixelBytes);
            if (compression == RUNS ? !UnpackRow(packed, row, width, pixelBytes) : in.HasFailed())
                return false;
            for (size_t x = 0; compression == RAW && x < width; ++x)
                row[x * pixelBytes] = packed[x];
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
    ByteWriter file(out);
    file.Write(Header{.magic = MAGIC,
                      .version = 1,
                      .reserved = {},
                      .channels = static_cast<uint16_t>(pixelBytes),
                      .height = image.size.height,
                      .width = image.size.width,
                      .depth = 8,
                      .mode = isIndexed         ? INDEXED
                              : pixelBytes == 1 ? GREY
                                                : RGB});

    const uint32_t mapBytes = isIndexed ? MAP_BYTES : 0;
    file.Write(Big32(mapBytes));
    for (size_t i = 0; i < mapBytes; ++i)
        file.U8(static_cast<uint8_t>(image.palette[i % IMG_PALETTE_SIZE] >> (16 - 8 * (i / IMG_PALETTE_SIZE))));
    ImgFileAppend(out, 4 + 4 + 2);     // no resources, no layers, no compression

    const size_t pixels = size_t{image.size.width} * image.size.height;
    uint8_t* plane = ImgFileAppend(out, pixels * pixelBytes);
    for (size_t channel = 0; channel < pixelBytes; ++channel)
        for (size_t i = 0; i < pixels; ++i)
            *plane++ = image.levels[0][i * pixelBytes + ByteOfChannel(channel, pixelBytes)];
    return true;
}
