#include "Graphics/Image/ImgFileInt.h"
#include "Graphics/Image/ImgPal.h"
#include "Graphics/Image/ImgPixel.h"

#include <algorithm>
#include <array>
#include <vector>

namespace
{
#pragma pack(push, 1)
struct StoredHeader
{
    uint8_t idLength;
    uint8_t mapType;
    uint8_t imageType;
    uint16_t mapFirst;
    uint16_t mapLength;
    uint8_t mapBits;
    uint16_t x, y;
    uint16_t width, height;
    uint8_t depth;
    uint8_t descriptor;
};
struct StoredFooter
{
    uint32_t extension;     // where they begin, or 0
    uint32_t developer;
    char signature[18];
};
#pragma pack(pop)
static_assert(sizeof(StoredHeader) == 18);
constexpr size_t FOOTER_BYTES = sizeof(StoredFooter);
constexpr char SIGNATURE[] = "TRUEVISION-XFILE.";
static_assert(sizeof SIGNATURE == sizeof StoredFooter::signature);

enum ImageType : uint32_t
{
    MAPPED = 1,
    COLOR = 2,
    GREY = 3,
    TYPE_BITS = 7,
    RUNS = 8
};

constexpr uint32_t RIGHT_TO_LEFT = 0x10, TOP_DOWN = 0x20, ALPHA_DEPTH = 0x0F;
constexpr uint32_t LONGEST_PACKET = 128;
constexpr uint32_t BLACK = 0xFF000000;

struct Header
{
    explicit Header(ImgFileBytes file)
    {
        const auto stored = ImgFileHeader<StoredHeader>(file);
        type = stored.imageType & TYPE_BITS;
        hasRuns = stored.imageType & RUNS;
        hasMap = stored.mapType & 1;
        mapFirst = stored.mapFirst;
        mapLength = hasMap ? stored.mapLength : 0;
        mapBits = stored.mapBits;
        size = {stored.width, stored.height};
        depth = stored.depth;
        descriptor = stored.descriptor;
        mapStart = sizeof stored + stored.idLength;
        pixelStart = mapStart + size_t{mapLength} * ((mapBits + 7) / 8);
    }

    // IMG_FORMAT_NONE for files of other kinds.
    ImgPixelFormat Format() const
    {
        if (type == MAPPED)
            return hasMap && depth == 8 ? IMG_P_8 : IMG_FORMAT_NONE;
        if (depth == 8 && (type == COLOR || type == GREY))
            return (descriptor & ALPHA_DEPTH) == 8 ? IMG_A_8 : IMG_L_8;
        if (type != COLOR)
            return IMG_FORMAT_NONE;
        switch (depth)
        {
        case 32:
            return IMG_ARGB_8888;
        case 24:
            return IMG_RGB_888;
        case 16:
            return descriptor ? IMG_ARGB_1555 : IMG_RGB_555;
        case 15:
            return IMG_RGB_555;
        default:
            return IMG_FORMAT_NONE;
        }
    }

    bool HasGoodMap() const
    {
        return !hasMap || (mapLength && mapFirst + mapLength <= IMG_PALETTE_SIZE &&
                           (mapBits == 15 || mapBits == 16 || mapBits == 24 || mapBits == 32));
    }

    uint32_t type, mapFirst, mapLength, mapBits, depth, descriptor;
    bool hasRuns, hasMap;
    ImgSize size;
    size_t mapStart, pixelStart;
};

// Where the footer and what it points at begin; the file's end when it has none.
struct Footer
{
    explicit Footer(ImgFileBytes file) : start(file.size())
    {
        if (file.size() <= FOOTER_BYTES)
            return;
        const auto stored = ImgFileHeader<StoredFooter>(file.last(FOOTER_BYTES));
        const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; };
        if (!std::ranges::equal(stored.signature, SIGNATURE, {}, upper))
            return;
        exists = true;
        start = file.size() - FOOTER_BYTES;
        extension = stored.extension;
        developer = stored.developer;
    }

    size_t PixelEnd() const { return std::min({start, extension ? extension : start, developer ? developer : start}); }

