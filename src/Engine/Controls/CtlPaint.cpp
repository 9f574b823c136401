#include "Engine/Controls/CtlPaint.h"

void CtlPaintColor(FrameId frame, FrPaintMsg& in, uint32_t argb)
{
    in.model = FrContentAddModel(frame, FrModelColorMaterial(argb), in.rect, in.layer);
}

void CtlPaintText(FrameId frame, CtlDrawTextMsg& in)
{
    constexpr uint32_t GREY = 0xFF808080;
    if (in.state & CTL_DISABLED)
        in.color = GREY;
    in.drawn = FrContentAddText(frame, in, in.layer);
}

void CtlTint::Keep(FrameId frame, std::span<const Owned<HGrModel>> lines)
{
    m_lines.Clear();
    for (const Owned<HGrModel>& line : lines)
        m_lines.Append(Owned<HGrModel>(HandleDuplicate(line.get())));
    Apply(frame);
}

void CtlTint::SetColor(FrameId frame, uint32_t rgb)
{
    m_rgb = rgb;
    Apply(frame);
}

void CtlTint::Apply(FrameId frame) const
{
    for (const Owned<HGrModel>& line : m_lines)
        FrContentTint(frame, line.get(), m_rgb);
}
