#include "Graphics/Image/ImgMem.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr uint32_t LEAST_SLOTS = 12;
constexpr uint32_t SPARE_SLOTS = 5;     // so that an image can gain levels without a new block
constexpr size_t PALETTE_BYTES = IMG_PALETTE_SIZE * sizeof(uint32_t);
constexpr size_t CUBE_TABLE_BYTES = IMG_CUBE_FACES * sizeof(uint8_t**);
constexpr size_t HEAP_SLACK = 4096;     // what a heap may add to a block that it was asked for

constexpr size_t Align(size_t value, size_t step)
{
    return (value + step - 1) / step * step;
}

// The levels of one image: how many, and how large each is.
struct Chain
{
    uint32_t bitsPerPixel;
    ImgSize block;
    ImgSize size;
    uint32_t count;

    size_t Bytes(uint32_t level) const { return ImgCalcLevelBytesByBits(bitsPerPixel, block, size, level); }

    // Calls place(level, offset) for each level, from the smallest, and answers the offset behind the largest.
    template <typename Place>
    size_t LayOut(size_t header, Place&& place) const
    {
        size_t offset = header;
        for (uint32_t level = count; level-- > 0;)
        {
            place(level, offset);
            offset = Align(offset + Bytes(level), 4);
        }
        return offset;
    }

    size_t End(size_t header) const
    {
        return LayOut(header, [](uint32_t, size_t) {});
    }
};

// A count of 0 when the arguments are wrong.
Chain MakeChain(uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount)
{
    Chain chain = {bitsPerPixel, block, size, 0};
    if (!ED_CHECK(std::has_single_bit(block.width) && std::has_single_bit(block.height)))
        return chain;
    const uint32_t full = ImgCalcLevelCount(size);
    chain.count = levelCount ? std::min(levelCount, full) : full;
    return chain;
}

size_t SlotsFor(const Chain& chain)
{
    return std::max(LEAST_SLOTS, chain.count + SPARE_SLOTS);
}

// Writes the table of level pointers at the start of an image.
void WriteTable(uint8_t** image, const Chain& chain, size_t header, size_t slots)
{
    chain.LayOut(header,
                 [&](uint32_t level, size_t offset) { image[level] = reinterpret_cast<uint8_t*>(image) + offset; });
    std::fill(image + chain.count, image + slots, nullptr);
}

// How many bytes lie between an image and one of its levels.
size_t OffsetOf(uint8_t** image, uint32_t level)
{
    return reinterpret_cast<uintptr_t>(image[level]) - reinterpret_cast<uintptr_t>(image);
}

bool HoldsTable(uint8_t** image, const Chain& chain, size_t header, size_t slots)
{
    bool same = true;
    chain.LayOut(header, [&](uint32_t level, size_t offset) { same &= OffsetOf(image, level) == offset; });
    return same && std::all_of(image + chain.count, image + slots, [](const uint8_t* slot) { return !slot; });
}

bool IsPaletteFormat(ImgPixelFormat format)
{
    return ImgFmtGetFlags(format) & IMG_FMT_PALETTE;
}
}

uint8_t** ImgMemAllocByBits(uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount, uint32_t** palette,
                            uint32_t flags)
{
    if (palette)
        *palette = nullptr;
    const Chain chain = MakeChain(bitsPerPixel, block, size, levelCount);
    if (!ED_CHECK(chain.count))
        return nullptr;

    const size_t tableBytes = SlotsFor(chain) * sizeof(uint8_t*);
    const size_t header = tableBytes + (palette ? PALETTE_BYTES : 0);
    const auto image = static_cast<uint8_t**>(MemAlloc(chain.End(header), flags));
    WriteTable(image, chain, header, SlotsFor(chain));
    if (palette)
        *palette = reinterpret_cast<uint32_t*>(reinterpret_cast<uint8_t*>(image) + tableBytes);
    return image;
}

uint8_t** ImgMemAlloc(ImgPixelFormat format, ImgSize size, uint32_t levelCount, uint32_t** palette, uint32_t flags)
{
    if (palette)
        *palette = nullptr;
    return ImgMemAllocByBits(ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), size, levelCount,
                             IsPaletteFormat(format) ? palette : nullptr, flags);
}

uint8_t*** ImgMemAllocCube(ImgPixelFormat format, ImgSize size, uint32_t levelCount)
{
    if (!ED_CHECK(!IsPaletteFormat(format)))
        return nullptr;
    const Chain chain = MakeChain(ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), size, levelCount);
    if (!ED_CHECK(chain.count))
        return nullptr;

    const size_t slots = SlotsFor(chain);
    const size_t header = slots * sizeof(uint8_t*);
    const size_t faceBytes = Align(chain.End(header), alignof(uint8_t*));
    const auto cube = static_cast<uint8_t***>(MemAlloc(CUBE_TABLE_BYTES + IMG_CUBE_FACES * faceBytes));
    for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
    {
        cube[face] =
            reinterpret_cast<uint8_t**>(reinterpret_cast<uint8_t*>(cube) + CUBE_TABLE_BYTES + face * faceBytes);
        WriteTable(cube[face], chain, header, slots);
    }
    return cube;
}

