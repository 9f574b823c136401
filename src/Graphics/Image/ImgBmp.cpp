#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

namespace
{
constexpr size_t FILE_HEADER_BYTES = 14;
constexpr uint32_t INFO_HEADER_BYTES = 40;
constexpr size_t MASK_BYTES = 12;
constexpr uint32_t BLACK = 0xFF000000;

// Places in the file.
enum Field : size_t
{
    FILE_SIZE = 2,
    FILE_RESERVED = 6,
    DATA_START = 10,
    INFO_SIZE = 14,
    WIDTH = 18,
    HEIGHT = 22,
    PLANES = 26,
    BIT_COUNT = 28,
    COMPRESSION = 30,
    IMAGE_SIZE = 34,
    COLORS_USED = 46,
    COLORS_IMPORTANT = 50,
    RED_MASK = 54,
    GREEN_MASK = 58,
    BLUE_MASK = 62,
    ALPHA_MASK = 66
};

enum Compression : uint32_t
{
    RAW = 0,
    RUNS = 1,
    MASKS = 3
};

// What follows a 0 among runs.
enum Escape : uint8_t
{
    END_OF_LINE = 0,
    END_OF_IMAGE = 1,
    DELTA = 2,
    LEAST_LITERALS = 3
};
constexpr uint8_t LINE_FILL = 255;     // what a line that ends early is filled with
constexpr uint8_t DELTA_FILL = 0;
constexpr size_t LEAST_RUN = 4, LONGEST_RUN = 255, LONGEST_LITERALS = 254;

struct Header
{
    explicit Header(ImgFileBytes file)
    {
        const ImgFileFields fields(file);
        const bool isFull = fields.U32(INFO_SIZE) >= INFO_HEADER_BYTES;
        infoBytes = fields.U32(INFO_SIZE);
        dataStart = fields.U32(DATA_START);
        size = {fields.U32(WIDTH), fields.U32(HEIGHT)};
        bits = fields.U16(BIT_COUNT);
        compression = isFull ? fields.U32(COMPRESSION) : uint32_t{RAW};
        colorsUsed = isFull ? fields.U32(COLORS_USED) : 0;
        // A short header has its masks behind it, a longer one within.
        paletteStart =
            FILE_HEADER_BYTES + infoBytes + (compression == MASKS && infoBytes == INFO_HEADER_BYTES ? MASK_BYTES : 0);
        if (compression == MASKS)
            masks = {fields.U32(BLUE_MASK), fields.U32(GREEN_MASK), fields.U32(RED_MASK),
                     infoBytes >= ALPHA_MASK + 4 - FILE_HEADER_BYTES ? fields.U32(ALPHA_MASK) : 0};
    }

    ImgPixelFormat Format() const
    {
        if (compression == MASKS)
            return bits == 8 && colorsUsed && masks == ImgMasks{} ? IMG_P_8 : ImgFmtFindByMasks(masks, false, bits);
        switch (bits)
        {
        case 8:
            return infoBytes >= INFO_HEADER_BYTES ? IMG_P_8 : IMG_FORMAT_NONE;
        case 16:
            return IMG_RGB_555;
        case 24:
        case 32:     // the fourth byte means nothing here
            return IMG_RGB_888;
        default:
            return IMG_FORMAT_NONE;
        }
    }

    size_t RowBytes() const { return (size_t{size.width} * bits / 8 + 3) / 4 * 4; }

