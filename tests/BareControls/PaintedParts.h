// A skin that paints nothing, and notes where a control wants its parts.
#pragma once

#include "Ui/Frame/Frame.h"

#include <map>

class PaintedParts : public CtlInstance
{
public:
    FrFlow Paint(const FrPaintMsg& in)
    {
        s_rects[in.part] = in.rect;
        return FrFlow::STOP;
    }

    static inline std::map<uint32_t, Rect> s_rects;
};
inline constexpr FrRow<PaintedParts> PAINTED_PARTS_ROWS[] = {FrOn<FrPaintMsg, &PaintedParts::Paint>};
inline constinit const FrClass PAINTED_PARTS = {.rows = PAINTED_PARTS_ROWS};
