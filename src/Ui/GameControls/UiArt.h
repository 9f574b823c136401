// Pictures of the interface, and how they are put into frames. Their names stand in Ui/ArtNames.h.
#pragma once

#include "Ui/Frame/FrContent.h"

enum class UiFit : uint8_t
{
    STRETCHED,
    FRAMED,     // corners keep their size, and only what lies between them is stretched
    CELLS       // one of several pictures is shown, at its own size and centred
};

struct UiArt : FrTexture
{
    UiFit fit = UiFit::STRETCHED;
    ImgSize cell{};     // counted row by row
};

constexpr UiArt ART_NONE{};

// Null when there is nothing to show.
HGrModel UiArtAdd(FrameId frame, const UiArt& art, const Rect& rect, uint32_t layer, uint32_t cell = 0);

constexpr Rect UiArtGrow(const Rect& rect, float by)
{
    return {rect.x0 - by, rect.y0 - by, rect.x1 + by, rect.y1 + by};
}

// The light around what is selected, under the mouse, or both. Nothing when it is neither.
void UiArtDrawHighlight(FrameId frame, const Rect& rect, uint32_t layer, bool isSelected, bool isHovered);
