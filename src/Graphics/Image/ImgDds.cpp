#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t MAGIC = FourCc("DDS ");

struct PixelFormat
{
    uint32_t size;
    uint32_t flags;
    uint32_t code;
    uint32_t bits;
    uint32_t red, green, blue, alpha;     // masks
};

struct Header
{
    uint32_t magic;
    uint32_t size;     // without the magic
    uint32_t flags;
    uint32_t height;
    uint32_t width;
    uint32_t pitch;
    uint32_t depth;
    uint32_t levelCount;
    uint32_t reserved[11];
    PixelFormat pixel;
    uint32_t caps;
    uint32_t caps2;
    uint32_t rest[3];
};
static_assert(sizeof(Header) == 128);
constexpr uint32_t HEADER_BYTES = sizeof(Header) - sizeof Header::magic;

enum HeaderFlags : uint32_t
{
    HAS_CAPS = 0x1,
    HAS_HEIGHT = 0x2,
    HAS_WIDTH = 0x4,
    HAS_PITCH = 0x8,
    HAS_PIXEL_FORMAT = 0x1000,
    HAS_LEVEL_COUNT = 0x20000,
    HAS_LINEAR_SIZE = 0x80000
};

enum PixelFlags : uint32_t
{
    ALPHA_PIXELS = 0x1,
    ALPHA_ONLY = 0x2,
    CODE = 0x4,
    RGB = 0x40,
    LUMINANCE = 0x20000,
    SIGNED_PAIR = 0x80000
};

constexpr uint32_t CAPS_TEXTURE = 0x1000, CAPS_COMPLEX = 0x8, CAPS_MIPS = 0x400000;
constexpr uint32_t CAPS2_CUBE = 0x200, CAPS2_ALL_FACES = 0xFC00, CAPS2_VOLUME = 0x200000;

ImgPixelFormat FindFormat(const PixelFormat& pixel)
{
    const uint32_t flags = pixel.flags;
    if (flags & CODE)
        return ImgFileFindBlocks(pixel.code);
    ImgMasks masks = {pixel.blue, pixel.green, pixel.red, 0};
    if (flags & SIGNED_PAIR)
        return pixel.bits == 16 && masks.red == 0xFF && masks.green == 0xFF00 ? IMG_VU_88 : IMG_FORMAT_NONE;
    if (flags & (ALPHA_ONLY | LUMINANCE))
        masks = {0, 0, flags & ALPHA_ONLY ? 0 : masks.red, 0};
    if (flags & (ALPHA_PIXELS | ALPHA_ONLY))
        masks.alpha = pixel.alpha;
    return ImgFmtFindByMasks(masks, flags & LUMINANCE, pixel.bits);
}

ImgFileBytes DataOf(ImgFileBytes file)
{
    return ImgFilePart(file, sizeof Header::magic + size_t{ImgFileHeader<Header>(file).size});
}

uint64_t BytesOfLevels(const ImgView& image, uint32_t count)
{
    uint64_t bytes = 0;
    for (uint32_t level = 0; level < count; ++level)
        bytes += ImgCalcLevelBytes(image.format, image.size, level);
    return bytes;
}

// Copies levels one after another; false when the data end first.
bool CopyLevels(ImgFileBytes& data, const ImgView& image, uint8_t* const* levels)
{
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        const size_t bytes = ImgCalcLevelBytes(image.format, image.size, level);
        if (bytes > data.size())
            return false;
        MemCopy(levels[level], data.data(), bytes);
        data = data.subspan(bytes);
    }
    return true;
}
}

