#include "Ui/Game/Item/GmWeaponBar.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ControlEvents.h"
#include "Events/ItemEvents.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmGrid.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/GameControls/UiIcon.h"

#include <cmath>
#include <utility>

namespace
{
constexpr uint32_t FIRST_SLOT = 0x10000000;     // among the bar's children

FR_MESSAGE(64, WeaponSlotCurrentMsg, bool isCurrent;);
FR_MESSAGE(65, WeaponSlotGetCurrentMsg, bool isCurrent;);
FR_MESSAGE(6, WeaponSetWanted, uint32_t set;);

bool IsShown(uint32_t set)
{
    return PrGetFlag(PrFlag(PR_FLAG_WEAPON_SET_1 + set));
}

bool IsWeapon(ItemId item)
{
    return ItCliItemIsEquippable(item) && GmItemHelpersIsHandSlotMask(ItCliItemGetSlotMask(item));
}

// --- One set ---

class WeaponSlot : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_set = in.Number();
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT);
        SetCurrent({m_set == ItCliGetActiveWeaponSet()});
        m_zoom = Goal();
        UpdateTip();
    }
    void Build(const FrBuildMsg& in);
    void Hit(FrHitMsg& in) const
    {
        const Rect place = FindPlace({0, 0, in.width, in.height});
        const bool isInside = in.x > place.x0 && in.x < place.x1 && in.y > place.y0 && in.y < place.y1;
        in.zone = isInside ? FrZone::CLIENT : FrZone::NONE;
    }

    // --- From the bar ---
    void SetCurrent(const WeaponSlotCurrentMsg& in)
    {
        m_isCurrent = in.isCurrent;
        FrSetDrawOrder(Frame(), m_isCurrent);
        FrMsgSubscribe<FrTickMsg>(*this);
        if (const ItemId item = std::exchange(m_wanted, {}); m_isCurrent && item != ItemId{})
            Equip(item);
    }
    void GetCurrent(WeaponSlotGetCurrentMsg& in) const { in.isCurrent = m_isCurrent; }

    void Zoom(const FrTickMsg& in)
    {
        constexpr float SPEED = 2;     // a second
        const float way = Goal() - m_zoom, step = SPEED * in.seconds;
        if (std::abs(way) <= step)
            FrMsgUnsubscribe<FrTickMsg>(*this);
        m_zoom = std::abs(way) <= step ? Goal() : m_zoom + std::copysign(step, way);
        Redraw();
    }

    // --- What it shows ---
    void Redraw() { FrInvalidate(Frame()); }
    void ChangeSet(const WeaponSetChanged& in)
    {
        if (in.set != m_set)
            return;
        Redraw();
        UpdateTip();
    }
    void ChangeIcon(const ItemIconChanged& in)
    {
        const ItCliWeapons items = ItCliGetWeaponSet(m_set);
        if (in.item == items.main || in.item == items.off)
            Redraw();
    }

    // --- The player ---
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), WeaponSetWanted{m_set});
    }
    void DragOver(FrDragOverMsg& in) const
    {
        if (const auto* dragged = in.As<GmDragItem>(); dragged && !dragged->isBag && IsWeapon(dragged->item))
            in.answer = GM_DRAG_EQUIP;
    }
    // While another change is under way the set isn't taken, and the item stays where it is. It also waits for the server, who may
    // refuse the set: it would take the place of something in the former one.
    void Drop(const FrDropMsg& in)
    {
        const auto* dragged = in.As<GmDragItem>();
        if (!dragged || dragged->isBag || !IsWeapon(dragged->item))
            return;
        if (m_isCurrent && m_wanted == ItemId{} && ItCliGetActiveWeaponSet() == m_set)
            return Equip(dragged->item);
        FrNotifyParent(Frame(), WeaponSetWanted{m_set});
        if (m_isCurrent)
            m_wanted = dragged->item;
    }

private:
    static constexpr float SMALL = 0.75f;

    static void Equip(ItemId item) { GamePost(EquipWanted{item, CharCliPlayerGetAgent()}); }
    float Goal() const { return m_isCurrent ? 1 : SMALL; }
    Rect FindPlace(const Rect& all) const
    {
        const float width = all.x1 - all.x0, height = all.y1 - all.y0;
        const float side = std::min(width, height) * m_zoom, x = all.x0 + (width - side) / 2,
                    y = all.y0 + (height - side) / 2;
        return {x, y, x + side, y + side};
    }
    void AddIcon(ItemId item, const Rect& place, uint32_t layer) const;
    void UpdateTip();

    uint32_t m_set = 0;
    bool m_isCurrent = false;
    ItemId m_wanted{};     // in it, as soon as the server has given it
    float m_zoom = SMALL;
};

