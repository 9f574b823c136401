#include "Text/Const/ConstComposite.h"

#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstTable.h"

namespace
{
struct CompositeTexture
{
    uint32_t width;
    uint32_t height;
    uint32_t format;
};

// The rectangles of a slot, four numbers each.
struct CompositeLayout
{
    std::span<const uint32_t> rects;
};
#include "Tables/CompositeKind.inc"
#include "Tables/CompositeLayout.inc"
#include "Tables/CompositeTexture.inc"
#include "Tables/CompositeUse.inc"
static_assert(std::size(COMPOSITE_KIND) == COMPOSITE_KINDS && std::size(COMPOSITE_TEXTURE) == COMPOSITE_TEXTURES);
static_assert(std::size(COMPOSITE_USE) == PROFESSION_COUNT * SEXES * COMPOSITE_TEXTURES);
static_assert(std::size(COMPOSITE_LAYOUT) % COMPOSITE_SLOTS == 0);

constexpr size_t RECT_NUMBERS = 4;
constexpr auto RECTS = []
{
    std::array<CompositeRect, std::size(COMPOSITE_LAYOUT_RECTS) / RECT_NUMBERS> rects{};
    for (size_t i = 0; i < rects.size(); ++i)
    {
        const uint32_t* numbers = COMPOSITE_LAYOUT_RECTS + i * RECT_NUMBERS;
        rects[i] = {numbers[0], numbers[1], numbers[2], numbers[3]};
    }
    return rects;
}();
}

uint32_t ConstCompositeGetSlotOfKind(uint32_t componentKind)
{
    return ConstRow(COMPOSITE_KIND, componentKind);
}

CompositeTextureSize ConstCompositeGetTextureSize(uint32_t texture)
{
    const CompositeTexture& row = ConstRow(COMPOSITE_TEXTURE, texture);
    return {row.width, row.height};
}

uint32_t ConstCompositeGetTextureFormat(uint32_t texture)
{
    return ConstRow(COMPOSITE_TEXTURE, texture).format;
}

std::span<const CompositeRect> ConstCompositeGetRects(ProfessionId profession, uint32_t sex, uint32_t texture,
                                                      uint32_t slot)
{
    if (!ConstHasRow(IdNumber(profession), PROFESSION_COUNT) || !ConstHasRow(sex, SEXES) ||
        !ConstHasRow(texture, COMPOSITE_TEXTURES) || !ConstHasRow(slot, COMPOSITE_SLOTS))
        return {};
    const uint32_t layout = COMPOSITE_USE[(IdNumber(profession) * SEXES + sex) * COMPOSITE_TEXTURES + texture];
    const std::span<const uint32_t> numbers = COMPOSITE_LAYOUT[layout * COMPOSITE_SLOTS + slot].rects;
    if (numbers.empty())
        return {};
    const size_t first = static_cast<size_t>(numbers.data() - COMPOSITE_LAYOUT_RECTS) / RECT_NUMBERS;
    return std::span(RECTS).subspan(first, numbers.size() / RECT_NUMBERS);
}
