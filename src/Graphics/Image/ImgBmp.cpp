#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t BLACK = 0xFF000000;

#pragma pack(push, 1)
struct FileHeader
{
    char mark[2];
    uint32_t fileSize;
    uint32_t reserved;
    uint32_t dataStart;
};
struct InfoHeader     // of which files may hold less, or more
{
    uint32_t infoBytes;
    uint32_t width;
    uint32_t height;
    uint16_t planes;
    uint16_t bits;
    uint32_t compression;
    uint32_t imageSize;
    uint32_t resolutionX, resolutionY;
    uint32_t colorsUsed;
    uint32_t colorsImportant;
};
struct Masks
{
    uint32_t red, green, blue;
};
struct StoredHeader : FileHeader, InfoHeader
{
    Masks masks;
    uint32_t alphaMask;     // only where the info header reaches so far
};
#pragma pack(pop)
constexpr size_t FILE_HEADER_BYTES = sizeof(FileHeader);
constexpr uint32_t INFO_HEADER_BYTES = sizeof(InfoHeader);
constexpr size_t MASK_BYTES = sizeof(Masks);
static_assert(FILE_HEADER_BYTES == 14 && INFO_HEADER_BYTES == 40);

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

struct Header : StoredHeader
{
    explicit Header(ImgFileBytes file) : StoredHeader(ImgFileHeader<StoredHeader>(file))
    {
        if (infoBytes < INFO_HEADER_BYTES)
            compression = imageSize = colorsUsed = 0;
        if (compression == MASKS)
            channels = {masks.blue, masks.green, masks.red,
                        infoBytes >= sizeof(StoredHeader) - FILE_HEADER_BYTES ? alphaMask : 0};
        // A short header has its masks behind it, a longer one within.
        paletteStart =
            FILE_HEADER_BYTES + infoBytes + (compression == MASKS && infoBytes == INFO_HEADER_BYTES ? MASK_BYTES : 0);
    }

    ImgPixelFormat Format() const
    {
        if (compression == MASKS)
            return bits == 8 && colorsUsed && channels == ImgMasks{} ? IMG_P_8
                                                                     : ImgFmtFindByMasks(channels, false, bits);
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

    size_t RowBytes() const { return (size_t{width} * bits / 8 + 3) / 4 * 4; }

    size_t paletteStart;
    ImgMasks channels = {};
};

void ReadPalette(const Header& header, ImgFileBytes file, uint32_t* palette)
{
    std::fill_n(palette, IMG_PALETTE_SIZE, BLACK);
    ByteReader entries(ImgFilePart(file, header.paletteStart, header.dataStart));
    for (size_t i = 0; i < IMG_PALETTE_SIZE && entries.Left() >= sizeof *palette; ++i)
        palette[i] = BLACK | entries.U32();
}

// Runs fill the image from the bottom row up; nothing passes from one line into the next.
void DecodeRuns(ByteReader stream, const ImgView& image)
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
        const uint32_t count = stream.U8();
        const uint8_t value = stream.U8();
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
            const uint32_t right = stream.U8(), up = stream.U8();
            const size_t target = x + right;
            for (uint32_t i = 0; i < up && line < image.size.height; ++i)
                endLine(DELTA_FILL);
            while (line < image.size.height && x < std::min(target, width))
                put(DELTA_FILL);
        }
        else
        {
            for (uint32_t i = 0; i < value; ++i)
                put(stream.U8());
            if (value % 2)
                stream.U8();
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

    const auto fileBytes = static_cast<uint32_t>(out.Count() - start);
    FileHeader fileHeader = {{'B', 'M'}, fileBytes, 0, static_cast<uint32_t>(dataStart)};
    InfoHeader info = {
        .infoBytes = INFO_HEADER_BYTES,
        .width = image.size.width,
        .height = image.size.height,
        .planes = 1,
        .bits = static_cast<uint16_t>(ImgFmtGetBitsPerPixel(image.format)),
        .compression = compression,
        .imageSize = static_cast<uint32_t>(fileBytes - dataStart),
        .colorsUsed = isIndexed ? IMG_PALETTE_SIZE : 0,
        .colorsImportant = isIndexed ? IMG_PALETTE_SIZE : 0,
    };
    ByteWriter file(out);
    const size_t behind = start + FILE_HEADER_BYTES + INFO_HEADER_BYTES;
    file.Put(start, fileHeader);
    file.Put(start + FILE_HEADER_BYTES, info);
    if (hasMasks)
    {
        const ImgMasks masks = ImgFmtGetMasks(image.format);
        file.Put(behind, Masks{masks.red, masks.green, masks.blue});
    }
    for (uint32_t i = 0; isIndexed && i < IMG_PALETTE_SIZE; ++i)
        file.Put(behind + 4 * i, image.palette[i] & 0xFFFFFF);
    return true;
}
}

bool ImgBmpProbe(ImgFileBytes file, ImgView& image)
{
    constexpr size_t LEAST_BYTES = 30;
    constexpr uint32_t LEAST_INFO_BYTES = 16;
    const Header header(file);
    if (file.size() < LEAST_BYTES || header.mark[0] != 'B' || header.mark[1] != 'M' || header.fileSize != file.size() ||
        header.reserved != 0 || header.infoBytes < LEAST_INFO_BYTES || header.infoBytes > file.size() ||
        header.dataStart < size_t{header.infoBytes} + FILE_HEADER_BYTES || header.dataStart > file.size() ||
        header.planes != 1)
        return false;
    if (header.compression != RAW && header.compression != MASKS && !(header.compression == RUNS && header.bits == 8))
        return false;

    // A height below 0, which stands for rows from the top down, is refused here: as a size it is too large.
    image.format = header.Format();
    image.size = {header.width, header.height};
    image.levelCount = 1;
    if (image.format == IMG_FORMAT_NONE || !ImgCheckSize(image.format, image.size, file.size()))
        return false;
    if (image.format == IMG_P_8 && header.paletteStart + uint64_t{header.colorsUsed} * 4 > header.dataStart)
        return false;
    const size_t dataBytes = file.size() - header.dataStart;
    const size_t needed = header.compression == RUNS ? 0 : header.RowBytes() * header.height;
    return header.imageSize <= dataBytes && needed <= dataBytes && (!header.imageSize || header.imageSize >= needed);
}

bool ImgBmpDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const Header header(file);
    if (palette)
        ReadPalette(header, file, palette);
    const ImgFileBytes data = ImgFilePart(file, header.dataStart);
    if (header.compression == RUNS)
    {
        DecodeRuns(ByteReader(data), image);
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
