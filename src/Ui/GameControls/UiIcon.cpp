#include "Ui/GameControls/UiIcon.h"

#include "Events/ControlEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Model/CpsApi.h"
#include "Net/Client/GcApi.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Rules/GmRegion.h"
#include "Ui/ArtNames.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr uint32_t TEXTURE_FLAGS = GR_TEX_FULL_DETAIL | GR_TEX_MODIFIABLE;

// Few, so they stand in a row: what was asked for last is at the end.
class Icons
{
public:
    explicit Icons(size_t most) : m_most(most) {}

    // Loads the texture when the key is a new one.
    template <typename Load>
    Owned<HGrTexture> Get(uint32_t key, Load load)
    {
        if (const auto known = Find(key); known != m_icons.end())
            std::rotate(known, known + 1, m_icons.end());
        else
        {
            Owned<HGrTexture> texture(load());
            if (!texture)
                return nullptr;
            if (m_icons.size() == m_most)
                m_icons.erase(m_icons.begin());
            m_icons.push_back({key, std::move(texture)});
        }
        return Owned<HGrTexture>(HandleDuplicate(m_icons.back().texture.get()));
    }
    void Clear() { m_icons.clear(); }
    void Remove(uint32_t key)
    {
        if (const auto known = Find(key); known != m_icons.end())
            m_icons.erase(known);
    }

private:
    struct Icon
    {
        uint32_t key;
        Owned<HGrTexture> texture;
    };

    std::vector<Icon>::iterator Find(uint32_t key) { return std::ranges::find(m_icons, key, &Icon::key); }

    size_t m_most;
    std::vector<Icon> m_icons;
};

struct State
{
    Icons items{54}, pvpItems{54}, pvpUnlocks{54}, skills{64};
    Owned<HFrameImageList> parts;     // laid over the icons in cells
    Owned<HGrTexture> locked;
};
State s_state;

// Cells of the parts.
enum : uint32_t
{
    FRAME,
    EMPTY,
    ELITE,
    MARK,
    OTHER_MARK
};

void AddPart(HFrameImageList list, uint32_t cell, uint32_t part, uint32_t draw = 0)
{
    UiIconOverlayCreate();
    FrImageListCopyCell(list, cell, s_state.parts.get(), part, FR_IMAGE_SECOND | draw);
}

// The frame hides the edge of the icon.
void AddIcon(HFrameImageList list, uint32_t cell, HGrTexture icon)
{
    constexpr uint32_t EDGE = 4, SIDE = 56;
    FrImageListBlitRect(list, cell, {}, icon, {EDGE, EDGE, EDGE + SIDE, EDGE + SIDE});
    AddPart(list, cell, FRAME);
}

void MakeGrey(HFrameImageList list, uint32_t cell)
{
    const FrImageTexture all = FrImageListGetCellTexture(list, cell);
    if (!all.texture)
        return;
    GrTextureAdjustColors(all.texture.get(), {.saturation = 0.25f});
    FrImageListBlitTexture(list, cell, all.texture.get());
    FrImageListBlitTexture(list, cell, all.texture.get(), {}, FR_IMAGE_SECOND);
}
}

FileId UiGetSkillImage(SkillId skill)
{
    const ConstSkill& data = ConstSkillGet(skill);
    const bool isOther = data.icon2 != FILE_ID_NONE && GmRegionIsChina(GcGetAccountRegion());
    return isOther ? data.icon2 : data.icon;
}

Owned<HGrTexture> UiIconGetItemTexture(ItemId item)
{
    if (!ED_CHECK(item != ItemId{}))
        return nullptr;
    return s_state.items.Get(IdNumber(item), [=] { return ItemLoadUiTexture(item); });
}

Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t row, uint32_t variant)
{
    if (!ED_CHECK(row > 0 && row < PVP_ITEMS))
        return nullptr;
    const ConstPvpItem& item = ConstItemPvpGetItem(row);
    return s_state.pvpItems.Get(variant * PVP_ITEMS + row, [&]
                                { return ModelFileLoadUiTextureDyed(item.valid, item.flags, variant, item.subtype); });
}

Owned<HGrTexture> UiIconGetPvpUnlockTexture(uint32_t row)
{
    if (!ED_CHECK(row > 0 && row < PVP_UNLOCKS))
        return nullptr;
    const ConstPvpUnlock& item = ConstItemPvpGetUnlock(row);
    return s_state.pvpUnlocks.Get(row, [&] { return ModelFileLoadUiTexture(item.valid, item.flags); });
}

void UiIconItemChanged(ItemId item)
{
    UiIconItemForget(item);
    GamePost(ItemIconChanged{item});
}

void UiIconItemForget(ItemId item)
{
    s_state.items.Remove(IdNumber(item));
}

void UiIconForgetItems()
{
    s_state.items.Clear();
}

void UiIconOverlayCreate()
{
    constexpr uint32_t PARTS = 5;
    if (!s_state.parts)
        s_state.parts = FrImageListCreateNamed({IMG_ARGB_8888}, ART_ICON_PARTS.cell, ART_ICON_PARTS.size,
                                               ART_ICON_PARTS.name, PARTS);
}

void UiIconShutdown()
{
    s_state = State{};
}

Owned<HFrameImageList> UiIconCreateImageList(bool isTranslucent)
{
    const FrImageLayer opaque = {IMG_DXT1, GR_OP_REPLACE, GR_LAYER_OVER_PART_COLOR}, icon = {IMG_DXT1};
    Owned<HFrameImageList> list = FrImageListCreate(isTranslucent ? icon : opaque, ART_ICON_PARTS.cell);
    FrImageListAddPage(list.get(), {IMG_ARGB_8888, GR_OP_BLEND, isTranslucent ? uint32_t{GR_LAYER_FADES} : 0});
    FrImageListSetMaterial(list.get(), GR_MATERIAL_WAITS, GR_SORT_DEFAULT);
    return list;
}

void UiIconSetSkillCell(HFrameImageList list, uint32_t cell, SkillId skill, uint32_t flags)
{
    if (flags & UI_ICON_LOCKED)
    {
        if (!s_state.locked)
            s_state.locked.reset(GrTextureLoad(ART_SKILL_LOCKED.name, GR_TEX_FULL_DETAIL));
        AddIcon(list, cell, s_state.locked.get());
    }
    else if (skill != SkillId{} && skill < SKILL_NONE && UiGetSkillImage(skill) != FILE_ID_NONE)
    {
        const Owned<HGrTexture> icon =
            s_state.skills.Get(IdNumber(skill), [=] { return GrTextureLoad(UiGetSkillImage(skill), TEXTURE_FLAGS); });
        AddIcon(list, cell, icon.get());
        if (ConstSkillGet(skill).flags & SKILL_ELITE)
            AddPart(list, cell, ELITE, FR_IMAGE_OVER);
    }
    else
        AddPart(list, cell, EMPTY);
    if (flags & UI_ICON_OTHER_MARK)
        AddPart(list, cell, OTHER_MARK, FR_IMAGE_OVER);
    if (flags & UI_ICON_MARK)
        AddPart(list, cell, MARK, FR_IMAGE_OVER);
    if (flags & UI_ICON_GREY)
        MakeGrey(list, cell);
}

void UiIconSetTextureCell(HFrameImageList list, uint32_t cell, const char16_t* texture)
{
    if (!ED_CHECK(texture && *texture))
        return;
    const Owned<HGrTexture> icon(GrTextureLoad(texture, TEXTURE_FLAGS));
    FrImageListBlitTexture(list, cell, icon.get());
    AddPart(list, cell, FRAME);
}