    bool exists = false;
    size_t start, extension = 0, developer = 0;
};

void ReadPalette(const Header& header, ImgFileBytes file, uint32_t* palette)
{
    std::fill_n(palette, IMG_PALETTE_SIZE, BLACK);
    ByteReader in(ImgFilePart(file, header.mapStart));
    const size_t bytes = (header.mapBits + 7) / 8;
    for (uint32_t i = 0; i < header.mapLength && header.mapFirst + i < IMG_PALETTE_SIZE; ++i)
    {
        uint32_t raw = 0;
        in.ReadTo(std::span(reinterpret_cast<uint8_t*>(&raw), bytes));
        uint32_t& color = palette[header.mapFirst + i];
        switch (header.mapBits)
        {
        case 15:
            color = ImgPixel<IMG_RGB_555>::Expand(raw & 0x7FFF);
            break;
        case 16:
            color = ImgPixel<IMG_ARGB_1555>::Expand(raw & 0xFFFF);
            break;
        case 24:
            color = raw | BLACK;
            break;
        default:
            color = raw;
        }
    }
}

// Row by row; packets may go on from one to the next. What the file lacks is 0.
template <size_t BYTES>
void ReadPixels(const Header& header, ByteReader& stream, const ImgView& image)
{
    using Pixel = std::array<uint8_t, BYTES>;
    const auto read = [&](std::span<Pixel> pixels)
    {
        auto* const first = reinterpret_cast<uint8_t*>(pixels.data());
        const auto there = stream.Bytes(std::min(pixels.size_bytes(), stream.Left()));
        std::fill(std::copy(there.begin(), there.end(), first), first + pixels.size_bytes(), uint8_t{0});
    };
    const size_t width = image.size.width, height = image.size.height;
    Pixel repeated = {};
    bool repeats = false;
    size_t left = header.hasRuns ? 0 : width * height;     // pixels of the packet
    for (size_t row = 0; row < height; ++row)
    {
        const size_t y = header.descriptor & TOP_DOWN ? row : height - 1 - row;
        const std::span line(reinterpret_cast<Pixel*>(image.levels[0]) + y * width, width);
        for (size_t x = 0; x < width;)
        {
            if (!left)
            {
                const uint32_t packet = stream.U8();
                repeats = packet >= LONGEST_PACKET;
                left = packet % LONGEST_PACKET + 1;
                if (repeats)
                    read({&repeated, 1});
            }
            const std::span part = line.subspan(x, std::min(left, width - x));
            if (repeats)
                std::ranges::fill(part, repeated);
            else
                read(part);
            x += part.size();
            left -= part.size();
        }
        if (header.descriptor & RIGHT_TO_LEFT)
            std::ranges::reverse(line);
    }
}

// Calls take(start, count, equal) for each packet that the pixels are best written as.
template <typename Take>
void ForPackets(const std::vector<uint32_t>& pixels, Take&& take)
{
    size_t literals = 0;
    for (size_t at = 0; at < pixels.size();)
    {
        size_t run = 1;
        while (run < LONGEST_PACKET && at + run < pixels.size() && pixels[at + run] == pixels[at])
            ++run;
        if (run > 1 || literals == LONGEST_PACKET)
        {
            if (literals)
                take(at - literals, literals, false);
            literals = 0;
        }
        if (run > 1)
        {
            take(at, run, true);
            at += run;
        }
        else
        {
            ++literals;
            ++at;
        }
    }
    if (literals)
        take(pixels.size() - literals, literals, false);
}
}

bool ImgTgaProbe(ImgFileBytes file, ImgView& image)
{
    if (file.size() < sizeof(StoredHeader))
        return false;
    const Header header(file);
    image.format = header.Format();
    image.size = header.size;
    image.levelCount = 1;
    if (image.format == IMG_FORMAT_NONE || !header.HasGoodMap() || !ImgCheckSize(image.format, image.size, file.size()))
        return false;

    const size_t needed =
        header.pixelStart + (header.hasRuns ? 0 : size_t{ImgCalcLevelBytes(image.format, image.size, 0)});
    const Footer footer(file);
    const auto fits = [&](size_t offset) { return !offset || (offset >= needed && offset <= file.size()); };
    return needed <= footer.start && fits(footer.extension) && fits(footer.developer);
}