    uint32_t infoBytes, dataStart, bits, compression, colorsUsed;
    size_t paletteStart;
    ImgSize size;
    ImgMasks masks = {};
};

void ReadPalette(const Header& header, ImgFileBytes file, uint32_t* palette)
{
    std::fill_n(palette, IMG_PALETTE_SIZE, BLACK);
    const ImgFileFields entries(ImgFilePart(file, header.paletteStart, header.dataStart));
    const size_t bytes = ImgFilePart(file, header.paletteStart, header.dataStart).size();
    for (size_t i = 0; i < std::min<size_t>(bytes / 4, IMG_PALETTE_SIZE); ++i)
        palette[i] = BLACK | entries.U32(4 * i);
}

// Runs fill the image from the bottom row up; nothing passes from one line into the next.
void DecodeRuns(ImgFileStream stream, const ImgView& image)
{
    const size_t width = image.size.width;
    size_t x = 0, line = 0;
    const auto put = [&](uint8_t value)
    {
        if (x < width)
            image.levels[0][(image.size.height - 1 - line) * width + x++] = value;
    };
    const auto endLine = [&](uint8_t fill)
    {
        while (x < width)
            put(fill);
        x = 0;
        ++line;
    };
    while (line < image.size.height)
    {
        const uint32_t count = stream.Next();
        const uint8_t value = stream.Next();
        if (count)
        {
            for (uint32_t i = 0; i < count; ++i)
                put(value);
        }
        else if (value == END_OF_LINE)
            endLine(LINE_FILL);
        else if (value == END_OF_IMAGE)
            while (line < image.size.height)
                endLine(LINE_FILL);
        else if (value == DELTA)
        {
            const uint32_t right = stream.Next(), up = stream.Next();
            const size_t target = x + right;
            for (uint32_t i = 0; i < up && line < image.size.height; ++i)
                endLine(DELTA_FILL);
            while (line < image.size.height && x < std::min(target, width))
                put(DELTA_FILL);
        }
        else
        {
            for (uint32_t i = 0; i < value; ++i)
                put(stream.Next());
            if (value % 2)
                stream.Next();
        }
    }
}

void EncodeRuns(const ImgView& image, Array<uint8_t>& out)
{
    const size_t width = image.size.width;
    for (size_t y = image.size.height; y-- > 0;)
    {
        const uint8_t* row = image.levels[0] + y * width;
        size_t literals = 0;     // bytes before x that are still to be written
        const auto flush = [&](size_t end)
        {
            const uint8_t* bytes = row + end - literals;
            if (literals >= LEAST_LITERALS)
            {
                out.Add(uint8_t{0});
                out.Add(static_cast<uint8_t>(literals));
                out.Append({bytes, literals});
                if (literals % 2)
                    out.Add(uint8_t{0});
            }
            else
                for (size_t i = 0; i < literals; ++i)
                {
                    out.Add(uint8_t{1});
                    out.Add(bytes[i]);
                }
            literals = 0;
        };
        for (size_t x = 0; x < width;)
        {
            size_t run = 1;
            while (run < LONGEST_RUN && x + run < width && row[x + run] == row[x])
                ++run;
            if (run >= LEAST_RUN)
            {
                flush(x);
                out.Add(static_cast<uint8_t>(run));
                out.Add(row[x]);
                x += run;
                continue;
            }
            ++x;
            if (++literals == LONGEST_LITERALS)
                flush(x);
        }
        flush(width);
        out.Add(uint8_t{0});
        out.Add(y ? END_OF_LINE : END_OF_IMAGE);
    }
}

bool ImgBmpWrite(const ImgView& image, bool allowRuns, Array<uint8_t>& out)
{
    const uint32_t flags = ImgFmtGetFlags(image.format);
    const bool isIndexed = flags & IMG_FMT_PALETTE;
    if (image.levelCount != 1 || (!isIndexed && (!(flags & IMG_FMT_RGB) || flags & IMG_FMT_ALPHA)))
        return false;
    const bool hasMasks = image.format == IMG_XRGB_8888 || image.format == IMG_RGB_565;
    const size_t start = out.Count();
    const size_t headerBytes =
        FILE_HEADER_BYTES + INFO_HEADER_BYTES + (hasMasks ? MASK_BYTES : 0) + (isIndexed ? IMG_PALETTE_SIZE * 4 : 0);
    const size_t rawStart = (headerBytes + 3) / 4 * 4;
    const size_t rowBytes = ImgCalcPitch(image.format, image.size.width), paddedBytes = (rowBytes + 3) / 4 * 4;
    const size_t rawBytes = rawStart + paddedBytes * image.size.height;

    ImgFileAppend(out, headerBytes);
    size_t dataStart = headerBytes;
    uint32_t compression = hasMasks ? MASKS : RAW;
    if (allowRuns && isIndexed)
    {
        EncodeRuns(image, out);
        compression = RUNS;
    }
    if (compression != RUNS || out.Count() - start >= rawBytes)
    {
        compression = hasMasks ? MASKS : RAW;
        dataStart = rawStart;
        out.Truncate(start + headerBytes);
        ImgFileAppend(out, rawBytes - headerBytes);
        uint8_t* rows = out.Data() + start + rawStart;
        for (size_t y = 0; y < image.size.height; ++y)
            std::memcpy(rows + (image.size.height - 1 - y) * paddedBytes, image.levels[0] + y * rowBytes, rowBytes);
    }

    uint8_t* header = out.Data() + start;
    const auto fileBytes = static_cast<uint32_t>(out.Count() - start);
    header[0] = 'B';
    header[1] = 'M';
    ImgFilePut(header, FILE_SIZE, fileBytes);
    ImgFilePut(header, DATA_START, static_cast<uint32_t>(dataStart));
    ImgFilePut(header, INFO_SIZE, INFO_HEADER_BYTES);
    ImgFilePut(header, WIDTH, image.size.width);
    ImgFilePut(header, HEIGHT, image.size.height);
    ImgFilePut(header, PLANES, uint16_t{1});
    ImgFilePut(header, BIT_COUNT, static_cast<uint16_t>(ImgFmtGetBitsPerPixel(image.format)));
    ImgFilePut(header, COMPRESSION, compression);
    ImgFilePut(header, IMAGE_SIZE, static_cast<uint32_t>(fileBytes - dataStart));
    if (hasMasks)
    {
        const ImgMasks masks = ImgFmtGetMasks(image.format);
        ImgFilePut(header, RED_MASK, masks.red);
        ImgFilePut(header, GREEN_MASK, masks.green);
        ImgFilePut(header, BLUE_MASK, masks.blue);
    }
    if (isIndexed)
    {
        ImgFilePut(header, COLORS_USED, IMG_PALETTE_SIZE);
        ImgFilePut(header, COLORS_IMPORTANT, IMG_PALETTE_SIZE);
        for (uint32_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            ImgFilePut(header, FILE_HEADER_BYTES + INFO_HEADER_BYTES + 4 * i, image.palette[i] & 0xFFFFFF);
    }
    return true;
}
}

bool ImgBmpProbe(ImgFileBytes file, ImgView& image)
{
    constexpr size_t LEAST_BYTES = 30;
    constexpr uint32_t LEAST_INFO_BYTES = 16;
    const ImgFileFields fields(file);
    if (file.size() < LEAST_BYTES || fields.U8(0) != 'B' || fields.U8(1) != 'M')
        return false;
    const Header header(file);
    if (header.infoBytes < LEAST_INFO_BYTES || header.infoBytes > file.size() || fields.U32(FILE_SIZE) != file.size() ||
        fields.U32(FILE_RESERVED) != 0 || header.dataStart < size_t{header.infoBytes} + FILE_HEADER_BYTES ||
        header.dataStart > file.size() || fields.U16(PLANES) != 1)
        return false;
    if (header.compression != RAW && header.compression != MASKS && !(header.compression == RUNS && header.bits == 8))
        return false;

    // A height below 0, which stands for rows from the top down, is refused here: as a size it is too large.
    image.format = header.Format();
    image.size = header.size;
    image.levelCount = 1;
    if (image.format == IMG_FORMAT_NONE || !ImgCheckSize(image.format, image.size, file.size()))
        return false;
    if (image.format == IMG_P_8 && header.paletteStart + uint64_t{header.colorsUsed} * 4 > header.dataStart)
        return false;
    const size_t dataBytes = file.size() - header.dataStart;
    const uint32_t imageBytes = header.infoBytes >= INFO_HEADER_BYTES ? fields.U32(IMAGE_SIZE) : 0;
    const size_t needed = header.compression == RUNS ? 0 : header.RowBytes() * header.size.height;
    return imageBytes <= dataBytes && needed <= dataBytes && (!imageBytes || imageBytes >= needed);
}

bool ImgBmpDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const Header header(file);
    if (palette)
        ReadPalette(header, file, palette);
    const ImgFileBytes data = ImgFilePart(file, header.dataStart);
    if (header.compression == RUNS)
    {
        DecodeRuns(ImgFileStream(data), image);
        return true;
    }

    const size_t width = image.size.width, height = image.size.height;
    const size_t toBytes = ImgFmtGetBlockBytes(image.format), fromBytes = header.bits / 8;
    if (header.RowBytes() * height > data.size() || toBytes > fromBytes)
        return false;
    for (size_t y = 0; y < height; ++y)
    {
        uint8_t* to = image.levels[0] + y * width * toBytes;
        const uint8_t* from = data.data() + (height - 1 - y) * header.RowBytes();
        if (toBytes == fromBytes)
            std::memcpy(to, from, width * toBytes);
        else
            for (size_t x = 0; x < width; ++x)
                std::memcpy(to + x * toBytes, from + x * fromBytes, toBytes);
    }
    return true;
}

bool ImgBmpWritePlain(const ImgView& image, Array<uint8_t>& out)
{
    return ImgBmpWrite(image, false, out);
}

bool ImgBmpWriteRle(const ImgView& image, Array<uint8_t>& out)
{
    return ImgBmpWrite(image, true, out);
}
