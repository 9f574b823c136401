#include "Ui/Game/Shared/Item/GmCtlItemImage.h"

#include "Client/Item/ItCli.h"
#include "Events/ControlEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Model/CpsApi.h"
#include "Text/Const/ConstItemPvp.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Window/GmArriving.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiIcon.h"

namespace
{
enum : uint32_t
{
    ARRIVING
};
enum : uint32_t
{
    BACK_LAYER = 1,
    ICON_LAYER = 2,
    FRAME_LAYER = 4,
    SIGN_LAYER = 5,
    COUNT_LAYER = 6
};

constexpr int32_t OWN_COUNT = -1, MOST = UINT8_MAX;     // as many as an item can have

// Which look the flags choose; the first line that fits holds.
struct Look
{
    uint32_t flag, cell;
};
constexpr Look BACKS[] = {{GM_ITEM_OTHER_BACK, 2}, {GM_ITEM_INACTIVE, 3}};
constexpr Look FRAMES[] = {{GM_ITEM_INACTIVE, 3}, {GM_ITEM_FADED, 2}, {GM_ITEM_FRAMED, 1}};

uint32_t FindCell(std::span<const Look> looks, uint32_t flags)
{
    const auto look = std::ranges::find_if(looks, [=](const Look& one) { return flags & one.flag; });
    return look == looks.end() ? 0 : look->cell;
}

// Places are parts of the height, and the picture is a little narrower than high.
constexpr float WIDTH = 0.8125f;
constexpr Rect WHOLE = {0, 0, WIDTH, 1}, ICON = {0, (1 - WIDTH) / 2, WIDTH, (1 + WIDTH) / 2},
               KEY = {0.34375f, -0.03125f, 0.84375f, 0.46875f}, MARK = {0.4375f, 0.0625f, 0.75f, 0.375f},
               OTHER_MARK = {0.3125f, 0, WIDTH, 0.5f}, DIGIT = {0, 0.625f, 0.3125f, 0.9375f};
constexpr float NEXT_DIGIT = 0.1875f;

Rect PlaceIn(const Rect& all, const Rect& part)
{
    const float height = all.y1 - all.y0;
    return {all.x0 + part.x0 * height, all.y0 + part.y0 * height, all.x0 + part.x1 * height, all.y0 + part.y1 * height};
}

class ItemImage : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<GmItemImageParam>();
        m_flags = parameter.flags;
        SetItem({parameter.variant, parameter.item, parameter.kind});
    }
    void Measure(FrMeasureMsg& in) { in.needed = m_size; }
    void Build(const FrBuildMsg& in)
    {
        const auto add = [&](uint32_t layer, const UiArt& art, uint32_t cell, const Rect& place)
        {
            if (in.Has(layer))
                GmCellAdd(Frame(), art, cell, PlaceIn(in.rect, place), layer);
        };
        if (!(m_flags & GM_ITEM_NO_BACK))
            add(BACK_LAYER, ART_ITEM_BACKS, FindCell(BACKS, m_flags), WHOLE);
        add(FRAME_LAYER, ART_ITEM_FRAMES, FindCell(FRAMES, m_flags), WHOLE);
        if (m_item == 0)
            return;

        constexpr uint32_t TICK = 11;
        if (in.Has(ICON_LAYER))
            AddIcon(PlaceIn(in.rect, ICON));
        if (m_flags & GM_ITEM_OTHER_MARK)
            add(SIGN_LAYER, ART_ITEM_MARK, 0, OTHER_MARK);
        else if (m_flags & GM_ITEM_MARK)
            add(SIGN_LAYER, ART_ITEM_DIGITS, TICK, MARK);
        if (in.Has(SIGN_LAYER))
            GmCellAddKey(Frame(), m_key, PlaceIn(in.rect, KEY), SIGN_LAYER);
        if (const uint32_t count = std::min(GetCount(), 999u); m_flags & GM_ITEM_COUNT && count > 1)
        {
            Rect place = DIGIT;
            for (uint32_t unit = count >= 100 ? 100 : count >= 10 ? 10 : 1; unit > 0; unit /= 10)
            {
                add(COUNT_LAYER, ART_ITEM_DIGITS, count / unit % 10, place);
                place.x0 += NEXT_DIGIT;
                place.x1 += NEXT_DIGIT;
            }
        }
    }
    void Redraw() { FrInvalidate(Frame()); }
    void HearIcon(const ItemIconChanged& in)
    {
        if (m_kind == GmItemKind::ITEM && in.item == ItemId{m_item})
            Redraw();
    }

    void TellItem(GmItemImageGetMsg& in) const { in.item = m_item; }
    void TellCount(GmItemImageGetCountMsg& in) const { in.count = GetCount(); }
    void SetCount(const GmItemImageCountMsg& in)
    {
        if (!ED_CHECK(in.count >= OWN_COUNT && in.count <= MOST))
            return;
        m_count = in.count;
        Redraw();
        UpdateTip();
    }
    void SetFlags(const GmItemImageFlagsMsg& in)
    {
        m_flags = in.flags;
        Redraw();
    }
    void SetKey(const GmItemImageKeyMsg& in)
    {
        m_key = in.key;
        Redraw();
    }
    void SetItem(const GmItemImageItemMsg& in)
    {
        const bool isKnown =
            in.kind == GmItemKind::ITEM ||
            (in.kind == GmItemKind::PVP_ITEM && in.item < PVP_ITEMS && ConstItemPvpGetItem(in.item).valid) ||
            (in.kind == GmItemKind::PVP_UNLOCK && in.item < PVP_UNLOCKS);
        m_variant = in.variant;
        m_item = isKnown ? in.item : 0;
        m_kind = in.kind;
        FrDestroy(Child(ARRIVING));
        if (const FileId file = m_item ? GmItemGetModelFile(m_item, m_kind).file : FILE_ID_NONE;
            file != FILE_ID_NONE && !FileArchiveFindStream(nullptr, file, 0))
            FrIgnoreMouse(FrCreate(Frame(), {.id = ARRIVING,
                                             .proc = &GmArrivingProc,
                                             .style = FR_STYLE_FILL,
                                             .parameter = GmArrivingParam{file, FADE_SECONDS}}));
        Redraw();
        UpdateTip();
    }
    void SetSize(const GmItemImageSizeMsg& in)
    {
        m_size = in.size;
        FrUpdateRect(Frame());
    }

