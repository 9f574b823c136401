#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>
#include <vector>

namespace
{
struct Color
{
    uint8_t red, green, blue;

    static Color Of(uint32_t argb)
    {
        return {static_cast<uint8_t>(argb >> 16), static_cast<uint8_t>(argb >> 8), static_cast<uint8_t>(argb)};
    }
};

struct Header
{
    uint8_t manufacturer;
    uint8_t version;
    uint8_t encoding;
    uint8_t bits;
    uint16_t xMin, yMin, xMax, yMax;
    uint16_t resolutionX, resolutionY;
    Color colors[16];
    uint8_t reserved;
    uint8_t planes;
    uint16_t lineBytes;
    uint16_t paletteType;
    uint8_t rest[58];
};
static_assert(sizeof(Header) == 128);

constexpr size_t TRAILER_BYTES = 769;     // a mark and 256 colours of three bytes
constexpr uint8_t TRAILER_MARK = 12;
constexpr uint32_t LONGEST_RUN = 63;
constexpr uint32_t RUN_MARK = 0xC0;

enum PaletteType : uint16_t
{
    COLOR = 1,
    GREY = 2
};

ImgPixelFormat FindFormat(uint32_t planes, uint32_t paletteType)
{
    if (paletteType != COLOR && paletteType != GREY)
        return IMG_FORMAT_NONE;
    if (planes == 3)
        return IMG_RGB_888;
    if (planes == 1)
        return paletteType == COLOR ? IMG_P_8 : IMG_L_8;
    return IMG_FORMAT_NONE;
}

constexpr uint32_t DCX_MAGIC = 987654321;
constexpr uint32_t DCX_PAGE_LIMIT = 1024;

// The pages of a DCX file: offsets that end with a 0, or with the last place for one.
std::vector<ImgFileBytes> FindPages(ImgFileBytes file)
{
    ByteReader in(file);
    in.U32();     // DCX_MAGIC
    std::vector<size_t> offsets;
    while (const uint32_t offset = offsets.size() < DCX_PAGE_LIMIT ? in.U32() : 0)
        offsets.push_back(offset);
    std::vector<ImgFileBytes> pages;
    for (size_t i = 0; i < offsets.size(); ++i)
        pages.push_back(ImgFilePart(file, offsets[i], i + 1 < offsets.size() ? offsets[i + 1] : file.size()));
    const bool rising = std::is_sorted(offsets.begin(), offsets.end(), std::less_equal<>());
    return rising && !offsets.empty() && offsets[0] >= 4 + 4 * offsets.size() ? pages : std::vector<ImgFileBytes>();
}
}

bool ImgPcxProbe(ImgFileBytes file, ImgView& image)
{
    const auto header = ImgFileHeader<Header>(file);
    if (file.size() < sizeof header || header.manufacturer != 10 || header.version < 5 || header.encoding != 1 ||
        header.bits != 8 || header.reserved != 0 || header.xMin > header.xMax || header.yMin > header.yMax)
        return false;
    image.format = FindFormat(header.planes, header.paletteType);
    image.size = {header.xMax - header.xMin + 1u, header.yMax - header.yMin + 1u};
    image.levelCount = 1;
    if (image.format == IMG_FORMAT_NONE || header.lineBytes != image.size.width ||
        !ImgCheckSize(image.format, image.size, file.size()))
        return false;

    const size_t trailer = image.format == IMG_P_8 ? TRAILER_BYTES : 0;
    return file.size() >= sizeof header + size_t{header.planes} * image.size.height + trailer &&
           (!trailer || file[file.size() - TRAILER_BYTES] == TRAILER_MARK);
}

bool ImgPcxDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const size_t planes = ImgFmtGetBlockBytes(image.format);
    const size_t trailer = image.format == IMG_P_8 ? TRAILER_BYTES : 0;
    if (file.size() < sizeof(Header) + trailer)
        return false;
    if (palette)
    {
        ByteReader colors(file.last(TRAILER_BYTES - 1));
        for (size_t i = 0; i < IMG_PALETTE_SIZE; ++i)
        {
            const auto color = colors.Read<Color>();
            palette[i] = 0xFF000000 | color.red << 16 | color.green << 8 | color.blue;
        }
    }

    ByteReader stream(ImgFilePart(file, sizeof(Header), file.size() - trailer));
    for (size_t y = 0; y < image.size.height; ++y)
        for (size_t plane = 0; plane < planes; ++plane)
        {
            uint8_t* row = image.levels[0] + y * image.size.width * planes + (planes - 1 - plane);
            for (size_t x = 0; x < image.size.width;)
            {
                const uint8_t code = stream.U8();
                const bool isRun = code >= RUN_MARK;
                const uint8_t value = isRun ? stream.U8() : code;
                // A run ends with its line. One of length 0 fills nothing, so the data must run out some time.
                for (uint32_t left = isRun ? code & LONGEST_RUN : 1; left && x < image.size.width; --left)
                    row[x++ * planes] = value;
            }
        }
    return true;
}

