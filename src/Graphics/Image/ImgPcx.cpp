#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr size_t HEADER_BYTES = 128;
constexpr size_t TRAILER_BYTES = 769;     // a mark and 256 colours of three bytes
constexpr uint8_t TRAILER_MARK = 12;
constexpr uint32_t LONGEST_RUN = 63;
constexpr uint32_t RUN_MARK = 0xC0;

// Places in the file.
enum Field : size_t
{
    MANUFACTURER = 0,
    VERSION = 1,
    ENCODING = 2,
    BITS = 3,
    X_MIN = 4,
    Y_MIN = 6,
    X_MAX = 8,
    Y_MAX = 10,
    RESOLUTION_X = 12,
    RESOLUTION_Y = 14,
    SMALL_PALETTE = 16,
    RESERVED = 64,
    PLANES = 65,
    LINE_BYTES = 66,
    PALETTE_TYPE = 68
};
constexpr uint32_t SMALL_PALETTE_SIZE = 16;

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

void PutColor(uint8_t* bytes, uint32_t argb)
{
    bytes[0] = static_cast<uint8_t>(argb >> 16);
    bytes[1] = static_cast<uint8_t>(argb >> 8);
    bytes[2] = static_cast<uint8_t>(argb);
}

constexpr uint32_t DCX_MAGIC = 987654321;
constexpr uint32_t DCX_PAGE_LIMIT = 1024;

// The pages of a DCX file: offsets that end with a 0, or with the last place for one.
std::vector<ImgFileBytes> FindPages(ImgFileBytes file)
{
    const ImgFileFields fields(file);
    std::vector<size_t> offsets;
    while (offsets.size() < DCX_PAGE_LIMIT && fields.U32(4 + 4 * offsets.size()))
        offsets.push_back(fields.U32(4 + 4 * offsets.size()));
    std::vector<ImgFileBytes> pages;
    for (size_t i = 0; i < offsets.size(); ++i)
        pages.push_back(ImgFilePart(file, offsets[i], i + 1 < offsets.size() ? offsets[i + 1] : file.size()));
    const bool rising = std::is_sorted(offsets.begin(), offsets.end(), std::less_equal<>());
    return rising && !offsets.empty() && offsets[0] >= 4 + 4 * offsets.size() ? pages : std::vector<ImgFileBytes>();
}
}

bool ImgPcxProbe(ImgFileBytes file, ImgView& image)
{
    const ImgFileFields fields(file);
    const uint32_t planes = fields.U8(PLANES);
    if (file.size() < HEADER_BYTES || fields.U8(MANUFACTURER) != 10 || fields.U8(VERSION) < 5 ||
        fields.U8(ENCODING) != 1 || fields.U8(BITS) != 8 || fields.U8(RESERVED) != 0 ||
        fields.U16(X_MIN) > fields.U16(X_MAX) || fields.U16(Y_MIN) > fields.U16(Y_MAX))
        return false;
    image.format = FindFormat(planes, fields.U16(PALETTE_TYPE));
    image.size = {fields.U16(X_MAX) - fields.U16(X_MIN) + 1u, fields.U16(Y_MAX) - fields.U16(Y_MIN) + 1u};
    image.levelCount = 1;
    if (image.format == IMG_FORMAT_NONE || fields.U16(LINE_BYTES) != image.size.width ||
        !ImgCheckSize(image.format, image.size, file.size()))
        return false;

    const size_t trailer = image.format == IMG_P_8 ? TRAILER_BYTES : 0;
    return file.size() >= HEADER_BYTES + size_t{planes} * image.size.height + trailer &&
           (!trailer || file[file.size() - TRAILER_BYTES] == TRAILER_MARK);
}

bool ImgPcxDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const size_t planes = ImgFmtGetBlockBytes(image.format);
    const size_t trailer = image.format == IMG_P_8 ? TRAILER_BYTES : 0;
    if (file.size() < HEADER_BYTES + trailer)
        return false;
    if (palette)
    {
        const ImgFileFields colors(ImgFilePart(file, file.size() - TRAILER_BYTES + 1));
        for (size_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            palette[i] = 0xFF000000 | colors.U8(3 * i) << 16 | colors.U8(3 * i + 1) << 8 | colors.U8(3 * i + 2);
    }

    ImgFileStream stream(ImgFilePart(file, HEADER_BYTES, file.size() - trailer));
    for (size_t y = 0; y < image.size.height; ++y)
        for (size_t plane = 0; plane < planes; ++plane)
        {
            uint8_t* row = image.levels[0] + y * image.size.width * planes + (planes - 1 - plane);
            for (size_t x = 0; x < image.size.width;)
            {
                const uint8_t code = stream.Next();
                const bool isRun = code >= RUN_MARK;
                const uint8_t value = isRun ? stream.Next() : code;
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
    uint8_t* header = ImgFileAppend(out, HEADER_BYTES);
    header[MANUFACTURER] = 10;
    header[VERSION] = 5;
    header[ENCODING] = 1;
    header[BITS] = 8;
    header[PLANES] = static_cast<uint8_t>(planes);
    ImgFilePut(header, X_MAX, static_cast<uint16_t>(image.size.width - 1));
    ImgFilePut(header, Y_MAX, static_cast<uint16_t>(image.size.height - 1));
    ImgFilePut(header, RESOLUTION_X, uint16_t{72});
    ImgFilePut(header, RESOLUTION_Y, uint16_t{72});
    ImgFilePut(header, LINE_BYTES, static_cast<uint16_t>(image.size.width));
    ImgFilePut(header, PALETTE_TYPE, static_cast<uint16_t>(image.format == IMG_L_8 ? GREY : COLOR));
    if (isIndexed)
        for (uint32_t i = 0; i < SMALL_PALETTE_SIZE; ++i)
            PutColor(header + SMALL_PALETTE + 3 * i, image.palette[IMG_PALETTE_SIZE - SMALL_PALETTE_SIZE + i]);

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
        uint8_t* trailer = ImgFileAppend(out, TRAILER_BYTES);
        trailer[0] = TRAILER_MARK;
        for (uint32_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            PutColor(trailer + 1 + 3 * i, isIndexed ? image.palette[i] : i * 0x010101);
    }
    return true;
}

bool ImgDcxProbe(ImgFileBytes file, ImgView& image)
{
    if (file.size() < 12 || ImgFileFields(file).U32(0) != DCX_MAGIC)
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
    ImgFilePut(ImgFileAppend(out, tableBytes), 0, DCX_MAGIC);
    for (uint32_t level = 0; level < image.levelCount; ++level)
    {
        ImgFilePut(out.Data() + start, 4 + 4 * level, static_cast<uint32_t>(out.Count() - start));
        if (!ImgPcxWrite(ImgViewOfLevel(image, level), out))
            return false;
    }
    return true;
}
