#include "Graphics/Image/ImgBlt.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgBltInt.h"
#include "Graphics/Image/ImgMip.h"
#include "Graphics/Image/ImgPal.h"

#include <algorithm>
#include <bit>
#include <memory>

constinit ImgFamily<ImgBltKey> g_imgBlitters;

ImgBlitter::ImgBlitter(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode, ImgBltRoutine routine)
    : ImgFamilyMember(g_imgBlitters, {to, from, mode}), routine(routine)
{
}

namespace
{
constexpr uint32_t ARGB_BYTES = 4;

struct MemDelete
{
    void operator()(void* block) const { MemFree(block); }
};
using Buffer = std::unique_ptr<uint8_t, MemDelete>;

ImgBltRoutine FindRoutine(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode)
{
    const auto blitter = static_cast<const ImgBlitter*>(g_imgBlitters.Find({to, from, mode}));
    return blitter ? blitter->routine : nullptr;
}

// Without a first one when there is no way.
ImgBltSteps FindSteps(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode, bool samePalette)
{
    // Indexes can be copied only between equal palettes.
    if (to != from || mode & IMG_BLT_BLEND || samePalette)
        if (const ImgBltRoutine direct = FindRoutine(to, from, mode))
            return {direct, nullptr};
    const ImgBltSteps steps = {FindRoutine(IMG_ARGB_8888, from, IMG_BLT_REPLACE), FindRoutine(to, IMG_ARGB_8888, mode)};
    return steps.first && steps.second ? steps : ImgBltSteps{};
}

bool HasPalette(const ImgView& image)
{
    return ImgFmtGetFlags(image.format) & IMG_FMT_PALETTE;
}

// One call's conversion: its routines, and what they need besides the pixels.
class Conversion
{
public:
    Conversion(const ImgView& to, const ImgView& from, uint32_t mode, ImgSize largest)
        : m_toPalette(HasPalette(to) ? to.palette : nullptr), m_fromPalette(HasPalette(from) ? from.palette : nullptr)
    {
        if (!ED_CHECK(m_toPalette || !HasPalette(to)) || !ED_CHECK(m_fromPalette || !HasPalette(from)))
            return;
        m_steps = ImgBltFind(to.format, from.format, mode, m_toPalette == m_fromPalette);
        if (m_steps.second)
            m_buffer.reset(static_cast<uint8_t*>(MemAlloc(size_t{largest.width} * largest.height * ARGB_BYTES)));
        if (m_toPalette)
            m_indexMap.reset(ImgPalBuildIndexMap(m_toPalette));
    }

    uint32_t Steps() const { return m_steps.second ? 2 : m_steps.first ? 1 : 0; }

    void Run(uint8_t* to, size_t toPitch, const uint8_t* from, size_t fromPitch, ImgSize size) const
    {
        ImgBltArea area = {to, m_toPalette, m_indexMap.get(), toPitch, from, m_fromPalette, fromPitch, size};
        if (!m_steps.second)
            return m_steps.first(area);

        const size_t pitch = size_t{size.width} * ARGB_BYTES;
        m_steps.first({m_buffer.get(), nullptr, nullptr, pitch, from, m_fromPalette, fromPitch, size});
        area.from = m_buffer.get();
        area.fromPalette = nullptr;
        area.fromPitch = pitch;
        m_steps.second(area);
    }

private:
    const uint32_t* m_toPalette;
    const uint32_t* m_fromPalette;
    ImgBltSteps m_steps = {};
    Buffer m_buffer;
    Buffer m_indexMap;
};

// The pitches that a view gives, or those of rows without gaps.
class Pitches
{
public:
    // Of images with more levels than can be converted, as those of extreme sizes, the first ones are known.
    explicit Pitches(const ImgView& image)
    {
        const uint32_t count = std::min(image.levelCount, IMG_BLT_LEVEL_LIMIT);
        if (image.pitches)
            std::copy_n(image.pitches, count, m_pitches);
        else
            ImgBltCalcPitches(image.format, image.size.width, count, m_pitches);
    }
    size_t operator[](uint32_t level) const { return m_pitches[level]; }

private:
    uint32_t m_pitches[IMG_BLT_LEVEL_LIMIT];
};

// ---- Rectangles ----------------------------------------------------------------------------------------------------

// One axis of a region blit. Places are kept in pixels of level 0, where they are exact on every level.
struct Axis
{
    uint64_t to, toEnd, from;
    uint32_t toBlock, fromBlock;

    // How many pixels of level 0 one block covers.
    uint64_t ToUnit(uint32_t level) const { return uint64_t{toBlock} << level; }
    uint64_t FromUnit(uint32_t level) const { return uint64_t{fromBlock} << level; }