bool ImgPcxWrite(const ImgView& image, Array<uint8_t>& out)
{
    const bool isIndexed = image.format == IMG_P_8;
    if (image.levelCount != 1 || (image.format != IMG_RGB_888 && image.format != IMG_L_8 && !isIndexed) ||
        image.size.width > UINT16_MAX || image.size.height > UINT16_MAX)
        return false;
    const size_t planes = ImgFmtGetBlockBytes(image.format);
    Header header = {
        .manufacturer = 10,
        .version = 5,
        .encoding = 1,
        .bits = 8,
        .xMax = static_cast<uint16_t>(image.size.width - 1),
        .yMax = static_cast<uint16_t>(image.size.height - 1),
        .resolutionX = 72,
        .resolutionY = 72,
        .planes = static_cast<uint8_t>(planes),
        .lineBytes = static_cast<uint16_t>(image.size.width),
        .paletteType = image.format == IMG_L_8 ? GREY : COLOR,
    };
    if (isIndexed)
        std::transform(image.palette + IMG_PALETTE_SIZE - std::size(header.colors), image.palette + IMG_PALETTE_SIZE,
                       header.colors, Color::Of);
    ByteWriter file(out);
    file.Write(header);

    for (size_t y = 0; y < image.size.height; ++y)
        for (size_t plane = 0; plane < planes; ++plane)
        {
            const uint8_t* row = image.levels[0] + y * image.size.width * planes + (planes - 1 - plane);
            for (size_t x = 0, run; x < image.size.width; x += run)
            {
                const uint8_t value = row[x * planes];
                for (run = 1; run < LONGEST_RUN && x + run < image.size.width && row[(x + run) * planes] == value;
                     ++run)
                {
                }
                if (run > 1 || value >= RUN_MARK)
                    out.Add(static_cast<uint8_t>(RUN_MARK | run));
                out.Add(value);
            }
        }

    if (planes == 1)
    {
        file.U8(TRAILER_MARK);
        for (uint32_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            file.Write(Color::Of(isIndexed ? image.palette[i] : i * 0x010101));
    }
    return true;
}

bool ImgDcxProbe(ImgFileBytes file, ImgView& image)
{
    if (file.size() < 12 || ByteReader(file).U32() != DCX_MAGIC)
        return false;
    const std::vector<ImgFileBytes> pages = FindPages(file);
    if (pages.empty() || !ImgPcxProbe(pages[0], image) || pages.size() > ImgCalcLevelCount(image.size))
        return false;
    for (uint32_t level = 1; level < pages.size(); ++level)
    {
        ImgView page;
        if (!ImgPcxProbe(pages[level], page) || page.format != image.format ||
            page.size != ImgLevelSize(image.size, level))
            return false;
    }
    image.levelCount = static_cast<uint32_t>(pages.size());
    return true;
}

bool ImgDcxDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const std::vector<ImgFileBytes> pages = FindPages(file);
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        const ImgView page = ImgViewOfLevel(image, level);
        if (level >= pages.size() || !ImgPcxDecode(pages[level], page, palette))
            return false;
    }
    return true;
}

bool ImgDcxWrite(const ImgView& image, Array<uint8_t>& out)
{
    if (!image.levelCount || image.levelCount > DCX_PAGE_LIMIT)
        return false;
    const size_t start = out.Count();
    const size_t tableBytes = 4 + 4 * size_t{std::min(image.levelCount + 1, DCX_PAGE_LIMIT)};
    ImgFileAppend(out, tableBytes);
    ByteWriter file(out);
    file.Put(start, DCX_MAGIC);
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        file.Put(start + 4 + 4 * level, static_cast<uint32_t>(out.Count() - start));
        if (!ImgPcxWrite(ImgViewOfLevel(image, level), out))
            return false;
    }
    return true;
}
