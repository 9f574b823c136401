// Plain looks, for controls without a skin.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// Answers the request with a quad in one colour.
void CtlPaintColor(FrameId frame, FrPaintMsg& in, uint32_t argb);

// Answers it with the text: grey when it is disabled or a hint, and in the request's own colour otherwise.
void CtlPaintText(FrameId frame, CtlDrawTextMsg& in);

// Lines of text whose colour can change without their being drawn anew.
class CtlTint
{
public:
    // Draws them in place of the last ones, which belong to the same frame.
    void Draw(FrameId frame, const FrTextLayoutRequest& text, bool changesColor);
    void SetColor(uint32_t rgb);

private:
    void Apply() const;

    uint32_t m_rgb = 0xFFFFFF;
    Array<Owned<HGrModel>> m_lines;
};