void WeaponSlot::Build(const FrBuildMsg& in)
{
    enum : uint32_t
    {
        BACK,
        LIGHT,
        OFF_HAND,
        MAIN_HAND,
        KEY
    };
    constexpr float ICON = 0.11f, SIGN = 0.46f;     // what stays free around icons, and the size of the key's sign
    constexpr uint32_t OPAQUE = 255;
    const Rect place = FindPlace(in.rect);
    const float side = place.x1 - place.x0;
    if (in.Has(BACK))
        GmCellAdd(Frame(), ART_WEAPON_SLOTS, 0, place, BACK);
    if (const float light = (m_zoom - SMALL) / (1 - SMALL); in.Has(LIGHT) && light > 0)
        if (const HGrModel model = GmCellAdd(Frame(), ART_WEAPON_SLOTS, 1, place, LIGHT))
            GrModelSetAlpha(model, static_cast<uint8_t>(light * OPAQUE));
    const ItCliWeapons items = ItCliGetWeaponSet(m_set);
    const Rect icon = UiArtGrow(place, -ICON * side);
    if (in.Has(OFF_HAND))
        AddIcon(items.off, icon, OFF_HAND);
    if (in.Has(MAIN_HAND))
        AddIcon(items.main, icon, MAIN_HAND);
    if (in.Has(KEY))
        GmCellAddKey(Frame(), FrKeyMapFind(ACTION_WEAPON_SET + m_set),
                     {place.x0, place.y0, place.x0 + SIGN * side, place.y0 + SIGN * side}, KEY);
}

void WeaponSlot::AddIcon(ItemId item, const Rect& place, uint32_t layer) const
{
    const Owned<HGrTexture> icon = item != ItemId{} ? UiIconGetItemTexture(item) : nullptr;
    if (!icon)
        return;
    const GrMatLayer texture = {icon.get(), GR_OP_BLEND, GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    const Owned<HGrMaterial> material(GrMaterialCreate({&texture, 1}, GR_MATERIAL_OVERLAY));
    FrContentAddModel(Frame(), material.get(), place, layer);
}

void WeaponSlot::UpdateTip()
{
    const ItCliWeapons items = ItCliGetWeaponSet(m_set);
    if (items.main != ItemId{} && items.off != ItemId{})
        FrTipSet(Frame(), &GmTipItemCompareProc, GmTipItemCompareParam{items.main, items.off}, GM_TIP_ITEM_FOR_OWNER);
    else if (const ItemId item = items.main != ItemId{} ? items.main : items.off; item != ItemId{})
        FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{IdNumber(item)}, GM_TIP_ITEM_FOR_OWNER);
    else
        FrTipClear(Frame());
}

constexpr FrRow<WeaponSlot> SLOT_ROWS[] = {
    FrOn<FrCreateMsg, &WeaponSlot::Create>,
    FrOn<FrBuildMsg, &WeaponSlot::Build>,
    FrOn<FrHitMsg, &WeaponSlot::Hit>,
    FrOn<WeaponSlotCurrentMsg, &WeaponSlot::SetCurrent>,
    FrOn<WeaponSlotGetCurrentMsg, &WeaponSlot::GetCurrent>,
    // the player
    FrOn<FrPressMsg, &WeaponSlot::Press>,
    FrOn<FrDragOverMsg, &WeaponSlot::DragOver>,
    FrOn<FrDropMsg, &WeaponSlot::Drop>,
    // what it depends on
    FrHear<WeaponSetChanged, &WeaponSlot::ChangeSet>,
    FrHear<ItemIconChanged, &WeaponSlot::ChangeIcon>,
    FrHear<FrKeyMapMsg, &WeaponSlot::Redraw>,
    FrHearWhile<FrTickMsg, &WeaponSlot::Zoom>,
};
constinit const FrClass SLOT = {.rows = SLOT_ROWS};

// --- The bar ---