bool ImgDdsProbeKind(ImgFileBytes file, ImgView& image, ImgDdsKind& kind)
{
    const auto header = ImgFileHeader<Header>(file);
    const uint32_t flags = header.flags, caps2 = header.caps2;
    constexpr uint32_t NEEDED = HAS_HEIGHT | HAS_WIDTH | HAS_PIXEL_FORMAT;
    if (file.size() < sizeof header || header.magic != MAGIC || (header.size != 120 && header.size < HEADER_BYTES) ||
        (flags & NEEDED) != NEEDED || (flags & HAS_LEVEL_COUNT && !header.levelCount) ||
        header.pixel.size != sizeof header.pixel || !(header.pixel.flags & CODE) != !header.pixel.code)
        return false;

    kind = caps2 & CAPS2_CUBE ? ImgDdsKind::CUBE : caps2 & CAPS2_VOLUME ? ImgDdsKind::VOLUME : ImgDdsKind::FLAT;
    if (kind == ImgDdsKind::CUBE && (caps2 & CAPS2_ALL_FACES) != CAPS2_ALL_FACES)
        return false;
    image.format = FindFormat(header.pixel);
    image.size = {header.width, header.height};
    if (image.format == IMG_FORMAT_NONE || !ImgCheckSize(image.format, image.size, file.size()))
        return false;

    // Some files promise more levels than they hold.
    const uint64_t dataBytes = DataOf(file).size();
    const uint32_t images = kind == ImgDdsKind::CUBE ? 6 : 1;
    image.levelCount = std::min(flags & HAS_LEVEL_COUNT ? header.levelCount : 1, ImgCalcLevelCount(image.size));
    while (image.levelCount && images * BytesOfLevels(image, image.levelCount) > dataBytes)
        --image.levelCount;
    return image.levelCount > 0;
}

bool ImgDdsProbe(ImgFileBytes file, ImgView& image)
{
    ImgDdsKind kind;
    return ImgDdsProbeKind(file, image, kind);
}

bool ImgDdsDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    if (!ED_CHECK(!palette))
        return false;
    ImgFileBytes data = DataOf(file);
    return CopyLevels(data, image, image.levels);
}

bool ImgDdsDecodeCube(ImgFileBytes file, const ImgView& image, uint8_t*** faces)
{
    ImgFileBytes data = DataOf(file);
    return std::all_of(faces, faces + 6, [&](uint8_t** face) { return CopyLevels(data, image, face); });
}

bool ImgDdsWrite(const ImgView& image, Array<uint8_t>& out)
{
    const uint32_t kind = ImgFmtGetFlags(image.format);
    if (kind & IMG_FMT_PALETTE || !image.levelCount)
        return false;
    const bool isBlock = kind & IMG_FMT_BLOCK;
    Header header = {
        .magic = MAGIC,
        .size = HEADER_BYTES,
        .flags = HAS_CAPS | HAS_HEIGHT | HAS_WIDTH | HAS_PIXEL_FORMAT | (isBlock ? HAS_LINEAR_SIZE : HAS_PITCH),
        .height = image.size.height,
        .width = image.size.width,
        .pitch = isBlock ? static_cast<uint32_t>(ImgCalcLevelBytes(image.format, image.size, 0))
                         : ImgCalcPitch(image.format, image.size.width),
        .pixel = {.size = sizeof(PixelFormat)},
        .caps = CAPS_TEXTURE,
    };
    if (image.levelCount > 1)
    {
        header.flags |= HAS_LEVEL_COUNT;
        header.caps |= CAPS_COMPLEX | CAPS_MIPS;
        header.levelCount = image.levelCount;
    }
    if (isBlock)
    {
        header.pixel.flags = CODE;
        header.pixel.code = ImgFileCodeOfBlocks(image.format);
    }
    else
    {
        uint32_t pixelFlags = 0;
        pixelFlags |= kind & IMG_FMT_COLOR ? uint32_t{RGB} : 0;
        pixelFlags |= kind & IMG_FMT_ALPHA ? uint32_t{ALPHA_PIXELS} : 0;
        pixelFlags |= kind & IMG_FMT_LUMINANCE ? uint32_t{LUMINANCE} : 0;
        if (image.format == IMG_VU_88)
            pixelFlags = SIGNED_PAIR;
        else if (pixelFlags == ALPHA_PIXELS)
            pixelFlags = ALPHA_ONLY;
        const ImgMasks masks = ImgFmtGetMasks(image.format);
        header.pixel = {sizeof(PixelFormat), pixelFlags,  0,          ImgFmtGetBitsPerPixel(image.format),
                        masks.red,           masks.green, masks.blue, masks.alpha};
    }
    ByteWriter(out).Write(header);
    for (uint32_t level = 0; level < image.levelCount; ++level)
        out.Append({image.levels[level], ImgCalcLevelBytes(image.format, image.size, level)});
    return true;
}

bool ImgRawWrite(const ImgView& image, Array<uint8_t>& out)
{
    if (image.levelCount != 1 || ImgFmtGetFlags(image.format) & IMG_FMT_PALETTE)
        return false;
    out.Append({image.levels[0], ImgCalcLevelBytes(image.format, image.size, 0)});
    return true;
}