uint8_t** ImgMemSetLevelCountByBits(uint8_t** image, uint32_t bitsPerPixel, ImgSize block, ImgSize newSize,
                                    uint32_t levelCount)
{
    const Chain chain = MakeChain(bitsPerPixel, block, newSize, levelCount);
    if (!ED_CHECK(image && image[0]) || !ED_CHECK(chain.count))
        return image;

    uint32_t oldCount = 0;
    while (image[oldCount])
        ++oldCount;
    if (chain.count == oldCount)
        return image;

    // The smallest level stays where it is, right behind the table, and so do all that both sizes share.
    const size_t header = OffsetOf(image, oldCount - 1);
    const size_t slots = header / sizeof(uint8_t*);
    // A heap that can't cut a block would keep what a smaller image no longer needs: then it is copied too.
    const size_t end = chain.End(header);
    if (slots > chain.count && MemRealloc(image, end, MEM_IN_PLACE) && MemSize(image) <= end + HEAP_SLACK)
    {
        WriteTable(image, chain, header, slots);
        return image;
    }

    uint8_t** grown = ImgMemAllocByBits(bitsPerPixel, block, newSize, chain.count);
    const uint32_t shared = std::min(oldCount, chain.count);
    for (uint32_t i = 1; i <= shared; ++i)
    {
        const uint32_t from = oldCount - i, to = chain.count - i;
        const size_t fromEnd = from ? OffsetOf(image, from - 1) : MemSize(image);
        MemCopy(grown[to], image[from], std::min(chain.Bytes(to), fromEnd - OffsetOf(image, from)));
    }
    MemFree(image);
    return grown;
}

uint8_t** ImgMemSetLevelCount(uint8_t** image, ImgPixelFormat format, ImgSize newSize, uint32_t levelCount)
{
    if (!ED_CHECK(!IsPaletteFormat(format)))
        return image;
    return ImgMemSetLevelCountByBits(image, ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), newSize,
                                     levelCount);
}

bool ImgMemValidateByBits(uint8_t** image, uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount,
                          bool hasPalette)
{
    const Chain chain = MakeChain(bitsPerPixel, block, size, levelCount);
    if (!image || !chain.count)
        return false;
    const size_t bytes = MemSize(image);
    if ((chain.count + 1) * sizeof(uint8_t*) >= bytes)
        return false;

    const size_t header = OffsetOf(image, chain.count - 1);
    const size_t behindTable = hasPalette ? PALETTE_BYTES : 0;
    if (header > bytes || header < behindTable + chain.count * sizeof(uint8_t*))
        return false;
    const size_t end = chain.End(header);
    return bytes >= end && bytes <= end + HEAP_SLACK &&
           HoldsTable(image, chain, header, (header - behindTable) / sizeof(uint8_t*));
}

bool ImgMemValidate(uint8_t** image, ImgPixelFormat format, ImgSize size, uint32_t levelCount, bool hasPalette)
{
    return ImgMemValidateByBits(image, ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), size, levelCount,
                                hasPalette && IsPaletteFormat(format));
}

bool ImgMemValidateCubeByBits(uint8_t*** cube, uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount)
{
    const Chain chain = MakeChain(bitsPerPixel, block, size, levelCount);
    if (!cube || !chain.count)
        return false;
    const size_t bytes = MemSize(cube);
    const auto firstFace = reinterpret_cast<uint8_t*>(cube) + CUBE_TABLE_BYTES;
    if (CUBE_TABLE_BYTES + (chain.count + 1) * sizeof(uint8_t*) >= bytes ||
        reinterpret_cast<uint8_t*>(cube[0]) != firstFace)
        return false;

    const size_t header = OffsetOf(cube[0], chain.count - 1);
    if (header > bytes || header < chain.count * sizeof(uint8_t*))
        return false;
    const size_t faceBytes = Align(chain.End(header), alignof(uint8_t*));
    const size_t end = CUBE_TABLE_BYTES + IMG_CUBE_FACES * faceBytes;
    if (bytes < end || bytes > end + HEAP_SLACK)
        return false;
    for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
        if (reinterpret_cast<uint8_t*>(cube[face]) != firstFace + face * faceBytes ||
            !HoldsTable(cube[face], chain, header, header / sizeof(uint8_t*)))
            return false;
    return true;
}

bool ImgMemValidateCube(uint8_t*** cube, ImgPixelFormat format, ImgSize size, uint32_t levelCount)
{
    if (!ED_CHECK(!IsPaletteFormat(format)))
        return false;
    return ImgMemValidateCubeByBits(cube, ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), size, levelCount);
}
