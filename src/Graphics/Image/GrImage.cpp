#include "Graphics/Image/GrImage.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Str.h"
#include "Graphics/Image/ImgAtex.h"
#include "Graphics/Image/ImgPal.h"
#include "Graphics/Image/ImgScale.h"

#include <algorithm>
#include <string_view>

namespace
{
constexpr ArrayStep FILE_GROWTH_STEP{65536};

struct Reader
{
    ImgFileProbe probe;
    ImgFileDecode decode;
};

// TGA has no mark of its own, so it comes last.
constexpr Reader READERS[] = {
    {ImgAtexProbe, ImgAtexDecode}, {ImgDdsProbe, ImgDdsDecode}, {ImgBmpProbe, ImgBmpDecode},
    {ImgDcxProbe, ImgDcxDecode},   {ImgPcxProbe, ImgPcxDecode}, {ImgPsdProbe, ImgPsdDecode},
    {ImgTgaProbe, ImgTgaDecode},
};

struct Writer
{
    const char16_t* extension;
    ImgFileWrite write;
};

constexpr Writer WRITERS[] = {
    {u"atex", ImgAtexWriteAtex}, {u"attx", ImgAtexWriteAttx}, {u"bmp", ImgBmpWritePlain}, {u"dcx", ImgDcxWrite},
    {u"dds", ImgDdsWrite},       {u"jpg", ImgJpegSave},       {u"pcx", ImgPcxWrite},      {u"psd", ImgPsdWrite},
    {u"raw", ImgRawWrite},       {u"rle", ImgBmpWriteRle},    {u"tga", ImgTgaWrite},
};

// By the text behind the last dot, or by the whole name when it has none.
ImgFileWrite FindWriter(std::u16string_view fileName)
{
    const char16_t* extension = fileName.data() + (fileName.rfind('.') + 1);
    const auto writer = std::find_if(std::begin(WRITERS), std::end(WRITERS),
                                     [&](const Writer& w) { return StrCompareIW(extension, w.extension) == 0; });
    return writer == std::end(WRITERS) ? nullptr : writer->write;
}

bool HasItsPalette(const ImgView& image)
{
    return image.palette || !(ImgFmtGetFlags(image.format) & IMG_FMT_PALETTE);
}

uint32_t LimitLevels(ImgSize size, uint32_t levelLimit)
{
    const uint32_t full = ImgCalcLevelCount(size);
    return levelLimit ? std::min(levelLimit, full) : full;
}

// An ARGB 8888 image for the time of one call.
class Temporary
{
public:
    Temporary(ImgSize size, uint32_t levelCount)
        : view{GrImageAlloc(IMG_ARGB_8888, size, levelCount), nullptr, IMG_ARGB_8888, size, levelCount}
    {
    }
    ~Temporary() { GrImageFree(view.levels); }
    Temporary(const Temporary&) = delete;
    Temporary& operator=(const Temporary&) = delete;

    const ImgView view;
};

uint32_t* Pixels(const ImgView& argb)
{
    return reinterpret_cast<uint32_t*>(argb.levels[0]);
}

// Replaces indexes by their colours.
void Depalettize(ImgView& image)
{
    ImgView colors = image;
    colors.format = ImgPalHasAlpha(image.palette) ? IMG_ARGB_8888 : IMG_RGB_888;
    colors.palette = nullptr;
    colors.levels = GrImageAlloc(colors.format, image.size);
    ImgBltLevels(colors, image);
    GrImageFree(image.levels);
    image = colors;
}
}

uint8_t** GrImageAlloc(ImgPixelFormat format, ImgSize size, uint32_t levelCount, uint32_t** palette)
{
    return ImgMemAlloc(format, size, levelCount, palette);
}

void GrImageFree(void* image)
{
    MemFree(image);
}

uint32_t GrImageCountLevels(ImgSize size)
{
    return ImgCalcLevelCount(size);
}

void GrImageBlt(const ImgView& to, const ImgView& from, uint32_t levelLimit, uint32_t mode)
{
    if (!ED_CHECK(HasItsPalette(to) && HasItsPalette(from)))
        return;
    ImgView part = to;
    part.levelCount = std::min({LimitLevels(to.size, levelLimit), to.levelCount, from.levelCount});
    ImgBltLevels(part, from, mode);
}

void GrImageBltRect(const ImgView& to, ImgPoint at, const ImgView& from, const ImgRect& rect, uint32_t levelLimit,
                    uint32_t mode)
{
    if (!ED_CHECK(HasItsPalette(to) && HasItsPalette(from)))
        return;
    ImgView part = to;
    part.levelCount = std::min({LimitLevels(to.size, levelLimit), LimitLevels(from.size, levelLimit), to.levelCount});
    ImgBltRegion(part, at, from, rect, mode);
}

