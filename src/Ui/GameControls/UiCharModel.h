// The player's character in windows: what it wears, how it stands, and the light that falls on it.
#pragma once

#include "Model/CpsApi.h"

struct UiCharModelItems
{
    std::array<ItemId, COMPOSITE_EQUIPMENT_SLOTS> items{};
    std::array<uint32_t, COMPOSITE_EQUIPMENT_SLOTS> dyes{};
};
enum UiCharModelFlags : uint32_t
{
    UI_CHAR_MODEL_NO_HEAD = 0x1,     // slot 4 stays empty
    UI_CHAR_MODEL_AT_ONCE = 0x2,     // takes the new stance without blending into it
    UI_CHAR_MODEL_NO_COSTUME = 0x4,
    UI_CHAR_MODEL_NO_COSTUME_HEAD = 0x8
};

// The hands belong together: either one sets both, and the character stands as its weapon asks.
void UiCharModelSetItem(HComposite composite, HModel model, const UiCharModelItems& items, uint32_t slot,
                        uint32_t flags);
void UiCharModelPlayWeaponAnim(HModel model, ItemId weapon, bool isAtOnce);

// The light of all who are seen from the front. Counted: the last release ends it.
void UiCharModelLightsAcquire();
void UiCharModelLightsRelease();
void UiCharModelApplyLights(std::span<const HGrModel> models);
