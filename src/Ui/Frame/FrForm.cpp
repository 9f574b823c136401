// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrFormLoad(const char16_t*)
{
}

bool FrFormApply(FrameId, const char16_t*)
{
    return false;
}

void FrFormDefine(FrameId, const char16_t*, FrArea, std::span<const FrFormChild>)
{
}

FrArea FrFormGetDefSize(const FrFrame&)
{
    return {};
}

FrArea FrFormGetMinSize(const FrFrame&)
{
    return {};
}

FrArea FrFormGetSize(const FrFrame&, FrArea)
{
    return {};
}

Vec2 FrFormGetPosition(const FrFrame&, Vec2, FrArea, FrArea)
{
    return {};
}
