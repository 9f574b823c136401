// Not built yet.
#include "Ui/Frame/FrInt.h"

FrTextLayoutOut FrTextLayout(FrameId, const FrTextLayoutRequest&, Array<Owned<HGrModel>>*, Array<FrTextLine>*)
{
    return {};
}

FrArea FrTextMeasure(FrameId, const FrTextLayoutRequest&, Array<FrTextLine>*)
{
    return {};
}

void FrTextRequest(FrameId, const char16_t*, uint32_t)
{
}

void FrTextOnGone(FrFrame&)
{
}