private:
    static constexpr float FADE_SECONDS = 0.75f;

    uint32_t GetCount() const
    {
        if (m_count != OWN_COUNT)
            return static_cast<uint32_t>(m_count);
        return m_item && m_kind == GmItemKind::ITEM ? ItCliItemGetQuantity(ItemId{m_item}) : 0;
    }

    // None while nobody knows what it looks like, or its model is on its way.
    Owned<HGrTexture> FindIcon() const
    {
        const FileId file = GmItemGetModelFile(m_item, m_kind).file;
        if (file == FILE_ID_NONE || !FileArchiveFindStream(nullptr, file, 0))
            return nullptr;
        switch (m_kind)
        {
        case GmItemKind::ITEM:
            return UiIconGetItemTexture(ItemId{m_item});
        case GmItemKind::PVP_ITEM:
            return UiIconGetPvpItemTexture(m_item, m_variant);
        default:
            return UiIconGetPvpUnlockTexture(m_item);
        }
    }
    void AddIcon(const Rect& place) const
    {
        constexpr uint8_t FADED = 192;
        const bool isHidden = m_flags & GM_ITEM_HIDDEN;
        const Owned<HGrTexture> icon = isHidden ? nullptr : FindIcon();
        HGrModel model = nullptr;
        if (icon)
        {
            const GrMatLayer layer = {icon.get(), GR_OP_BLEND, GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
            const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
            model = FrContentAddModel(Frame(), material.get(), place, ICON_LAYER);
        }
        else
        {
            const UiArt& art = isHidden ? ART_ITEM_HIDDEN : ART_ITEM_PICTURE;
            model = GmCellAdd(Frame(), art, 0, place, ICON_LAYER);
        }
        if (model && m_flags & (GM_ITEM_FADED | GM_ITEM_INACTIVE))
            GrModelSetAlpha(model, FADED);
    }

    void UpdateTip() const
    {
        if (m_flags & (GM_ITEM_FADED | GM_ITEM_NO_TIP))
            return;
        if (m_item == 0)
            return FrTipClear(Frame());
        if (m_kind != GmItemKind::ITEM)
            FrTipSet(Frame(), m_kind == GmItemKind::PVP_ITEM ? &GmTipItemPvpProc : &GmTipItemUnlockProc,
                     GmTipItemParam{m_item});
        else if (m_count != OWN_COUNT)
            FrTipSet(Frame(), &GmTipItemValueProc, GmTipItemValueParam{ItemId{m_item}, uint32_t(m_count)});
        else
            FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{m_item}, GM_TIP_ITEM_FOR_OWNER);
        if (m_flags & GM_ITEM_TIP_BESIDE)
            FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_RIGHT);
        else
            FrTipSetPlacement(Frame());
    }

    uint32_t m_flags = 0, m_key = 0, m_variant = 0;
    uint32_t m_item = 0;
    GmItemKind m_kind = GmItemKind::NONE;
    int32_t m_count = OWN_COUNT;
    FrArea m_size = {1, 1};
};

constexpr FrRow<ItemImage> ROWS[] = {
    FrOn<FrCreateMsg, &ItemImage::Create>,
    FrAfter<FrMeasureMsg, &ItemImage::Measure>,
    FrOn<FrBuildMsg, &ItemImage::Build>,
    FrFrom<ARRIVING, GmFileArrived, &ItemImage::Redraw>,
    FrHear<ItemIconChanged, &ItemImage::HearIcon>,
    // from its owner
    FrOn<GmItemImageGetMsg, &ItemImage::TellItem>,
    FrOn<GmItemImageGetCountMsg, &ItemImage::TellCount>,
    FrOn<GmItemImageCountMsg, &ItemImage::SetCount>,
    FrOn<GmItemImageFlagsMsg, &ItemImage::SetFlags>,
    FrOn<GmItemImageKeyMsg, &ItemImage::SetKey>,
    FrOn<GmItemImageItemMsg, &ItemImage::SetItem>,
    FrOn<GmItemImageSizeMsg, &ItemImage::SetSize>,
};
}

constinit const FrClass GmCtlItemImageProc = {.rows = ROWS};

GmItemModelFile GmItemGetModelFile(uint32_t item, GmItemKind kind)
{
    uint32_t id = 0, flags = 0;
    if (kind == GmItemKind::ITEM)
    {
        const ItCliItemData& data = ItCliItemGetData(ItemId{item});
        id = data.file;
        flags = data.flags;
    }
    else if (kind == GmItemKind::PVP_ITEM)
    {
        id = ConstItemPvpGetItem(item).valid;
        flags = ConstItemPvpGetItem(item).flags;
    }
    else if (ED_CHECK(kind == GmItemKind::PVP_UNLOCK))
    {
        id = ConstItemPvpGetUnlock(item).valid;
        flags = ConstItemPvpGetUnlock(item).flags;
    }
    const bool isComposite = flags & ITEM_COMPOSITE;
    return {isComposite ? CompositeGetItemGeometry(id) : FileId{id}, isComposite};
}
