#include "Graphics/Image/Font/FntColor.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/HashBytes.h"
#include "Graphics/Image/ImgPixel.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace
{
constexpr uint32_t OLDEST_AGE = 6000;     // frames

struct Key
{
    ImgPixelFormat format;
    uint32_t argb;
    FntThresholds thresholds;
    bool operator==(const Key&) const = default;
};

struct HashKey
{
    static uint32_t Hash(const Key& key)
    {
        return HashByValue::Hash(uint64_t{key.argb} << 32 | (std::bit_cast<uint32_t>(key.thresholds) ^ key.format));
    }
    static bool Equal(const Key& a, const Key& b) { return a == b; }
};

struct FntColorTable
{
    Key key;
    uint32_t pixels[FNT_COLOR_TABLE_SIZE];
    uint32_t age = 0;
    HashLink link;
};

struct Cache : Hash<FntColorTable, &FntColorTable::link, &FntColorTable::key, HashKey>
{
    ~Cache() { Free(0); }

    // Frees the tables that have reached the age; 0 frees all.
    void Free(uint32_t age)
    {
        for (FntColorTable* table = First(); table;)
        {
            FntColorTable* next = Next(*table);
            if (table->age >= age)
                delete table;
            table = next;
        }
    }
};

Cache s_cache;
constinit FntColorPack s_pack = nullptr;

uint32_t PackPixel(ImgPixelFormat format, uint32_t argb)
{
    if (s_pack)
        return s_pack(format, argb);
    if (format == IMG_ARGB_4444)     // that of all pages: a new colour needs thousands of pixels at once
        return ImgPixel<IMG_ARGB_4444>::Pack(argb);
    return ImgFmtConvertPixel(format, IMG_ARGB_8888, argb);
}

// From one value at the start of a range to another at its end.
int32_t Between(int32_t from, int32_t to, int32_t place, int32_t start, int32_t end)
{
    return from + (to - from) * (place - start) / (end - start);
}

// The colour of each coverage, without alpha.
void FillColors(uint32_t (&colors)[256], const Key& key)
{
    const int32_t edgeEnd = key.thresholds.edgeEnd, coreEnd = key.thresholds.coreEnd;
    const int32_t coreStart = std::max<int32_t>(key.thresholds.coreStart, 1);
    std::fill_n(colors, 256, 0);
    for (uint32_t shift = 0; shift < 24; shift += 8)
    {
        const auto channel = [&](uint32_t of) { return static_cast<int32_t>(key.argb >> of % 24 & 0xFF); };
        const int32_t color = channel(shift);
        const int32_t dark = std::min(edgeEnd, coreStart) * color / coreStart;
        const int32_t bright = std::min(255, (5 * color + std::max(channel(shift + 8), channel(shift + 16))) / 3);
        for (int32_t coverage = 0; coverage < 256; ++coverage)
        {
            const int32_t value = coverage <= edgeEnd     ? dark
                                  : coverage <= coreStart ? Between(dark, color, coverage, edgeEnd, coreStart)
                                  : coverage < coreEnd    ? Between(color, bright, coverage, coreStart, coreEnd)
                                                          : bright;
            colors[coverage] |= static_cast<uint32_t>(value) << shift;
        }
    }
}

uint32_t AlphaOf(uint32_t coverage, const Key& key)
{
    const uint32_t start = key.thresholds.edgeStart, end = key.thresholds.edgeEnd, alpha = ImgAlphaOf(key.argb);
    return coverage <= start ? 0 : coverage < end ? (coverage - start) * alpha / (end - start) : alpha;
}

// Lays a colour over black of an alpha of its own. Where both are clear it is black too: a text that is drawn larger
// mixes the clear pixels around it into its outline.
uint32_t OverBlack(uint32_t color, uint32_t alpha, uint32_t backdrop)
{
    const uint32_t both = 255 - (255 - backdrop) * (255 - alpha) / 255;
    if (!both)
        return 0;
    return ImgArgb(both, alpha * ImgRedOf(color) / both, alpha * ImgGreenOf(color) / both,
                   alpha * ImgBlueOf(color) / both);
}

void FillTable(FntColorTable& table)
{
    uint32_t colors[256];
    FillColors(colors, table.key);
    for (uint32_t coverage = 0; coverage < 256; ++coverage)
    {
        const uint32_t alpha = AlphaOf(coverage, table.key);
        table.pixels[coverage] = PackPixel(table.key.format, alpha << 24 | colors[coverage]);
        for (uint32_t row = 0; row < FNT_BACKDROPS; ++row)
            table.pixels[256 * (row + 1) + coverage] =
                PackPixel(table.key.format, OverBlack(colors[coverage], alpha, AlphaOf(16 * row, table.key)));
    }
}
}

const uint32_t* FntColorGet(ImgPixelFormat format, uint32_t argb, const FntThresholds& thresholds)
{
    const Key key = {format, argb, thresholds};
    FntColorTable* table = s_cache.Find(key);
    if (!table)
    {
        table = new FntColorTable{key, {}, 0, {}};
        FillTable(*table);
        s_cache.Insert(*table);
    }
    table->age = 0;
    return table->pixels;
}

void FntColorSetPack(FntColorPack pack)
{
    s_pack = pack;
}

void FntColorFlush(bool all)
{
    if (all)
        return s_cache.Free(0);
    for (FntColorTable& table : s_cache)
        ++table.age;
    s_cache.Free(OLDEST_AGE + 1);
}
