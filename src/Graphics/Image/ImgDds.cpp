#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t MAGIC = FourCc("DDS ");
constexpr uint32_t HEADER_BYTES = 124;
constexpr uint32_t PIXEL_FORMAT_BYTES = 32;
constexpr size_t DATA_START = 4 + HEADER_BYTES;

// Places in the file.
enum Field : size_t
{
    HEADER_SIZE = 4,
    FLAGS = 8,
    HEIGHT = 12,
    WIDTH = 16,
    PITCH = 20,
    LEVEL_COUNT = 28,
    PIXEL_FORMAT_SIZE = 76,
    PIXEL_FLAGS = 80,
    FORMAT_CODE = 84,
    BIT_COUNT = 88,
    RED_MASK = 92,
    GREEN_MASK = 96,
    BLUE_MASK = 100,
    ALPHA_MASK = 104,
    CAPS = 108,
    CAPS2 = 112
};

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

ImgPixelFormat FindFormat(const ImgFileFields& fields)
{
    const uint32_t flags = fields.U32(PIXEL_FLAGS), bits = fields.U32(BIT_COUNT);
    if (flags & CODE)
        return ImgFileFindBlocks(fields.U32(FORMAT_CODE));
    ImgMasks masks = {fields.U32(BLUE_MASK), fields.U32(GREEN_MASK), fields.U32(RED_MASK), 0};
    if (flags & SIGNED_PAIR)
        return bits == 16 && masks.red == 0xFF && masks.green == 0xFF00 ? IMG_VU_88 : IMG_FORMAT_NONE;
    if (flags & (ALPHA_ONLY | LUMINANCE))
        masks = {0, 0, flags & ALPHA_ONLY ? 0 : masks.red, 0};
    if (flags & (ALPHA_PIXELS | ALPHA_ONLY))
        masks.alpha = fields.U32(ALPHA_MASK);
    return ImgFmtFindByMasks(masks, flags & LUMINANCE, bits);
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
    const ImgFileFields fields(file);
    const uint32_t headerBytes = fields.U32(HEADER_SIZE), flags = fields.U32(FLAGS), caps2 = fields.U32(CAPS2);
    constexpr uint32_t NEEDED = HAS_HEIGHT | HAS_WIDTH | HAS_PIXEL_FORMAT;
    if (file.size() < DATA_START || fields.U32(0) != MAGIC || (headerBytes != 120 && headerBytes < HEADER_BYTES) ||
        (flags & NEEDED) != NEEDED || (flags & HAS_LEVEL_COUNT && !fields.U32(LEVEL_COUNT)) ||
        fields.U32(PIXEL_FORMAT_SIZE) != PIXEL_FORMAT_BYTES ||
        !(fields.U32(PIXEL_FLAGS) & CODE) != !fields.U32(FORMAT_CODE))
        return false;

    kind = caps2 & CAPS2_CUBE ? ImgDdsKind::CUBE : caps2 & CAPS2_VOLUME ? ImgDdsKind::VOLUME : ImgDdsKind::FLAT;
    if (kind == ImgDdsKind::CUBE && (caps2 & CAPS2_ALL_FACES) != CAPS2_ALL_FACES)
        return false;
    image.format = FindFormat(fields);
    image.size = {fields.U32(WIDTH), fields.U32(HEIGHT)};
    if (image.format == IMG_FORMAT_NONE || !ImgCheckSize(image.format, image.size, file.size()))
        return false;

    // Some files promise more levels than they hold.
    const uint64_t dataBytes = ImgFilePart(file, size_t{4} + headerBytes).size();
    const uint32_t images = kind == ImgDdsKind::CUBE ? 6 : 1;
    image.levelCount = std::min(flags & HAS_LEVEL_COUNT ? fields.U32(LEVEL_COUNT) : 1, ImgCalcLevelCount(image.size));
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
    ImgFileBytes data = ImgFilePart(file, size_t{4} + ImgFileFields(file).U32(HEADER_SIZE));
    return CopyLevels(data, image, image.levels);
}

bool ImgDdsDecodeCube(ImgFileBytes file, const ImgView& image, uint8_t*** faces)
{
    ImgFileBytes data = ImgFilePart(file, size_t{4} + ImgFileFields(file).U32(HEADER_SIZE));
    return std::all_of(faces, faces + 6, [&](uint8_t** face) { return CopyLevels(data, image, face); });
}

bool ImgDdsWrite(const ImgView& image, Array<uint8_t>& out)
{
    const uint32_t kind = ImgFmtGetFlags(image.format);
    if (kind & IMG_FMT_PALETTE || !image.levelCount)
        return false;
    const bool isBlock = kind & IMG_FMT_BLOCK;
    uint8_t* header = ImgFileAppend(out, DATA_START);
    uint32_t flags = HAS_CAPS | HAS_HEIGHT | HAS_WIDTH | HAS_PIXEL_FORMAT | (isBlock ? HAS_LINEAR_SIZE : HAS_PITCH);
    uint32_t caps = CAPS_TEXTURE;
    if (image.levelCount > 1)
    {
        flags |= HAS_LEVEL_COUNT;
        caps |= CAPS_COMPLEX | CAPS_MIPS;
        ImgFilePut(header, LEVEL_COUNT, image.levelCount);
    }
    ImgFilePut(header, 0, MAGIC);
    ImgFilePut(header, HEADER_SIZE, HEADER_BYTES);
    ImgFilePut(header, FLAGS, flags);
    ImgFilePut(header, HEIGHT, image.size.height);
    ImgFilePut(header, WIDTH, image.size.width);
    ImgFilePut(header, PITCH,
               isBlock ? static_cast<uint32_t>(ImgCalcLevelBytes(image.format, image.size, 0))
                       : ImgCalcPitch(image.format, image.size.width));
    ImgFilePut(header, CAPS, caps);
    ImgFilePut(header, PIXEL_FORMAT_SIZE, PIXEL_FORMAT_BYTES);
    if (isBlock)
    {
        ImgFilePut(header, PIXEL_FLAGS, uint32_t{CODE});
        ImgFilePut(header, FORMAT_CODE, ImgFileCodeOfBlocks(image.format));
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
        ImgFilePut(header, PIXEL_FLAGS, pixelFlags);
        ImgFilePut(header, BIT_COUNT, ImgFmtGetBitsPerPixel(image.format));
        ImgFilePut(header, RED_MASK, masks.red);
        ImgFilePut(header, GREEN_MASK, masks.green);
        ImgFilePut(header, BLUE_MASK, masks.blue);
        ImgFilePut(header, ALPHA_MASK, masks.alpha);
    }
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
