// Not built yet.
#include "Ui/Screens/Character/UiPortrait.h"

std::unique_ptr<UiPortrait> UiPortrait::Create(ImgSize)
{
    return {};
}
UiPortrait::~UiPortrait() = default;
void UiPortrait::Draw(const Vec3&, const Vec3&, float, std::span<const HGrModel>, HGrModel)
{
}
