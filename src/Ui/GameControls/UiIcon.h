// Icons of items and skills: they are made when they are first asked for, and those that rested longest go first.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/FrImgList.h"

FileId UiGetSkillImage(SkillId skill);     // the icon, as the account's region has it

Owned<HGrTexture> UiIconGetItemTexture(ItemId item);
Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t row, uint32_t variant);
Owned<HGrTexture> UiIconGetPvpUnlockTexture(uint32_t row);

void UiIconItemChanged(ItemId item);     // posts ItemIconChanged
void UiIconItemForget(ItemId item);
void UiIconForgetItems();     // all: the next server may number others so

// What lies over all icons. The screens that show icons make it when they open, and end everything when they close.
void UiIconOverlayCreate();
void UiIconShutdown();

// --- Composed in cells of 56 x 56 ---

Owned<HFrameImageList> UiIconCreateImageList(bool isTranslucent);

enum UiIconFlags : uint32_t
{
    UI_ICON_GREY = 0x1,
    UI_ICON_LOCKED = 0x4,
    UI_ICON_MARK = 0x8,
    UI_ICON_OTHER_MARK = 0x10
};
void UiIconSetSkillCell(HFrameImageList list, uint32_t cell, SkillId skill,
                        uint32_t flags);     // SkillId{}: an empty slot
void UiIconSetTextureCell(HFrameImageList list, uint32_t cell, const char16_t* texture);
