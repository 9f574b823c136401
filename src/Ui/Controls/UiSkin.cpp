#include "Ui/Controls/UiSkin.h"

namespace
{
// The first line whose states all hold.
template <typename Look>
const Look* FindLook(std::span<const Look> looks, uint32_t state)
{
    const auto found = std::ranges::find_if(looks, [&](const Look& look) { return (look.state & ~state) == 0; });
    return found == looks.end() ? nullptr : &*found;
}
}

FrFlow UiSkinned::GetMargins(FrMarginsMsg& in)
{
    if (!m_skin.margins)
        return FrFlow::GO_ON;
    static_cast<Rect&>(in) = *m_skin.margins;
    return FrFlow::STOP;
}

FrFlow UiSkinned::Paint(FrPaintMsg& in)
{
    std::span<const UiLook> looks = m_skin.back;
    if (in.part != 0)
    {
        const auto part = std::ranges::find(m_skin.parts, in.part, &UiPartLook::part);
        looks = part == m_skin.parts.end() ? std::span<const UiLook>() : part->looks;
    }
    if (looks.empty())
        return FrFlow::GO_ON;
    if (const UiLook* look = FindLook(looks, CtlGetState(Frame())))
        in.model = UiArtAdd(Frame(), look->art, in.rect, in.layer, look->cell);
    return FrFlow::STOP;
}

FrFlow UiSkinned::DrawText(CtlDrawTextMsg& in)
{
    const UiTextLook* look = FindLook(m_skin.text, in.state);
    if (!look)
        return FrFlow::GO_ON;
    in.color = look->color;
    in.effects |= look->effects;
    in.drawn = FrContentAddText(Frame(), in, in.layer);
    return FrFlow::STOP;
}

FrFlow UiSkinned::Answer(FrAnyMsg& in)
{
    for (const UiAnswer& answer : m_skin.answers)
        if (answer.Give(in))
            return FrFlow::STOP;
    return FrFlow::GO_ON;
}