bool ImgTgaDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    const Header header(file);
    if (palette)
        ReadPalette(header, file, palette);

    ByteReader stream(ImgFilePart(file, header.pixelStart, Footer(file).PixelEnd()));
    switch (ImgFmtGetBlockBytes(image.format))
    {
    case 1:
        ReadPixels<1>(header, stream, image);
        break;
    case 2:
        ReadPixels<2>(header, stream, image);
        break;
    case 3:
        ReadPixels<3>(header, stream, image);
        break;
    default:
        ReadPixels<4>(header, stream, image);
    }
    return true;
}

bool ImgTgaWrite(const ImgView& image, Array<uint8_t>& out)
{
    constexpr ImgPixelFormat WRITABLE[] = {IMG_ARGB_8888, IMG_ARGB_1555, IMG_RGB_888, IMG_RGB_555,
                                           IMG_L_8,       IMG_A_8,       IMG_P_8};
    if (image.levelCount != 1 || image.size.width > UINT16_MAX || image.size.height > UINT16_MAX ||
        std::find(std::begin(WRITABLE), std::end(WRITABLE), image.format) == std::end(WRITABLE))
        return false;
    const size_t pixelBytes = ImgFmtGetBlockBytes(image.format);
    const bool isMapped = image.format == IMG_P_8;

    // From the bottom row to the top one.
    std::vector<uint32_t> pixels;
    for (size_t y = image.size.height; y-- > 0;)
        for (size_t x = 0; x < image.size.width; ++x)
        {
            uint32_t pixel = 0;
            std::memcpy(&pixel, image.levels[0] + (y * image.size.width + x) * pixelBytes, pixelBytes);
            pixels.push_back(pixel);
        }
    size_t packed = 0;
    ForPackets(pixels, [&](size_t, size_t count, bool equal) { packed += 1 + pixelBytes * (equal ? 1 : count); });
    const bool hasRuns = packed < pixels.size() * pixelBytes;

    ByteWriter file(out);
    const size_t colorBytes = isMapped && ImgPalHasAlpha(image.palette) ? 4 : 3;
    StoredHeader header = {};
    const uint32_t type = isMapped ? MAPPED : pixelBytes == 1 ? GREY : COLOR;
    header.imageType = static_cast<uint8_t>(hasRuns ? type | RUNS : type);
    header.width = static_cast<uint16_t>(image.size.width);
    header.height = static_cast<uint16_t>(image.size.height);
    header.depth = static_cast<uint8_t>(8 * pixelBytes);
    header.descriptor = static_cast<uint8_t>(isMapped ? 8 : ImgFmtGetAlphaBits(image.format));
    if (isMapped)
    {
        header.mapType = 1;
        header.mapBits = static_cast<uint8_t>(8 * colorBytes);
        header.mapLength = static_cast<uint16_t>(IMG_PALETTE_SIZE);
    }
    file.Write(header);

    const auto put = [&](const uint32_t& value, size_t bytes) {
        file.Bytes({reinterpret_cast<const uint8_t*>(&value), bytes});
    };
    for (uint32_t i = 0; isMapped && i < IMG_PALETTE_SIZE; ++i)
        put(image.palette[i], colorBytes);
    const auto putPixels = [&](size_t first, size_t count)
    {
        for (size_t i = first; i < first + count; ++i)
            put(pixels[i], pixelBytes);
    };
    if (!hasRuns)
        putPixels(0, pixels.size());
    else
        ForPackets(pixels,
                   [&](size_t first, size_t count, bool equal)
                   {
                       file.U8(static_cast<uint8_t>(count - 1 + (equal ? LONGEST_PACKET : 0)));
                       putPixels(first, equal ? 1 : count);
                   });

    file.U32(0);     // no extension, no developer's part
    file.U32(0);
    file.WriteList(SIGNATURE);
    return true;
}
