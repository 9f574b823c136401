// Not built yet.
#include "Ui/Controls/UiCharModel.h"

void UiCharModelSetItem(HComposite, HModel, const UiCharModelItems&, uint32_t, uint32_t)
{
}

void UiCharModelPlayWeaponAnim(HModel, ItemId, bool)
{
}

void UiCharModelLightsAcquire()
{
}

void UiCharModelLightsRelease()
{
}

void UiCharModelApplyLights(std::span<const HGrModel>)
{
}
