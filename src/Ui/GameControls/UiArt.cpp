#include "Ui/GameControls/UiArt.h"

#include "Ui/ArtNames.h"

namespace
{
// At its own size, in the middle of the rectangle.
HGrModel AddCell(FrameId frame, const UiArt& art, const Rect& rect, uint32_t layer, uint32_t cell)
{
    const uint32_t inRow = art.cell.width ? art.size.width / art.cell.width : 0;
    const uint32_t rows = art.cell.height ? art.size.height / art.cell.height : 0;
    if (!ED_CHECK(cell < inRow * rows))
        return nullptr;
    const uint32_t left = cell % inRow * art.cell.width, top = cell / inRow * art.cell.height;
    const auto width = static_cast<float>(art.cell.width), height = static_cast<float>(art.cell.height);
    const float x = (rect.x0 + rect.x1 - width) / 2, y = (rect.y0 + rect.y1 - height) / 2;
    return FrContentAddTexture(frame, art, {x, y, x + width, y + height},
                               {left, top, left + art.cell.width, top + art.cell.height}, layer);
}
}

HGrModel UiArtAdd(FrameId frame, const UiArt& art, const Rect& rect, uint32_t layer, uint32_t cell)
{
    if (!art.name)
        return nullptr;
    switch (art.fit)
    {
    case UiFit::FRAMED:
        return FrContentAddTextureFramed(frame, art, rect, layer);
    case UiFit::CELLS:
        return AddCell(frame, art, rect, layer, cell);
    default:
        return FrContentAddTexture(frame, art, rect, {0, 0, art.size.width, art.size.height}, layer);
    }
}

void UiArtDrawHighlight(FrameId frame, const Rect& rect, uint32_t layer, bool isSelected, bool isHovered)
{
    constexpr float AROUND = 2;
    if (!isSelected && !isHovered)
        return;
    const UiArt& art = isSelected && isHovered ? ART_MARK_BOTH : isSelected ? ART_MARK_CHOSEN : ART_MARK_HOVER;
    UiArtAdd(frame, art, UiArtGrow(rect, AROUND), layer);
}