    // Whole blocks that hold the rectangle.
    uint32_t OuterStart(uint32_t level) const { return static_cast<uint32_t>(to / ToUnit(level)); }
    uint32_t OuterEnd(uint32_t level) const
    {
        return static_cast<uint32_t>((toEnd + ToUnit(level) - 1) / ToUnit(level));
    }

    // Whole blocks that the rectangle fills, from where the source has a whole block too.
    uint32_t InnerStart(uint32_t level) const { return static_cast<uint32_t>((to + Skipped(level)) / ToUnit(level)); }
    uint32_t InnerEnd(uint32_t level) const { return static_cast<uint32_t>(toEnd / ToUnit(level)); }
    uint32_t FromStart(uint32_t level) const
    {
        return static_cast<uint32_t>((from + Skipped(level)) / FromUnit(level));
    }

    // Whether the pixels of both lie over each other exactly.
    bool Coincide(uint32_t level) const
    {
        const uint64_t unit = std::min(ToUnit(level), FromUnit(level));
        return to % unit == from % unit;
    }

private:
    uint64_t Skipped(uint32_t level) const
    {
        const bool widerTo = toBlock >= fromBlock;
        const uint64_t start = widerTo ? to : from, unit = widerTo ? ToUnit(level) : FromUnit(level);
        return (unit - start % unit) % unit;
    }
};

bool IsPowerOfTwo(ImgSize size)
{
    return std::has_single_bit(size.width) && std::has_single_bit(size.height);
}

bool IsOnGrid(uint32_t x, uint32_t y, ImgSize block)
{
    return x % block.width == 0 && y % block.height == 0;
}

bool CheckRegion(const ImgView& to, ImgPoint at, const ImgView& from, const ImgRect& rect, uint32_t mode)
{
    const ImgSize toBlock = ImgFmtGetBlockSize(to.format), fromBlock = ImgFmtGetBlockSize(from.format);
    const uint32_t flags = ImgFmtGetFlags(to.format);
    return ED_CHECK(IsPowerOfTwo(to.size) && IsPowerOfTwo(from.size)) &&
           ED_CHECK(at.x <= to.size.width && at.y <= to.size.height) &&
           ED_CHECK(rect.x0 <= rect.x1 && rect.x1 <= from.size.width) &&
           ED_CHECK(rect.y0 <= rect.y1 && rect.y1 <= from.size.height) &&
           ED_CHECK(!(mode & IMG_BLT_KEEP_COLOR && mode & IMG_BLT_KEEP_ALPHA)) &&
           ED_CHECK(!(mode & IMG_BLT_KEEP_COLOR) || flags & IMG_FMT_COLOR) &&
           ED_CHECK(!(mode & IMG_BLT_KEEP_ALPHA) || flags & IMG_FMT_ALPHA) &&
           ED_CHECK(IsOnGrid(to.size.width, to.size.height, toBlock)) &&
           ED_CHECK(IsOnGrid(from.size.width, from.size.height, fromBlock)) &&
           ED_CHECK(IsOnGrid(at.x, at.y, toBlock) && IsOnGrid(rect.x0, rect.y0, fromBlock)) &&
           ED_CHECK(to.levelCount > 0 && to.levelCount <= IMG_BLT_LEVEL_LIMIT) && ED_CHECK(from.levelCount > 0);
}

void RegenerateStrip(const ImgView& image, const ImgRect& blocks, uint32_t level)
{
    if (blocks.x0 < blocks.x1 && blocks.y0 < blocks.y1)
        ImgBltRegenerateRect(image, blocks, level);
}
}

ImgBltSteps ImgBltFind(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode, bool samePalette)
{
    const ImgBltSteps steps = FindSteps(to, from, mode, samePalette);
    ED_CHECK(steps.first);
    return steps;
}

bool ImgBltCanConvert(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode)
{
    return FindSteps(to, from, mode, true).first;
}

void ImgBltCalcPitches(ImgPixelFormat format, uint32_t width, uint32_t levelCount, uint32_t* pitches)
{
    for (uint32_t level = 0; level < levelCount; ++level)
        pitches[level] = ImgCalcPitch(format, ImgLevelSize({width, 1}, level).width);
}

uint32_t ImgBltLevels(const ImgView& to, const ImgView& from, uint32_t mode)
{
    if (!ED_CHECK(to.levelCount <= IMG_BLT_LEVEL_LIMIT && to.levelCount <= from.levelCount) ||
        !ED_CHECK(to.size == from.size))
        return 0;
    const Conversion conversion(to, from, mode, to.size);
    if (!conversion.Steps())
        return 0;

    const Pitches toPitches(to), fromPitches(from);
    for (uint32_t level = 0; level < to.levelCount; ++level)
    {
        if (!ED_CHECK(to.levels[level] && from.levels[level]))
            return 0;
        conversion.Run(to.levels[level], toPitches[level], from.levels[level], fromPitches[level],
                       ImgLevelSize(to.size, level));
    }
    return conversion.Steps();
}