void GrImageBuildMips(const ImgView& image, uint32_t firstLevel, uint32_t levelLimit, float filter)
{
    if (!ED_CHECK(image.format < IMG_FORMAT_COUNT && firstLevel > 0) || !ED_CHECK(HasItsPalette(image)))
        return;
    const uint32_t count = LimitLevels(image.size, levelLimit);
    if (firstLevel >= count)
        return;

    // Each level comes from the one above, so only the last one that exists is needed.
    const ImgSize startSize = ImgLevelSize(image.size, firstLevel - 1);
    const Temporary argb(startSize, 1);
    ImgBltLevels(argb.view, ImgViewOfLevel(image, firstLevel - 1));
    const Temporary next(ImgLevelSize(startSize, 1), 1);
    ImgView from = argb.view, to = next.view;
    for (uint32_t level = firstLevel; level < count; ++level)
    {
        to.size = ImgLevelSize(image.size, level);
        ImgScaleArgb(Pixels(to), to.size, Pixels(from), from.size, filter);
        ImgBltLevels(ImgViewOfLevel(image, level), to);
        std::swap(from, to);
    }
}

void GrImageResize(const ImgView& to, const ImgView& from, float filter)
{
    if (!ED_CHECK(to.format < IMG_FORMAT_COUNT && from.format < IMG_FORMAT_COUNT) ||
        !ED_CHECK(to.size.width && to.size.height && from.size.width && from.size.height) ||
        !ED_CHECK(HasItsPalette(to) && HasItsPalette(from)))
        return;
    if (from.format != IMG_ARGB_8888 || from.pitches)
    {
        const Temporary argb(from.size, 1);
        ImgBltLevels(argb.view, ImgViewOfLevel(from, 0));
        GrImageResize(to, argb.view, filter);
    }
    else if (to.format != IMG_ARGB_8888 || to.pitches)
    {
        const Temporary argb(to.size, 1);
        GrImageResize(argb.view, from, filter);
        ImgBltLevels(ImgViewOfLevel(to, 0), argb.view);
    }
    else
        ImgScaleArgb(Pixels(to), to.size, Pixels(from), from.size, filter);
}

bool GrImageDecode(std::span<const uint8_t> bytes, ImgView& image, GrImageWant want)
{
    image = {};
    ImgView found;
    const auto reader = std::find_if(std::begin(READERS), std::end(READERS),
                                     [&](const Reader& r) { return !bytes.empty() && r.probe(bytes, found); });
    if (reader == std::end(READERS))
        return false;

    // What an image with a palette becomes depends on the palette, so it is read even for that.
    const bool hasPalette = ImgFmtGetFlags(found.format) & IMG_FMT_PALETTE;
    if (want != GrImageWant::SIZE && (want != GrImageWant::NOTHING || hasPalette))
    {
        uint32_t* palette = nullptr;
        found.levels = GrImageAlloc(found.format, found.size, 0, &palette);
        found.palette = palette;
        if (!reader->decode(bytes, found, palette))
        {
            GrImageFree(found.levels);
            return false;
        }
        if (hasPalette && want != GrImageWant::PALETTE)
            Depalettize(found);
        if (want == GrImageWant::NOTHING)
        {
            GrImageFree(found.levels);
            found.levels = nullptr;
        }
    }
    image = found;
    return true;
}

bool GrImageLoadFile(const char16_t* fileName, ImgView& image, GrImageWant want)
{
    image = {};
    const FileContent content(fileName);
    return content && GrImageDecode(content.Bytes(), image, want);
}

bool GrImageLoadDds(std::span<const uint8_t> bytes, ImgCube& cube)
{
    cube = {};
    ImgView found;
    ImgDdsKind kind;
    if (!ImgDdsProbeKind(bytes, found, kind) || kind != ImgDdsKind::CUBE)
        return false;
    uint8_t*** faces = ImgMemAllocCube(found.format, found.size, found.levelCount);
    if (!ImgDdsDecodeCube(bytes, found, faces))
    {
        GrImageFree(faces);
        return false;
    }
    cube = {faces, found.format, found.size, found.levelCount};
    return true;
}

bool GrImageIsAtex(std::span<const uint8_t> bytes, ImgView& image)
{
    image = {};
    return bytes.size() >= 4 && std::equal(bytes.begin(), bytes.begin() + 4, "ATEX") && ImgAtexProbe(bytes, image);
}

bool GrImageBloat(std::span<const uint8_t> bytes, Array<uint8_t>& out, ImgAtexBloatState** slot)
{
    ImgView image;
    return GrImageIsAtex(bytes, image) && ImgAtexBloat(bytes, out, slot);
}

bool GrImageEncode(Array<uint8_t>& out, const char16_t* fileName, const ImgView& image, uint32_t levelLimit)
{
    if (!ED_CHECK(fileName && image.levels && !image.pitches) || !ED_CHECK(HasItsPalette(image)))
        return false;
    const ImgFileWrite write = FindWriter(fileName);
    if (!write)
        return false;
    out = Array<uint8_t>(FILE_GROWTH_STEP);
    ImgView part = image;
    part.levelCount = std::min(LimitLevels(image.size, levelLimit), image.levelCount);
    return write(part, out);
}

bool GrImageSaveFile(const char16_t* fileName, const ImgView& image, uint32_t levelLimit)
{
    Array<uint8_t> bytes;
    if (!GrImageEncode(bytes, fileName, image, levelLimit))
        return false;
    const HFile file = FileOpenOwn(fileName, FILE_ACCESS_WRITE);
    if (!file)
        return false;
    const bool isWritten = FileWrite(file, bytes.Data(), bytes.Count());
    HandleClose(file);
    return isWritten;
}
