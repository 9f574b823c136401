#include "Ui/GameControls/UiSkin.h"

#include "Ui/ArtNames.h"

namespace
{
// The first line whose states all hold.
template <typename Look>
const Look* FindLook(std::span<const Look> looks, uint32_t state)
{
    const auto found = std::ranges::find_if(looks, [&](const Look& look) { return (look.state & ~state) == 0; });
    return found == looks.end() ? nullptr : &*found;
}

constexpr FrRow<UiSkinned> ROWS[] = {
    FrOn<FrMarginsMsg, &UiSkinned::GetMargins>,
    FrOn<FrPaintMsg, &UiSkinned::Paint>,
    FrOn<CtlDrawTextMsg, &UiSkinned::DrawText>,
    FrOn<FrEnableMsg, &UiSkinned::Invalidate>,
    FrOn<FrHoverMsg, &UiSkinned::Invalidate>,
    FrOn<FrBuildMsg, &UiSkinned::Mark>,
    FrRest<&UiSkinned::Answer>,
};
}

constinit const FrRows UiSkinned::SHARED = ROWS;

FrFlow UiSkinned::GetMargins(FrMarginsMsg& in)
{
    const UiSkin& skin = Skin();
    if (!skin.margins)
        return FrFlow::GO_ON;
    Rect margins = *skin.margins;
    if (const UiShift* shift = skin.shifts.empty() ? nullptr : FindLook(skin.shifts, CtlGetState(Frame())))
    {
        const Rect& more = shift->margins;
        margins = {margins.x0 + more.x0, margins.y0 + more.y0, margins.x1 + more.x1, margins.y1 + more.y1};
    }
    return in.Answer(margins);
}

FrFlow UiSkinned::Paint(FrPaintMsg& in)
{
    const UiSkin& skin = Skin();
    std::span<const UiLook> looks = skin.back;
    if (in.part != 0)
    {
        const auto part = std::ranges::find(skin.parts, in.part, &UiPartLook::part);
        looks = part == skin.parts.end() ? std::span<const UiLook>() : part->looks;
    }
    if (looks.empty())
        return FrFlow::GO_ON;
    if (const UiLook* look = FindLook(looks, CtlGetState(Frame())))
        in.model = UiArtAdd(Frame(), look->art, in.rect, in.layer, look->cell);
    return FrFlow::STOP;
}

void UiSkinned::Mark(const FrBuildMsg& in)
{
    const UiSkin& skin = Skin();
    if (in.Has(MARKS) && skin.lightsUp && CtlGetState(Frame()) & CTL_HOVERED)
        UiArtAdd(Frame(), ART_BUTTON_LIGHT, UiArtGrow(in.outer, -skin.lightInset), MARKS);
}

FrFlow UiSkinned::DrawText(CtlDrawTextMsg& in)
{
    const UiSkin& skin = Skin();
    const UiTextLook* look = FindLook(skin.text, in.state);
    if (!look)
        return FrFlow::GO_ON;
    in.color = look->color;
    in.effects |= look->effects;
    in.flags |= skin.textFlags;
    in.drawn = FrContentAddText(Frame(), in, in.layer);
    return FrFlow::STOP;
}

FrFlow UiSkinned::Answer(FrAnyMsg& in)
{
    for (const UiAnswer& answer : Skin().answers)
        if (answer.Give(in))
            return FrFlow::STOP;
    return FrFlow::GO_ON;
}