uint32_t ImgBltRegion(const ImgView& to, ImgPoint at, const ImgView& from, const ImgRect& rect, uint32_t mode)
{
    if (!CheckRegion(to, at, from, rect, mode))
        return 0;
    const ImgSize toBlock = ImgFmtGetBlockSize(to.format), fromBlock = ImgFmtGetBlockSize(from.format);
    const ImgSize size = {std::min(rect.x1 - rect.x0, to.size.width - at.x),
                          std::min(rect.y1 - rect.y0, to.size.height - at.y)};
    if (!ED_CHECK(size.width && size.height) || !ED_CHECK(IsOnGrid(size.width, size.height, toBlock)) ||
        !ED_CHECK(IsOnGrid(rect.x1, rect.y1, fromBlock)))
        return 0;
    const Conversion conversion(to, from, mode, size);
    if (!conversion.Steps())
        return 0;

    const Axis x = {at.x, uint64_t{at.x} + size.width, rect.x0, toBlock.width, fromBlock.width};
    const Axis y = {at.y, uint64_t{at.y} + size.height, rect.y0, toBlock.height, fromBlock.height};
    const size_t toBytes = ImgFmtGetBlockBytes(to.format), fromBytes = ImgFmtGetBlockBytes(from.format);
    const Pitches toPitches(to), fromPitches(from);

    // From the source, as long as its pixels and the destination's lie over each other.
    uint32_t level = 0;
    for (; level < std::min(to.levelCount, from.levelCount); ++level)
    {
        const ImgRect outer = {x.OuterStart(level), y.OuterStart(level), x.OuterEnd(level), y.OuterEnd(level)};
        const ImgRect inner = {x.InnerStart(level), y.InnerStart(level), x.InnerEnd(level), y.InnerEnd(level)};
        if (!x.Coincide(level) || !y.Coincide(level) || inner.x0 >= inner.x1 || inner.y0 >= inner.y1)
            break;
        if (!ED_CHECK(to.levels[level] && from.levels[level]))
            return 0;
        conversion.Run(to.levels[level] + inner.y0 * toPitches[level] + inner.x0 * toBytes, toPitches[level],
                       from.levels[level] + y.FromStart(level) * fromPitches[level] + x.FromStart(level) * fromBytes,
                       fromPitches[level],
                       {(inner.x1 - inner.x0) * toBlock.width, (inner.y1 - inner.y0) * toBlock.height});
        RegenerateStrip(to, {outer.x0, outer.y0, outer.x1, inner.y0}, level);
        RegenerateStrip(to, {outer.x0, inner.y1, outer.x1, outer.y1}, level);
        RegenerateStrip(to, {outer.x0, inner.y0, inner.x0, inner.y1}, level);
        RegenerateStrip(to, {inner.x1, inner.y0, outer.x1, inner.y1}, level);
    }

    // The rest from the destination itself, each level from the one above.
    for (; level < to.levelCount; ++level)
        ImgBltRegenerateRect(to, {x.OuterStart(level), y.OuterStart(level), x.OuterEnd(level), y.OuterEnd(level)},
                             level);
    return conversion.Steps();
}

void ImgBltRegenerateRect(const ImgView& image, const ImgRect& blocks, uint32_t level)
{
    if (!ED_CHECK(IsPowerOfTwo(image.size)) || !ED_CHECK(blocks.x0 < blocks.x1 && blocks.y0 < blocks.y1) ||
        !ED_CHECK(level > 0 && level < std::min(image.levelCount, IMG_BLT_LEVEL_LIMIT)) ||
        !ED_CHECK(image.levels[level - 1] && image.levels[level]))
        return;

    const Pitches pitches(image);
    const ImgSize block = ImgFmtGetBlockSize(image.format), above = ImgLevelSize(image.size, level - 1);
    const size_t blockBytes = ImgFmtGetBlockBytes(image.format);
    uint8_t* levels[2] = {image.levels[level - 1] + 2 * blocks.y0 * pitches[level - 1] + 2 * blocks.x0 * blockBytes,
                          image.levels[level] + blocks.y0 * pitches[level] + blocks.x0 * blockBytes};
    const uint32_t areaPitches[2] = {static_cast<uint32_t>(pitches[level - 1]), static_cast<uint32_t>(pitches[level])};
    const ImgSize size = {std::min(2 * (blocks.x1 - blocks.x0) * block.width, above.width),
                          std::min(2 * (blocks.y1 - blocks.y0) * block.height, above.height)};
    ImgMipGenerate({levels, nullptr, image.format, size, 2, areaPitches}, 1, 2);
}
