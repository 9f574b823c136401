#include "Ui/BareControls/CtlPaint.h"

#include "Graphics/Core/GrModel.h"

void CtlPaintColor(FrameId frame, FrPaintMsg& in, uint32_t argb)
{
    in.model = FrContentAddModel(frame, FrModelColorMaterial(argb), in.rect, in.layer);
}

void CtlPaintText(FrameId frame, CtlDrawTextMsg& in)
{
    constexpr uint32_t GREY = 0xFF808080;
    if (in.state & (CTL_DISABLED | CTL_HINT))
        in.color = GREY;
    in.drawn = FrContentAddText(frame, in, in.layer);
}

void CtlTint::Draw(FrameId frame, const FrTextLayoutRequest& text, bool changesColor)
{
    m_lines.Clear();
    if (text.text.empty())
        return;
    const FrContentText drawn = FrContentAddText(frame, text);
    if (!changesColor)
        return;
    for (const Owned<HGrModel>& line : drawn.models)
        m_lines.Append(Owned<HGrModel>(HandleDuplicate(line.get())));
    Apply();
}

void CtlTint::SetColor(uint32_t rgb)
{
    m_rgb = rgb;
    Apply();
}

void CtlTint::Apply() const
{
    constexpr uint32_t OPAQUE = 0xFF000000;
    for (const Owned<HGrModel>& line : m_lines)
        GrModelSetColor(line.get(), m_rgb | OPAQUE);
}
