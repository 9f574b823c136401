#include "Ui/Game/Shared/Window/GmCell.h"

#include "Platform/Os/OsInput.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiCtlDropMenu.h"

#include <cmath>
#include <optional>

namespace
{
// Nothing where the sheet has no such cell.
std::optional<ImgRect> TexelsOf(const UiArt& art, uint32_t cell, float part)
{
    const ImgSize size = art.cell.width ? art.cell : art.size;
    const uint32_t columns = art.size.width / size.width, rows = art.size.height / size.height;
    if (!ED_CHECK(cell < columns * rows))
        return std::nullopt;
    const uint32_t left = cell % columns * size.width, top = cell / columns * size.height;
    const auto height = static_cast<uint32_t>(std::lround(static_cast<float>(size.height) * part));
    return ImgRect{left, top, left + size.width, top + std::max(height, 1u)};
}
}

HGrModel GmCellAdd(FrameId frame, const UiArt& art, uint32_t cell, const Rect& rect, uint32_t layer, float part)
{
    const std::optional<ImgRect> texels = TexelsOf(art, cell, part);
    return texels ? FrContentAddTexture(frame, art, rect, *texels, layer) : nullptr;
}

Owned<HGrModel> GmCellMake(const UiArt& art, uint32_t cell, const Rect& rect)
{
    const std::optional<ImgRect> texels = TexelsOf(art, cell, 1);
    return texels ? FrModelTextureQuad(rect, art, *texels) : Owned<HGrModel>();
}

FrFlow GmCellPaintToggle(FrameId frame, FrPaintMsg& in, const UiArt& signs, uint32_t on, uint32_t off)
{
    const struct
    {
        uint32_t part;
        const UiArt& art;
        uint32_t cell;
    } parts[] = {{UI_CTL_MENU_BACK_ON, ART_SHOWN_BACKS, 1},
                 {UI_CTL_MENU_BACK_OFF, ART_SHOWN_BACKS, 0},
                 {UI_CTL_MENU_LIGHT, ART_BUTTON_GLOW, 0},
                 {UI_CTL_MENU_ICON_ON, signs, on},
                 {UI_CTL_MENU_ICON_OFF, signs, off}};
    for (const auto& [part, art, cell] : parts)
        if (part == in.part)
        {
            in.model = GmCellAdd(frame, art, cell, in.rect, in.layer);
            return FrFlow::STOP;
        }
    return FrFlow::GO_ON;
}

void GmCellAddKey(FrameId frame, uint32_t key, const Rect& rect, uint32_t layer)
{
    struct Run
    {
        uint32_t first, last, cell;
    };
    constexpr Run RUNS[] = {{'1', '9', 0},
                            {'0', '0', 9},
                            {KEY_PAD_0 + 1, KEY_PAD_0 + 9, 0},
                            {KEY_PAD_0, KEY_PAD_0, 9},
                            {KEY_F1, KEY_F1 + 11, 10}};
    for (const Run& run : RUNS)
        if (key >= run.first && key <= run.last)
            GmCellAdd(frame, ART_KEY_SIGNS, run.cell + key - run.first, rect, layer);
}
