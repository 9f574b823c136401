// Not built yet.
#include "Ui/Controls/UiIcon.h"

Owned<HGrTexture> UiIconGetItemTexture(ItemId)
{
    return nullptr;
}

Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t, uint32_t)
{
    return nullptr;
}

Owned<HGrTexture> UiIconGetPvpUnlockTexture(uint32_t)
{
    return nullptr;
}

void UiIconItemChanged(ItemId)
{
}

void UiIconItemForget(ItemId)
{
}

void UiIconOverlayCreate()
{
}

void UiIconShutdown()
{
}

Owned<HFrameImageList> UiIconCreateImageList(bool)
{
    return nullptr;
}

void UiIconSetSkillCell(HFrameImageList, uint32_t, SkillId, uint32_t)
{
}

void UiIconSetTextureCell(HFrameImageList, uint32_t, const char16_t*)
{
}