class WeaponBar : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        for (uint32_t set = 0; set < WEAPON_SETS; ++set)
            UpdateSlot(set);
    }

    // --- Where its slots are: those of hidden sets stay free ---
    void Layout(const FrLayoutMsg& in)
    {
        const GmGrid grid = FindGrid(in);
        for (uint32_t set = 0; set < WEAPON_SETS; ++set)
            FrSetPlacement(Child(FIRST_SLOT + set), grid.Cell(set, in.height));
    }
    void Measure(FrMeasureMsg& in) { in.needed = FindGrid(in).Size(); }
    void ChangeFlag(const FlagChanged& in)
    {
        const uint32_t set = uint32_t(in.row) - PR_FLAG_WEAPON_SET_1;
        if (set < WEAPON_SETS)
            UpdateSlot(set);
    }

    // --- Which set is taken ---
    void Select(const GmWeaponBarSelectMsg& in) { Take(in.set); }
    void SelectSlot(const FrNotifyMsg& in)
    {
        if (const auto* wanted = in.As<WeaponSetWanted>())
            Take(wanted->set);
    }
    void Cycle(const GmWeaponBarCycleMsg& in)
    {
        const uint32_t current = ItCliGetActiveWeaponSet(), step = in.isForward ? 1 : WEAPON_SETS - 1;
        uint32_t set = (current + step) % WEAPON_SETS;
        while (set != current && !IsShown(set))
            set = (set + step) % WEAPON_SETS;
        if (current < WEAPON_SETS)
            Take(set);
    }
    void Settle()     // the server has changed the set, or refused to, or its answer is lost
    {
        m_isChanging = false;
        TellSlots(ItCliGetActiveWeaponSet());
    }

private:
    static GmGrid FindGrid(const FrArea& room)
    {
        constexpr float OVERLAP = 0.25f;
        return GmGridFit(WEAPON_SETS, room, false, OVERLAP);
    }
    void UpdateSlot(uint32_t set)
    {
        constexpr const char16_t* NAMES[] = {u"Slot1", u"Slot2", u"Slot3", u"Slot4"};
        const FrameId slot = Child(FIRST_SLOT + set);
        if (IsShown(set) == FrIsValid(slot))
            return;
        if (FrIsValid(slot))
            return FrDestroy(slot);
        FrCreate(Frame(), {.id = FIRST_SLOT + set, .proc = &SLOT, .parameter = set, .name = NAMES[set]});
        FrInvalidateRect(Frame());
    }
    void TellSlots(uint32_t current)
    {
        for (uint32_t set = 0; set < WEAPON_SETS; ++set)
            FrSendMessage(Child(FIRST_SLOT + set), WeaponSlotCurrentMsg{set == current});
    }
    void Take(uint32_t set);

    bool m_isChanging = false;
};

// The slots show it at once. Taking the current one again drops what is carried.
void WeaponBar::Take(uint32_t set)
{
    if (set >= WEAPON_SETS || m_isChanging || !IsShown(set))
        return;
    const AgentId own = CharCliPlayerGetAgent();
    if (set != ItCliGetActiveWeaponSet())
    {
        m_isChanging = true;
        GmAwaitOn(Frame());
        TellSlots(set);
        CharCliWeaponSetSelect(set);
    }
    else if (CharCliAgentGetBundle(own) != ItemId{})
        CharCliPlayerDropBundle();
    const ItCliWeapons items = ItCliGetWeaponSet(set);
    if (GmIsActionKeyHeld() && (items.main != ItemId{} || items.off != ItemId{}))
        CharCliWeaponSetAnnounce(own, items.main, items.off);
}

constexpr FrRow<WeaponBar> ROWS[] = {
    FrOn<FrCreateMsg, &WeaponBar::Create>,
    FrOn<FrLayoutMsg, &WeaponBar::Layout>,
    FrOn<FrMeasureMsg, &WeaponBar::Measure>,
    FrOn<FrNotifyMsg, &WeaponBar::SelectSlot>,
    // from the view's keys
    FrOn<GmWeaponBarSelectMsg, &WeaponBar::Select>,
    FrOn<GmWeaponBarCycleMsg, &WeaponBar::Cycle>,
    // broadcasts
    FrHear<WeaponSetActivated, &WeaponBar::Settle>,
    FrHear<WeaponSetRefused, &WeaponBar::Settle>,
    FrOn<FrTimerMsg, &WeaponBar::Settle>,
    FrHear<FlagChanged, &WeaponBar::ChangeFlag>,
};
}

constinit const FrClass GmWeaponBarProc = {.rows = ROWS};
