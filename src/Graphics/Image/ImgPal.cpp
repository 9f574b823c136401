#include "Graphics/Image/ImgPal.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgPixel.h"

#include <algorithm>
#include <vector>

namespace
{
uint32_t Distance(uint32_t a, uint32_t b)
{
    uint32_t sum = 0;
    for (uint32_t shift = 0; shift < 24; shift += 8)
    {
        const auto difference = static_cast<int32_t>(a >> shift & 0xFF) - static_cast<int32_t>(b >> shift & 0xFF);
        sum += static_cast<uint32_t>(difference * difference);
    }
    return sum;
}

// A palette's opaque colours, sorted into overlapping cells of the colour cube. A colour is looked for only in the
// one cell that it lies deepest in.
class Matcher
{
public:
    explicit Matcher(const uint32_t* palette) : m_palette(palette), m_cells(SIDE * SIDE * SIDE)
    {
        for (uint32_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            if (ImgAlphaOf(palette[i]) >= 128)
                AddToCells(static_cast<uint8_t>(i));
        for (uint32_t cell = 0; cell < m_cells.size(); ++cell)
            if (m_cells[cell].empty())
                m_cells[cell].push_back(NearestToCenter(cell));
    }

    // On equal distances the first in the palette.
    uint8_t Find(uint32_t color) const
    {
        const auto place = [](uint32_t value)
        { return static_cast<uint32_t>(std::clamp(static_cast<int>((value + 8) >> 4) - 1, 0, LAST)); };
        const std::vector<uint8_t>& cell =
            m_cells[CellOf(place(ImgRedOf(color)), place(ImgGreenOf(color)), place(ImgBlueOf(color)))];
        return *std::min_element(cell.begin(), cell.end(),
                                 [&](uint8_t a, uint8_t b)
                                 { return Distance(m_palette[a], color) < Distance(m_palette[b], color); });
    }

private:
    static constexpr uint32_t SIDE = 15;     // cells a channel; each covers 32 values, 16 of them with the next one
    static constexpr int LAST = SIDE - 1;

    static uint32_t CellOf(uint32_t red, uint32_t green, uint32_t blue) { return (red * SIDE + green) * SIDE + blue; }

    void AddToCells(uint8_t index)
    {
        struct Range
        {
            uint32_t first, last;
            explicit Range(uint32_t value)
                : first(value < 16 ? 0 : value / 16 - 1), last(std::min(value / 16, SIDE - 1))
            {
            }
        };
        const uint32_t color = m_palette[index];
        const Range red(ImgRedOf(color)), green(ImgGreenOf(color)), blue(ImgBlueOf(color));
        for (uint32_t r = red.first; r <= red.last; ++r)
            for (uint32_t g = green.first; g <= green.last; ++g)
                for (uint32_t b = blue.first; b <= blue.last; ++b)
                    m_cells[CellOf(r, g, b)].push_back(index);
    }

    // On equal distances the last in the palette; 0 when no colour is opaque.
    uint8_t NearestToCenter(uint32_t cell) const
    {
        const auto center = [](uint32_t place) { return 16 * place + 16; };
        const uint32_t color =
            ImgArgb(0, center(cell / (SIDE * SIDE)), center(cell / SIDE % SIDE), center(cell % SIDE));
        uint32_t best = 0, least = UINT32_MAX;
        for (uint32_t i = 0; i < IMG_PALETTE_SIZE; ++i)
            if (ImgAlphaOf(m_palette[i]) >= 128 && Distance(m_palette[i], color) <= least)
            {
                best = i;
                least = Distance(m_palette[i], color);
            }
        return static_cast<uint8_t>(best);
    }

    const uint32_t* m_palette;
    std::vector<std::vector<uint8_t>> m_cells;     // indexes, by rising order
};
}

uint8_t* ImgPalBuildIndexMap(const uint32_t* palette)
{
    const auto map = static_cast<uint8_t*>(MemAlloc(IMG_INDEX_MAP_SIZE));
    const Matcher matcher(palette);
    for (uint32_t color = 0; color < IMG_INDEX_MAP_SIZE - 1; ++color)
        map[color] = matcher.Find(ImgPixel<IMG_RGB_565>::Expand(color));

    const uint32_t* clearest = std::min_element(palette, palette + IMG_PALETTE_SIZE,
                                                [](uint32_t a, uint32_t b) { return ImgAlphaOf(a) < ImgAlphaOf(b); });
    map[ImgPixel<IMG_P_8>::CLEAR] = static_cast<uint8_t>(clearest - palette);
    return map;
}

void ImgPalFreeIndexMap(uint8_t* map)
{
    if (ED_CHECK(map))
        MemFree(map);
}

bool ImgPalHasAlpha(const uint32_t* palette)
{
    return std::any_of(palette, palette + IMG_PALETTE_SIZE, [](uint32_t color) { return ImgAlphaOf(color) != 255; });
}
