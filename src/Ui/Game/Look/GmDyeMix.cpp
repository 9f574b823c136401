#include "Ui/Game/Look/GmDyeMix.h"

#include "Text/Const/ConstItemColor.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <array>

namespace
{
constexpr uint32_t BITS = 4, COLOR = 0xF, ALL = 0xFFFF;

std::array<uint32_t, GM_DYES> Sorted(uint32_t mix)
{
    std::array<uint32_t, GM_DYES> colors{};
    for (uint32_t i = 0; i < GM_DYES; ++i)
        colors[i] = mix >> BITS * i & COLOR;
    std::ranges::sort(colors);
    return colors;
}

// Two dyes of one colour give nothing new.
bool HasOneColor(uint32_t mix)
{
    const auto colors = Sorted(mix);
    const auto first = std::ranges::find_if(colors, [](uint32_t color) { return color != 0; });
    return std::all_of(first, colors.end(), [&](uint32_t color) { return color == *first; });
}
}

uint32_t GmDyeMixAdd(uint32_t mix, uint32_t dye)
{
    for (; dye; dye >>= BITS)
        mix = (dye & COLOR) | mix << BITS;
    return mix & ALL;
}

bool GmDyeMixIsSame(uint32_t mix, uint32_t other)
{
    return Sorted(mix) == Sorted(other);
}

uint32_t GmDyeMixColor(uint32_t mix)
{
    constexpr uint32_t NONE = 0xFF808080, OPAQUE = 0xFF000000;
    uint32_t sums[3] = {}, count = 0;
    for (; mix; mix >>= BITS)
    {
        const ColorBytes color = ConstColorRecordToRgb(ConstItemGetDyeRecord(std::min(mix & COLOR, DYE_COUNT - 1), 0));
        for (size_t i = 0; i < std::size(sums); ++i)
            sums[i] += color[i];
        ++count;
    }
    return count ? OPAQUE | sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count : NONE;
}

CodedText GmDyeMixRefuse(const GmDyeJob& job)
{
    if (!job.hasTarget)
        return TEXT_CHOOSE_ITEM_TO_DYE;
    if (job.mix == 0)
        return TEXT_CHOOSE_DYE;
    if (job.hasPlain && job.hasMixtures)
        return TEXT_COLORS_NOT_MIXED;
    if (job.mix > COLOR && HasOneColor(job.mix))
        return TEXT_MIX_WITH_OTHER_COLOR;
    if (job.targetMix && GmDyeMixIsSame(job.mix, job.targetMix))
        return TEXT_ITEM_HAS_COLOR;
    return {};
}
